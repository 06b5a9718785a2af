#pragma once
#include "engine/vexmoorcore/state/VornPlayerState.h"
#include "platform/draw/Renderer.h"
#include "utils/Common.h"

namespace nimbrel::vexmoorcore {
class VornPlayer;
}

namespace nimbrel::vexmoor::gameplay {

class PlayerVisualizer;

// Tells the local player how long until the next blow: the part of the ring around its feet that is still to
// wait for is dark, and gives way clockwise. Its material is Materials/Match/Cooldown.
class PlayerCircleIndicator : public Component {
 public:
  // What is left of the wait: 1 from the press on, 0 when a blow is possible.
  float GetFill(const vexmoorcore::VornPlayer& player, const vexmoorcore::VornPlayerState& state, int frame);

  void OnStart() override;
  void OnLateFrame() override;
  static constexpr auto Fields() { return describe::List(); }

 private:
  Handle<PlayerVisualizer> _player;
  Handle<SpriteRenderer> _sprite;
  // Of the last attack: its end, and how far away that was when it began.
  int _maxAttackFrame = 0, _lastDurationInFrames = 1;
};

}  // namespace nimbrel::vexmoor::gameplay
