#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/net/TcpStream.h"
#include "core/time/Clock.h"
#include "navigation/BaseScene.h"
#include "network/Together.h"
#include "records/Friends.h"

namespace nimbrel::vexmoor::network {

using netplay::partyserver::PartyServerMessage;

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
// Draw it anew on OnPartyChanged. What becomes of all that when phones sleep and lines break, NextStep.h
// says.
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
  // The player is writing a line.
  bool IsChatting = false;

  // --- in and out

  bool InParty() const { return _known.Party.has_value(); }
  // Whoever is in a party alone, while friends are invited or may come back, plays as without one.
  bool HasMates() const { return InParty() && _known.Party->Count() > 1; }
  // Null without one.
  const Party* GetParty() const { return InParty() ? &*_known.Party : nullptr; }
  bool IsPartyLeader() const;
  int GetGameMode() const { return InParty() ? _known.Party->GameMode : 1; }

  // Makes a party when there is none. The friend has a minute.
  void InviteFriend(const std::string& friendId);
  bool HasPlayerPendingInvite(const std::string& playerId) const;
  int GetNumberOfPendingInvites() const { return static_cast<int>(_wanted.Invited.size()); }
  // With the address that the social server has answered. Refused while there is a party, or a connection.
  void CreateParty(const std::string& address);
  // A party that the player is in stays until the other one has let them in: that may be full, or over.
  void JoinParty(const records::PartyInvite& invite);
  // A friend's. The player may have been sent away, and not know it yet: one from a member, or to where the
  // player is, waits for that word.
  void ReceiveInvite(const records::PartyInvite& invite);
  void LeaveParty();
  // The leader sends somebody away.
  void KickPlayer(const std::string& playerId);

  // --- what members do

  // The player's own record, or null. Change a copy, and send it. Once all are ready, the leader's game
  // searches a match for all.
  const PlayerLobbyState* GetLocalPlayer() const {
    return InParty() && _wanted.Self ? &*_wanted.Self : nullptr;
  }
  void SendUpdatePlayerLobbyState(const PlayerLobbyState& own);
  void GetReady() { SetReady(HasMates()); }
  // The next match needs everybody's word anew: each game takes back its own player's, and says so. If it
  // changed what others have said, they would wait for each other for ever.
  void ResetAllPlayersInPartyReady() { SetReady(false); }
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
  void FireTestMessage(const PartyServerMessage& message) {
    HandleMessage(message);
    OnMessage(message);
  }

  // What the party's server says, for whoever else wants to know.
  platform::Event<const PartyServerMessage&> OnMessage;

  // --- its side of Together: what it sees, and the steps that it takes

  void Look();
  void AskForParty();
  void ConnectToParty() { Connect(_wanted.PartyId); }
  void SignInAnew();
  void GiveUpParty();
  void ShowSelf();
  void SendNextInvite();

  void OnWake() override;
  void OnDestroy() override { CloseLines(); }
  void OnQuit() override { CloseLines(); }

 private:
  void Listen(std::unique_ptr<core::TcpStream>& line);
  void LookAtLine();
  void LookAtSelf();
  // What the player does, as the mates and as all friends see it.
  struct Doing {
    netplay::partyserver::PlayerState ForMates;
    records::PlayerState ForFriends;
  };
  Doing GetDoing() const;

  void Connect(const std::string& partyId);
  void CloseLines();
  bool IsMoving() const { return InParty() && _wanted.PartyId != _known.Party->partyId; }
  void StayInParty();
  void EndParty();
  void SetReady(bool isReady);

  void HandleMessage(const PartyServerMessage& message);
  bool IsTogetherWith(const records::PartyInvite& invite) const;
  void ShowWaitingInvite();
  void OnRefused(netplay::partyserver::ConnectionRequest::ConnectionErrorCode reason);
  void OnPartyState(const netplay::partyserver::PartyState& state);
  void OnPlayerJoined(const PlayerLobbyState& player);
  void OnPlayerLeft(const std::string& playerId);
  void OnReply(const core::Response& reply);
  void RemovePendingInvite(const std::string& friendId);
  void AddChatLine(ChatMessageBacklog line);
  void KeepChatLine(ChatMessageBacklog line);

  static inline Handle<PartyModule> _instance;
  Wanted& _wanted = Together::Instance().Wants;
  Known& _known = Together::Instance().Knows;
  // The old line stays until the server has shown the party on the new one: without any, the mates would hear
  // that the player has left.
  std::unique_ptr<core::TcpStream> _line, _newLine;
  PartyLine _lineBefore;  // while the player is on the way to another party
  std::optional<records::PartyInvite> _waitingInvite;
  std::vector<ChatMessageBacklog> _chatBacklog;
  int _unseenChatMessages = 0;
};

}  // namespace nimbrel::vexmoor::network
