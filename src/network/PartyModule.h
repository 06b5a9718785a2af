#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/net/TcpStream.h"
#include "core/time/Clock.h"
#include "model/Party.h"
#include "navigation/BaseScene.h"
#include "netplay/party/PartyServerMessage.h"

namespace nimbrel::vexmoor::network {

using netplay::partyserver::PartyServerMessage;
using netplay::partyserver::PlayerLobbyState;

enum class PartyMessageType : int {
  Chat,
  Joined,
  Left,
  NewGameMode,
  YouAreTheLeader,
  NotInAGroup,
  ChatDisabled
};

// A line of the party's chat.
struct ChatMessageBacklog {
  PartyMessageType MessageType = PartyMessageType::Chat;
  // Chat: the sender's id, and the text. Joined and Left: the member's name.
  std::vector<std::string> Parameters;
  core::Time Timestamp{};  // UTC
  // Of a chat line, as they were then: they may have left.
  std::optional<PlayerLobbyState> Sender = {};
};

// The player's party: who is in it, who is ready, what they say.
//
//   PartyModule::Instance().InviteFriend(id);    // makes a party when there is none
//   if (const auto* party = PartyModule::Instance().GetParty()) for (const auto& member : party->players) ...
//
// Draw it anew on OnPartyChanged.
class PartyModule : public Component {
 public:
  static constexpr int MaxPartySize = netplay::partyserver::MaxPartySize;
  using Party = model::Party<PlayerLobbyState>;

  // On the object "Globals"; made there if need be.
  static PartyModule& Instance();

  // Members, their readiness, their looks; also when the party has ended.
  platform::Event<> OnPartyChanged;
  // Each line of the chat but the player's own.
  platform::Event<const ChatMessageBacklog&> OnChatLine;
  // The social overlay is open: lines that arrive count as read.
  bool IsChatShown = false;

  // --- in and out

  bool InParty() const { return _party && !_party->partyId.empty(); }
  // Null without one.
  const Party* GetParty() const { return InParty() ? &*_party : nullptr; }
  bool IsPartyLeader() const;
  int GetGameMode() const { return _party ? _party->GameMode : 1; }

  // Invites, and asks the social server for a party first when there is none. The friend has a minute.
  void InviteFriend(const std::string& friendId);
  void InviteFriendToParty(const std::string& friendId);  // without asking for a party
  bool HasPlayerPendingInvite(const std::string& playerId) const;
  int GetNumberOfPendingInvites() const { return static_cast<int>(_pendingInvites.size()); }
  // Refused while there is a party, or a connection.
  void CreateParty(const std::string& address);
  void JoinParty(const std::string& address, const std::string& partyId);
  void LeaveParty();
  // The leader sends somebody away.
  void KickPlayer(const std::string& playerId);
  // The party's last member leaves it, unless somebody is still invited.
  void OnReturnToMainMenuWithParty();

  // --- what members do

  // The player's own record, or null. Change a copy, and send it.
  const PlayerLobbyState* GetLocalPlayer() const;
  void SendUpdatePlayerLobbyState(const PlayerLobbyState& own);
  void PlayerChangedBubbleState(netplay::partyserver::PlayerState newState);
  // Once all are ready, the leader's game searches a match for all. Called by the leader's own button too.
  void CheckIfEveryoneIsReady();
  // The next match needs everybody's word anew: each game takes back its own player's, and says so. If it
  // changed what others have said, they would wait for each other for ever.
  void ResetAllPlayersInPartyReady();
  static void ResetAllPartyMembersReady();
  std::vector<PlayerLobbyState> GetPlayersWithDifferentEngineVersionThanLeader() const;

  // --- chat

  // What was said stays until the next party begins, so that whoever has said it can still be reported.
  static constexpr std::size_t MostChatLines = 100;  // older ones are forgotten
  void SendChatMessage(const std::string& text);
  const std::vector<ChatMessageBacklog>& GetChatMessages() const { return _chatBacklog; }
  int GetUnreadChatMessagesCount() const { return _unseenChatMessages; }
  void ClearUnreadChatMessages() { _unseenChatMessages = 0; }

  void Send(const PartyServerMessage& message);
  // As if the server had said it.
  void FireTestMessage(const PartyServerMessage& message) { HandleMessage(message); }

  void OnWake() override;
  void OnFrame() override;
  void OnPause(bool paused) override;
  void OnDestroy() override { CloseSocket(); }
  void OnQuit() override { CloseSocket(); }

 private:
  struct PendingInvite {
    std::string SentToPlayerId;
    core::Time TimedOutAt;
  };

  bool MayConnect(std::string_view what) const;
  void Connect(const std::string& address, const std::string& partyId);
  void CloseSocket();
  void OnDisconnected();
  void FlushIncoming();
  void HandleMessage(const PartyServerMessage& message);
  void OnRefused(netplay::partyserver::ConnectionRequest::ConnectionErrorCode reason);
  void OnPartyState(const netplay::partyserver::PartyState& state);
  void OnPlayerJoined(const PlayerLobbyState& player);
  void OnPlayerLeft(const std::string& playerId);
  void OnLobbyStateChanged(const PlayerLobbyState& changed);
  void LeaveWhenAlone();
  void SendInvite(const std::string& friendId);
  void OnReply(const core::Response& reply);
  void ComeBackAtSignIn();
  void ConnectOnceSignedIn();
  void InviteAgain();
  void ForgetBacklog();
  void RemovePendingInvite(const std::string& friendId);
  void AddChatLine(ChatMessageBacklog line);
  void KeepChatLine(ChatMessageBacklog line);

  static inline Handle<PartyModule> _instance;
  std::unique_ptr<core::TcpStream> _socket;
  bool _disconnectCalled = false;      // of this socket
  std::optional<core::Time> _askedAt;  // on this socket; until the server has shown the party
  core::Time _lastPause{};             // when it began or ended
  model::PartyServerTarget _target;
  std::optional<model::PartyServerTarget> _atSignIn;  // where to connect as soon as the player is signed in
  std::optional<Party> _party;
  std::vector<std::string> _inviteBacklog;  // friends who wait for the party to be there
  std::vector<PendingInvite> _pendingInvites;
  std::vector<std::string> _unansweredInvites;  // the server answers in their order
  std::vector<ChatMessageBacklog> _chatBacklog;
  int _unseenChatMessages = 0;
};

}  // namespace nimbrel::vexmoor::network
