/*
 * Builds lists of steps in code or from a scene's JSON, plays them and compares the nodes they
 * move with expected values at chosen times. The fixture holds one node with a sequencer: AddStep
 * fills its steps, Play builds a running sequence from them, and Engine::Tick or TickFor moves
 * time on. Steps have to be in place before Play, and a test that starts another case on the same
 * sequencer clears them first. Two of the tests compare little or nothing, because there the point
 * is that Play returns at all.
 */
#include "support/ClientTest.h"
#include "utils/Sequencer.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::utils;
using testing::ElementsAre;
using testing::HasSubstr;
using Kind = Step::TweenAction;
using Flow = Step::TweenFlow;

class SequencerTest : public nimbrel::tests::ClientTest {
 protected:
  // Without this the sequencer could begin by itself on a tick, before a test has filled its
  // steps.
  SequencerTest() { Sequencer.StartAutomatically = false; }

  Node& Target(const std::string& name) { return Node::Make(name); }
  // Returns the element inside the sequencer's own list, so change it before adding another step,
  // which may move the elements. The defaults give a one-second linear step that follows the one
  // before and scales to 2.
  Step& AddStep(Node& target, Kind kind, Flow flow = Flow::Append, float delay = 0, float duration = 1) {
    Step& step = Sequencer.steps.emplace_back(Sequencer.CreateStep());
    step.target = &target;
    step.timing = {flow, delay, duration, 1, Step::LoopType::Restart};
    ActionParams& params = step.Actions.emplace_back(kind);
    params.Ease = Ease::Linear;
    params.Direction =
        kind == Kind::Show || kind == Kind::Hide ? Step::TweenDirection::None : Step::TweenDirection::To;
    params.Scale = Vector3(2);
    return step;
  }
  // From when to when the scale of an object moves, in eighths of a second.
  std::pair<int, int> SpanOf(const std::vector<float>& scales) {
    // Drops equal samples from both ends. For 1, 1, 1, 1.5, 2, 2 first stops at 2 and last at 4,
    // the samples where motion begins and ends. The bounds keep both indices inside the list even
    // when nothing moved; the two then cross, so no expected span can match by accident.
    int first = 0, last = static_cast<int>(scales.size()) - 1;
    while (first + 1 < last && scales[first + 1] == scales[first]) ++first;
    while (last > 1 && scales[last - 1] == scales[last]) --last;
    return {first, last};
  }

  // Has to be declared before Sequencer, since members are initialised in that order and the
  // sequencer is added to this node.
  Node& Own = Node::Make("Own");
  // The member hides the type of the same name, which is why the type is spelled with its
  // namespace here and in the tests.
  nimbrel::vexmoor::utils::Sequencer& Sequencer = Own.Add<nimbrel::vexmoor::utils::Sequencer>();
};

TEST_F(SequencerTest, StepsBeginWhereTheirFlowPutsThem) {
  struct Case {
    Step::TweenFlow Flow;
    float Delay, Duration;
    std::pair<int, int> Span;  // in eighths of a second
  };
  // The sequencer's own delay is 4 eighths. The first Append adds its 2 and begins at 6; the Join
  // begins at 4, where the Append's delay starts; the Insert is expected at 10, which is 4 plus
  // twice its delay of 3; the last Append waits for the longest step, until 20. In the second list
  // a leading Join begins at 0, ahead of the sequencer's delay.
  const std::vector<Case> cases[] = {
      {{Flow::Append, 0.25f, 1, {6, 14}},
       {Flow::Join, 0, 2, {4, 20}},
       {Flow::Insert, 0.375f, 0.5f, {10, 14}},
       {Flow::Append, 0, 1, {20, 28}}},
      {{Flow::Join, 0, 1, {0, 8}}, {Flow::Append, 0, 1, {8, 16}}},
  };
  for (const auto& steps : cases) {
    Sequencer.steps.clear();
    Sequencer.Delay = 0.5f;
    std::vector<Node*> targets;
    for (const Case& one : steps) {
      targets.push_back(&Target("target"));
      AddStep(*targets.back(), Kind::Scale, one.Flow, one.Delay, one.Duration);
    }
    Sequencer.Play();
    std::vector<std::vector<float>> scales(steps.size());
    for (int eighth = 0; eighth <= 32; ++eighth) {
      // The first tick passes no time, so sample number n is the state after n eighths and
      // SpanOf's indices can be compared with the table directly.
      Engine::Tick(eighth ? 0.125 : 0);
      for (std::size_t i = 0; i < steps.size(); ++i) scales[i].push_back(targets[i]->Scale.x);
      // Takes the last step's end for the end of the whole sequence, so in a new case the last
      // step must also be the last to finish.
      EXPECT_EQ(Sequencer.IsPlaying(), eighth < steps.back().Span.second) << eighth;
    }
    for (std::size_t i = 0; i < steps.size(); ++i) EXPECT_EQ(SpanOf(scales[i]), steps[i].Span) << i;
  }
}

TEST_F(SequencerTest, DirectionsSetTheirValues) {
  Node& target = Target("target");
  AddStep(target, Kind::Scale).Actions[0].Direction = Step::TweenDirection::From;
  Sequencer.steps[0].Actions[0].Scale = Vector3(0);
  // Each From step sets its value while Play builds it. The first puts the scale at 0, the second
  // finds that 0, keeps it as its end and sets 1.25. Hence 1.25 right after Play and 0 when all is
  // over.
  AddStep(target, Kind::Scale).Actions[0].Direction = Step::TweenDirection::From;
  Sequencer.steps[1].Actions[0].Scale = Vector3(1.25f);
  Sequencer.Play();
  EXPECT_EQ(target.Scale.x, 1.25f);
  TickFor(2.5);
  EXPECT_EQ(target.Scale.x, 0);

  Sequencer.steps.clear();
  target.Scale = Vector3(1);
  AddStep(target, Kind::Scale);
  // Goes back from 2 to 1, so it is at 1.5 after half its second. Had it taken its start when it
  // was built, with the scale still 1, it would run from 1 to 1.
  AddStep(target, Kind::Scale).Actions[0].Scale = Vector3(1);
  Sequencer.Play();
  Engine::Tick(0);
  TickFor(1);
  EXPECT_EQ(target.Scale.x, 2);
  TickFor(0.5);
  EXPECT_EQ(target.Scale.x, 1.5f);
}

TEST_F(SequencerTest, EachKindMovesItsProperty) {
  Node& target = Target("target");
  auto& image = target.Add<Image>();
  auto& group = target.Add<CanvasGroup>();
  target.SetLocalPosition(Vector3(1, 0, 0));
  Node& there = Target("there");
  there.SetPosition(Vector3(0, 9, 0));
  for (const Kind kind : {Kind::Fade, Kind::Rotate, Kind::MoveRelative, Kind::Color, Kind::Punch, Kind::Shake,
                          Kind::Particle}) {
    // Every step gets all the parameters, so a kind that read another's value would show in the
    // results. They are joined and run together for one second.
    ActionParams& params = AddStep(target, kind, Flow::Join).Actions[0];
    params.Alpha = 0.25f;
    params.Rotation = Vector3(0, 0, 90);
    params.Position = Vector3(3, 0, 0);
    params.Color = Color(1, 0, 0, 1);
    params.Control = Step::PunchDimension::Scale;
    params.Strength = Vector3(1);
    params.Amount = 1;
  }
  Sequencer.Play();
  TickFor(1.5);
  EXPECT_EQ(group.Alpha, 0.25f);
  EXPECT_EQ(target.LocalPosition(), Vector3(4, 0, 0));
  EXPECT_EQ(image.Tint, Color(1, 0, 0, 1));
  EXPECT_NEAR(ToEuler(target.Rotation).z, 90, 1e-3);
  // Punch and shake have to come back to where they began.
  EXPECT_EQ(target.Scale, Vector3(1));
  // Playing again completes what runs: a relative move goes on from its end.
  Sequencer.Play();
  Sequencer.Play();
  Sequencer.CompleteCurrentSequence();
  // From 4, the second Play completes the first one's move to 7, and completing the second adds 3
  // more.
  EXPECT_EQ(target.LocalPosition(), Vector3(10, 0, 0));

  Sequencer.steps.clear();
  AddStep(target, Kind::MoveToObject).Actions[0].Target = &there;
  Sequencer.Play();
  TickFor(1.5);
  EXPECT_EQ(target.Position(), there.Position());
}

TEST_F(SequencerTest, ShowAndHideTurnObjectsOnAndOff) {
  Node& target = Target("target");
  AddStep(target, Kind::Show);
  Sequencer.Play();
  // Play itself hides the target, so that there is something to show. It appears later than
  // 0.28125 and no later than 0.3125 seconds, although the step has a duration of 1.
  EXPECT_FALSE(target.IsActive());
  Engine::Tick(0);
  TickFor(0.28125);
  EXPECT_FALSE(target.IsActive());
  TickFor(0.03125);
  EXPECT_TRUE(target.IsActive());

  // On its own object, whatever that sets off.
  for (const Kind kind : {Kind::Show, Kind::Hide}) {
    for (const bool playOnEnable : {false, true}) {
      // Completed before the steps are cleared, so that nothing of the previous round runs on into
      // this one.
      Sequencer.CompleteCurrentSequence();
      Sequencer.steps.clear();
      Sequencer.PlayOnEnable = playOnEnable;
      AddStep(Own, kind);
      // An earlier Hide may have left the node off. With PlayOnEnable this call starts a sequence
      // too, which the Play below then has to replace.
      Own.SetActive(true);
      Sequencer.Play();
      TickFor(5);
    }
  }
  // Switched off before it has hidden itself.
  Sequencer.steps.clear();
  AddStep(Own, Kind::Scale);
  AddStep(Own, Kind::Hide);
  // PlayOnEnable is still true from the last round, so switching the node on is what plays these
  // steps.
  Own.SetActive(true);
  Engine::Tick(0.125);
  Own.SetActive(false);
  EXPECT_FALSE(Own.IsActive());
}

TEST_F(SequencerTest, SequencersMayPlayEachOther) {
  Node& other = Target("other");
  auto& second = other.Add<nimbrel::vexmoor::utils::Sequencer>();
  second.StartAutomatically = false;
  // Building such a step starts its target at once, which may well be the one that is building.
  AddStep(other, Kind::Sequencer).Actions[0].Direction = Step::TweenDirection::From;
  // Both lists now hold the same kind of step, but each points at the other's node. Nothing is
  // compared: the test is passed when Play and the ticks return instead of starting each other for
  // ever. Further down the sequencer targets itself.
  second.steps = Sequencer.steps;
  second.steps[0].target = &Own;
  Sequencer.Play();
  TickFor(3);
  Sequencer.steps[0].target = &Own;
  Sequencer.Play();
  TickFor(3);
}

TEST_F(SequencerTest, EventsAreRaisedOnTheWayAndWhenCompleted) {
  Provide("scenes/a.json", R"json({"Objects": [
    {"Name": "Group", "SequencerManager": {"Sequencers": ["One", "Two"]}},
    {"Name": "One", "Sequencer": {"StartAutomatically": false, "SequenceTag": "Show", "steps": [
      {"target": "One", "timing": {"delay": 0.5, "duration": 0.5}, "UseOnStart": true, "OnStart": ["Two/Sequencer.Play()"],
       "UseOnComplete": true, "OnComplete": ["Three/Sequencer.Play()"]}]}},
    {"Name": "Two", "Sequencer": {"StartAutomatically": false, "Delay": 9}},
    {"Name": "Three", "Sequencer": {"PlayOnEnable": true, "Delay": 9}}]})json");
  Scenes::Load("a", LoadMode::Single);
  // Three plays on its own once enabled. Its delay of 9 seconds, like Two's, keeps it playing for
  // as long as the test looks.
  Engine::Tick(0.1);
  const auto get = [](const char* name) {
    return Node::FindByName(name)->Get<nimbrel::vexmoor::utils::Sequencer>();
  };
  auto &one = *get("One"), &two = *get("Two"), &three = *get("Three");
  EXPECT_TRUE(three.IsPlaying());
  // Stopped here so that seeing it play again later can only come from One's OnComplete.
  three.CompleteCurrentSequence();
  // The scene says "Show": tags are matched whatever their case.
  one.PlaySequenceWithTag("SHOW");
  EXPECT_TRUE(one.IsPlaying());
  Engine::Tick(0.1);
  // The step's start played the other of the group, which finished this one.
  EXPECT_TRUE(two.IsPlaying());
  Engine::Tick(0.1);
  // By its own timing One would take a second, 0.5 of delay and 0.5 of motion. It is over after
  // 0.2 because Two was played.
  EXPECT_FALSE(one.IsPlaying());
  EXPECT_TRUE(three.IsPlaying());
  // Disabling completes and drops.
  two.Owner().SetActive(false);
  EXPECT_FALSE(two.IsPlaying());
  Sequencer.steps.push_back(Step());
  Sequencer.Play();
  EXPECT_THAT(TakeErrors(), ElementsAre("Animation:Own in scene  - Sequencer Step has no target object"));
}

TEST_F(SequencerTest, StepsKnowTheirKinds) {
  Step step;
  step.Actions = {ActionParams(Kind::Fade), ActionParams(Kind::Punch)};
  // Writes the kinds in the list into the flags: Fade is 2 and Punch 4096.
  step.ParamsChanged();
  EXPECT_EQ(static_cast<int>(step.action), 2 + 4096);
  step.action = static_cast<Kind>(4 + 4096);
  // The other way round, the list follows the flags. Fade is no longer set and goes, Punch keeps
  // its entry, and Scale, which is 4, is added behind it.
  step.ActionsChanged();
  ASSERT_EQ(step.Actions.size(), 2u);
  EXPECT_EQ(step.Actions[0].Action, Kind::Punch);
  EXPECT_EQ(step.Actions[1].Action, Kind::Scale);
  EXPECT_TRUE(step.HasFrom());
  EXPECT_FALSE(step.HasTo());
  EXPECT_EQ(EnumExtensions::GetFlagValues<Kind>().size(), 16u);
  EXPECT_THAT(EnumExtensions::GetIndividualFlags(static_cast<Kind>(1)), ElementsAre());
}

}  // namespace
