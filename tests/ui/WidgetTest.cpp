#include "platform/device/Device.h"
#include "platform/device/Screen.h"
#include "platform/input/Input.h"
#include "platform/loading/SceneFiles.h"
#include "platform/ui/Layout.h"
#include "support/ClientTest.h"
#include "ui/FloatingText.h"
#include "ui/ModalDialogue.h"
#include "ui/SafeArea.h"
#include "ui/spare/LagProgressBar.h"
#include "ui/spare/LayoutHelpers.h"
#include "utils/Sequencer.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::ui;
using testing::ElementsAre;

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
  // Asked when its turn has come.
  bool isTurn = false;
  Bar->QueueAction([&] { isTurn = true; }).QueueWait(2, [&] { return !isTurn; });
  Bar->QueueWaitUntil([] { return true; }).QueueFillImmediate(0.3f).QueueSetText(7);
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
