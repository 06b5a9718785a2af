#include "ui/AccountBars.h"

#include <cmath>

#include "support/ModelTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::ui;
using model::ChangeSource;
using testing::ElementsAre;

class AccountBarsTest : public nimbrel::tests::ModelTest {
 protected:
  Node& Canvas = MakeCanvas();
};

TEST_F(AccountBarsTest, TheFrontOfABarFollowsTheLayerBehindIt) {
  Image& front = *Box("Front", Canvas).Get<Image>();
  Image& behind = *Box("Behind", Canvas).Get<Image>();
  auto& bar = Canvas.Add<ProgressBarRect>();
  bar._fill = &front;
  bar._prefill = &behind;
  bar._fullyFilledBar = Box("Full", Canvas).Get<Image>();
  bar._delay = 0.5f;
  const auto width = [](const Image& image) { return image.Owner().Rect->AnchorMax.x; };
  bar.Set(0.4f);
  std::vector<int> told;  // percent
  bar.DoFill(0.9f, Say("full"), [&](float fill, float) { told.push_back(static_cast<int>(fill * 100)); });
  EXPECT_EQ(width(behind), 0.9f);
  TickFor(0.45);
  EXPECT_EQ(width(front), 0.4f);
  TickFor(1.2, 0.25);
  EXPECT_EQ(width(front), 0.9f);
  EXPECT_FALSE(bar._fullyFilledBar->IsEnabled());
  EXPECT_TRUE(std::ranges::is_sorted(told) && told.size() >= 3);
  EXPECT_THAT(TakeSaid(), ElementsAre("full"));

  // Whoever goes on at once hears nothing of it.
  bar.DoFill(1.5f, Say("full"), nullptr);
  bar.CompleteRoutine();
  TickFor(2);
  EXPECT_EQ(width(front), 1);
  EXPECT_TRUE(bar._fullyFilledBar->IsEnabled());
  EXPECT_THAT(TakeSaid(), testing::IsEmpty());
}

TEST_F(AccountBarsTest, APlainBarFillsItsPicture) {
  auto& bar = Canvas.Add<ProgressBar>();
  bar.fill = Box("Fill", Canvas).Get<Image>();
  bar.AnimateFill(0.2f, 1.3f, 0.5f);
  TickFor(0.45);
  EXPECT_EQ(bar.fill->FillAmount(), 0.2f);
  TickFor(1.1);
  EXPECT_EQ(bar.fill->FillAmount(), 1);
}

TEST_F(AccountBarsTest, CoinsOfAQuestAreCountedWhenTheyHaveArrived) {
  Node& node = Box("Coins", Canvas);
  node.SetActive(false);
  const Label& label = node.Add<RichLabel>();
  node.Add<CoinsLabel>();
  node.SetActive(true);
  TickFor(0.1);
  const auto earn = [](int coins, ChangeSource source) {
    Account().SetCurrencyAmount(records::Product::ECurrency::COINS, coins, source);
  };
  earn(10, ChangeSource::System);
  EXPECT_EQ(label.Text, "10");
  earn(30, ChangeSource::Quest);
  TickFor(1.4);
  EXPECT_EQ(label.Text, "10");
  TickFor(0.1);
  EXPECT_EQ(label.Text, "30");
}

}  // namespace
