/*
 * Drives the interface as a user would and checks what comes of it: canvas sizes, which node a
 * touch hits, the events it causes, scrolling, layout, text fields and translated labels. The
 * fixture sets a screen of 1920 x 1080, on which one canvas unit is one pixel, so the places of
 * boxes can be used directly as touches. Touches are queued and handled on the next engine tick,
 * where the pads write their events into a shared list that each check empties. Layout groups do
 * their work in a tick too, unless a test rebuilds them by hand.
 */
#include <gmock/gmock.h>

#include "platform/device/Screen.h"
#include "platform/draw/Canvas.h"
#include "platform/input/Input.h"
#include "platform/motion/Tween.h"
#include "platform/text/Utf8.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Layout.h"
#include "platform/ui/Localisation.h"
#include "support/Allocations.h"
#include "support/EngineTest.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::platform;
using testing::ElementsAre;

// Writes every event it gets as the name of its node and a word. The list has to be set before the
// first event, because Say writes to it without asking.
class Pad : public Component, public PressTarget {
 public:
  explicit Pad(std::vector<std::string>* said = nullptr) : Said(said) {}
  void OnPointerDown(const Touch&) override { Say("down"); }
  void OnPointerUp(const Touch&) override { Say("up"); }
  void OnPointerEnter(const Touch&) override { Say("enter"); }
  void OnPointerExit(const Touch&) override { Say("exit"); }
  void OnPointerClick(const Touch&) override { Say("click"); }
  void Say(const std::string& what) { Said->push_back(Owner().Name + " " + what); }
  std::vector<std::string>* Said;
};

class DragPad : public Pad, public DragTarget {
 public:
  void OnBeginDrag(const Touch&) override { Say("begin"); }
  // The distance is cut to whole units, so that it can be compared as text.
  void OnDrag(const Touch& touch) override { Say("drag " + std::to_string(static_cast<int>(touch.Moved.x))); }
  void OnEndDrag(const Touch&) override { Say("end"); }
};

class UiTest : public nimbrel::tests::EngineTest {
 protected:
  UiTest() {
    Screen::Resize(Vector2(1920, 1080));
    Canvas.Add<nimbrel::platform::Canvas>();
  }
  // The screen is shared by all tests, so a size set in one must not reach the next.
  ~UiTest() override { Screen::Resize(Vector2(1920, 1080)); }

  // A picture at a place from the lower left of its parent.
  Node& Box(const std::string& name, Node& parent, Vector2 at, Vector2 size) {
    Node& box = Node::Make(name, &parent);
    box.Rect = RectLayout{Vector2(0), Vector2(0), Vector2(0), size};
    box.SetAnchoredPosition(Vector3(at, 0));
    // The picture is what touches hit; a node whose image is switched off lets them through.
    box.Add<Image>();
    return box;
  }
  template <class T = Pad>
  T& PadAt(const std::string& name, Node& parent, Vector2 at, Vector2 size) {
    T& pad = Box(name, parent, at, size).template Add<T>();
    pad.Said = &Said;
    return pad;
  }
  // Hands the events over and empties the list, so each check sees just what happened since the
  // last one.
  std::vector<std::string> TakeSaid() { return std::exchange(Said, {}); }

  // Within the fixture this name hides the component type, which is therefore written with its
  // namespace.
  Node& Canvas = Node::Make("Canvas");
  std::vector<std::string> Said;
};

TEST_F(UiTest, CanvasesFitTheScreen) {
  // The canvas shows at least 1920 x 1080 units and grows on the side where the screen has more to
  // give. At 1440 x 1080 the width sets the scale of 0.75, so the height becomes 1080 / 0.75 =
  // 1440.
  const struct {
    Vector2 Pixels, Size;
  } cases[] = {{{1920, 1080}, {1920, 1080}},
               {{960, 540}, {1920, 1080}},
               {{2400, 1080}, {2400, 1080}},
               {{1440, 1080}, {1920, 1440}}};
  auto& canvas = *Canvas.Get<nimbrel::platform::Canvas>();
  for (const bool withCamera : {false, true}) {
    if (withCamera) {
      Node& eye = Node::Make("Camera");
      eye.Tag = "MainCamera";
      // Away from the origin, so that a conversion which forgets where the camera stands fails.
      eye.SetPosition(Vector3(30, -7, -100));
      eye.Add<Camera>().OrthographicSize = 10;
      canvas.RenderCamera = Camera::Main();
    }
    for (const auto& [pixels, size] : cases) {
      Screen::Resize(pixels);
      canvas.Fit();
      EXPECT_NEAR(glm::distance(Canvas.Size(), size), 0, 0.01);
      // The corners of the screen are those of the canvas.
      const Vector2 corner = Vector2(Canvas.ToLocal(canvas.ToWorld(pixels)));
      EXPECT_NEAR(glm::distance(corner, size / 2.0f), 0, 0.01);
      EXPECT_NEAR(glm::distance(ScreenToLocal(Canvas, Vector2(0), canvas.RenderCamera.Get()), -size / 2.0f),
                  0, 0.01);
    }
  }
  Screen::CoveredEdges = [] { return Screen::Insets{{80, 0}, {0, 20}}; };
  Screen::Resize({2400, 1080});
  // 2400 - 80 and 1080 - 20 are left between the covered edges.
  EXPECT_EQ(Screen::SafeMax - Screen::SafeMin, Vector2(2320, 1060));
  // The hook is shared as well and has to go before other tests resize the screen.
  Screen::CoveredEdges = nullptr;
  const Vector3 world(32, -5, 0);
  EXPECT_NEAR(glm::distance(canvas.RenderCamera->ToWorld(canvas.RenderCamera->ToScreen(world)), world), 0,
              1e-3);
}

TEST_F(UiTest, TheFrontMostTakesTheTap) {
  Node& back = PadAt("back", Canvas, {0, 0}, {100, 100}).Owner();
  Node& panel = Box("panel", Canvas, {0, 0}, {100, 100});
  Node& front = PadAt("front", panel, {50, 0}, {50, 100}).Owner();
  // Later siblings lie in front of earlier ones, and children in front of their parent.
  EXPECT_EQ(Input::HitAt({75, 50}), &front);
  EXPECT_EQ(Input::HitAt({25, 50}), &panel);
  // The right edge no longer belongs to the box.
  EXPECT_EQ(Input::HitAt({100, 50}), nullptr);
  auto& group = panel.Add<CanvasGroup>();
  panel.Get<Image>()->Tint.a = 0;
  // A fully transparent picture still takes touches.
  EXPECT_EQ(Input::HitAt({25, 50}), &panel);
  group.BlocksPointer = false;
  // The group opens the panel and the pad inside it, so the touch falls through to what lies
  // behind.
  EXPECT_EQ(Input::HitAt({75, 50}), &back);
  group.BlocksPointer = true;
  group.Interactable = false;
  Input::Tap({75, 50});
  Engine::Tick(0.1);
  // A group that isn't interactable still catches the touch, but passes on neither press nor
  // click.
  EXPECT_THAT(TakeSaid(), ElementsAre("front enter", "front exit"));
  panel.Get<Image>()->SetEnabled(false);
  EXPECT_EQ(Input::HitAt({25, 50}), &back);
  auto& over = back.Add<nimbrel::platform::Canvas>();
  over.OverrideSorting = true;
  over.SortingOrder = 1;
  // With sorting of its own, the pad at the back rises above its later siblings.
  EXPECT_EQ(Input::HitAt({75, 50}), &back);
  front.Add<nimbrel::platform::Canvas>().OverrideSorting = true;
  front.Get<nimbrel::platform::Canvas>()->SortingLayer = SortingLayer::UIOverlay;
  // The layer counts before the order: front has the lower order but the higher layer.
  EXPECT_EQ(Input::HitAt({75, 50}), &front);
}

// Taps go to what is drawn in front.
TEST_F(UiTest, CanvasesBeforeCamerasTakeTapsAsTheyAreDrawn) {
  using nimbrel::platform::Canvas;
  const auto makeCamera = [](float depth) -> Camera& {
    Camera& camera = Node::Make("eye").Add<Camera>();
    camera.Depth = depth;
    return camera;
  };
  Camera &first = makeCamera(0), &later = makeCamera(1);
  struct Place {
    Camera* Eye;
    SortingLayer Layer;
    int Order;
    float Distance;
  };
  // The first lies in front of the second.
  const std::pair<Place, Place> cases[] = {
      {{nullptr, SortingLayer::Default, 0, 9}, {&later, SortingLayer::UIOverlay, 9, 1}},
      {{&later, SortingLayer::Default, 0, 9}, {&first, SortingLayer::UIOverlay, 9, 1}},
      {{&first, SortingLayer::Player, 0, 9}, {&first, SortingLayer::Default, 9, 1}},
      {{&first, SortingLayer::Default, 1, 9}, {&first, SortingLayer::Default, 0, 1}},
      {{&first, SortingLayer::Default, 0, 3}, {&first, SortingLayer::Default, 0, 9}}};
  // Each pair is decided by one thing, while what ranks below it speaks for the other canvas. No
  // camera beats any camera, then a camera of greater depth wins, then the layer, then the order,
  // and last the smaller distance.
  for (const auto& [front, back] : cases) {
    // Both orders of making them, so that a canvas doesn't win merely by having been made later.
    for (const bool frontIsFirst : {true, false}) {
      Node* made[2];
      for (const bool isFront : {frontIsFirst, !frontIsFirst}) {
        const Place& place = isFront ? front : back;
        Node& node = Node::Make(isFront ? "front" : "back");
        auto& canvas = node.Add<Canvas>();
        canvas.RenderCamera = place.Eye;
        canvas.SortingLayer = place.Layer;
        canvas.SortingOrder = place.Order;
        canvas.PlaneDistance = place.Distance;
        Box("box", node, {0, 0}, {1920, 1080});
        made[isFront] = &node;
      }
      Engine::Tick(0.1);
      // The touch hits the box, and the canvas is its parent.
      EXPECT_EQ(Input::HitAt({500, 500})->Parent()->Name, "front") << &front - &cases[0].first;
      for (Node* node : made) node->Destroy();
      // Lets the destroyed canvases go before the next pair is set up in the same place.
      Engine::Tick(0.1);
    }
  }
  Node& hidden = Node::Make("hidden");
  hidden.Add<Canvas>().RenderCamera = &first;
  Box("box", hidden, {0, 0}, {1920, 1080});
  Engine::Tick(0.1);
  EXPECT_TRUE(Input::HitAt({500, 500}));
  first.SetEnabled(false);
  // What a disabled camera would show can't be touched.
  EXPECT_EQ(Input::HitAt({500, 500}), nullptr);
}

TEST_F(UiTest, FingersKeepToWhatTheyPressed) {
  PadAt("a", Canvas, {0, 0}, {100, 100});
  PadAt<DragPad>("b", Canvas, {100, 0}, {100, 100});
  // Three steps within one frame still give their events in order. The finger is lifted over b, so
  // a gets its "up" without a click, and b, merely crossed, gets no "down".
  Input::Down({50, 50});
  Input::Move({150, 50});
  Input::Up({150, 50});
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("a enter", "a down", "a exit", "b enter", "a up", "b exit"));

  Input::Down({150, 50});
  // Nine pixels aren't a drag yet, so this frame has no "begin".
  Input::Move({141, 50});
  Engine::Tick(0.1);
  Input::Down({50, 50}, 1);
  Input::Move({190, 50});  // where it went within a frame doesn't count
  Input::Move({90, 50});
  Input::Up({85, 50});
  Input::Up({50, 50}, 1);
  Engine::Tick(0.1);
  // The first drag event covers 141 to 90, that is -51, and lifting at 85 adds -5. The nine pixels
  // of the frame before don't count. A pad that was dragged gets no click, while the second finger
  // clicks on a undisturbed.
  EXPECT_THAT(TakeSaid(),
              ElementsAre("b enter", "b down", "a enter", "a down", "b exit", "a enter", "b begin",
                          "b drag -51", "b drag -5", "b up", "b end", "a exit", "a up", "a click", "a exit"));

  // As far on every screen: here a finger that slips by 20 pixels still taps.
  Screen::Density = 400;
  Input::Down({150, 50});
  Input::Move({170, 50});
  Input::Up({170, 50});
  Engine::Tick(0.1);
  Screen::Density = 160;
  EXPECT_THAT(TakeSaid(), ElementsAre("b enter", "b down", "b up", "b click", "b exit"));

  // Whoever leaves the app takes the fingers along.
  Input::Down({50, 50});
  Engine::Tick(0.1);
  // The pause itself takes the finger away, without waiting for a tick and without a click.
  Engine::Pause(true);
  Engine::Pause(false);
  EXPECT_THAT(TakeSaid(), ElementsAre("a enter", "a down", "a exit", "a up"));
  Input::Tap({50, 50});
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("a enter", "a down", "a up", "a click", "a exit"));

  Node& dispatcher = Node::Make("dispatcher");
  // While the dispatcher is disabled, a tap is lost and not kept for later.
  dispatcher.Add<EventDispatcher>().SetEnabled(false);
  Input::Tap({50, 50});
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre());
  dispatcher.Destroy();
  // With the disabled dispatcher destroyed, touches are handled again.
  Engine::Tick(0.1);
  Input::Tap({50, 50});
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("a enter", "a down", "a up", "a click", "a exit"));
}

TEST_F(UiTest, TheSecondTapOfADoubleTapIsNotForWhatTheFirstHasBrought) {
  PadAt("Open", Canvas, {0, 0}, {100, 100});
  const auto tap = [this](double after) {
    // The time passes before the tap; the short frame after it delivers the tap.
    Engine::Tick(after);
    Input::Tap({50, 50});
    Engine::Tick(0.01);
    const auto said = TakeSaid();
    return std::string(std::ranges::count(said, "Open click")  ? "Open"
                       : std::ranges::count(said, "Buy click") ? "Buy"
                                                               : "");
  };
  EXPECT_EQ(tap(0), "Open");
  EXPECT_EQ(tap(0.1), "Open");  // as fast as one likes
  PadAt("Buy", Canvas, {0, 0}, {100, 100});
  // The new pad covers the old one, but a tap this soon after belongs to neither.
  EXPECT_EQ(tap(0.1), "");
  EXPECT_EQ(tap(0.25), "Buy");
}

TEST_F(UiTest, ScrollViewTakesTheDragOver) {
  Node& view = Box("view", Canvas, {0, 0}, {200, 200});
  auto& scroll = view.Add<ScrollView>();
  Node& content = Node::Make("content", &view);
  // Hangs from the top edge of the view and is 300 higher than it, which is how far it can move.
  content.Rect = RectLayout{Vector2(0, 1), Vector2(1, 1), Vector2(0, 1), Vector2(0, 500)};
  scroll.Content = &content;
  PadAt("cell", content, {0, 300}, {200, 200});
  // 1 is the top of the list and 0 its end.
  EXPECT_FLOAT_EQ(scroll.Position().y, 1);

  Input::Down({100, 100});
  Input::Move({100, 109});
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("cell enter", "cell down"));
  Input::Move({100, 110});
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("cell up"));
  // With the tenth pixel the list takes the finger from the cell, which gets "up" but no click.
  // The content moves by 1 and not by 10, because movement counts from the last frame, at 109.
  EXPECT_FLOAT_EQ(content.AnchoredPosition().y, 1);
  Input::Move({100, 900});
  Input::Up({100, 900});
  Engine::Tick(0.1);
  // The drag goes far beyond the end and is stopped there.
  EXPECT_FLOAT_EQ(scroll.Position().y, 0);
  scroll.SetPosition({0, 0.5f});
  // Half of the 300 it can move.
  EXPECT_FLOAT_EQ(content.AnchoredPosition().y, 150);
  // A list that has become shorter stays in view.
  content.SetSize({200, 220});
  Engine::Tick(0.1);
  // A height of 220 in a view of 200 leaves 20 to move, so the old 150 is pulled back.
  EXPECT_FLOAT_EQ(content.AnchoredPosition().y, 20);
}

// A row of pictures on a page: across it moves the row, along it the page.
TEST_F(UiTest, DragsGoToTheListThatMovesThatWay) {
  const auto makeView = [&](Node& parent, Vector2 content) -> ScrollView& {
    auto& scroll = Box("view", parent, {0, 0}, {200, 200}).Add<ScrollView>();
    // A view moves across if its content is wider than it is, otherwise up and down.
    scroll.Horizontal = content.x > 200;
    scroll.Vertical = !scroll.Horizontal;
    scroll.Content = &Box("content", scroll.Owner(), {0, 0}, content);
    return scroll;
  };
  ScrollView& page = makeView(Canvas, {200, 500});
  ScrollView& row = makeView(*page.Content, {500, 200});
  PadAt("cell", *row.Content, {0, 0}, {200, 200});
  const auto drag = [&](Vector2 way) {
    // Both lists go back to zero, so that each drag is measured from the same start.
    page.SetPosition({0, 0});
    row.SetPosition({0, 0});
    Input::Down({100, 100});
    Engine::Tick(0.1);
    // The finger went down a frame earlier, so the whole way arrives in one step and passes the
    // limit for a drag at once.
    Input::Move(Vector2(100) + way);
    Input::Up(Vector2(100) + way);
    Engine::Tick(0.1);
    EXPECT_THAT(TakeSaid(), ElementsAre("cell enter", "cell down", "cell up", "cell exit"));
    return Vector2(row.Content->AnchoredPosition().x, page.Content->AnchoredPosition().y);
  };
  // The longer part of the way picks the list, and the shorter part is dropped: 50 across beats 20
  // up.
  EXPECT_EQ(drag({-50, 20}), Vector2(-50, 0));
  EXPECT_EQ(drag({-20, -50}), Vector2(0, -50));
  page.Vertical = false;
  // With the page unable to move, the row takes the drag even though it goes mostly downwards, and
  // uses its share across.
  EXPECT_EQ(drag({-20, -50}).x, -20);
}

TEST_F(UiTest, KeysAreASecondFinger) {
  std::vector<Vector2> places;
  struct Stick : Component, PressTarget, DragTarget {
    void OnPointerDown(const Touch& touch) override { Places->push_back(touch.Position); }
    void OnDrag(const Touch& touch) override { Places->push_back(touch.Position); }
    // Lifting the finger is noted as (-1, -1), a place that no touch in this test has.
    void OnPointerUp(const Touch&) override { Places->emplace_back(-1); }
    std::vector<Vector2>* Places = nullptr;
  };
  Node& pad = Box("pad", Canvas, {100, 100}, {200, 200});
  pad.Add<Stick>().Places = &places;
  pad.Add<KeyStick>().Reach = 50;
  PadAt("other", Canvas, {500, 0}, {100, 100});
  // Two ticks per step: the finger of the keys has to go down in the middle of the pad before it
  // can move.
  const auto frame = [&] {
    Engine::Tick(0.1);
    Engine::Tick(0.1);
  };
  Input::Press(Key::D);
  frame();
  Input::Tap({550, 50});  // the mouse is free
  Input::Press(Key::W);
  frame();
  Input::Release(Key::D);
  Input::Release(Key::W);
  frame();
  // Two keys at once reach as far as one: 50 along the diagonal is about 35.4 to each side.
  const float slanting = std::sqrt(0.5f) * 50;
  ASSERT_EQ(places.size(), 5u);
  // The middle of a pad that begins at 100 and is 200 wide.
  EXPECT_EQ(places[0], Vector2(200));
  EXPECT_EQ(places[1], Vector2(250, 200));
  EXPECT_NEAR(glm::distance(places[2], Vector2(200 + slanting)), 0, 0.01);
  EXPECT_EQ(places[4], Vector2(-1));
  // The tap on the other pad runs its full course while a key is still held.
  EXPECT_THAT(TakeSaid(), ElementsAre("other enter", "other down", "other up", "other click", "other exit"));
}

TEST_F(UiTest, GroupsLayTheirChildrenOut) {
  Node& list = Box("list", Canvas, {0, 0}, {100, 100});
  auto& group = list.Add<LayoutGroup>();
  group.Spacing = Vector2(5);
  group.PaddingMin = Vector2(10, 20);
  group.PaddingMax = Vector2(10, 30);
  // Children get the full width between the paddings, and the list takes its height from them.
  group.Stretch = group.FitHeight = true;
  for (int i = 0; i < 4; ++i) Box("cell", list, {0, 0}, {30, 10});
  list.Child(1).Add<LayoutElement>().MinHeight = 40;
  list.Child(2).SetActive(false);
  Engine::Tick(0.1);
  // From top to bottom: padding, three cells with two gaps, padding, 120 in all. The inactive
  // child takes neither room nor a gap.
  EXPECT_EQ(list.Size(), Vector2(100, 30 + 10 + 5 + 40 + 5 + 10 + 20));
  // 100 less 10 on each side.
  EXPECT_EQ(list.Child(3).Size(), Vector2(80, 10));
  EXPECT_EQ(Vector2(list.Child(3).LocalPosition()), Vector2(10, 20));

  group.Direction = LayoutGroup::Flow::Grid;
  group.CellSize = Vector2(36, 10);
  LayoutGroup::Rebuild(list);
  // Two cells of 36 and a gap make 77, which fits into 80, so three children need two rows. In a
  // grid the cell size counts and the minimum height of 40 doesn't.
  EXPECT_EQ(list.Size().y, 30 + 10 + 5 + 10 + 20);
  EXPECT_EQ(Vector2(list.Child(1).LocalPosition()), Vector2(10 + 36 + 5, 35));
}

TEST_F(UiTest, GroupsAlignTheirChildren) {
  using Flow = LayoutGroup::Flow;
  // For example, three boxes of 10 in a height of 60 leave 30. In the centre that is 15 below the
  // third, so the first is at 15 + 20 = 35, and across they begin at (100 - 20) / 2 = 40.
  const struct {
    Flow Direction;
    Place Alignment;
    Vector2 First, Third;  // lower left corners of three boxes of 20 x 10 in a room of 100 x 60
  } cases[] = {{Flow::Vertical, Place::TopLeft, {0, 50}, {0, 30}},
               {Flow::Vertical, Place::Center, {40, 35}, {40, 15}},
               {Flow::Vertical, Place::BottomRight, {80, 20}, {80, 0}},
               {Flow::Horizontal, Place::Center, {20, 25}, {60, 25}},
               {Flow::Horizontal, Place::TopRight, {40, 50}, {80, 50}},
               {Flow::Grid, Place::Bottom, {20, 10}, {20, 0}}};
  Node& list = Box("list", Canvas, {0, 0}, {100, 60});
  auto& group = list.Add<LayoutGroup>();
  group.CellSize = Vector2(30, 10);
  for (int i = 0; i < 3; ++i) Box("cell", list, {0, 0}, {20, 10});
  for (const auto& [direction, alignment, first, third] : cases) {
    group.Direction = direction;
    group.Alignment = alignment;
    group.PaddingMax.x = direction == Flow::Grid ? 20 : 0;  // room for two cells in a row
    // The padding is set anew for every case, because the same group goes through all of them.
    group.PaddingMin.x = direction == Flow::Grid ? 20 : 0;
    Engine::Tick(0.1);
    EXPECT_EQ(Vector2(list.Child(0).LocalPosition()), first) << int(direction) << int(alignment);
    EXPECT_EQ(Vector2(list.Child(2).LocalPosition()), third) << int(direction) << int(alignment);
  }
}

TEST_F(UiTest, WhatAGroupHasPlacedCanMove) {
  Node& list = Box("list", Canvas, {0, 0}, {100, 100});
  list.Add<LayoutGroup>();
  for (int i = 0; i < 2; ++i) Box("cell", list, {0, 0}, {30, 10});
  Node& second = list.Child(1);
  Engine::Tick(0.1);
  const Vector3 place = second.AnchoredPosition();
  // Moves a child that the group has placed. The group must not put it back in each frame as long
  // as the place it works out stays the same.
  Tween::To(second, &Node::AnchoredPosition, &Node::SetAnchoredPosition, place + Vector3(60, 0, 0), 1)
      .SetEase(Ease::Linear);
  Engine::Tick(0.5);
  EXPECT_EQ(second.AnchoredPosition(), place + Vector3(30, 0, 0));
  // When it has to go elsewhere, it goes.
  list.Child(0).SetSize({30, 20});
  Engine::Tick(0.6);
  // The first cell is 10 higher now, so the second has a new place. That ends up counting more
  // than the tween, and nothing of the 60 across remains.
  EXPECT_EQ(second.AnchoredPosition(), place - Vector3(0, 10, 0));
  // What an element no longer asks for is given back.
  auto& element = second.Add<LayoutElement>();
  element.MinHeight = 50;
  Engine::Tick(0.1);
  EXPECT_EQ(second.Size().y, 50);
  element.MinHeight = 5;
  Engine::Tick(0.1);
  // A minimum below the box's own height of 10 has no effect, so the original height returns.
  EXPECT_EQ(second.Size().y, 10);
}

// Rows that are as wide as their list, and as high as their texts, at the moment when they start.
TEST_F(UiTest, TextsKnowTheirWidthInTheFirstFrame) {
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  struct Curious : Component {
    // Noted at the start of the component, so the layout must be complete by then and not one
    // frame later.
    void OnStart() override { Height = Owner().Size().y; }
    float Height = 0;
  };
  Node& view = Box("view", Canvas, {0, 0}, {600, 400});
  auto& scroll = view.Add<ScrollView>();
  Node& list = Box("list", view, {0, 0}, {600, 100});
  scroll.Content = &list;
  scroll.SetEnabled(false);  // it lays out all the same
  auto& group = list.Add<LayoutGroup>();
  group.Stretch = group.FitHeight = true;
  Node& row = Box("row", list, {0, 0}, {20, 20});
  auto& start = row.Add<Curious>();
  auto& frame = row.Add<LayoutGroup>();
  frame.Stretch = frame.FitHeight = true;
  Node& text = Box("text", row, {0, 0}, {20, 20});
  text.Add<RichLabel>().Text = "a text that needs two lines of this list, and not one for each word";
  text.Add<TextFitter>();
  Engine::Tick(0.1);
  // The width comes down from the list through the row to the text, and the heights go back up
  // from there. Made at 20 wide, the text would break after nearly every word if it were measured
  // too early.
  EXPECT_EQ(text.Size().x, 600);
  EXPECT_GT(start.Height, 60);
  EXPECT_LT(start.Height, 100);
  EXPECT_EQ(list.Size().y, start.Height);
  // The lower edge lies as far below 400 as the list is high, so its top meets the top of the
  // view.
  EXPECT_EQ(list.LocalPosition().y + list.RectMin().y, 400 - list.Size().y);
}

// As in a chat: a bubble as wide as its text up to a limit, in a list that follows.
TEST_F(UiTest, BubblesFollowTheirTexts) {
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  Node& list = Box("list", Canvas, {0, 0}, {600, 0});
  list.Add<LayoutGroup>().FitHeight = true;
  Node& bubble = Box("bubble", list, {0, 0}, {1, 1});
  auto& frame = bubble.Add<LayoutGroup>();
  frame.PaddingMin = frame.PaddingMax = Vector2(10);
  frame.FitWidth = frame.FitHeight = true;
  Node& text = Node::Make("text", &bubble);
  text.Rect = RectLayout();
  auto& label = text.Add<RichLabel>();
  text.Add<TextFitter>().MaxWidth = 300;
  // Sets the words, lays out from the outermost list inwards and checks the frames around the text
  // before giving back its size.
  const auto after = [&](const char* words) {
    label.Text = words;
    LayoutRule::Rebuild(list);
    // 10 of padding on each side makes the bubble 20 larger than its text both ways.
    EXPECT_EQ(bubble.Size(), text.Size() + Vector2(20));
    EXPECT_EQ(list.Size(), Vector2(600, bubble.Size().y));
    return text.Size();
  };
  const Vector2 word = after("hello"), more = after("hello hello"),
                many = after("hello hello hello hello hello");
  // More than twice as wide, because of the space between the words.
  EXPECT_GT(more.x, 2 * word.x);
  EXPECT_EQ(more.y, word.y);
  // At the limit the text stops growing in width and goes on in a second line.
  EXPECT_EQ(many.x, 300);
  EXPECT_GT(many.y, 1.8f * word.y);
  // After a long text the bubble has to shrink back to exactly the size it had before.
  EXPECT_EQ(after("hello"), word);
}

TEST_F(UiTest, FieldsTakeWhatIsTyped) {
  auto& field = Box("field", Canvas, {0, 0}, {100, 100}).Add<InputField>();
  field.TextLabel = &Node::Make("label", &field.Owner()).Add<PlainLabel>();
  field.CharacterLimit = 3;
  field.OnValueChanged.Add([&](const std::string& text) {
    Said.push_back(text);
    // Setting the text from inside the listener must not call the listener again; the list below
    // has one entry for each change.
    field.SetText(text);
  });
  field.OnEndEdit.Add([&](const std::string& text) { Said.push_back("end " + text); });
  // Typed before the field was tapped, so it goes nowhere.
  Input::Type("x");
  Input::Tap({50, 50});
  // Two characters in three bytes: the limit of 3 counts characters, which leaves room for the b
  // that follows and not for the c.
  Input::Type("a\u00E9");
  Input::Type("bc");
  Input::Press(Key::Backspace);
  // Backspace takes whole characters, first the b and then both bytes of the accented letter.
  Input::Press(Key::Backspace);
  // A tap elsewhere ends the editing, so the x after it is lost.
  Input::Tap({500, 50});
  Input::Type("x");
  Engine::Tick(0.1);
  EXPECT_THAT(Said, ElementsAre("a\u00E9", "a\u00E9b", "a\u00E9", "a", "end a"));
  EXPECT_EQ(field.TextLabel->Text, "a");
  // The key counts as pressed for the one frame in which it came, and no longer in the next.
  EXPECT_TRUE(Input::WentDown(Key::Backspace));
  Engine::Tick(0.1);
  EXPECT_FALSE(Input::WentDown(Key::Backspace));
}

TEST_F(UiTest, LabelsFollowTermsParametersAndLanguage) {
  Provide("texts/languages.json", R"([{"Name": "English"}, {"Name": "German"}])");
  Provide("texts/English.json",
          R"({"G": {"HELLO": "Hello {[NAME]}, {[WHAT]}", "YOU": "you"}, "H": {"ONLY": "only"}})");
  Provide("texts/German.json", R"({"G": {"HELLO": "Hallo {[NAME]}", "YOU": "du"}})");
  Node& node = Node::Make("label", &Canvas);
  auto& label = node.Add<RichLabel>();
  auto& params = node.Add<LocalizationParams>();
  auto& term = node.Add<Localize>();
  term.SetTerm("G/HELLO");
  // Parameters without a value stay in the text as they are written.
  EXPECT_EQ(label.Text, "Hello {[NAME]}, {[WHAT]}");
  params.SetParameterValue("NAME", "G/YOU");
  // A value that is a term itself is translated as well, and follows the language in the check
  // below.
  EXPECT_EQ(label.Text, "Hello you, {[WHAT]}");
  EXPECT_TRUE(Localisation::SetLanguage("German"));
  EXPECT_EQ(label.Text, "Hallo du");
  // A term that German lacks comes from English, and one that exists nowhere is shown as its own
  // name.
  EXPECT_EQ(Localisation::Translate("H/ONLY"), "only");
  EXPECT_EQ(Localisation::Translate("H/NONE"), "H/NONE");
  EXPECT_FALSE(Localisation::HasTerm("NONE"));
  term.SetEnabled(false);
  label.Text = "own";
  term.SetTerm("G/YOU");
  // While disabled, the component remembers its term but leaves the label alone; enabling it
  // writes the text.
  EXPECT_EQ(label.Text, "own");
  term.SetEnabled(true);
  EXPECT_EQ(label.Text, "du");
  EXPECT_FALSE(Localisation::SetLanguage("Klingon"));
  term.SetTerm("");
  EXPECT_EQ(label.Text, "");
  term.SetTerm("G/YOU");

  // Hidden labels wait until they are seen again, and those that are gone hear of nothing.
  Node::Make("gone", &Canvas).Add<RichLabel>().Owner().Add<Localize>().Owner().Destroy();
  node.SetActive(false);
  Engine::Tick(0.1);
  EXPECT_TRUE(Localisation::SetLanguage("English"));
  // The language has changed, but the hidden label keeps its old text until it is activated.
  EXPECT_EQ(label.Text, "du");
  node.SetActive(true);
  EXPECT_EQ(label.Text, "you");
}

TEST_F(UiTest, TapsReachOnlyWhatIsShown) {
  Node& view = Box("view", Canvas, {0, 0}, {100, 100});
  view.Add<ScrollView>();
  // Reaches from 50 to 150 and so sticks out of its view by half. The view cuts it off at 100, for
  // touches as well.
  Box("row", view, {0, 50}, {100, 100});
  // Scaled to nothing, it has no area left to hit.
  Box("gone", Canvas, {500, 0}, {100, 100}).Scale = Vector3(0);
  const auto hit = [](Vector2 at) {
    const Node* node = Input::HitAt(at);
    return node ? node->Name : "";
  };
  EXPECT_EQ(hit({50, 20}), "view");
  EXPECT_EQ(hit({50, 80}), "row");
  EXPECT_EQ(hit({50, 120}), "");
  EXPECT_EQ(hit({550, 50}), "");
}

TEST(Utf8, BrokenBytesAreLeftOut) {
  const std::string text = "a\u00E9\u20AC\U0001F600";
  // Characters of one, two, three and four bytes, which have to survive the way there and back.
  EXPECT_EQ(ToCharacters(text), U"a\u00E9\u20AC\U0001F600");
  EXPECT_EQ(ToUtf8(ToCharacters(text)), text);
  // Sequences that are cut short or that UTF-8 doesn't allow. They have to vanish whole without
  // taking the b after them along.
  for (const char* broken :
       {"\xC3", "\x80", "\xE2\x82", "\xC0\x80", "\xED\xA0\x80", "\xF8", "\xF4\x90\x80\x80"}) {
    EXPECT_EQ(ToUtf8(ToCharacters(std::string("a") + broken + "b")), "ab") << broken;
  }
}

TEST_F(UiTest, IdleScreensDontAllocate) {
  // Pads that could be dragged and a layout group give every frame something to look through,
  // though nothing changes.
  for (int i = 0; i < 20; ++i) PadAt<DragPad>("pad", Canvas, {i * 50, 0}, {40, 40}).Said = &Said;
  Canvas.Add<LayoutGroup>();
  // The first frame lays everything out and may allocate; counting begins after it.
  Engine::Tick(0.1);
  const std::size_t before = nimbrel::tests::Allocations();
  for (int i = 0; i < 100; ++i) Engine::Tick(0.1);
  EXPECT_EQ(nimbrel::tests::Allocations(), before);
}

}  // namespace
