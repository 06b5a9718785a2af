#pragma once
#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "netplay/GameServerConnection.h"
#include "servers/match/GameData.h"
#include "servers/match/MatchHost.h"
#include "servers/match/PlayerBook.h"
#include "servers/match/RemotePlayer.h"

namespace nimbrel::servers {

// A match with the clients that take part in it, from the first who comes until the last has gone: players
// gather, vote where to land, play, and see the result. Bots fill up what is missing.
class OnlineMatch {
 public:
  enum class Phase { Gathering, Voting, Resolving, Playing, Over };

  // `level` belongs to the rules. The seed decides everything that isn't the players' doing. The book, if
  // there is one, hears of starts and results.
  OnlineMatch(GameData data, const vexmoorcore::LevelConfig& level, int gameMode, std::int64_t seed,
              const core::Clock& clock, PlayerBook* book = nullptr);
  // Ends the connections that are left.
  ~OnlineMatch();
  OnlineMatch(const OnlineMatch&) = delete;
  OnlineMatch& operator=(const OnlineMatch&) = delete;

  Phase GetPhase() const { return _phase; }
  const vexmoorcore::LevelConfig& GetLevel() const { return _level; }
  // Nobody is there any more, or nothing is left to do.
  bool IsAbandoned() const { return _isAbandoned; }
  // From the start on.
  MatchHost* GetMatch() const { return _match.get(); }

  // Of whoever began it, or came next and is left; null without anybody.
  const core::Endpoint* GetFirstAddress() const {
    return _seats.empty() ? nullptr : &_seats.front().Connection->GetAddress();
  }
  std::size_t CountSeats() const { return _seats.size(); }
  // Ends it, and tells all who are there. What they have done until now counts.
  void Close();

  // Whether the player is in this match and has something to come back to: who has left, or is out, is free
  // for another one.
  bool IsPlaying(const std::string& playerId) const;
  // Whoever is in this match may want another mode or party while players still gather: its word that it left
  // may have got lost. Later only those go whom their party takes along into another match. False when the
  // place stays taken.
  bool GiveUpPlace(const netplay::gameserver::ConnectionRequest& request, bool isKnown, bool isTakenAlong);
  // Some of that party are here already, and there is a place for another.
  bool Awaits(const std::string& partyId) const;
  // Takes in a client with its CONNECT. One that has been here before gets its place back, also in a match
  // that runs; without a book it shows by the same token that it is the same. Who creates a party gets places
  // for all of it; the others come into the match that has them. False when there is no place for the client.
  bool Join(std::shared_ptr<netplay::gameserver::GameServerConnection> connection,
            const netplay::gameserver::ConnectionRequest& request,
            const std::optional<PlayerProfile>& profile = {});

  // Often enough to keep up with 30 frames a second.
  void Update();

 private:
  // Somebody who came as a client. Bots have no seat.
  struct Seat {
    std::string PlayerId;
    std::string AuthToken;
    std::string PartyId;  // empty: alone
    std::optional<PlayerProfile> Profile;
    std::shared_ptr<netplay::gameserver::GameServerConnection> Connection;
    int Identity = 0;
    std::optional<netplay::gameserver::MapVoteMessage> Vote{};
    bool HasNewVote = false;
    std::unique_ptr<RemotePlayer> Player{};  // once the match runs
    // As it stood when a bot took over. It counts if the player never comes back.
    std::optional<MatchResult> SoFar{};
    bool HasResult = false;
    bool HasMovedOn = false;  // plays elsewhere, with its party
  };

  // A party keeps its places until all have come, or too much time has passed.
  struct Party {
    std::string Id;
    std::size_t Size = 0;
    core::Time Began;
    bool IsAssembled = false;
  };

  void Gather();
  void AssembleParties();
  void TakeVotes();
  void ShowVote(const Seat& voter, const Seat& to);
  void Play();
  void KeepInTouch();

  void Enter(Phase phase);
  // False when they don't all fit in.
  bool AssignPlaces();
  // From the first level to one above the highest of the people.
  void LevelBots();
  std::vector<Seat*> MembersOf(const std::string& partyId);
  void ChooseStarts();
  void StartMatch();
  bool MayReturn(const Seat& seat) const;
  static bool IsSame(const Seat& seat, const netplay::gameserver::ConnectionRequest& request, bool isKnown) {
    return isKnown || seat.AuthToken == request.authToken;
  }
  MatchResult GetResult(const Seat& seat, int placement) const;
  // For those of the teams that this frame has ended.
  void KeepResults();
  // As it stands now, or stood when a bot took over.
  void KeepResult(Seat& seat, int placement);
  // Once for each seat.
  void KeepResult(Seat& seat, const MatchResult& result);

  void SendToAll(const netplay::gameserver::GameServerMessage& message) const;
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
  PlayerBook* const _book;

  Phase _phase = Phase::Gathering;
  core::Time _phaseBegan;
  core::Time _lastBeat;  // when something regular was sent last
  core::Time _lastPing;
  core::Time _lastCompany;  // when somebody was there last
  bool _isAbandoned = false;
  std::vector<Seat> _seats;  // in the order in which they came
  std::vector<Party> _parties;
  const std::vector<vexmoorcore::VornPlayerInfo> _bots;  // who would play without any client, by identity
  std::vector<vexmoorcore::VornPlayerInfo> _players;     // all of the match, by identity
  std::unique_ptr<MatchHost> _match;
  core::Time _startTime;
};

}  // namespace nimbrel::servers
