#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/visuals/EffectVisualizer.h"

namespace nimbrel::vexmoor::gameplay {

// Everything that is drawn and heard of one player.
class PlayerVisualizer : public Visualizer {
 public:
  vexmoorcore::VornPlayer* Player = nullptr;
  // The local one.
  bool MainPlayer = false;
  Handle<Node> FloatingAbovePlayer;
  Handle<EffectVisualizer> LastAttackVisualizer;

  // In degrees, counter-clockwise from the right.
  static float GetRotationFromState(const vexmoorcore::VornPlayerState& state) {
    return static_cast<float>(state.Rotation) / 64 * 360;
  }
  bool IsDrawn() const;
  AudioSource* GetAudioSource() const;
};

}  // namespace nimbrel::vexmoor::gameplay
