#include "platform/loading/SceneFiles.h"
#include "support/ClientTest.h"
#include "ui/ChangeSceneButton.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using navigation::ChangeScene, navigation::SceneIsLoaded;
using testing::ElementsAre;
using testing::HasSubstr;

class ChangeSceneTest : public tests::ClientTest {
 protected:
  ChangeSceneTest() {
    for (const char* name : {"mainmenu", "friends", "settings", "main", "menubar"}) {
      Provide(std::string("scenes/") + name + ".json", R"({"Objects": [{"Name": "Screen"}]})");
    }
    ChangeScene::LoadMainMenu();
    Engine::Tick(0.1);
  }
  static std::vector<std::string> Open() {
    Engine::Tick(0.1);
    std::vector<std::string> names;
    for (const auto& scene : platform::Scene::Loaded()) names.push_back(scene->Name);
    return names;
  }
};

TEST_F(ChangeSceneTest, AScreenOpensOnce) {
  EXPECT_TRUE(ChangeScene::LoadScene(ChangeScene::Friends, true));
  EXPECT_FALSE(ChangeScene::LoadScene(ChangeScene::Friends, true));
  EXPECT_TRUE(ChangeScene::IsOpen(ChangeScene::Friends));
  EXPECT_FALSE(SceneIsLoaded::IsLoaded("friends"));
  EXPECT_THAT(Open(), ElementsAre("mainmenu", "friends"));
  EXPECT_TRUE(SceneIsLoaded::AllLoaded({"mainmenu", "friends"}) && SceneIsLoaded::AllLoaded({}));
  EXPECT_FALSE(SceneIsLoaded::AnyLoaded({}) || SceneIsLoaded::FindingGame());

  // Refused, but the back key closes it from now on.
  ChangeScene::LoadScene(ChangeScene::Friends, true, true);
  EXPECT_EQ(ChangeScene::OverlayToRemove, ChangeScene::Friends);

  // A search that failed has loaded the menu anew, past this class: the screen can be opened again.
  platform::Scenes::Load("mainmenu", platform::LoadMode::Single);
  EXPECT_THAT(Open(), ElementsAre("mainmenu"));
  EXPECT_TRUE(ChangeScene::LoadScene(ChangeScene::Friends, true));
  EXPECT_THAT(Open(), ElementsAre("mainmenu", "friends"));
  ChangeScene::UnloadScene(ChangeScene::Social);
  ChangeScene::UnloadScene(ChangeScene::Friends);
  EXPECT_THAT(Open(), ElementsAre("mainmenu"));
}

TEST_F(ChangeSceneTest, ButtonsAndScreensNeedNoCode) {
  Provide("scenes/settings.json", R"json({"Objects": [
    {"Name": "Close", "ChangeScene": {"sceneToExit": "Settings"}},
    {"Name": "Scroll", "ChangeScene": {"sceneToEnter": "Friends", "Scroll": 3}},
    {"Name": "Alone", "AllowStartFromAnyScene": {"PersistantOverlay": "menuBar"}}]})json");
  ui::ChangeSceneButton& button = Node::Make("Button").Add<ui::ChangeSceneButton>();
  button.OpenScenes();
  button.CloseScene();
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("sceneToEnter"), HasSubstr("sceneToExit")));
  button.sceneToEnter = ChangeScene::Settings;
  button.mode = ui::ChangeSceneButton::Mode::Additive;
  button.OpenScenes();
  EXPECT_THAT(Open(), ElementsAre("mainmenu", "settings", "main", "menubar"));

  auto* const scroll = Node::FindByName("Scroll")->Get<ui::ChangeSceneButton>();
  for (const float notThere : {1.9f, 4.1f}) scroll->LoadScrollSceneIfNeeded(notThere);
  EXPECT_FALSE(ChangeScene::IsOpen(ChangeScene::Friends));
  scroll->LoadScrollSceneIfNeeded(2.5f);
  EXPECT_TRUE(ChangeScene::IsOpen(ChangeScene::Friends));

  ChangeScene::UnloadSceneOf(*scroll);
  EXPECT_THAT(Open(), ElementsAre("mainmenu", "main", "menubar", "friends"));
  ChangeScene::UnloadSceneOf(Node::FindByName("Screen")->Add<ui::ChangeSceneButton>());
  platform::Scenes::Load("menubar", platform::LoadMode::Single);
  Open();
  ChangeScene::UnloadSceneOf(Node::Make("Own").Add<ui::ChangeSceneButton>());
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("no screen to close is called \"menubar\"")));
}

// A member without a place in the build order has no file either, or one that nobody finds.
TEST(LoadableScenes, AllHaveABuildIndex) {
  platform::Resources::SetFolder(tests::SourcePath("data"));
  const std::string order = platform::Resources::ReadText("scenes/order.json").value_or("");
  for (const auto& [name, scene] : describe::EnumNames<ChangeScene::LoadableScene>::Names) {
    if (scene == ChangeScene::NONE) continue;
    EXPECT_THAT(order, HasSubstr('"' + ChangeScene::SceneName(scene) + '"'));
    EXPECT_EQ(ChangeScene::FromSceneName(ChangeScene::SceneName(scene)), scene);
  }
  platform::Resources::SetFolder("data");
}

}  // namespace
