/*
 * Lays text out and checks where its letters land, which size and colour they get and where lines
 * break or end. Most tests go through a helper that keeps the text, hands it to one shared block
 * and returns that block, so each layout replaces the one before and a size to compare with has to
 * be copied first. The results are read as glyph pieces, as an overall size, or as rows of marks
 * that stand for the letters from left to right. The last test swaps in missing and broken fonts
 * and reads the errors they leave.
 */
#include <gmock/gmock.h>

#include "platform/text/TextBlock.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"
#include "platform/ui/ReadingOrder.h"
#include "support/EngineTest.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::platform;
using testing::ElementsAre;
using testing::HasSubstr;

class TextTest : public nimbrel::tests::EngineTest {
 protected:
  // The default font is read from this folder, so it has to be set before the first layout.
  TextTest() { Resources::SetFolder(nimbrel::tests::SourcePath("data")); }

  // The reference leads to the shared Block: the next call changes what an earlier result shows.
  const TextBlock& Lay(const std::string& text, Vector2 room = Vector2(0), float minSize = 0) {
    // The member outlives the call, so the look's text stays valid even if the argument was a
    // temporary.
    _text = text;
    TextLook look;
    look.Text = _text;
    look.HasTags = true;
    look.Font = Font::Default();
    look.Room = room;
    look.MinSize = minSize;
    Block.Lay(look);
    return Block;
  }
  // The rows of letters, each as "r" for red ones, "." for others, from left to right; spaces don't count.
  std::vector<std::string> Rows() const {
    std::vector<std::string> rows;
    float y = -1;
    for (const TextBlock::Piece& piece : Block.Pieces()) {
      // A glyph whose box has no extent, such as a space, is left out of the rows.
      if (piece.Face->LetterOf(piece.Glyph).Min == piece.Face->LetterOf(piece.Glyph).Max) continue;
      // The y axis points up, so a piece more than one unit lower than the last opens a new row.
      // Smaller differences stay in the same row.
      if (rows.empty() || piece.At.y < y - 1) rows.emplace_back();
      rows.back() += piece.HasColor ? 'r' : '.';
      y = piece.At.y;
    }
    return rows;
  }

  TextBlock Block;

 private:
  std::string _text;
};

// The coloured part shows where the logical beginning went. In "...rrr" the red word is written
// first and stands rightmost. In "r...." the digits stand left of the Arabic word, but 1 still
// comes before 2.
TEST_F(TextTest, RunsInTheDirectionOfItsScript) {
  const struct {
    std::string Text, Row;
  } cases[] = {{"<color=#FF0000>ab</color> cd", "rr.."},
               {"<color=#FF0000>دار</color> دار", "...rrr"},
               // A Latin word inside keeps its own direction, and so do numbers.
               {"<color=#FF0000>دار</color> abc دار", "......rrr"},
               {"دار <color=#FF0000>1</color>2", "r...."},
               {"ab <color=#FF0000>دار</color> cd", "..rrr.."}};
  for (const auto& [text, row] : cases) {
    Lay(text);
    EXPECT_THAT(Rows(), ElementsAre(row)) << text;
  }
  // Arabic letters join: at the start, inside and at the end they look different.
  const auto& pieces = Lay("ببب").Pieces();
  ASSERT_EQ(pieces.size(), 3u);
  EXPECT_NE(pieces[0].Glyph, pieces[1].Glyph);
  EXPECT_NE(pieces[1].Glyph, pieces[2].Glyph);
}

// The room is 600 wide, so a first piece beyond 300 means that the line begins on the right.
// Without wrapping, even "ab 1" begins there in Arabic, while "+12" stays left. With wrapping,
// Latin text stays left too.
TEST_F(TextTest, WordsBeginWhereTheLanguageDoes) {
  const struct {
    std::string Language, Text;
    bool IsAtRight;
  } cases[] = {
      {"English", "ab", false}, {"Arabic", "دار", true}, {"Arabic", "ab 1", true}, {"Arabic", "+12", false}};
  for (const auto& [language, text, isAtRight] : cases) {
    // This comes before LinesBeginRight, which is asked without arguments and has to find the new
    // language set.
    Localisation::SetLanguage(language);
    TextLook look;
    look.Text = text;
    look.Font = Font::Default();
    look.Room = Vector2(600, 100);
    look.Wraps = false;
    look.BeginsRight = LinesBeginRight();
    Block.Lay(look);
    EXPECT_EQ(Block.Pieces().front().At.x > 300, isAtRight) << text;
    look.Wraps = true;
    Block.Lay(look);
    EXPECT_EQ(Block.Pieces().front().At.x > 300, isAtRight && text != "ab 1") << text;
  }
}

TEST_F(TextTest, BreaksLinesBetweenWordsAndLongWordsAnywhere) {
  const float word = Lay("mmmm").Size().x, high = Block.Size().y;
  // 1.7 words of four letters are room for about 6.8, so "mmmm mm" with its space fits and the
  // last word goes below.
  Lay("mmmm mm mmmm", Vector2(word * 1.7f, 0));
  EXPECT_THAT(Rows(), ElementsAre("......", "...."));
  EXPECT_LE(Block.Size().x, word * 1.7f);
  EXPECT_GT(Block.Size().y, high * 1.8f);
  // A word of ten letters in room for four is cut into 4, 4 and 2.
  Lay("mmmmmmmmmm", Vector2(word * 1.01f, 0));
  EXPECT_THAT(Rows(), ElementsAre("....", "....", ".."));
  // The blank line leaves no row, because Rows sees letters alone; <br> breaks like a newline.
  Lay("m\n\nm<br>m", Vector2(word, 0));
  EXPECT_THAT(Rows(), ElementsAre(".", ".", "."));
  // Right-to-left lines go on below, too.
  Lay("<color=#FF0000>دار</color> دار", Vector2(Lay("دار دا").Size().x, 0));
  EXPECT_THAT(Rows(), ElementsAre("rrr", "..."));
}

TEST_F(TextTest, ShrinksIntoItsRoom) {
  const Vector2 size = Lay("Settings").Size();
  // A minimum of 10 leaves enough play to shrink to 70% of the width. In a tenth of the width, the
  // next line stops at its minimum of 20 and lets the text stick out.
  EXPECT_LE(Lay("Settings", size * Vector2(0.7f, 1), 10).Size().x, size.x * 0.7f);
  EXPECT_GT(Lay("Settings", size * Vector2(0.1f, 1), 20).Pieces()[0].Size, 19.9f);
}

TEST_F(TextTest, WhatIsNoTagIsText) {
  for (const std::string text : {"<3", "a<b>c</b", "<color=red>x", "</b>x", "1 < 2 > 1", "<sprite=7>x"}) {
    Lay(text);
    EXPECT_FALSE(Block.Pieces().empty()) << text;
  }
  // Both characters are drawn here, while a proper pair of tags leaves just the x.
  EXPECT_EQ(Lay("<3").Pieces().size(), 2u);
  EXPECT_EQ(Lay("<b>x</b>").Pieces().size(), 1u);
}

TEST_F(TextTest, ALineThatIsTooLongEndsInAnEllipsis) {
  const auto lay = [&](const std::string& text, float room) {
    TextLook look;
    look.Text = text;
    look.Font = Font::Default();
    look.Wraps = false;
    // Shrinking stops at this size, so a text still too long for its room has to be cut.
    look.MinSize = 20;
    look.Room = Vector2(room, 40);
    Block.Lay(look);
    return Block.Pieces().size();
  };
  // Laid out alone, the ellipsis gives away its glyph, to be looked for at the end of the cut
  // texts.
  lay("\u2026", 100);
  const std::uint32_t ellipsis = Block.Pieces()[0].Glyph;
  for (const std::string text :
       {"Marigold", "one\ntwo\tthree", "\u0633\u0627\u0631\u0629\u0633\u0627\u0631\u0629"}) {
    SCOPED_TRACE(text);
    const std::size_t all = lay(text, 1000);
    EXPECT_LT(lay(text, 60), all);
    EXPECT_LE(Block.Size().x, 60);
    // The cut must not take much more than it has to: over half of the room stays filled.
    EXPECT_GT(Block.Size().x, 30);
    // Where the text ends: on the left, when it runs there.
    const TextBlock::Piece& end = text.front() < 0 ? Block.Pieces().front() : Block.Pieces().back();
    EXPECT_EQ(end.Glyph, ellipsis);
  }
  lay(std::string(1000, 'W'), 200);
  EXPECT_LE(Block.Size().x, 200);
}

// What other players write changes nothing and opens nothing.
TEST_F(TextTest, TextsOfOthersAreDrawnAsTheyAre) {
  const std::string name = "<size=900%><b>x";
  // Every character of the name is one byte and none is a space, so its length is the number of
  // pieces if Plain lets no tag through. The colour around it still works.
  EXPECT_EQ(Lay("<color=#FF0000>" + RichLabel::Plain(name) + "</color>").Pieces().size(), name.size());
  EXPECT_TRUE(Block.Pieces().back().HasColor);
  EXPECT_EQ(Block.Pieces().back().Size, Block.Pieces().front().Size);
  // Nor does it turn the sentence around it, whatever marks it holds.
  for (const std::string turned : {"\u202Eab", "\u2069\u202Eab", "\u2067ab"}) {
    // These marks would reverse the letters or the words after them if they took effect; the red
    // pair has to stay left of "cd".
    Lay("<color=#FF0000>" + RichLabel::Plain(turned) + "</color> cd");
    EXPECT_THAT(Rows(), ElementsAre("rr.."));
  }
  Node& node = Node::Make("label");
  node.Rect.emplace();
  auto& label = node.Add<RichLabel>();
  label.Text = name;
  label.Wraps = false;
  // With tags read this is a single x at nine times its size, more than four times as wide as the
  // plain x below.
  const float read = label.WholeWidth();
  label.ReadsTags = false;
  EXPECT_LT(label.TextSize().y, 60);
  label.Text = "x";
  EXPECT_LT(label.WholeWidth(), read / 4);

  Resources::SetFolder(nimbrel::tests::SourcePath("data/Fonts"));
  EXPECT_TRUE(Resources::ReadText("Text.json"));
  // Files beside the folder can't be reached, neither by going up nor by a full path.
  EXPECT_FALSE(Resources::ReadText("../Images/ui/coin.png"));
  EXPECT_FALSE(Resources::ReadText(nimbrel::tests::SourcePath("data/Images/ui/coin.png")));
}

TEST_F(TextTest, MissingAndBrokenFontsAreNamed) {
  Provide("Fonts/Half.json", R"({"Files": ["Missing.ttf", "Quicksand-Bold.ttf", "Broken.ttf"]})");
  Provide("Fonts/Broken.ttf", "no font");
  const auto half = Resources::Load<Font>("Fonts/Half");
  ASSERT_TRUE(half);
  // Of the three files only the middle one loads, and the font works with what is left.
  EXPECT_EQ(half->Faces.size(), 1u);
  EXPECT_THAT(TakeErrors(),
              ElementsAre(HasSubstr("Missing.ttf"), HasSubstr("Fonts/Broken.ttf"), HasSubstr("Broken.ttf")));
  Resources::SetFolder("nowhere");
  EXPECT_TRUE(Lay("text").Pieces().empty());
  EXPECT_TRUE(Lay("another").Pieces().empty());
  // Two layouts without a font leave a single error, so the failure is reported once and not for
  // each text.
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Fonts/Text")));
}

}  // namespace
