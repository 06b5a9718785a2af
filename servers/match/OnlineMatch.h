#pragma once
#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "netplay/GameServerConnection.h"
#include "servers/match/MatchHost.h"
#include "servers/match/RemotePlayer.h"

namespace nimbrel::servers {

// What matches are made of. The rules must know the ways of bots.
struct GameData {
  std::shared_ptr<const vexmoorcore::VornConfig> Rules;
  std::shared_ptr<const vexmoorcore::QuestConfig> Quests;
};

// A match with the clients that take part in it, from the first who comes until the last has gone: players
// gather, vote where to land, play, and see the result. Bots fill up what is missing.
class OnlineMatch {
 public:
  enum class Phase { Gathering, Voting, Resolving, Playing, Over };

  // `level` belongs to the rules. The seed decides everything that isn't the players' doing.
  OnlineMatch(GameData data, const vexmoorcore::LevelConfig& level, int gameMode, std::int64_t seed,
              const core::Clock& clock);
  // Ends the connections that are left.
  ~OnlineMatch();
  OnlineMatch(const OnlineMatch&) = delete;
  OnlineMatch& operator=(const OnlineMatch&) = delete;

  Phase GetPhase() const { return _phase; }
  int GetGameMode() const { return _gameMode; }
  // Nobody is there any more, or nothing is left to do.
  bool IsAbandoned() const { return _isAbandoned; }
  // From the start on.
  MatchHost* GetMatch() const { return _match.get(); }

  // Takes in a client with its CONNECT. One that has been here before, with the same id and token, gets its
  // place back, also in a match that runs. False when there is no place for it.
  bool Join(std::shared_ptr<netplay::gameserver::GameServerConnection> connection,
            const netplay::gameserver::ConnectionRequest& request);

  // Often enough to keep up with 30 frames a second.
  void Update();

 private:
  // Somebody who came as a client. Bots have no seat.
  struct Seat {
    std::string PlayerId;
    std::string AuthToken;
    std::string PartyId;
    std::shared_ptr<netplay::gameserver::GameServerConnection> Connection;
    int Identity = 0;
    std::optional<netplay::gameserver::MapVoteMessage> Vote{};
    bool HasNewVote = false;
    std::unique_ptr<RemotePlayer> Player{};  // once the match runs
  };

  void Gather();
  void TakeVotes();
  void Play();
  void KeepInTouch();

  void Enter(Phase phase);
  void AssignPlaces();
  void ChooseStarts();
  void StartMatch();

  template <class MakeMessage>
  void SendToAll(MakeMessage makeMessage);
  netplay::gameserver::GameServerMessage LobbyMessage() const;
  netplay::gameserver::GameServerMessage PhaseMessage() const;
  // For what is done again and again: so much time has passed since the last time.
  bool IsDue(core::Ticks interval);
  const vexmoorcore::VornPlayerInfo& InfoOf(const Seat& seat) const {
    return _players[static_cast<std::size_t>(seat.Identity)];
  }
  // Of the first storm, around the centre of the map.
  int FirstRadius() const;

  const GameData _data;
  const vexmoorcore::LevelConfig& _level;
  const int _gameMode;
  const std::int64_t _seed;
  const core::Clock& _clock;

  Phase _phase = Phase::Gathering;
  core::Time _phaseBegan;
  core::Time _lastBeat;  // when something regular was sent last
  core::Time _lastPing;
  core::Time _lastCompany;  // when somebody was there last
  bool _isAbandoned = false;
  std::vector<Seat> _seats;                           // in the order in which they came
  std::vector<vexmoorcore::VornPlayerInfo> _players;  // all of the match, by identity
  std::unique_ptr<MatchHost> _match;
  core::Time _startTime;
};

}  // namespace nimbrel::servers
