#include "platform/draw/Particles.h"
#include "support/ClientTest.h"
#include "ui/Motions.h"
#include "ui/spare/Motions.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::ui;

using MotionsTest = nimbrel::tests::ClientTest;

TEST_F(MotionsTest, AShakeEndsWhereTheFirstOneBegan) {
  Node& node = Node::Make("Shaken");
  node.SetLocalPosition(Vector3(1, 2, 3));
  auto& shake = node.Add<Shake>();
  shake.DoShake(0.5f, 1, 1);
  Engine::Tick(0.1);
  EXPECT_NE(node.LocalPosition(), Vector3(1, 2, 3));
  shake.DoShake(0.2f, 1, 1);
  TickFor(0.3);
  EXPECT_EQ(node.LocalPosition(), Vector3(1, 2, 3));
}

TEST_F(MotionsTest, ParticlesFlyToTheirTargetAndEnd) {
  Node& target = Node::Make("Counter");
  target.SetPosition(Vector3(100, 50, 0));
  Node& burst = Node::Make("Burst");
  burst.SetActive(false);
  burst.Scale = Vector3(2);
  auto& particles = burst.Add<ParticleSystem>();
  particles.UsesWorld = false;
  particles.Rate = 0;
  particles.Burst = 5;
  particles.Duration = 0.1f;
  particles.Lifetime = Vector2(1.5f);
  particles.Speed = Vector2(10);
  auto& flight = burst.Add<ForceMoveParticles>();
  flight.delay = 0.25f;
  flight.secondsToComplete = 0.5f;
  flight.spreadAtEnd = 0.5f;
  flight.Target = &target;
  burst.SetActive(true);

  TickFor(0.25);
  ASSERT_EQ(particles.Live().size(), 5u);
  const Vector3 start = particles.Live()[0].Position;
  EXPECT_GT(glm::length(start), 1);
  TickFor(0.75);
  EXPECT_LT(glm::distance(particles.Live()[0].Position, Vector3(50, 25, 0) + start * 0.5f), 0.01f);
  const Handle<Node> handle(&burst);
  TickFor(0.6);
  EXPECT_FALSE(handle);
}

TEST_F(MotionsTest, PicturesFollowEachOtherAndHintsWaitForThePlayer) {
  Node& film = Node::Make("Film");
  const auto first = std::make_shared<Sprite>(), second = std::make_shared<Sprite>();
  const auto& shown = film.Add<SpriteRenderer>();
  auto& animation = film.Add<AnimateSimple>();
  animation.Animation = {first, second};
  for (const auto& expected : {second, second, first}) {
    Engine::Tick(0.5);
    EXPECT_EQ(shown.Sprite, expected);
  }

  Node& player = Node::Make("Player");
  Node& hint = Node::Make("Hint");
  hint.SetPosition(Vector3(3, 0, 0));
  hint.SetActive(false);
  const auto& model = Node::Make("Model", &hint).Add<MeshRenderer>();
  auto& watcher = hint.Add<OnboardingTextHint>();
  watcher.PlayerTransform = &player;
  watcher.Trigger.Add(Say("there"));
  hint.SetActive(true);
  for (const float x : {0.0f, 2.9f, 3.0f, 4.0f}) {
    player.SetPosition(Vector3(x, 0, 0));
    Engine::Tick(0.1);
    EXPECT_EQ(model.IsEnabled(), x >= 3) << x;
  }
  EXPECT_THAT(TakeSaid(), testing::ElementsAre("there"));
}

}  // namespace
