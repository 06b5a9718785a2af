#include "platform/ui/Layout.h"
#include "support/Allocations.h"
#include "support/ClientTest.h"
#include "ui/RecycledList.h"

namespace {
using namespace nimbrel::vexmoor;
using nimbrel::vexmoor::ui::RecycledList;

class RecycledListTest : public nimbrel::tests::ClientTest {
 protected:
  RecycledListTest() {
    Node& view = Box("View", MakeCanvas(), {0, 0}, {400, 500});
    View = &view.Add<ScrollView>();
    Node& content = Node::Make("List", &view);
    content.Rect = RectLayout{Vector2(0, 1), Vector2(1, 1), Vector2(0.5f), Vector2(0)};
    View->Content = &content;
    Node& row = Box("Row", content, {0, 0}, {100, 70});
    row.SetActive(false);
    List = &content.Add<RecycledList>();
    List->Row = &row;
    List->Spacing = 10;
    List->PaddingTop = 20;
    // Every tenth is a thin line.
    List->HeightOf = [](int index) { return index % 10 == 9 ? 20.0f : 70.0f; };
    List->Fill = [this](Node&, int index) { Filled.push_back(index); };
    Filled.reserve(10000);
  }
  // From the top of the view.
  float TopOf(int index) const {
    const Node* row = List->RowAt(index);
    return row ? 500 - row->Corners()[2].y : NAN;
  }

  Handle<ScrollView> View;
  Handle<RecycledList> List;
  std::vector<int> Filled;
};

TEST_F(RecycledListTest, OnlyWhatIsSeenExists) {
  List->SetCount(5000);
  EXPECT_THAT(Filled, testing::ElementsAre(0, 1, 2, 3, 4, 5));
  EXPECT_FLOAT_EQ(TopOf(0), 20);
  EXPECT_FLOAT_EQ(TopOf(5), 420);
  // 500 times nine rows and a line, each with a gap below it, and no gap at the very end.
  EXPECT_FLOAT_EQ(View->Content->Size().y, 20 + 500 * (9 * 80 + 30) - 10);

  List->ScrollTo(19);
  EXPECT_FLOAT_EQ(TopOf(19), 0);
  EXPECT_FLOAT_EQ(TopOf(20), 30);
  EXPECT_EQ(List->RowAt(0), nullptr);

  // What is written anew stays where the player looks at it.
  List->SetCount(100);
  EXPECT_FLOAT_EQ(TopOf(19), 0);

  List->SetCount(2);
  Engine::Tick(0.01);
  EXPECT_FLOAT_EQ(TopOf(0), 20);
  std::size_t shown = 0;
  for (const auto& row : View->Content->Children()) shown += row->IsActive();
  EXPECT_EQ(shown, 2u);
}

TEST_F(RecycledListTest, ScrollingAsksForNoMemory) {
  List->SetCount(5000);
  const auto scroll = [&](int frames) {
    for (int i = 0; i < frames; ++i) {
      View->SetPosition(View->Position() - Vector2(0, 0.0005f));
      Engine::Tick(0.01);
      EXPECT_LE(View->Content->Children().size(), 12u);
    }
  };
  scroll(100);
  Filled.clear();
  const std::size_t before = nimbrel::tests::Allocations();
  scroll(100);
  EXPECT_EQ(nimbrel::tests::Allocations(), before);
  EXPECT_GT(Filled.size(), 200u);
}

}  // namespace
