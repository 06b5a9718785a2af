#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/values/Vectors.h"

struct FT_FaceRec_;
struct hb_font_t;

namespace nimbrel::platform {

// One font file. Lengths are in ems: shares of the size of the text.
class FontFace {
 public:
  // Null, with an error line, when it is no font.
  static std::shared_ptr<FontFace> Make(const std::string& name, std::string file);
  ~FontFace();

  // 0 when the font lacks it.
  std::uint32_t GlyphOf(char32_t character) const;
  float Ascent() const { return _ascent; }
  float Descent() const { return _descent; }  // below the line, positive
  hb_font_t* Shaper() const { return _shaper; }
  // Letters are stored at this size, in texels for an em. The shaper counts in 64ths of them.
  static constexpr int EmSize = 56;
  static constexpr float Units = EmSize * 64;

  // How a glyph looks: its box around the point where it is written, and its place in the atlas of letters.
  struct Letter {
    Vector2 Min{0}, Max{0}, UvMin{0}, UvMax{0};
    std::uint32_t Round = 0;
    // What the atlas holds of it, so that it need not be worked out again.
    int Width = 0, Height = 0;
    std::vector<std::uint8_t> Distances;
  };
  const Letter& LetterOf(std::uint32_t glyph);

 private:
  FontFace() = default;
  std::string _file;
  FT_FaceRec_* _face = nullptr;
  hb_font_t* _shaper = nullptr;
  float _ascent = 0, _descent = 0;
  std::unordered_map<std::uint32_t, Letter> _letters;
};

// The letters of a text style: a font file and those that stand in for what it lacks. data/PATH.json names
// them: { "Files": ["Quicksand-Bold.ttf", "NotoSansArabicUI-Bold.ttf"] }, in the same folder.
class Font {
 public:
  std::string Name;
  std::vector<std::shared_ptr<FontFace>> Faces;
  // From one line to the next, in ems.
  float LineHeight = 1.25f;

  // The first face that has the character; the first of all when none has it.
  FontFace& FaceFor(char32_t character) const;
  // The font of texts that name none; null, with an error line, when its file is missing.
  static const std::shared_ptr<const Font>& Default();

 private:
  friend class Drawing;
  static void Reset();
};

}  // namespace nimbrel::platform
