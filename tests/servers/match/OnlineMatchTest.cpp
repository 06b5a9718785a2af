#include "servers/match/OnlineMatch.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <set>
#include <sstream>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/GameData.h"
#include "netplay/match/MatchPackets.h"
#include "servers/match/UdpPeers.h"
#include "support/Network.h"
#include "support/OnlineGame.h"
#include "support/Paths.h"
#include "support/TestRules.h"

namespace {

using namespace nimbrel;
using namespace nimbrel::servers;
using namespace nimbrel::vexmoorcore;
using namespace std::chrono_literals;
using tests::OnlineGame;
using State = HeadlessClient::State;

// The simulation's lines of both sides. In a sound match they have nothing to complain about, except that a
// client may try to use what somebody else was quicker to pick up, that it knows little of the last second of
// a player who has just come near, and that the bot of one that has just come back may still look for a way
// from where its player stood long ago.
class Lines {
 public:
  Lines() {
    Console::SetSink([this](std::string_view line) {
      for (const char* usual :
           {"non existing gear", "REWIND mismatch input frame", "Failed to find short path"}) {
        if (line.find(usual) != std::string_view::npos) return;
      }
      All.emplace_back(line);
    });
  }
  ~Lines() { Console::SetSink({}); }
  std::vector<std::string> All;
};

std::shared_ptr<const VornConfig> ReleasedRules() {
  std::stringstream text;
  text << std::ifstream(tests::SourcePath("data/config/vornGameConfig.json")).rdbuf();
  return netplay::LoadVornConfig(text.str(), true);
}

// Team matches on the small map.
std::shared_ptr<const VornConfig> SmallRules(const std::function<void(VornConfig&)>& change = {}) {
  return tests::TestRules([&](VornConfig& rules) {
    for (LevelConfig& level : rules.Levels) level.GameMode = VornConfig::GameModeVornTeam;
    if (change) change(rules);
  });
}

// Nobody else is there, and nothing happens by itself.
std::shared_ptr<const VornConfig> RulesForOne() {
  return SmallRules([](VornConfig& rules) {
    rules.GameModeConfigs[VornConfig::GameModeVornTeam].NumberOfPlayers = 1;
    rules.GameModeConfigs[VornConfig::GameModeVornTeam].NumberOfTeams = 1;
    rules.MobSpawnPoints.clear();
    rules.StormFramesToFirstAnnouncement = 30000;
  });
}

void Wander(VornSession&, VornInput& input, bool) {
  input.JoystickStrength = input.Frame % 50 < 40 ? 7 : 0;
  input.JoystickRotation = static_cast<std::uint8_t>(input.Frame / 25 * 11 % 64);
  input.PrimaryAttackButton = input.Frame % 90 < 15;
}

std::vector<int> PlacementsOf(const VornSession& session) {
  std::vector<int> placements;
  for (int team = 0; team < session.GetGameModeConfig().NumberOfTeams; ++team) {
    placements.push_back(session.GetTeamPlacement(team));
  }
  return placements;
}

// What one id names is the same thing on both sides, as long as both have it.
void ExpectSameEntities(const VornSession& server, const VornSession& client) {
  for (const VornEntity* entity : client.GetAllEntities()) {
    const VornEntity* same = server.GetEntityWithId(entity->GetId());
    EXPECT_TRUE(!same || same->GetEntityType() == entity->GetEntityType()) << entity->ToString();
  }
}

TEST(OnlineMatch, WhoWalksAloneIsNeverCorrected) {
  const Lines lines;
  OnlineGame game(RulesForOne(), {.OneWayLatency = 100ms});
  HeadlessClient& client = game.Join("p", {.Steer = Wander});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  game.PlayFor(75s);
  ASSERT_GT(client.GetSession()->GetFrameCounter(), 2100);
  EXPECT_EQ(client.GetSession()->GetMainPlayerDesyncs(), 0);
  EXPECT_EQ(client.GetMatch()->States.GetRewinds(), 0);
  EXPECT_GT(client.GetSession()->GetPredictionCount(VornEntityType::EntityTypePlayer).Matches, 2000);
  EXPECT_THAT(lines.All, testing::IsEmpty());
}

TEST(OnlineMatch, ALineThatGetsSlowerIsMadeUpFor) {
  core::LagAmount lag{.OneWayLatency = 50ms, .Jitter = 10ms};
  OnlineGame game(RulesForOne(), lag);
  HeadlessClient& client = game.Join("p", {.Steer = Wander});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  game.PlayFor(20s);
  EXPECT_EQ(client.GetSession()->GetMainPlayerDesyncs(), 0);
  lag.OneWayLatency = 200ms;
  game.SetLag(lag);
  game.PlayFor(20s);
  const std::int64_t before = client.GetSession()->GetMainPlayerDesyncs();
  int updates = 0;
  game.OnAnswered = [&](auto&, const OnlineGame::Message& message) {
    updates += message.stateData.has_value();
  };
  game.PlayFor(30s);
  EXPECT_EQ(client.GetSession()->GetMainPlayerDesyncs(), before);
  EXPECT_GT(updates, 28 * 30) << "it isn't taken for a full one for good, where others would move in jerks";
}

struct Network {
  const char* Name;
  core::LagAmount Lag;
  double SecondsPerMisprediction;
  int BytesPerSecond = 0;
};

// VEXMOOR_SOAK=100 plays a hundred matches over each of them.
int CountMatches() {
  const char* soak = std::getenv("VEXMOOR_SOAK");
  return soak ? std::atoi(soak) : 1;
}

// For how long clients show somebody of their team as standing who has fallen, or the other way round.
class Untruth {
 public:
  void Look(const VornSession& server, const std::vector<HeadlessClient*>& clients) {
    for (HeadlessClient* client : clients) {
      if (client->GetState() != State::Playing || client->GetMatch()->GetGameOver()) continue;
      const VornPlayer& player = *client->GetSession()->GetClientMainPlayer();
      for (const VornPlayer* member : client->GetSession()->GetPlayersInTeam(player.Info.Team)) {
        const bool stands = server.GetPlayer(member->GetId())->GetCurrentState().Health > 0;
        int& ticks = _ticks[{client, member}];
        ticks = (member->GetCurrentState().Health > 0) == stands ? 0 : ticks + 1;
        _longest = std::max(_longest, ticks);
      }
    }
  }
  double GetLongest() const { return _longest / 120.0; }  // in seconds

 private:
  std::map<std::pair<const HeadlessClient*, const VornPlayer*>, int> _ticks;
  int _longest = 0;
};

class OnlineMatchOver : public testing::TestWithParam<Network> {};

TEST_P(OnlineMatchOver, EverybodyEndsWithTheSameResult) {
  const auto rules = ReleasedRules();
  for (int seed = 1; seed <= CountMatches(); ++seed) {
    SCOPED_TRACE(seed);
    const Lines lines;
    core::LagAmount lag = GetParam().Lag;
    lag.Seed = static_cast<std::uint32_t>(seed);
    OnlineGame game(rules, lag, {.Seed = seed});
    std::vector<HeadlessClient*> clients;
    game.BytesPerSecond = GetParam().BytesPerSecond;
    for (const char* id : {"a", "b", "c", "d"}) clients.push_back(&game.Join(id));
    Untruth untruth;
    ASSERT_TRUE(game.PlayUntil([&] {
      if (game.Server.GetMatches().empty() || !game.Server.GetMatches()[0]->GetMatch()) return false;
      untruth.Look(game.Match().GetSession(), clients);
      return game.Match().IsOver();
    }));
    EXPECT_LT(untruth.GetLongest(), 1);
    game.PlayFor(5s);
    const VornSession& server = game.Match().GetSession();
    EXPECT_THAT(PlacementsOf(server), testing::Each(testing::Ge(0)));
    for (HeadlessClient* client : clients) {
      EXPECT_EQ(client->GetPlacements(), PlacementsOf(server));
      ExpectSameEntities(server, *client->GetSession());
      const HeadlessClient::Figures figures = client->GetFigures();
      const double seconds = client->GetSession()->GetFrameCounter() / 30.0;
      EXPECT_LE(figures.Mispredictions, seconds / GetParam().SecondsPerMisprediction);
      EXPECT_LT(static_cast<double>(figures.BytesIn) / seconds, 10000);
      EXPECT_LT(static_cast<double>(figures.BytesOut) / seconds, 3000);
    }
    EXPECT_THAT(lines.All, testing::IsEmpty());
  }
}

INSTANTIATE_TEST_SUITE_P(
    , OnlineMatchOver,
    testing::Values(
        Network{"AnOrdinaryNetwork", {.OneWayLatency = 100ms, .Jitter = 20ms, .PacketLossRate = 0.02}, 10},
        Network{"ABadNetwork",
                {.OneWayLatency = 300ms, .Jitter = 40ms, .PacketLossRate = 0.1, .PacketDoublingRate = 0.02},
                5},
        Network{"AThinNetwork", {.OneWayLatency = 60ms, .Jitter = 10ms, .PacketLossRate = 0.01}, 10, 4000}),
    [](const auto& info) { return info.param.Name; });

// A full match over a bad network. All the time somebody's device is away, and comes back from another
// address.
TEST(OnlineMatch, AMatchOutlastsEverythingThatNetworksDo) {
  const auto rules = ReleasedRules();
  for (int seed = 1; seed <= CountMatches(); ++seed) {
    SCOPED_TRACE(seed);
    const Lines lines;
    OnlineGame game(rules,
                    {.OneWayLatency = 60ms,
                     .Jitter = 60ms,
                     .PacketLossRate = 0.1,
                     .PacketDoublingRate = 0.05,
                     .Seed = static_cast<std::uint32_t>(seed)},
                    {.Seed = seed});
    std::vector<HeadlessClient*> clients;
    const auto join = [&](std::size_t i) { return &game.Join("client " + std::to_string(i)); };
    for (std::size_t i = 0; i < 12; ++i) clients.push_back(join(i));
    ASSERT_TRUE(game.PlayUntil([&] {
      return std::ranges::all_of(clients, [](auto* client) { return client->GetState() == State::Playing; });
    }));
    VornSession& server = game.Server.GetMatches()[0]->GetMatch()->GetSession();
    std::vector<int> teams;
    for (HeadlessClient* client : clients) {
      teams.push_back(client->GetSession()->GetClientMainPlayer()->Info.Team);
    }
    const auto plays = [&](std::size_t i) { return server.GetTeamPlacement(teams[i]) < 0; };

    int returns = 0;
    HeadlessClient& steady = *clients[0];
    for (std::size_t turn = 1; server.ShouldUpdateSession(); turn = turn % 11 + 1) {
      const HeadlessClient::Figures before = steady.GetFigures();
      const bool leaves = plays(turn);
      if (leaves) game.Drop(*clients[turn]);
      game.PlayFor(10s);
      // Who is out by now would begin another match.
      if (leaves) clients[turn] = plays(turn) ? join(turn) : nullptr;
      game.PlayFor(5s);
      returns += leaves && clients[turn] && clients[turn]->GetState() == State::Playing;
      const HeadlessClient::Figures now = steady.GetFigures();
      EXPECT_LT(now.BytesIn - before.BytesIn, 15 * 10000);
      EXPECT_LT(now.BytesOut - before.BytesOut, 15 * 3000);
    }
    EXPECT_GE(returns, 5);
    EXPECT_LT(server.GetMemory()->GetSize(), 5 << 20);
    EXPECT_LT(steady.GetSession()->GetMemory()->GetSize(), 2 << 20);
    game.PlayFor(5s);
    for (HeadlessClient* client : clients) {
      if (!client || client->GetState() != State::Playing) continue;
      // Whose team fell during the handshake plays the next match, on the other map.
      if (client->GetSession()->GetLevelConfig().Id != server.GetLevelConfig().Id) continue;
      EXPECT_EQ(client->GetPlacements(), PlacementsOf(server));
    }
    EXPECT_THAT(lines.All, testing::IsEmpty());
  }
}

// However late somebody comes back over a bad line: it plays again at once, and hears how it ended.
TEST(OnlineMatch, WhoReturnsJustBeforeTheEndHearsTheResult) {
  constexpr int Frames = 300;
  const auto rules = SmallRules([](VornConfig& rules) {
    rules.EnableEyeOfTheStorm = false;
    rules.GameTimeFrames = Frames;
  });
  int returns = 0;
  for (int seed = 1; seed <= 30 * CountMatches(); ++seed) {
    SCOPED_TRACE(seed);
    const core::LagAmount lag{.OneWayLatency = 100ms,
                              .Jitter = 50ms,
                              .PacketLossRate = 0.1,
                              .Seed = static_cast<std::uint32_t>(seed)};
    OnlineGame game(rules, lag, {.Seed = seed});
    HeadlessClient& client = game.Join("p");
    HeadlessClient& other = game.Join("q");
    ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
    const VornSession& server = game.Match().GetSession();
    ASSERT_TRUE(game.PlayUntil([&] { return server.GetFrameCounter() >= Frames - 60 + seed % 30; }));
    game.Drop(client);
    HeadlessClient& back = game.Join("p");
    game.PlayFor(5s);
    if (game.Server.GetMatches().size() > 1) continue;  // the handshake took too long
    ++returns;
    EXPECT_EQ(back.GetState(), State::Playing);
    EXPECT_EQ(back.GetPlacements(), PlacementsOf(server));
    EXPECT_EQ(other.GetPlacements(), PlacementsOf(server));
  }
  EXPECT_GT(returns, 10);
}

TEST(OnlineMatch, ABotPlaysForWhoeverFallsSilentUntilTheyReturn) {
  OnlineGame game(RulesForOne(), {.OneWayLatency = 50ms});
  HeadlessClient& client = game.Join("p", {.Steer = Wander});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  game.PlayFor(20s);
  const VornPlayer& player = *game.Match().GetSession().GetPlayer(0);
  EXPECT_FALSE(player.IsControlledByBot());

  // The device answers, but nobody plays.
  game.HoldsBack = [](auto&, const OnlineGame::Message& message) { return message.controlData.has_value(); };
  game.PlayFor(16s);
  EXPECT_TRUE(player.IsControlledByBot());
  EXPECT_EQ(client.GetState(), State::Playing);
  game.HoldsBack = {};
  game.PlayFor(1s);
  EXPECT_FALSE(player.IsControlledByBot());

  game.Drop(client);
  game.PlayFor(14s);
  EXPECT_FALSE(player.IsControlledByBot());
  game.PlayFor(2s);
  EXPECT_TRUE(player.IsControlledByBot());

  HeadlessClient& thief = game.Join("p", {.AuthToken = "another", .Steer = Wander});
  game.PlayFor(2s);
  EXPECT_EQ(thief.GetState(), State::Disconnected) << "somebody else with the same name";
  EXPECT_TRUE(player.IsControlledByBot());

  HeadlessClient& back = game.Join("p", {.Steer = Wander});
  ASSERT_TRUE(game.PlayUntil([&] { return back.GetState() == State::Playing; }, 5s));
  game.PlayFor(5s);
  EXPECT_FALSE(player.IsControlledByBot());
  const std::int64_t wrong = back.GetSession()->GetMainPlayerDesyncs();
  game.PlayFor(20s);
  EXPECT_EQ(back.GetSession()->GetMainPlayerDesyncs(), wrong) << "it has caught up";
  EXPECT_EQ(game.Server.GetMatches().size(), 1u);
}

// It hears the match, and nobody hears it: it would stand in a dead one for long.
TEST(OnlineMatch, WhomNobodyHearsIsToldSo) {
  OnlineGame game(RulesForOne(), {.OneWayLatency = 50ms, .PacketLossRate = 0.3});
  HeadlessClient& client = game.Join("p");
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  game.PlayFor(5s);
  game.HoldsBack = [](auto&, auto&) { return true; };
  EXPECT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Disconnected; }, 18s));
}

TEST(OnlineMatch, WhoLeavesIsToldHowItStandsAndMayPlayAnother) {
  OnlineGame game(SmallRules(), {.OneWayLatency = 50ms});
  HeadlessClient& client = game.Join("p");
  game.Join("q");
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  game.PlayFor(3s);
  client.Leave();
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetExitResult().has_value(); }, 5s));
  EXPECT_EQ(client.GetExitResult()->ForTeam, 0);
  EXPECT_EQ(client.GetExitResult()->TeamsLeft, 4);
  EXPECT_TRUE(client.GetExitResult()->MainPlayerScore);
  EXPECT_TRUE(game.Match().GetSession().GetPlayer(0)->IsControlledByBot());
  client.Disconnect();
  game.Join("p");
  EXPECT_TRUE(game.PlayUntil([&] { return game.Server.GetMatches().size() == 2; }, 5s));
}

// Several matches for one player would fill the server.
TEST(OnlineMatch, EverybodyHasOnePlace) {
  OnlineGame game(SmallRules());
  game.Join("p", {.AuthToken = "0"});
  game.PlayFor(1s);
  std::vector<HeadlessClient*> others;
  for (const char* token : {"1", "2", "3"}) {
    for (const int mode : {VornConfig::GameModeVornSolo, VornConfig::GameModeVornTeam}) {
      others.push_back(&game.Join("p", {.AuthToken = token, .GameMode = mode}));
    }
  }
  game.PlayFor(2s);
  EXPECT_EQ(game.Server.GetMatches().size(), 1u);
  for (HeadlessClient* other : others) EXPECT_EQ(other->GetState(), State::Disconnected);

  // Its goodbye got lost, and now it wants to play in a party.
  const netplay::gameserver::PartyRequest party{
      .partyId = "x", .partyRequestType = netplay::gameserver::PartyRequest::PartyRequestType::CREATE};
  HeadlessClient& again = game.Join("p", {.AuthToken = "0", .PartyRequest = party});
  ASSERT_TRUE(game.PlayUntil([&] { return again.GetState() == State::Playing; }, 60s));
  EXPECT_GT(game.Match().GetSession().GetPlayer(0)->Info.PartyHash, 0);
  EXPECT_EQ(game.Server.GetMatches().size(), 1u);
}

TEST(OnlineMatch, WhoIsOutHoldsNothingUpAndMayPlayAnother) {
  OnlineGame game(ReleasedRules(), {.OneWayLatency = 50ms});
  HeadlessClient& client = game.Join("p", {.Steer = Wander});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetMatch() && client.GetMatch()->GetGameOver(); }));
  game.PlayFor(5s);
  const std::size_t before = client.GetSession()->GetMemory()->GetSize();
  game.PlayFor(20s);
  ASSERT_FALSE(game.Match().IsOver());
  EXPECT_LT(client.GetSession()->GetMemory()->GetSize(), before + before / 20) << "it looks on";

  client.Disconnect();
  HeadlessClient& again = game.Join("p");
  game.PlayFor(3s);
  EXPECT_EQ(again.GetState(), State::InLobby) << "and not on in the old match";
}

// Honest clients hold still by themselves.
TEST(OnlineMatch, NobodyMovesBeforeTheMatchBegins) {
  const auto rules = RulesForOne();
  OnlineGame game(rules);
  HeadlessClient& client = game.Join("p");
  game.OnSent = [&](const core::Endpoint& from, core::ByteView datagram) {
    auto message = netplay::gameserver::GameNetworkingSerializer::Deserialize(datagram);
    if (!message.controlData) return;
    HuxBitStream stream(*message.controlData);
    const int frame = netplay::InputPacket::Read(stream).Inputs[0].Frame;
    netplay::InputPacket forged;
    forged.Inputs.push_back({.JoystickStrength = 7});
    stream.Reset();
    forged.Write(stream, frame);
    message.controlData = stream.ToByteArray();
    game.Server.OnReceiveDatagram(from, netplay::gameserver::GameNetworkingSerializer::Serialize(message));
  };
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  const VornSession& server = game.Match().GetSession();
  const VornPlayer& player = *server.GetPlayer(0);
  const auto isAt = [&](int frame) { return [&, frame] { return server.GetFrameCounter() >= frame; }; };
  ASSERT_GT(rules->CountDownFrames, 20);
  ASSERT_TRUE(game.PlayUntil(isAt(rules->CountDownFrames)));
  EXPECT_EQ(player.GetCurrentState().Position, player.Info.SpawnPosition);
  ASSERT_TRUE(game.PlayUntil(isAt(rules->CountDownFrames + 10)));
  EXPECT_NE(player.GetCurrentState().Position, player.Info.SpawnPosition);
}

TEST(OnlineMatch, ATeamLandsWhereMostOfItWants) {
  OnlineGame game(SmallRules());
  std::map<int, std::set<int>> votesSeen;  // by the client's number, whose
  game.OnAnswered = [&](const core::Endpoint& to, const OnlineGame::Message& message) {
    if (message.mapVoteMessage) votesSeen[to.Port].insert(message.mapVoteMessage->senderIdentity);
  };
  const Vector2D wish = Vector2D::Tiles(5, -6);
  HeadlessClient& client = game.Join("a", {.LandAt = Vector2D::Tiles(-8, 8)});
  game.Join("b", {.LandAt = wish});
  HeadlessClient& mate = game.Join("c", {.LandAt = wish});
  game.Join("enemy", {.LandAt = wish});
  ASSERT_TRUE(game.PlayUntil([&] { return !votesSeen.empty(); }));
  game.PlayFor(1s);
  game.Drop(mate);
  game.Join("c", {.LandAt = wish});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  const VornSession& session = game.Match().GetSession();
  for (const VornPlayer* player : session.GetPlayersInTeam(0)) {
    EXPECT_LE(player->Info.SpawnPosition.Distance(wish), 11 * FixedMath::One);
    EXPECT_EQ(client.GetSession()->GetPlayer(player->GetId())->Info.SpawnPosition,
              player->Info.SpawnPosition);
  }
  using testing::Pair;
  using testing::UnorderedElementsAre;
  EXPECT_THAT(votesSeen,
              UnorderedElementsAre(Pair(1, UnorderedElementsAre(1, 2)), Pair(2, UnorderedElementsAre(0, 2)),
                                   Pair(3, UnorderedElementsAre(0, 1)), Pair(5, UnorderedElementsAre(0, 1))))
      << "mates see each other's, also who comes back, and enemies none";
}

TEST(OnlineMatch, StartsVaryFromMatchToMatch) {
  constexpr int Matches = 16;
  OnlineGame game(SmallRules(
      [](VornConfig& rules) { rules.MatchmakingTime = rules.VotingTime = rules.ResolveVotingTime = 100; }));
  for (int i = 0; i < Matches; ++i) {
    game.Join(std::to_string(i));
    game.PlayFor(1s);
  }
  std::map<std::pair<int, int>, int> starts;  // of a bot's team
  for (const auto& match : game.Server.GetMatches()) {
    const Vector2D start = match->GetMatch()->GetSession().GetPlayer(11)->Info.SpawnPosition;
    ++starts[{start.X, start.Y}];
  }
  ASSERT_EQ(game.Server.GetMatches().size(), std::size_t{Matches});
  for (const auto& [start, count] : starts) EXPECT_LE(count, Matches / 3);
}

TEST(OnlineMatch, NobodyStartsInTheLakeThatTheTeamWantsToLandIn) {
  const auto rules = SmallRules([](VornConfig& rules) {
    const std::string row = std::string(18, '.') + std::string(24, '~') + std::string(18, '.');
    LevelConfig& level = rules.Levels[0];
    level.LevelTiles = tests::TileMap({row, row, row, row, row, row, row, row});
    level.RegularGameSpawnPoints = {{.Points = std::vector<Vector2D>(3, Vector2D::Tiles(-15, 0))}};
    level.LootNodes = {};
    level.KeyShrineConfigs.clear();
    rules.MobSpawnPoints.clear();
  });
  OnlineGame game(rules);
  HeadlessClient& client = game.Join("p", {.LandAt = Vector2D()});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  for (const VornPlayer* player : game.Match().GetSession().GetAllPlayers()) {
    EXPECT_NE(player->StandingOnTile(player->GetCurrentState()), VornTileType::DeepWater);
  }
}

// Knows everybody by a token that is the id, and remembers what it hears.
struct TestBook : PlayerBook {
  Found FindPlayer(const std::string& playerId, const std::string& token,
                   const std::optional<netplay::gameserver::PartyRequest>&) override {
    std::promise<std::optional<PlayerProfile>> found;
    found.set_value(playerId == token ? std::optional(Show(playerId)) : std::nullopt);
    return found.get_future();
  }
  static PlayerProfile Show(const std::string& playerId) {
    PlayerProfile profile;
    profile.Info.Name = "The " + playerId;
    profile.Info.Avatar = 1001;
    profile.Quests.Quests = {{1, 0, 1}};
    profile.Quests.CrownBoxQuest = {500, 0, 1};
    profile.IsFirstMatch = playerId.starts_with("newcomer");
    if (playerId == "star") profile.League = vexmoor::records::ProgressionPathLeague::Silver3;
    return profile;
  }
  void OnMatchStarted(const std::string& playerId, int gameMode) override {
    Said.push_back(playerId + " starts in mode " + std::to_string(gameMode));
  }
  void OnMatchFinished(const std::string& playerId, const MatchResult& result) override {
    EXPECT_TRUE(Results.emplace(playerId, result).second);
  }
  std::vector<std::string> Said;
  std::map<std::string, MatchResult> Results;
};

std::shared_ptr<const QuestConfig> TwoQuests() {
  auto quests = std::make_shared<QuestConfig>();
  const auto quest = [](int id, Quest::Definition::GoalType type, int amount) {
    Quest::Definition definition;
    definition.questId = id;
    definition.steps.emplace_back().goals = {{.type = type, .amount = amount}};
    return definition;
  };
  quests->dailyQuests = {quest(1, Quest::Definition::GoalType::Games, 1)};
  quests->dailyGachaQuest = quest(500, Quest::Definition::GoalType::Crowns, 100);
  quests->Init();
  return quests;
}

TEST(OnlineMatch, TheBookHasEachResultOnceAndBeforeThePlayer) {
  TestBook book;
  OnlineGame game(SmallRules(), {.OneWayLatency = 50ms}, {.Book = &book}, TwoQuests());
  HeadlessClient& client = game.Join("p");
  HeadlessClient& leaver = game.Join("leaver");
  HeadlessClient& thief = game.Join("p2", {.AuthToken = "p"});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  EXPECT_EQ(thief.GetState(), State::Disconnected);
  EXPECT_THAT(book.Said, testing::ElementsAre("p starts in mode 1", "leaver starts in mode 1"));
  EXPECT_EQ(client.GetSession()->GetClientMainPlayer()->Info.Name, "The p");
  EXPECT_EQ(client.GetSession()->GetClientMainPlayer()->Info.Avatar, 1001);

  leaver.Leave();
  ASSERT_TRUE(game.PlayUntil([&] { return leaver.GetExitResult().has_value(); }, 5s));
  EXPECT_EQ(book.Results.at("leaver").Placement, leaver.GetExitResult()->TeamPlacement);
  EXPECT_EQ(book.Results.at("leaver").Quests.Quests.at(0).state, Quest::State::Pending)
      << "not played to the end";

  ASSERT_TRUE(game.PlayUntil([&] {
    const bool hasHeard = client.GetPlacements().at(0) >= 0;
    EXPECT_TRUE(!hasHeard || book.Results.contains("p"));
    return hasHeard;
  }));
  const MatchResult& result = book.Results.at("p");
  EXPECT_EQ(result.Placement, client.GetPlacements().at(0));
  EXPECT_GT(result.Crowns, 0);
  EXPECT_EQ(result.Quests.Quests.at(0).state, Quest::State::Completed);
  EXPECT_GT(result.Quests.CrownBoxQuest.value().goalProgress.at(0).progress, 0);
}

std::shared_ptr<const QuestConfig> ALongWalk() {
  auto quests = std::make_shared<QuestConfig>();
  Quest::Definition walk;
  walk.questId = 1;
  walk.steps.emplace_back().goals = {{.type = Quest::Definition::GoalType::Walk, .amount = 100'000}};
  quests->dailyQuests = {walk};
  quests->Init();
  return quests;
}

// Whether others play on or nobody is there any more.
TEST(OnlineMatch, WhatWasDoneCountsForWhoNeverComesBack) {
  for (const bool hasCompany : {true, false}) {
    TestBook book;
    OnlineGame game(SmallRules(), {}, {.Book = &book}, ALongWalk());
    HeadlessClient& client = game.Join("p", {.Steer = Wander});
    if (hasCompany) game.Join("q");
    ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
    game.PlayFor(10s);
    game.Drop(client);
    const VornPlayer& player = *game.Match().GetSession().GetPlayer(0);
    ASSERT_TRUE(game.PlayUntil([&] { return player.IsControlledByBot(); }));
    const int walked = player.Quests.at(0).progression.goalProgress.at(0).progress;
    EXPECT_GT(walked, 0);
    ASSERT_TRUE(game.PlayUntil([&] { return book.Results.contains("p"); }));
    EXPECT_EQ(book.Results["p"].Quests.Quests.at(0).goalProgress.at(0).progress, walked);
  }
}

// The player was away for some time before. What was done since then counts as well.
TEST(OnlineMatch, WhatWasDoneCountsWhenTheServerEnds) {
  TestBook book;
  OnlineGame game(SmallRules(), {.OneWayLatency = 50ms, .PacketLossRate = 0.3}, {.Book = &book}, ALongWalk());
  HeadlessClient& client = game.Join("p", {.Steer = Wander});
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  const VornPlayer& player = *game.Match().GetSession().GetPlayer(0);
  for (const bool isAway : {true, false}) {
    game.HoldsBack = [=](auto&, const OnlineGame::Message& message) { return isAway && message.controlData; };
    ASSERT_TRUE(game.PlayUntil([&] { return player.IsControlledByBot() == isAway; }, 30s));
  }
  game.PlayFor(5s);
  const int walked = player.Quests.at(0).progression.goalProgress.at(0).progress;
  game.Server.Close();
  ASSERT_TRUE(book.Results.contains("p")) << "the match is lost";
  EXPECT_EQ(book.Results.at("p").Quests.Quests.at(0).goalProgress.at(0).progress, walked);
  EXPECT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Disconnected; }, 3s));
}

TEST(OnlineMatch, TheCrownsOfWhoLeavesCountForTheCrownBox) {
  TestBook book;
  OnlineGame game(SmallRules(), {}, {.Book = &book}, TwoQuests());
  HeadlessClient& client = game.Join("p");
  game.Join("q");
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  const VornSession& session = game.Match().GetSession();
  ASSERT_TRUE(game.PlayUntil([&] { return session.GetTeamsActiveCount() == 3; }));
  ASSERT_EQ(session.GetTeamPlacement(0), -1);
  client.Leave();
  ASSERT_TRUE(game.PlayUntil([&] { return book.Results.contains("p"); }));
  const MatchResult& result = book.Results["p"];
  EXPECT_GT(result.Crowns, 0);
  EXPECT_EQ(result.Quests.CrownBoxQuest.value().goalProgress.at(0).progress, result.Crowns);
}

// Its device hears the match, but nobody has played on it for long.
TEST(OnlineMatch, WhoLeavesAfterABotHasLostKeepsItsPlace) {
  OnlineGame game(SmallRules(), {}, {.Seed = 1});
  HeadlessClient& client = game.Join("p");
  game.Join("q");
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetState() == State::Playing; }));
  game.HoldsBack = [](const std::string& id, const OnlineGame::Message& message) {
    return id == "p" && message.controlData;
  };
  const VornSession& session = game.Match().GetSession();
  ASSERT_TRUE(game.PlayUntil([&] { return session.GetTeamPlacement(0) >= 0; }));
  ASSERT_TRUE(game.PlayUntil([&] { return session.GetTeamsActiveCount() < session.GetTeamPlacement(0); }));
  ASSERT_FALSE(game.Match().IsOver());
  client.Leave();
  ASSERT_TRUE(game.PlayUntil([&] { return client.GetExitResult().has_value(); }, 5s));
  EXPECT_EQ(client.GetExitResult()->TeamPlacement, session.GetTeamPlacement(0));
}

TEST(OnlineMatch, BotsAreAsStrongAsThePeopleOrALittleMore) {
  struct LevelBook : TestBook {
    Found FindPlayer(const std::string& playerId, const std::string&,
                     const std::optional<netplay::gameserver::PartyRequest>&) override {
      PlayerProfile profile = Show(playerId);
      profile.Info.Level = std::stoi(playerId);
      std::promise<std::optional<PlayerProfile>> found;
      found.set_value(profile);
      return found.get_future();
    }
  };
  for (const auto& [people, highest] : {std::pair(std::vector{"0"}, 1), {{"0", "4"}, 5}, {{"8"}, 8}}) {
    LevelBook book;
    OnlineGame game(ReleasedRules(), {}, {.Book = &book});
    for (const char* level : people) game.Join(level);
    ASSERT_TRUE(game.PlayUntil(
        [&] { return !game.Server.GetMatches().empty() && game.Server.GetMatches()[0]->GetMatch(); }));
    std::set<int> levels;
    for (const VornPlayer* player : game.Match().GetSession().GetAllPlayers()) {
      if (player->IsControlledByBot()) levels.insert(player->Info.Level);
    }
    EXPECT_EQ(*levels.begin(), 0);
    EXPECT_EQ(*levels.rbegin(), highest);
  }
}

TEST(OnlineMatch, AMapOfTheCrownPathWaitsForItsLeague) {
  using Type = netplay::gameserver::PartyRequest::PartyRequestType;
  TestBook book;
  const auto rules = SmallRules([](VornConfig& rules) {
    LevelConfig& other = rules.Levels.emplace_back(tests::TestLevel());
    other.Id = 99;
    other.GameMode = VornConfig::GameModeVornTeam;
    rules.Levels[0].UnlockedInProgressionPath = true;
    rules.Levels[0].UnlockedLeague = "Bronze1";
  });
  OnlineGame game(rules, {}, {.Book = &book});
  game.Join("star", {.PartyRequest = {{.partyId = "x", .partyRequestType = Type::CREATE, .partySize = 2}}});
  game.PlayFor(1s);
  game.Join("mate", {.PartyRequest = {{.partyId = "x", .partyRequestType = Type::JOIN}}});
  game.Join("beginner");
  game.PlayFor(1s);
  const auto& matches = game.Server.GetMatches();
  ASSERT_EQ(matches.size(), 2u);
  EXPECT_TRUE(matches[0]->GetLevel().UnlockedInProgressionPath && matches[0]->IsPlaying("star"));
  EXPECT_TRUE(matches[0]->IsPlaying("mate")) << "a party goes where its leader may";
  EXPECT_TRUE(matches[1]->IsPlaying("beginner"));
}

TEST(OnlineMatch, APartyHasItsPlacesKeptAndPlaysTogether) {
  using Type = netplay::gameserver::PartyRequest::PartyRequestType;
  OnlineGame game(SmallRules());
  for (const char* id : {"a", "b"}) game.Join(id);
  HeadlessClient& leader = game.Join(
      "leader", {.PartyRequest = {{.partyId = "x", .partyRequestType = Type::CREATE, .partySize = 3}}});
  HeadlessClient& alone = game.Join(
      "alone", {.PartyRequest = {{.partyId = "y", .partyRequestType = Type::CREATE, .partySize = 2}}});
  game.PlayFor(2s);
  for (const char* id : {"c", "d", "e", "f", "g", "h", "i"}) game.Join(id);
  game.PlayFor(7s);
  // The last two come when there would be no place left for others.
  for (const char* id : {"member 1", "member 2"}) {
    game.Join(id, {.PartyRequest = {{.partyId = "x", .partyRequestType = Type::JOIN}}});
  }
  HeadlessClient& stranger =
      game.Join("stranger", {.PartyRequest = {{.partyId = "z", .partyRequestType = Type::JOIN}}});
  game.PlayFor(2s);
  EXPECT_EQ(stranger.GetState(), State::Disconnected) << "nobody has that party";
  ASSERT_TRUE(game.PlayUntil([&] { return leader.GetState() == State::Playing; }, 60s));
  const VornSession& session = game.Match().GetSession();
  int inParty = 0;
  for (const VornPlayer* player :
       session.GetPlayersInTeam(leader.GetSession()->GetClientMainPlayer()->Info.Team)) {
    inParty += player->Info.PartyHash > 0;
  }
  EXPECT_EQ(inParty, 3);
  game.PlayFor(20s);
  EXPECT_EQ(alone.GetState(), State::Disconnected) << "whose friend never came";
}

// Both have lost a match that goes on without them. Alone they would be led back into it.
TEST(OnlineMatch, ANewPartyTakesItsMembersAlong) {
  using Type = netplay::gameserver::PartyRequest::PartyRequestType;
  OnlineGame game(SmallRules());
  std::vector<HeadlessClient*> before;
  for (const char* id : {"leader", "member", "other"}) before.push_back(&game.Join(id));
  ASSERT_TRUE(game.PlayUntil([&] { return before[2]->GetState() == State::Playing; }));
  for (int i : {0, 1}) before[i]->Disconnect();
  HeadlessClient& back = game.Join("member");
  ASSERT_TRUE(game.PlayUntil([&] { return back.GetState() == State::Playing; }, 5s));

  HeadlessClient& leader = game.Join(
      "leader", {.PartyRequest = {{.partyId = "x", .partyRequestType = Type::CREATE, .partySize = 2}}});
  game.PlayFor(1s);
  HeadlessClient& member =
      game.Join("member", {.PartyRequest = {{.partyId = "x", .partyRequestType = Type::JOIN}}});
  game.PlayFor(1s);
  // The party has no place for somebody whom it has left behind.
  before[2]->Disconnect();
  HeadlessClient& other =
      game.Join("other", {.PartyRequest = {{.partyId = "x", .partyRequestType = Type::JOIN}}});
  EXPECT_TRUE(game.PlayUntil([&] { return other.GetState() == State::Playing; }, 2s));
  ASSERT_TRUE(game.PlayUntil([&] { return member.GetState() == State::Playing; }, 60s));
  EXPECT_EQ(leader.GetState(), State::Playing);
  EXPECT_EQ(back.GetState(), State::Disconnected);
  const auto& matches = game.Server.GetMatches();
  ASSERT_EQ(matches.size(), 2u);
  for (const char* id : {"leader", "member"}) {
    EXPECT_FALSE(matches[0]->IsPlaying(id));
    EXPECT_TRUE(matches[1]->IsPlaying(id));
  }
}

// Somebody who makes one party after the other, each for mates who never come.
TEST(OnlineMatch, NoPartyKeepsAMatchFromBeginning) {
  using Type = netplay::gameserver::PartyRequest::PartyRequestType;
  OnlineGame game(SmallRules());
  HeadlessClient& client = game.Join("p");
  for (int party = 0; party < 6; ++party) {
    game.Join("nuisance", {.PartyRequest = {{.partyId = "x" + std::to_string(party),
                                             .partyRequestType = Type::CREATE,
                                             .partySize = 3}}});
    game.PlayFor(8s);
  }
  EXPECT_EQ(client.GetState(), State::Playing);
}

TEST(OnlineMatch, ANewcomerLearnsAlone) {
  TestBook book;
  OnlineGame game(ReleasedRules(), {}, {.Book = &book}, TwoQuests());
  HeadlessClient& other = game.Join("p");
  HeadlessClient& newcomer = game.Join("newcomer");
  ASSERT_TRUE(game.PlayUntil([&] { return newcomer.GetState() == State::Playing; }, 6s));
  EXPECT_TRUE(newcomer.GetSession()->IsOnboardingGame());
  EXPECT_EQ(newcomer.GetSession()->GetSeed(), newcomer.GetSession()->GetLevelConfig().CustomSeed);
  EXPECT_EQ(other.GetState(), State::InLobby);
  game.PlayFor(20s);
  EXPECT_LE(newcomer.GetFigures().Mispredictions, 5);

  // However many come at once.
  for (int i = 0; i < 25; ++i) game.Join("newcomer " + std::to_string(i));
  EXPECT_TRUE(game.PlayUntil([&] { return game.Server.GetMatches().size() == 27; }, 3s));
}

TEST(OnlineMatch, OneMachineFullOfNewcomersKeepsNobodyOut) {
  TestBook book;
  OnlineGame game(ReleasedRules(), {}, {.MaxMatches = 4, .Book = &book}, TwoQuests());
  for (int i = 0; i < 4; ++i) game.Join("newcomer " + std::to_string(i));
  ASSERT_TRUE(game.PlayUntil([&] { return game.Server.GetMatches().size() == 4; }, 3s));
  HeadlessClient& another = game.Join("newcomer of theirs");
  EXPECT_TRUE(game.PlayUntil([&] { return another.GetState() == State::Disconnected; }, 3s));
  HeadlessClient& alone = game.Join("newcomer", {}, "10.0.0.2");
  EXPECT_TRUE(game.PlayUntil([&] { return alone.GetState() == State::Playing; }, 6s));
  EXPECT_EQ(game.Server.GetMatches().size(), 4U);
}

// Strangers shout, repeat what players said, and one player floods the server. The others notice nothing.
TEST(OnlineMatch, NoiseCostsNobodyTheMatch) {
  const Lines lines;
  OnlineGame game(SmallRules(), {.OneWayLatency = 50ms});
  HeadlessClient& client = game.Join("p");
  HeadlessClient& other = game.Join("q");
  std::vector<std::pair<core::Endpoint, core::Bytes>> recorded;
  game.OnSent = [&](const core::Endpoint& from, core::ByteView datagram) {
    recorded.emplace_back(from, core::Bytes(datagram.begin(), datagram.end()));
  };
  std::mt19937 random(1);
  const auto shout = [&] {
    for (int i = 0; i < 20; ++i) {
      const auto& [from, datagram] = recorded[random() % recorded.size()];
      const auto stranger = core::Endpoint::FromText("10.0.0.2", static_cast<std::uint16_t>(random()));
      game.Server.OnReceiveDatagram(stranger, datagram);
      game.Server.OnReceiveDatagram(from, datagram);
      core::Bytes broken = datagram;
      broken[random() % broken.size()] ^= static_cast<std::uint8_t>(1 << random() % 8);
      if (broken.size() > 2) game.Server.OnReceiveDatagram(stranger, broken);
    }
    return false;
  };
  game.PlayFor(1s);
  game.PlayUntil(shout, 60s);
  ASSERT_EQ(client.GetState(), State::Playing);
  ASSERT_TRUE(game.PlayToTheEnd());
  EXPECT_EQ(game.Server.GetMatches().size(), 1u);
  for (HeadlessClient* player : {&client, &other}) {
    EXPECT_EQ(player->GetPlacements(), PlacementsOf(game.Match().GetSession()));
    EXPECT_LE(player->GetFigures().Mispredictions, 5);
  }
  EXPECT_THAT(lines.All, testing::IsEmpty());
}

// The same over real sockets, through a relay that makes the way long. Only the beginning: this takes its
// time.
TEST(OnlineMatch, PlaysOverRealSockets) {
  const auto rules = SmallRules([](VornConfig& rules) {
    rules.MatchmakingTime = rules.VotingTime = rules.ResolveVotingTime = 200;
    rules.CountDownFrames = 0;
    rules.StormFramesToFirstAnnouncement = 30000;
  });
  const GameData data{rules, std::make_shared<QuestConfig>()};
  core::IoThread io;
  const core::SystemClock clock;
  UdpGameServer server(io, clock, data, {}, core::Endpoint::FromText("127.0.0.1", 0));
  core::UdpRelay relay(io, core::Loggers::NetworkUdp, server.GetAddress(), {.OneWayLatency = 30ms});
  std::vector<std::unique_ptr<UdpHeadlessClient>> clients;
  for (const char* id : {"p", "q"}) {
    clients.push_back(std::make_unique<UdpHeadlessClient>(
        io, clock, data, HeadlessClient::Settings{.PlayerId = id}, relay.GetAddress()));
  }
  EXPECT_TRUE(tests::WaitFor([&] {
    server.Update();
    return std::ranges::all_of(clients, [](const auto& client) {
      (*client)->Update();
      const VornSession* session = (*client)->GetSession();
      return session && session->GetPredictionCount(VornEntityType::EntityTypePlayer).Matches > 30;
    });
  }));
}

}  // namespace
