#include "platform/describe/SceneFiles.h"
#include "platform/input/Screen.h"
#include "platform/ui/Layout.h"
#include "support/ClientTest.h"
#include "ui/FloatingText.h"
#include "ui/LagProgressBar.h"
#include "ui/LayoutHelpers.h"
#include "ui/ModalDialogue.h"
#include "ui/SafeArea.h"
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
    for (const auto& one : Scenes::Loaded()) {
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
  Input::Down({10, 50});
  Input::Move({25, 50});
  Engine::Tick(0.1);
  Input::Move({40, 90});
  Engine::Tick(0.1);
  EXPECT_NEAR(ToEuler(model.Rotation).y, -15, 1e-3);  // the drag begins where it passed the threshold
}

// ---------------------------------------------------------------- dialogues

class DialogueTest : public nimbrel::tests::ClientTest {
 protected:
  static Node& Part(const char* name) {
    const auto dialogues = Node::FindComponents<ModalDialogue>();
    return *dialogues.back()->Owner().Find(name);
  }
  static std::size_t Count() { return Node::FindComponents<ModalDialogue>().size(); }
  // Beside the box.
  static void TapOutside() {
    Input::Tap({10, 10});
    Engine::Tick(0.01);
  }
};

TEST_F(DialogueTest, EveryWayOutGivesItsAnswer) {
  const std::tuple<const char*, bool, std::vector<std::string>> cases[] = {
      {"Box/Yes", false, {"yes"}},    {"Box/No", false, {"no"}},   {"Box/Cancel", false, {"cancel"}},
      {"outside", false, {"cancel"}}, {"back", false, {"cancel"}}, {"Box/Checkmark", true, {"yes"}},
      {"outside", true, {"yes"}},     {"back", true, {"yes"}}};
  for (const auto& [way, isNotice, said] : cases) {
    if (isNotice) {
      ModalDialogue::CreateForceYes("A/HEADER", "A/BODY", Say("yes"));
    } else {
      ModalDialogue::Create("A/HEADER", "A/BODY", Say("yes"), Say("no"), Say("cancel"));
    }
    EXPECT_EQ(Part("Box/Yes").IsActive(), !isNotice);
    EXPECT_EQ(Part("Box/Checkmark").IsActive(), isNotice);
    TickFor(1.5);
    if (way == std::string("outside")) {
      TapOutside();
    } else if (way == std::string("back")) {
      ModalDialogue::DestroyDialogueInstance();
      EXPECT_TRUE(ModalDialogue::DialogueExists());
      ModalDialogue::DestroyDialogueInstance();
      Engine::Tick(0.01);
    } else {
      Tap(Part(way));
    }
    EXPECT_EQ(TakeSaid(), said) << way;
    EXPECT_FALSE(ModalDialogue::DialogueExists()) << way;
  }
}

// Taps in the first moment were meant for something else: they neither close nor answer.
TEST_F(DialogueTest, EarlyTapsOutsideDoNothing) {
  ModalDialogue::Create("A/HEADER", "A/BODY", nullptr, nullptr, Say("cancel"));
  TickFor(0.5);
  TapOutside();
  EXPECT_EQ(Count(), 1u);
  EXPECT_THAT(Said, ElementsAre());
  TickFor(1);
  // Yes and the back key in the same frame are one answer.
  Input::Tap(MiddleOf(Part("Box/Yes")));
  Engine::Tick(0);
  EXPECT_EQ(Count(), 0u);
  ModalDialogue::DestroyDialogueInstance();
  EXPECT_THAT(Said, ElementsAre());
}

TEST_F(DialogueTest, AnAnswerMayOpenTheNext) {
  ModalDialogue::CreateForceYes("A/FIRST", "", [] { ModalDialogue::CreateForceYes("A/SECOND", ""); });
  ModalDialogue::DestroyDialogueInstance();
  EXPECT_EQ(Count(), 1u);
  Engine::Tick(0.01);
  EXPECT_EQ(Count(), 1u);
  EXPECT_EQ(Part("Box/Header").Get<RichLabel>()->Text, "A/SECOND");
}

TEST_F(DialogueTest, OutlivesTheOverlayThatOpenedIt) {
  for (const char* name : {"menu", "overlay", "next"}) {
    Provide(std::string("scenes/") + name + ".json", R"({"Objects": []})");
  }
  Scenes::Load("menu", LoadMode::Single);
  Scenes::Load("overlay", LoadMode::Additive);
  Engine::Tick(0.1);
  ModalDialogue::Create("", "", Say("yes"), Say("no"), Say("cancel"));
  Scenes::Unload("overlay");
  Engine::Tick(0.1);
  EXPECT_EQ(Count(), 1u);
  Scenes::Load("next", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_FALSE(ModalDialogue::DialogueExists());
  EXPECT_THAT(Said, ElementsAre());
}

TEST_F(DialogueTest, EarlierParametersWin) {
  Provide("texts/English.json", R"({"A": {"BODY": "{[A]} {[B]}"}})");
  ModalDialogue::CreateForceYes("", "A/BODY", nullptr, {}, {{"A", "1"}, {"B", "x"}, {"A", "2"}});
  EXPECT_EQ(Part("Box/Body").Get<RichLabel>()->Text, "1 x");
}

// ---------------------------------------------------------------- texts that float, and layout

class HelperTest : public nimbrel::tests::ClientTest {};

TEST_F(HelperTest, FloatingTextsFadeAndGiveWay) {
  Provide("scenes/next.json", R"({"Objects": []})");
  FloatingText::CreateFloatingText("A/FIRST", 2);
  Engine::Tick(0.0625);
  auto* first = Node::FindComponent<FloatingText>();
  EXPECT_NEAR(first->Text->Tint.a, 0.0625 / 0.15, 1e-3);
  TickFor(0.4375);
  EXPECT_EQ(first->Text->Tint.a, 1);
  const float height = first->Shadow->Owner().Position().y;
  FloatingText::CreateFloatingText("A/SECOND", 2);
  Scenes::Load("next", LoadMode::Single);
  Engine::Tick(0.0625);
  EXPECT_NEAR(first->Text->Tint.a, 1 - 0.0625 / 0.15, 1e-3);
  EXPECT_GT(first->Shadow->Owner().Position().y, height);
  TickFor(0.25);
  const auto left = Node::FindComponents<FloatingText>();
  ASSERT_EQ(left.size(), 1u);
  EXPECT_EQ(left[0]->Text->Text, "A/SECOND");
  TickFor(2);
  EXPECT_EQ(Node::FindComponent<FloatingText>(), nullptr);
}

TEST_F(HelperTest, PopupsLiveForFourSeconds) {
  Device::Moment now{};
  Device::UtcClock = [&] { return now; };
  Node& anchor = Box("anchor", MakeCanvas());
  PopupText* popup = PopupText::CreateTextPopupInScreenSpace(anchor, Vector3(300, 200, 0), "text",
                                                             Color(1, 0, 0, 1), Color(0));
  popup->SetDeltaPosition(Vector3(0, 80, 0));
  popup->DelayAnimation(1);
  const auto at = [&](int milliseconds) {
    now = Device::Moment(std::chrono::milliseconds(milliseconds));
    Engine::Tick(0.01);
    return popup->TextLabel->IsEnabled() ? popup->TextLabel->Tint.a : -1;
  };
  const Handle<PopupText> handle = popup;
  const std::pair<int, float> cases[] = {{500, -1}, {1500, 0.5f}, {3000, 1}, {4750, 0.25f}};
  for (const auto& [time, alpha] : cases) EXPECT_NEAR(at(time), alpha, 1e-3) << time;
  EXPECT_NEAR(popup->Owner().Position().y, 200 + 80 * 3.75 / 4, 1e-3);
  now += std::chrono::seconds(1);
  Engine::Tick(0.01);
  EXPECT_FALSE(handle);
}

TEST_F(HelperTest, SafeAreasKeepClearOfNotches) {
  const struct {
    float Left, Right, Inset;
  } cases[] = {{0, 0, 0}, {120, 120, 120}, {120, 0, 120}, {0, 60, 60}};
  Node& canvas = Node::Make("canvas");
  canvas.Add<Canvas>();
  Node& area = Node::Make("area", &canvas);
  area.Rect = RectLayout{Vector2(0), Vector2(1), Vector2(0.5f), Vector2(0)};
  area.Add<SafeArea>();
  Engine::Tick(0.1);
  EXPECT_EQ(area.Size(), canvas.Size());  // nothing without a camera
  Node& eye = Node::Make("eye");
  eye.Tag = "MainCamera";
  eye.Add<Camera>();
  for (const auto& [left, right, inset] : cases) {
    Screen::CoveredEdges = [&, l = left, r = right] { return Screen::Insets{{l, 0}, {r, 30}}; };
    Screen::Resize({2400, 1080});
    Engine::Tick(0.1);
    EXPECT_EQ(area.Size(), Vector2(2400 - 2 * inset, 1080)) << left << " " << right;
    EXPECT_EQ(area.AnchoredPosition(), Vector3(0));
  }
  Screen::CoveredEdges = nullptr;
  Screen::Resize({1920, 1080});
}

TEST_F(HelperTest, ScrollElementsShiftAndHide) {
  Node& canvas = MakeCanvas();
  const auto element = [&](Vector2 at) -> ScrollElement& {
    Node& node = Box("element", canvas, at);
    node.SetActive(false);
    auto& made = node.Add<ScrollElement>();
    made.Move = Vector3(5, 0, 0);
    made.HideScroll = {2.4f};
    made.SpecialTriggerID = ScrollElement::ESpecialTrigger::COINS;
    node.SetActive(true);
    return made;
  };
  ScrollElement &moved = element({10, 0}), &still = element({0, 0});
  Engine::Tick(0.25);
  EXPECT_EQ(moved.Owner().AnchoredPosition().x, 15);
  EXPECT_EQ(still.Owner().AnchoredPosition().x, 0);
  EXPECT_TRUE(moved.ShouldHide(1.6f));
  EXPECT_FALSE(moved.ShouldHide(3));
  ScrollElement::TriggerSpecial(ScrollElement::ESpecialTrigger::COINS, 0.3f);
  EXPECT_FALSE(moved.ShouldHide(2));
  EXPECT_FALSE(moved.ShouldHide(2));
  EXPECT_TRUE(moved.ShouldHide(2));
  moved.ForcedTrigger(-999999);
  EXPECT_TRUE(moved.ShouldHide(3));
}

TEST_F(HelperTest, ChatCellsAreAsHighAsTheirBubbles) {
  Node& list = Box("list", MakeCanvas(), {0, 0}, {400, 100});
  auto& group = list.Add<LayoutGroup>();
  group.Stretch = group.FitHeight = true;
  const auto cell = [&](const char* text) -> Node& {
    Node& made = Box("cell", list);
    made.SetActive(false);
    made.SetSize({100, 30});
    made.Add<LayoutElement>();
    Node& holder = Box("ChatBubble", made);
    Node& bubble = Node::Make("Bubble", &holder);
    bubble.Rect = RectLayout{Vector2(0), Vector2(0), Vector2(0), Vector2(300, 999)};
    bubble.Add<RichLabel>().Text = text;
    bubble.Add<TextFitter>().FitWidth = false;
    made.Add<LayoutElementSizeSetter>();
    made.SetActive(true);
    return made;
  };
  Node &low = cell("hello"), &high = cell("hello hello hello hello hello hello");
  Engine::Tick(0.1);
  for (Node* made : {&low, &high}) {
    EXPECT_EQ(made->Size().y, made->Find("ChatBubble/Bubble")->Size().y);
    EXPECT_LT(made->Size().y, 200);
  }
  EXPECT_GT(high.Size().y, 1.5f * low.Size().y);
  // Later texts count when somebody says so.
  const float before = low.Size().y;
  low.Find("ChatBubble/Bubble")->Get<RichLabel>()->Text = "hello hello hello hello hello hello";
  Engine::Tick(0.1);
  Engine::Tick(0.1);
  EXPECT_EQ(low.Size().y, before);
  low.Get<LayoutElementSizeSetter>()->SetRefresh();
  Engine::Tick(0.1);
  EXPECT_EQ(low.Size().y, high.Size().y);
}

TEST_F(HelperTest, OneSectionIsOpen) {
  Node& list = Box("list", MakeCanvas());
  std::vector<ExpandableLayoutElement*> sections;
  for (int i = 0; i < 3; ++i) {
    Node& node = Box("section", list);
    auto& section = node.Add<ExpandableLayoutElement>();
    section.layoutElement = &node.Add<LayoutElement>();
    section.expandingObject = &Box("content", node).Add<CanvasGroup>();
    section.initialSize = 10;
    section.expandedSize = 50;
    section.OnExpanded = Say("opened");
    sections.push_back(&section);
  }
  Engine::Tick(0.1);
  const auto heights = [&] {
    std::vector<float> all;
    for (const auto* section : sections) all.push_back(section->layoutElement->MinHeight);
    return all;
  };
  sections[0]->SetExpand(true);
  sections[1]->ToggleExpand();
  EXPECT_THAT(heights(), ElementsAre(10, 50, 10));
  EXPECT_FALSE(sections[0]->expandingObject->BlocksPointer);
  sections[1]->ToggleExpand();
  EXPECT_THAT(heights(), ElementsAre(10, 10, 10));
  EXPECT_THAT(Said, ElementsAre("opened"));
}

// ---------------------------------------------------------------- the scripted bar

class BarTest : public nimbrel::tests::ClientTest {
 protected:
  BarTest() {
    Provide("templates/Bar.json",
            R"({"Name": "Bar", "LagProgressBar": {"fillBar": "Fill", "prefillBar": "Back", "text": "Text"},
      "Children": [{"Name": "Back", "Image": {"Type": "Filled"}}, {"Name": "Fill", "Image": {"Type": "Filled"}},
                   {"Name": "Text", "PlainLabel": {}}]})");
    Bar = nimbrel::platform::SceneFiles::Template("Bar")->Copy().Get<LagProgressBar>();
    Bar->Initialize(0, 100, 20, 0.2f, 0.2f);
  }
  std::string Text() const { return Bar->Owner().Find("Text")->Get<PlainLabel>()->Text; }
  LagProgressBar* Bar;
};

TEST_F(BarTest, RunsItsScript) {
  Bar->QueuePrefillImmediate(0.8f).QueueWait(0.25f).QueueFill(0.8f).SetDuration(0.5f).QueueAction(
      Say("action"));
  EXPECT_TRUE(Bar->Begin(Say("done")));
  EXPECT_FALSE(Bar->Begin(Say("never")));
  EXPECT_FLOAT_EQ(Bar->PrefillAmount(), 0.8f);
  TickFor(0.5, 0.125);
  EXPECT_GT(Bar->FillAmount(), 0.3f);
  EXPECT_LT(Bar->FillAmount(), 0.8f);
  TickFor(0.5, 0.125);
  EXPECT_FLOAT_EQ(Bar->FillAmount(), 0.8f);
  EXPECT_EQ(Text(), "80 / 100");
  EXPECT_THAT(TakeSaid(), ElementsAre("action", "done"));
  EXPECT_TRUE(Bar->IsFinished());
}

TEST_F(BarTest, AListenerMayEndTheScriptOrBeginAnother) {
  std::function<void()> react = [&] { Bar->Complete(false); };
  float at = 0;
  Bar->OnFillChangedEvent.Add([&](float fill) {
    if (fill >= at && react) std::exchange(react, nullptr)();
  });
  Bar->QueueFill(0.8f).Begin(nullptr);
  TickFor(0.25, 0.125);
  EXPECT_FLOAT_EQ(Bar->FillAmount(), 0.8f);

  at = 0.99f;
  react = [&] { Bar->Clear().QueueFill(0.1f).Begin(Say("done")); };
  Bar->QueueFill(1).SetDuration(0.25f).Begin(nullptr);
  TickFor(0.5, 0.125);
  EXPECT_GT(Bar->FillAmount(), 0.4f);
  TickFor(1, 0.125);
  EXPECT_FLOAT_EQ(Bar->FillAmount(), 0.1f);
  EXPECT_THAT(TakeSaid(), ElementsAre("done"));
}

TEST_F(BarTest, StepsThatEndAtOnceRunInOneCall) {
  for (int i = 0; i < 100000; ++i) Bar->QueueWait(0);
  Bar->QueueWait(2, false).QueueWaitUntil([] { return true; }).QueueFillImmediate(0.3f).QueueSetText(7);
  EXPECT_TRUE(Bar->Begin(Say("done")));
  EXPECT_FLOAT_EQ(Bar->FillAmount(), 0.3f);
  EXPECT_EQ(Text(), "7 / 100");
  EXPECT_THAT(TakeSaid(), ElementsAre("done"));
}

TEST_F(BarTest, CanBeFinishedAndPaused) {
  Bar->QueueFill(0.5f, 150).QueueSetCapValues(5, 50);
  Bar->Begin(Say("done"));
  Engine::Tick(0.25);
  Bar->Complete(false);
  EXPECT_FLOAT_EQ(Bar->FillAmount(), 0.5f);
  EXPECT_EQ(Bar->Value, 150);
  EXPECT_THAT(TakeSaid(), ElementsAre());
  Bar->Resume();
  EXPECT_THAT(TakeSaid(), ElementsAre("done"));

  Bar->QueueSet(1).QueueFillImmediate(0);
  Bar->Begin(Say("cleared"));
  Bar->Clear();
  EXPECT_EQ(Bar->FillAmount() + Bar->PrefillAmount(), 2);
  Bar->Owner().SetActive(false);
  Bar->QueueFillImmediate(0.25f);
  EXPECT_FALSE(Bar->Begin(Say("never")));
  EXPECT_EQ(Bar->FillAmount(), 0.25f);
  EXPECT_THAT(TakeSaid(), ElementsAre());
}

}  // namespace
