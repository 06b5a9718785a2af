/*
 * Checks motion over time: easing curves, a spring-like follower, key curves, random numbers and
 * above all tweens with their loops, sequences and listeners. The plain tests call functions
 * directly, while the tween tests share one node whose x scale is sampled every quarter of a
 * second, and a list to which listeners add words. Time moves only when the engine is ticked, so
 * expected values follow exactly from the lengths of the steps. Later tests run random sequences
 * at different frame lengths, end tweens from inside their own callbacks and count allocations.
 */
#include <gmock/gmock.h>

#include <random>

#include "platform/motion/Tween.h"
#include "platform/values/Curve.h"
#include "platform/values/Random.h"
#include "support/Allocations.h"
#include "support/EngineTest.h"

namespace {
using namespace nimbrel::platform;
using testing::ElementsAre;

class TweenTest : public nimbrel::tests::EngineTest {
 protected:
  // The x scale of the object at each quarter of a second.
  std::vector<float> Watch(int quarters) {
    // The first tick has no length and shows the value at the very start. Watch(5) therefore
    // covers one second, not 1.25, and a second call goes on from the same moment.
    std::vector<float> seen;
    for (int i = 0; i < quarters; ++i) {
      Engine::Tick(i ? 0.25 : 0);
      seen.push_back(Object.Scale.x);
    }
    return seen;
  }
  // Linear, so that the samples can be worked out in the head; an unset ease is already at 0.75
  // halfway.
  Tween ScaleTo(float end, float seconds) {
    return Tween::To(Object, &Node::Scale, Vector3(end), seconds).SetEase(Ease::Linear);
  }
  // The word is copied into the listener, which may run long after this call, but not after the
  // fixture is gone.
  std::function<void()> Say(std::string what) {
    return [this, what] { Said.push_back(what); };
  }

  Node& Object = Node::Make("object");
  std::vector<std::string> Said;
};

TEST(Ease, CurvesMeetTheirEndsAndKnownPoints) {
  // The values have to run from 0 to 35 without a gap, in the same order as the table of names
  // checked below.
  for (int number = 0; number < 36; ++number) {
    const auto ease = static_cast<Ease>(number);
    EXPECT_EQ(Eased(ease, 0), 0) << number;
    EXPECT_EQ(Eased(ease, 1), 1) << number;
    // Just inside the ends a curve has to be near them already, so nothing jumps on the first or
    // last frame.
    EXPECT_NEAR(Eased(ease, 1e-4f), 0, 0.02) << number;
    EXPECT_NEAR(Eased(ease, 1 - 1e-4f), 1, 0.02) << number;
    EXPECT_EQ(static_cast<int>(nimbrel::describe::EnumNames<Ease>::Names[number].second), number);
  }
  // For example, OutCubic at one half is 1 - 0.5^3 = 0.875, and InOutQuint at 0.75 is 1 - 16 *
  // 0.25^5 = 0.98438.
  const std::tuple<Ease, float, float> cases[] = {
      {Ease::Unset, 0.5f, 0.75f},         {Ease::OutCubic, 0.5f, 0.875f},    {Ease::InQuart, 0.5f, 0.0625f},
      {Ease::OutBack, 0.5f, 1.0877f},     {Ease::InOutExpo, 0.25f, 0.0156f}, {Ease::OutBounce, 0.5f, 0.7656f},
      {Ease::InOutQuint, 0.75f, 0.98438f}};
  for (const auto& [ease, t, expected] : cases) EXPECT_NEAR(Eased(ease, t), expected, 1e-4);
}

TEST(Ease, FollowsWithoutSwingingPast) {
  Vector2 at(0), velocity(0);
  const Vector2 target(10, -5);
  // A frame without length must leave the place as it is.
  EXPECT_EQ(Follow(at, target, velocity, 0.15f, 0), at);
  // The velocity is changed by the call and has to be handed on to the next one; it is what makes
  // the movement smooth.
  at = Follow(at, target, velocity, 0.15f, 1.0f / 30);
  EXPECT_NEAR(at.x, 0.7401f, 1e-3);
  EXPECT_NEAR(velocity.x, 37.989f, 1e-2);
  float last = at.x;
  // Sixty steps are two seconds, in which the place may neither turn back nor pass the target.
  for (int i = 0; i < 60; ++i, last = at.x) {
    at = Follow(at, target, velocity, 0.15f, 1.0f / 30);
    EXPECT_GE(at.x, last);
    EXPECT_LE(at.x, 10.0001f);
  }
  EXPECT_NEAR(glm::distance(at, target), 0, 1e-3);
  // At this speed the next step would shoot far past a target 0.1 away. It has to land on it
  // exactly and lose all its velocity.
  velocity = Vector2(100, 0);
  EXPECT_EQ(Follow(Vector2(9.9f, -5), target, velocity, 0.15f, 0.1f), target);
  EXPECT_EQ(velocity, Vector2(0));
}

TEST(Curve, IsEvenOutsideItsKeys) {
  const Curve curve{{{0, 1}, {2, 5}}};
  // Between keys the value runs straight: 0.5 is a quarter of the way from 0 to 2, which gives 1 +
  // 4 / 4 = 2. Before the first key and after the last, the value of that key holds.
  for (const auto& [time, value] : {std::pair(-1.0f, 1.0f), {0.5f, 2.0f}, {2.0f, 5.0f}, {9.0f, 5.0f}}) {
    EXPECT_EQ(curve.At(time), value);
  }
}

TEST(Random, StaysInRangeAndRepeats) {
  Random::Seed(-7);
  const int first = Random::Range(0, 1000000);
  std::set<int> seen;
  for (int i = 0; i < 1000; ++i) {
    // Whole numbers leave the upper end out, so 2 must not turn up. The float range below may
    // touch both ends.
    seen.insert(Random::Range(-1, 2));
    const float value = Random::Range(2.0f, 3.0f);
    EXPECT_TRUE(value >= 2 && value <= 3);
    EXPECT_LE(glm::length(Random::InUnitSphere()), 1);
  }
  EXPECT_THAT(seen, ElementsAre(-1, 0, 1));
  RandomSource own(-7);
  // A source of its own with the same seed begins with the same number, although the shared one
  // has moved on.
  EXPECT_EQ(own.Range(0, 1000000), first) << "whatever the others have drawn";
}

TEST_F(TweenTest, LoopsRestartReturnOrGoOn) {
  ScaleTo(2, 0.5f).SetDelay(0.25f).SetLoops(2).OnComplete(Say("done"));
  // The delay counts once, not per loop. At 0.75 the first loop is over and the scale is back at
  // 1, and at 1.25 the last loop ends on 2.
  EXPECT_THAT(Watch(6), ElementsAre(1, 1, 1.5, 1, 1.5, 2));
  ScaleTo(1, 0.5f).SetLoops(2, LoopType::Yoyo);
  EXPECT_THAT(Watch(5), ElementsAre(2, 1.5, 1, 1.5, 2));
  ScaleTo(3, 0.5f).SetLoops(2, LoopType::Incremental);
  // Each loop adds the same way again: 2 to 3, then 3 to 4.
  EXPECT_THAT(Watch(5), ElementsAre(2, 2.5, 3, 3.5, 4));
  // A tween of two loops completes once, at the end of the last.
  EXPECT_THAT(Said, ElementsAre("done"));
  EXPECT_EQ(Tween::Count(), 0u);
}

TEST_F(TweenTest, StepsOfASequenceStartWhereTheLastOneEnded) {
  Tween::Sequence().Append(ScaleTo(2, 0.5f)).Append(ScaleTo(1, 0.5f)).SetLoops(2, LoopType::Restart);
  // The second step has no start of its own and takes over the 2 the first one reached. When the
  // loop restarts, both run as they did before.
  EXPECT_THAT(Watch(9), ElementsAre(1, 1.5, 2, 1.5, 1, 1.5, 2, 1.5, 1));
  Tween::Sequence().Append(ScaleTo(2, 0.5f)).Append(ScaleTo(4, 0.5f)).SetLoops(2, LoopType::Yoyo);
  // On the way back the steps run in reverse, each over its own range: 4 to 2, then 2 to 1.
  EXPECT_THAT(Watch(9), ElementsAre(1, 1.5, 2, 3, 4, 3, 2, 1.5, 1));
}

TEST_F(TweenTest, PausesStandBetweenSteps) {
  Tween::Sequence()
      .Append(ScaleTo(4, 0.5f).SetSnapping())
      .AppendInterval(0.25f)
      .Append(ScaleTo(0.5f, 0.5f).SetSnapping());
  // Snapping rounds on the way: 2.5 is shown as 3. The last sample falls at the end of the pause.
  EXPECT_THAT(Watch(4), ElementsAre(1, 3, 4, 4));
  // Halfway from 4 to 0.5 is 2.25, shown as 2, but the end is the exact 0.5 and not rounded.
  EXPECT_THAT(Watch(3), ElementsAre(4, 2, 0.5));
}

// From puts the object at the given value at once and takes the value it had as the goal. So the
// first runs from 0 to 1, and the second, built while the scale is 0, from 1.5 to 0. At half a
// second the second has taken over, hence 1.5.
TEST_F(TweenTest, FromStepsJumpWhenBuilt) {
  Tween first = ScaleTo(0, 0.5f).From();
  Tween second = ScaleTo(1.5f, 0.5f).From();
  EXPECT_EQ(Object.Scale.x, 1.5f);
  Tween::Sequence().Append(first).Append(second);
  EXPECT_THAT(Watch(5), ElementsAre(0, 0.5, 1.5, 0.75, 0));
}

TEST_F(TweenTest, PlacesAndListenersKeepTheirOrder) {
  // An interval in a sequence of its own moves nothing, but has a length and listeners.
  const auto step = [&](const std::string& name, float seconds) {
    return Tween::Sequence().PrependInterval(seconds).OnStart(Say(name)).OnComplete(Say(name + "!"));
  };
  const auto build = [&] {
    Said.clear();
    Tween sequence = Tween::Sequence();
    // Before the pause in front is added, a, b and c start at 0, 0 and 0.5, then d and e at 2,
    // when b, the longest, is over.
    sequence.Append(step("a", 1)).Join(step("b", 2)).Insert(0.5f, step("c", 1)).Append(step("d", 1));
    // The pause shifts all of them by one second. What is joined after it starts with the pause,
    // so f comes first, and the whole takes four seconds.
    sequence.Join(step("e", 0.5f)).PrependInterval(1).Join(step("f", 0.25f));
    return sequence.OnComplete(Say("end"));
  };
  Tween sequence = build();
  Engine::Tick(0.25);
  sequence.Complete();
  // Completing again must not call the listeners a second time.
  sequence.Complete();
  // Copied, because build empties the list before the second run.
  const auto inOneGo = Said;
  build();
  TickFor(4.5);
  EXPECT_EQ(Said, inOneGo);
  // c begins half a second into the first group and lasts as long as a.
  EXPECT_THAT(Said, ElementsAre("f", "f!", "a", "b", "c", "a!", "c!", "b!", "d", "e", "e!", "d!", "end"));
}

// Steps with delays and loops of all kinds, each on an object of its own.
Tween RandomSequence(std::mt19937& random, int depth, std::vector<Node*>& objects,
                     std::vector<std::string>& said) {
  // Eighths of a second from 0 to 0.5, which floats hold exactly. Steps of no length are wanted
  // too.
  const auto seconds = [&] { return static_cast<float>(random() % 5) / 8; };
  const auto finish = [&](Tween tween) {
    const std::string name = std::to_string(random() % 1000);
    if (random() % 2) tween.SetDelay(seconds());
    if (random() % 3 == 0) tween.SetLoops(2 + int(random() % 2), LoopType(random() % 3));
    return tween.OnStart([&said, name] { said.push_back(name); }).OnComplete([&said, name] {
      said.push_back(name + "!");
    });
  };
  if (depth == 0) {
    // Kept so that the caller can read the scales at the end and destroy the objects.
    objects.push_back(&Node::Make("object"));
    Tween tween = Tween::To(*objects.back(), &Node::Scale, Vector3(float(random() % 9)), seconds());
    return finish(random() % 3 ? tween : tween.From());
  }
  Tween sequence = Tween::Sequence();
  for (int i = static_cast<int>(random() % 4); i >= 0; --i) {
    // Half of the steps go one level deeper, the others are single tweens; at depth 0 the nesting
    // ends.
    const Tween step = RandomSequence(random, random() % 2 ? depth - 1 : 0, objects, said);
    const int place = static_cast<int>(random() % 4);
    place == 0 ? sequence.Join(step) : place == 1 ? sequence.Insert(seconds(), step) : sequence.Append(step);
  }
  return finish(sequence);
}

// However long the frames are, and when it is completed at once.
TEST_F(TweenTest, EndsTheSameOnEveryWay) {
  for (unsigned seed = 0; seed < 300; ++seed) {
    std::vector<std::string> said[3];
    std::vector<float> scales[3];
    for (int way = 0; way < 3; ++way) {
      // The same seed draws the same numbers in the same order, so all three ways build the same
      // sequence.
      std::mt19937 random(seed);
      std::vector<Node*> objects;
      Tween sequence = RandomSequence(random, 3, objects, said[way]);
      Engine::Tick(0);
      if (way == 0) sequence.Complete();
      // The sequence is completed at once, played in short frames or in long ones that may skip
      // whole steps. The limit keeps one that doesn't end from hanging the test.
      for (int i = 0; i < 10000 && sequence.IsAlive(); ++i) Engine::Tick(way == 1 ? 0.03 : 0.4);
      EXPECT_TRUE(sequence.IsComplete()) << seed;
      for (Node* object : objects) {
        scales[way].push_back(object->Scale.x);
        object->Destroy();
      }
    }
    EXPECT_TRUE(said[0] == said[1] && said[0] == said[2]) << seed;
    // Compared exactly: the end values must not depend on how the time was cut up.
    EXPECT_TRUE(scales[0] == scales[1] && scales[0] == scales[2]) << seed;
  }
}

TEST_F(TweenTest, EndlessOnesFinishTheirLoop) {
  Tween endless = ScaleTo(2, 0.5f).SetLoops(-1, LoopType::Yoyo).OnComplete(Say("done"));
  Watch(4);
  EXPECT_TRUE(endless.IsAlive());
  // After 0.75 seconds the second loop is halfway back. Completing finishes that loop, so the
  // scale ends at 1 and not at 2.
  endless.Complete();
  EXPECT_EQ(Object.Scale.x, 1);
  EXPECT_TRUE(endless.IsComplete());
  EXPECT_THAT(Said, ElementsAre("done"));
}

// Setters and listeners may complete and kill what calls them, and destroy what it moves.
TEST_F(TweenTest, MayEndItselfFromInside) {
  Tween sequence = Tween::Sequence();
  sequence.Append(Tween::Value(Object, 0, 1, 0.5f, [&](float value) {
    // Completes the sequence from within its own setter. The step that hasn't started yet still
    // has to start and end, once each.
    if (value > 0.5f) sequence.Complete();
  }));
  sequence.Append(ScaleTo(5, 1).OnStart(Say("start")).OnComplete(Say("end")));
  Watch(3);
  EXPECT_EQ(Object.Scale.x, 5);
  EXPECT_THAT(Said, ElementsAre("start", "end"));

  // The others lose no time by it.
  Node& other = Node::Make("other");
  Tween first = Tween::Value(Object, 0, 1, 9, [](float) {});
  Tween::Value(Object, 0, 1, 0.25f, [&](float value) {
    if (value == 1) first.Complete();
  });
  Tween::To(other, &Node::Scale, Vector3(5), 1).SetEase(Ease::Linear);
  Watch(4);
  // Three quarters of a second at 4 per second give 1 + 3 = 4, as long as no frame was lost when
  // another tween ended in the middle of an update.
  EXPECT_EQ(other.Scale.x, 4);

  Tween killed = ScaleTo(0, 1).OnComplete(Say("never"));
  Tween::Sequence().Append(ScaleTo(0, 1).OnComplete(Say("never"))).OnComplete(Say("empty"));
  // Both tweens of the object go without completing. The sequence around the second isn't bound to
  // the object, so it still completes and says "empty".
  Tween::KillAllOf(Object);
  TickFor(2);
  EXPECT_EQ(Object.Scale.x, 5);
  auto& owner = Node::Make("owner").Add<Component>();
  // WhileAlive lets a listener through as long as its owner lives: the start comes before the
  // owner is destroyed, the completion below would come after.
  Tween::To(other, &Node::Scale, Vector3(0), 0.5f).OnStart(WhileAlive(owner, Say("owned")));
  Tween::To(other, &Node::Scale, Vector3(0), 0.5f).OnComplete(WhileAlive(owner, Say("never")));
  Engine::Tick(0);
  EXPECT_THAT(std::exchange(Said, {}), ElementsAre("start", "end", "empty", "owned"));
  owner.Destroy();
  // The object disappears while its tween is starting; the tween then has to end without
  // completing.
  ScaleTo(0, 1).OnStart([&] { Object.Destroy(); }).OnComplete(Say("never"));
  TickFor(2);
  EXPECT_THAT(Said, ElementsAre());
}

TEST_F(TweenTest, TurnsCountFullCircles) {
  Tween::Rotate(Object, Vector3(0, 0, 720), 1).SetEase(Ease::Linear);
  Engine::Tick(0);
  Engine::Tick(0.125);
  // An eighth of 720 degrees. Turned by the shortest way between two rotations, the object
  // wouldn't move at all, because two full circles end where they began.
  EXPECT_NEAR(ToEuler(Object.Rotation).z, 90, 1e-2);
  const Vector3 angles(20, -130, 75);
  EXPECT_NEAR(glm::length(ToEuler(FromEuler(angles)) - angles), 0, 1e-3);
  // Lets the turn finish, so that it doesn't disturb what follows.
  TickFor(1);
  for (const TweenPart part : {TweenPart::Position, TweenPart::Rotation, TweenPart::Scale}) {
    Object.SetLocalPosition(Vector3(1, 2, 3));
    Object.Scale = Vector3(1);
    const Matrix before = Object.LocalMatrix();
    // Both work on the same part at the same time and end at different moments, yet together they
    // have to leave the object exactly where it was.
    Tween::Punch(Object, part, Vector3(10), 0.5f);
    Tween::Shake(Object, part, Vector3(10), 0.75f);
    Watch(2);
    EXPECT_NE(Object.LocalMatrix(), before);
    Watch(4);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(glm::length(Object.LocalMatrix()[i] - before[i]), 0, 1e-4);
  }
}

TEST_F(TweenTest, RunningTweensDontAllocate) {
  Tween::Sequence().Append(ScaleTo(2, 0.5f)).Append(ScaleTo(1, 0.5f)).SetLoops(-1);
  Tween::Rotate(Object, Vector3(0, 0, 360), 1).SetLoops(-1);
  // Two rounds of each endless tween before counting, so that what is set up on the way is already
  // there.
  TickFor(2);
  const std::size_t before = nimbrel::tests::Allocations();
  for (int i = 0; i < 100; ++i) Engine::Tick(0.03);
  EXPECT_EQ(nimbrel::tests::Allocations(), before);
}

}  // namespace
