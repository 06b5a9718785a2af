#include "ui/ForceClickOverlay.h"

#include "support/ClientTest.h"
#include "ui/VornButton.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::ui;
using testing::ElementsAre;
using testing::IsEmpty;

class ForceClickOverlayTest : public nimbrel::tests::ClientTest {
 protected:
  static void Press(const VornButton* button) { button->onPointerUpCallback(); }
  Node& Canvas = MakeCanvas();
};

TEST_F(ForceClickOverlayTest, StepsFollowEachOtherAndOnlyTheirButtonsLeadOn) {
  VornButton& button = Box("Shop", Canvas, {300, 200}, {120, 80}).Add<VornButton>();
  OverlayParameters step;
  step.ButtonToAllowPressesOn = &button;
  step.HelperText = "MISC/SUCCESS_LABEL";
  step.OnPressCallback = [&] {
    Said.push_back("first");
    // The next step begins before the first one is gone.
    ForceClickOverlay::CreateOverlay({.OnPressCallback = Say("second")});
  };
  ForceClickOverlay& overlay = *ForceClickOverlay::CreateOverlay(step);
  TickFor(0.1);
  EXPECT_EQ(CanvasGroup::AlphaOf(button.Owner()), 0);
  EXPECT_EQ(overlay.GetClonedButton()->Owner().Size(), Vector2(120, 80));
  EXPECT_TRUE(overlay.Bubble->IsActive());
  overlay.ClickedOnFadedArea();
  EXPECT_THAT(TakeSaid(), IsEmpty());
  Press(overlay.GetClonedButton());
  TickFor(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("first"));
  EXPECT_EQ(CanvasGroup::AlphaOf(button.Owner()), 1);
  EXPECT_TRUE(ForceClickOverlay::LockDown());
  Node::FindComponent<ForceClickOverlay>()->ClickedOnFadedArea();
  TickFor(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("second"));
  EXPECT_FALSE(ForceClickOverlay::LockDown());
}

TEST_F(ForceClickOverlayTest, ClosesItselfWhenNothingElseCan) {
  ForceClickOverlay::CreateOverlay({.KeepAlive = true, .TransparentBackground = true});
  TickFor(4.9);
  EXPECT_TRUE(ForceClickOverlay::LockDown());
  TickFor(0.2);
  EXPECT_FALSE(ForceClickOverlay::LockDown());
}

}  // namespace
