#pragma once
#include <map>
#include <vector>

#include "engine/hux/core/HuxEvent.h"
#include "engine/hux/math/Vector2D.h"
#include "gameplay/match/ShownMatch.h"

namespace nimbrel::vexmoorcore {
class VornEntity;
class VornHouse;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::hux {
class HuxTileContainer;
}

namespace nimbrel::vexmoor::gameplay {

class LootVisualizerPool;
class MobUiHealthPool;
class MobVisualizerPool;
class PlayerUiHealth;
class PlayerUiHealthPool;
class PlayerVisualizer;
class PlayerVisualizerPool;
class StormVisualizer;
class VisualizerBulkUpdater;

// Decides which entity of the match has a visual. Players and mobs have theirs from their creation on; loot
// and gear only while they are near.
class EntityPresenter : public Component {
 public:
  static inline Handle<EntityPresenter> Instance;

  Handle<PlayerVisualizerPool> PlayerVisualizerPooler;
  Handle<MobVisualizerPool> MobVisualizerPooler;
  Handle<LootVisualizerPool> LootPool;
  Handle<PlayerUiHealthPool> HpInWorldPooler;
  Handle<MobUiHealthPool> MobHealthBarPool;
  // In the corner, one for each team mate.
  std::vector<Handle<PlayerUiHealth>> HealthControllers;
  Handle<gameplay::StormVisualizer> StormVisualizer;
  Handle<VisualizerBulkUpdater> BulkUpdater;

  void OnWake() override;

  void OnBodyCreated(const hux::HuxEvent<vexmoorcore::VornEntity>& event);
  void OnBodyDeleted(const hux::HuxEvent<vexmoorcore::VornEntity>& event);
  // All once after each frame that is shown, in this order.
  void UpdateVisualizerCaches();
  void ManuallyUpdateOnlyOnScreenEntities();
  void UpdateHealthBars();

  bool IsEntityOnScreen(const vexmoorcore::VornEntity& entity) const;
  bool IsEnemyOnScreen() const { return _enemyOnScreen; }

  // Null for a player that has none yet.
  PlayerVisualizer* GetPlayerVisualizer(const vexmoorcore::VornPlayer& player) const;
  PlayerVisualizer* GetPlayerVisualizer(int playerId) const;
  PlayerUiHealth* GetHpInWorld(int playerId) const;
  const vexmoorcore::VornHouse* GetHouse(const hux::HuxTileGroup* group) const;

  static constexpr auto Fields() {
    using E = EntityPresenter;
    using describe::Field;
    return describe::List(
        Field("PlayerVisualizerPooler", &E::PlayerVisualizerPooler),
        Field("MobVisualizerPooler", &E::MobVisualizerPooler), Field("LootPool", &E::LootPool),
        Field("HpInWorldPooler", &E::HpInWorldPooler), Field("MobHealthBarPool", &E::MobHealthBarPool),
        Field("HealthControllers", &E::HealthControllers), Field("StormVisualizer", &E::StormVisualizer));
  }

 private:
  // With its bars, if it is of the own team.
  void AddPlayer(vexmoorcore::VornPlayer& player);
  void UpdateGear(vexmoorcore::VornEntity& entity);
  void ReleaseOffScreen(vexmoorcore::VornEntity& entity);

  std::vector<vexmoorcore::VornEntity*> _entitiesOnScreen, _lastOnScreen;
  std::vector<const hux::HuxTileGroup*> _seeThrough;  // bushes
  std::map<const hux::HuxTileGroup*, const vexmoorcore::VornHouse*> _houseMap;
  std::map<int, PlayerUiHealth*> _hpInWorld;
  bool _enemyOnScreen = false;
};

inline EntityPresenter& Entities() {
  return *EntityPresenter::Instance;
}

}  // namespace nimbrel::vexmoor::gameplay
