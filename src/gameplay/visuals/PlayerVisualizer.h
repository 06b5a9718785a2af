#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/events/VornEvent.h"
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
  // Of the ring below it.
  Color BaseColor{1};

  // In degrees, counter-clockwise from the right.
  static float GetRotationFromState(const vexmoorcore::VornPlayerState& state) {
    return static_cast<float>(state.Rotation) / 64 * 360;
  }
  void Bind(vexmoorcore::VornPlayer& player);
  void Hide();
  // The match begins: it falls in at the end of the count-down.
  void SetupStartRespawn();
  void ServerKilledEvent(const vexmoorcore::VornPlayerKilledEvent& event);
  void ServerExecuteEvent();
  void ServerReviveEvent();
  void ServerRespawnEvent(const vexmoorcore::VornPlayerRespawnEvent& event);
  bool IsDrawn() const;
  // Falling in, or waiting to.
  bool InRespawnAnimation() const;
  AudioSource* GetAudioSource() const;
};

// Its visuals are refreshed by the match, while their players are near, and stay with them to the end.
class PlayerVisualizerPool : public VisualizerPool<PlayerVisualizer, vexmoorcore::VornPlayer> {
 protected:
  VisualizerKey KeyOf(vexmoorcore::VornPlayer* player) const override {
    return VisualizerKey::OfId(player->GetId());
  }
  void RefreshVisualizer(PlayerVisualizer& visual, vexmoorcore::VornPlayer* player) override {
    if (player && visual.Player != player) visual.Bind(*player);
  }
  bool AutoPostSimulationUpdate() const override { return false; }
};

}  // namespace nimbrel::vexmoor::gameplay
