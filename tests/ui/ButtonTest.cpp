#include "platform/input/Input.h"
#include "platform/loading/SceneFiles.h"
#include "platform/ui/Layout.h"
#include "support/ClientTest.h"
#include "ui/VornButton.h"
#include "utils/Sequencer.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::ui;
using testing::ElementsAre;
using testing::HasSubstr;

class ButtonTest : public nimbrel::tests::ClientTest {
 protected:
  VornButton& MakeButton(Node& parent, const std::string& name = "", Vector2 at = {0, 0}) {
    Node& node = Box(name, parent, at);
    node.SetActive(false);
    auto& button = node.Add<VornButton>();
    button.onPointerDownCallback.Add(Say(name + "down"));
    button.onPointerUpCallback.Add(Say(name + "up"));
    button.onPointerExitCallback.Add(Say(name + "exit"));
    return button;
  }
  Node& Canvas = MakeCanvas();
};

TEST_F(ButtonTest, PressesBecomeClicks) {
  MakeButton(Canvas).Owner().SetActive(true);
  Node& view = Box("view", Canvas, {200, 0}, {200, 200});
  view.Add<ScrollView>();
  MakeButton(view).Owner().SetActive(true);
  // Where the finger is, and when: it goes down at the first point and is lifted at the last.
  struct Point {
    double Time;
    Vector2 At;
  };
  const struct {
    const char* What;
    std::vector<Point> Path;
    std::vector<std::string> Said;
  } cases[] = {
      {"a tap", {{0, {50, 50}}, {0.3, {50, 50}}}, {"down", "up"}},
      {"slips off at once", {{0, {50, 50}}, {0.0625, {150, 50}}, {0.3125, {150, 50}}}, {"down", "up"}},
      {"slips off later", {{0, {50, 50}}, {0.1875, {150, 50}}, {0.3125, {150, 50}}}, {"down", "exit"}},
      {"scrolls", {{0, {250, 50}}, {0.0625, {250, 60}}}, {"down", "exit"}},
      {"scrolls there and back", {{0, {250, 50}}, {0.0625, {250, 60}}, {0.125, {250, 50}}}, {"down", "exit"}},
      {"trembles", {{0, {250, 50}}, {0.0625, {250, 59}}}, {"down", "up"}},
      {"moves as far outside a scroll view", {{0, {50, 50}}, {0.0625, {50, 60}}}, {"down", "up"}},
  };
  for (const auto& [what, path, said] : cases) {
    double now = 0;
    for (std::size_t i = 0; i < path.size(); ++i) {
      TickFor(path[i].Time - now);
      now = path[i].Time;
      if (i == 0) {
        Input::Down(path[i].At);
      } else if (i + 1 < path.size()) {
        Input::Move(path[i].At);
      } else {
        Input::Up(path[i].At);
      }
      Engine::Tick(0);
    }
    EXPECT_EQ(TakeSaid(), said) << what;
    TickFor(1);
  }
}

TEST_F(ButtonTest, LooksFollowTheState) {
  auto& button = MakeButton(Canvas);
  Image& image = *button.Owner().Get<Image>();
  const auto normal = Fake<Sprite>(), disabled = Fake<Sprite>(), on = Fake<Sprite>(), off = Fake<Sprite>();
  image.Sprite = normal;
  const auto look = [&](const auto& sprite) {
    return ImageOverrides{{&image, sprite, nullptr, nullptr, nullptr}};
  };
  button.disabledImageOverrides = look(disabled);
  button.switchOnImageOverrides = look(on);
  button.switchOffImageOverrides = look(off);
  // Before it has woken, as screens do.
  button.SetIsInteractable(false);
  EXPECT_EQ(image.Sprite, disabled);
  button.Owner().SetActive(true);
  Tap(button.Owner());
  EXPECT_THAT(TakeSaid(), ElementsAre());
  button.SetIsInteractable(true);
  EXPECT_EQ(image.Sprite, normal);
  button.SetSwitch(true);
  EXPECT_EQ(image.Sprite, on);
  Tap(button.Owner());
  EXPECT_TRUE(button.IsSwitchOn());
  button.SetSwitch(false);
  EXPECT_EQ(image.Sprite, off);
}

TEST_F(ButtonTest, PlaysThreeSequencersOrNone) {
  for (const int count : {2, 3}) {
    auto& button = MakeButton(Canvas, "", {count * 200, 0});
    for (int i = 0; i < count; ++i) {
      auto& sequencer = button.Owner().Add<Sequencer>();
      sequencer.StartAutomatically = false;
      sequencer.Delay = 1;
    }
    button.Owner().SetActive(true);
    Tap(button.Owner());
    for (Sequencer* sequencer : button.Owner().GetAll<Sequencer>()) {
      const bool isExit = sequencer == button.Owner().GetAll<Sequencer>().back();
      EXPECT_EQ(sequencer->IsPlaying(), count == 3 && !isExit);
    }
  }
}

// A listener may end whatever calls it; the others that were there are still called.
TEST_F(ButtonTest, ButtonsKeepTheirScale) {
  Provide("templates/Large.json", R"({"Template": "Prefab/UI/DialogueButton", "Scale": [1.5, 1.5]})");
  Node& first = SceneFiles::Template("Large")->Copy(&Canvas);
  Node& copy = first.Copy(&Canvas);
  for (Node* button : {&copy, &first}) {  // one lies on the other
    Input::Down(MiddleOf(*button));
    TickFor(0.3);
    EXPECT_NEAR(button->Scale.x, 1.5f * 0.94f, 1e-3);
    Input::Up(MiddleOf(*button));
    TickFor(0.5);
    EXPECT_EQ(button->Scale, Vector3(1.5f, 1.5f, 1));
    button->SetActive(false);
  }
}

TEST_F(ButtonTest, ListenersMayEndTheButton) {
  auto& button = MakeButton(Canvas);
  button.onPointerUpCallback.Clear();
  button.onPointerUpCallback.Add([&] {
    button.onPointerUpCallback.Clear();
    button.Owner().Destroy();
  });
  button.onPointerUpCallback.Add(Say("last"));
  button.Owner().SetActive(true);
  Tap(button.Owner());
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("down", "last"));
}

TEST_F(ButtonTest, OneToggleOfAGroupIsSelected) {
  Node::Make("Globals").Add<ToggleButtonGroup>();
  const auto scene = [](const char* name) {
    Provide(std::string("scenes/") + name + ".json",
            R"({"Objects": [{"Name": "Screen", "Canvas": {}, "Children": [
      {"Name": "A", "Image": {}, "Rect": {"Size": [100, 100]}, "VornButton": {"buttonType": "Toggle"}},
      {"Name": "B", "Image": {}, "Rect": {"Size": [100, 100]}, "Position": [200, 0, 0], "VornButton": {"buttonType": "Toggle"}},
      {"Name": "C", "Image": {}, "Rect": {"Size": [100, 100]}, "Position": [400, 0, 0],
        "VornButton": {"buttonType": "Toggle", "group": "Group1"}}]}]})");
  };
  scene("social");
  scene("shop");
  const auto selected = [](const char* name) {
    std::string all;
    for (const VornButton* button : Node::FindComponents<VornButton>()) {
      if (button->IsToggled() && button->Owner().InScene().Name == name) all += button->Owner().Name;
    }
    return all;
  };
  const auto sceneOf = [](const char* name) -> const Scene& {
    for (const auto& one : Scene::Loaded()) {
      if (one->Name == name) return *one;
    }
    throw std::runtime_error("not loaded");
  };
  Scenes::Load("social", LoadMode::Single);
  Scenes::Load("shop", LoadMode::Additive);
  Engine::Tick(0.1);
  ToggleButtonGroup& groups = *ToggleButtonGroup::Instance;
  groups.SetToggleButtonSelectedByIndex(sceneOf("social"), ToggleGroupName::Group0, 0, true);
  groups.SetToggleButtonSelectedByIndex(sceneOf("social"), ToggleGroupName::Group1, 0, true);
  groups.SetToggleButtonSelectedByIndex(sceneOf("shop"), ToggleGroupName::Group0, 1, true);
  EXPECT_EQ(selected("social") + " " + selected("shop"), "AC B");

  Scenes::Unload("shop");
  Engine::Tick(0.1);
  Node& social = *Node::FindByName("Screen");
  Tap(social.Child(1));
  EXPECT_EQ(selected("social"), "BC");
  social.Child(0).SetSiblingIndex(1);
  groups.SetToggleButtonSelectedByIndex(sceneOf("social"), ToggleGroupName::Group0, 0, true);
  EXPECT_EQ(selected("social"), "BC");
  groups.SetToggleButtonSelectedByIndex(sceneOf("social"), ToggleGroupName::Group0, 0, false);
  EXPECT_EQ(selected("social"), "AC");
  groups.SetToggleButtonSelectedByIndex(sceneOf("social"), ToggleGroupName::Group0, -1, true);
  EXPECT_EQ(selected("social"), "C");

  // The same scene anew registers its own toggles, and nobody else's.
  Scenes::Load("social", LoadMode::Single);
  Engine::Tick(0.1);
  groups.SetToggleButtonSelectedByIndex(sceneOf("social"), ToggleGroupName::Group0, 0, true);
  EXPECT_EQ(selected("social"), "A");
  Scene shop;
  shop.Name = "shop";
  shop.BuildIndex = 10;
  groups.SetToggleButtonSelectedByIndex(shop, ToggleGroupName::Group0, 0, true);
  groups.SetToggleButtonSelectedByIndex(sceneOf("social"), ToggleGroupName::Group3, 0, true);
  EXPECT_THAT(TakeErrors(), ElementsAre("System:Missing scene in dictionary shop",
                                        "System:Missing buttons for group Group3 in scene social"));

  // The first one ends after a second has taken its place.
  auto& second = Node::Make("second").Add<ToggleButtonGroup>();
  groups.Owner().Destroy();
  Engine::Tick(0.1);
  EXPECT_EQ(ToggleButtonGroup::Instance, &second);
  second.Owner().Destroy();
  Engine::Tick(0.1);
  Scenes::Load("social", LoadMode::Single);
  Engine::Tick(0.1);
  Tap(Node::FindByName("Screen")->Child(0));
  EXPECT_THAT(TakeErrors(),
              testing::Each(testing::AnyOf(HasSubstr("Already set"), HasSubstr("no ToggleButtonGroup"))));
}

TEST_F(ButtonTest, CharactersTurnWithTheDrag) {
  Node& surface = Box("surface", Canvas);
  Node& model = Node::Make("model");
  surface.Add<RotatePlayerMesh>().toRotate = &model;
  surface.Add<VornButton>().onPointerUpCallback.Add(Say("tapped"));
  Input::Down({10, 50});
  Input::Move({25, 50});
  Engine::Tick(0.1);
  Input::Move({40, 90});
  Engine::Tick(0.1);
  EXPECT_NEAR(ToEuler(model.Rotation).y, -15, 1e-3);  // the drag begins where it passed the threshold
  Input::Up({40, 90});
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), testing::IsEmpty());
}

// ---------------------------------------------------------------- dialogues

}  // namespace
