/*
 * Fills a new session with the things that stand in its level: crates, breakables, houses, the
 * storm and key shrines. SetupWorld runs the steps, which share _entityIdGenerator and _random, so
 * an extra entity or draw in one step shifts what the later ones get. Entities are given their
 * session first and are then registered in the lists, maps and trees by which the session finds
 * them.
 */
#include <map>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornHouse.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

// The order in which the world is made fixes the ids and the random draws, on both sides alike.
void VornSession::SetupWorld() {
  SetupLootCrates();
  CreateBreakables();
  CreateHouses();
  CreateStorm();
  CreateShrines();
}

void VornSession::AddToStaticTree(VornEntity& entity, const Vector2D& position, Fixed halfSize) {
  _staticObjectsTree.AddEntity(&entity, position.X, position.Y, halfSize, halfSize);
}

void VornSession::SetupLootCrates() {
  _activeLootNodes = _levelConfig->LootNodes.Get(_random);
  // Made before the loop, while the generator still stands at the first crate's id, and after the
  // nodes are drawn, since their number decides how many crates follow. With the generator at 10
  // and three nodes, the crates get 10, 11 and 12.
  _lootConfiguration = std::make_unique<VornLootConfiguration>(_activeLootNodes, *_config, _random,
                                                               _entityIdGenerator, *_gameModeConfig);
  for (std::size_t i = 0; i < _activeLootNodes.size(); ++i) {
    AddBreakable(NewEntity<VornLootContainer>(_entityIdGenerator++, _frameCounter, *_lootConfiguration));
  }
}

void VornSession::CreateBreakables() {
  _breakableConfiguration =
      std::make_unique<VornBreakableConfiguration>(_levelConfig->LevelTiles, _entityIdGenerator);
  for (int i = 0; i < _breakableConfiguration->GetCount(); ++i) {
    AddBreakable(NewEntity<VornBreakable>(_entityIdGenerator++, _frameCounter, *_breakableConfiguration));
  }
}

void VornSession::AddBreakable(IVornBreakable& breakable) {
  breakable.SetSessionAndConfig(*this);
  AddEntity(breakable, 0);
  breakable.StoreCurrentState(0);
  PostCreated(breakable, breakable.GetId());
  const Vector2D& position = breakable.GetPosition();
  // Half a tile to each side makes a square one tile wide; houses and shrines pass One and take
  // two tiles.
  AddToStaticTree(breakable, position, FixedMath::Half);
  // Path searches have their own record of obstacles, so the tree entry alone would not tell them
  // of this one.
  _pathRequests.AddCollisionNode(FixedMath::ToInt(position.X), FixedMath::ToInt(position.Y));
}

void VornSession::CreateHouses() {
  for (const HouseTileGroup& group : _levelConfig->LevelTiles.HouseTileGroup.GetAllGroups()) {
    auto& house =
        NewEntity<VornHouse>(_entityIdGenerator++, _frameCounter, group, group.GetAverageCoordinate(true));
    house.SetSessionAndConfig(*this);
    AddEntity(house, 0);
    // The key is the group's address, so a look-up needs this very group and not an equal copy.
    _houseMap[&group] = &house;
    if (house.HasSpatialPosition()) {
      // A house without a position still exists and can be found through its group, but not
      // through the tree.
      AddToStaticTree(house, house.GetSpatialPosition(0), FixedMath::One);
    } else {
      Console::Line("No pos for house? {0}", house.GetId());
    }
    if (group.GetDoorGroups().empty()) Console::Line("House {0} has no doors?", house.GetId());
    house.StoreCurrentState(0);
    PostCreated(house, house.GetId());
  }
}

// The storm is everywhere: it stands in no tree, and nobody asks for it by its id.
void VornSession::CreateStorm() {
  // The storm uses up an id even so, and the shrines' ids follow it.
  _storm = &NewEntity<VornEyeOfTheStorm>(_entityIdGenerator++);
  _storm->SetSessionAndConfig(*this);
  _allEntities.push_back(_storm);
  PostCreated(*_storm, 0);
}

// Ordinary shrines belong to the rules, but only those that take keys stand in a match.
void VornSession::CreateShrines() {
  for (const ShrineConfig& config : _levelConfig->KeyShrineConfigs) {
    const int id = _entityIdGenerator++;
    // Draws from the shared random source, so the order of KeyShrineConfigs affects which loot
    // each shrine gets.
    auto loot = _config->CreateShrineLoots(config, _random, true, *_gameModeConfig);
    auto& shrine = NewEntity<VornKeyShrine>(id, config, std::move(loot), 0);
    shrine.SetSessionAndConfig(*this);
    shrine.StoreCurrentState(0);
    _allEntities.push_back(&shrine);
    _activeShrines.push_back(&shrine);
    AddEntityToMap(shrine);
    // Keyed by the config's address, the same kind of pointer that LevelConfig::TileToShrine
    // holds, so a tile can lead to its config and on to the shrine entity.
    _shrineLinks[&config] = &shrine;
    AddToStaticTree(shrine, config.ShrineCenter, FixedMath::One);
  }
}

}  // namespace nimbrel::vexmoorcore
