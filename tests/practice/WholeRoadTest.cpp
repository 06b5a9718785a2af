#include "navigation/ChangeScene.h"
#include "platform/objects/Scene.h"
#include "platform/objects/Time.h"
#include "practice/Newcomer.h"
#include "scenes/matchflow/MapTipsScene.h"
#include "scenes/matchflow/MinimapVoteClicker.h"
#include "scenes/startup/ChooseNameScene.h"
#include "tests/practice/OnlineRoad.h"

namespace nimbrel::vexmoor {
namespace {

using navigation::ChangeScene;
using WholeRoadTest = tests::OnlineRoad;

// From the first start through the match that teaches, and through another one unless clocks are slow.
// Whoever plays only touches what leads on.
TEST_F(WholeRoadTest, LeadsANewPlayerThroughMatches) {
#ifdef __SANITIZE_ADDRESS__
  constexpr int matches = 1;  // the first one takes long enough
#else
  constexpr int matches = 2;
#endif
  const practice::Newcomer newcomer;
  std::vector<std::string> road;
  int results = 0;
  double nextTap = 0;
  EXPECT_TRUE(PlayUntil(1100, [&] {
    if (Scene::Loaded().empty()) return false;
    const std::string here = Scene::Loaded().front()->Name;
    if (road.empty() || road.back() != here) {
      road.push_back(here);
      if (here == "postgame") ++results;
    }
    if (results == matches && here == "mainmenu") return true;
    // Not faster than a thumb.
    if (Time::RealSinceStart() < nextTap) return false;
    nextTap = Time::RealSinceStart() + 0.4;
    if (const auto* const vote = Node::FindComponent<scenes::MinimapVoteClicker>()) {
      Tap(vote->Owner());
      return false;
    }
    // After the first match the game wants a name, and can be told to wait for it.
    if (const auto* const name = Node::FindComponent<scenes::ChooseNameScene>()) {
      if (name->QuitButton->IsActive()) Tap(*name->QuitButton);
      return false;
    }
    for (const char* path :
         {"Box/Accept", "Spectate/Leave", "Podium/Next", "PostGame/Next", "Box/Solo", "Safe/Play"}) {
      const Node* const node = Node::FindByName(path);
      if (!node || !node->IsActive()) continue;
      Tap(*node);
      break;
    }
    return false;
  }));
  std::vector<std::string> expected = {"loadingassets", "mainmenu"};
  for (int match = 0; match < matches; ++match) {
    expected.insert(expected.end(), {"findinggame", "maptips", "ingame", "postgame", "mainmenu"});
  }
  EXPECT_EQ(road, expected);
}

}  // namespace
}  // namespace nimbrel::vexmoor
