#pragma once
#include <memory>
#include <string>

#include "describe/Enums.h"
#include "describe/Fields.h"
#include "platform/scene/Node.h"

namespace nimbrel::platform {

// Pictures and their surfaces are assets of the renderer; the interface only says which is shown.
class Sprite;
class Texture;
class Material;

// Something of the interface that is drawn in its object's rectangle, and that taps can hit.
class Graphic : public Component {
 public:
  Color Tint{1};
  std::shared_ptr<platform::Material> Material;
  // By rectangle: a graphic that can't be seen catches taps as well.
  bool CatchesTaps = true;

  float Alpha() const { return Tint.a; }
  void SetAlpha(float alpha) { Tint.a = alpha; }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Color", &Graphic::Tint),
                          describe::Field("Material", &Graphic::Material),
                          describe::Field("CatchesTaps", &Graphic::CatchesTaps));
  }
};

class Image : public Graphic {
 public:
  enum class ImageType { Simple, Sliced, Tiled, Filled };

  std::shared_ptr<platform::Sprite> Sprite;
  ImageType Type = ImageType::Simple;
  // How much of a filled image is drawn, from the left; others don't mind it.
  float FillAmount() const { return _fillAmount; }
  void SetFillAmount(float amount) { _fillAmount = amount > 0 ? (amount < 1 ? amount : 1) : 0; }
  bool PreserveAspect = false;

  static constexpr auto Fields() {
    return describe::Extend<Graphic>(describe::Field("Sprite", &Image::Sprite),
                                     describe::Field("Type", &Image::Type),
                                     describe::Field("FillAmount", &Image::_fillAmount),
                                     describe::Field("PreserveAspect", &Image::PreserveAspect));
  }

 private:
  float _fillAmount = 1;
};

// Shows a texture as it is.
class RawImage : public Graphic {
 public:
  std::shared_ptr<platform::Texture> Texture;

  static constexpr auto Fields() {
    return describe::Extend<Graphic>(describe::Field("Texture", &RawImage::Texture));
  }
};

// A text; Material is its font material. The two kinds number their alignments in different ways.
class Label : public Graphic {
 public:
  std::string Text;
  float FontSize = 32;
  int Alignment = 0;

  static constexpr auto Fields() {
    return describe::Extend<Graphic>(describe::Field("Text", &Label::Text),
                                     describe::Field("FontSize", &Label::FontSize),
                                     describe::Field("Alignment", &Label::Alignment));
  }
};

// Alignment: 0 upper left, 1 upper centre ... 8 lower right, row by row.
class PlainLabel : public Label {};

// Text with tags. Alignment: top 256, middle 512, bottom 1024 or midline 4096, plus left 1, centre 2 or
// right 4.
class RichLabel : public Label {
 public:
  RichLabel() { Alignment = 257; }
};

// Draws the graphic beside it once more around its edges.
class Outline : public Component {
 public:
  Color EffectColor{0, 0, 0, 0.5f};

  static constexpr auto Fields() { return describe::List(describe::Field("Color", &Outline::EffectColor)); }
};

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::Image::ImageType> {
  using Type = platform::Image::ImageType;
  static constexpr std::pair<std::string_view, Type> Names[] = {
      {"Simple", Type::Simple}, {"Sliced", Type::Sliced}, {"Tiled", Type::Tiled}, {"Filled", Type::Filled}};
};
