#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/picture/Sprite.h"
#include "platform/text/Font.h"

namespace nimbrel::platform {

// What a text should look like. Lengths are in units of the label.
struct TextLook {
  std::string_view Text;
  // <color=#FF8000>..</color>, <size=150%>..</size>, <b>..</b>, <br>, and <sprite=Images/ui/coin> or, for
  // the pictures below, <sprite=0>. What isn't one of these is text.
  bool HasTags = false;
  std::shared_ptr<const platform::Font> Font;
  float Size = 32;
  // A text that doesn't fit into its room shrinks down to this size; 0 keeps it as it is. One that isn't
  // broken into lines, and is still too long, ends in an ellipsis.
  float MinSize = 0;
  // Lines are broken at the width of the room; 0 stands for no end.
  Vector2 Room{0};
  bool Wraps = true;
  // Where the text lies in the room, 0..1 from the lower left.
  Vector2 Align{0, 1};
  const std::vector<std::shared_ptr<const Sprite>>* Pictures = nullptr;
  // Words that would begin at the left begin at the right. Numbers stay where they are, since they belong to
  // what stands beside them, and so does what is broken into lines and has no letters that run to the left.
  bool BeginsRight = false;
};

// A text that is laid out: shaped letters in lines, each at its place. It keeps them until it is asked for
// something else.
class TextBlock {
 public:
  // A letter or picture, relative to the lower left corner of the room.
  struct Piece {
    Vector2 At;  // where it is written
    float Size;  // of an em
    FontFace* Face;
    std::uint32_t Glyph;
    // Its own colour, when the text gives it one.
    bool HasColor, IsBold;
    Color Tint;
    std::shared_ptr<const Sprite> Picture;
  };

  // Letters that stand side by side, as one shape in the atlas: what is drawn around and below them has no
  // seams then.
  struct Row {
    Vector2 Min, Max, UvMin, UvMax;
    float Size;
  };

  // Does nothing when it is laid out so already.
  void Lay(const TextLook& look);
  const std::vector<Piece>& Pieces() const { return _pieces; }
  const std::vector<Row>& Rows();
  // The smallest room that holds the text.
  Vector2 Size() const { return _size; }
  // The width of its longest line if none were broken.
  float WholeWidth() const { return _wholeWidth; }
  // Where the next letter would be written.
  Vector2 End() const { return _end; }

  // How much fatter bold letters are than their font, in ems.
  static constexpr float BoldGrowth = 0.025f;

 private:
  // Letters beyond the number give way to an ellipsis.
  void LayOut(const TextLook& look, std::size_t atMost = SIZE_MAX);
  void AddRow(std::size_t from, std::size_t to);

  std::string _text;
  TextLook _look;
  std::vector<std::shared_ptr<const Sprite>> _pictures;
  bool _isLaid = false;
  std::vector<Piece> _pieces;
  std::vector<Row> _rows;
  std::uint32_t _round = 0;  // of the atlas that holds the rows
  Vector2 _size{0}, _end{0};
  float _wholeWidth = 0;
};

}  // namespace nimbrel::platform
