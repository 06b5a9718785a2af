#include <malloc.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <random>

#include "config/Config.h"
#include "gameplay/match/ShownMatch.h"
#include "model/Storage.h"
#include "navigation/BaseScene.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "network/VexRequestMaps.h"
#include "platform/device/Device.h"
#include "platform/device/Files.h"
#include "platform/device/Preferences.h"
#include "platform/input/Input.h"
#include "platform/objects/Scene.h"
#include "tests/practice/OnlineRoad.h"
#include "tests/support/Buttons.h"

#ifdef __SANITIZE_ADDRESS__
// g++ brings no header that has it.
extern "C" std::size_t __sanitizer_get_current_allocated_bytes();  // NOLINT
#endif

namespace nimbrel::vexmoor {
namespace {

using namespace platform;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;

// Somebody who taps whatever there is, while servers come and go. Run longer with VEXMOOR_WANDER=SECONDS.
class Wanderer : public tests::OnlineRoad {
 protected:
  ~Wanderer() override { core::Loggers::NetworkSocial.Level = _level; }
  int Draw(int below) { return static_cast<int>(_random() % static_cast<unsigned>(below)); }
  Vector2 Somewhere() {
    const float x = static_cast<float>(Draw(1000)) / 1000;
    return Screen::Size * Vector2(x, static_cast<float>(Draw(1000)) / 1000);
  }
  void Note(std::string what) {
    _steps.push_back(std::move(what));
    if (_steps.size() > 40) _steps.pop_front();
  }
  std::string Course() const {
    std::string course;
    for (const std::string& step : _steps) course += "  " + step + "\n";
    return course;
  }
  static std::string Place() {
    std::string place;
    for (const auto& scene : Scene::Loaded()) place += scene->Name + " ";
    return place;
  }

  void DoAnything() {
    const Vector2 somewhere = Somewhere();
    switch (Draw(12)) {
      case 0:
        // It would end the game there.
        if (Place() == "mainmenu " && Draw(8) != 0) return;
        Note(Place() + "back");
        Input::Press(Key::Escape);
        Input::Release(Key::Escape);
        return;
      case 1:
        Note(Place() + "drag");
        Input::Down(somewhere);
        _lifts = Somewhere();
        return;
      case 2:
        Input::Type("Ab1#");
        Input::Tap(somewhere);
        return;
      default: {
        const Node* const button = ChooseButton();
        if (!button) return Input::Tap(somewhere);
        // An account that is gone shows little of the game.
        if (button->Path().find("Delete") != std::string::npos && Draw(50) != 0) return;
        const std::string name = Place() + button->Path();
        ++_taps[name];
        Note(name);
        Input::Tap(MiddleOf(*button));
      }
    }
  }
  // One that can be touched where it is, rather one that seldom was.
  const Node* ChooseButton() {
    std::vector<tests::VornButton*> buttons = tests::FindButtons();
    std::erase_if(buttons, [](const tests::VornButton* button) {
      const Node& object = tests::ObjectOf(*button);
      if (!object.Rect || !tests::IsInteractable(*button)) return true;
      const Node* hit = Input::HitAt(MiddleOf(object));
      while (hit && hit != &object) hit = hit->Parent();
      return !hit;
    });
    const Node* chosen = nullptr;
    int fewest = 0;
    for (int draw = 0; draw < 3 && !buttons.empty(); ++draw) {
      const auto drawn = static_cast<std::size_t>(Draw(static_cast<int>(buttons.size())));
      const Node& one = tests::ObjectOf(*buttons[drawn]);
      const auto taps = _taps.find(Place() + one.Path());
      const int count = taps == _taps.end() ? 0 : taps->second;
      if (!chosen || count < fewest) {
        chosen = &one;
        fewest = count;
      }
    }
    return chosen;
  }

  // What a server has said comes again: at once, or long after.
  void RepeatReply() {
    if (_replies.empty() || !network::SocialServer::Instance().IsAuthenticated()) return;
    const std::string& text = _replies[static_cast<std::size_t>(Draw(static_cast<int>(_replies.size())))];
    Note("again: " + text.substr(0, 200));
    const auto reply = network::VexRequestMaps::Normal().Parse(text);
    try {
      reply->Success() ? reply->Execute() : reply->ExecuteFailed();
    } catch (...) {
      Lifecycle::ReportException("a repeated reply");
    }
    network::SocialServer::Instance().OnReply(*reply);
    navigation::BaseScene::Tell(*reply);
  }
  // The player does something else, for so long.
  void Pause() {
    constexpr std::array Times = {std::chrono::seconds(3), std::chrono::seconds(100),
                                  std::chrono::seconds(4000), std::chrono::seconds(30 * 24 * 3600)};
    const auto time = Times[static_cast<std::size_t>(Draw(static_cast<int>(Times.size())))];
    Note(fmt::format("away for {} s", time.count()));
    Engine::Pause(true);
    _clockAhead += time.count();
    Engine::Pause(false);
  }

  // The servers know the player as somebody who has been here for long, with money, crowns, a friend and
  // somebody who wants to be one. The game hears of it when it signs in the next time.
  void GrowOlder() {
    servers::AccountStore& accounts = House->GetAccounts();
    const std::string id = model::Storage::Instance().PlayerAccount->GetPlayerId();
    auto account = accounts.Find(id);
    if (!account) return;
    Note("the player grows older");
    records::AuthenticationResponse& shown = account->Shown;
    shown.SoftCurrency += 5000;
    shown.HardCurrency += 500;
    shown.gamesPlayed += 1 + Draw(30);
    shown.PromptRateApp = true;
    for (auto& [animal, crowns] : shown.progressionPerAnimal) crowns += Draw(60);
    shown.progressionPerAnimal[account->GetOutfit().Avatar()] += Draw(60);
    accounts.Save(*account);
    for (const bool isFriend : {true, false}) {
      servers::Account other = *account;
      accounts.Add(other);
      isFriend ? accounts.MakeFriends(id, other.Id) : accounts.AddRequest(id, other.Id);
    }
  }

  // The game is killed, and one of its files is spoilt before it starts again.
  void Kill() {
    const std::string kept = DataFolder + "-kept";
    if (Draw(2) == 0) Preferences::Save();
    std::filesystem::copy(DataFolder, kept, std::filesystem::copy_options::recursive);
    Engine::Reset();
    std::filesystem::remove_all(DataFolder);
    std::filesystem::rename(kept, DataFolder);
    // An older configuration, which the servers replace.
    for (const char* path : {"config/awards.json", "config/playerIconConfig.json"})
      Files::Write(path, nimbrel::tests::SourceText("data/" + std::string(path)));
    config::Config::WriteJson({"1"}, config::Config::GetPath(config::ConfigFileLocation::Downloaded,
                                                             config::DownloadedVersion::Path));
    std::vector<std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(DataFolder)) {
      if (entry.is_regular_file()) files.push_back(std::filesystem::relative(entry.path(), DataFolder));
    }
    std::ranges::sort(files);
    const std::string& file = files[static_cast<std::size_t>(Draw(static_cast<int>(files.size())))];
    std::string content = *Files::Read(file);
    const int kind = Draw(6);
    Note(fmt::format("killed, {} {}", file,
                     std::array{"cut", "gone", "overwritten", "empty", "a folder", "whole"}[kind]));
    const auto place = static_cast<std::size_t>(Draw(static_cast<int>(content.size()) + 1));
    if (kind == 0) content.resize(place);
    if (kind == 2) content.replace(place, 40, 40, static_cast<char>(Draw(256)));
    if (kind == 3) content.clear();
    if (kind == 1 || kind == 4) Files::Delete(file);
    if (kind == 4) std::filesystem::create_directories(Files::Folder() + "/" + file);
    if (kind != 1 && kind != 4) Files::Write(file, content);
    // The device's time is put right, or wrong.
    _clockAhead = std::array<std::int64_t, 4>{0, 0, -24 * 3600, 30 * 24 * 3600}[Draw(4)];
    Start();
  }
  void Start() {
    StartGame();
    Device::UtcClock = [this, clock = std::exchange(Device::UtcClock, nullptr)] {
      return clock() + std::chrono::seconds(_clockAhead);
    };
    // Connections write lines, too, on a thread of their own.
    core::SetLogOutput([this](core::LogSeverity severity, std::string_view line) {
      const std::lock_guard lock(_linesLock);
      constexpr std::string_view Reply = "NetworkSocial:EP:N R: {";
      if (line.starts_with(Reply)) _replies.emplace_back(line.substr(Reply.size() - 1));
      if (_replies.size() > 100) _replies.pop_front();
      if (severity != core::LogSeverity::Information) _lines.emplace_back(line);
    });
    core::Loggers::NetworkSocial.Level = core::LogLevel::Trace;
    // With stars and boxes, or without: shop and wardrobe are other screens then.
    Provide("remoteValues.json", fmt::format(R"({{"gacha_enabled": {}}})", Draw(2) == 0));
    std::string settings = nimbrel::tests::SourceText("data/settings.json");
    Provide("settings.json", settings.replace(settings.find("localhost"), 9, Settings.Address));
    config::Config::ReloadOrFallBack();
  }

  std::vector<std::string> TakeLines() {
    Infos.clear();
    std::vector<std::string> lines = TakeErrors();
    const std::lock_guard lock(_linesLock);
    lines.insert(lines.end(), _lines.begin(), _lines.end());
    _lines.clear();
    return lines;
  }

  const core::LogLevel _level = core::Loggers::NetworkSocial.Level;
  std::mt19937 _random{7};
  std::map<std::string, int> _taps;
  std::deque<std::string> _replies;
  std::vector<std::string> _lines;
  std::mutex _linesLock;
  std::atomic<std::int64_t> _clockAhead = 0;  // seconds
  std::deque<std::string> _steps;
  std::optional<Vector2> _lifts;
  bool _playsToTheEnd = false;  // the next match
};

std::string DescribeMemory() {
#ifdef __SANITIZE_ADDRESS__
  const std::size_t bytes = __sanitizer_get_current_allocated_bytes();
#else
  const std::size_t bytes = mallinfo2().uordblks + mallinfo2().hblkhd;
#endif
  return fmt::format("{} MB in use, {} objects", bytes >> 20, Object::Count());
}

// Lines that tell of servers that are gone or late, or of taps that came too early.
bool IsExpected(const std::string& line) {
  for (const char* part :
       {"at unexpected time", "Connection closed", "Connection refused", "Read timeout", "Connection timeout",
        "Network error:", "Account is scheduled for deletion", "BANNED!",
        // The server knows how many videos there are in a day.
        "ClaimDailyRewardResponse",
        // The wanderer reads along.
        "NetworkSocial has low log level",
        // Spoilt files.
        "start anew", "starts anew", "Config file had errors"}) {
    if (line.find(part) != std::string::npos) return true;
  }
  return false;
}

TEST_F(Wanderer, FindsNoDeadEnd) {
  const char* const longer = std::getenv("VEXMOOR_WANDER");
  const double seconds = longer ? std::atof(longer) : 200;
  if (longer) _random.seed(std::random_device()());
  Start();
  std::map<std::string, int> seen, errors;
  std::string place;
  int frames = 0, starts = 1, framesHere = 0;
  const auto wander = [&] {
    // While servers are being worked on, there is nothing but to come back later.
    const bool givesUp = SceneIsLoaded::IsLoaded("maintenance") && Draw(500) == 0;
    if (Engine::IsQuitting() || givesUp) {
      Note(givesUp ? "the player has ended the game" : "the game has ended itself");
      Engine::Reset();
      Start();
      ++starts;
    }
    if (++frames % 16 != 0) return false;
    for (const auto& scene : Scene::Loaded()) ++seen[scene->Name];
    for (const std::string& error : TakeLines()) {
      // A repeated reply makes the game ask for what the server has no more.
      const bool isRefusal = longer && error.find("Received message with error") != std::string::npos;
      if (++errors[error] == 1 && !isRefusal && !IsExpected(error))
        ADD_FAILURE() << error << "\n" << Course();
    }
    // What only few get to see, or nobody with these servers.
    if (Draw(4000) == 0)
      ChangeScene::LoadScene(Draw(2) == 0 ? ChangeScene::maintenance : ChangeScene::softRestart, false);
    if (SceneIsLoaded::PostGame() && Draw(4) == 0)
      ChangeScene::LoadScene(Draw(2) == 0 ? ChangeScene::RegionWarning : ChangeScene::RateTheApp, true);
    // A match may take long, a search may wait for others, and who is banned stays out.
    const bool isStuck = place == Place() && ++framesHere == 20000 && !SceneIsLoaded::InGame() &&
                         !SceneIsLoaded::IsLoaded("scheduleddeletion") &&
                         !SceneIsLoaded::IsLoaded("maintenance");
    if (isStuck) ADD_FAILURE() << "Nothing leads away any more\n" << Course();
    if (place != Place()) framesHere = 0;
    place = Place();
    if (longer && Draw(300) == 0) RepeatReply();
    if (longer && Draw(1000) == 0) Pause();
    // Somebody rude has to be met first.
    if (SceneIsLoaded::IsLoaded("social") && Draw(100) == 0)
      ChangeScene::LoadScene(ChangeScene::Report, true);
    if (_lifts) {
      Input::Move(*_lifts);
      Input::Up(*_lifts);
      _lifts.reset();
    }
    if (SceneIsLoaded::InGame()) {
      const Key key = static_cast<Key>(static_cast<int>(Key::E) + Draw(9));
      Draw(2) == 0 ? Input::Press(key) : Input::Release(key);
    }
    // Patience, where something happens by itself.
    const bool waits = SceneIsLoaded::FindingGame() || SceneIsLoaded::IsLoaded("maptips") ||
                       (_playsToTheEnd && SceneIsLoaded::InGame());
    // Things of a reward come one by one, and whoever goes back sees them again.
    const bool looksOn = SceneIsLoaded::IsLoaded("itemreward") && Draw(30) != 0;
    if ((!waits && !looksOn) || Draw(100) == 0) DoAnything();
    return false;
  };
  for (double left = seconds; left > 0; left -= 200) {
    PlayUntil(std::min(left, 200.0), wander);
    if (longer) {
      printf("%5.0f s, %d starts, %s\n", seconds - left, starts, DescribeMemory().c_str());
      std::fflush(stdout);
    }
    if (_playsToTheEnd && SceneIsLoaded::InGame()) continue;
    _playsToTheEnd = Draw(2) == 0;
    if (Draw(3) == 0) Kill();
    if (left < 300 || Draw(2) == 0) continue;
    Note("servers go");
    House.reset();
    PlayUntil(Draw(60), wander);
    Note("servers come");
    StartServers();
    if (Draw(2) == 0) GrowOlder();
  }
  // Whatever was done, the menu can be reached again, or a match goes on, which may take minutes.
  int firstFrame = -1;
  EXPECT_TRUE(PlayUntil(600, [&] {
    wander();
    const gameplay::ShownMatch* const match = gameplay::ShownMatch::Get();
    if (!match || !match->IsSetUp()) {
      firstFrame = -1;
    } else if (firstFrame < 0) {
      firstFrame = match->GetCurrentFrame();
    } else if (match->GetCurrentFrame() > firstFrame + 300) {
      return true;
    }
    return SceneIsLoaded::MainMenu() && Scene::Loaded().size() == 1;
  })) << Course();
  if (longer) {
    printf("%d starts\n", starts);
    for (const auto& [scene, times] : seen) printf("%8d %s\n", times, scene.c_str());
    for (const auto& [line, times] : errors) printf("%8d %s\n", times, line.c_str());
  }
}

}  // namespace
}  // namespace nimbrel::vexmoor
