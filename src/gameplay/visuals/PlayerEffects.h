#pragma once
#include "gameplay/visuals/PlayerVisualizer.h"

namespace nimbrel::vexmoor::gameplay {

// What a player's way through the world shows and sounds: dust, splashes, rustling, footprints, what the
// storm and stealth do; and what is left of it.
class PlayerEffects {
 public:
  explicit PlayerEffects(PlayerVisualizer& player);

  void Update(const vexmoorcore::VornPlayerState& state, bool withinHypervision);
  void CheckStealthGear(const vexmoorcore::VornPlayerState& state);
  void StopAudio();
  // It is hidden: nothing that follows it goes on.
  void End();
  void ExplodeIntoGibs(Vector2 position, Vector2 direction, int killerWeapon);

 private:
  void Footstep(const Handle<Node>& foot);
  void RaiseDust(const vexmoorcore::VornPlayerState& state);
  void CheckStorm(const vexmoorcore::VornPlayerState& state);
  void CheckAmbientSound();

  PlayerVisualizer& _player;
  Handle<EffectVisualizer> _outInStorm, _hypervisionDetected;
  double _nextAmbientCheck = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
