#include "platform/text/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb-ft.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/describe/Resources.h"
#include "platform/scene/Log.h"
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

// The squared distance of each place of a row to the nearest source, given what each place already has: the
// lower envelope of parabolas that stand on them.
void SpreadDistances(float* row, int count, int stride) {
  static std::vector<float> values, starts;
  static std::vector<int> sources;
  values.resize(count);
  starts.resize(count + 1);
  sources.resize(count);
  for (int i = 0; i < count; ++i) values[i] = row[i * stride];
  int last = 0;
  sources[0] = 0;
  starts[0] = -1e9f;
  starts[1] = 1e9f;
  for (int i = 1; i < count; ++i) {
    float start = 0;
    for (;; --last) {
      const auto from = static_cast<float>(sources[last]), to = static_cast<float>(i);
      start = (values[i] - values[sources[last]] + to * to - from * from) / (2 * (to - from));
      if (start > starts[last]) break;
    }
    sources[++last] = i;
    starts[last] = start;
    starts[last + 1] = 1e9f;
  }
  for (int i = 0, source = 0; i < count; ++i) {
    while (starts[source + 1] < static_cast<float>(i)) ++source;
    const auto away = static_cast<float>(i - sources[source]);
    row[i * stride] = away * away + values[sources[source]];
  }
}

// How far each texel lies from the edge of the letter, as the atlas stores it. Rows run upwards, and there is
// room around for the distances outside. A texel that is half covered lies on the edge.
std::vector<std::uint8_t> DistancesOf(const FT_Bitmap& letter) {
  constexpr int room = LetterAtlas::Spread;
  const int width = static_cast<int>(letter.width) + 2 * room,
            height = static_cast<int>(letter.rows) + 2 * room;
  std::vector<float> outside(std::size_t(width) * height, 1e6f), inside(outside.size(), 0.0f);
  for (int y = 0; y < static_cast<int>(letter.rows); ++y) {
    for (int x = 0; x < static_cast<int>(letter.width); ++x) {
      const float from = 0.5f - float(letter.buffer[y * letter.pitch + x]) / 255;
      const std::size_t at = std::size_t(height - 1 - room - y) * width + x + room;
      outside[at] = from == 0.5f ? 1e6f : from > 0 ? from * from : 0;
      inside[at] = from == -0.5f ? 1e6f : from < 0 ? from * from : 0;
    }
  }
  for (std::vector<float>* grid : {&outside, &inside}) {
    for (int x = 0; x < width; ++x) SpreadDistances(grid->data() + x, height, width);
    for (int y = 0; y < height; ++y) SpreadDistances(grid->data() + std::size_t(y) * width, width, 1);
  }
  std::vector<std::uint8_t> distances(outside.size());
  for (std::size_t i = 0; i < distances.size(); ++i) {
    const float distance = std::sqrt(outside[i]) - std::sqrt(inside[i]);
    distances[i] = static_cast<std::uint8_t>(
        std::clamp(0.5f - distance / (2 * LetterAtlas::Spread), 0.0f, 1.0f) * 255 + 0.5f);
  }
  return distances;
}

}  // namespace

std::shared_ptr<FontFace> FontFace::Make(const std::string& name, std::string file) {
  std::shared_ptr<FontFace> face(new FontFace);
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
  face->_shaper = hb_ft_font_create(face->_face, nullptr);
  hb_ft_font_set_load_flags(face->_shaper, FT_LOAD_NO_HINTING);
  return face;
}

FontFace::~FontFace() {
  hb_font_destroy(_shaper);
  FT_Done_Face(_face);
}

std::uint32_t FontFace::GlyphOf(char32_t character) const {
  return FT_Get_Char_Index(_face, character);
}

const FontFace::Letter& FontFace::LetterOf(std::uint32_t glyph) {
  LetterAtlas& atlas = LetterAtlas::Get();
  Letter& letter = _letters[glyph];
  if (letter.Round == atlas.Round()) return letter;
  letter = {};
  const FT_GlyphSlot slot = _face->glyph;
  if (FT_Load_Glyph(_face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_RENDER) == 0 && slot->bitmap.width > 0 &&
      slot->bitmap.pixel_mode == FT_PIXEL_MODE_GRAY) {
    constexpr int room = LetterAtlas::Spread;
    const int width = static_cast<int>(slot->bitmap.width) + 2 * room;
    const int height = static_cast<int>(slot->bitmap.rows) + 2 * room;
    const Shelves::Place place = atlas.Add(width, height, DistancesOf(slot->bitmap).data());
    const Vector2 size(width, height), at(place.X, place.Y);
    letter.Min = Vector2(slot->bitmap_left - room, slot->bitmap_top + room - height) / float(EmSize);
    letter.Max = letter.Min + size / float(EmSize);
    letter.UvMin = at / float(LetterAtlas::Size);
    letter.UvMax = (at + size) / float(LetterAtlas::Size);
  }
  letter.Round = atlas.Round();
  return letter;
}

FontFace& Font::FaceFor(char32_t character) const {
  const auto found = std::find_if(Faces.begin(), Faces.end(),
                                  [&](const auto& face) { return face->GlyphOf(character) != 0; });
  return found == Faces.end() ? *Faces.front() : **found;
}

static bool isSearched = false;
static std::shared_ptr<const Font>& standard = *new std::shared_ptr<const Font>;

const std::shared_ptr<const Font>& Font::Default() {
  if (!std::exchange(isSearched, true)) {
    standard = Resources::Load<Font>("Fonts/Text");
    if (!standard) Log::Error("Fonts/Text: no such font; texts can't be drawn");
  }
  return standard;
}

void Font::Reset() {
  isSearched = false;
  standard = nullptr;
}

}  // namespace nimbrel::platform
