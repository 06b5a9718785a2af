#include "gameplay/effects/EffectVisualizer.h"

#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using gameplay::EffectVisualizer;
using nimbrel::tests::ClientTest;

class EffectVisualizerTest : public ClientTest {};

TEST_F(EffectVisualizerTest, ParticlesFlyAlongTheWayFromWhereTheyStart) {
  Node& node = Node::Make("Blow");
  auto& sparks = Node::Make("Sparks", &node).Add<ParticleSystem>();
  sparks.Owner().SetLocalPosition({0, 0.9f, 0});
  sparks.Rate = 0;
  sparks.Burst = 20;
  sparks.Spread = 20;
  sparks.Speed = {2, 4};
  auto& effect = node.Add<EffectVisualizer>();
  for (const Vector2 way : {Vector2(1, 0), Vector2(-3, 0), Vector2(0, -1)}) {
    effect.StartParticlesAlong(way, 0.5f);
    ASSERT_EQ(sparks.Live().size(), 20u);
    for (const auto& spark : sparks.Live()) {
      EXPECT_NEAR(spark.Position.y, 0.9f, 1e-4f);
      const float along = glm::dot(Vector2(spark.Velocity), glm::normalize(way));
      EXPECT_GT(along, 0.9f);
      EXPECT_LE(along, 2.001f);
    }
  }
}

TEST_F(EffectVisualizerTest, PicturesBelowAnEffectFadeAndComeBack) {
  Node& node = Node::Make("Splinter");
  node.SetActive(false);
  auto& picture = Node::Make("Body", &node).Add<SpriteRenderer>();
  auto& effect = node.Add<EffectVisualizer>();
  node.SetActive(true);
  effect.Begin(Vector3(0), 5);
  effect.FadeOut(10);
  effect.OnLateFrame();
  EXPECT_FLOAT_EQ(picture.Alpha(), 0.5f);
  effect.OnRecycle();
  EXPECT_FLOAT_EQ(picture.Alpha(), 1);
}

}  // namespace
