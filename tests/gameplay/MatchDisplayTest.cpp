#include <gmock/gmock.h>

#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "platform/input/Screen.h"
#include "tests/support/EngineTest.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using Direction = ChatPromptVisualizer::AnchorDirection;

class MatchDisplay : public tests::EngineTest {};

TEST_F(MatchDisplay, BubblesAndNeedlesKnowWhereSomebodyIs) {
  Screen::Resize({1600, 800});
  Node& node = Node::Make("Camera");
  auto& camera = node.Add<Camera>();
  camera.OrthographicSize = 10;  // 20 to each side
  struct {
    Vector2 At;
    float Padding;
    Direction Expected;
  } const cases[] = {{{0, 0}, 2, Direction::OnScreen},   {{19, 0}, 2, Direction::Left},
                     {{19, 0}, 0, Direction::OnScreen},  {{-25, 0}, 0, Direction::Right},
                     {{-25, -12}, 0, Direction::Bottom}, {{25, 12}, 0, Direction::Top}};
  for (const auto& one : cases) {
    EXPECT_EQ(ChatPromptVisualizer::GetAnchorDirection(camera, one.At, one.Padding, one.Padding, one.Padding),
              one.Expected)
        << one.At.x << " " << one.At.y;
  }
  EXPECT_FLOAT_EQ(ChatPromptVisualizer::GetSlide(0, 18), 0.5f);
  EXPECT_FLOAT_EQ(ChatPromptVisualizer::GetSlide(30, 18), 0.85f);
  EXPECT_FLOAT_EQ(ChatPromptVisualizer::GetSlide(-30, 18), 0.15f);
}

TEST_F(MatchDisplay, LinesToPingsEndWithAWholeDash) {
  EXPECT_EQ(Minimap::GetLineLength(37), 22);
  EXPECT_EQ(Minimap::GetLineLength(38), 38);
  EXPECT_EQ(Minimap::GetLineLength(15), 0);
}

TEST_F(MatchDisplay, PlacesHaveTheirNames) {
  EXPECT_EQ(GameOver::GetPlacement(0), "VORN_INGAME/PLACEMENT_1ST");
  EXPECT_EQ(GameOver::GetPlacement(2), "VORN_INGAME/PLACEMENT_3RD");
  EXPECT_EQ(GameOver::GetPlacement(3), "VORN_INGAME/PLACEMENT_4TH");
  EXPECT_EQ(GameOver::GetPlacement(9), "VORN_INGAME/PLACEMENT_10TH");
}

}  // namespace
}  // namespace nimbrel::vexmoor::gameplay
