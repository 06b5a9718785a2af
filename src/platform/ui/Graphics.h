#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "describe/Enums.h"
#include "describe/Fields.h"
#include "platform/objects/Node.h"
#include "platform/values/Place.h"

namespace nimbrel::platform {

// Pictures and their surfaces are assets of the renderer; the interface only says which is shown.
class Sprite;
class TextBlock;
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
  void OnDraw(Painter& painter) override;

  enum class ImageType { Simple, Sliced, Tiled, Filled, Radial };

  std::shared_ptr<platform::Sprite> Sprite;
  ImageType Type = ImageType::Simple;
  // How much is drawn of a filled image, from the left, and of a radial one, clockwise from the top; others
  // don't mind it.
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

  void OnDraw(Painter& painter) override;

  static constexpr auto Fields() {
    return describe::Extend<Graphic>(describe::Field("Texture", &RawImage::Texture));
  }
};

// A text. Its Material says how the letters look: the Font, and the properties
//   _OutlineColor, _OutlineWidth     around the letters, in ems
//   _ShadowColor, _ShadowOffset      below them, to the right and up, in ems; _ShadowSoftness 0..1
// The two kinds number their alignments in different ways.
class Label : public Graphic {
 public:
  std::string Text;
  float FontSize = 32;
  int Alignment = 0;
  // Breaks lines at its width.
  bool Wraps = true;
  // When the text doesn't fit, its letters shrink down to this size; 0 never shrinks.
  float MinFontSize = 0;
  // What <sprite=0> and the following show.
  std::vector<std::shared_ptr<const platform::Sprite>> Pictures;

  // Shows where the next letter will be written.
  bool HasCaret = false;

  // The room that the text takes, in units of the object; and its width if no line were broken.
  Vector2 TextSize();
  float WholeWidth();

  void OnDraw(Painter& painter) override;

  static constexpr auto Fields() {
    return describe::Extend<Graphic>(
        describe::Field("Text", &Label::Text), describe::Field("FontSize", &Label::FontSize),
        describe::Field("Wraps", &Label::Wraps), describe::Field("MinFontSize", &Label::MinFontSize));
  }

 protected:
  // The form of a field that holds an alignment as a number: files can write "Center" or "TopLeft".
  template <class Kind>
  struct AlignmentName {
    static std::optional<int> NumberOf(std::string_view name) {
      const auto place = describe::EnumFromName<Place>(name);
      return place ? std::optional(Kind::AlignmentAt(*place)) : std::nullopt;
    }
  };
  virtual bool HasTags() const { return false; }
  // 0..1 from the lower left.
  virtual Vector2 Align() const;

 private:
  void Lay();
  std::shared_ptr<TextBlock> _block;
};

// Alignment: 0 upper left, 1 upper centre ... 8 lower right, row by row.
class PlainLabel : public Label {
 public:
  static int AlignmentAt(Place place) { return static_cast<int>(place); }

  static constexpr auto Fields() {
    return describe::Extend<Label>(
        describe::Field("Alignment", &PlainLabel::Alignment, AlignmentName<PlainLabel>{}));
  }
};

// Text with tags, see TextLook. Alignment: top 256, middle 512, bottom 1024 or midline 4096, plus left 1,
// centre 2 or right 4.
class RichLabel : public Label {
 public:
  // Off for what other players have written: it is drawn as it is. To put such a text into one with tags, a
  // name into a sentence, use Plain.
  bool ReadsTags = true;
  static std::string Plain(std::string_view text);

  RichLabel() { Alignment = 257; }
  static int AlignmentAt(Place place) {
    constexpr int rows[] = {256, 4096, 1024};
    return rows[static_cast<int>(place) / 3] + (1 << static_cast<int>(place) % 3);
  }

  static constexpr auto Fields() {
    return describe::Extend<Label>(
        describe::Field("Alignment", &RichLabel::Alignment, AlignmentName<RichLabel>{}),
        describe::Field("ReadsTags", &RichLabel::ReadsTags));
  }

 protected:
  bool HasTags() const override { return ReadsTags; }
  Vector2 Align() const override;
};

// Draws the graphic beside it once more around its edges, so far out in units of the object.
class Outline : public Component {
 public:
  Color EffectColor{0, 0, 0, 0.5f};
  float Distance = 2;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Color", &Outline::EffectColor),
                          describe::Field("Distance", &Outline::Distance));
  }
};

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::Image::ImageType> {
  using Type = platform::Image::ImageType;
  static constexpr std::pair<std::string_view, Type> Names[] = {{"Simple", Type::Simple},
                                                                {"Sliced", Type::Sliced},
                                                                {"Tiled", Type::Tiled},
                                                                {"Filled", Type::Filled},
                                                                {"Radial", Type::Radial}};
};
