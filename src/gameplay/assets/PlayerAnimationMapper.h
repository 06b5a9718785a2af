#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "platform/motion/Animator.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// How a character moves with a kind of weapon: a clip for each of the unarmed ones.
struct PlayerAnimationSet {
  using Clip = std::shared_ptr<AnimationClip>;
  Clip Idle, Walk, Run, AttackCharge, AttackStrike, AttackCooldownIdle, AttackCooldownWalk, AimWalk, AimIdle,
      Fall, Revived, Damaged, Reviving, Fallen, Parry;

  // Has the animator play these in the place of "FistIdle" and so on. One that is missing leaves the unarmed.
  void SetOverrides(Animator& animator) const;

  static constexpr auto Fields() {
    using S = PlayerAnimationSet;
    using describe::Field;
    return describe::List(Field("Idle", &S::Idle), Field("Walk", &S::Walk), Field("Run", &S::Run),
                          Field("AttackCharge", &S::AttackCharge), Field("AttackStrike", &S::AttackStrike),
                          Field("AttackCooldownIdle", &S::AttackCooldownIdle),
                          Field("AttackCooldownWalk", &S::AttackCooldownWalk), Field("AimWalk", &S::AimWalk),
                          Field("AimIdle", &S::AimIdle), Field("Fall", &S::Fall),
                          Field("Revived", &S::Revived), Field("Damaged", &S::Damaged),
                          Field("Reviving", &S::Reviving), Field("Fallen", &S::Fallen),
                          Field("Parry", &S::Parry));
  }
};

// Which weapon is held in which way: data/Mappers/Animations.json.
class PlayerAnimationMapper {
 public:
  struct WeaponCategory {
    int WeaponId = 0, CategoryId = 0;
    static constexpr auto Fields() {
      return describe::List(describe::Field("WeaponId", &WeaponCategory::WeaponId),
                            describe::Field("CategoryId", &WeaponCategory::CategoryId));
    }
  };
  struct PlayerAnimationMap {
    int CategoryId = 0;
    std::string WeaponName;
    PlayerAnimationSet Clips;
    static constexpr auto Fields() {
      return describe::List(describe::Field("CategoryId", &PlayerAnimationMap::CategoryId),
                            describe::Field("WeaponName", &PlayerAnimationMap::WeaponName),
                            describe::Field("Clips", &PlayerAnimationMap::Clips));
    }
  };
  std::vector<WeaponCategory> CategoryForWeapon;
  std::vector<PlayerAnimationMap> WeaponCategories;

  // Those of category 0, with a line, for a weapon without a category. Null when its category has none.
  const PlayerAnimationSet* GetAnimationForWeapon(int weaponId) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("CategoryForWeapon", &PlayerAnimationMapper::CategoryForWeapon),
                          describe::Field("WeaponCategories", &PlayerAnimationMapper::WeaponCategories));
  }
};

}  // namespace nimbrel::vexmoor::gameplay
