#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/visuals/VisualizerPool.h"
#include "platform/ui/Canvas.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {

// Over a player in deep water: how long until it takes harm. Once it has, the bar stays empty until the
// player is out.
class DeathBarVisualizer : public Visualizer {
 public:
  Handle<Image> ForegroundBar;
  Handle<CanvasGroup> Group;
  // Shakes when the player is hurt.
  Handle<Node> Anchor;
  Vector3 BarWorldOffset{0, 3.7f, 0};

  void Bind(vexmoorcore::VornPlayer& player);

  void PostSimulationUpdate() override;
  bool ShouldRecycle() const override { return _isOver && _shown <= 0; }
  void OnFrame() override;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    using D = DeathBarVisualizer;
    using describe::Field;
    return describe::List(Field("ForegroundBar", &D::ForegroundBar), Field("Group", &D::Group),
                          Field("Anchor", &D::Anchor), Field("BarWorldOffset", &D::BarWorldOffset));
  }

 private:
  const vexmoorcore::VornPlayer* _player = nullptr;
  bool _isOver = false;
  float _shown = 0;  // 0 to 1: it grows and shrinks
  int _maxDrownCounter = -1, _lastHealth = 0;
};

class DeathBarPool : public VisualizerPool<DeathBarVisualizer, vexmoorcore::VornPlayer> {
 protected:
  void RefreshVisualizer(DeathBarVisualizer& bar, vexmoorcore::VornPlayer* player) override {
    if (player) bar.Bind(*player);
  }
};

}  // namespace nimbrel::vexmoor::gameplay
