#include "platform/loading/Ahead.h"

#include <SDL_thread.h>

#include <algorithm>

#include "describe/Json.h"
#include "platform/audio/Audio.h"
#include "platform/device/Resources.h"
#include "platform/loading/Model.h"
#include "platform/picture/Picture.h"
#include "platform/picture/Sprite.h"

namespace nimbrel::platform {

using describe::Json;

static constexpr std::string_view Mark = "template:";

Ahead::Ahead(const std::string& scene)
    : _thread([this, scene] {
        ReadFile("scenes/" + scene);
        SDL_TLSCleanup();  // what it keeps for each thread, like its last error
        _isDone = true;
      }) {}

Ahead::~Ahead() {
  _isStopped = true;
  _thread.join();
}

float Ahead::Progress() const {
  return float(_read) / float(std::max<int>(_found, 1));
}

// The main thread reads it again and says what is wrong with it.
void Ahead::ReadFile(const std::string& path) {
  const auto text = Resources::ReadText(path + ".json");
  ++_read;
  if (!text) return;
  Json json;
  try {
    json = describe::ParseJson(*text);
  } catch (const describe::JsonError&) {
    return;
  }
  const auto walk = [&](const auto& self, const Json& value) -> void {
    if (_isStopped) return;
    if (value.is_string()) {
      ReadNames(value.get_ref<const std::string&>());
    } else if (value.is_object()) {
      // An object names one by its path alone; a component's field of that name is read with all others.
      if (const auto source = value.find("Template");
          source != value.end() && source->is_string() &&
          !source->get_ref<const std::string&>().starts_with(Mark))
        ReadTemplate(source->get<std::string>());
      for (const Json& member : value) self(self, member);
    } else if (value.is_array()) {
      for (const Json& element : value) self(self, element);
    }
  };
  walk(walk, json);
}

// What looks like the name of a file may be one.
void Ahead::ReadNames(const std::string& text) {
  if (text.starts_with(Mark)) {
    ReadTemplate(text.substr(Mark.size(), text.find('#') - Mark.size()));
  } else if (text.find('/') != std::string::npos && text.find_first_of(" (.\n") == std::string::npos) {
    ReadAsset(text);
  }
}

void Ahead::ReadTemplate(const std::string& path) {
  if (!_known.insert("template:" + path).second) return;
  ++_found;
  ReadFile("templates/" + path);
  PrepareModel(path);
  _templates.push_back(path);
}

void Ahead::ReadAsset(const std::string& path) {
  if (!_known.insert(path).second) return;
  ++_found;
  if (!Resources::IsLoaded<Sprite>(path) && !Resources::IsLoaded<Texture>(path))
    Resources::Load<Picture>(path);
  Resources::Load<AudioClip>(path);
  PrepareModel(path);
  ReadFile(path);
}

}  // namespace nimbrel::platform
