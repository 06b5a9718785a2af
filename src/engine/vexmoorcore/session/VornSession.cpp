#include "engine/vexmoorcore/session/VornSession.h"

#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int StaticTreeLayers = 5;
constexpr int DynamicTreeLayers = 4;
// Formats carry frame numbers only up to 32767; a match this long has gone wrong.
constexpr int LastFrame = 100000;

Vector2D HalfSizeOf(const HuxTileContainer& tiles) {
  return {tiles.HalfWidthFP, tiles.HalfHeightFP};
}

template <class T>
void AppendOnce(std::vector<T*>& list, T* element) {
  if (std::find(list.begin(), list.end(), element) == list.end()) list.push_back(element);
}

// The server has its entities take their turns in the order of their creation, which is that of their ids.
// Who strikes first in a frame, and whether the other's turn is already over, must come out the same here.
void SortLikeServer(std::vector<VornEntity*>& entities) {
  std::sort(entities.begin(), entities.end(),
            [](const VornEntity* a, const VornEntity* b) { return a->GetId() < b->GetId(); });
}

// Entities appear and go while a list of them is walked, so it is walked by index from its end.
template <class Visit>
void WalkFromLast(const std::vector<VornEntity*>& entities, Visit visit) {
  for (std::size_t i = entities.size(); i-- > 0;) {
    if (i < entities.size()) visit(*entities[i]);
  }
}

}  // namespace

std::unique_ptr<VornSession> VornSession::CreateSession(std::int64_t randomSeed, bool isServer,
                                                        const VornConfig& config,
                                                        const LevelConfig* levelConfig, int gameMode,
                                                        const QuestConfig& questConfig,
                                                        PlayerFinishHandler* finishHandler) {
  if (!levelConfig || gameMode < 0 || gameMode >= static_cast<int>(config.GameModeConfigs.size())) {
    Console::Line("[ERROR] No match without its {0}, game mode {1}", levelConfig ? "game mode" : "level",
                  gameMode);
    return nullptr;
  }
  // The bots' generator starts one further. Seeds come from the network, too.
  if (randomSeed < 0 || randomSeed >= HuxRandom::LargestSeed) {
    Console::Line("[ERROR] No match from the seed {0}, only from 0 to {1}", randomSeed,
                  HuxRandom::LargestSeed - 1);
    return nullptr;
  }
  return std::unique_ptr<VornSession>(
      new VornSession(randomSeed, isServer, config, *levelConfig, gameMode, questConfig, finishHandler));
}

VornSession::VornSession(std::int64_t randomSeed, bool isServer, const VornConfig& config,
                         const LevelConfig& levelConfig, int gameMode, const QuestConfig& questConfig,
                         PlayerFinishHandler* finishHandler)
    : _randomSeed(randomSeed),
      _random(randomSeed),
      _botRandom(randomSeed + 1),
      _config(&config),
      _levelConfig(&levelConfig),
      _gameMode(gameMode),
      _gameModeConfig(&config.GameModeConfigs[static_cast<std::size_t>(gameMode)]),
      _questConfig(&questConfig),
      _finishHandler(finishHandler),
      _server(isServer),
      _staticObjectsTree(StaticTreeLayers, HalfSizeOf(levelConfig.LevelTiles), Vector2D()),
      _dynamicObjectsTree(DynamicTreeLayers, HalfSizeOf(levelConfig.LevelTiles), Vector2D()),
      _teamPlacement(static_cast<std::size_t>(_gameModeConfig->NumberOfTeams), -1),
      _teamScores(_teamPlacement.size()),
      _nextTeamPlacement(_gameModeConfig->NumberOfTeams - 1),
      _questTracker(std::make_unique<QuestTracker>()),
      _pathRequests(levelConfig.LevelTiles,
                    levelConfig.LevelPathfinder ? &*levelConfig.LevelPathfinder : nullptr) {
  MakeRoom();
  _eyeCenterPositions = VornEyeOfTheStorm::GenerateEyeCenterPositions(_random, config, levelConfig);
}

// Whatever grows while a match goes on has its room from the beginning, so that frames ask for no memory.
void VornSession::MakeRoom() {
  constexpr std::size_t Ids = 4096, Entities = 2048, Events = 64, MobDraws = 1024;
  _entityMap.reserve(Ids);
  for (auto* list : {&_allEntities, &_dynamicEntities, &_spatialEntities}) list->reserve(Entities);
  for (auto* list : {&_getEntities, &_getEntitiesSecondary, &EntitiesHitDuringAttack, &_onScreenMasked,
                     &_locallyUpdateEnabledEntities, &_simulatedAgain, &_sendUpdatesWith}) {
    list->reserve(RoomForNearby);
  }
  _staticObjectsTree.Reserve(Entities);
  _dynamicObjectsTree.Reserve(Entities);
  _removed.reserve(RoomForNearby);
  _queuedLoot.reserve(Events);
  _eventsToFlush.reserve(Entities);
  _serverEvents.reserve(Events);
  _mobDraws.reserve(MobDraws);
  if (!_server) _stateSyncResult.Reserve(RoomForNearby);
}

VornSession::~VornSession() {
  for (VornEntity* entity : _allEntities) FreeEntity(*entity);
  for (const Removed& removed : _removed) FreeEntity(*removed.Entity);
}

void VornSession::SetFirstGameEyeOfTheStorm() {
  _onboardingGame = true;
  // A level that lacks a centre keeps the one drawn for that step.
  const auto& custom = _levelConfig->CustomStorm;
  if (custom.size() < _eyeCenterPositions.size()) {
    Console::Line("[ERROR] Level {0} has {1} storm centres for {2} steps", _levelConfig->Name, custom.size(),
                  _eyeCenterPositions.size());
  }
  std::copy_n(custom.begin(), std::min(custom.size(), _eyeCenterPositions.size()),
              _eyeCenterPositions.begin());
}

void VornSession::SetReplaying(std::vector<std::int64_t> mobDraws) {
  _isReplaying = true;
  _mobDraws = std::move(mobDraws);
}

HuxRandom& VornSession::GetMobRandom() {
  if (!_isReplaying) {
    if (_server) _mobDraws.push_back(_botRandom.GetCurrentValue());
  } else if (_nextMobDraw < _mobDraws.size()) {
    _botRandom = HuxRandom(_mobDraws[_nextMobDraw++]);
  }
  return _botRandom;
}

void VornSession::FixedUpdate(int offset, bool inRewind) {
  if (_gameOver) {
    Console::Line("Game is over, not updating game state");
    return;
  }
  if (!_server && !_mainPlayer) {
    ++_frameCounter;
    return;
  }

  if (_server) {
    SetQuadTreeBetweenFrames();
    FlushQueuedLoot();
    SimulateEntitiesOneFrame(offset, inRewind, _allEntities);
  } else {
    SetDynamicQuadTree(offset);
    ChooseEntitiesToSimulate(offset);
    PrepareEntitiesBeforeSimulation(offset, inRewind, _onScreenMasked);
    SimulateEntitiesOneFrame(offset, inRewind, _onScreenMasked);
  }
  ++_frameCounter;
  if (!inRewind) SweepRemoved();

  if (_config->EnableEyeOfTheStorm) {
    if (_server) CheckTeamPlacement();
    if (_frameCounter >= LastFrame) {
      Console::Line("Warning, vorn mode has been going on for {0} frames.. force stopping now",
                    _frameCounter);
      _gameOver = true;
    }
  } else if (_frameCounter >= _config->GameTimeFrames) {
    _gameOver = true;
  }
}

void VornSession::FixedUpdate(int offset, bool inRewind, const std::vector<VornEntity*>& toSimulate) {
  if (_gameOver) {
    Console::Line("Game is over, not updating game state");
    return;
  }
  FlushQueuedLoot();
  PrepareEntitiesBeforeSimulation(offset, inRewind, toSimulate);
  // By where everybody was at the end of the frame before, as when the frame was simulated first.
  SetDynamicQuadTree(offset);
  SimulateEntitiesOneFrame(offset, inRewind, toSimulate);
  ++_frameCounter;
}

void VornSession::FastForward(int frameOffset, const std::vector<VornEntity*>& entities) {
  _simulatedAgain = entities;
  SortLikeServer(_simulatedAgain);
  for (int offset = frameOffset - 1; offset >= 0; --offset) FixedUpdate(offset, true, _simulatedAgain);
  // Each frame has begun with what the server said of it. So does the present one, or that would be lost: who
  // has confirmed it isn't told again.
  for (VornEntity* entity : _simulatedAgain) {
    if (entity->HasStoredState(_frameCounter)) entity->ShiftLocalState(_frameCounter, 0, true);
  }
}

void VornSession::EnableUpdatesForEntitiesCloseToMainPlayer(const Vector2D& position) {
  for (VornEntity* entity : _locallyUpdateEnabledEntities) entity->CloseToClientUpdateEnabled = false;
  GetEntitiesNearby(position.X, position.Y, HalfScreenWidth, HalfScreenHeight, 0,
                    HuxLayer::OnScreenUpdateMask, _locallyUpdateEnabledEntities);
  for (VornEntity* entity : _locallyUpdateEnabledEntities) entity->CloseToClientUpdateEnabled = true;
}

// A client simulates what is around its player, the storm, and its own team wherever that is.
void VornSession::ChooseEntitiesToSimulate(int offset) {
  const Vector2D position = _mainPlayer->GetState(offset).Position;
  GetEntitiesBetweenFrames(position, HalfScreenUpdateWidth, HalfScreenUpdateHeight, HuxLayer::EverythingMask,
                           _onScreenMasked);
  if (_storm) AppendOnce<VornEntity>(_onScreenMasked, _storm);
  const auto& team = GetPlayersInTeam(_mainPlayer->Info.Team);
  for (auto member = team.rbegin(); member != team.rend(); ++member) {
    AppendOnce<VornEntity>(_onScreenMasked, *member);
  }
  SortLikeServer(_onScreenMasked);
}

void VornSession::PrepareEntitiesBeforeSimulation(int offset, bool inRewind,
                                                  const std::vector<VornEntity*>& entities) {
  if (_server) return;
  WalkFromLast(entities,
               [&](VornEntity& entity) { entity.ShiftLocalState(_frameCounter, offset, inRewind); });
}

void VornSession::SimulateEntitiesOneFrame(int offset, bool inRewind,
                                           const std::vector<VornEntity*>& entities) {
  const Fixed physicsStep = _config->OneOverFrameLengthInMilliseconds;
  if (_server) {
    WalkFromLast(_spatialEntities,
                 [&](VornEntity& entity) { entity.PreFixedUpdate(offset, inRewind, physicsStep); });
    WalkFromLast(entities, [&](VornEntity& entity) { entity.FixedUpdate(offset, inRewind); });
    WalkFromLast(entities, [&](VornEntity& entity) { entity.PostFixedUpdate(offset, inRewind); });
    return;
  }
  // What one pass does may end another entity's turn in the next.
  WalkFromLast(entities, [&](VornEntity& entity) {
    if (entity.IsSpatial() && entity.ShouldUpdate(_frameCounter)) {
      entity.PreFixedUpdate(offset, inRewind, physicsStep);
    }
  });
  WalkFromLast(entities, [&](VornEntity& entity) {
    if (entity.ShouldUpdate(_frameCounter)) entity.FixedUpdate(offset, inRewind);
  });
  WalkFromLast(entities, [&](VornEntity& entity) {
    if (entity.ShouldUpdate(_frameCounter)) entity.PostFixedUpdate(offset, inRewind);
  });
}

void VornSession::SetDynamicQuadTree(int offset) {
  _dynamicObjectsTree.Clear();
  WalkFromLast(_dynamicEntities, [&](VornEntity& entity) { AddDynamicObjectToQuadTree(entity, offset); });
}

void VornSession::SetQuadTreeBetweenFrames() {
  if (std::exchange(_quadTreeFrame, _frameCounter) != _frameCounter) SetDynamicQuadTree(0);
}

bool VornSession::AddDynamicObjectToQuadTree(VornEntity& entity, int offset) {
  // Nobody knows where a player is who hasn't been heard of for two seconds.
  if (!_server && AsPlayer(&entity) &&
      !entity.HasRecentUpdate(_frameCounter, VornEntity::TrustedWithoutUpdate))
    return false;
  const Vector2D position = entity.GetSpatialPosition(offset);
  _dynamicObjectsTree.AddEntity(&entity, position.X, position.Y, FixedMath::Half, FixedMath::Half);
  return true;
}

void VornSession::SweepRemoved() {
  constexpr int EveryFrames = 32;
  if (_frameCounter % EveryFrames != 0) return;
  if (!_server) {
    WalkFromLast(_allEntities, [&](VornEntity& entity) {
      if (entity.DeletedFramesAgo(SweepDeletedAfter)) RemoveEntity(entity, false);
    });
  }
  std::erase_if(_removed, [&](const Removed& removed) {
    if (_frameCounter - _unseenFrames - removed.SeenFrames < ReadableAfterRemoval) return false;
    for (VornPlayer* player : _players) {
      removed.Entity->ClearRecentlySentState(player->GetRecentlySentEntityStates());
    }
    FreeEntity(*removed.Entity);
    return true;
  });
}

void VornSession::FreeEntity(VornEntity& entity) {
  const std::size_t size = entity._memorySize;
  const std::size_t alignment = entity._memoryAlignment;
  void* memory = dynamic_cast<void*>(&entity);
  entity.~VornEntity();
  _memory.deallocate(memory, size, alignment);
}

std::uint64_t VornSession::GetStateHash(bool withBots) const {
  describe::Hasher hasher;
  hasher.Add(static_cast<std::uint64_t>(_frameCounter));
  for (const VornEntity* entity : _allEntities) entity->AddToHash(hasher);
  hasher.Add(static_cast<std::uint64_t>(_random.GetCurrentValue()));
  if (withBots) hasher.Add(static_cast<std::uint64_t>(_botRandom.GetCurrentValue()));
  return hasher.Value();
}

}  // namespace nimbrel::vexmoorcore
