#pragma once
#include <optional>
#include <string_view>

#include "gameplay/visuals/PlayerVisualizer.h"

namespace nimbrel::vexmoor::gameplay {

class PlayerUiHealth;

// How a player moves: the animator's parameters from its state, its face and posture, how it falls, bursts,
// and drops in from above.
class PlayerAnimation {
 public:
  // Frames of the drop, and of getting up at its end.
  static constexpr int FallFrames = 20, GetUpFrames = 42;

  explicit PlayerAnimation(PlayerVisualizer& player) : _player(player) {}

  // Out of the match until it returns: nothing but its place is followed.
  bool WaitForRespawn = false;
  // Whoever comes back without an event, as in a match without an end. News of a death may overtake the state
  // that shows it: only a later one can tell of a return.
  bool HasReturned(const vexmoorcore::VornPlayerState& state) const;

  void Update(const vexmoorcore::VornPlayerState& state);
  void UpdateFace(const vexmoorcore::VornPlayerState& state);
  void RefreshAnimationOverrides(const vexmoorcore::VornPlayerState& state);
  void Trigger(std::string_view name);

  // Once a frame, with where it looks in degrees, and at whom.
  void UpdatePosture(float facing, const std::optional<Vector2>& lookAt);

  void OnKilled(const vexmoorcore::VornPlayerKilledEvent& event);
  // The player drops from above right after `start` and stands at `end`; before, it isn't seen.
  void BeginFallIn(int start, int end, bool showsMarker);
  bool IsFallingIn() const { return _end != 0; }
  void UpdateDeathAndReturn();
  // It lies there, and will burst.
  bool HasBody() const { return _hasQueuedGibs; }
  // The player can't be seen any more.
  void End();

 private:
  Animator* Anim() const;
  PlayerUiHealth* OwnBar() const;
  void ResetTriggers();
  void Fall();
  void UpdateFallIn(int frame);
  void EndFallIn();
  void TurnModel(float degrees, float share);

  PlayerVisualizer& _player;
  const PlayerAnimationSet* _lastSetAnimation = nullptr;
  float _hurtWeight = 0;

  int _start = 0, _end = 0;
  bool _hasLanded = false, _hasSounded = false;
  Vector3 _restPosition{0}, _restShadow{1};
  bool _knowsRest = false;
  Handle<EffectVisualizer> _respawnMarker, _dying;

  int _killedFrame = 0, _toldFrame = 0;
  bool _hasQueuedGibs = false;
  int _killerWeapon = 0;
  Vector2 _killPosition{0}, _killDirection{0, 1};
};

}  // namespace nimbrel::vexmoor::gameplay
