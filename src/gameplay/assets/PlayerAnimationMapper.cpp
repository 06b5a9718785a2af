/*
 * Finds the clips for a held weapon and lays them over an animator's own. The way goes in two
 * steps, from the weapon's number to its category and from the category to its set of clips, so
 * many weapons can share one set. The set that is found stays in the mapper's list; SetOverrides
 * only reads it.
 */
#include "gameplay/assets/PlayerAnimationMapper.h"

#include "core/log/Logger.h"
#include "gameplay/assets/ById.h"

namespace nimbrel::vexmoor::gameplay {

void PlayerAnimationSet::SetOverrides(Animator& animator) const {
  // The texts must be the names of the unarmed clips in the animator. The pairs hold references,
  // so the table copies no shared pointer.
  const std::pair<std::string_view, const Clip&> clips[] = {{"FistIdle", Idle},
                                                            {"FistWalk", Walk},
                                                            {"FistRun", Run},
                                                            {"FistAttackCharge", AttackCharge},
                                                            {"FistAttackStrike", AttackStrike},
                                                            {"FistAttackCooldownIdle", AttackCooldownIdle},
                                                            {"FistAttackCooldownWalk", AttackCooldownWalk},
                                                            {"FistAimWalk", AimWalk},
                                                            {"FistAimIdle", AimIdle},
                                                            {"FistFall", Fall},
                                                            {"FistRevived", Revived},
                                                            {"FistDamaged", Damaged},
                                                            {"FistReviving", Reviving},
                                                            {"FistFallen", Fallen},
                                                            {"FistParry", Parry}};
  for (const auto& [name, clip] : clips) animator.SetOverride(name, clip);
}

const PlayerAnimationSet* PlayerAnimationMapper::GetAnimationForWeapon(int weaponId) const {
  const auto* weapon = FindLast(CategoryForWeapon, weaponId, &WeaponCategory::WeaponId);
  if (!weapon) core::Loggers::Game.Info("Could not find category animations for weapon {0}", weaponId);
  // A weapon 12 without an entry is looked up as category 0, which gives a set as long as some
  // record has that number.
  const auto* category =
      FindLast(WeaponCategories, weapon ? weapon->CategoryId : 0, &PlayerAnimationMap::CategoryId);
  return category ? &category->Clips : nullptr;
}

}  // namespace nimbrel::vexmoor::gameplay
