#include <cstdlib>
#include <deque>
#include <map>
#include <random>

#include "gameplay/match/GameController.h"
#include "model/Storage.h"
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

  std::mt19937 _random{7};
  std::deque<std::string> _steps;
  std::optional<Vector2> _lifts;
};

// Lines that tell of servers that are gone or late, or of taps that came too early.
bool IsExpected(const std::string& line) {
  for (const char* part : {"at unexpected time", "Connection closed", "Connection refused", "Read timeout",
                           "Network error:", "Account is scheduled for deletion"}) {
    if (line.find(part) != std::string::npos) return true;
  }
  return false;
}

TEST_F(Wanderer, FindsNoDeadEnd) {
  const char* const longer = std::getenv("VEXMOOR_WANDER");
  const double seconds = longer ? std::atof(longer) : 20;
  if (longer) _random.seed(static_cast<unsigned>(std::time(nullptr)));
  ChangeScene::LoadScene(ChangeScene::loadingAssets, false);
  std::map<std::string, int> seen, errors;
  int frames = 0, starts = 1;
  const auto wander = [&] {
    if (Engine::IsQuitting()) {
      Note("the game has ended itself");
      Engine::Reset();
      StartGame();
      ChangeScene::LoadScene(ChangeScene::loadingAssets, false);
      ++starts;
    }
    if (++frames % 16 != 0) return false;
    for (const auto& scene : Scenes::Loaded()) ++seen[scene->Name];
    for (const std::string& error : TakeErrors()) {
      if (++errors[error] == 1 && !IsExpected(error)) ADD_FAILURE() << error << "\n" << Course();
    }
    if (_lifts) {
      Input::Move(*_lifts);
      Input::Up(*_lifts);
      _lifts.reset();
    }
    // Patience, where something happens by itself.
    if (!SceneIsLoaded::IsLoaded("findinggame") || Draw(100) == 0) DoAnything();
    return false;
  };
  for (double left = seconds; left > 0; left -= 20) {
    PlayUntil(std::min(left, 20.0), wander);
    if (left < 30 || Draw(2) == 0) continue;
    Note("servers go");
    House.reset();
    PlayUntil(Draw(6), wander);
    Note("servers come");
    StartServers();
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
