#include <gmock/gmock.h>

#include <cstdlib>
#include <random>

#include "platform/input/Input.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/loading/SceneFiles.h"
#include "platform/motion/Tween.h"
#include "platform/objects/PolygonArea.h"
#include "platform/picture/Sprite.h"
#include "platform/ui/Graphics.h"
#include "support/Allocations.h"
#include "support/EngineTest.h"

namespace {
using namespace nimbrel::platform;
using nimbrel::describe::Field;
using nimbrel::describe::List;
using testing::ElementsAre;
using testing::HasSubstr;

// Writes down its hooks as "name.hook".
std::vector<std::string>& lines = *new std::vector<std::string>;
std::vector<std::string> TakeLines() {
  return std::exchange(lines, {});
}

class Recorder : public Component {
 public:
  void OnWake() override { Say("wake"); }
  void OnEnable() override { Say("enable"); }
  void OnStart() override { Say("start"); }
  void OnFixedStep() override { Say("fixed"); }
  void OnFrame() override { Say("frame"); }
  void OnAnimate() override { Say("animate"); }
  void OnLateFrame() override { Say("late"); }
  void OnDisable() override { Say("disable"); }
  void OnDestroy() override { Say("destroy"); }

  void Say(const std::string& what) {
    lines.push_back(Owner().Name + "." + what);
    if (Then) Then(what);
  }
  std::function<void(const std::string&)> Then;
};

// Only the hooks of a life, without the frames.
class Quiet : public Component {
 public:
  void OnWake() override { Say("wake"); }
  void OnStart() override { Say("start"); }
  void OnDestroy() override { Say("destroy"); }
  void Say(const std::string& what) {
    lines.push_back(Owner().Name + "." + what);
    if (what == "wake" && !LoadOnWake.empty()) Scenes::Load(LoadOnWake, LoadMode::Additive);
  }
  void Greet(const std::string& whom) { lines.push_back(Owner().Name + " greets " + whom); }
  void Bow() { lines.push_back(Owner().Name + " bows"); }

  std::string LoadOnWake;
  Handle<Quiet> Friend;
  Handle<Node> Cell;
  std::vector<Handle<Node>> Others;
  Event<> Pressed;
  Event<std::string> Typed;
  Vector3 Offset{0};
  Color Tint{1};

  static constexpr auto Fields() {
    return List(Field("LoadOnWake", &Quiet::LoadOnWake), Field("Friend", &Quiet::Friend),
                Field("Cell", &Quiet::Cell), Field("Others", &Quiet::Others),
                Field("Pressed", &Quiet::Pressed), Field("Typed", &Quiet::Typed),
                Field("Offset", &Quiet::Offset), Field("Tint", &Quiet::Tint));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Greet", &Quiet::Greet), Operation("Bow", &Quiet::Bow));
  }
};

struct Part {
  std::vector<Handle<Node>> Pieces;
  static constexpr auto Fields() { return List(Field("Pieces", &Part::Pieces)); }
};

// Follows references that may be missing.
class Careless : public Component {
 public:
  Handle<Node> Title;
  std::vector<Part> Parts;
  void OnStart() override { Title->SetActive(true); }
  void OnFrame() override { lines.push_back(Parts[0].Pieces[1]->Name); }
  static constexpr auto Fields() {
    return List(Field("Title", &Careless::Title), Field("Parts", &Careless::Parts));
  }
};

struct Mapper {
  std::vector<Color> Colors;
  Handle<Node> Badge;
  std::shared_ptr<const Mapper> Next;
  static constexpr auto Fields() {
    return List(Field("Colors", &Mapper::Colors), Field("Badge", &Mapper::Badge),
                Field("Next", &Mapper::Next));
  }
};

class Mapped : public Component {
 public:
  std::shared_ptr<const ::Mapper> Mapper;
  static constexpr auto Fields() { return List(Field("Mapper", &Mapped::Mapper)); }
};

class First : public Quiet {
 public:
  static constexpr bool StartsFirst = true;
};

class SceneTest : public nimbrel::tests::EngineTest {
 protected:
  SceneTest() {
    RegisterComponent<Quiet>("Quiet");
    RegisterComponent<First>("First");
    RegisterComponent<Recorder>("Recorder");
    TakeLines();
  }
  // A scene of one object with a component that tells of its life.
  static void ProvideScene(const std::string& name, const std::string& fields = "") {
    Provide("scenes/" + name + ".json",
            R"json({"Objects": [{"Name": ")json" + name + R"json(", "Quiet": {)json" + fields + "}}]}");
  }
};

TEST_F(SceneTest, FrameRunsInOrder) {
  Time::SetFixedStep(0.25f);
  auto& recorder = Node::Make("a").Add<Recorder>();
  const auto routine = [](Component&) -> Routine {
    co_await NextFixedStep();
    lines.push_back("after fixed");
    co_await NextFrame();
    lines.push_back("routine");
    co_await EndOfFrame();
    lines.push_back("end");
  };
  Engine::Draw = [] { lines.push_back("draw"); };
  recorder.Run(routine(recorder));
  EXPECT_THAT(TakeLines(), ElementsAre("a.wake", "a.enable"));
  Engine::Tick(0.5);
  EXPECT_THAT(TakeLines(), ElementsAre("a.start", "a.fixed", "after fixed", "a.fixed", "a.frame", "a.animate",
                                       "a.late", "draw"));
  recorder.Owner().Destroy();
  EXPECT_TRUE(Node::FindByName("a") == nullptr);
  Engine::Tick(0.125);
  EXPECT_THAT(TakeLines(), ElementsAre("a.frame", "routine", "a.animate", "a.late", "draw", "end",
                                       "a.disable", "a.destroy"));
}

// What appears during a frame is ready before it is drawn, and has its own frames from the next one on.
TEST_F(SceneTest, StartsBeforeItIsSeen) {
  auto& maker = Node::Make("maker").Add<Recorder>();
  maker.Then = [&](const std::string& what) {
    if (what == "frame") Node::Make("made").Add<Recorder>();
  };
  Engine::Draw = [] { lines.push_back("draw"); };
  Engine::Tick(0.001);
  maker.Then = nullptr;
  EXPECT_THAT(TakeLines(), ElementsAre("maker.wake", "maker.enable", "maker.start", "maker.frame",
                                       "made.wake", "made.enable", "made.start", "maker.animate",
                                       "made.animate", "maker.late", "made.late", "draw"));
}

TEST_F(SceneTest, SleepingObjectsWakeOnceWhenActive) {
  Node& parent = Node::Make("parent");
  parent.SetActive(false);
  Node& child = Node::Make("child", &parent);
  auto& quiet = child.Add<Quiet>();
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre());
  EXPECT_EQ(parent.GetBelow<Quiet>(), nullptr);
  EXPECT_EQ(parent.GetBelow<Quiet>(true), &quiet);
  parent.SetActive(true);
  EXPECT_THAT(TakeLines(), ElementsAre("child.wake"));
  parent.SetActive(false);
  parent.SetActive(true);
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre("child.start"));
}

// Every hook may turn, destroy and create objects, its own among them.
TEST_F(SceneTest, HooksMayChangeWhatIsWalked) {
  Node& root = Node::Make("root");
  root.SetActive(false);
  auto& one = Node::Make("one", &root).Add<Recorder>();
  auto& two = Node::Make("two", &root).Add<Recorder>();
  one.Then = [&](const std::string& what) {
    if (what == "wake") one.Owner().Destroy();
    if (what == "destroy") Node::Make("late", &root).Add<Quiet>();
  };
  two.Then = [&](const std::string& what) {
    if (what == "enable") root.SetActive(false);
    if (what == "start") throw std::runtime_error("lost");
  };
  root.SetActive(true);
  EXPECT_THAT(TakeLines(), ElementsAre("one.wake", "one.enable", "two.wake", "two.enable", "two.disable"));
  two.Then = [](const std::string&) { throw std::runtime_error("lost"); };
  Engine::Tick(0.001);
  EXPECT_THAT(TakeErrors(), ElementsAre());
  TakeLines();
  root.SetActive(true);
  EXPECT_THAT(TakeErrors(), ElementsAre("root/two: OnEnable: lost"));
  root.Destroy();
  Engine::Tick(0.001);
  EXPECT_EQ(TakeErrors().size(), 6u);  // start, frame, animate, late frame, disable, destroy
}

// Somebody who is on the way out can't be brought back.
TEST_F(SceneTest, EndedComponentsStayEnded) {
  Node& node = Node::Make("a");
  for (const char* when : {"disable", "destroy"}) {
    auto& ended = node.Add<Recorder>();
    ended.Then = [&ended, when](const std::string& what) {
      if (what != when) return;
      ended.SetEnabled(false);
      ended.SetEnabled(true);
    };
    Engine::Tick(0.001);
    ended.Destroy();
    EXPECT_EQ(node.Get<Recorder>(), nullptr);
    Engine::Tick(0.001);
    TakeLines();
    Engine::Tick(0.001);
    EXPECT_THAT(TakeLines(), ElementsAre());
  }
}

TEST_F(SceneTest, RoutinesWaitStopAndNest) {
  auto& quiet = Node::Make("a").Add<Quiet>();
  std::vector<std::string> seen;
  struct Do {
    static Routine Inner(std::vector<std::string>* seen) {
      co_await Seconds(0.25f);
      seen->push_back("inner");
    }
    static Routine Outer(std::vector<std::string>* seen) {
      seen->push_back("at once");
      co_await Inner(seen);
      seen->push_back("outer");
      co_await Until([seen] { return seen->size() == 5; });
      seen->push_back("until");
      throw std::runtime_error("broken");
    }
    static Routine Follow(std::vector<std::string>* seen, RoutineHandle other) {
      co_await other;
      seen->push_back("followed");
    }
    static Routine StopSelf(std::vector<std::string>* seen, RoutineHandle* self) {
      co_await NextFrame();
      self->Stop();
      seen->push_back("stopping");
      co_await NextFrame();
      seen->push_back("never");
    }
  };
  RoutineHandle outer = quiet.Run(Do::Outer(&seen));
  quiet.Run(Do::Follow(&seen, outer));
  RoutineHandle self;
  self = quiet.Run(Do::StopSelf(&seen, &self));
  EXPECT_THAT(seen, ElementsAre("at once"));
  TickFor(0.25, 0.0625);
  EXPECT_THAT(seen, ElementsAre("at once", "stopping", "inner", "outer"));
  EXPECT_FALSE(self.IsRunning());
  seen.push_back("fifth");
  Engine::Tick(0.1);
  EXPECT_THAT(seen, ElementsAre("at once", "stopping", "inner", "outer", "fifth", "until", "followed"));
  EXPECT_THAT(TakeErrors(), ElementsAre("a: a routine: broken"));

  // Turning the object off and on within a frame ends its routines, the nested one too.
  seen.clear();
  quiet.Run(Do::Outer(&seen));
  quiet.Owner().SetActive(false);
  quiet.Owner().SetActive(true);
  EXPECT_EQ(Routines::Count(), 0u);
  quiet.Owner().SetActive(false);
  EXPECT_FALSE(quiet.Run(Do::Outer(&seen)).IsRunning());
  EXPECT_THAT(seen, ElementsAre("at once"));
}

TEST_F(SceneTest, ReplacingLoadEndsTheOldBeforeTheNewWakes) {
  for (const char* name : {"a", "b", "c"}) ProvideScene(name);
  Provide("scenes/order.json", R"json(["a", "b"])json");
  std::vector<std::string> notices;
  Scenes::OnLoaded().Add([](const Scene& scene) { lines.push_back("loaded " + scene.Name); });
  Scenes::OnUnloaded().Add([](const Scene& scene) { lines.push_back("unloaded " + scene.Name); });
  Scenes::Load("a", LoadMode::Single);
  EXPECT_FALSE(Scenes::IsLoaded("a"));
  EXPECT_TRUE(Scenes::WillBeLoaded("a"));
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre("a.wake", "loaded a", "a.start"));
  Node::FindByName("a")->Copy().KeepAlive();
  TakeLines();

  // The second replacing load drops everything asked for before it; what is asked after it counts.
  Scenes::Load("a", LoadMode::Single);
  Scenes::Load("c", LoadMode::Additive);
  Scenes::Load(1, LoadMode::Single);
  Scenes::Load("c", LoadMode::Additive);
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre("a.destroy", "unloaded a", "b.wake", "loaded b", "c.wake", "loaded c",
                                       "a(Clone).start", "b.start", "c.start"));
  EXPECT_EQ(Scene::Active().Name, "b");
  EXPECT_EQ(Scene::Active().BuildIndex, 1);
  EXPECT_EQ(Node::FindByName("c")->InScene().BuildIndex, -1);
  EXPECT_TRUE(Node::FindByName("a(Clone)"));

  Scenes::Unload("b");
  Scenes::Unload("c");
  Scenes::Load("nowhere", LoadMode::Single);
  Scenes::Unload("b");
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre("b.destroy", "unloaded b"));
  EXPECT_EQ(Scene::Active().Name, "c");
  EXPECT_THAT(TakeErrors(), ElementsAre("scenes/nowhere.json: no such file"));
}

TEST_F(SceneTest, SceneAddedWhileWakingIsThereBeforeAnythingStarts) {
  ProvideScene("alone", R"json("LoadOnWake": "main")json");
  ProvideScene("main");
  Scenes::Load("alone", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre("alone.wake", "main.wake", "alone.start", "main.start"));
}

TEST_F(SceneTest, HeldSceneWaitsUntilItIsAllowed) {
  for (const char* name : {"menu", "game", "level"}) ProvideScene(name);
  Scenes::Load("menu", LoadMode::Single);
  const auto held = Scenes::LoadHeld("game", LoadMode::Single);
  Engine::Tick(0.1);
  Engine::Tick(0.1);
  EXPECT_EQ(held->Progress, 0.9f);
  EXPECT_TRUE(Scenes::IsLoaded("menu"));
  // Counts from here on: what is asked for next lies beside it.
  Scenes::Load("menu", LoadMode::Additive);
  held->Allow();
  Scenes::Load("level", LoadMode::Additive);
  Engine::Tick(0.1);
  EXPECT_TRUE(held->IsDone());
  EXPECT_FALSE(Scenes::IsLoaded("menu"));
  EXPECT_TRUE(Scenes::IsLoaded("level"));
}

TEST_F(SceneTest, StartsTheOneThatMustBeFirst) {
  Provide("scenes/a.json",
          R"json({"Objects": [{"Name": "pool", "Quiet": {}}, {"Name": "controller", "First": {}}]})json");
  Scenes::Load("a", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre("pool.wake", "controller.wake", "controller.start", "pool.start"));
}

TEST_F(SceneTest, TemplatesAreCopiedWithTheirReferences) {
  Provide("templates/UI/Cell.json", R"json({
    "Name": "Cell", "Layer": "UI", "Rect": {"Size": [40, 20]},
    "Quiet": {"Friend": "./Icon", "Others": ["Icon", "Cell"], "Pressed": ["./Icon/Quiet.Greet(me)"]},
    "Children": [{"Name": "Icon", "Quiet": {"Tint": "#FF000080"}}]})json");
  Provide("scenes/list.json", R"json({"Objects": [  // a list and its first cell
    {"Name": "List", "Quiet": {"Cell": "template:UI/Cell", "Friend": "First"}, "Children": [
      {"Name": "First", "Template": "UI/Cell", "Position": [1, 2, 3],
       "Quiet": {"Offset": [1, 2, 3], "Typed": ["Quiet.Greet", "Globals/Quiet.Greet(you)", "Quiet.Bow"]},
       "Children": [{"Name": "Icon", "Active": false}, {"Name": "New", "Rect": {}}]}]}]})json");
  Scenes::Load("list", LoadMode::Single);
  Engine::Tick(0.1);
  TakeLines();

  Node& list = *Node::FindByName("List");
  Node& first = *list.Find("First");
  Quiet& cell = *first.Get<Quiet>();
  EXPECT_EQ(list.Get<Quiet>()->Friend, &cell);
  EXPECT_EQ(cell.Friend, first.Find("Icon")->Get<Quiet>());
  EXPECT_EQ(cell.Offset, Vector3(1, 2, 3));
  EXPECT_EQ(first.Size(), Vector2(40, 20));
  EXPECT_EQ(LayerName(first.Layer), "UI");
  EXPECT_FALSE(first.Find("Icon")->IsActiveSelf());
  EXPECT_NEAR(cell.Friend->Tint.a, 0.5f, 0.01f);
  EXPECT_EQ(first.ChildCount(), 2u);

  // Copies of a template and of a live object alike point into themselves, and outside stays outside.
  for (const Node* original : {&*list.Get<Quiet>()->Cell, &first}) {
    Node& copy = original->Copy(&list);
    EXPECT_EQ(copy.Name, original->Name + "(Clone)");
    EXPECT_EQ(copy.Get<Quiet>()->Friend, copy.Find("Icon")->Get<Quiet>());
    EXPECT_EQ(copy.Get<Quiet>()->Others[1], &copy);
    copy.Find("Icon")->Name = "Copied";
    copy.Get<Quiet>()->Pressed();
  }
  Node& copyOfList = list.Copy();
  EXPECT_EQ(copyOfList.Get<Quiet>()->Cell, list.Get<Quiet>()->Cell);
  cell.Typed("them");
  Node::Make("Globals").Add<Quiet>();
  cell.Typed("them");
  const auto all = TakeLines();
  EXPECT_THAT(std::vector(all.end() - 6, all.end()),
              ElementsAre("First greets them", "First bows", "Globals.wake", "First greets them",
                          "Globals greets you", "First bows"));
  EXPECT_THAT(all, testing::Contains("Copied greets me").Times(2));
}

TEST_F(SceneTest, AMissingReferenceEndsTheHookAndIsNamed) {
  RegisterComponent<Careless>("Careless");
  Provide("scenes/a.json", R"json({"Objects": [{"Name": "A", "Children": [
    {"Name": "B", "Careless": {"Parts": [{"Pieces": ["A", "A"]}]}, "Quiet": {}}]}]})json");
  Scenes::Load("a", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_THAT(TakeErrors(), ElementsAre("A/B: OnStart: A/B/Careless.Title refers to nothing"));
  EXPECT_THAT(TakeLines(), ElementsAre("B.wake", "B.start", "A"));
  // References inside lists of records point into a copy too, and a listener fails alone as well.
  Node& copy = Node::FindByName("A")->Copy();
  copy.Name = "C";
  Event<> event;
  event.Add([&] { copy.Find("B")->Get<Careless>()->Title->Destroy(); });
  event.Add([] { lines.emplace_back("next"); });
  event();
  EXPECT_THAT(TakeErrors(), ElementsAre("a listener: C/B/Careless.Title refers to nothing"));
  TakeLines();
  copy.Find("B")->Get<Careless>()->Title = &copy;
  Engine::Tick(0.1);
  EXPECT_THAT(TakeLines(), ElementsAre("B.start", "A", "C"));
}

TEST_F(SceneTest, WordsPlaceRectangles) {
  const struct {
    const char* Rect;
    Vector2 Min, Max;  // in a parent of 100 x 60
  } cases[] = {
      {R"("Fill")", {0, 0}, {100, 60}},
      {R"({"Anchor": "Fill", "Margin": [10, 5]})", {10, 5}, {90, 55}},
      {R"({"Anchor": "Fill", "Margin": [1, 2, 3, 4]})", {1, 2}, {97, 56}},
      {R"({"Anchor": "TopLeft", "Size": [20, 10], "Margin": [4, 6]})", {4, 44}, {24, 54}},
      {R"({"Anchor": "BottomRight", "Size": [20, 10], "Margin": [4, 6]})", {76, 6}, {96, 16}},
      {R"({"Anchor": "Top", "Size": [20, 10], "Margin": [4, 6]})", {44, 44}, {64, 54}},
      {R"({"Anchor": "Center", "Size": [20, 10]})", {40, 25}, {60, 35}},
      {R"({"Anchor": "FillTop", "Size": [0, 10], "Margin": [4, 6]})", {4, 44}, {96, 54}},
      {R"({"Anchor": "FillLeft", "Size": [20, 0]})", {0, 0}, {20, 60}},
      {R"({"Anchor": "BottomLeft", "Size": [20, 10], "Pivot": "BottomLeft"})", {0, 0}, {20, 10}},
  };
  for (const auto& [rect, min, max] : cases) {
    Provide("scenes/a.json",
            std::string(R"({"Objects": [{"Name": "P", "Rect": {"Size": [100, 60]}, "Children": [
      {"Name": "C", "Rect": )") +
                rect + "}]}]}");
    Scenes::Load("a", LoadMode::Single);
    Engine::Tick(0.1);
    const Node& child = Node::FindByName("P")->Child(0);
    const Vector2 corner = Vector2(child.LocalPosition()) + child.RectMin() + Vector2(50, 30);
    EXPECT_EQ(corner, min) << rect;
    EXPECT_EQ(corner + child.Size(), max) << rect;
  }
  Provide("scenes/b.json", R"({"Objects": [
    {"Name": "A", "Rect": "FillTopLeft", "RichLabel": {"Alignment": "Right"}, "PlainLabel": {"Alignment": "Right"}},
    {"Name": "B", "Rect": {"Anchor": "Fill", "Margin": [5, 5]}, "Position": [1, 2],
     "PlainLabel": {"Alignment": "Middle"}}]})");
  Scenes::Load("b", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_EQ(Node::FindByName("A")->Get<RichLabel>()->Alignment, 4100);
  EXPECT_EQ(Node::FindByName("A")->Get<PlainLabel>()->Alignment, 5);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("A.Rect: unknown anchor \"FillTopLeft\""),
                                        HasSubstr("B: Margin and Position both say where it is"),
                                        HasSubstr("Alignment: unknown name \"Middle\"")));
}

// A template that the next scene doesn't name gives its pictures back, and has them again when it is copied.
TEST_F(SceneTest, TemplatesKeepNothingThatNobodyUses) {
  const std::string png = Picture(2, 2).ToPng();
  for (const char* name : {"cell", "badge", "other"}) Provide(std::string("Images/") + name + ".png", png);
  Provide("templates/Cell.json",
          R"({"Image": {"Sprite": "Images/cell"}, "Quiet": {"Cell": "template:Badge"}})");
  Provide("templates/Badge.json", R"({"Image": {"Sprite": "Images/badge"}})");
  Provide("scenes/list.json", R"({"Objects": [{"Name": "List", "Quiet": {"Cell": "template:Cell"}}]})");
  ProvideScene("match");
  const auto isThere = [](const char* name) {
    return Resources::IsLoaded<Sprite>(std::string("Images/") + name);
  };
  for (const char* scene : {"list", "list"}) {
    Scenes::Load(scene, LoadMode::Single);
    Engine::Tick(0.1);
    EXPECT_TRUE(isThere("cell") && isThere("badge"));
  }
  const Handle<Node> cell = Node::FindByName("List")->Get<Quiet>()->Cell;
  Scenes::Load("match", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_FALSE(isThere("cell") || isThere("badge"));
  EXPECT_TRUE(cell->Copy().Get<Image>()->Sprite);
  EXPECT_TRUE(isThere("cell"));
  EXPECT_FALSE(isThere("badge"));
}

// What an asset refers to may refer to it.
TEST_F(SceneTest, RecordsAreAssets) {
  RegisterComponent<Mapped>("Mapped");
  RegisterAsset<Mapper>();
  Provide("Config/Map.json",
          R"json({"Colors": ["#FF0000", "red"], "Badge": "template:UI/Cell#Icon", "Size": 3,
                                     "Next": "Config/None"})json");
  Provide("templates/UI/Cell.json",
          R"json({"Mapped": {"Mapper": "Config/Map"}, "Quiet": {"Cell": "template:UI/Cell"},
                                            "Children": [{"Name": "Icon"}]})json");
  const auto map = Resources::Load<Mapper>("Config/Map");
  ASSERT_TRUE(map);
  Node* cell = SceneFiles::Template("UI/Cell");
  EXPECT_EQ(map->Badge, cell->Find("Icon"));
  EXPECT_EQ(cell->Get<Mapped>()->Mapper, map);
  EXPECT_EQ(cell->Get<Quiet>()->Cell, cell);
  EXPECT_EQ(Resources::Load<Mapper>("Config/None"), nullptr);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Config/Map.json: Colors[1]: expected a colour"),
                                        HasSubstr("Config/Map.json: Next: missing asset \"Config/None\""),
                                        HasSubstr("Config/Map.json: Size: unknown field")));
}

TEST_F(SceneTest, BrokenFilesAreNamedAndTheRestLoads) {
  Provide("templates/Loop.json", R"json({"Name": "Loop", "Children": [{"Template": "Loop2"}]})json");
  Provide("templates/Loop2.json", R"json({"Children": [{"Template": "Loop"}]})json");
  Provide("scenes/bad.json", R"json({"Objects": [
    {"Name": "A", "Colour": {}, "Rect": {"Side": 1}, "Quiet": {
      "Friend": "B", "Cell": "C", "Others": ["template:None", "D"], "Offset": [1], "Unknown": 1,
      "Pressed": ["Quiet.Greet()", "Quiet.Jump()", "A.B", "D/Quiet.Greet(x)", "Quiet.Greet"]}},
    {"Name": "D", "Image": [1, {}]}, {"Template": "Loop", "Name": "D"}, 5]})json");
  Scenes::Load("bad", LoadMode::Single);
  Provide("scenes/worse.json", R"json({"Objects": [)json");
  Scenes::Load("worse", LoadMode::Additive);
  Engine::Tick(0.1);
  EXPECT_THAT(
      TakeErrors(),
      ElementsAre(HasSubstr("bad.json: A.Rect.Side: unknown field"),
                  HasSubstr("bad.json: A.Colour: neither a field nor a registered component"),
                  HasSubstr("bad.json: D.Image: expected an object"),
                  HasSubstr("Loop2.json: a template that contains itself: Loop > Loop2 > Loop"),
                  HasSubstr("bad.json: expected an object"),
                  HasSubstr("A/Quiet.Friend: no object called \"B\""),
                  HasSubstr("A/Quiet.Cell: no object called \"C\""), HasSubstr("None.json: no such file"),
                  HasSubstr("A/Quiet.Others[0]: missing template \"None\""),
                  HasSubstr("A/Quiet.Others[1]: several objects are called \"D\""),
                  HasSubstr("Pressed[0]: \"Quiet.Greet()\": the argument doesn't fit"),
                  HasSubstr("\"Quiet.Jump()\": unknown operation"), HasSubstr("\"A.B\": unknown component"),
                  HasSubstr("several objects are called so"),
                  HasSubstr("\"Quiet.Greet\": the operation needs an argument"),
                  HasSubstr("A/Quiet: Offset: expected 3 numbers"),
                  HasSubstr("A/Quiet.Unknown: unknown field"), HasSubstr("worse.json: parse error")));
  EXPECT_TRUE(Scenes::IsLoaded("bad"));
  EXPECT_FALSE(Scenes::IsLoaded("worse"));
}

TEST_F(SceneTest, WholeFoldersAreChecked) {
  const auto write = [](const std::string& path, const char* text) {
    ASSERT_TRUE(nimbrel::platform::Files::Write(path, text));
  };
  write("templates/UI/Door.json",
        R"({"Image": {"Sprite": "Images/none"}, "Animator": {"Controller": "Door"}})");
  write("Door.json", R"({"Layers": [{"States": [{"Name": "Open", "Clip": "Opens"}]}]})");
  write("Opens.json", R"({"Events": [{"Time": 1, "Operation": "HideSelf"}]})");
  write("scenes/main.json", R"({"Objects": [{"Name": "Globals"}]})");
  write("templates/UI/Row.json", R"({"Rect": {}, "Children": [
    {"Name": "Text", "Rect": "Fill", "Localize": {"Term": "SHOP/BUY"}}, {"Name": "Star1", "Rect": "Fill"}]})");
  write("scenes/shop.json", R"({"Objects": [{"Name": "Row", "Template": "UI/Row", "Children": [
    {"Name": "Txet"}, {"Name": "text", "Rect": "Fill"}, {"Name": "Label"}, {"Name": "Star2", "Rect": "Fill"},
    {"Name": "Text", "Localize": {"Term": "SHOP/BYU"}}]}]})");
  write("texts/languages.json", R"([{"Name": "English"}])");
  write("texts/English.json", R"({"SHOP": {"BUY": "Buy"}})");
  write("scenes/menu.json", R"json({"Objects": [{"Name": "A", "Camera": {"CullingMask": ["!Houses"]},
    "SpriteRenderer": {"SortingLayer": "Roof"}, "Button": {"OnClick": ["Globals/ParticleSystem.Play()"]}}]})json");
  Resources::SetFolder(DataFolder);
  EXPECT_THAT(SceneFiles::CheckAll(),
              testing::UnorderedElementsAre(
                  HasSubstr("templates/UI/Door.json: Door/Image.Sprite: missing asset \"Images/none\""),
                  HasSubstr("templates/UI/Door: Door: the clip Opens calls HideSelf"),
                  HasSubstr("scenes/menu.json: A/SpriteRenderer: SortingLayer: unknown name \"Roof\""),
                  HasSubstr("no scene has \"Globals\" with such a component"),
                  HasSubstr("scenes/shop.json: Row: the template has no \"Txet\", and a new child"),
                  HasSubstr("Row: the template has no \"text\", but \"Text\""),
                  HasSubstr("Row: the template has no \"Label\", and a new child needs a Rect"),
                  HasSubstr("scenes/shop: Row/Text: no text for \"SHOP/BYU\"")));
  Resources::SetFolder("data");
}

TEST_F(SceneTest, ListenersMayChangeTheList) {
  Event<int> event;
  std::vector<int> heard;
  Node& owner = Node::Make("owner");
  event.Add(owner.Add<Quiet>(), [&](int value) { heard.push_back(value); });
  event.Add([&](int value) {
    event.Clear();
    event.Add([&](int again) { heard.push_back(again * 100); });
    heard.push_back(value * 10);
    throw std::runtime_error("no");
  });
  event.Add([&](int value) { heard.push_back(value + 1); });
  event(1);
  event(2);
  EXPECT_THAT(heard, ElementsAre(1, 10, 2, 200));
  EXPECT_EQ(TakeErrors().size(), 1u);
  event.Add(*owner.Get<Quiet>(), [&](int) { heard.push_back(-1); });
  owner.Destroy();
  Engine::Tick(0.1);
  event(3);
  EXPECT_EQ(heard.back(), 300);
}

TEST_F(SceneTest, RectanglesFollowTheirParents) {
  Node& parent = Node::Make("parent");
  parent.Rect = RectLayout{Vector2(0.5f), Vector2(0.5f), Vector2(0, 0), Vector2(200, 100)};
  Node& child = Node::Make("child", &parent);
  child.Rect = RectLayout{Vector2(0), Vector2(1, 0), Vector2(0.5f, 0), Vector2(-20, 30)};
  EXPECT_EQ(child.Size(), Vector2(180, 30));
  EXPECT_EQ(child.Position(), Vector3(100, 0, 0));
  parent.SetSize(Vector2(400, 100));
  EXPECT_EQ(child.Size(), Vector2(380, 30));
  EXPECT_EQ(child.Position(), Vector3(200, 0, 0));
  child.SetPosition(Vector3(210, 5, 0));
  EXPECT_EQ(child.AnchoredPosition(), Vector3(10, 5, 0));
  parent.Rotation = FromEuler(Vector3(0, 0, 90));
  parent.Scale = Vector3(2);
  EXPECT_NEAR(child.Position().y, 420, 1e-3);
  EXPECT_NEAR(child.ToLocal(child.ToWorld(Vector3(7, 8, 9))).y, 8, 1e-3);
  child.SetParent(nullptr, true);
  EXPECT_NEAR(child.Position().y, 420, 1e-3);
  EXPECT_EQ(child.Scale, Vector3(2));
  EXPECT_NEAR(ToEuler(child.Rotation).z, 90, 1e-3);
  child.SetParent(&parent);
  EXPECT_EQ(child.Scale, Vector3(2));

  // The whole parent but for its edges.
  child.Rect = RectLayout{Vector2(0), Vector2(1), Vector2(0.25f, 1), Vector2(5)};
  child.SetOffsets({10, 20}, {-30, 0});
  EXPECT_EQ(child.Size(), Vector2(400 - 40, 100 - 20));
  child.Rotation = Rotation(1, 0, 0, 0);
  child.Scale = Vector3(1);
  const Vector3 corner = parent.ToLocal(child.Corners()[2]);
  EXPECT_NEAR(glm::distance(corner, Vector3(370, 100, 0)), 0, 1e-3);
}

TEST_F(SceneTest, AreasKnowWhatLiesInside) {
  auto& area = Node::Make("area").Add<PolygonArea>();
  EXPECT_FALSE(area.Contains({0, 0}));
  area.Points = {{0, 0}, {4, 0}, {4, 4}, {2, 1}, {0, 4}};
  area.Owner().SetPosition(Vector3(10, 0, 5));
  const std::tuple<float, float, bool> cases[] = {{11, 1, true},    {13.5f, 3, true}, {12, 3, false},
                                                  {12, 0.5f, true}, {9, 1, false},    {1, 1, false}};
  for (const auto& [x, y, isInside] : cases) EXPECT_EQ(area.Contains({x, y}), isInside) << x << " " << y;
}

class Busy : public Component {
 public:
  void OnStart() override { Run(Work()); }
  void OnFrame() override { Owner().SetLocalPosition(Vector3(Time::Frame())); }
  void OnFixedStep() override { ++Steps; }
  Routine Work() {
    for (;;) {
      co_await NextFrame();
      co_await NextFixedStep();
      co_await Seconds(0.1f);
    }
  }
  int Steps = 0;
};

TEST_F(SceneTest, SteadyFramesDontAllocate) {
  std::vector<Node*> pool;
  for (int i = 0; i < 100; ++i) {
    pool.push_back(&Node::Make("busy"));
    pool.back()->Add<Busy>();
  }
  const auto frame = [&](int i) {
    // A pool that shows and hides its objects is a steady frame too.
    Node& node = *pool[i % 50];
    node.SetActive(!node.IsActive());
    Engine::Tick(1.0 / 30);
  };
  for (int i = 0; i < 200; ++i) frame(i);
  const std::size_t before = nimbrel::tests::Allocations();
  for (int i = 0; i < 200; ++i) frame(i);
  EXPECT_EQ(nimbrel::tests::Allocations(), before);
}

// Random loads, stacks, reloads, closings and touches, with objects that make, move and end others in every
// hook. Run longer with VEXMOOR_SOAK=10000000.
TEST_F(SceneTest, RandomScenesNeitherLeakNorGrow) {
  const std::vector<std::string> names = {"main", "menu", "shop", "friends", "game"};
  const auto provide = [&] {
    Provide("templates/Toast.json", R"json({"Name": "Toast", "Quiet": {}, "Recorder": {}})json");
    for (const auto& name : names) {
      Provide("scenes/" + name + ".json", R"json({"Objects": [{"Name": "Screen", "Canvas": {},
        "Quiet": {"Cell": "template:Toast"}, "Busier": {}, "Children": [
          {"Name": "Panel", "Rect": "Fill", "Image": {}, "Button": {}, "ScrollView": {"Content": "./T"}, "Recorder": {},
           "LayoutGroup": {}, "Children": [{"Template": "Toast", "Name": "T", "Rect": {"Size": [100, 9000]}}]}]}]})json");
    }
  };
  static std::mt19937 random(5);
  class Busier : public Busy {
   public:
    void OnWake() override { Act(); }
    void OnDisable() override { Act(); }
    void OnDestroy() override { Act(); }
    void OnFrame() override {
      if (random() % 16 == 0) Act();
    }
    void Act() {
      Node* cell = SceneFiles::Template("Toast");
      switch (random() % 11) {
        case 8: {
          Node& kept = cell->Copy();
          kept.KeepAlive();
          Tween::To(kept, &Node::Scale, Vector3(0), 0.3f).OnComplete([&kept] { kept.Destroy(); });
          return;
        }
        case 9:
          return Tween::KillAllOf(Owner());
        case 10:
          if (Owner().ChildCount()) Owner().Child(0).SetParent(nullptr, true);
          return;
        case 0:
          return void(cell->Copy(&Owner()));
        case 1:
          return cell->Copy().Destroy();
        case 2:
          return cell->CopyAt(Vector3(1)).SetActive(false);
        case 3:
          return Owner().SetActive(!Owner().IsActive());
        case 4:
          return Owner().ChildCount() ? Owner().Child(0).Destroy() : void();
        case 5:
          return SetEnabled(!IsEnabled());
        case 6:
          return Owner().SetSiblingIndex(random() % 3);
        default:
          return void(Run(Work()));
      }
    }
  };
  RegisterComponent<Busier>("Busier");

  const char* soak = std::getenv("VEXMOOR_SOAK");
  const long ticks = soak ? std::atol(soak) : 20000;
  constexpr int rounds = 5;
  std::size_t objects = 0, blocksAfterFirst = 0;
  for (int round = 0; round < rounds; ++round) {
    provide();
    for (long tick = 0; tick < ticks / rounds; ++tick) {
      const std::string& name = names[random() % names.size()];
      switch (random() % 8) {
        case 0:
          Scenes::Load(name, LoadMode::Single);
          break;
        case 1:
        case 2:
          if (!Scenes::WillBeLoaded(name)) Scenes::Load(name, LoadMode::Additive);
          break;
        case 3:
          Scenes::Unload(name);
          break;
        case 4:
          Scenes::LoadHeld(name, LoadMode::Single)->Allow();
          break;
      }
      const Vector2 at(random() % 1920, random() % 1080);
      const int finger = static_cast<int>(random() % 2);
      random() % 2 ? Input::Down(at, finger) : random() % 2 ? Input::Move(at, finger) : Input::Up(at, finger);
      Engine::Tick((random() % 100) / 1000.0);
      lines.clear();
      Errors.clear();  // refused unloadings of the last scene
      ASSERT_LE(Scene::Loaded().size(), names.size());
      objects = std::max(objects, Object::Count());
    }
    Engine::Reset();
    lines = {};
    Errors = {};
    if (round == 0) blocksAfterFirst = nimbrel::tests::LiveBlocks();
  }
  EXPECT_LT(objects, 2000u);
  EXPECT_LE(nimbrel::tests::LiveBlocks(), blocksAfterFirst);
}

}  // namespace
