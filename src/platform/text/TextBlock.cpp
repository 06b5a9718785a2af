/*
 * Turns a text with simple tags into placed glyphs, and joins these into shapes for the atlas. Lay
 * skips a look it already has, otherwise it calls LayOut until the text fits. There Reader fills
 * the desk with letters and styles, then FindLevels, Shaper and BreakLines work on one paragraph
 * after the other, and MeasureLines, FindParts and Write place the result as pieces. Later steps
 * refer to letters by their index on the desk, so the order is fixed. The blocks share that desk,
 * so one layout must end before another begins. Rows makes its shapes from the pieces when asked.
 */
#include "platform/text/TextBlock.h"

#include <fribidi.h>
#include <hb.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <optional>

#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/text/LetterAtlas.h"
#include "platform/text/Utf8.h"

namespace nimbrel::platform {
namespace {

// Stands among the letters for a picture, so that levels, runs and line breaks treat it like a
// character. It means a picture only when its style has one; typed into a text, it is shaped as
// usual.
constexpr char32_t pictureMark = 0xFFFC;

// How some of the characters differ from the rest.
struct Style {
  // Relative to the size of the look: 1.5 writes letters of 48 in a look of 32.
  float Scale = 1;
  bool IsBold = false, HasColor = false;
  Color Tint{1};
  std::shared_ptr<const Sprite> Picture;
};

// Runs, lines and glyphs refer to a letter by its index. Shaping adds to its Advance; one that was
// merged into another's glyph keeps 0.
struct Letter {
  char32_t Character;
  // Index into Desk::Styles. A changed style is appended there and not written over, so earlier
  // letters keep theirs.
  std::uint16_t Style;
  FriBidiLevel Level = 0;
  float Advance = 0;
};

// A row of characters that the shaper takes at once.
struct Run {
  // Half open, like the other ranges here: To is the first letter that no longer belongs.
  std::size_t From, To;
  FontFace* Face;
  std::size_t FirstGlyph = 0, EndOfGlyphs = 0;
};

// A shaped letter; several may stand for one character, and one for several.
struct Glyph {
  std::uint32_t Number;
  // Index of the letter it belongs to, by which Write finds its line and style.
  std::size_t Cluster;
  Vector2 Offset;
  float Advance;
};

struct Line {
  std::size_t From, To;
  // Without the spaces at its end, which may hang over the edge of the room.
  float Width;
};

// The part of a run that lies on a line.
struct Part {
  std::size_t Run, From, To;
  FriBidiLevel Level;
};

// What a text is laid out with. It is used again for the next one: lists that scroll ask for no memory.
struct Desk {
  std::vector<Letter> Letters;
  std::vector<Style> Styles;
  std::vector<Run> Runs;
  std::vector<Glyph> Glyphs;  // of one run after the other, each from left to right
  std::vector<Line> Lines;
  std::vector<float> Scales;  // of the lines
  std::vector<Part> Parts;
  std::u32string Characters;
  std::vector<FriBidiChar> BidiCharacters;
  std::vector<FriBidiCharType> Types;
  std::vector<FriBidiBracketType> Brackets;
  std::vector<FriBidiLevel> Levels;
  // Whether there are any letters, and any that run to the left.
  bool HasWords = false, RunsLeft = false;

  void Clear() {
    Letters.clear();
    // One plain style has to be there: Reader takes the last style as the one in force, and the
    // ellipsis uses the first.
    Styles.assign(1, Style());
    Runs.clear();
    Glyphs.clear();
    Lines.clear();
    Scales.clear();
    HasWords = RunsLeft = false;
  }
};
// Never destroyed, so no destructor runs for it at exit. The letters stay after LayOut, because
// CountFitting reads them.
Desk& desk = *new Desk;

constexpr char32_t ellipsis = 0x2026;

// Whatever it holds.
bool IsOneLine(const TextLook& look) {
  return !look.Wraps && look.MinSize > 0;
}

// ---------------------------------------------------------------- tags

std::optional<Color> ParseColor(std::string_view text) {
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return std::nullopt;
  std::uint32_t number = 0;
  const char* const end = text.data() + text.size();
  // Parsing that stops early has met something other than a hex digit, as in #12345G.
  if (std::from_chars(text.data() + 1, end, number, 16).ptr != end) return std::nullopt;
  // Six digits have no alpha and get 255: FF8000 becomes FF8000FF, which gives about 1, 0.5, 0 and
  // 1.
  if (text.size() == 7) number = number << 8 | 255;
  return Color(number >> 24, number >> 16 & 255, number >> 8 & 255, number & 255) / 255.0f;
}

// What follows the number is ignored, so 150% gives 150.
float ParseNumber(std::string_view text, float otherwise) {
  float number = 0;
  return std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc() ? number
                                                                                           : otherwise;
}

// Goes through the text once and appends letters to the desk. For an open tag, _open keeps the
// style from before it, so that its end can undo the change.
class Reader {
 public:
  explicit Reader(const TextLook& look) : _look(look) {}

  void Read() {
    std::string_view rest = _look.Text;
    while (!rest.empty()) {
      const std::size_t open = _look.HasTags ? rest.find('<') : std::string_view::npos;
      ReadCharacters(rest.substr(0, open), desk.Characters);
      Append(desk.Characters);
      if (open == std::string_view::npos) return;
      const std::size_t close = rest.find('>', open);
      if (close != std::string_view::npos && Apply(rest.substr(open + 1, close - open - 1))) {
        rest.remove_prefix(close + 1);
      } else {
        // What is no tag gives up just its bracket, and reading goes on right behind it: in <x<b>
        // the first bracket and the x become text, and <b> is still found.
        Append(U"<");
        rest.remove_prefix(open + 1);
      }
    }
  }

 private:
  void Append(std::u32string_view characters) {
    for (const char32_t character : characters) {
      // A text that must stay on one line takes its line ends as spaces, so LayOut finds a single
      // paragraph in it.
      const bool isEnd = character == '\n', isSpace = character == '\t' || (isEnd && IsOneLine(_look));
      // Other control characters vanish, among them the one that RichLabel::Plain puts behind a
      // bracket.
      if (character < ' ' && !isEnd && !isSpace) continue;
      // A little picture that no font has would only be an empty box.
      constexpr char32_t firstEmoji = 0x1F000, endOfEmoji = 0x20000;
      if (character >= firstEmoji && character < endOfEmoji &&
          _look.Font->FaceFor(character).GlyphOf(character) == 0)
        continue;
      _letters.push_back({isSpace ? U' ' : character, static_cast<std::uint16_t>(_styles.size() - 1)});
    }
  }

  // False when it is no tag.
  bool Apply(std::string_view tag) {
    const std::size_t equals = tag.find('=');
    const std::string_view name = tag.substr(0, equals);
    std::string_view value = equals == std::string_view::npos ? std::string_view() : tag.substr(equals + 1);
    if (value.size() > 1 && value.front() == '"' && value.back() == '"')
      value = value.substr(1, value.size() - 2);
    if (name == "br") {
      Append(U"\n");
    } else if (name == "sprite") {
      Style picture = _styles.back();
      // Digits alone are an index into the look's pictures, anything else is a path. An index past
      // the end leaves the picture empty.
      if (!value.empty() &&
          std::all_of(value.begin(), value.end(), [](char c) { return c >= '0' && c <= '9'; })) {
        const auto index = static_cast<std::size_t>(ParseNumber(value, 0));
        if (_look.Pictures && index < _look.Pictures->size()) picture.Picture = (*_look.Pictures)[index];
      } else {
        picture.Picture = Resources::Load<Sprite>(value);
        if (!picture.Picture) Log::Error("<{0}>: missing asset", tag);
      }
      // A picture that can't be had takes no room, yet the tag is used up and doesn't show as
      // text.
      if (!picture.Picture) return true;
      // Copied before the picture's style is pushed, since back() is that style afterwards.
      // Letters after the picture need the old one.
      const Style before = _styles.back();
      _styles.push_back(picture);
      Append(std::u32string_view(&pictureMark, 1));
      _styles.push_back(before);
    } else if (name == "/color" || name == "/size" || name == "/b") {
      // Closes the innermost open tag of this name, even when others were opened after it: in
      // <b><color=#FF0000>x</b>y</color> the y is red but not bold. An end without a beginning is
      // swallowed.
      for (std::size_t i = _open.size(); i-- > 0;) {
        if (_open[i].first != name.substr(1)) continue;
        // Only what this tag changed returns to what it was.
        Style style = _styles.back();
        const Style& before = _open[i].second;
        if (name == "/size") {
          style.Scale = before.Scale;
        } else if (name == "/b") {
          style.IsBold = before.IsBold;
        } else {
          style.HasColor = before.HasColor;
          style.Tint = before.Tint;
        }
        _styles.push_back(style);
        _open.erase(_open.begin() + static_cast<std::ptrdiff_t>(i));
        break;
      }
    } else if (name == "color" || name == "size" || name == "b") {
      Style style = _styles.back();
      if (name == "b") {
        style.IsBold = true;
      } else if (name == "size") {
        const float size = ParseNumber(value, _look.Size);
        // Both kinds refer to the look's size, not to an enclosing tag. A plain 48 in a look of 32
        // gives 1.5, and stays 48 while Lay shrinks the look; a percentage shrinks along.
        style.Scale = value.ends_with('%') ? size / 100 : size / std::max(_look.Size, 1.0f);
      } else if (const auto color = ParseColor(value)) {
        style.HasColor = true;
        style.Tint = *color;
      } else {
        return false;
      }
      _open.emplace_back(name, _styles.back());
      _styles.push_back(style);
    } else {
      return false;
    }
    return true;
  }

  const TextLook& _look;
  std::vector<Letter>& _letters = desk.Letters;
  std::vector<Style>& _styles = desk.Styles;
  // The names are views into the look's text, which has to outlive the reader.
  std::vector<std::pair<std::string_view, Style>> _open;
};

// ---------------------------------------------------------------- shaping

// These say how the letters around them run, and aren't seen themselves.
bool IsDirectionMark(char32_t c) {
  return (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069) || c == 0x200E || c == 0x200F ||
         c == 0x061C;
}

// The order of reading: an even level runs to the right, an odd one to the left.
void FindLevels(std::vector<Letter>& letters, std::size_t from, std::size_t to) {
  const auto count = static_cast<FriBidiStrIndex>(to - from);
  if (count == 0) return;
  auto &characters = desk.BidiCharacters, &types = desk.Types;
  auto& brackets = desk.Brackets;
  auto& levels = desk.Levels;
  characters.clear();
  for (std::size_t i = from; i < to; ++i) characters.push_back(letters[i].Character);
  types.resize(to - from);
  brackets.resize(to - from);
  levels.resize(to - from);
  fribidi_get_bidi_types(characters.data(), count, types.data());
  // Gathered over the paragraphs of a text; LayOut uses it to choose the side on which the text
  // begins.
  for (const FriBidiCharType type : types) {
    desk.HasWords = desk.HasWords || FRIBIDI_IS_LETTER(type);
    desk.RunsLeft = desk.RunsLeft || (FRIBIDI_IS_LETTER(type) && FRIBIDI_IS_RTL(type));
  }
  fribidi_get_bracket_types(characters.data(), count, types.data(), brackets.data());
  // Neutral, so the first letter with a direction decides for the paragraph. Without one it runs
  // to the right.
  FriBidiParType base = FRIBIDI_PAR_ON;
  // 0 means that it failed. The levels then stay 0, and the letters run to the right as they come.
  if (fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), count, &base, levels.data()) == 0)
    return;
  for (std::size_t i = from; i < to; ++i) letters[i].Level = levels[i - from];
}

// Splits a paragraph into runs of one level, style, face and script, since HarfBuzz shapes one
// such stretch at a time. The levels must have been found before.
class Shaper {
 public:
  explicit Shaper(const TextLook& look) : _look(look) {}

  void Shape(std::size_t from, std::size_t to) {
    while (from < to) {
      Run run{from, from + 1, FaceFor(from)};
      // A run may open with a character of no particular script. Continues then takes the script
      // of the first letter that has one: (abc starts as common and becomes Latin.
      hb_script_t script = ScriptOf(from);
      for (; run.To < to && Continues(run, run.To, script); ++run.To) {
      }
      run.FirstGlyph = _glyphs.size();
      if (_letters[from].Character == pictureMark && StyleOf(from).Picture) {
        ShapePicture(run);
      } else {
        ShapeText(run, script);
      }
      run.EndOfGlyphs = _glyphs.size();
      desk.Runs.push_back(run);
      from = run.To;
    }
  }

 private:
  const Style& StyleOf(std::size_t letter) const { return _styles[_letters[letter].Style]; }
  float SizeOf(std::size_t letter) const { return _look.Size * StyleOf(letter).Scale; }

  FontFace* FaceFor(std::size_t letter) const { return &_look.Font->FaceFor(_letters[letter].Character); }

  hb_script_t ScriptOf(std::size_t letter) const {
    const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), _letters[letter].Character);
    // Combining marks inherit their script. As common ones they don't end the run of the letter
    // they sit on.
    return script == HB_SCRIPT_INHERITED ? HB_SCRIPT_COMMON : script;
  }

  bool Continues(const Run& run, std::size_t next, hb_script_t& script) const {
    const Letter &first = _letters[run.From], &letter = _letters[next];
    // They join the open run whatever their level or style, since ShapeText gives them no glyph.
    if (IsDirectionMark(letter.Character)) return true;
    if (letter.Level != first.Level || letter.Style != first.Style) return false;
    // A space or a point goes with what it stands in, unless the font lacks it.
    const hb_script_t own = ScriptOf(next);
    if (own == HB_SCRIPT_COMMON) return run.Face->GlyphOf(letter.Character) != 0 || FaceFor(next) == run.Face;
    if (script == HB_SCRIPT_COMMON && FaceFor(next) == run.Face) script = own;
    return own == script && FaceFor(next) == run.Face;
  }

  void ShapePicture(const Run& run) {
    const Vector2 size = StyleOf(run.From).Picture->Size;
    // The 1.15 is also in Label::OnDraw, and both have to agree. At size 32 a picture twice as
    // wide as high takes 32 * 1.15 * 2 = 73.6.
    const float advance = SizeOf(run.From) * 1.15f * (size.y > 0 ? size.x / size.y : 1);
    _letters[run.From].Advance = advance;
    _glyphs.push_back({0, run.From, Vector2(0), advance});
  }

  void ShapeText(const Run& run, hb_script_t script) {
    // One buffer serves run after run. Clearing it also resets content type, direction and script,
    // so these are set again below.
    static hb_buffer_t* const buffer = hb_buffer_create();
    hb_buffer_clear_contents(buffer);
    for (std::size_t i = run.From; i < run.To; ++i) {
      const char32_t character = _letters[i].Character;
      // The index goes along as the cluster, which leads from a glyph back to its letter.
      if (!IsDirectionMark(character)) hb_buffer_add(buffer, character, static_cast<unsigned>(i));
    }
    hb_buffer_set_content_type(buffer, HB_BUFFER_CONTENT_TYPE_UNICODE);
    // Glyphs come out from left to right in both cases, as Write needs them.
    hb_buffer_set_direction(buffer, _letters[run.From].Level % 2 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer, script);
    hb_shape(run.Face->Shaper(), buffer, nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
    // The first letter's size holds for the whole run, since a new style begins a new run.
    const float scale = SizeOf(run.From) / FontFace::Units;
    for (unsigned i = 0; i < count; ++i) {
      const float advance = static_cast<float>(places[i].x_advance) * scale;
      // Added up, since one letter may have several glyphs. When f and i become one glyph, the f
      // gets its width and the i keeps 0.
      _letters[infos[i].cluster].Advance += advance;
      _glyphs.push_back({infos[i].codepoint, infos[i].cluster,
                         Vector2(places[i].x_offset, places[i].y_offset) * scale, advance});
    }
  }

  const TextLook& _look;
  std::vector<Letter>& _letters = desk.Letters;
  const std::vector<Style>& _styles = desk.Styles;
  std::vector<Glyph>& _glyphs = desk.Glyphs;
};

// ---------------------------------------------------------------- lines

bool IsSpace(char32_t character) {
  return character == ' ' || character == '\t' || character == 0x200B;
}

// Breaks after spaces and hyphens, and inside a word only when it is longer than a line.
void BreakLines(const std::vector<Letter>& letters, std::size_t from, std::size_t to, float room,
                std::vector<Line>& lines) {
  // The line can last end at breakAt, which equals start while there is no such place. With
  // letters of 10 and a room of 50, "abc def" overflows at the e: the first line closes behind the
  // space with a width of 30, and the d moves to the next.
  std::size_t start = from, breakAt = from;
  float width = 0, widthAtBreak = 0;  // up to the last letter that isn't a space
  float end = 0;
  const auto close = [&](std::size_t at, float lineWidth) {
    lines.push_back({start, at, lineWidth});
    start = at;
  };
  for (std::size_t i = from; i < to; ++i) {
    const float advance = letters[i].Advance;
    const bool isSpace = IsSpace(letters[i].Character);
    // Spaces hang over the edge and don't break a line. It must hold a letter already, so one
    // wider than the room still gets a place. The small margin forgives rounding.
    if (!isSpace && room > 0 && end + advance > room + 0.01f && i > start) {
      if (breakAt > start) {
        const std::size_t next = breakAt;
        close(next, widthAtBreak);
        end = 0;
        // The letters since the break move to the new line, so their widths are summed again.
        for (std::size_t k = next; k < i; ++k) end += letters[k].Advance;
      } else {
        close(i, width);
        end = 0;
      }
      breakAt = start;
    }
    end += advance;
    if (!isSpace) width = end;
    // A hyphen counts towards the width of the line it ends, a space doesn't.
    if (isSpace || letters[i].Character == '-') {
      breakAt = i + 1;
      widthAtBreak = width;
    }
  }
  // An empty paragraph becomes a line as well, so that it takes up its height.
  close(to, start == to ? 0 : width);
}

float WholeWidth(const std::vector<Letter>& letters, std::size_t from, std::size_t to) {
  while (to > from && IsSpace(letters[to - 1].Character)) --to;
  float width = 0;
  for (; from < to; ++from) width += letters[from].Advance;
  return width;
}

// How many letters of the text that was laid out last stand in a line of this width, with an ellipsis.
std::size_t CountFitting(float room, float size) {
  // A room of 100 at size 20 leaves 80, so two letters of 30 fit. Spaces right before the ellipsis
  // are dropped.
  room -= size;  // which is a little wider than the ellipsis
  std::size_t count = 0;
  while (count < desk.Letters.size() && (room -= desk.Letters[count].Advance) >= 0) ++count;
  while (count > 0 && IsSpace(desk.Letters[count - 1].Character)) --count;
  return count;
}

// How large each line is written: as its largest letters. Returns how high all are together; the first starts
// at its ascent.
float MeasureLines(const TextLook& look) {
  const FontFace& main = *look.Font->Faces.front();
  float height = 0;
  for (const Line& line : desk.Lines) {
    // An empty line has nothing to measure and counts as 1. Others start from 0, so a line of
    // small letters is low.
    float scale = line.From == line.To ? 1.0f : 0.0f;
    for (std::size_t i = line.From; i < line.To; ++i)
      scale = std::max(scale, desk.Styles[desk.Letters[i].Style].Scale);
    // Scales is empty for the first line alone, so its entry may be added only after this. Later
    // lines count with the distance between lines.
    height +=
        (desk.Scales.empty() ? main.Ascent() + main.Descent() : look.Font->LineHeight) * scale * look.Size;
    desk.Scales.push_back(scale);
  }
  return height;
}

// The parts of runs that lie on a line, from left to right. The first run is where the line before ended.
void FindParts(const Line& line, std::size_t& firstRun) {
  const std::vector<Letter>& letters = desk.Letters;
  const std::vector<Run>& runs = desk.Runs;
  std::vector<Part>& parts = desk.Parts;
  parts.clear();
  while (firstRun < runs.size() && runs[firstRun].To <= line.From) ++firstRun;
  FriBidiLevel highest = 0;
  // A run that goes on into the next line stays the first one, so both lines get their part of it.
  for (std::size_t run = firstRun; run < runs.size() && runs[run].From < line.To; ++run) {
    const std::size_t from = std::max(line.From, runs[run].From);
    parts.push_back({run, from, std::min(line.To, runs[run].To), letters[from].Level});
    highest = std::max(highest, letters[from].Level);
  }
  // So far they stand in the order of reading.
  for (FriBidiLevel level = highest; level > 0; --level) {
    // Reordering as in the Unicode bidirectional algorithm: from the highest level down, stretches
    // at or above the level are turned round. Parts A, B, C with levels 1, 2, 1 become C, B, A.
    for (std::size_t i = 0; i < parts.size(); ++i) {
      std::size_t end = i;
      while (end < parts.size() && parts[end].Level >= level) ++end;
      std::reverse(parts.begin() + static_cast<std::ptrdiff_t>(i),
                   parts.begin() + static_cast<std::ptrdiff_t>(end));
      // The part at end is below the level, so the loop may step over it.
      i = end;
    }
  }
}

// Writes a line, whose parts have been found, from a place to the right. Returns where its next letter would
// be.
Vector2 Write(const Line& line, const TextLook& look, Vector2 at, std::vector<TextBlock::Piece>& pieces) {
  const std::vector<Letter>& letters = desk.Letters;
  // Spaces at the end of a line that runs to the left stand before it.
  std::size_t end = line.To;
  while (end > line.From && IsSpace(letters[end - 1].Character)) {
    --end;
    // The line's width leaves these spaces out, so without this shift the words would stand too
    // far to the right.
    if (letters[end].Level % 2) at.x -= letters[end].Advance;
  }
  const Vector2 left = at;
  for (const Part& part : desk.Parts) {
    const Run& run = desk.Runs[part.Run];
    for (std::size_t i = run.FirstGlyph; i < run.EndOfGlyphs; ++i) {
      const Glyph& glyph = desk.Glyphs[i];
      // Lines are broken after shaping, so the glyphs of a run may belong to several of them.
      if (glyph.Cluster < part.From || glyph.Cluster >= part.To) continue;
      const Style& style = desk.Styles[letters[glyph.Cluster].Style];
      const bool isPicture = letters[glyph.Cluster].Character == pictureMark && style.Picture;
      pieces.push_back({at + glyph.Offset, look.Size * style.Scale, run.Face, glyph.Number, style.HasColor,
                        style.IsBold, style.Tint, isPicture ? style.Picture : nullptr});
      at.x += glyph.Advance;
    }
  }
  const bool runsLeft = line.To > line.From && letters[line.To - 1].Level % 2;
  return runsLeft ? left : at;
}

}  // namespace

void TextBlock::Lay(const TextLook& look) {
  // Compares the pointers, not what the sprites hold.
  const bool hasSamePictures = look.Pictures ? _pictures == *look.Pictures : _pictures.empty();
  if (_isLaid && _text == look.Text && _look.HasTags == look.HasTags && _look.Font == look.Font &&
      _look.Size == look.Size && _look.MinSize == look.MinSize && _look.Room == look.Room &&
      _look.Wraps == look.Wraps && _look.Align == look.Align && _look.BeginsRight == look.BeginsRight &&
      hasSamePictures)
    return;
  _isLaid = true;
  _text = look.Text;
  _pictures = look.Pictures ? *look.Pictures : std::vector<std::shared_ptr<const Sprite>>();
  _look = look;
  // Text and pictures are borrowed from the caller and may be gone by the next call, so that one
  // is compared with the copies above.
  _look.Pictures = nullptr;
  _look.Text = {};

  TextLook tried = look;
  LayOut(tried);
  while (tried.Size > look.MinSize && look.MinSize > 0 && (_size.x > look.Room.x || _size.y > look.Room.y)) {
    // Lines that aren't broken are as long as their letters are large: sizes that can't fit are passed over.
    const float needed = look.Wraps ? tried.Size : tried.Size * look.Room.x / _size.x;
    do {
      tried.Size = std::max(tried.Size * 0.94f, look.MinSize);
    } while (tried.Size > needed && tried.Size > look.MinSize);
    LayOut(tried);
  }
  // The count comes from the letters still on the desk, before LayOut clears them.
  if (IsOneLine(look) && _size.x > look.Room.x) LayOut(tried, CountFitting(look.Room.x, tried.Size));
}

const std::vector<TextBlock::Row>& TextBlock::Rows() {
  LetterAtlas& atlas = LetterAtlas::Get();
  if (_round == atlas.Round()) return _rows;
  // Adding one may begin the atlas anew, once.
  for (int attempt = 0; attempt < 2 && _round != atlas.Round(); ++attempt) {
    _rows.clear();
    // Noted before a row is added: if the atlas begins a new round meanwhile, the places of the
    // rows so far are void, and the loop makes them again.
    _round = atlas.Round();
    for (std::size_t from = 0; from < _pieces.size();) {
      const Piece& first = _pieces[from];
      std::size_t to = from + 1;
      // Long ones are parted, since the atlas is only so wide.
      const float longest = LetterAtlas::Size / 2.0f * first.Size / FontFace::EmSize;
      // Marks that sit a little higher or lower stay in the row, while the next line or another
      // size begins a new one.
      while (to < _pieces.size() && _pieces[to].Size == first.Size &&
             std::abs(_pieces[to].At.y - first.At.y) < first.Size / 2 &&
             std::abs(_pieces[to].At.x - first.At.x) < longest)
        ++to;
      AddRow(from, to);
      from = to;
    }
  }
  return _rows;
}

void TextBlock::AddRow(std::size_t from, std::size_t to) {
  // Twice the reach of the distances: a shadow looks that far for what lies in front of it.
  constexpr float room = LetterAtlas::Spread;
  // From here on it counts in texels from the first piece; the corners are turned back into the
  // label's units at the end.
  const Vector2 origin = _pieces[from].At;
  const float scale = FontFace::EmSize / _pieces[from].Size;
  Vector2 min(1e9f), max(-1e9f);
  // Runs twice, to measure and then to write, and passes over pictures and letters without a
  // shape.
  const auto forEach = [&](const auto& visit) {
    for (std::size_t i = from; i < to; ++i) {
      if (_pieces[i].Picture) continue;
      const FontFace::Letter& letter = _pieces[i].Face->LetterOf(_pieces[i].Glyph);
      if (letter.Width > 0)
        visit(_pieces[i], letter, (_pieces[i].At - origin) * scale + letter.Min * float(FontFace::EmSize));
    }
  };
  forEach([&](const Piece&, const FontFace::Letter& letter, Vector2 at) {
    min = glm::min(min, at);
    max = glm::max(max, at + Vector2(letter.Width, letter.Height));
  });
  // Nothing visible was found, so the bounds are still inside out and there is no row to add.
  if (min.x > max.x) return;
  min = glm::floor(min) - room;
  max = glm::ceil(max) + room;
  const int width = int(max.x - min.x), height = int(max.y - min.y);
  static std::vector<std::uint8_t> shape;
  shape.assign(std::size_t(width) * height, 0);
  forEach([&](const Piece& piece, const FontFace::Letter& letter, Vector2 at) {
    // Between two texels it takes something of both.
    const Vector2 place = at - min, whole = glm::floor(place), part = place - whole;
    // The growth in steps of the stored distance, whose 255 steps span twice the spread.
    const int more = piece.IsBold ? int(BoldGrowth * FontFace::EmSize * 255 / (2 * LetterAtlas::Spread)) : 0;
    const auto texel = [&](int x, int y) {
      const bool isInside = x >= 0 && y >= 0 && x < letter.Width && y < letter.Height;
      return isInside ? float(letter.Distances[std::size_t(y) * letter.Width + x]) : 0.0f;
    };
    // One row and one column more than the letter has, for what the fraction pushes over its edge.
    for (int y = 0; y <= letter.Height; ++y) {
      std::uint8_t* const row = &shape[std::size_t(int(whole.y) + y) * width + std::size_t(whole.x)];
      for (int x = 0; x <= letter.Width; ++x) {
        // With a fraction of 0.25, three quarters come from the texel itself and one quarter from
        // its left neighbour; the same goes for the rows.
        const float value = glm::mix(glm::mix(texel(x, y), texel(x - 1, y), part.x),
                                     glm::mix(texel(x, y - 1), texel(x - 1, y - 1), part.x), part.y);
        // A texel of 0 stays 0 in bold letters too, so the growth doesn't spread over the whole
        // rectangle.
        const int own = value > 0 ? std::min(int(value + 0.5f) + more, 255) : 0;
        // The larger value wins where rectangles overlap, or the empty margin of one letter would
        // cut into its neighbour.
        row[x] = std::max(row[x], static_cast<std::uint8_t>(own));
      }
    }
  });
  const Shelves::Place place = LetterAtlas::Get().Add(width, height, shape.data());
  const Vector2 uv = Vector2(place.X, place.Y) / float(LetterAtlas::Size);
  _rows.push_back({origin + min / scale, origin + max / scale, uv,
                   uv + Vector2(width, height) / float(LetterAtlas::Size), _pieces[from].Size});
}

void TextBlock::LayOut(const TextLook& look, std::size_t atMost) {
  _pieces.clear();
  // Rows compares this with the round of the atlas, so it is reset along with the pieces.
  _round = 0;
  _size = Vector2(0);
  _wholeWidth = 0;
  _end = look.Room * look.Align;
  if (!look.Font || look.Font->Faces.empty()) return;

  desk.Clear();
  std::vector<Letter>& letters = desk.Letters;
  std::vector<Line>& lines = desk.Lines;
  Reader(look).Read();
  if (atMost < letters.size()) {
    letters.resize(atMost, Letter());
    // In the plain style, so it has the size that CountFitting left room for, and no colour from a
    // tag.
    letters.push_back({ellipsis, 0});
  }
  Shaper shaper(look);
  // Runs once more when from equals the size, so an empty text has one line, and one that ends in
  // a line end has an empty line after it. The line end itself lies in no run.
  for (std::size_t from = 0; from <= letters.size();) {
    std::size_t to = from;
    while (to < letters.size() && letters[to].Character != '\n') ++to;
    FindLevels(letters, from, to);
    shaper.Shape(from, to);
    BreakLines(letters, from, to, look.Wraps ? look.Room.x : 0, lines);
    _wholeWidth = std::max(_wholeWidth, platform::WholeWidth(letters, from, to));
    from = to + 1;
  }

  Vector2 align = look.Align;
  // An unbroken "120" has no letters and stays at the left. An empty text begins at the right,
  // which puts its end there.
  if (look.BeginsRight && align.x == 0 && ((look.Wraps ? desk.RunsLeft : desk.HasWords) || letters.empty()))
    align.x = 1;

  const FontFace& main = *look.Font->Faces.front();
  const std::vector<float>& scales = desk.Scales;
  const float height = MeasureLines(look);
  for (const Line& line : lines) _size.x = std::max(_size.x, line.Width);
  _size.y = height;
  const Vector2 room = look.Room;
  // The upper edge of the text. With a height of 40 in a room of 100 it lies at 100, 70 or 40 for
  // an align of 1, 0.5 or 0.
  float y = height + (room.y - height) * align.y;
  std::size_t firstRun = 0;
  for (std::size_t number = 0; number < lines.size(); ++number) {
    const Line& line = lines[number];
    // Goes down to the baseline in the same steps that MeasureLines added up.
    y -= (number == 0 ? main.Ascent() : look.Font->LineHeight) * scales[number] * look.Size;

    FindParts(line, firstRun);
    _end = Write(line, look, Vector2((room.x - line.Width) * align.x, y), _pieces);
  }
  // These hold pictures.
  desk.Styles.clear();
}

}  // namespace nimbrel::platform
