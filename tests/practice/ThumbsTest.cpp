#include "practice/Thumbs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "engine/vexmoorcore/session/VornReplay.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "model/GameStateData.h"
#include "platform/draw/Camera.h"
#include "platform/input/Input.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Window.h"
#include "practice/PracticeMatch.h"
#include "tests/practice/MatchClientTest.h"

namespace nimbrel::vexmoor::practice {
namespace {

using namespace platform;
using namespace std::chrono_literals;
using gameplay::Displays;
using gameplay::Entities;
using gameplay::ShownMatch;
using model::Storage;

constexpr double Frame = 1.0 / 30;

// A match that is seen and touched, though nobody draws it.
class SeenMatch : public tests::MatchClientTest {
 protected:
  ShownMatch& Enter(const PracticeMatch::Settings& settings) {
    // The match before is left.
    Provide("scenes/nothing.json", R"({"Objects": [{"Name": "Nothing"}]})");
    Scenes::Load("nothing", LoadMode::Single);
    TickFor(1);
    Handle<PracticeMatch> match = &PracticeMatch::Begin(settings);
    EXPECT_TRUE(PlayUntil(120, [&] { return match->IsReady(); }));
    Scenes::Load("ingame", LoadMode::Single);
    EXPECT_TRUE(PlayUntil(5, [] { return ShownMatch::Get() && ShownMatch::Get()->IsSetUp(); }));
    Engine::Draw = nullptr;
    return *ShownMatch::Get();
  }
  void PlayTo(int frame) {
    while (ShownMatch::Get()->GetCurrentFrame() < frame) Engine::Tick(Frame);
  }
};

// Pictures of a match, one every few seconds, to be looked at.
class Album {
 public:
  // Each match on a screen of another shape.
  Album(const std::string& folder, int match) : _folder(fmt::format("{}/{:02}", folder, match)) {
    constexpr int widths[] = {1920, 2400, 1440};
    std::filesystem::create_directories(_folder);
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    Window::Open({.Width = widths[match % 3], .Height = 1080, .IsHidden = true});
  }
  Album(const Album&) = delete;
  ~Album() {
    Window::Close();
    Screen::Resize({1920, 1080});
  }
  void Tick() {
    ++_frame;
    // The map is open for moments only.
    const ShownMatch* const match = ShownMatch::Get();
    _mapFrames = match && Displays().Controls && Displays().Controls->IsMapOpen ? _mapFrames + 1 : 0;
    const bool isTaken = _frame % (3 * 30) == 0 || _mapFrames == 10;
    // Drawing takes long; the thumbs are content to know what was in view half a second ago.
    Engine::Draw =
        isTaken || _frame % 15 == 0 ? nullptr : std::function<void()>([] { Drawing::Next().Clear(); });
    Engine::Tick(Frame);
    if (isTaken)
      Drawing::Capture().SavePng(
          fmt::format("{}/{:03}{}.png", _folder, _frame / 30, _mapFrames ? "-map" : ""));
  }

 private:
  std::string _folder;
  int _frame = 0, _mapFrames = 0;
};

// Longer with VEXMOOR_MATCHES=COUNT, which tells how they ended; VEXMOOR_FIRST=NUMBER leaves out those
// before, and VEXMOOR_PICTURES=FOLDER draws them.
TEST_F(SeenMatch, IsPlayedToItsEndByWhatTheScreenShows) {
  const char* const more = std::getenv("VEXMOOR_MATCHES");
  const char* const pictures = std::getenv("VEXMOOR_PICTURES");
  const char* const first = std::getenv("VEXMOOR_FIRST");
  for (int i = first ? std::atoi(first) : 0; i < (more ? std::atoi(more) : 1); ++i) {
    std::optional<Album> album;
    if (pictures) album.emplace(pictures, i);
    Storage::Instance().GameStateData->Result.reset();
    const bool isTeam = i % 2 == 1;
    const std::string land = i / 2 % 2 == 0 ? "Farm" : "Canyon";
    Enter({.Level = land + (isTeam ? "_team" : "_solo"),
           .GameMode =
               isTeam ? vexmoorcore::VornConfig::GameModeVornTeam : vexmoorcore::VornConfig::GameModeVornSolo,
           .Seed = 20 + i});
    Thumbs thumbs(static_cast<unsigned>(i));
    int frames = 0;
    while (!Storage::Instance().GameStateData->Result && ++frames < 30 * 600) {
      thumbs.Play();
      album ? album->Tick() : Engine::Tick(Frame);
    }
    for (int rest = 0; album && rest < 30 * 8; ++rest) album->Tick();
    const auto& result = Storage::Instance().GameStateData->Result;
    ASSERT_TRUE(result);
    EXPECT_GT(frames, 30 * 20) << "who moves and fights isn't the first to go";
    if (!more) continue;
    printf("%s, %s: place %d after %d s\n", land.c_str(), isTeam ? "team" : "solo",
           result->Event.TeamPlacement + 1, frames / 30);
  }
}

// The finger's own answers don't wait for the network, and the animal moves when its input acts.
TEST_F(SeenMatch, AnswersInTheNextFrameAtAnyDelay) {
  for (const auto latency : {0ms, 100ms, 300ms}) {
    ShownMatch& match = Enter({.Level = "Farm_solo", .Seed = 3, .Lag = {.OneWayLatency = latency}});
    PlayTo(match.GetGameConfig().CountDownFrames + 60);
    const vexmoorcore::VornPlayer& player = *match.GetLocalMainPlayer();
    const gameplay::PlayerVisualizer& visual = *Entities().GetPlayerVisualizer(player);
    const auto step = [&] {
      const int frame = match.GetCurrentFrame();
      while (match.GetCurrentFrame() == frame) Engine::Tick(Frame);
    };
    const auto isAt = [](const char* name, Vector2 place) {
      return glm::distance(MiddleOf(*Node::FindByName(name)), place) < 1;
    };
    const Vector2 thumb(300, 300), attack = MiddleOf(*Node::FindByName("Thumbs/Primary"));
    const Vector2 down(0, -90), up(0, 90);
    const Node& ring = visual.RingAroundPlayer->Owner();
    const float size = ring.Scale.x;
    const struct {
      const char* What;
      Vector2 From, Pull;
      std::function<bool()> Answers;
    } rows[] = {
        {"ring", attack, Vector2(0), [&] { return ring.Scale.x > 1.05f * size; }},
        {"pad", thumb, down,
         [&] { return isAt("PadArea/Base", thumb) && isAt("PadArea/Knob", thumb + down); }},
        {"movement arrow", thumb, down,
         [&] {
           const auto& arrow = *visual.MovementDirectionRenderer;
           return arrow.IsEnabled() && arrow.Owner().LocalPosition().y < -0.5f;
         }},
        {"aim", attack, up,
         [&] {
           const auto& cone = *visual.AttackDirection;
           return cone.IsEnabled() && (cone.Owner().WorldRotation() * Vector3(0, 1, 0)).y > 0.9f;
         }},
    };
    for (const auto& row : rows) {
      EXPECT_FALSE(row.Answers()) << row.What;
      Input::Down(row.From);
      if (row.Pull != Vector2(0)) {
        // A finger slips a little before it is known to pull.
        step();
        Input::Move(row.From + row.Pull / 2.0f);
        step();
        Input::Move(row.From + row.Pull);
      }
      step();
      EXPECT_TRUE(row.Answers()) << row.What << " at " << latency.count() << " ms";
      Input::Up(row.From + row.Pull);
      // What it was pressed for ends first.
      PlayTo(match.GetCurrentFrame() + 60);
    }

    // The animal itself begins after the delay that server and phone agree on.
    const hux::Vector2D start = player.GetCurrentState().Position;
    const int begins = match.GetCurrentFrame(), delay = match.GetInputFrameDelay();
    Input::Down(thumb);
    Input::Move(thumb + down);
    while (player.GetCurrentState().Position == start && match.GetCurrentFrame() < begins + 60) step();
    EXPECT_LE(match.GetCurrentFrame(), begins + delay + 2) << latency.count();
    Input::Up(thumb);
  }
}

// At 8 pictures a second most frames are made up for, and the server is past them when it hears of them. All
// that a thumb did between two pictures counts all the same, once and as it was meant.
TEST_F(SeenMatch, LosesNothingOnASlowDevice) {
  const ShownMatch& match = Enter({.Level = "Farm_team",
                                   .GameMode = vexmoorcore::VornConfig::GameModeVornTeam,
                                   .Seed = 3,
                                   .Lag = {.OneWayLatency = 60ms, .Jitter = 10ms, .PacketLossRate = 0.02}});
  PlayTo(match.GetGameConfig().CountDownFrames + 30);
  vexmoorcore::VornPlayer& player =
      *Node::FindComponent<PracticeMatch>()->GetHostSession()->GetPlayer(ShownMatch::LocalPlayerId);
  const auto show = [&](int pictures) {
    while (pictures-- > 0) {
      // Nobody shall be in the way.
      player.GetCurrentState().Health = match.GetGameConfig().MaxHealth;
      Engine::Tick(1.0 / 8);
    }
  };
  const Vector2 attack = MiddleOf(*Node::FindByName("Thumbs/Primary"));
  netplay::InputRequests& requests = Displays().Controls->Requests;
  std::vector<std::string> done, heard;
  for (int i = 1; i <= 20; ++i) {
    Input::Tap(attack);
    done.emplace_back("strikes");
    show(3);
    EXPECT_TRUE(requests.SetChatToSubmitNextFrame(1, i, match.GetCurrentFrame()));
    done.push_back(fmt::format("calls {}", i));
    show(3);
    // Up, left, down and right.
    const int turns = i % 4;
    const Vector2 ways[] = {{90, 0}, {0, 90}, {-90, 0}, {0, -90}};
    Input::Down(attack);
    for (const float share : {0.3f, 0.6f, 1.0f}) Input::Move(attack + share * ways[turns]);
    // Some end before the next picture.
    show(i % 3);
    Input::Up(attack + ways[turns]);
    done.push_back(fmt::format("strikes towards {}", 16 * turns));
    show(3);
    requests.LocalPing(i, -i);
    done.push_back(fmt::format("points at {}", i));
    show(3);
  }
  player.GenerateInputLog();
  vexmoorcore::VornInput last;
  for (const vexmoorcore::VornInput& input : player.GetInputLog()->Inputs) {
    if (last.PrimaryAttackButton && !input.PrimaryAttackButton) {
      heard.push_back(input.AttackJoystickStrength > 0
                          ? fmt::format("strikes towards {}", input.AttackJoystickRotation)
                          : "strikes");
    }
    if (input.Chat != 0 && last.Chat == 0) heard.push_back(fmt::format("calls {}", input.ChatParameter));
    if (input.HasPing && !last.HasPing) heard.push_back(fmt::format("points at {}", input.PingX));
    last = input;
  }
  EXPECT_EQ(heard, done);
}

// Pictures come up to 2 ms before or after their place on an even clock. Each shows the match one frame on:
// nobody sees it stand and then leap. Longer with VEXMOOR_MINUTES=COUNT.
TEST_F(SeenMatch, ShowsOneFrameInEachPicture) {
  const char* const more = std::getenv("VEXMOOR_MINUTES");
  const int minutes = more ? std::atoi(more) : 1;
  ShownMatch& match = Enter({.Level = "Farm_solo", .Seed = 5, .Lag = {.OneWayLatency = 30ms}});
  PlayTo(60);
  std::mt19937 random(1);
  std::uniform_real_distribution<double> early(-0.002, 0.002);
  int leaps = 0;
  double last = 0;
  for (int i = 1; i <= 60 * 30 * minutes && !match.IsGameOver(); ++i) {
    const int frame = match.GetCurrentFrame();
    const double now = i * Frame + early(random);
    Engine::Tick(now - std::exchange(last, now));
    leaps += match.GetCurrentFrame() > frame + 1;
  }
  EXPECT_LE(leaps, 2 * minutes);
}

// On an ordinary network of phones, the picture of the own animal never jumps back while it runs.
TEST_F(SeenMatch, MovesEvenlyOverABadNetwork) {
  float back = 0;
  int steps = 0;
  // Whoever falls early has shown too little.
  for (int seed = 8; steps <= 600 && seed < 12; ++seed) {
    ShownMatch& match = Enter({.Level = "Farm_solo",
                               .Seed = seed,
                               .Lag = {.OneWayLatency = 100ms, .Jitter = 20ms, .PacketLossRate = 0.02}});
    PlayTo(match.GetGameConfig().CountDownFrames + 30);
    const vexmoorcore::VornPlayer& player = *match.GetLocalMainPlayer();
    const Node& visual = Entities().GetPlayerVisualizer(player)->Owner();
    const float pixels = 1080 / (2 * Camera::Main()->OrthographicSize);
    Thumbs thumbs(4);
    Vector2 last(visual.Position()), run(0);
    int pushed = 0;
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
  }
  EXPECT_GT(steps, 600);
  EXPECT_LE(back, 8);
}

}  // namespace
}  // namespace nimbrel::vexmoor::practice
