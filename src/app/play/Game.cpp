#include "Game.h"

#include <fmt/format.h>

#include <cerrno>
#include <condition_variable>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <optional>
#include <stop_token>
#include <system_error>
#include <thread>

#include "Online.h"
#include "gameplay/GameController.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "netplay/GameData.h"
#include "network/SocialServerModule.h"
#include "platform/device/Device.h"
#include "platform/device/Files.h"
#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/loop/Engine.h"
#include "platform/loop/Window.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "practice/PracticeMatch.h"
#include "scenes/GameStart.h"
#include "scenes/matchflow/FindingGame.h"
#include "servers/Servers.h"
#include "services/Sharing.h"
#include "ui/FloatingText.h"
#include "ui/ModalDialogue.h"

namespace nimbrel::app {

using namespace vexmoor;
using namespace platform;
using model::Storage;
using practice::PracticeMatch;
using vexmoorcore::VornConfig;

namespace {

constexpr double Frame = 1.0 / 30;

PracticeMatch& BeginMatch(GameOptions& options, int gameMode) {
  return PracticeMatch::Begin({.Level = options.Map,
                               .GameMode = gameMode,
                               .Seed = options.Seed++,
                               .IsWatched = options.IsWatched || !options.Pictures.empty()});
}

// Here is nobody to send anything to: a picture opens, to be sent from there, and a text is copied.
class Sharing final : public services::ShareSocialMedia {
  void ShareImage(const std::string& file, const std::string&, const std::string&,
                  const std::string&) override {
    Log::Info("Shared {0}/{1}", Files::Folder(), file);
    if (Device::LinkOpener) Device::LinkOpener(fmt::format("file://{}/{}", Files::Folder(), file));
  }
  void ShareText(const std::optional<std::string>&, const std::optional<std::string>&,
                 const std::optional<std::string>& text) override {
    Device::SetClipboard(text.value_or(""));
    ui::FloatingText::CreateFloatingText("FRIENDS/INVITATION_COPIED", 3);
  }
};

// The servers beside the game. When another game on this machine has them already, this one takes over as
// soon as that one is closed.
class LocalServers {
 public:
  explicit LocalServers(const GameOptions& options) {
    const auto text = [](const char* path) { return Resources::ReadText(path).value_or(""); };
    const servers::GameData data{netplay::LoadVornConfig(text("config/vornGameConfig.json"), true),
                                 netplay::LoadQuestConfig(text("config/questConfig.json"))};
    const servers::Servers::Settings settings{
        .Address = options.Address, .Folder = options.Folder, .Seed = options.Seed};
    if (!Start(data, settings)) return;
    _thread = std::jthread([this, data, settings](const std::stop_token& stop) {
      std::mutex mutex;
      std::unique_lock lock(mutex);
      std::condition_variable_any end;
      while (!_servers) {
        end.wait_for(lock, stop, std::chrono::seconds(1), [] { return false; });
        if (stop.stop_requested() || !Start(data, settings)) return;
      }
      _servers->Run([&] { return stop.stop_requested(); });
    });
  }

 private:
  // False when trying again is of no use.
  bool Start(const servers::GameData& data, const servers::Servers::Settings& settings) {
    try {
      _servers.emplace(data, settings);
      // Nobody else reaches the usual one.
      if (!settings.Address.starts_with("127."))
        TellOfServers(settings.Address, settings.Folder + "/certificate.pem");
    } catch (const std::system_error& error) {
      if (error.code().value() == EADDRINUSE) return true;
      fmt::print(stderr, "The servers can't run: {}\n", error.what());
      return false;
    } catch (const std::runtime_error& error) {
      fmt::print(stderr, "{}\n", error.what());
      return false;
    }
    return true;
  }

  std::optional<servers::Servers> _servers;
  std::jthread _thread;
};

// From the first screen on, or into a match at once for whoever only watches.
void Start(GameOptions& options) {
  if (!options.IsWatched && options.Pictures.empty()) {
    network::SocialServerModule::OverrideAddress = options.Address;
    network::SocialServerModule::TrustedCertificate = options.Folder + "/certificate.pem";
    return scenes::StartGame();
  }
  scenes::StartGame([&options] {
    model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
    if (account.GetPlayerId().empty()) account.SetIdentity(Device::Id(), Device::Id());
    scenes::FindingGame::Request = [&options](int gameMode) { BeginMatch(options, gameMode); };
    scenes::FindingGame::Start(options.Solo ? VornConfig::GameModeVornSolo : VornConfig::GameModeVornTeam);
  });
}

void TakePictures(GameOptions& options) {
  constexpr int EverySeconds = 4;
  std::filesystem::create_directories(options.Pictures);
  Device::UtcClock = [] {
    return Device::Moment(std::chrono::seconds(1'766'491'200)) +
           std::chrono::duration_cast<Device::Moment::duration>(
               std::chrono::duration<double>(Time::RealSinceStart()));
  };
  Start(options);
  int pictures = 0;
  for (int frame = 0; !navigation::SceneIsLoaded::PostGame() && !Engine::IsQuitting(); ++frame) {
    // Nobody is there to answer either.
    if (ui::ModalDialogue::DialogueExists()) {
      Log::Error("The match has ended early");
      break;
    }
    const bool isShown = gameplay::GameController::Get() && frame % (30 * EverySeconds) == 0;
    // The scene is read beside the frames; the match must not run away meanwhile.
    if (!gameplay::GameController::Get()) std::this_thread::sleep_for(std::chrono::duration<double>(Frame));
    Engine::Draw = isShown ? nullptr : std::function<void()>([] { Drawing::Next().Clear(); });
    if (!isShown) {
      Engine::Tick(Frame);
      continue;
    }
    Window::Frame(Frame);
    Drawing::Capture().SavePng(fmt::format("{}/{:03}.png", options.Pictures, ++pictures));
    // Nobody is there to go on from the podium.
    const auto& podium = gameplay::Displays().GameOverScreen;
    if (podium && podium->Next && podium->Next->IsActive()) gameplay::GameController::Get()->GotoPostLobby();
  }
  fmt::print("{} pictures in {}\n", pictures, options.Pictures);
}

}  // namespace

bool PlayGame(GameOptions options) {
  Random::Seed(static_cast<std::int32_t>(options.Seed));
  if (!options.Player.empty()) Files::SetFolder(Files::Folder() + "/players/" + options.Player);
  const bool isHidden = !options.Pictures.empty();
  // Whoever looks on gets a name that no server knows. The player would be signed out by it.
  if (isHidden || options.IsWatched) Files::SetFolder(Files::Folder() + "/watching");
  if (isHidden) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("ALSOFT_DRIVERS", "null", 0);
  }
  if (!Window::Open({.Title = options.Player.empty() ? "Vexmoor" : "Vexmoor: " + options.Player,
                     .Width = isHidden ? 1920 : 1280,
                     .Height = isHidden ? 1080 : 720,
                     .IsHidden = isHidden}))
    return false;
  if (isHidden) {
    TakePictures(options);
  } else {
    services::ShareSocialMedia::Provide(std::make_unique<Sharing>());
    std::optional<LocalServers> servers;
    if (!options.IsWatched && options.HasOwnServers) servers.emplace(options);
    Start(options);
    Window::Run();
  }
  Engine::Reset();
  Window::Close();
  return true;
}

}  // namespace nimbrel::app
