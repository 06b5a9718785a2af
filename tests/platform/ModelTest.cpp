/*
 * Checks what is loaded from model, picture, material and animation files, and how it moves
 * afterwards. The fox comes from the data folder, while most other assets are short texts handed
 * over with Provide and then loaded by path. The animation tests step an Animator by Advance or by
 * engine ticks and compare positions, opacity and states with what the keys of the clips give at
 * that time. Broken files must lead to errors that name them.
 */
#include <gmock/gmock.h>

#include "platform/draw/Canvas.h"
#include "platform/draw/Particles.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/loading/SceneFiles.h"
#include "platform/motion/Animator.h"
#include "support/EngineTest.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::platform;
using testing::ElementsAre;
using testing::HasSubstr;

class ModelTest : public nimbrel::tests::EngineTest {
 protected:
  ModelTest() { Resources::SetFolder(nimbrel::tests::SourcePath("data")); }
};

TEST_F(ModelTest, ModelsFollowTheirSkeleton) {
  const Node* original = SceneFiles::Template("Models/animals/fox");
  ASSERT_TRUE(original);
  Node& fox = original->Copy();
  const auto* body = fox.Find("Body")->Get<SkinnedMeshRenderer>();
  ASSERT_TRUE(body && body->Mesh && body->Material && body->Material->MainTexture());
  ASSERT_EQ(body->Bones.size(), body->Mesh->BindPoses.size());
  // References point into the copy, and the pose it was made in puts each vertex where it is.
  EXPECT_EQ(body->Bones[0].Get(), fox.Find("Root"));
  for (std::size_t i = 0; i < body->Bones.size(); ++i) {
    // A bind pose undoes the matrix its bone had when the mesh was bound to it. In that same pose
    // the product is the identity, up to rounding.
    const Matrix still = body->Bones[i]->WorldMatrix() * body->Mesh->BindPoses[i];
    for (int column = 0; column < 4; ++column) {
      EXPECT_LT(glm::distance(still[column], Matrix(1)[column]), 1e-4f) << body->Bones[i]->Name;
    }
  }
  // It looks along the z axis, with its left on the side of the negative x axis.
  EXPECT_LT(fox.Find("Root/Hips/Chest/LeftArm")->Position().x, -0.1f);
  EXPECT_GT(fox.Find("Root/Hips/LeftLeg")->Position().x, -0.3f);
  // The texture can be had on its own.
  EXPECT_EQ(Resources::Load<Texture>("Models/animals/fox/Texture"), body->Material->MainTexture());

  const float ground = body->WorldBox().Min.y;
  // The clips of another file fit, since it has the same skeleton.
  auto& animator = fox.Add<Animator>();
  animator.Controller = Resources::Load<AnimatorController>("Models/Animal");
  animator.Play("MenuJump");
  animator.Advance(0.42f);
  EXPECT_GT(body->WorldBox().Min.y, ground + 0.4f);
  // Back to the pose from before the clip, so the lowest point is at the ground again.
  animator.Rebind();
  EXPECT_NEAR(body->WorldBox().Min.y, ground, 0.02f);
}

TEST_F(ModelTest, BrokenModelsAreNamed) {
  const std::string file = nimbrel::tests::SourceText("data/Models/animals/fox.glb");
  Provide("Models/cut.glb", file.substr(0, file.size() / 2));
  Provide("Models/text.glb", "no model");
  // Accessors that reach beyond their bytes.
  std::string wrong = file;
  // Turns the digits behind each "count": into nines, so that 24 becomes 99. The eight characters
  // skipped are the key with its colon. The number of digits stays, and with it the lengths stored
  // in the file, so only the counts are wrong.
  for (std::size_t at = 0; (at = wrong.find("\"count\":", at)) != std::string::npos;) {
    for (at += 8; std::isdigit(static_cast<unsigned char>(wrong[at])); ++at) wrong[at] = '9';
  }
  Provide("Models/wrong.glb", wrong);
  for (const std::string name : {"cut", "text", "wrong"}) {
    EXPECT_EQ(Resources::Load<Mesh>("Models/" + name + "/Body"), nullptr);
    const auto errors = TakeErrors();
    ASSERT_EQ(errors.size(), 1u) << name;
    EXPECT_THAT(errors[0], HasSubstr("Models/" + name + ".glb"));
  }
  EXPECT_EQ(Resources::Load<Mesh>("Models/none/Body"), nullptr);
}

TEST_F(ModelTest, BrokenPicturesAndMaterialsAreNamed) {
  // The first six of the eight bytes with which a PNG begins.
  Provide("Images/cut.png", "\x89PNG\r\n");
  EXPECT_EQ(Resources::Load<Sprite>("Images/cut"), nullptr);
  Provide(
      "M.json",
      R"({"Shader": "Shaders/None", "Properties": {"_MainTex": "Images/none", "_Color": "#12", "_Width": 2}})");
  // One bad part doesn't spoil the material: the width is kept, and the shader, the picture and
  // the colour get an error each.
  const auto material = Resources::Load<Material>("M");
  ASSERT_TRUE(material);
  EXPECT_EQ(material->GetFloat("_Width"), 2);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Images/cut.png"), HasSubstr("Shaders/None"),
                                        HasSubstr("Images/none"), HasSubstr("_Color")));
}

// Counts how often a clip's event has called it. Operations lists the method by name, which is how
// the events in the JSON refer to it.
class Steps : public Component {
 public:
  void Step() { ++Count; }
  static constexpr auto Operations() { return std::tuple(Operation("Step", &Steps::Step)); }
  int Count = 0;
};

TEST_F(ModelTest, AnimatorsFollowTheirStates) {
  RegisterComponent<Steps>("Steps");
  // The arm rises 8 units in a second, so its height is 8 times the time. The second event names
  // an operation that no component here has, and it must be passed over.
  Provide("A/Up.json", R"({"Loops": true, "Tracks": [{"Path": "Arm", "Part": "Position",
    "Keys": [{"Time": 0, "Value": [0, 0, 0]}, {"Time": 1, "Value": [0, 8, 0]}]}],
    "Events": [{"Time": 0.5, "Operation": "Step"}, {"Time": 0.6, "Operation": "Unknown"}]})");
  Provide("A/Hit.json", R"({"Length": 0.5})");
  // Without blending a new state counts at once. The change to Hit that has no From holds in
  // whatever state the animator is; the last one needs both of its conditions.
  Provide("A/Control.json", R"({"Triggers": ["Hit"], "Layers": [{"Name": "Base", "Blend": 0,
    "States": [{"Name": "Rest"}, {"Name": "Up", "Clip": "A/Up"}, {"Name": "Hit", "Clip": "A/Hit", "Next": "Rest"}],
    "Changes": [{"From": "Rest", "To": "Up", "When": ["Moving"]}, {"From": "Up", "To": "Rest", "When": ["!Moving"]},
                {"To": "Hit", "When": ["Hit"]}, {"From": "Rest", "To": "Hit", "When": ["Weapon=2", "Speed>0.5"]}]}]})");
  Node& node = Node::Make("puppet");
  Node& arm = Node::Make("Arm", &node);
  auto& steps = node.Add<Steps>();
  auto& animator = node.Add<Animator>();
  animator.Controller = Resources::Load<AnimatorController>("A/Control");
  const auto after = [&](float seconds) {
    animator.Advance(seconds);
    return std::string(animator.StateOf());
  };
  animator.SetTrigger("Unknown");
  // One of the two conditions for Hit. The state stays Rest until Speed is above 0.5 as well.
  animator.SetFloat("Weapon", 2);
  EXPECT_EQ(after(0), "Rest");
  animator.SetFloat("Speed", 0.6f);
  EXPECT_EQ(after(0), "Hit");
  // Otherwise Rest would lead to Hit again, since Speed is still 0.6.
  animator.SetFloat("Weapon", 1);
  animator.Play("Rest");
  animator.SetBool("Moving", true);
  EXPECT_EQ(after(0), "Up");
  EXPECT_EQ(after(0.25f), "Up");
  EXPECT_FLOAT_EQ(arm.LocalPosition().y, 2);
  // The same state goes on, unless it is asked for a time.
  animator.Play("Up");
  // The clip goes on from 0.25 to 0.75, which gives 6 and passes the event at 0.5 once. Had it
  // begun anew, the height would be 4.
  EXPECT_EQ(after(0.5f), "Up");
  EXPECT_FLOAT_EQ(arm.LocalPosition().y, 6);
  EXPECT_EQ(steps.Count, 1);
  // From 0.75 to 2.75 the loop passes the event twice more, at 1.5 and 2.5.
  after(2);
  EXPECT_EQ(steps.Count, 3);
  animator.Play("Up", 0, 0.5f);
  after(0);
  EXPECT_FLOAT_EQ(arm.LocalPosition().y, 4);
  animator.Play("Nothing");
  // The unknown state before it changes nothing. Hit has no track for the arm, which therefore
  // returns to 0, and the trigger is used up by the change.
  animator.SetTrigger("Hit");
  EXPECT_EQ(after(0), "Hit");
  EXPECT_FLOAT_EQ(arm.LocalPosition().y, 0);
  EXPECT_FALSE(animator.GetBool("Hit"));
  // Over, and on to what still holds.
  EXPECT_EQ(after(0.6f), "Rest");
  EXPECT_EQ(after(0), "Up");
  animator.SetOverride("Up", Resources::Load<AnimationClip>("A/Hit"));
  after(0);
  EXPECT_FLOAT_EQ(arm.LocalPosition().y, 0);
}

TEST_F(ModelTest, LayersLetGoSoftly) {
  Provide("A/Still.json",
          R"({"Tracks": [{"Path": "Arm", "Part": "Position", "Keys": [{"Value": [0, 0, 0]}]}]})");
  Provide("A/Blow.json", R"({"Length": 0.5, "Tracks": [{"Path": "Arm", "Part": "Position",
    "Keys": [{"Value": [0, 8, 0]}]}]})");
  Provide("A/Fighter.json", R"({"Layers": [{"States": [{"Name": "Still", "Clip": "A/Still"}]},
    {"Blend": 0.25, "States": [{"Name": "Nothing"}, {"Name": "Blow", "Clip": "A/Blow", "Next": "Nothing"}]}]})");
  Node& node = Node::Make("puppet");
  Node& arm = Node::Make("Arm", &node);
  auto& animator = node.Add<Animator>();
  animator.Controller = Resources::Load<AnimatorController>("A/Fighter");
  // No layer is given; the state is found in the second one.
  animator.Play("Blow");
  animator.Advance(0.25f);
  EXPECT_FLOAT_EQ(arm.LocalPosition().y, 8);
  // This completes the 0.5 seconds of the clip, and the layer begins to let go.
  animator.Advance(0.25f);
  // Each step is a quarter of the 0.25 seconds of blending, so a quarter of 8 is lost each time,
  // down to the 0 that the layer below holds.
  for (const float height : {6.0f, 4.0f, 2.0f, 0.0f, 0.0f}) {
    animator.Advance(0.0625f);
    EXPECT_FLOAT_EQ(arm.LocalPosition().y, height);
  }
}

// Lets a clip switch off the very object on which it is being played.
class Panel : public Component {
 public:
  void HideSelf() { Owner().SetActive(false); }
  static constexpr auto Operations() { return std::tuple(Operation("HideSelf", &Panel::HideSelf)); }
};

// A panel that fades out hides itself at the end, and is whole when it is shown again.
TEST_F(ModelTest, AnimatorsBeginAnewWhenShownAgain) {
  RegisterComponent<Panel>("Panel");
  // The key without a value stands for 0, so the opacity falls from 1 to 0. The second track names
  // neither path nor part and moves the panel itself up by 80.
  Provide("A/Fade.json", R"({"Tracks": [{"Part": "Alpha", "Keys": [{"Value": [1, 0, 0]}, {"Time": 1}]},
    {"Keys": [{"Value": [0, 0, 0]}, {"Time": 1, "Value": [0, 80, 0]}]}]})");
  Provide("A/Exit.json", R"({"Source": "A/Fade", "Events": [{"Time": 1, "Operation": "HideSelf"}]})");
  Provide("A/Panel.json",
          R"({"Layers": [{"Blend": 0, "States": [{"Name": "Shown"}, {"Name": "Exit", "Clip": "A/Exit"}]}]})");
  Node& parent = Node::Make("parent");
  parent.Rect = RectLayout{Vector2(0), Vector2(0), Vector2(0), Vector2(200)};
  Node& node = Node::Make("panel", &parent);
  node.SetActive(false);
  // Anchors and pivot are at the upper right, which puts the panel at 200, 200 in its parent.
  node.Rect = RectLayout{Vector2(1), Vector2(1), Vector2(1), Vector2(50)};
  node.Add<Panel>();
  auto& group = node.Add<CanvasGroup>();
  auto& animator = node.Add<Animator>();
  animator.Controller = Resources::Load<AnimatorController>("A/Panel");
  // Also what is played before it was ever shown.
  animator.Play("Exit");
  node.SetActive(true);
  for (int round = 0; round < 2; ++round) {
    animator.Play("Exit");
    TickFor(0.5, 0.125);
    EXPECT_FLOAT_EQ(group.Alpha, 0.5f);
    // Halfway the clip adds 40 of its 80 to the panel's own place at 200, rather than replacing
    // it.
    EXPECT_EQ(node.LocalPosition(), Vector3(200, 240, 0));
    TickFor(0.5, 0.125);
    EXPECT_FALSE(node.IsActive());
    node.SetActive(true);
    // No tick has run since it was shown again, so state, opacity and place must have been put
    // back by then.
    EXPECT_EQ(animator.StateOf(), "Shown");
    EXPECT_EQ(group.Alpha, 1);
    EXPECT_EQ(node.LocalPosition(), Vector3(200, 200, 0));
  }
}

TEST_F(ModelTest, ParticlesComeAndGo) {
  Node& node = Node::Make("fire");
  node.SetPosition(Vector3(5, 0, 0));
  auto& fire = node.Add<ParticleSystem>();
  auto& sparks = Node::Make("sparks", &node).Add<ParticleSystem>();
  fire.Rate = 32;
  fire.Burst = 3;
  fire.MaxParticles = 20;
  fire.Lifetime = Vector2(1.5f);
  sparks.PlaysOnStart = false;
  sparks.Rate = 0;
  const auto after = [&](double seconds) {
    TickFor(seconds);
    return std::pair(fire.Live().size(), sparks.Live().size());
  };
  // The burst of 3 and 32 a second for a quarter of a second, which is 8. The child doesn't play
  // by itself and has none.
  EXPECT_EQ(after(0.25), std::pair(std::size_t(3 + 8), std::size_t(0)));
  // 3 + 32 would be 35 by now, and none has reached its 1.5 seconds; the limit holds them at 20.
  EXPECT_EQ(after(0.75).first, 20u);
  node.SetPosition(Vector3(9, 0, 0));
  // Particles that are already out stay near 5 and don't move along with their object.
  EXPECT_NEAR(fire.Live()[0].Position.x, 5, 1.1f);
  fire.Stop();
  // 1.75 seconds are longer than a lifetime, so with no new ones coming all are gone.
  EXPECT_EQ(after(1.75).first, 0u);
  // On a canvas, or on something small, they fall by the units of their object.
  node.Scale = Vector3(0.01f);
  sparks.Gravity = Vector3(0, -100, 0);
  sparks.Speed = Vector2(0);
  sparks.Lifetime = Vector2(5);
  sparks.Emit(1);
  const float from = sparks.Live()[0].Position.y;
  TickFor(1);
  // Scaled by 0.01 the gravity is 1 unit, and half of that is the way fallen in the first second.
  EXPECT_NEAR(sparks.Live()[0].Position.y, from - 0.5f, 0.05f);
  sparks.Clear();
  // The place is taken as one in the world, whatever the position and scale of the object.
  sparks.EmitAt(Vector3(1, 2, 0), Color(1, 0, 0, 1));
  EXPECT_EQ(sparks.Live()[0].Position, Vector3(1, 2, 0));
  // Clearing the parent must empty the system on its child too.
  fire.Clear();
  EXPECT_TRUE(sparks.Live().empty());
}

}  // namespace
