#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoor::gameplay {

// What a player's state means for whoever looks at it. Nothing of the engine layer is in here.
struct VisualState {
  hux::Vector2D Position;
  bool IsAlive = true;    // still in the match
  bool IsFallen = false;  // knocked out
  bool IsAiming = false, IsWalking = false, IsRunning = false, IsStunned = false, IsStealthed = false;
  bool HasDpadInput = false;
  bool IsRespawning = false;

  // The attack that is shown, its timer, and how far it is.
  bool IsAttacking = false;
  int AttackId = 0, AttackCounter = 0;
  bool IsAttackInCharge = false, IsAttackInStrike = false, IsAttackInCooldown = false;
  // What is in the hand: the slot's item.
  int WeaponIndexToShow = 0;

  hux::VornTileType OnTile{};
  const hux::HuxTileGroup* Brush = nullptr;
  const hux::HouseTileGroup* House = nullptr;

  bool InWater() const {
    return OnTile == hux::VornTileType::ShallowWater || OnTile == hux::VornTileType::DeepWater;
  }
  // An attack begins between the two.
  bool BeginsAttackAfter(const VisualState& before) const {
    return IsAttacking &&
           (!before.IsAttacking || before.AttackId != AttackId || before.AttackCounter < AttackCounter);
  }

  // `isGhost` for who is out of the match and still drawn.
  static VisualState From(const vexmoorcore::VornPlayer& player, const vexmoorcore::VornPlayerState& state,
                          int frame, const vexmoorcore::VornInput* lastInput, bool isGhost);
  // Gear and abilities stay in the hand until so many frames into their cooldown.
  static constexpr int VisibleAfterUseFrames = 5;
  static bool CheckAttackCooldown(const vexmoorcore::VornPlayer& player,
                                  const vexmoorcore::VornPlayerState& state, int frame, int slot,
                                  int tolerance);
};

// On its feet with the last fifth of its health.
bool IsHurt(const vexmoorcore::VornPlayer& player, const vexmoorcore::VornPlayerState& state);
bool IsStealthed(const vexmoorcore::VornPlayerState& state);
bool HasSpeed(const vexmoorcore::VornPlayerState& state);
// The rarest weapons have one.
bool HasLightningRune(const vexmoorcore::VornPlayer& player, const vexmoorcore::VornPlayerState& state);

}  // namespace nimbrel::vexmoor::gameplay
