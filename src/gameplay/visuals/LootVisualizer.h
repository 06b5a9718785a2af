#pragma once
#include "engine/vexmoorcore/entity/VornLoot.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/effects/VisualizerPool.h"
#include "platform/audio/Audio.h"
#include "platform/draw/Particles.h"

namespace nimbrel::vexmoor::gameplay {

// An item on the ground. A new one pops out of what it was in, spins, bounces once and settles; its rarity
// pulses around it.
class LootVisualizer : public Visualizer {
 public:
  Handle<SpriteRenderer> Icon, Shadow, RarityGlow;
  // Around the icon, which lies on it and moves with it.
  Handle<SpriteRenderer> Line;
  // From the rarity 1 on.
  std::vector<Handle<ParticleSystem>> RarityParticles;
  // As many dots below the item as it is rare, for whoever doesn't tell the colours apart.
  Handle<SpriteRenderer> RarityMark;
  std::vector<SpriteAsset> RarityMarks;

  void Bind(vexmoorcore::VornLoot& loot);
  vexmoorcore::VornLoot* Loot() const { return _loot; }
  // Flies in from the shrine, unless it has landed already.
  void DoMoveFromShrineAnimation(Vector2 shrine);

  void PostSimulationUpdate() override;
  bool ShouldRecycle() const override;
  void OnRecycle() override;
  void OnWake() override;
  void OnFrame() override;

  // Where the icon is in a frame after the drop, with so many turns, so high and that way around.
  struct Pose {
    float Height = 0, Scale = 0, Degrees = 0;
  };
  static Pose GetPose(int frame, int spins, float height, float direction);

  static constexpr auto Fields() {
    using L = LootVisualizer;
    using describe::Field;
    return describe::List(Field("Icon", &L::Icon), Field("Line", &L::Line), Field("Shadow", &L::Shadow),
                          Field("RarityGlow", &L::RarityGlow), Field("RarityParticles", &L::RarityParticles),
                          Field("RarityMark", &L::RarityMark), Field("RarityMarks", &L::RarityMarks));
  }

 private:
  static constexpr int SkipFrames = 6, FirstBounce = 18, TotalFrames = 30;
  void SetWeaponIcon();
  void ShowIcon(bool isShown);
  void StopRarityParticles();

  vexmoorcore::VornLoot* _loot = nullptr;
  bool _playedSound = false, _startedParticles = false, _usesRarityParticles = false;
  int _randomSpins = 1, _rarity = 0;
  float _randomSpinHeight = 1, _randomSpinDir = 1, _pulseTimer = 0;
  Color _from{1}, _to{1};
  const hux::HouseTileGroup* _house = nullptr;
};

class LootVisualizerPool : public VisualizerPool<LootVisualizer, vexmoorcore::VornLoot> {
 protected:
  void RefreshVisualizer(LootVisualizer& visual, vexmoorcore::VornLoot* loot) override {
    if (loot && visual.Loot() != loot) visual.Bind(*loot);
  }
};

}  // namespace nimbrel::vexmoor::gameplay
