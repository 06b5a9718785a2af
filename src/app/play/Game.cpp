#include "Game.h"

#include <fmt/format.h>

#include <cstdlib>
#include <filesystem>

#include "config/Config.h"
#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "platform/describe/SceneFiles.h"
#include "platform/device/Device.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/draw/Window.h"
#include "platform/scene/Engine.h"
#include "platform/scene/Scenes.h"
#include "platform/scene/Time.h"
#include "practice/PracticeMatch.h"
#include "scenes/Components.h"

namespace nimbrel::app {

using namespace vexmoor;
using namespace platform;
using model::Storage;
using practice::PracticeMatch;
using vexmoorcore::VornConfig;

namespace {

constexpr double Frame = 1.0 / 30;

// Leads from one match into the next.
class Matches : public Component {
 public:
  void Start(const GameOptions& options) {
    _options = options;
    Begin();
  }
  // The first one, with its result.
  bool IsOver() const { return _isOver; }

  void OnFrame() override {
    if (!_hasEntered && _match && _match->IsReady()) {
      _hasEntered = true;
      Scenes::Load("ingame", LoadMode::Single);
    }
    if (!_hasEntered || !Storage::Instance().GameStateData->Result) return;
    _sinceResult += Time::Frame();
    if (_sinceResult < 4) return;
    _isOver = true;
    Begin();
  }

 private:
  void Begin() {
    _hasEntered = false;
    _sinceResult = 0;
    _match = &PracticeMatch::Begin(
        {.Level = _options.Map,
         .GameMode = _options.Solo ? VornConfig::GameModeVornSolo : VornConfig::GameModeVornTeam,
         .Seed = _options.Seed++,
         .IsWatched = _options.IsWatched || !_options.Pictures.empty()});
  }

  GameOptions _options;
  Handle<PracticeMatch> _match;
  bool _hasEntered = false, _isOver = false;
  float _sinceResult = 0;
};

Matches& Start(const GameOptions& options) {
  scenes::RegisterClient();
  config::Config::ReloadOrFallBack();
  SceneFiles::Template("Match/Camera")->Copy().KeepAlive();
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  if (account.GetPlayerId().empty()) account.SetIdentity(Device::Id(), Device::Id());
  Node& node = Node::Make("Matches");
  node.KeepAlive();
  auto& matches = node.Add<Matches>();
  matches.Start(options);
  return matches;
}

void TakePictures(const GameOptions& options) {
  constexpr int EverySeconds = 4;
  std::filesystem::create_directories(options.Pictures);
  Device::UtcClock = [] {
    return Device::Moment(std::chrono::seconds(1'766'491'200)) +
           std::chrono::duration_cast<Device::Moment::duration>(
               std::chrono::duration<double>(Time::RealSinceStart()));
  };
  const Matches& matches = Start(options);
  int pictures = 0;
  for (int frame = 0; !matches.IsOver(); ++frame) {
    const bool isShown = gameplay::GameController::Get() && frame % (30 * EverySeconds) == 0;
    Engine::Draw = isShown ? nullptr : std::function<void()>([] { Drawing::Next().Clear(); });
    if (!isShown) {
      Engine::Tick(Frame);
      continue;
    }
    Window::Frame(Frame);
    Drawing::Capture().SavePng(fmt::format("{}/{:03}.png", options.Pictures, ++pictures));
  }
  fmt::print("{} pictures in {}\n", pictures, options.Pictures);
}

}  // namespace

bool PlayGame(const GameOptions& options) {
  const bool isHidden = !options.Pictures.empty();
  if (isHidden) setenv("SDL_VIDEODRIVER", "offscreen", 0);
  if (!Window::Open({.Title = "Vexmoor",
                     .Width = isHidden ? 1920 : 1280,
                     .Height = isHidden ? 1080 : 720,
                     .IsHidden = isHidden}))
    return false;
  if (isHidden) {
    TakePictures(options);
  } else {
    Start(options);
    Window::Run();
  }
  Engine::Reset();
  Window::Close();
  return true;
}

}  // namespace nimbrel::app
