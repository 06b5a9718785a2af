/*
 * Drives the animator controllers of the animals and of the slime through their states and checks
 * which state each layer has reached. Parameters are set first, then time is advanced, and then
 * the state is read. The controllers are loaded as assets, so renaming a state or changing a
 * transition there can break these tests without a change in the code.
 */
#include "platform/motion/Animator.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::platform;

class MovesTest : public nimbrel::tests::ClientTest {};

// What an animal does in a match, as the visuals tell its animator.
TEST_F(MovesTest, AnimalsFollowTheMatch) {
  Node& node = Node::Make("player");
  auto& animator = node.Add<Animator>();
  animator.Controller = Resources::Load<AnimatorController>("Models/Avatar");
  ASSERT_TRUE(animator.Controller);
  // A row lists what changes, and flags stay set until a later row takes them off. A row therefore
  // depends on those before it, and a new one in the middle can change the outcome of all that
  // follow. Base is expected on layer 0, Attack on layer 2.
  struct Step {
    std::vector<std::string> On, Off;
    float Seconds;
    std::string Base, Attack;
  };
  const Step steps[] = {
      {{}, {}, 0.1f, "Idle", "Default"},
      {{"IsWalking"}, {}, 0.1f, "Walk", "Default"},
      {{"IsRunning"}, {}, 0.1f, "Run", "Default"},
      {{"IsAiming"}, {"IsRunning"}, 0.1f, "AimWalk", "Default"},
      {{}, {"IsWalking"}, 0.1f, "AimIdle", "Default"},
      // A blow, from the charge to the end of its cooldown.
      {{"Attack"}, {"IsAiming", "AttackChargeDone", "AttackCooldownDone"}, 0.1f, "Idle", "AttackCharge"},
      {{"AttackStrike", "AttackChargeDone"}, {}, 0.1f, "Idle", "AttackStrike"},
      {{"IsCooldown"}, {}, 0.3f, "Idle", "AttackCooldownIdle"},
      {{"IsWalking"}, {}, 0.1f, "Walk", "AttackCooldownWalk"},
      {{"AttackCooldownDone"}, {"IsCooldown"}, 0.1f, "Walk", "Default"},
      // Gear knows no strike of its own.
      {{"Attack"}, {"AttackChargeDone", "AttackCooldownDone"}, 0.1f, "Walk", "AttackCharge"},
      {{"AttackChargeDone", "AttackCooldownDone"}, {}, 0.1f, "Walk", "AttackStrike"},
      {{}, {}, 0.3f, "Walk", "Default"},
      {{"Damaged"}, {}, 0.1f, "Walk", "Damaged"},
      {{"Parry"}, {}, 0.1f, "Walk", "Parry"},
      {{"Fall", "IsFallen"}, {"IsWalking"}, 0.1f, "Death (renamed Fall)", "Default"},
      {{}, {}, 1, "Fallen", "Default"},
      {{"Revived"}, {"IsFallen"}, 0.1f, "Revived", "Default"},
      {{"IsStunned"}, {}, 1.1f, "Idle", "Default"},
      {{}, {}, 0.1f, "Stunned", "Default"},
  };
  for (const Step& step : steps) {
    for (const std::string& name : step.On) animator.SetBool(name, true);
    for (const std::string& name : step.Off) animator.SetBool(name, false);
    // As many steps as there may be changes on the way.
    for (int i = 0; i < 4; ++i) animator.Advance(step.Seconds / 4);
    // The distance from the start of the table gives the index of the row.
    EXPECT_EQ(animator.StateOf(0), step.Base) << "step " << &step - steps;
    EXPECT_EQ(animator.StateOf(2), step.Attack) << "step " << &step - steps;
  }

  animator.SetBool("IsStunned", false);
  // Both triggers are set at once; the heavy blow has to win on layer 3, and both have to be used
  // up.
  animator.SetTrigger("AttackStrike");
  animator.SetTrigger("AttackStrikeHeavy");
  animator.Advance(0.1f);
  EXPECT_EQ(animator.StateOf(3), "AttackStrikeHeavy") << "the body is behind it";
  EXPECT_FALSE(animator.GetBool("AttackStrike") || animator.GetBool("AttackStrikeHeavy"))
      << "another blow would follow";

  // Dropping in: down, up, and off.
  animator.SetBool("SpawnFalling", true);
  // SpawnFalling holds the fall and SpawnDown holds the animal on the ground. They are cleared one
  // after the other, so each state can be seen before the next begins.
  animator.SetBool("SpawnDown", true);
  animator.Play("SpawnFalling");
  animator.Advance(0.5f);
  EXPECT_EQ(animator.StateOf(), "SpawnFalling");
  animator.SetBool("SpawnFalling", false);
  animator.Advance(0.1f);
  EXPECT_EQ(animator.StateOf(), "SpawnImpact");
  // Long enough for the impact to run out by itself; the flag still set then keeps the animal
  // down.
  animator.Advance(0.6f);
  EXPECT_EQ(animator.StateOf(), "SpawnFallen");
  animator.SetBool("SpawnDown", false);
  animator.Advance(0.1f);
  EXPECT_EQ(animator.StateOf(), "SpawnAwake");
  animator.Advance(1.5f);
  EXPECT_EQ(animator.StateOf(), "Idle");
}

TEST_F(MovesTest, ASlimeComesOutOfTheGroundAndRestsAfterABite) {
  auto& animator = Node::Make("slime").Add<Animator>();
  animator.Controller = Resources::Load<AnimatorController>("Models/Mob");
  animator.Advance(0.1f);
  EXPECT_EQ(animator.StateOf(), "Spawn");
  // Either state is started by name, and a second is enough for it to end in Idle without any
  // parameter.
  for (const char* const begun : {"Spawn", "Attack"}) {
    animator.Play(begun);
    animator.Advance(1);
    EXPECT_EQ(animator.StateOf(), "Idle");
  }
}

}  // namespace
