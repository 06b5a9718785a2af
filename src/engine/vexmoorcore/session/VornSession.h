#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <numeric>
#include <span>
#include <unordered_map>
#include <vector>

#include "describe/Hash.h"
#include "engine/hux/collision/HuxLayer.h"
#include "engine/hux/collision/HuxQuadTree.h"
#include "engine/hux/core/HuxEvent.h"
#include "engine/hux/math/HuxRandom.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/events/VornEvent.h"
#include "engine/vexmoorcore/io/PlayerScore.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/FramesById.h"
#include "engine/vexmoorcore/session/MatchMemory.h"
#include "engine/vexmoorcore/session/NetworkMetric.h"
#include "engine/vexmoorcore/session/PathRequests.h"
#include "engine/vexmoorcore/session/StateSyncResult.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "engine/vexmoorcore/state/GearStartState.h"
#include "engine/vexmoorcore/state/MobStates.h"
#include "engine/vexmoorcore/state/WorldStates.h"

namespace nimbrel::vexmoorcore {

class IVornBreakable;
class QuestTracker;
class VornBreakableConfiguration;
class VornEntity;
class VornEyeOfTheStorm;
class VornHouse;
class VornLoot;
class VornLootConfiguration;
class VornMob;
class VornPlayer;
class VornShrine;
struct VornPlayerInfo;

// Told when a human player's team has its placement.
class PlayerFinishHandler {
 public:
  virtual ~PlayerFinishHandler() = default;
  virtual void OnPlayerFinish(VornPlayer& player) = 0;
};

// What a player brings into a match.
struct PlayerSetup {
  const VornPlayerInfo& Info;
  std::span<const Quest::Progression> CurrentQuests{};
  const Quest::Progression* DailyGachaQuest = nullptr;
};

// One match: the frame counter, the two seeded generators, and everything that lives in it. The same class
// runs on the server, which decides, and on each client, which predicts the surroundings of its player and
// corrects itself by the server's updates. Time passes only in FixedUpdate, 30 frames to a second.
//
// A match begins like this, on both sides in the same order, so that ids and random draws agree:
//
//   auto session = VornSession::CreateSession(seed, isServer, rules, level, gameMode, quests, finishHandler);
//   for (each player of the lobby) session->CreatePlayer(...);   // ids 0, 1, 2 ...
//   session->SetupWorld();                  // crates, breakables, houses, storm, shrines
//   session->SetupServerSidedEntities();    // server only: the mobs
//
// The session owns every entity until the match ends. Removal takes an entity out of the lists; whoever
// still holds a pointer may read it for another ReadableAfterRemoval frames, then its memory serves again.
// Frames that nobody gets to see don't count: whoever shows the match couldn't let go of anything.
class VornSession {
 public:
  enum class SessionState { Spawning = 0, Active = 1, Completed = 2 };

  // Half the size of a receiver's screen in tiles: entities within it are sent.
  static constexpr Fixed HalfScreenWidth = 24 * FixedMath::One;
  static constexpr Fixed HalfScreenHeight = 15 * FixedMath::One;
  // Half the size of the box that a client simulates.
  static constexpr Fixed HalfScreenUpdateWidth = 48 * FixedMath::One;
  static constexpr Fixed HalfScreenUpdateHeight = 30 * FixedMath::One;
  // A client sweeps what it marked for deletion this long after the mark took effect: until then visuals
  // that outlive their object find it by its place.
  static constexpr int SweepDeletedAfter = 300;
  static constexpr int ReadableAfterRemoval = 900;
  // Lists of what is around a place begin with room for this many.
  static constexpr std::size_t RoomForNearby = 256;

  // Null, with one line that says why, when the rules have no such level or game mode, or when no match can
  // come of the seed. The rules, the level and the quests must outlive the session; they may be shared by
  // any number of sessions.
  static std::unique_ptr<VornSession> CreateSession(std::int64_t randomSeed, bool isServer,
                                                    const VornConfig& config, const LevelConfig* levelConfig,
                                                    int gameMode, const QuestConfig& questConfig,
                                                    PlayerFinishHandler* finishHandler = nullptr);
  ~VornSession();
  VornSession(const VornSession&) = delete;
  VornSession& operator=(const VornSession&) = delete;

  // The first match of a new player: the storm follows the level's own centres, and there are no mobs.
  // To be called right after creation.
  void SetFirstGameEyeOfTheStorm();
  void SetIsLocalServer() { _localServer = true; }
  void SetClientMainPlayer(VornPlayer& player) { _mainPlayer = &player; }
  // Plays a recorded match: bots do nothing and no inputs are logged. `mobDraws` is what GetMobDraws() gave
  // at the end of that match.
  void SetReplaying(std::vector<std::int64_t> mobDraws);

  // --- The frame ---

  bool ShouldUpdateSession() const { return !_gameOver; }
  // One frame. A client without its main player only counts on.
  void FixedUpdate(int offset, bool inRewind);
  // Before a frame that is only simulated to make up for lost time.
  void SkipSeeingFrame() { ++_unseenFrames; }
  // One frame for these entities only, without a look at placement or the end of the match.
  void FixedUpdate(int offset, bool inRewind, const std::vector<VornEntity*>& toSimulate);
  // Client, before each frame: what is on the screen around `position` is simulated even without news.
  void EnableUpdatesForEntitiesCloseToMainPlayer(const Vector2D& position);

  int GetFrameCounter() const { return _frameCounter; }
  bool IsServer() const { return _server; }
  bool IsClient() const { return !_server; }
  bool IsLocalServer() const { return _localServer; }
  bool IsOnboardingGame() const { return _onboardingGame; }
  bool InReplay() const { return _isReplaying; }
  SessionState GetState() const { return _currentState; }
  std::int64_t GetSeed() const { return _randomSeed; }
  HuxRandom& GetRandom() { return _random; }
  // Serves the bots, so that what they decide leaves the match's own draws alone.
  HuxRandom& GetBotRandom() { return _botRandom; }
  // Mobs share it with the bots. Those don't draw in a replay, so there a mob finds the generator as it was
  // in the match.
  HuxRandom& GetMobRandom();
  const std::vector<std::int64_t>& GetMobDraws() const { return _mobDraws; }
  const VornConfig& GetConfig() const { return *_config; }
  const LevelConfig& GetLevelConfig() const { return *_levelConfig; }
  int GetGameMode() const { return _gameMode; }
  const GameModeConfig& GetGameModeConfig() const { return *_gameModeConfig; }
  const QuestConfig& GetQuestConfig() const { return *_questConfig; }
  QuestTracker& GetQuestTracker() { return *_questTracker; }
  VornEyeOfTheStorm* GetStorm() const { return _storm; }
  const std::vector<Vector2D>& GetEyeCenterPositions() const { return _eyeCenterPositions; }
  const std::vector<VornPlayer*>& GetAllPlayers() const { return _players; }
  const std::vector<VornEntity*>& GetAllEntities() const { return _allEntities; }
  const std::vector<VornMob*>& GetMobs() const { return _mobs; }
  // All shrines of the match.
  const std::vector<VornShrine*>& GetActiveShrines() const { return _activeShrines; }
  const std::vector<const LootNodes::Node*>& GetActiveLootNodes() const { return _activeLootNodes; }
  const VornLootConfiguration& GetLootConfiguration() const { return *_lootConfiguration; }
  // Client: the entities simulated in the current frame.
  const std::vector<VornEntity*>& ClientEntitiesOnScreen() const { return _onScreenMasked; }
  VornPlayer* GetClientMainPlayer() const { return _mainPlayer; }

  // --- What happened: created and destroyed entities, and the match events ---

  void AddEventToFlush(const HuxEvent<VornEntity>& event) { _eventsToFlush.push_back(event); }
  const std::vector<HuxEvent<VornEntity>>& GetEventsToFlush() const { return _eventsToFlush; }
  void FlushAllEvents() { _eventsToFlush.clear(); }
  void AddVornEvent(VornEvent event) { _serverEvents.push_back(std::move(event)); }
  std::vector<VornEvent>& GetAllServerEvents() { return _serverEvents; }
  void ClearAllServerEvents() { _serverEvents.clear(); }

  // --- Creating and removing (VornSessionRegistry.cpp) ---

  VornPlayer& CreatePlayer(const PlayerSetup& setup);
  // Server: puts loot into the world, moving it in `startState` to a free spot nearby. Null on a client,
  // unless the server said so (`serverAuthored`, with the server's id).
  VornLoot* CreateLoot(LootState& startState, int offset, int id, bool serverAuthored);
  // Creates the loot in so many frames from now.
  void QueueLoot(const DeathLoot& loot, int framesFromNow, int offset);
  // Server: puts a piece of gear into the world. A client does nothing: it hears of gear from the server.
  void CreateGearEntity(int gearType, const GearStartState& startState, int offset);
  // The full removal: out of all lists, with a destroy event. A rewound one undoes the creation.
  void RemoveEntity(VornEntity& entity, bool rewinded);

  // The one place where entities come into being: in the session's own memory, freed with it at the latest.
  template <class T, class... Args>
  T& NewEntity(Args&&... args);
  MatchMemory* GetMemory() { return &_memory; }

  // --- The world before the first frame (VornSessionWorld.cpp, VornSessionMobs.cpp) ---

  void SetupWorld();
  void SetupServerSidedEntities();
  VornMob* CreateMob(int type, const Vector2D& homePosition, const Vector2D& spawnPosition, int group);
  // Tops up the groups of living mobs inside the storm's next circle.
  void SpawnExtraMobs(int minGroupCount);

  // --- Finding (VornSessionRegistry.cpp) ---

  // Everything whose position lies in the box, `offset` frames back, in the order of the quad trees. The
  // forms without a list share one: use their result before the next such call.
  std::vector<VornEntity*>& GetEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight, int offset,
                                              int mask, std::vector<VornEntity*>& found);
  std::vector<VornEntity*>& GetEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight, int offset,
                                              int mask);
  std::vector<VornEntity*>& GetStaticEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight,
                                                    int mask);
  std::vector<VornEntity*>& GetDynamicEntitiesNearby(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight,
                                                     int offset, int mask);
  VornEntity* GetStaticEntityAt(Fixed x, Fixed y, int offset, int mask);
  // Null for an unknown id.
  VornPlayer* GetPlayer(int id) const;
  VornEntity* GetEntityWithId(int id) const;
  VornShrine* GetShrineAt(Fixed x, Fixed y) const;
  bool IsThereShrineAt(Fixed x, Fixed y) const;
  VornHouse* GetHouseEntity(const HuxTileGroup* house) const;

  // --- Teams and the end of the match (VornSessionTeams.cpp) ---

  // A team's players in the order of their creation; an empty list, with a line, for an unknown team.
  const std::vector<VornPlayer*>& GetPlayersInTeam(int team) const;
  void OnPlayerFinalDeath() { _checkPlacement = true; }
  // 0 is the winner, -1 still plays (or is no team).
  int GetTeamPlacement(int team) const;
  // Null for no team. Counts are 0 until the team is placed.
  const PlayerScore* GetTeamScore(int team) const;
  int GetTeamsActiveCount() const;
  int GetPlayersAlive() const;
  int GetKeyCountForTeam(int team) const;

  // --- Server updates (VornSessionSync.cpp) ---

  // Server: the entities that this player is to hear of now, at most 127, all players among them.
  // `confirmedStates` holds the frames up to which it has confirmed the state of each.
  std::vector<VornEntity*>& GetEntitiesToWrite(VornPlayer& player, const FramesById& confirmedStates);
  void WriteStateDataForPlayer(VornPlayer& player, HuxBitStream& stream, const FramesById& confirmedStates,
                               const std::vector<VornEntity*>& entitiesToWrite);
  // Server: drops the stored states that no receiver can refer to any more.
  void ForgetUnconfirmableStates(std::span<const FramesById* const> receivers);

  // Client: reads the entity section of an update that belongs to the frame `frameOffset` frames back, and
  // gives the number of entities it announced. An entry that can't be read ends the reading with one line:
  // the entries before it stand, its own entity stays as it was.
  int ReadStateData(HuxBitStream& stream, int frameOffset, StateSyncResult& syncResult);
  StateSyncResult& GetSyncResult() { return _stateSyncResult; }
  // Client: sets the frame counter back, and simulates these entities again up to where it stood.
  void Rewind(int frameOffset) { _frameCounter -= frameOffset; }
  void FastForward(int frameOffset, const std::vector<VornEntity*>& entities);

  // How often the server agreed with the prediction and how often not, by entity type.
  struct PredictionCount {
    std::int64_t Matches = 0;
    std::int64_t Desyncs = 0;
  };
  void CountPrediction(int entityType, bool right) {
    PredictionCount& count = _predictionCounts[static_cast<std::size_t>(entityType)];
    ++(right ? count.Matches : count.Desyncs);
  }
  // A hard one counts as both.
  void TrackMainPlayerDesync(bool hard) {
    ++_mainPlayerDesyncs;
    if (hard) ++_mainPlayerHardDesyncs;
  }
  const PredictionCount& GetPredictionCount(int entityType) const {
    return _predictionCounts[static_cast<std::size_t>(entityType)];
  }
  std::int64_t GetTotalStateMatches() const {
    return std::accumulate(
        _predictionCounts.begin(), _predictionCounts.end(), std::int64_t{0},
        [](std::int64_t sum, const PredictionCount& count) { return sum + count.Matches; });
  }
  std::int64_t GetTotalStateDesyncs() const {
    return std::accumulate(
        _predictionCounts.begin(), _predictionCounts.end(), std::int64_t{0},
        [](std::int64_t sum, const PredictionCount& count) { return sum + count.Desyncs; });
  }
  std::int64_t GetMainPlayerDesyncs() const { return _mainPlayerDesyncs; }
  std::int64_t GetMainPlayerHardDesyncs() const { return _mainPlayerHardDesyncs; }
  // From now on, keeps what the updates say.
  void TrackNetworkMetrics() { _networkMetrics = std::make_unique<NetworkMetric>(); }
  // Null until then.
  NetworkMetric* GetNetworkMetrics() { return _networkMetrics.get(); }

  // --- Paths ---

  PathRequests& GetPathRequests() { return _pathRequests; }

  // The state of the whole match as one number: every entity's state in the order of their creation, the
  // storm's included, and both generators. Equal on every device for equal matches. In a replay no bot
  // draws, so only the hash without them is that of the match.
  std::uint64_t GetStateHash(bool withBots = true) const;

  // Players and mobs that the attack under way hit: a scratch list of the attack code.
  std::vector<VornEntity*> EntitiesHitDuringAttack;

 private:
  struct QueuedLoot {
    DeathLoot Loot;
    int SpawnFrame;
  };
  // A removed entity that somebody may still look at.
  struct Removed {
    VornEntity* Entity;
    int SeenFrames;  // of the match, at its removal
  };

  VornSession(std::int64_t randomSeed, bool isServer, const VornConfig& config,
              const LevelConfig& levelConfig, int gameMode, const QuestConfig& questConfig,
              PlayerFinishHandler* finishHandler);

  void MakeRoom();
  void ChooseEntitiesToSimulate(int offset);
  void PrepareEntitiesBeforeSimulation(int offset, bool inRewind, const std::vector<VornEntity*>& entities);
  void SimulateEntitiesOneFrame(int offset, bool inRewind, const std::vector<VornEntity*>& entities);
  void SetDynamicQuadTree(int offset);
  // Server: nobody moves between the frames, so one tree serves all receivers and the frame to come. Who is
  // put elsewhere by hand then is found there a frame later.
  void SetQuadTreeBetweenFrames();
  // What GetEntitiesNearby finds, sooner: while nobody has moved since the tree was made.
  void GetEntitiesBetweenFrames(const Vector2D& position, Fixed halfWidth, Fixed halfHeight, int mask,
                                std::vector<VornEntity*>& found);
  bool AddDynamicObjectToQuadTree(VornEntity& entity, int offset);
  void SweepRemoved();
  void FreeEntity(VornEntity& entity);

  void AddEntity(VornEntity& entity, int offset);
  void AddEntityToMap(VornEntity& entity);
  void PostCreated(VornEntity& entity, int id);
  void FlushQueuedLoot();
  // Gives a new entity its start state and registers it.
  template <class E, class State>
  void SetupEntityInSession(E& entity, const State& startState, int offset, bool serverAuthored);
  Vector2D FindFreeSpotForLoot(const Vector2D& wanted, int offset);
  std::vector<Quest> FormatQuests(std::span<const Quest::Progression> progressions) const;

  void SetupLootCrates();
  void CreateBreakables();
  void CreateHouses();
  void CreateStorm();
  void CreateShrines();
  void AddBreakable(IVornBreakable& breakable);
  void AddToStaticTree(VornEntity& entity, const Vector2D& position, Fixed halfSize);

  void CreateMobs();
  std::vector<const MobSpawnPoint*> SortMobSpawns(std::span<const MobSpawnPoint> points) const;
  void SpawnMobGroup(const MobSpawnPoint& spawnPoint, int group);
  int GetRemainingMobGroups() const;

  void CheckTeamPlacement();
  void PlaceTeam(int team, int placement, bool eliminated);

  // Reads one entry; false ends the section.
  bool ReadEntity(HuxBitStream& stream, int serverFrame, int frameOffset, int& lastType,
                  StateSyncResult& syncResult);
  void AddNetworkMetrics(StateMetric metric, int serverFrame, int frameOffset);
  bool CreateServerAuthoredEntity(HuxBitStream& stream, int id, int type, int gearType, int serverFrame,
                                  int frameOffset, StateSyncResult& syncResult);

  MatchMemory _memory;

  std::int64_t _randomSeed;
  HuxRandom _random;
  HuxRandom _botRandom;
  std::vector<std::int64_t> _mobDraws;  // the bots' generator before each time that a mob used it
  std::size_t _nextMobDraw = 0;
  int _entityIdGenerator = 0;
  int _frameCounter = 0;

  const VornConfig* _config;
  const LevelConfig* _levelConfig;
  int _gameMode;
  const GameModeConfig* _gameModeConfig;
  const QuestConfig* _questConfig;
  PlayerFinishHandler* _finishHandler;

  bool _server;
  bool _localServer = false;
  bool _isReplaying = false;
  bool _onboardingGame = false;
  bool _gameOver = false;
  SessionState _currentState = SessionState::Active;

  std::vector<VornPlayer*> _players;
  std::vector<std::vector<VornPlayer*>> _playersPerTeam;
  std::vector<VornMob*> _mobs;
  std::vector<VornEntity*> _allEntities;
  std::vector<VornEntity*> _dynamicEntities;
  std::vector<VornEntity*> _spatialEntities;
  // By id: ids count up from 0 and travel in 15 bits. Gaps are null.
  std::vector<VornEntity*> _entityMap;
  std::unordered_map<const HuxTileGroup*, VornHouse*> _houseMap;
  std::unordered_map<const ShrineConfig*, VornShrine*> _shrineLinks;
  std::vector<VornShrine*> _activeShrines;
  std::vector<Removed> _removed;
  int _unseenFrames = 0;
  VornEyeOfTheStorm* _storm = nullptr;
  std::vector<Vector2D> _eyeCenterPositions;
  std::vector<const LootNodes::Node*> _activeLootNodes;
  std::unique_ptr<VornLootConfiguration> _lootConfiguration;
  std::unique_ptr<VornBreakableConfiguration> _breakableConfiguration;
  std::vector<QueuedLoot> _queuedLoot;

  HuxQuadTree<VornEntity> _staticObjectsTree;
  HuxQuadTree<VornEntity> _dynamicObjectsTree;
  std::vector<VornEntity*> _getEntities;
  std::vector<VornEntity*> _getEntitiesSecondary;

  std::vector<HuxEvent<VornEntity>> _eventsToFlush;
  std::vector<VornEvent> _serverEvents;

  std::vector<int> _teamPlacement;
  std::vector<PlayerScore> _teamScores;
  int _nextTeamPlacement;
  bool _checkPlacement = false;

  std::unique_ptr<QuestTracker> _questTracker;
  PathRequests _pathRequests;

  // Client only.
  VornPlayer* _mainPlayer = nullptr;
  std::vector<VornEntity*> _onScreenMasked;
  std::vector<VornEntity*> _locallyUpdateEnabledEntities;
  std::vector<VornEntity*> _simulatedAgain;
  FramesById _idsReceivedFromServer;  // when the server introduced them
  StateSyncResult _stateSyncResult;
  std::array<PredictionCount, 10> _predictionCounts{};
  std::int64_t _mainPlayerDesyncs = 0;
  std::int64_t _mainPlayerHardDesyncs = 0;
  std::unique_ptr<NetworkMetric> _networkMetrics;

  // Server only.
  std::vector<VornEntity*> _sendUpdatesWith;
  int _quadTreeFrame = -1;  // for which the tree of the dynamic objects was made anew
  std::vector<int> _confirmedFrames;
};

template <class T, class... Args>
T& VornSession::NewEntity(Args&&... args) {
  // Entities are freed through their base class, which has to know how large they were.
  T& entity = *::new (_memory.allocate(sizeof(T), alignof(T))) T(std::forward<Args>(args)...);
  entity._memorySize = sizeof(T);
  entity._memoryAlignment = alignof(T);
  return entity;
}

}  // namespace nimbrel::vexmoorcore
