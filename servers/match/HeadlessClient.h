#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "core/net/MessageQueue.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "netplay/ClientConversation.h"
#include "netplay/VexmoorReliableUdpManager.h"
#include "netplay/match/ClientMatch.h"
#include "servers/match/OnlineMatch.h"

namespace nimbrel::servers {

// A player without a screen: joins a game server like the game does, plays a match with the same classes, and
// keeps count of how well it went. Whoever steers it sees no more than a player would.
class HeadlessClient final : private netplay::MatchOwner {
 public:
  // Fills the input of one frame, like MatchOwner::ReadControls.
  using Hands =
      std::function<void(vexmoorcore::VornSession& session, vexmoorcore::VornInput& input, bool isShown)>;

  struct Settings {
    std::string PlayerId{};
    std::string AuthToken{};  // none: the id, for servers that take everybody at their word
    std::optional<netplay::gameserver::PartyRequest> PartyRequest{};
    int GameMode = vexmoorcore::VornConfig::GameModeVornTeam;
    Hands Steer{};                                  // none: a bot plays, on what this client knows
    std::optional<vexmoorcore::Vector2D> LandAt{};  // what it votes for; none: one of the map's starts
  };

  // `write` sends one datagram to the server; the first one leaves with the first Update. What comes back
  // goes into OnReceiveDatagram, on any one thread.
  HeadlessClient(const core::Clock& clock, GameData data, Settings settings,
                 core::ReliableUdpManager::WriteDatagram write);
  ~HeadlessClient();

  void OnReceiveDatagram(core::ByteView datagram);

  // 30 times a second or more often.
  void Update();
  // Tells the server, and is of no more use.
  void Disconnect();
  // Asks the server to be let out of the match.
  void Leave();

  enum class State { Connecting, InLobby, Playing, Disconnected };
  State GetState() const { return _state; }

  // While it plays. The session stays until the next match.
  vexmoorcore::VornSession* GetSession() { return _session.get(); }
  const netplay::ClientMatch* GetMatch() const { return _match.get(); }
  const netplay::gameserver::ServerClock& GetServerClock() const { return _talk.GetServerClock(); }
  // By team, as far as this client has heard; -1 while a team plays.
  const std::vector<int>& GetPlacements() const { return _placements; }
  // The answer to leaving.
  const std::optional<vexmoorcore::GameOverEvent>& GetExitResult() const { return _exitResult; }

  struct Figures {
    std::int64_t BytesIn = 0, BytesOut = 0;
    // Frames in which the server disagreed with what this client had predicted for its own player, while the
    // player lived. Sudden ones fall into the second after the server hurt, healed, pushed or stunned it,
    // which nobody can foresee.
    int Mispredictions = 0, SuddenMispredictions = 0;
  };
  Figures GetFigures() const;

 private:
  std::int64_t GetStopWatchTime() const override { return _talk.GetMatchTime(); }
  std::int64_t GetHalfRTT() const override { return _talk.GetServerClock().GetHalfRTT(); }
  // As data/remoteValues.json has it.
  bool MayShiftClock() const override { return true; }
  void ReceiveMessages() override;
  void Send(const netplay::gameserver::GameServerMessage& message) override;
  void ReadControls(vexmoorcore::VornInput& input, bool isShown) override;
  void HandleServerEvent(const vexmoorcore::VornEvent& event, int frame) override;
  void HandleEvent(const hux::HuxEvent<vexmoorcore::VornEntity>&) override {}

  void HandleMessage(const netplay::gameserver::GameServerMessage& message);
  void StartMatch(const netplay::gameserver::GameStateUpdate& start);
  void Vote(int mapId);
  void JudgePredictions();

  const core::Clock& _clock;
  const GameData _data;
  const Settings _settings;
  const core::ReliableUdpManager::WriteDatagram _write;
  netplay::gameserver::VexmoorReliableUdpManager _manager;
  core::MessageQueue _received;
  std::atomic<std::int64_t> _bytesIn = 0, _bytesOut = 0;
  std::atomic<core::Time> _lastReceived;

  State _state = State::Connecting;
  bool _hasKnocked = false;
  bool _hasAsked = false;
  netplay::gameserver::ClientConversation _talk;
  netplay::gameserver::LobbyState _lobby;

  std::unique_ptr<vexmoorcore::VornSession> _session;
  std::unique_ptr<netplay::ClientMatch> _match;
  std::optional<vexmoorcore::VornBot> _bot;
  std::vector<int> _placements;
  std::optional<vexmoorcore::GameOverEvent> _exitResult;

  Figures _figures;
  std::int64_t _desyncsSeen = 0;
  vexmoorcore::VornPlayerState _serverState;
  int _lastSurprise = 0;
};

}  // namespace nimbrel::servers
