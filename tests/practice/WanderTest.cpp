#include <array>
#include <cstdlib>
#include <deque>
#include <map>
#include <random>

#include "config/Config.h"
#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "platform/device/Files.h"
#include "platform/device/Preferences.h"
#include "platform/scene/Scenes.h"
#include "tests/practice/OnlineRoad.h"
#include "ui/VornButton.h"
#include "utils/ChangeScene.h"

namespace nimbrel::vexmoor {
namespace {

using namespace platform;
using utils::ChangeScene;
using utils::SceneIsLoaded;

// Somebody who taps whatever there is, while servers come and go. Run longer with VEXMOOR_WANDER=SECONDS.
class Wanderer : public tests::OnlineRoad {
 protected:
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
    for (const auto& scene : Scenes::Loaded()) place += scene->Name + " ";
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
        std::vector<ui::VornButton*> buttons = Node::FindComponents<ui::VornButton>();
        std::erase_if(buttons, [](const ui::VornButton* button) { return !button->Owner().Rect; });
        if (buttons.empty()) return Input::Tap(somewhere);
        const Node& button =
            buttons[static_cast<std::size_t>(Draw(static_cast<int>(buttons.size())))]->Owner();
        // An account that is gone shows little of the game.
        if (button.Path().find("Delete") != std::string::npos && Draw(50) != 0) return;
        Note(Place() + button.Path());
        Input::Tap(MiddleOf(button));
      }
    }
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
    const int kind = Draw(4);
    Note(fmt::format("killed, {} {}", file, std::array{"cut", "gone", "overwritten", "whole"}[kind]));
    const auto place = static_cast<std::size_t>(Draw(static_cast<int>(content.size()) + 1));
    if (kind == 0) content.resize(place);
    if (kind == 2) content.replace(place, 40, 40, static_cast<char>(Draw(256)));
    kind == 1 ? Files::Delete(file) : Files::Write(file, content);
    Start();
  }
  void Start() {
    model::Storage::ClearStorage();
    StartGame();
    std::string settings = nimbrel::tests::SourceText("data/settings.json");
    Provide("settings.json", settings.replace(settings.find("localhost"), 9, Settings.Address));
    config::Config::ReloadOrFallBack();
    ChangeScene::LoadScene(ChangeScene::loadingAssets, false);
  }

  std::mt19937 _random{7};
  std::deque<std::string> _steps;
  std::optional<Vector2> _lifts;
  bool _playsToTheEnd = false;  // the next match
};

// Lines that tell of servers that are gone or late, or of taps that came too early.
bool IsExpected(const std::string& line) {
  for (const char* part : {"at unexpected time", "Connection closed", "Connection refused", "Read timeout",
                           "Network error:", "Account is scheduled for deletion",
                           // The server knows how many videos there are in a day.
                           "ClaimDailyRewardResponse",
                           // Spoilt files.
                           "start anew", "starts anew", "Config file had errors"}) {
    if (line.find(part) != std::string::npos) return true;
  }
  return false;
}

TEST_F(Wanderer, FindsNoDeadEnd) {
  const char* const longer = std::getenv("VEXMOOR_WANDER");
  const double seconds = longer ? std::atof(longer) : 20;
  if (longer) _random.seed(static_cast<unsigned>(std::time(nullptr)));
  Start();
  std::map<std::string, int> seen, errors;
  int frames = 0, starts = 1;
  const auto wander = [&] {
    if (Engine::IsQuitting()) {
      Note("the game has ended itself");
      Engine::Reset();
      Start();
      ++starts;
    }
    if (++frames % 16 != 0) return false;
    for (const auto& scene : Scenes::Loaded()) ++seen[scene->Name];
    for (const std::string& error : TakeErrors()) {
      if (++errors[error] == 1 && !IsExpected(error)) ADD_FAILURE() << error << "\n" << Course();
    }
    // What only few get to see, or nobody with these servers.
    if (Draw(4000) == 0)
      ChangeScene::LoadScene(Draw(2) == 0 ? ChangeScene::maintenance : ChangeScene::softRestart, false);
    if (SceneIsLoaded::PostGame() && Draw(20) == 0)
      ChangeScene::LoadScene(Draw(2) == 0 ? ChangeScene::RegionWarning : ChangeScene::RateTheApp, true);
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
    const bool waits = SceneIsLoaded::FindingGame() || (_playsToTheEnd && SceneIsLoaded::InGame());
    if (!waits || Draw(100) == 0) DoAnything();
    return false;
  };
  for (double left = seconds; left > 0; left -= 20) {
    PlayUntil(std::min(left, 20.0), wander);
    if (_playsToTheEnd && SceneIsLoaded::InGame()) continue;
    _playsToTheEnd = Draw(2) == 0;
    if (Draw(3) == 0) Kill();
    if (left < 30 || Draw(2) == 0) continue;
    Note("servers go");
    House.reset();
    PlayUntil(Draw(6), wander);
    Note("servers come");
    StartServers();
    if (Draw(2) == 0) GrowOlder();
  }
  // Whatever was done, the menu can be reached again, or a match goes on, which may take minutes.
  int firstFrame = -1;
  EXPECT_TRUE(PlayUntil(60, [&] {
    wander();
    const gameplay::GameController* const match = gameplay::GameController::Get();
    if (!match || !match->IsSetUp()) {
      firstFrame = -1;
    } else if (firstFrame < 0) {
      firstFrame = match->GetCurrentFrame();
    } else if (match->GetCurrentFrame() > firstFrame + 300) {
      return true;
    }
    return SceneIsLoaded::MainMenu() && Scenes::Loaded().size() == 1;
  })) << Course();
  if (longer) {
    printf("%d starts\n", starts);
    for (const auto& [scene, times] : seen) printf("%8d %s\n", times, scene.c_str());
    for (const auto& [line, times] : errors) printf("%8d %s\n", times, line.c_str());
  }
}

}  // namespace
}  // namespace nimbrel::vexmoor
