#include "platform/text/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include <hb-ft.h>

#include <algorithm>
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
    FT_Int spread = LetterAtlas::Spread;
    FT_Property_Set(made, "bsdf", "spread", &spread);
    return made;
  }();
  return library;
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
  // The way over the bitmap also gets outlines right that overlap themselves.
  if (FT_Load_Glyph(_face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_RENDER) == 0 && slot->bitmap.width > 0 &&
      FT_Render_Glyph(slot, FT_RENDER_MODE_SDF) == 0) {
    const int width = static_cast<int>(slot->bitmap.width), height = static_cast<int>(slot->bitmap.rows);
    std::vector<std::uint8_t> rows(std::size_t(width) * height);
    for (int y = 0; y < height; ++y) {
      std::copy_n(slot->bitmap.buffer + std::ptrdiff_t(height - 1 - y) * slot->bitmap.pitch, width,
                  &rows[std::size_t(y) * width]);
    }
    const Shelves::Place place = atlas.Add(width, height, rows.data());
    const Vector2 size(width, height), at(place.X, place.Y);
    letter.Min = Vector2(slot->bitmap_left, slot->bitmap_top - height) / float(EmSize);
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
