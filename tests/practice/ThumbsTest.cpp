#include "practice/Thumbs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "gameplay/hud/MatchControls.h"
#include "gameplay/match/EntityPresenter.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "model/GameStateData.h"
#include "platform/scene/Camera.h"
#include "platform/scene/Scenes.h"
#include "practice/PracticeMatch.h"
#include "tests/practice/MatchClientTest.h"

namespace nimbrel::vexmoor::practice {
namespace {

using namespace platform;
using namespace std::chrono_literals;
using gameplay::GameController;
using model::Storage;

constexpr double Frame = 1.0 / 30;

// A match that is seen and touched, though nobody draws it.
class SeenMatch : public tests::MatchClientTest {
 protected:
  GameController& Enter(const PracticeMatch::Settings& settings) {
    // The match before is left.
    Provide("scenes/nothing.json", R"({"Objects": [{"Name": "Nothing"}]})");
    Scenes::Load("nothing", LoadMode::Single);
    TickFor(1);
    Handle<PracticeMatch> match = &PracticeMatch::Begin(settings);
    EXPECT_TRUE(PlayUntil(120, [&] { return match->IsReady(); }));
    Scenes::Load("ingame", LoadMode::Single);
    EXPECT_TRUE(PlayUntil(5, [] { return GameController::Get() && GameController::Get()->IsSetUp(); }));
    Engine::Draw = nullptr;
    return *GameController::Get();
  }
  void PlayTo(int frame) {
    while (GameController::Get()->GetCurrentFrame() < frame) Engine::Tick(Frame);
  }
};

// Longer with VEXMOOR_MATCHES=COUNT, which tells how they ended.
TEST_F(SeenMatch, IsPlayedToItsEndByWhatTheScreenShows) {
  const char* const more = std::getenv("VEXMOOR_MATCHES");
  for (int i = 0; i < (more ? std::atoi(more) : 1); ++i) {
    Storage::Instance().GameStateData->Result.reset();
    const bool isTeam = i % 2 == 1;
    Enter({.Level = isTeam       ? "Farm_team"
                    : i % 4 == 0 ? "Farm_solo"
                                 : "Canyon_solo",
           .GameMode =
               isTeam ? vexmoorcore::VornConfig::GameModeVornTeam : vexmoorcore::VornConfig::GameModeVornSolo,
           .Seed = 20 + i});
    Thumbs thumbs(static_cast<unsigned>(i));
    int frames = 0;
    while (!Storage::Instance().GameStateData->Result && ++frames < 30 * 600) {
      thumbs.Play();
      Engine::Tick(Frame);
    }
    const auto& result = Storage::Instance().GameStateData->Result;
    ASSERT_TRUE(result);
    EXPECT_GT(frames, 30 * 20) << "who moves and fights isn't the first to go";
    if (!more) continue;
    printf("%s: place %d after %d s\n", isTeam ? "team" : "solo", result->Event.TeamPlacement + 1,
           frames / 30);
  }
}

// The finger's own answers don't wait for the network, and the animal moves when its input acts.
TEST_F(SeenMatch, AnswersInTheNextFrameAtAnyDelay) {
  for (const auto latency : {0ms, 100ms, 300ms}) {
    GameController& match = Enter({.Level = "Farm_solo", .Seed = 3, .Lag = {.OneWayLatency = latency}});
    PlayTo(match.GetGameConfig().CountDownFrames + 60);
    const vexmoorcore::VornPlayer& player = *match.GetLocalMainPlayer();
    const gameplay::PlayerVisualizer& visual = *match.Entities->GetPlayerVisualizer(player);
    const auto step = [&] {
      const int frame = match.GetCurrentFrame();
      while (match.GetCurrentFrame() == frame) Engine::Tick(Frame);
    };
    const Node& knob = *Node::FindByName("PadArea/Knob");
    const Vector2 rest(300, 300);
    Input::Down(rest);
    step();
    const Vector3 before = knob.Position();
    const hux::Vector2D start = player.GetCurrentState().Position;
    const int begins = match.GetCurrentFrame(), delay = match.GetInputFrameDelay();
    Input::Move(rest - Vector2(0, 110));
    step();
    EXPECT_LT(knob.Position().y, before.y - 50) << latency.count();
    EXPECT_TRUE(visual.MovementDirectionRenderer->IsEnabled()) << latency.count();
    EXPECT_LT(visual.MovementDirectionRenderer->Owner().LocalPosition().y, -0.5f) << latency.count();
    // It acts after the delay that server and phone agree on.
    while (player.GetCurrentState().Position == start && match.GetCurrentFrame() < begins + 60) step();
    EXPECT_LE(match.GetCurrentFrame(), begins + delay + 2) << latency.count();
    Input::Up(rest);
    step();

    const Node& attack = *Node::FindByName("Thumbs/Primary");
    const auto corners = attack.Corners();
    const Vector2 middle = Vector2(corners[0] + corners[2]) / 2.0f;
    Input::Down(middle, 1);
    step();
    // A finger slips a little before it is known to pull.
    Input::Move(middle + Vector2(0, 45), 1);
    step();
    Input::Move(middle + Vector2(0, 90), 1);
    step();
    EXPECT_TRUE(visual.AttackDirection->IsEnabled()) << latency.count();
    Input::Up(middle, 1);
    step();
  }
}

// On an ordinary network of phones, the picture of the own animal never jumps back while it runs.
TEST_F(SeenMatch, MovesEvenlyOverABadNetwork) {
  GameController& match = Enter({.Level = "Farm_solo",
                                 .Seed = 8,
                                 .Lag = {.OneWayLatency = 100ms, .Jitter = 20ms, .PacketLossRate = 0.02}});
  PlayTo(match.GetGameConfig().CountDownFrames + 30);
  const vexmoorcore::VornPlayer& player = *match.GetLocalMainPlayer();
  const Node& visual = match.Entities->GetPlayerVisualizer(player)->Owner();
  const float pixels = 1080 / (2 * Camera::Main()->OrthographicSize);
  Thumbs thumbs(4);
  Vector2 last(visual.Position()), run(0);
  float back = 0;
  int pushed = 0, steps = 0;
  for (int i = 0; i < 30 * 90 && !match.IsGameOver(); ++i) {
    thumbs.Play();
    Engine::Tick(Frame);
    const Vector2 here(visual.Position()), step = here - last;
    last = here;
    const vexmoorcore::VornPlayerState& state = player.GetCurrentState();
    const int frame = match.GetCurrentFrame();
    // Blows carry it along, too.
    const bool strikes = std::ranges::any_of(vexmoorcore::AttackSlot::All, [&](int slot) {
      return player.IsMidAttack(state, slot, frame) || player.IsChargingAttack(state, slot, frame);
    });
    const bool isCarried =
        strikes || state.Health < 1 || state.KnockbackCounter > 0 || state.JumpTargetTimer > 0;
    // It rests for a moment after that.
    pushed = isCarried ? 15 : std::max(0, pushed - 1);
    // It slows down before it turns, so that a step back is none of its own.
    const float speed = glm::length(run);
    if (pushed == 0 && speed * pixels > 1) {
      ++steps;
      back = std::max(back, -glm::dot(step, run / speed) * pixels);
    }
    run = step;
  }
  EXPECT_GT(steps, 600);
  EXPECT_LE(back, 8);
}

}  // namespace
}  // namespace nimbrel::vexmoor::practice
