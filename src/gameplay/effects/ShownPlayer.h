#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/effects/Visualizer.h"
#include "platform/audio/Audio.h"

namespace nimbrel::vexmoor::gameplay {

// What effects need to know of somebody who is drawn: whose picture it is, where, and its voice.
class ShownPlayer : public Visualizer {
 public:
  vexmoorcore::VornPlayer* Player = nullptr;
  bool MainPlayer = false;    // the local one
  Handle<AudioSource> Voice;  // all that is heard of it but its steps

  virtual bool IsDrawn() const = 0;
  AudioSource* GetAudioSource() const { return Voice.Get(); }

  // In degrees, counter-clockwise from the right.
  static float GetRotationFromState(const vexmoorcore::VornPlayerState& state) {
    return static_cast<float>(state.Rotation) / 64 * 360;
  }
};

}  // namespace nimbrel::vexmoor::gameplay
