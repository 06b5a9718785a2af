#pragma once
#include "gameplay/effects/ShownPlayer.h"
#include "gameplay/effects/VisualizerPool.h"
#include "platform/draw/Canvas.h"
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

  void Bind(const ShownPlayer& player);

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
  const ShownPlayer* _player = nullptr;
  bool _isOver = false;
  float _shown = 0;  // 0 to 1: it grows and shrinks
  int _maxDrownCounter = -1, _lastHealth = 0;
};

class DeathBarPool : public VisualizerPool<DeathBarVisualizer, const ShownPlayer> {
 protected:
  void RefreshVisualizer(DeathBarVisualizer& bar, const ShownPlayer* player) override {
    if (player) bar.Bind(*player);
  }
};

}  // namespace nimbrel::vexmoor::gameplay
