#pragma once
#include <optional>

#include "gameplay/effects/CircleVisualizer.h"
#include "gameplay/visuals/PlayerVisualizer.h"

namespace nimbrel::vexmoor::gameplay {

// What a player holds and aims at: the item in the hand and what its use shows; for the local player also the
// cone, circles and arc of its aim, the mark on a locked target, and the ring that answers each press at
// once.
class PlayerAim {
 public:
  explicit PlayerAim(PlayerVisualizer& player) : _player(player) {}

  void UpdateWeaponAndGear(const vexmoorcore::VornPlayerState& state);
  void EndGearInHand();
  // The player can't be seen any more.
  void End();
  // The local player's input has just been made.
  void OnInputSubmitted(const vexmoorcore::VornInput& input, Vector2 move, bool isPadHeld);

  // Once a frame.
  void UpdateAiming();
  // Where the model looks, in degrees; and at whom.
  float GetFacing() const { return _facing; }
  const std::optional<Vector2>& GetLookAt() const { return _lookAt; }
  // What is thrown leaves the hand, which is empty until something else comes into it.
  void HideWeapon() { _hidesWeapon = true; }

 private:
  struct Cone {
    float Width = 0, Length = 0;
  };
  Cone GetCone(int slot, const vexmoorcore::VornPlayerState& state) const;
  void ShowCone(int slot, float angle, float cutOff, Color color);
  void ShowCircles(int slot, float angle, float strength, Color color);
  void RemoveCircles();
  void ShowCharge(const vexmoorcore::VornPlayerState& state);
  void UpdateSyrup(const vexmoorcore::VornPlayerState& state);
  void UpdateItemInHand(const vexmoorcore::VornPlayerState& state);
  Vector3 GetRunePosition(int weapon) const;
  void UpdateTargetLock();
  void HideTargetLock();
  // The mark takes the place of its ring. Null: nobody is locked.
  void TakeRing(PlayerVisualizer* target);
  void UpdateRing();

  PlayerVisualizer& _player;
  Handle<EffectVisualizer> _gearInHand;
  int _itemInHand = 0;
  bool _hidesWeapon = false;
  bool _isStuck = false;  // in syrup that is shown
  float _facing = 0;
  std::optional<Vector2> _lookAt;
  Handle<PlayerVisualizer> _lastTargetLock;
  int _lockedId = -1;
  Handle<CircleVisualizer> _range, _target, _trajectory;
  int _circledItem = 0;

  // Of the local player's inputs.
  vexmoorcore::VornInput _input, _prevInput;
  bool _pressed = false, _released = false;
  int _releasedAtFrame = 0;
  // What is aimed with, and what was let go and will charge as soon as the match knows of it; -1 for none.
  int _aimedSlot = -1, _chargedSlot = -1;
  float _aimedAngle = 0;
  bool _isBrokenOff = false;
  double _redUntil = 0;
  Vector3 _ringSize{0};
};

}  // namespace nimbrel::vexmoor::gameplay
