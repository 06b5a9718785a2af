#pragma once
#include <memory>
#include <string>

#include "describe/Fields.h"
#include "platform/picture/Texture.h"

namespace nimbrel::platform {

// A picture, or a part of a larger one, and how it is meant to be used. data/PATH.png is one; what differs
// from the defaults stands beside it in PATH.json, by the names of these fields. A PATH.json alone can give a
// picture another name: {"Same": "Images/ui/coin"}.
class Sprite {
 public:
  std::string Name;
  std::shared_ptr<const platform::Texture> Texture;
  // The part of the texture, in texels from its lower left corner.
  Vector2 Min{0}, Size{0};
  // The point that stands at the object's place, 0..1.
  Vector2 Pivot{0.5f};
  // How large it is: so many texels to a unit of the world, or to a hundred units of a canvas.
  float TexelsPerUnit = 100;
  // What stays unstretched in a sliced image, in texels: left and bottom, right and top.
  Vector2 BorderMin{0}, BorderMax{0};

  Sprite() = default;
  explicit Sprite(std::shared_ptr<const platform::Texture> texture)
      : Texture(std::move(texture)), Size(Texture ? Texture->Size() : Vector2(0)) {}

  Vector2 UvMin() const { return Min / Texture->Size(); }
  Vector2 UvMax() const { return (Min + Size) / Texture->Size(); }
  Vector2 WorldSize() const { return Size / TexelsPerUnit; }
  // In units of a canvas.
  Vector2 NativeSize() const { return Size * CanvasScale(); }
  float CanvasScale() const { return 100 / TexelsPerUnit; }

  static constexpr auto Fields() {
    return describe::List(
        describe::Field("Pivot", &Sprite::Pivot), describe::Field("TexelsPerUnit", &Sprite::TexelsPerUnit),
        describe::Field("BorderMin", &Sprite::BorderMin), describe::Field("BorderMax", &Sprite::BorderMax));
  }

  // Small pictures share large textures, so that many of them are drawn at once.
  static std::shared_ptr<Sprite> Make(Picture picture);
};

}  // namespace nimbrel::platform
