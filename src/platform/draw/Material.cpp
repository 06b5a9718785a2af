/*
 * Gives the names of shader inputs small numbers, stores values under them, and reads from a
 * shader's source how it is to be drawn. A Property looks its number up once in a table shared by
 * the whole program, so that finding a value in a block compares numbers instead of strings.
 */
#include "platform/draw/Material.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "platform/device/Log.h"

namespace nimbrel::platform {
namespace {

// ByNumber points at the keys of Numbers. That works because an unordered_map doesn't move its
// keys when it grows and nothing is removed here.
struct Names {
  std::unordered_map<std::string, int> Numbers;
  std::vector<const std::string*> ByNumber;
  // Models are read beside the main thread too.
  std::mutex Lock;
};
Names& names() {
  // Properties may be constants of any file.
  static Names& all = *new Names;
  return all;
}

}  // namespace

const Property Property::MainTexture{"_MainTex"};

Property::Property(std::string_view name) {
  Names& all = names();
  const std::lock_guard guard(all.Lock);
  // The next free number is the count so far: after three names a new one gets 3. A known name
  // keeps its entry and its number.
  const auto [place, isNew] = all.Numbers.emplace(std::string(name), static_cast<int>(all.ByNumber.size()));
  if (isNew) all.ByNumber.push_back(&place->first);
  _number = place->second;
}

const std::string& Property::Name() const {
  const std::lock_guard guard(names().Lock);
  return *names().ByNumber[_number];
}

// ---------------------------------------------------------------- values

const PropertyBlock::Entry* PropertyBlock::Find(Property name) const {
  const auto found =
      std::find_if(_entries.begin(), _entries.end(), [&](const Entry& entry) { return entry.Name == name; });
  return found == _entries.end() ? nullptr : &*found;
}

// The reference holds until another entry is added, which may move them all.
PropertyBlock::Entry& PropertyBlock::Own(Property name) {
  if (const Entry* found = Find(name)) return const_cast<Entry&>(*found);
  return _entries.emplace_back(Entry{name, Color(0), nullptr});
}

void PropertyBlock::SetVector(Property name, const Color& value) {
  Own(name).Value = value;
}

void PropertyBlock::SetTexture(Property name, std::shared_ptr<const platform::Texture> texture) {
  Own(name).Texture = std::move(texture);
}

Color PropertyBlock::GetVector(Property name) const {
  const Entry* found = Find(name);
  return found ? found->Value : Color(0);
}

std::shared_ptr<const Texture> PropertyBlock::GetTexture(Property name) const {
  const Entry* found = Find(name);
  return found ? found->Texture : nullptr;
}

void Material::SetKeyword(std::string_view keyword, bool isOn) {
  // Keeps the list sorted and without duplicates, which lets equal sets of keywords share one
  // compiled program.
  const auto place = std::lower_bound(_keywords.begin(), _keywords.end(), keyword);
  const bool wasOn = place != _keywords.end() && *place == keyword;
  if (isOn && !wasOn) _keywords.insert(place, std::string(keyword));
  if (!isOn && wasOn) _keywords.erase(place);
}

// ---------------------------------------------------------------- shaders

Shader::Shader(std::string name, std::string source)
    : _name(std::move(name)), _source(std::move(source)), _number(std::hash<std::string>()(_source)) {
  // A plain search of the text, so a mention in a comment counts too.
  _isMoving = _source.find("_Time") != std::string::npos;
  for (std::size_t at = 0; (at = _source.find("#pragma ", at)) != std::string::npos;) {
    at += 8;
    const std::string line = _source.substr(at, _source.find('\n', at) - at);
    if (line == "blend add") {
      _blend = Blend::Add;
    } else if (line == "blend none") {
      _blend = Blend::None;
    } else if (line == "depth on") {
      _hasDepth = true;
    } else if (line != "blend over") {
      Log::Error("{0}: unknown \"#pragma {1}\"", _name, line);
    }
  }
}

}  // namespace nimbrel::platform
