#pragma once
#include <memory>
#include <vector>

#include "model/Party.h"
#include "navigation/BaseScene.h"
#include "netplay/ClientConversation.h"
#include "network/GameServerLink.h"

namespace nimbrel::vexmoor::network {

using netplay::gameserver::GameServerMessage;

// The game's connection to the game server of a match. It stays over the loading of scenes, turns what the
// server tells into GameStateData, begins the match's session at its START, and passes everything on to the
// screens.
class GameServerModule : public Component {
 public:
  // Null without a connection.
  static GameServerModule* Get() { return _instance.Get(); }
  // Whoever is away for longer has left the match.
  static constexpr std::chrono::seconds DisconnectForInactivityTime{15};
  using Phase = netplay::gameserver::GameStateUpdate::GameState;
  // Of the last lobby that named the local player.
  static inline int Identity = 0, Team = 0;

  struct Player {
    std::string Id, AuthToken;  // the token is never logged
  };
  // One connection for each object.
  void Connect(const model::GameServerTarget& target, const Player& player,
               std::unique_ptr<GameServerLink> link);
  void Send(const GameServerMessage& message);
  void Disconnect();
  // Also from the match, which needs what has come before each of its frames.
  void FlushIncomingUdpMessageQueue();

  bool HasLink() const { return _link != nullptr; }
  // The player hasn't left, nor been away for too long.
  bool IsGoingOn() const { return _link && !_hasLeft; }
  bool HasUDPConnection() const { return _link && _link->IsUp(); }
  bool HasGottenStartMessage() const { return _phase == Phase::START; }
  // What the server has entered last, and when that was heard.
  Phase GetPhase() const { return _phase; }
  core::Time GetPhaseBegan() const { return _phaseBegan; }
  // Where team-mates want to land, in the order in which they said so.
  const std::vector<netplay::gameserver::MapVoteMessage>& GetVotes() const { return _votes; }
  const netplay::gameserver::ClientConversation& Talk() const { return *_talk; }
  GameServerLink& Link() { return *_link; }

  // Once it has torn itself down after a lost connection.
  Event<> OnDisconnectedFromServer;
  // The app was away for too long, and the match goes on without the player.
  Event<> OnAwayTooLong;

  void OnWake() override { _instance = this; }
  void OnFrame() override;
  void OnPause(bool paused) override;
  void OnQuit() override { Disconnect(); }
  void OnDestroy() override { Disconnect(); }

 private:
  void HandleMessage(const GameServerMessage& message);
  void ReportOrder(netplay::gameserver::MessageType type);

  static inline Handle<GameServerModule> _instance;
  std::unique_ptr<GameServerLink> _link;
  std::unique_ptr<netplay::gameserver::ClientConversation> _talk;
  std::string _playerId;
  bool _hasKnocked = false, _hasAsked = false, _hasHeard = false, _hasLeft = false, _isClosed = false;
  std::size_t _expected = 0;  // of the first messages in their usual order
  Phase _phase = Phase::MATCHMAKING;
  core::Time _phaseBegan{}, _timePaused;
  std::vector<netplay::gameserver::MapVoteMessage> _votes;
};

}  // namespace nimbrel::vexmoor::network
