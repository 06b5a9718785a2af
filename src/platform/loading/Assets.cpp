#include "platform/loading/Assets.h"

#include "describe/Json.h"
#include "platform/device/Log.h"
#include "platform/draw/Material.h"
#include "platform/loading/Model.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/picture/PictureSheet.h"
#include "platform/picture/Sprite.h"
#include "platform/text/Font.h"

namespace nimbrel::platform {
namespace {

using describe::Json;

// What stands in PATH.json; an empty object when there is none.
Json ReadNotes(const std::string& path) {
  const auto text = Resources::ReadText(path + ".json");
  if (!text) return Json::object();
  try {
    Json json = describe::ParseJson(*text);
    if (json.is_object()) return json;
    Log::Error("{0}.json: expected an object", path);
  } catch (const describe::JsonError& error) {
    Log::Error("{0}.json: {1}", path, error.what());
  }
  return Json::object();
}

template <class T>
void Read(const Json& json, const char* key, T& value, const std::string& path) {
  const auto found = json.find(key);
  if (found == json.end()) return;
  try {
    describe::ReadJson(*found, value, key);
  } catch (const describe::JsonError& error) {
    Log::Error("{0}.json: {1}", path, error.what());
  }
}

template <class T>
std::shared_ptr<T> LoadNamed(const Json& json, const char* key, const std::string& path) {
  std::string name;
  Read(json, key, name, path);
  if (name.empty()) return nullptr;
  auto asset = Resources::Load<T>(name);
  if (!asset) Log::Error("{0}.json: {1}: missing asset \"{2}\"", path, key, name);
  return asset;
}

std::shared_ptr<Picture> LoadPicture(const std::string& path) {
  const auto file = Resources::ReadText(path + ".png");
  if (!file) return nullptr;
  auto picture = Picture::Decode(*file);
  if (!picture) Log::Error("{0}.png: not a picture", path);
  return picture ? std::make_shared<Picture>(std::move(*picture)) : nullptr;
}

std::shared_ptr<Texture> LoadTexture(const std::string& path) {
  const auto picture = Resources::Take<Picture>(path);
  if (!picture) return LoadModelTexture(path);
  auto texture = std::make_shared<PictureSheet>(picture->Width, picture->Height);
  texture->Add(0, 0, 0, *picture, PictureSheet::FromFile(path));
  texture->Name = path;
  const Json notes = ReadNotes(path);
  bool repeats = false, isPixelated = false;
  Read(notes, "Repeats", repeats, path);
  Read(notes, "Pixelated", isPixelated, path);
  if (repeats) texture->Wrap = Wrap::Repeat;
  if (isPixelated) texture->Filter = Filter::Point;
  return texture;
}

std::shared_ptr<Sprite> LoadSprite(const std::string& path) {
  const auto picture = Resources::Take<Picture>(path);
  const Json notes = ReadNotes(path);
  // One picture may have several names.
  if (!picture) return LoadNamed<Sprite>(notes, "Same", path);
  auto sprite = PictureSheet::MakeSprite(*picture, PictureSheet::FromFile(path));
  sprite->Name = path;
  describe::ForEachValue(*sprite, [&](const auto& field, auto& member) {
    Read(notes, std::string(field.Name).c_str(), member, path);
  });
  return sprite;
}

std::shared_ptr<Shader> LoadShader(const std::string& path) {
  auto source = Resources::ReadText(path + ".glsl");
  return source ? std::make_shared<Shader>(path, std::move(*source)) : nullptr;
}

void ReadProperty(Material& material, const std::string& name, const Json& value, const std::string& path) {
  const Property property(name);
  const std::string place = "Properties." + name;
  try {
    if (value.is_string() && !value.get_ref<const std::string&>().starts_with('#')) {
      const auto texture = Resources::Load<Texture>(value.get<std::string>());
      if (!texture) Log::Error("{0}.json: {1}: missing asset {2}", path, place, value.dump());
      material.SetTexture(property, texture);
    } else if (value.is_array() && value.size() < 4) {
      Color numbers(0);
      for (std::size_t i = 0; i < value.size(); ++i)
        describe::ReadJson(value[i], numbers[static_cast<int>(i)], place);
      material.SetVector(property, numbers);
    } else if (value.is_string() || value.is_array()) {
      Color color;
      describe::ReadJson(value, color, place);
      material.SetColor(property, color);
    } else {
      float number = 0;
      describe::ReadJson(value, number, place);
      material.SetFloat(property, number);
    }
  } catch (const describe::JsonError& error) {
    Log::Error("{0}.json: {1}", path, error.what());
  }
}

std::shared_ptr<Material> LoadMaterial(const std::string& path) {
  if (!Resources::ReadText(path + ".json")) return LoadModelMaterial(path);
  const Json json = ReadNotes(path);
  auto material = std::make_shared<Material>();
  material->Name = path.substr(path.rfind('/') + 1);
  material->Shader = LoadNamed<Shader>(json, "Shader", path);
  material->Font = LoadNamed<Font>(json, "Font", path);
  std::vector<std::string> keywords;
  Read(json, "Keywords", keywords, path);
  for (const std::string& keyword : keywords) material->SetKeyword(keyword, true);
  if (const auto properties = json.find("Properties"); properties != json.end() && properties->is_object()) {
    for (const auto& [name, value] : properties->items()) ReadProperty(*material, name, value, path);
  }
  return material;
}

std::shared_ptr<Font> LoadFont(const std::string& path) {
  if (!Resources::ReadText(path + ".json")) return nullptr;
  const Json json = ReadNotes(path);
  auto font = std::make_shared<Font>();
  font->Name = path;
  Read(json, "LineHeight", font->LineHeight, path);
  std::vector<std::string> files;
  Read(json, "Files", files, path);
  for (const std::string& file : files) {
    // Fonts share their files.
    if (auto face = Resources::Load<FontFace>(path.substr(0, path.rfind('/') + 1) + file)) {
      font->Faces.push_back(std::move(face));
    } else {
      Log::Error("{0}.json: missing font file \"{1}\"", path, file);
    }
  }
  return font->Faces.empty() ? nullptr : font;
}

std::shared_ptr<FontFace> LoadFontFace(const std::string& path) {
  auto file = Resources::ReadText(path);
  return file ? FontFace::Make(path, std::move(*file)) : nullptr;
}

}  // namespace

void RegisterDrawnAssets() {
  Resources::SetLoader<Picture>(LoadPicture);
  Resources::SetLoader<Texture>(LoadTexture);
  Resources::SetLoader<Sprite>(LoadSprite);
  Resources::SetLoader<Shader>(LoadShader);
  Resources::SetLoader<Material>(LoadMaterial);
  Resources::SetLoader<Font>(LoadFont);
  RegisterModels();
  Resources::SetLoader<FontFace>(LoadFontFace);
}

}  // namespace nimbrel::platform
