#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/picture/Texture.h"

namespace nimbrel::platform {

class Font;

// The name of a shader's input, such as "_OutlineColor". Finding the number behind a name takes a search:
// what is set in each frame keeps its Property.
class Property {
 public:
  Property(std::string_view name);
  Property(const char* name) : Property(std::string_view(name)) {}
  const std::string& Name() const;
  int Number() const { return _number; }
  bool operator==(const Property&) const = default;

  static const Property MainTexture;  // "_MainTex"

 private:
  int _number;
};

// Values for a shader's inputs, by name. Whatever the shader doesn't ask for is ignored.
class PropertyBlock {
 public:
  void SetFloat(Property name, float value) { SetVector(name, Color(value, 0, 0, 0)); }
  void SetVector(Property name, const Color& value);
  void SetColor(Property name, const Color& value) { SetVector(name, value); }
  void SetTexture(Property name, std::shared_ptr<const Texture> texture);

  bool Has(Property name) const { return Find(name) != nullptr; }
  float GetFloat(Property name) const { return GetVector(name).x; }
  // Zero, or null, when it isn't set.
  Color GetVector(Property name) const;
  std::shared_ptr<const Texture> GetTexture(Property name) const;
  void Clear() { _entries.clear(); }

  struct Entry {
    Property Name;
    Color Value{0};
    std::shared_ptr<const platform::Texture> Texture;
  };
  const std::vector<Entry>& Entries() const { return _entries; }

 private:
  const Entry* Find(Property name) const;
  Entry& Own(Property name);
  std::vector<Entry> _entries;
};

// The small program that colours a surface: data/Shaders/NAME.glsl. It defines
//
//   vec4 Shade(Pixel pixel) { return Texel(pixel.Uv) * pixel.Color; }
//
// and declares its inputs as uniforms: float, int, vec2, vec3, vec4 and sampler2D. A Pixel has
//   Uv      vec2, the place in the texture "_MainTex"; Texel reads it, and for texts the shape of the letter
//   Layer   the third texture coordinate of a mesh
//   Place   vec2, the place in the sprite or rectangle, 0..1 from its lower left corner; not for texts
//   Color   of the sprite, image or text, white for a mesh
//   World   vec3, the place in the world
//   Normal  vec3, where a mesh's surface looks to
// Colours are multiplied by their alpha. "_Time" are the seconds since the start. Lines say how it is drawn:
//   #pragma blend over | add | none
//   #pragma depth on                 what is in front hides what is behind, whatever was drawn first
class Shader {
 public:
  enum class Blend { Over, Add, None };

  Shader(std::string name, std::string source);
  Shader(const Shader&) = delete;
  Shader& operator=(const Shader&) = delete;

  const std::string& Name() const { return _name; }
  const std::string& Source() const { return _source; }
  Blend Blending() const { return _blend; }
  bool HasDepth() const { return _hasDepth; }
  // Reads "_Time", so that its picture changes in each frame.
  bool IsMoving() const { return _isMoving; }

 private:
  friend class Gpu;
  std::string _name, _source;
  Blend _blend = Blend::Over;
  bool _hasDepth = false, _isMoving = false;
  std::uint64_t _number;  // of its source: what was compiled serves the next one that is read from the file
};

// How something is drawn: a shader and values for it. As a file, data/PATH.json:
//   { "Shader": "Shaders/Ring", "Keywords": [], "Properties": {"_Angle": 90, "_Color": "#FF8000",
//                                                              "_MainTex": "Images/stripes"},
//     "Font": "Fonts/Title" }
class Material : public PropertyBlock {
 public:
  std::string Name;
  // Of texts; without one they use Font::Default.
  std::shared_ptr<const platform::Font> Font;
  // None draws plainly: the texture times the colour.
  std::shared_ptr<const platform::Shader> Shader;

  std::shared_ptr<Material> Copy() const { return std::make_shared<Material>(*this); }
  std::shared_ptr<const Texture> MainTexture() const { return GetTexture(Property::MainTexture); }
  void SetMainTexture(std::shared_ptr<const Texture> texture) {
    SetTexture(Property::MainTexture, std::move(texture));
  }
  // Defines a name for the shader's source.
  void SetKeyword(std::string_view keyword, bool isOn);
  // Sorted.
  const std::vector<std::string>& Keywords() const { return _keywords; }

 private:
  std::vector<std::string> _keywords;
};

}  // namespace nimbrel::platform
