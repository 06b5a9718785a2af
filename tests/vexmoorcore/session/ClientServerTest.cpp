#include <gtest/gtest.h>

#include <deque>
#include <functional>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "support/TestRules.h"

// A server and a client, side by side, with a wire between them that takes a few frames.
namespace {

using namespace nimbrel::vexmoorcore;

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
      if (entity->HasStoredState(0)) _confirmed[entity->GetId()] = 0;
    }
  }

  VornPlayer& Me() { return *Client->GetPlayer(0); }
  VornPlayer& MeOnServer() { return *Server->GetPlayer(0); }
  int GetRewinds() const { return _rewinds; }

  void Run(int frames) {
    for (int i = 0; i < frames; ++i) {
      StepServer();
      StepClient();
    }
  }

  // A match in which nothing happens by itself.
  static std::shared_ptr<const VornConfig> Peaceful() {
    return nimbrel::tests::TestRules([](VornConfig& rules) {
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

  VornInput InputOf(int player, int frame) const {
    VornInput input = _script(player, frame);
    input.Frame = static_cast<std::int16_t>(frame);
    return input;
  }

  void StepServer() {
    const int frame = Server->GetFrameCounter();
    for (VornPlayer* player : Server->GetAllPlayers())
      player->AddInput(InputOf(player->GetId(), frame), false, frame);
    Server->FixedUpdate(0, false);
    Server->FlushAllEvents();
    Server->ClearAllServerEvents();

    HuxBitStream stream;
    Server->WriteStateDataForPlayer(MeOnServer(), stream, _confirmed,
                                    Server->GetEntitiesToWrite(MeOnServer(), _confirmed));
    _wire.push_back({Server->GetFrameCounter(), stream.ToByteArray()});
    if (Server->GetFrameCounter() % 30 == 0) {
      const VornSession::ConfirmedFrames* const receivers[] = {&_confirmed};
      Server->ForgetUnconfirmableStates(receivers);
    }
  }

  void StepClient() {
    while (Client->GetFrameCounter() < Server->GetFrameCounter() + Lead) {
      const int frame = Client->GetFrameCounter();
      Receive(frame);
      Me().AddInput(InputOf(0, frame), false, frame);
      Client->EnableUpdatesForEntitiesCloseToMainPlayer(Me().GetCurrentState().Position);
      Client->FixedUpdate(0, false);
      Client->FlushAllEvents();
      Client->ClearAllServerEvents();
    }
  }

  void Receive(int frame) {
    StateSyncResult& result = Client->GetSyncResult();
    result.Reset();
    for (; !_wire.empty() && _wire.front().Frame + Lead + Delay <= frame; _wire.pop_front()) {
      HuxBitStream stream(_wire.front().Bytes);
      Client->ReadStateData(stream, frame - _wire.front().Frame, result);
    }
    for (VornEntity* entity : result.GetEntitiesUpdated()) {
      if (!entity->HasFrameToConfirm()) continue;
      entity->SetLastConfirmedFrame(entity->GetLastReceivedUpdateFrame());
      _confirmed[entity->GetId()] = entity->GetLastReceivedUpdateFrame();
    }
    const int depth = result.GetDeepestOutOfSync();
    if (depth == 0) return;
    ++_rewinds;
    std::vector<VornEntity*> entities = result.GetEntitiesUpdated();
    for (VornPlayer* member : Client->GetPlayersInTeam(0)) {
      if (std::find(entities.begin(), entities.end(), member) == entities.end()) entities.push_back(member);
    }
    entities.push_back(Client->GetStorm());
    Client->Rewind(depth);
    Client->FastForward(depth, entities);
  }

  Script _script;
  std::shared_ptr<const VornConfig> _rules;
  VornSession::ConfirmedFrames _confirmed;
  std::deque<Update> _wire;
  int _rewinds = 0;

 public:
  std::unique_ptr<VornSession> Server;
  std::unique_ptr<VornSession> Client;
};

// Walks about and strikes at nothing now and then.
VornInput Wander(int /*player*/, int frame) {
  VornInput input;
  input.JoystickStrength = frame % 50 < 40 ? 7 : 0;
  input.JoystickRotation = static_cast<std::uint8_t>(frame / 25 * 11 % 64);
  input.PrimaryAttackButton = frame % 90 < 15;
  return input;
}

TEST(ClientServer, WhoWalksAloneIsNeverCorrected) {
  ClientAndServer match(Wander, 1);
  match.Run(1800);
  EXPECT_EQ(match.GetRewinds(), 0);
  EXPECT_EQ(match.Client->GetMainPlayerDesyncs(), 0);
  EXPECT_GT(match.Client->GetPredictionCount(VornEntityType::EntityTypePlayer).Matches, 1700);
}

TEST(ClientServer, ANudgeOnTheServerIsCorrectedOnce) {
  ClientAndServer match(Wander, 1);
  match.Run(300);
  match.MeOnServer().GetCurrentState().Position.X += FixedMath::One;
  match.Run(60);
  EXPECT_EQ(match.GetRewinds(), 1);
  EXPECT_EQ(match.Client->GetMainPlayerDesyncs(), 1);
  match.Run(300);
  EXPECT_EQ(match.GetRewinds(), 1);
}

// Everybody fights everybody. Predictions go wrong all the time; what the server says holds in the end.
TEST(ClientServer, AfterABrawlBothSidesSeeTheSame) {
  constexpr int Brawl = 900;
  const auto script = [](int player, int frame) {
    VornInput input;
    if (frame >= Brawl) return input;
    input.JoystickStrength = 7;
    input.JoystickRotation = static_cast<std::uint8_t>((frame / 20 * 13 + player * 17) % 64);
    input.PrimaryAttackButton = (frame + player * 5) % 25 < 12;
    input.SecondaryAttackButton = (frame + player * 7) % 70 < 12;
    return input;
  };
  const auto rules = nimbrel::tests::TestRules([](VornConfig& rules) {
    rules.CountDownFrames = 0;
    rules.StormFramesToFirstAnnouncement = 30000;
    rules.StartSecondaryWeapon = VornLootType::Bomb;
    rules.InfiniteSecondaryAmmo = true;
    rules.StartSecondaryAmmo = 3;
  });
  ClientAndServer match(script, 12, rules);
  match.Run(Brawl + 600);  // time for everybody to come back
  EXPECT_GT(match.GetRewinds(), 10);

  const auto& entities = match.Server->GetAllEntities();
  for (const VornEntity* entity : entities) {
    if (const VornPlayer* player = match.Server->GetPlayer(entity->GetId())) {
      const VornPlayerState& there = player->GetCurrentState();
      // Nobody is told of an enemy who is out.
      if (!VornPlayer::IsAlive(there)) continue;
      const VornPlayerState& here = match.Client->GetPlayer(player->GetId())->GetCurrentState();
      EXPECT_EQ(here.Position, there.Position) << player->GetId();
      EXPECT_EQ(here.PrimaryWeapon, there.PrimaryWeapon) << player->GetId();
      EXPECT_EQ(here.RespawnedNumberOfTimes, there.RespawnedNumberOfTimes) << player->GetId();
    } else if (const VornEntity* same = match.Client->GetEntityWithId(entity->GetId())) {
      EXPECT_EQ(same->GetEntityType(), entity->GetEntityType());
    }
  }
}

TEST(ClientServer, BrokenUpdatesChangeNothing) {
  ClientAndServer match(Wander, 1);
  match.Run(100);
  HuxBitStream stream;
  const VornSession::ConfirmedFrames nothing;
  match.Server->WriteStateDataForPlayer(match.MeOnServer(), stream, nothing,
                                        match.Server->GetEntitiesToWrite(match.MeOnServer(), nothing));
  std::vector<std::uint8_t> bytes = stream.ToByteArray();
  const std::uint64_t before = match.Client->GetStateHash();
  StateSyncResult result;
  for (std::size_t length : {std::size_t{0}, std::size_t{1}, std::size_t{9}}) {
    HuxBitStream cut(std::span<const std::uint8_t>(bytes).first(length));
    match.Client->ReadStateData(cut, 4, result);
    EXPECT_EQ(match.Client->GetStateHash(), before) << length;
  }
  HuxBitStream old(bytes);
  EXPECT_EQ(match.Client->ReadStateData(old, 30, result), 0) << "too old to be of use";
}

}  // namespace
