#pragma once
#include <algorithm>
#include <concepts>
#include <deque>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "support/TestRules.h"

namespace nimbrel::tests {

// A server and the client of player 0, side by side, with a wire between them that takes a few frames:
//
//   ClientAndServer match([](int player, int frame) { return VornInput(); }, 12);
//   match.Run(300);
//   match.Client->GetStateHash();
//
// Players stand three to a team where the level has them start.
class ClientAndServer {
 public:
  // What a player does in a frame.
  using Script = std::function<VornInput(int player, int frame)>;

  explicit ClientAndServer(Script script, int players = 4,
                           std::shared_ptr<const VornConfig> rules = Peaceful())
      : _script(std::move(script)),
        _rules(std::move(rules)),
        Server(Create(true, players)),
        Client(Create(false, players)) {
    Server->SetupServerSidedEntities();
    Me().LocalPlayer = true;
    Client->SetClientMainPlayer(Me());
    // Both sides hold the state of frame 0 of all that a match begins with.
    for (const VornEntity* entity : Client->GetAllEntities()) {
      if (entity->HasStoredState(0)) Confirmed.Set(entity->GetId(), 0);
    }
  }

  VornPlayer& Me() { return *Client->GetPlayer(0); }
  VornPlayer& MeOnServer() { return *Server->GetPlayer(0); }
  int GetRewinds() const { return _rewinds; }
  // How often the two sessions asked for memory while they worked, by this counter.
  std::size_t (*AllocationsSoFar)() = [] { return std::size_t{0}; };
  std::size_t GetAllocations() const { return _allocations; }

  void Run(int frames) {
    for (int i = 0; i < frames; ++i) {
      StepServer();
      StepClient();
    }
  }

  // The update that the server sends after its frame.
  std::vector<std::uint8_t> WriteUpdate() {
    _update.Reset();
    Counted([&] {
      Server->WriteStateDataForPlayer(MeOnServer(), _update, Confirmed,
                                      Server->GetEntitiesToWrite(MeOnServer(), Confirmed));
    });
    return _update.ToByteArray();
  }

  // What a client simulates again after a correction: its surroundings, its team and the storm.
  std::vector<VornEntity*> GetEntitiesToRewind(int offset) {
    const Vector2D position = Me().GetState(offset).Position;
    std::vector<VornEntity*> entities;
    Client->GetEntitiesNearby(position.X, position.Y, VornSession::HalfScreenWidth,
                              VornSession::HalfScreenHeight, offset, HuxLayer::EverythingMask, entities);
    const auto add = [&](VornEntity* entity) {
      if (std::find(entities.begin(), entities.end(), entity) == entities.end()) entities.push_back(entity);
    };
    for (VornEntity* entity : Client->GetSyncResult().GetEntitiesUpdated()) add(entity);
    for (VornPlayer* member : Client->GetPlayersInTeam(0)) add(member);
    add(Client->GetStorm());
    return entities;
  }

  // A match in which nothing happens by itself.
  static std::shared_ptr<const VornConfig> Peaceful() {
    return TestRules([](VornConfig& rules) {
      rules.CountDownFrames = 0;
      rules.MobSpawnPoints.clear();
      rules.StormFramesToFirstAnnouncement = 30000;
    });
  }

 private:
  // The client is this far ahead, so that its inputs reach the server in time...
  static constexpr int Lead = 4;
  // ...and hears of a frame this much later.
  static constexpr int Delay = 4;

  struct Update {
    int Frame;
    std::vector<std::uint8_t> Bytes;
  };

  std::unique_ptr<VornSession> Create(bool server, int players) {
    static const QuestConfig quests;
    auto session = VornSession::CreateSession(11, server, *_rules, _rules->GetLevelConfig(1), 1, quests);
    for (int i = 0; i < players; ++i) {
      VornPlayerInfo info;
      info.Team = i / 3;
      info.SpawnPosition =
          _rules->GetLevelConfig(1)->RegularGameSpawnPoints[static_cast<std::size_t>(i / 3)].Get(i % 3);
      session->CreatePlayer({info});
    }
    session->SetupWorld();
    return session;
  }

  void Counted(const std::invocable auto& task) {
    const std::size_t before = AllocationsSoFar();
    task();
    _allocations += AllocationsSoFar() - before;
  }

  VornInput InputOf(int player, int frame) const {
    VornInput input = _script(player, frame);
    input.Frame = static_cast<std::int16_t>(frame);
    return input;
  }

  void StepServer() {
    const int frame = Server->GetFrameCounter();
    for (VornPlayer* player : Server->GetAllPlayers())
      player->AddInput(InputOf(player->GetId(), frame), false, frame);
    Counted([&] { Server->FixedUpdate(0, false); });
    Server->FlushAllEvents();
    Server->ClearAllServerEvents();

    _wire.push_back({Server->GetFrameCounter(), WriteUpdate()});
    if (Server->GetFrameCounter() % 30 == 0) {
      const FramesById* const receivers[] = {&Confirmed};
      Server->ForgetUnconfirmableStates(receivers);
    }
  }

  void StepClient() {
    while (Client->GetFrameCounter() < Server->GetFrameCounter() + Lead) {
      const int frame = Client->GetFrameCounter();
      Receive(frame);
      Me().AddInput(InputOf(0, frame), false, frame);
      Client->EnableUpdatesForEntitiesCloseToMainPlayer(Me().GetCurrentState().Position);
      Counted([&] { Client->FixedUpdate(0, false); });
      Client->FlushAllEvents();
      Client->ClearAllServerEvents();
    }
  }

  void Receive(int frame) {
    StateSyncResult& result = Client->GetSyncResult();
    result.Reset();
    for (; !_wire.empty() && _wire.front().Frame + Lead + Delay <= frame; _wire.pop_front()) {
      HuxBitStream stream(_wire.front().Bytes);
      Counted([&] { Client->ReadStateData(stream, frame - _wire.front().Frame, result); });
    }
    for (VornEntity* entity : result.GetEntitiesUpdated()) {
      if (!entity->HasFrameToConfirm()) continue;
      entity->SetLastConfirmedFrame(entity->GetLastReceivedUpdateFrame());
      Confirmed.Set(entity->GetId(), entity->GetLastReceivedUpdateFrame());
    }
    const int depth = result.GetDeepestOutOfSync();
    if (depth == 0) return;
    ++_rewinds;
    const std::vector<VornEntity*> entities = GetEntitiesToRewind(depth);
    Client->Rewind(depth);
    Counted([&] { Client->FastForward(depth, entities); });
  }

  Script _script;
  std::shared_ptr<const VornConfig> _rules;
  std::deque<Update> _wire;
  HuxBitStream _update;
  int _rewinds = 0;
  std::size_t _allocations = 0;

 public:
  FramesById Confirmed;
  std::unique_ptr<VornSession> Server;
  std::unique_ptr<VornSession> Client;
};

}  // namespace nimbrel::tests
