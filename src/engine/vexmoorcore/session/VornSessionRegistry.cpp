#include <algorithm>

#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "engine/vexmoorcore/entity/gear/GearFactory.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"
#include "engine/vexmoorcore/session/SetupEntity.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

namespace {
// Loot within this squared distance is too close for another item.
constexpr Fixed LootSqrDistance = 98304;
constexpr Fixed LootSearchHalfSize = 4 * FixedMath::One;
// The wider the search, the further off: each round adds five tenths of a tile.
constexpr int LootPlacementRounds = 5;
}  // namespace

VornPlayer& VornSession::CreatePlayer(const PlayerSetup& setup) {
  const VornPlayerInfo& info = setup.Info;
  auto& player = NewEntity<VornPlayer>(_entityIdGenerator++, _frameCounter);
  const bool authoritative = _server && !_isReplaying;
  if (authoritative) player.SetRecording();

  const AnimalConfig& animals = _config->AnimalConfig;
  player.PlayedAnimal = animals.GetAnimal(info.Avatar);
  if (!player.PlayedAnimal) player.PlayedAnimal = animals.GetDefaultAnimal();
  player.Info = info;
  player.Info.Level = std::min(info.Level, static_cast<int>(player.PlayedAnimal->LevelModifiers.size()) - 1);
  player.SetSessionAndConfig(*this);

  _players.push_back(&player);
  const auto team = static_cast<std::size_t>(std::max(info.Team, 0));
  if (_playersPerTeam.size() <= team) _playersPerTeam.resize(team + 1);
  player.SetTeamMemberIndex(static_cast<int>(_playersPerTeam[team].size()));
  _playersPerTeam[team].push_back(&player);
  if (team == 0 && _onboardingGame && player.GetMyTeamMemberIndex() == 0) player.SetOnboardingMainPlayer();

  VornPlayerState state;
  state.Team = info.Team;
  state.PrimaryWeapon = _config->StartPrimaryWeapon;
  state.SecondaryWeapon = _config->StartSecondaryWeapon;
  state.SecondaryWeaponAmmo = _config->StartSecondaryAmmo;
  state.InvulnerableTimer = _config->CountDownFrames;
  state.Position = info.SpawnPosition;
  state.Rotation = 48;  // towards the camera
  state.Health = _config->GetMaxHealth(player);
  player.ForceSetState(state, 0);
  AddEntity(player, 0);
  PostCreated(player, player.GetId());
  player.StoreState(_frameCounter, state);

  player.Quests = FormatQuests(setup.CurrentQuests);
  if (setup.DailyGachaQuest) {
    auto daily = FormatQuests({setup.DailyGachaQuest, 1});
    if (!daily.empty()) player.DailyGachaQuest = std::make_unique<Quest>(std::move(daily.front()));
  }
  if (authoritative) _questTracker->AddTrackersForPlayer(player, *this);
  return player;
}

// Quests that this side's file doesn't know are left out.
std::vector<Quest> VornSession::FormatQuests(std::span<const Quest::Progression> progressions) const {
  std::vector<Quest> quests;
  for (const Quest::Progression& progression : progressions) {
    if (const Quest::Definition* definition = _questConfig->GetQuestDefinition(progression.questId)) {
      quests.push_back({definition, progression});
    }
  }
  return quests;
}

VornLoot* VornSession::CreateLoot(LootState& startState, int offset, int id, bool serverAuthored) {
  if (_server) id = _entityIdGenerator++;
  if (!serverAuthored) return nullptr;
  if (_server) startState.Position = FindFreeSpotForLoot(startState.Position, offset);
  auto& loot = NewEntity<VornLoot>(id, _frameCounter - offset);
  SetupEntityInSession(loot, startState, offset, serverAuthored);
  return &loot;
}

Vector2D VornSession::FindFreeSpotForLoot(const Vector2D& wanted, int offset) {
  const auto& others = GetEntitiesNearby(wanted.X, wanted.Y, LootSearchHalfSize, LootSearchHalfSize, offset,
                                         HuxLayer::LootMask, _getEntitiesSecondary);
  const auto tooClose = [&](const Vector2D& spot) {
    return std::any_of(others.begin(), others.end(), [&](const VornEntity* loot) {
      return loot->GetSpatialPosition(offset).SqrDistance(spot) < LootSqrDistance;
    });
  };
  const auto reachable = [&](const Vector2D& spot) {
    const int x0 = FixedMath::ToInt(wanted.X), y0 = FixedMath::ToInt(wanted.Y);
    const int x1 = FixedMath::ToInt(spot.X), y1 = FixedMath::ToInt(spot.Y);
    return HuxTileCollider::GetCollisionTilesAlongBresenhamLine(x0, y0, x1, y1, _levelConfig->LevelTiles) ==
               0 &&
           HuxTileCollider::GetCollisionTilesAlongBresenhamLine(x0, y0, x1, y1,
                                                                _pathRequests.GetBlockedPoints()) == 0;
  };

  Vector2D spot = wanted;
  for (int round = 1; round <= LootPlacementRounds; ++round) {
    if (!tooClose(spot) && reachable(spot)) return spot;
    const int tenths = round * 5;
    const int dx = _random.NextInt(2 * tenths) - tenths;
    const int dy = _random.NextInt(2 * tenths) - tenths;
    spot = wanted + Vector2D(dx * FixedMath::OneTenth, dy * FixedMath::OneTenth);
  }
  return wanted;
}

void VornSession::QueueLoot(const DeathLoot& loot, int framesFromNow, int offset) {
  _queuedLoot.push_back({loot, framesFromNow + _frameCounter - offset});
}

void VornSession::FlushQueuedLoot() {
  for (std::size_t i = _queuedLoot.size(); i-- > 0;) {
    if (_queuedLoot[i].SpawnFrame > _frameCounter) continue;
    const QueuedLoot due = _queuedLoot[i];
    _queuedLoot.erase(_queuedLoot.begin() + static_cast<std::ptrdiff_t>(i));
    for (LootState state : due.Loot) CreateLoot(state, 0, 0, true);
  }
}

void VornSession::CreateGearEntity(int gearType, const GearStartState& startState, int offset) {
  if (!_server) return;
  const int id = _entityIdGenerator++;
  const bool created = VisitGearKind(gearType, [&](auto kind) {
    using Gear = typename decltype(kind)::Type;
    const auto* state = std::get_if<typename Gear::StateType>(&startState);
    if (!state) return;
    SetupEntityInSession(NewEntity<Gear>(id, _frameCounter - offset, gearType), *state, offset, true);
  });
  if (!created) Console::Line("Missing gear type {0} to create", gearType);
}

void VornSession::AddEntity(VornEntity& entity, int offset) {
  _allEntities.push_back(&entity);
  AddEntityToMap(entity);
  if (entity.IsSpatial()) _spatialEntities.push_back(&entity);
  if (HuxLayer::CheckCollisionBetween(HuxLayer::DynamicObjectMask, entity.GetEntityIndex())) {
    _dynamicEntities.push_back(&entity);
    AddDynamicObjectToQuadTree(entity, offset);
    _quadTreeFrame = -1;  // a tree made anew has it in another order
  }
}

void VornSession::AddEntityToMap(VornEntity& entity) {
  const auto id = static_cast<std::size_t>(entity.GetId());
  if (id >= _entityMap.size()) _entityMap.resize(id + 1);
  if (_entityMap[id]) Console::Line("Overwriting entity map with id {0}: {1}", id, entity.ToString());
  _entityMap[id] = &entity;
}

void VornSession::RemoveEntity(VornEntity& entity, bool rewinded) {
  if (std::erase(_allEntities, &entity) == 0) return;  // gone already
  std::erase_if(_mobs, [&](const VornMob* mob) { return mob == &entity; });
  std::erase(_spatialEntities, &entity);
  std::erase(_dynamicEntities, &entity);
  if (GetEntityWithId(entity.GetId()) == &entity) {
    _entityMap[static_cast<std::size_t>(entity.GetId())] = nullptr;
  }
  _dynamicObjectsTree.RemoveEntity(&entity);
  if (rewinded) {
    // The creation never was, so its id is free again.
    --_entityIdGenerator;
    Console::Line("Rewind Removing entity id {0} at frame {1}", entity.GetId(), _frameCounter);
  }
  _removed.push_back({&entity, _frameCounter - _unseenFrames});
  AddEventToFlush({HuxEventType::DestroyObject, _frameCounter, entity.GetEntityType(), GetGearTypeOf(entity),
                   entity.GetId(), &entity, rewinded});
}

void VornSession::PostCreated(VornEntity& entity, int id) {
  AddEventToFlush({HuxEventType::CreateObject, _frameCounter, entity.GetEntityType(), GetGearTypeOf(entity),
                   id, &entity});
}

std::vector<VornEntity*>& VornSession::GetEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight,
                                                         int offset, int mask,
                                                         std::vector<VornEntity*>& found) {
  found.clear();
  _staticObjectsTree.GetSettledEntities(x, y, halfWidth, halfHeight, found, mask);
  _dynamicObjectsTree.GetEntities(x, y, halfWidth, halfHeight, found, offset, mask);
  return found;
}

void VornSession::GetEntitiesBetweenFrames(const Vector2D& position, Fixed halfWidth, Fixed halfHeight,
                                           int mask, std::vector<VornEntity*>& found) {
  found.clear();
  _staticObjectsTree.GetSettledEntities(position.X, position.Y, halfWidth, halfHeight, found, mask);
  _dynamicObjectsTree.GetSettledEntities(position.X, position.Y, halfWidth, halfHeight, found, mask);
}

std::vector<VornEntity*>& VornSession::GetEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight,
                                                         int offset, int mask) {
  return GetEntitiesNearby(x, y, halfWidth, halfHeight, offset, mask, _getEntities);
}

std::vector<VornEntity*>& VornSession::GetStaticEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth,
                                                               Fixed halfHeight, int mask) {
  _getEntities.clear();
  _staticObjectsTree.GetSettledEntities(x, y, halfWidth, halfHeight, _getEntities, mask);
  return _getEntities;
}

std::vector<VornEntity*>& VornSession::GetDynamicEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth,
                                                                Fixed halfHeight, int offset, int mask) {
  _getEntities.clear();
  _dynamicObjectsTree.GetEntities(x, y, halfWidth, halfHeight, _getEntities, offset, mask);
  return _getEntities;
}

VornEntity* VornSession::GetStaticEntityAt(Fixed x, Fixed y, int offset, int mask) {
  const auto& found = GetStaticEntitiesNearby(x, y, FixedMath::One, FixedMath::One, mask);
  const auto at = std::find_if(found.rbegin(), found.rend(), [&](const VornEntity* entity) {
    return entity->GetSpatialPosition(offset) == Vector2D(x, y);
  });
  return at == found.rend() ? nullptr : *at;
}

VornPlayer* VornSession::GetPlayer(int id) const {
  return AsPlayer(GetEntityWithId(id));
}

VornEntity* VornSession::GetEntityWithId(int id) const {
  return id >= 0 && id < static_cast<int>(_entityMap.size()) ? _entityMap[static_cast<std::size_t>(id)]
                                                             : nullptr;
}

VornHouse* VornSession::GetHouseEntity(const HuxTileGroup* house) const {
  const auto found = _houseMap.find(house);
  return found == _houseMap.end() ? nullptr : found->second;
}

VornShrine* VornSession::GetShrineAt(Fixed x, Fixed y) const {
  const auto config =
      _levelConfig->TileToShrine.find(CoordinateToSingle(FixedMath::ToInt(x), FixedMath::ToInt(y)));
  if (config == _levelConfig->TileToShrine.end()) return nullptr;
  const auto shrine = _shrineLinks.find(config->second);
  if (shrine != _shrineLinks.end()) return shrine->second;
  Console::Line("Could not find active shrine, but could find config");
  return nullptr;
}

bool VornSession::IsThereShrineAt(Fixed x, Fixed y) const {
  const auto config =
      _levelConfig->TileToShrine.find(CoordinateToSingle(FixedMath::ToInt(x), FixedMath::ToInt(y)));
  return config != _levelConfig->TileToShrine.end() && _shrineLinks.count(config->second) != 0;
}

}  // namespace nimbrel::vexmoorcore
