/*
 * Checks the numbers and terms behind what a match shows on screen: where bubbles, needles and
 * bars go, how far things fade or fill, and which text is chosen. Many cases call a static
 * function with plain values; others build a few nodes or a TestMatch and advance it. In the match
 * cases the player state is written first and frames are run afterwards, since the answers depend
 * on the frame counter.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "gameplay/Components.h"
#include "gameplay/hud/Compass.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/match/LatencyText.h"
#include "gameplay/match/VisualState.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/PlayerCircleIndicator.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "gameplay/visuals/StormVisualizer.h"
#include "platform/device/Screen.h"
#include "support/ClientTest.h"
#include "support/TestMatch.h"
#include "tests/support/TestMatch.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using Direction = ChatPromptVisualizer::AnchorDirection;

class MatchDisplay : public tests::ClientTest {
 protected:
  MatchDisplay() { RegisterMappers(); }
};

TEST_F(MatchDisplay, BubblesAndNeedlesKnowWhereSomebodyIs) {
  Screen::Resize({1600, 800});
  Node& node = Node::Make("Camera");
  auto& camera = node.Add<Camera>();
  camera.OrthographicSize = 10;  // 20 to each side
  // With no padding the screen ends at 20 sideways and 10 up and down. A padding of 2 moves the
  // side to 18, so 19 is already outside. Places beyond the right edge give Left and those beyond
  // the left edge give Right. Where both axes are outside, as at (-25, -12), the vertical one
  // decides.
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
  // The slide stops at 0.15 and 0.85, however far outside the place is.
  EXPECT_FLOAT_EQ(ChatPromptVisualizer::GetSlide(30, 18), 0.85f);
  EXPECT_FLOAT_EQ(ChatPromptVisualizer::GetSlide(-30, 18), 0.15f);
}

TEST_F(MatchDisplay, WhatMatesSayAtOnceCanBeRead) {
  // The first box moves and the second, from (100, 100) to (300, 150), stays. Going up, a lower
  // edge at 120 has to rise by 30 to reach 150; going down, an upper edge at 170 has to fall by 70
  // to reach 100. Boxes that merely share an edge are left alone.
  const auto getShift = [](Vector2 min, Vector2 max, bool isDown) {
    return ChatPromptVisualizer::GetShift(min, max, {100, 100}, {300, 150}, isDown);
  };
  EXPECT_FLOAT_EQ(getShift({200, 120}, {400, 170}, false), 30);
  EXPECT_FLOAT_EQ(getShift({200, 120}, {400, 170}, true), -70);
  EXPECT_FLOAT_EQ(getShift({200, 150}, {400, 200}, false), 0);
  EXPECT_FLOAT_EQ(getShift({300, 120}, {500, 170}, false), 0);
}

TEST_F(MatchDisplay, ChatNamesOnlyWhatThisGameKnows) {
  const auto mapper = Resources::Load<VornSpriteMapper>("Mappers/Sprites");
  using vexmoorcore::VornChatType;
  // A parameter that is no known loot, 0 or 31'000, falls back to the generic sentence instead of
  // naming a thing without a name.
  const struct {
    int Chat, Parameter;
    const char* Expected;
  } cases[] = {{VornChatType::PICK_UP, vexmoorcore::VornLootType::Sword, "VORN_INGAME/CHAT_PICK_UP"},
               {VornChatType::PICK_UP, 0, "VORN_INGAME/CHAT_PICK_UP_GENERIC"},
               {VornChatType::PICK_UP, 31'000, "VORN_INGAME/CHAT_PICK_UP_GENERIC"},
               {VornChatType::HELP_ME, 0, "VORN_INGAME/CHAT_HELP_ME"}};
  for (const auto& one : cases) {
    EXPECT_EQ(ChatPromptVisualizer::GetLocalizedTermForId(*mapper, one.Chat, one.Parameter), one.Expected);
  }
}

TEST_F(MatchDisplay, NeedlesCoverNothingAtTheEdge) {
  Screen::Resize({1600, 900});
  Node& canvas = Node::Make("Canvas");
  canvas.Add<Canvas>().ReferenceSize = {1600, 900};
  Canvas::FitAll();
  Node& counter = Node::Make("Counter", &canvas);
  // The counter fills the upper right corner, from 1400 to 1600 and from 820 to 900. A needle of
  // 100 at (1500, 850) reaches from 800 to 900 and goes down to 770, where its upper edge meets
  // 820.
  counter.Rect = RectLayout{Vector2(1), Vector2(1), Vector2(1), Vector2(200, 80)};
  auto& compass = canvas.Add<Compass>();
  compass.KeepsFree = {&counter};
  EXPECT_EQ(compass.FindRoom({1500, 850}, Vector2(100)), Vector2(1500, 770));
  EXPECT_EQ(compass.FindRoom({800, 850}, Vector2(100)), Vector2(800, 850));
  // What is switched off takes no room, so the needle stays where it was asked for.
  counter.SetActive(false);
  EXPECT_EQ(compass.FindRoom({1500, 850}, Vector2(100)), Vector2(1500, 850));
  Node& button = Node::Make("Button", &canvas);
  // The button reaches up to 440. A needle at 470 would begin at 420 and moves up to 490; going
  // down would push it out of the screen.
  button.Rect = RectLayout{Vector2(1, 0), Vector2(1, 0), Vector2(1, 0), Vector2(200, 440)};
  compass.KeepsFree = {&button};
  EXPECT_EQ(compass.FindRoom({1550, 470}, Vector2(100)), Vector2(1550, 490)) << "not over the lower edge";
  compass.KeepsFree.clear();

  std::vector<Vector2> needles;
  for (const Vector2 edge :
       {Vector2(1550, 400), Vector2(1550, 400), Vector2(1550, 440), Vector2(1550, 850)}) {
    // TakeRoom remembers the places it has given, unlike the FindRoom calls above, so equal wishes
    // end in different places.
    const Vector2 place = compass.TakeRoom(edge, Vector2(100));
    for (const Vector2 other : needles) {
      const Vector2 apart = glm::abs(place - other);
      // Two squares of 100 are clear of each other as soon as their centres are 100 apart on one
      // axis.
      EXPECT_GE(std::max(apart.x, apart.y), 100) << place.x << " " << place.y;
    }
    needles.push_back(place);
  }
  EXPECT_EQ(needles.back(), Vector2(1550, 850)) << "alone there";
}

// A needle that circles around the own animal tells how far away the place is.
TEST_F(MatchDisplay, NeedlesOfPingsPaleWithTheDistance) {
  CompassNeedlePing needle;
  needle.MinFadeDist = 10;
  needle.MaxFadeDist = 30;
  needle.MinAlpha = 0.2f;
  needle.HideIfCloserThan = 3;
  // Below 3 the needle is hidden, and from 3 to 10 it is full. 20 lies halfway between 10 and 30,
  // so half of the way from 1 to 0.2 is gone: 0.6. Beyond 30 it keeps 0.2.
  for (const auto& [distance, expected] : {std::pair(2.9f, 0.0f), {3, 1}, {20, 0.6f}, {40, 0.2f}})
    EXPECT_FLOAT_EQ(needle.GetFadeDistance(distance), expected) << distance;
}

TEST_F(MatchDisplay, ChatWaitsOnlyForShrinesThatSleep) {
  tests::TestMatch match(
      {0, 1}, tests::TestRules([](vexmoorcore::VornConfig& rules) { rules.ShrineAnnouncedAtFrame = 0; }));
  const vexmoorcore::VornShrine& shrine = *match.Session->GetActiveShrines().at(0);
  // The player has to stand at the shrine before the frame is run, because the context is found
  // from where it stands.
  match.State(0).Position = shrine.GetInteractionPoints()[0];
  match.Run();
  ASSERT_TRUE(shrine.IsCurrentlyActive());
  EXPECT_EQ(ChatOptions::FindContext(match.Player(0), match.Session->GetFrameCounter(), 0).ChatId,
            vexmoorcore::VornChatType::OPEN_SHRINE);
}

TEST_F(MatchDisplay, WhatLeavesIsThereUntilItsAnimationEndsAndMayComeBack) {
  LeavingElement button;
  button.Element = &Node::Make("Button");
  button.Exit = "WeaponMainExit";
  button.Element->Add<Animator>().Controller = Resources::Load<AnimatorController>("Match/Hud/Button");
  // Show is called before every tick, as a display would do that tells the button its wish each
  // frame.
  const auto show = [&](bool shown, int frames) {
    for (int i = 0; i < frames; ++i) {
      button.Show(shown);
      Engine::Tick(1.0 / 30);
    }
    return button.Element->IsActiveSelf();
  };
  EXPECT_TRUE(show(true, 1)) << "taps count from the first frame";
  // Two frames into the exit the button is still there, and the next call brings it back. Ten
  // frames, a third of a second, are enough for it to go.
  EXPECT_TRUE(show(false, 2));
  EXPECT_TRUE(show(true, 30));
  EXPECT_FALSE(show(false, 10));
  EXPECT_TRUE(show(true, 1));
}

TEST_F(MatchDisplay, LinesToPingsEndWithAWholeDash) {
  // Lengths step by 16 here, from 22 to 38: 37 falls back to 22, and 15 is too short for any line.
  EXPECT_EQ(Minimap::GetLineLength(37), 22);
  EXPECT_EQ(Minimap::GetLineLength(38), 38);
  EXPECT_EQ(Minimap::GetLineLength(15), 0);
}

TEST_F(MatchDisplay, PlacesHaveTheirNames) {
  // Places count from 0, so 0 is the first and 9 the tenth.
  EXPECT_EQ(GameOver::GetPlacement(0), "VORN_INGAME/PLACEMENT_1ST");
  EXPECT_EQ(GameOver::GetPlacement(2), "VORN_INGAME/PLACEMENT_3RD");
  EXPECT_EQ(GameOver::GetPlacement(3), "VORN_INGAME/PLACEMENT_4TH");
  EXPECT_EQ(GameOver::GetPlacement(9), "VORN_INGAME/PLACEMENT_10TH");
}

TEST_F(MatchDisplay, WhoHasTheLastFifthOfItsHealthIsHurt) {
  tests::TestMatch match({0, 1});
  vexmoorcore::VornPlayerState& state = match.State(0);
  const int fifth = match.Player(0).GetConfig().GetMaxHealth(match.Player(0)) / 5;
  // The fifth itself still counts as hurt, one point more does not, and neither does a health of
  // 0.
  for (const auto& [health, expected] : {std::pair(0, false), {1, true}, {fifth, true}, {fifth + 1, false}}) {
    state.Health = health;
    EXPECT_EQ(IsHurt(match.Player(0), state), expected) << health;
  }
}

TEST_F(MatchDisplay, CloudsStandTheSameOverTheSameGround) {
  // Fixed seeds, for negative places too, show any change in the arithmetic, which would move the
  // clouds.
  EXPECT_EQ(StormVisualizer::GetSeed(0, 0), 485501609);
  EXPECT_EQ(StormVisualizer::GetSeed(28, 20), -1957210951);
  EXPECT_EQ(StormVisualizer::GetSeed(-14, 5), 1222893506);
  EXPECT_EQ(StormVisualizer::GetSeed(14, -20), -1913386577);
}

TEST_F(MatchDisplay, TwoInOneSpotAreTwo) {
  Vector2 aside(0);
  // Both start in exactly the same spot, where no direction leads apart. Each round draws the
  // offset back to 0.8 of itself and the mirrored offset pushes it out again, until the two
  // balance near 0.6.
  for (int i = 0; i < 30; ++i) aside = PlayerVisualizer::KeepApart(aside * 0.8f, -aside);
  EXPECT_NEAR(glm::length(aside), 0.6f, 0.1f) << "beside each other, but not far from the truth";
  // These two are about 1.1 apart already, so nothing moves.
  EXPECT_EQ(PlayerVisualizer::KeepApart({0.1f, 0}, {0, 1.1f}), Vector2(0.1f, 0));
  for (float y = -100; y <= 100; y += 10) {
    for (const bool hasShield : {false, true}) {
      const float lifted = y + PlayerUiHealth::GetLift({20, y}, hasShield);
      // The bars have to leave the band between -70 and 46 entirely, upwards or downwards; a
      // shield raises the upper limit to 66. Far to the side, at 190, they stay.
      EXPECT_TRUE(lifted >= (hasShield ? 66 : 46) || lifted <= -70) << "bars at " << y;
    }
  }
  EXPECT_EQ(PlayerUiHealth::GetLift({190, 0}, true), 0);
}

TEST_F(MatchDisplay, TheRingTellsHowLongUntilTheNextBlow) {
  tests::TestMatch match({0, 1});
  PlayerCircleIndicator ring;
  const auto fill = [&] {
    return ring.GetFill(match.Player(0), match.State(0), match.Session->GetFrameCounter());
  };
  match.Through(99);
  EXPECT_EQ(fill(), 0);
  // The button is held for a single frame and let go, so that one blow and no second one is
  // measured.
  match.Hold(0, vexmoorcore::VornInput{.PrimaryAttackButton = true});
  match.Run();
  match.Hold(0, vexmoorcore::VornInput());
  match.Run();
  EXPECT_EQ(fill(), 1) << "dark from the press on";
  std::vector<float> shares;
  // The first 11 frames are passed over, then one share is taken per frame until the ring is
  // empty. The limit of 60 ends the loop if it never empties.
  for (match.Run(11); fill() > 0 && shares.size() < 60; match.Run()) shares.push_back(fill());
  EXPECT_GE(shares.size(), 9) << "as long as the wait";
  EXPECT_TRUE(std::ranges::is_sorted(shares, std::greater()));

  // Another weapon in the middle of it: what is left is measured by the whole wait.
  match.State(0).AttackCounter = match.Session->GetFrameCounter() + 40;
  match.State(0).AttackCounterIsOnlyCooldown = true;
  EXPECT_EQ(fill(), 1);
  match.Run(10);
  // The blow was 40 frames away and 10 have passed, so 30 of 40 are left.
  EXPECT_FLOAT_EQ(fill(), 0.75f);
}

TEST_F(MatchDisplay, LatencyIsWrittenInLines) {
  const std::string text = LatencyLabelText({.HalfRTT = 40,
                                             .TargetMsAhead = 140,
                                             .LastCorrection = -12,
                                             .FramesPerSecond = 30,
                                             .InputDelay = 3,
                                             .InputLead = 1.25,
                                             .HasServer = true,
                                             .ServerTime = 1500,
                                             .StopWatch = 1250,
                                             .BitsIn = "9.1 kbit/s"});
  EXPECT_THAT(text, testing::StartsWith("Ping: 40 ms\nFPS 30\nDeltaTarget -12.0ms\nStartOffset: +0.0ms\n"));
  EXPECT_THAT(text, testing::HasSubstr("TargetAhead +140.0ms\nInput Delay 3\n"));
  // The times come in milliseconds and are written in seconds: 1500, 1250 and their difference of
  // 250.
  EXPECT_THAT(text, testing::EndsWith("Clocks: 1.5 / 1.25 / 0.25\nUDP in: 9.1 kbit/s"));
  // Without a server there are no clocks to compare, and an empty rate is written as N/A too.
  EXPECT_THAT(LatencyLabelText({}), testing::EndsWith("Clocks: N/A\nUDP in: N/A"));
}

}  // namespace
}  // namespace nimbrel::vexmoor::gameplay
