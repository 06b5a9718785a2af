// How the parts of the interface are drawn.
#include <algorithm>
#include <cmath>

#include "platform/draw/Canvas.h"
#include "platform/draw/Painter.h"
#include "platform/objects/Time.h"
#include "platform/picture/Sprite.h"
#include "platform/text/LetterAtlas.h"
#include "platform/text/TextBlock.h"
#include "platform/text/Utf8.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Layout.h"
#include "platform/ui/ReadingOrder.h"

namespace nimbrel::platform {

// ---------------------------------------------------------------- groups

void ScrollView::OnDrawTree(Painter& painter) {
  const Vector2 min = Owner().RectMin();
  painter.Clip(min, min + Owner().Size());
}

// ---------------------------------------------------------------- pictures

void Image::OnDraw(Painter& painter) {
  const Node& node = Owner();
  Vector2 size = node.Size(), min = node.RectMin();
  if (Sprite && PreserveAspect && Sprite->Size.x > 0 && Sprite->Size.y > 0) {
    const Vector2 scale = size / Sprite->Size;
    // The smaller factor fits both ways. A sprite of 50 by 50 in 200 by 100 has factors of 4 and
    // 2, so it becomes 100 by 100 and moves 50 to the right.
    const Vector2 fit = Sprite->Size * std::min(scale.x, scale.y);
    min += (size - fit) * 0.5f;
    size = fit;
  }
  painter.Use(Material);
  const auto draw = [&](Vector2 offset, const Color& color) {
    const Vector2 from = min + offset, to = from + size;
    const bool hasPicture = Sprite && Sprite->Texture;
    // Asked first, since it works without a picture too. Sliced and tiled ones need the sprite, so
    // they come after the case that has none.
    if (Type == ImageType::Radial) {
      painter.RadialPicture(from, to,
                            hasPicture ? Sprite->Texture
                            : Material ? Material->MainTexture()
                                       : nullptr,
                            hasPicture ? Sprite->UvMin() : Vector2(0),
                            hasPicture ? Sprite->UvMax() : Vector2(1), _fillAmount, color);
    } else if (!hasPicture) {
      // Only a filled image gets narrower. The texture is cut at the same share and not squeezed:
      // 0.25 shows its left quarter.
      const float width = Type == ImageType::Filled ? _fillAmount : 1;
      painter.Rectangle(from, {from.x + size.x * width, to.y}, Material ? Material->MainTexture() : nullptr,
                        Vector2(0), {width, 1}, color);
    } else if (Type == ImageType::Sliced) {
      painter.SlicedPicture(from, to, *Sprite, Sprite->CanvasScale(), color);
    } else if (Type == ImageType::Tiled) {
      painter.TiledPicture(from, to, *Sprite, Sprite->CanvasScale(), color);
    } else if (Type == ImageType::Filled) {
      painter.Rectangle(from, {from.x + size.x * _fillAmount, to.y}, Sprite->Texture, Sprite->UvMin(),
                        {glm::mix(Sprite->UvMin().x, Sprite->UvMax().x, _fillAmount), Sprite->UvMax().y},
                        color);
    } else {
      painter.Picture(from, to, *Sprite, color);
    }
  };
  if (const Outline* outline = node.Get<Outline>(); outline && outline->IsEnabled()) {
    const Color color = outline->EffectColor * Color(1, 1, 1, Tint.a);
    // Four copies towards the corners, drawn first so that the picture covers their middle. They
    // take the alpha of the tint and fade along with it.
    for (const Vector2 side : {Vector2(1, 1), Vector2(1, -1), Vector2(-1, 1), Vector2(-1, -1)})
      draw(side * outline->Distance, color);
  }
  draw(Vector2(0), Tint);
}

void RawImage::OnDraw(Painter& painter) {
  // After this one of the two is there, which the fallback to the material's texture below relies
  // on.
  if (!Texture && !Material) return;
  const Vector2 min = Owner().RectMin();
  // Kept for its memory, not for the texture.
  static PropertyBlock shown;
  if (Texture && Material) shown.SetTexture(Property::MainTexture, Texture);
  painter.Use(Material, &shown);
  // Raw images share the block, so a texture left in it would reach the next one that has none of
  // its own.
  shown.Clear();
  painter.Rectangle(min, min + Owner().Size(), Texture ? Texture : Material->MainTexture(), Vector2(0),
                    Vector2(1), Tint);
}

// ---------------------------------------------------------------- texts

Vector2 Label::Align() const {
  // Counts row by row from the upper left: 5 is the right end of the middle row, which gives 1 and
  // 0.5. Numbers past the third row are held at the bottom.
  return {static_cast<float>(Alignment % 3) / 2, 1 - static_cast<float>(std::clamp(Alignment / 3, 0, 2)) / 2};
}

Vector2 RichLabel::Align() const {
  // A set of bits: 4 is right and 2 the middle, 256 is the top and 1024 the bottom. 258 gives 0.5
  // and 1; without a bit for it, x is left and y the middle.
  const float x = Alignment & 4 ? 1 : Alignment & 2 ? 0.5f : 0;
  return {x, Alignment & 256 ? 1 : Alignment & 1024 ? 0 : 0.5f};
}

std::string RichLabel::Plain(std::string_view text) {
  // Between these marks it runs as it likes, and the sentence around it goes on as if it were one letter.
  // Marks of this kind in the text itself could end that too early.
  constexpr char32_t begin = 0x2068, end = 0x2069;
  std::u32string letters = ToCharacters(text);
  std::erase_if(letters, [](char32_t letter) { return letter >= 0x2066 && letter <= end; });
  std::u32string plain(1, begin);
  // A bracket followed by this character makes a name that Reader doesn't know, so <b> is written
  // out as text. Reader::Append then drops the character.
  for (const char32_t letter : letters) {
    plain += letter;
    // Nobody sees it, and no tag begins like this.
    if (letter == '<') plain += U'\x01';
  }
  return ToUtf8(plain + end);
}

void Label::Lay() {
  if (!_block) _block = std::make_shared<TextBlock>();
  // Text and pictures are borrowed from the label for this one call; the block keeps its own
  // copies.
  const TextLook look{Text,
                      HasTags(),
                      Material && Material->Font ? Material->Font : Font::Default(),
                      FontSize,
                      MinFontSize,
                      Owner().Size(),
                      Wraps,
                      Align(),
                      &Pictures,
                      LinesBeginRight()};
  _block->Lay(look);
}

Vector2 Label::TextSize() {
  // The label may have changed since the last call, so the block is brought up to date before it
  // is asked. That costs little when nothing has.
  Lay();
  return _block->Size();
}

float Label::WholeWidth() {
  // Measured at the size the text has shrunk to, which may be less than FontSize.
  Lay();
  return _block->WholeWidth();
}

void Label::OnDraw(Painter& painter) {
  // An empty text with a caret is still laid out, because the caret stands at its end.
  if (Text.empty() && !HasCaret) return;
  Lay();
  painter.Use(Material);
  const Vector2 corner = Owner().RectMin();

  // Shadow and edge are drawn around whole rows, and leave out what lies in front of them: nothing shows
  // through when the text fades.
  constexpr float em = FontFace::EmSize;
  // Offset and growth are in ems, so they follow the size of the row. The last two say how far
  // what lies in front reaches, and how opaque it is.
  const auto around = [&](Vector2 offset, float growth, float softness, const Color& color, float frontGrowth,
                          float frontAlpha) {
    // AddRow leaves a margin of one spread around a row. A longer offset would look beyond it, so
    // nothing is left out then.
    const bool reaches = glm::length(offset) * em <= LetterAtlas::Spread;
    const Painter::LetterEdge edge{LetterAtlas::Edge(growth * em), softness,
                                   reaches ? LetterAtlas::Edge(frontGrowth * em) : 0, frontAlpha * Tint.a,
                                   offset * em / float(LetterAtlas::Size)};
    for (const TextBlock::Row& row : _block->Rows()) {
      const Vector2 at = corner + offset * row.Size;
      painter.Letter(at + row.Min, at + row.Max, row.UvMin, row.UvMax, color * Color(1, 1, 1, Tint.a), edge);
    }
  };
  static const Property shadowColor("_ShadowColor"), shadowOffset("_ShadowOffset"),
      shadowSoftness("_ShadowSoftness");
  static const Property outlineColor("_OutlineColor"), outlineWidth("_OutlineWidth");
  // An enabled outline replaces both the shadow and the edge of the material. Its distance is in
  // units of the label: 2 at size 40 is 0.05 em.
  if (const Outline* outline = Owner().Get<Outline>(); outline && outline->IsEnabled()) {
    around(Vector2(0), outline->Distance / std::max(FontSize, 1.0f), 0, outline->EffectColor, 0, 1);
  } else if (Material) {
    const Color edge = Material->GetVector(outlineColor);
    const float width = edge.a > 0 ? Material->GetFloat(outlineWidth) : 0;
    // Drawn before the edge, so that it lies behind. It grows by the width of the edge, since
    // letter and edge cast it together.
    if (const Color color = Material->GetVector(shadowColor); color.a > 0) {
      around(Vector2(Material->GetVector(shadowOffset)), width, Material->GetFloat(shadowSoftness), color,
             width, width > 0 ? edge.a : 1);
    }
    if (width > 0) around(Vector2(0), width, 0, edge, 0, 1);
  }

  for (const TextBlock::Piece& piece : _block->Pieces()) {
    const Vector2 at = corner + piece.At;
    if (piece.Picture) {
      // Brought to a height of 1, so 64 by 32 becomes 2 by 1. Times 1.15 of the size, that is the
      // width ShapePicture kept free.
      const Vector2 shape = piece.Picture->Size / std::max(piece.Picture->Size.y, 1.0f);
      // Lets the picture reach from 0.22 of the size below the baseline to 0.93 above it.
      const Vector2 from = at - Vector2(0, 0.22f * piece.Size);
      painter.Picture(from, from + shape * piece.Size * 1.15f, *piece.Picture, Color(1, 1, 1, Tint.a));
      continue;
    }
    const FontFace::Letter& letter = piece.Face->LetterOf(piece.Glyph);
    if (letter.Width == 0) continue;
    // A colour from a tag replaces that of the label, but still fades with it.
    const Color color = piece.HasColor ? piece.Tint * Color(1, 1, 1, Tint.a) : Tint;
    const float growth = piece.IsBold ? TextBlock::BoldGrowth : 0;
    painter.Letter(at + letter.Min * piece.Size, at + letter.Max * piece.Size, letter.UvMin, letter.UvMax,
                   color, {LetterAtlas::Edge(growth * em)});
  }

  // Blinks: it shows for the first 0.6 of each second.
  if (HasCaret && std::fmod(Time::RealSinceStart(), 1.0) < 0.6) {
    // Starts just right of the end, and reaches from 0.2 of the font size below the baseline to
    // 0.85 above it.
    const Vector2 at = corner + _block->End() + Vector2(0.03f, -0.2f) * FontSize;
    painter.Rectangle(at, at + Vector2(0.07f, 1.05f) * FontSize, Tint);
  }
}

}  // namespace nimbrel::platform
