/*
 * Turns font files into letters that can be drawn at any size. FontFace::Make opens a file for
 * FreeType and HarfBuzz. LetterOf loads a glyph, has Outline cut it into short straight pieces,
 * lets MeasureDistances work out how far each texel lies from the edge, and puts the result into
 * the LetterAtlas. The distances stay with the letter, so when the atlas starts anew only the
 * copying is repeated. The working buffers are static, so only one thread at a time may ask for
 * letters.
 */
#include "platform/text/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include <hb-ft.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/text/LetterAtlas.h"

namespace nimbrel::platform {
namespace {

FT_Library Library() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return library;
}

// The outline of a letter as short straight pieces, in texels.
struct Outline {
  // All of them are kept, since turns can only be counted along the whole outline.
  std::vector<std::array<Vector2, 2>> Pieces;
  // Those between inside and outside.
  std::vector<std::array<Vector2, 2>> Edges;
  Vector2 At{0};

  static Vector2 Texels(const FT_Vector* point) { return Vector2(point->x, point->y) / 64.0f; }
  void LineTo(Vector2 to) {
    // Pieces are at most 2 texels long, so 5 texels make 3 of them, and DropInnerPieces can drop a
    // part of a line. Equal points make none, which keeps zero lengths out of later divisions.
    const int count = static_cast<int>(std::ceil(glm::distance(At, to) / 2));
    const Vector2 from = std::exchange(At, to);
    for (int i = 0; i < count; ++i) {
      const auto at = [&](int step) { return glm::mix(from, to, float(step) / float(count)); };
      Pieces.push_back({at(i), at(i + 1)});
    }
  }
  // So many that none leaves the curve by more than a fiftieth of a texel.
  template <class Curve>
  void CurveTo(float bend, Curve&& curve) {
    // A bend of 10 gives the root of 60, so 8 steps. There is at least one, as even a straight
    // curve must reach its end.
    const int count = std::clamp(static_cast<int>(std::ceil(std::sqrt(bend * 6))), 1, 32);
    for (int i = 1; i <= count; ++i) LineTo(curve(static_cast<float>(i) / static_cast<float>(count)));
  }

  void Read(FT_Outline& outline) {
    Pieces.clear();
    // Zeroed, so shift and delta are 0 and points come unchanged, in 64ths of a texel. Each
    // callback returns 0 to go on.
    FT_Outline_Funcs calls{};
    calls.move_to = [](const FT_Vector* to, void* self) {
      static_cast<Outline*>(self)->At = Texels(to);
      return 0;
    };
    calls.line_to = [](const FT_Vector* to, void* self) {
      static_cast<Outline*>(self)->LineTo(Texels(to));
      return 0;
    };
    calls.conic_to = [](const FT_Vector* by, const FT_Vector* to, void* self) {
      auto& own = *static_cast<Outline*>(self);
      const Vector2 a = own.At, b = Texels(by), c = Texels(to);
      own.CurveTo(glm::length(a - 2.0f * b + c),
                  [=](float t) { return glm::mix(glm::mix(a, b, t), glm::mix(b, c, t), t); });
      return 0;
    };
    calls.cubic_to = [](const FT_Vector* by, const FT_Vector* then, const FT_Vector* to, void* self) {
      auto& own = *static_cast<Outline*>(self);
      const Vector2 a = own.At, b = Texels(by), c = Texels(then), d = Texels(to);
      // A cubic's second derivative can be three times that of a quadratic with the same
      // differences, hence the 3.
      own.CurveTo(3 * std::max(glm::length(a - 2.0f * b + c), glm::length(b - 2.0f * c + d)), [=](float t) {
        const Vector2 ab = glm::mix(a, b, t), bc = glm::mix(b, c, t), cd = glm::mix(c, d, t);
        return glm::mix(glm::mix(ab, bc, t), glm::mix(bc, cd, t), t);
      });
      return 0;
    };
    FT_Outline_Decompose(&outline, &calls, this);
    DropInnerPieces();
  }

  // Where strokes cross, an outline also runs through the inside. Both its sides are inside there.
  void DropInnerPieces() {
    const auto isInside = [&](Vector2 point) {
      int turns = 0;
      for (const auto& [from, to] : Pieces) turns += CrossingOf(from, to, point.y, point.x);
      return turns != 0;
    };
    const auto isInner = [&](const std::array<Vector2, 2>& piece) {
      const Vector2 along = piece[1] - piece[0], middle = (piece[0] + piece[1]) * 0.5f;
      const Vector2 aside = Vector2(-along.y, along.x) * (0.05f / glm::length(along));
      return isInside(middle + aside) && isInside(middle - aside);
    };
    Edges.clear();
    std::copy_if(Pieces.begin(), Pieces.end(), std::back_inserter(Edges),
                 [&](const auto& piece) { return !isInner(piece); });
  }

  // 1 or -1 when the piece crosses the line at this height, upwards or down, to the left of a place.
  static int CrossingOf(Vector2 from, Vector2 to, float height, float left) {
    // An end exactly at this height counts as below it. So a corner shared by two pieces is
    // counted once, and a level piece not at all, which also keeps the next line from dividing by
    // zero.
    if ((from.y <= height) == (to.y <= height)) return 0;
    const float x = from.x + (to.x - from.x) * (height - from.y) / (to.y - from.y);
    return x > left ? 0 : to.y > from.y ? 1 : -1;
  }
};

// How far the middle of each texel lies from the edge of the letter, as the atlas stores it. Rows run upwards
// from the corner; there is room around for the distances outside.
void MeasureDistances(const Outline& outline, Vector2 corner, int width, int height,
                      std::vector<std::uint8_t>& result) {
  constexpr float reach = LetterAtlas::Spread;
  static std::vector<float> distances;
  static std::vector<std::pair<float, int>> crossings;
  // Distances stay squared until the end. Reach squared is the cap: what lies farther away would
  // read as 0 or 1 anyway.
  distances.assign(std::size_t(width) * height, reach * reach);
  for (const auto& [from, to] : outline.Edges) {
    // Shifted by half a texel, so that whole numbers x and y stand for the middles of texels.
    const Vector2 a = from - corner - 0.5f, along = to - from;
    const Vector2 low = glm::min(a, a + along) - reach, high = glm::max(a, a + along) + reach;
    const float length = glm::dot(along, along);
    const int left = std::max(0, int(std::ceil(low.x))), right = std::min(width - 1, int(high.x));
    for (int y = std::max(0, int(std::ceil(low.y))); y <= std::min(height - 1, int(high.y)); ++y) {
      float* const row = &distances[std::size_t(y) * width];
      for (int x = left; x <= right; ++x) {
        const Vector2 there = Vector2(x, y) - a;
        const Vector2 away = there - along * std::clamp(glm::dot(there, along) / length, 0.0f, 1.0f);
        row[x] = std::min(row[x], glm::dot(away, away));
      }
    }
  }
  result.resize(distances.size());
  for (int y = 0; y < height; ++y) {
    // Inside is where the outline goes around more often one way than the other.
    const float middle = corner.y + static_cast<float>(y) + 0.5f;
    crossings.clear();
    // Pieces, not Edges: without the inner ones the count would miss turns. Ends are treated as in
    // CrossingOf, so that both agree on what is inside.
    for (const auto& [from, to] : outline.Pieces) {
      if ((from.y <= middle) == (to.y <= middle)) continue;
      const float x = from.x + (to.x - from.x) * (middle - from.y) / (to.y - from.y);
      crossings.emplace_back(x - corner.x - 0.5f, to.y > from.y ? 1 : -1);
    }
    std::sort(crossings.begin(), crossings.end());
    int turns = 0;
    auto next = crossings.begin();
    for (int x = 0; x < width; ++x) {
      for (; next != crossings.end() && next->first <= static_cast<float>(x); ++next) turns += next->second;
      const float distance = std::sqrt(distances[std::size_t(y) * width + x]);
      // 4 texels inside give 0.75, stored as 191; 4 outside give 0.25, stored as 64.
      const float share = 0.5f + (turns != 0 ? distance : -distance) / (2 * reach);
      result[std::size_t(y) * width + x] =
          static_cast<std::uint8_t>(std::clamp(share, 0.0f, 1.0f) * 255 + 0.5f);
    }
  }
}

}  // namespace

std::shared_ptr<FontFace> FontFace::Make(const std::string& name, std::string file) {
  std::shared_ptr<FontFace> face(new FontFace);
  // FreeType doesn't copy the bytes, so the face must hold them for as long as _face is open.
  face->_file = std::move(file);
  const auto* bytes = reinterpret_cast<const FT_Byte*>(face->_file.data());
  if (FT_New_Memory_Face(Library(), bytes, static_cast<FT_Long>(face->_file.size()), 0, &face->_face) != 0 ||
      FT_Set_Pixel_Sizes(face->_face, 0, EmSize) != 0) {
    Log::Error("{0}: not a font that can be used", name);
    return nullptr;
  }
  const float unitsPerEm = face->_face->units_per_EM;
  face->_ascent = static_cast<float>(face->_face->ascender) / unitsPerEm;
  face->_descent = static_cast<float>(-face->_face->descender) / unitsPerEm;
  // Takes its scale from the size of the face, so FT_Set_Pixel_Sizes must come first.
  face->_shaper = hb_ft_font_create(face->_face, nullptr);
  hb_ft_font_set_load_flags(face->_shaper, FT_LOAD_NO_HINTING);
  return face;
}

FontFace::~FontFace() {
  // The shaper uses _face without owning it, so it goes first; _file is destroyed only after this
  // body.
  hb_font_destroy(_shaper);
  FT_Done_Face(_face);
}

std::uint32_t FontFace::GlyphOf(char32_t character) const {
  return FT_Get_Char_Index(_face, character);
}

const FontFace::Letter& FontFace::LetterOf(std::uint32_t glyph) {
  LetterAtlas& atlas = LetterAtlas::Get();
  const auto [place, isNew] = _letters.try_emplace(glyph);
  Letter& letter = place->second;
  // A glyph without an outline, such as a space, or one that fails to load keeps a width of 0 and
  // isn't tried again.
  if (isNew && FT_Load_Glyph(_face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) == 0 &&
      _face->glyph->format == FT_GLYPH_FORMAT_OUTLINE && _face->glyph->outline.n_points > 0) {
    FT_BBox box;
    FT_Outline_Get_CBox(&_face->glyph->outline, &box);
    constexpr int room = LetterAtlas::Spread;
    // The box grows by Spread on each side for the distances outside. With xMin 130 and xMax 1500,
    // left is 2 - 8 = -6 and the width 24 + 8 + 6 = 38.
    const int left = int(std::floor(float(box.xMin) / 64)) - room,
              low = int(std::floor(float(box.yMin) / 64)) - room;
    letter.Width = int(std::ceil(float(box.xMax) / 64)) + room - left;
    letter.Height = int(std::ceil(float(box.yMax) / 64)) + room - low;
    letter.Min = Vector2(left, low) / float(EmSize);
    letter.Max = letter.Min + Vector2(letter.Width, letter.Height) / float(EmSize);
    static Outline outline;
    outline.Read(_face->glyph->outline);
    MeasureDistances(outline, Vector2(left, low), letter.Width, letter.Height, letter.Distances);
  }
  // A new letter has round 0 and the atlas starts at 1, so this doesn't return before the first
  // placing.
  if (letter.Round == atlas.Round()) return letter;
  if (letter.Width > 0) {
    const Shelves::Place at = atlas.Add(letter.Width, letter.Height, letter.Distances.data());
    letter.UvMin = Vector2(at.X, at.Y) / float(LetterAtlas::Size);
    letter.UvMax = letter.UvMin + Vector2(letter.Width, letter.Height) / float(LetterAtlas::Size);
  }
  // Read after Add, which may have begun a new round itself; with the older number the letter
  // would be stored twice.
  letter.Round = atlas.Round();
  return letter;
}

FontFace& Font::FaceFor(char32_t character) const {
  // Glyph 0 means that a face lacks the character. Faces must not be empty, as the fallback takes
  // the front one.
  const auto found = std::find_if(Faces.begin(), Faces.end(),
                                  [&](const auto& face) { return face->GlyphOf(character) != 0; });
  return found == Faces.end() ? *Faces.front() : **found;
}

static bool isSearched = false;
static std::shared_ptr<const Font>& standard = *new std::shared_ptr<const Font>;

const std::shared_ptr<const Font>& Font::Default() {
  // Set before loading, so that a missing font is looked for and reported only once until Reset.
  if (!std::exchange(isSearched, true)) {
    standard = Resources::Load<Font>("Fonts/Text");
    if (!standard) Log::Error("Fonts/Text: no such font; texts can't be drawn");
  }
  return standard;
}

void Font::Reset() {
  isSearched = false;
  // References that Default has returned turn null here; copies of the pointer keep the old font.
  standard = nullptr;
}

}  // namespace nimbrel::platform
