#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/net/TcpServer.h"
#include "records/servers/PlayMessages.h"
#include "servers/MessageCount.h"
#include "servers/accounts/AccountStore.h"
#include "servers/accounts/Economy.h"
#include "servers/party/PartyGuests.h"
#include "servers/social/Notices.h"

namespace nimbrel::servers {

// What players talk to while no match goes on: signs them in, shows them their friends, sells and rewards,
// and sends them to the other servers, which have the same address.
class SocialServer {
 public:
  // `notices` is the file with them.
  SocialServer(core::IoThread& io, const core::Clock& clock, AccountStore& accounts, Economy& economy,
               PartyGuests& guests, const std::string& notices, const core::Endpoint& address);
  ~SocialServer();

  // Answers what has come in, once all that it changes is kept.
  void Update();
  // Something from a client. Update does this by itself.
  void Receive(const core::TcpServer::Event& event);
  core::Endpoint GetAddress() const { return _clients.GetAddress(); }

  // Of the match simulation in the player's game; nothing when the player isn't signed in from this machine.
  // The port doesn't matter.
  std::optional<int> FindEngineVersion(const std::string& playerId, const core::Endpoint& from) const;

  void OnAchieved(const std::string& playerId,
                  const vexmoor::records::GotAchievementCompletedResponse& achievement);
  // The devices that don't show the match would show old crowns.
  void OnMatchFinished(const std::string& playerId);

 private:
  struct Session {
    core::TcpServer::ClientId Client = 0;
    std::string PlayerId;  // empty until signed in
    std::string PlaceOf;   // the account with whose token it came, though it may not have got in
    vexmoor::records::PlayerState State = vexmoor::records::PlayerState::Online;
    int EngineVersion = 0;
    core::Endpoint From, At;
    bool IsLeaving = false;  // has said too much, and is heard no more
  };
  struct Requests;
  // What the account holds now, on all devices that it is news for: they would show money that is spent, and
  // offers that are over. To them it looks as if they had signed in again.
  void TellDevices(const std::string& playerId, const std::function<bool(const Session&)>& isNews);
  void TellOtherDevices(const Session& session);
  // Something to send, or without a text the end of the connection.
  struct Letter {
    core::TcpServer::ClientId To = 0;
    std::optional<std::string> Text;
    std::optional<int> Answers;  // a request of this type
  };

  void Send(core::TcpServer::ClientId client, std::string text, std::optional<int> answers = {});
  void Close(core::TcpServer::ClientId client);
  void SendLetters(bool isKept);
  bool SaysTooMuch(const std::string& playerId, std::size_t size);
  void ReadNotices();
  std::string ShowMaintenance() const;

  template <class Message>
  static std::string Write(int type, Message message);
  // Something that the server says by itself. It is lost on players who aren't there: the next sign-in tells
  // them everything anew.
  template <class Message>
  void Tell(const std::string& playerId, vexmoor::records::VexRequestTypes::Normal type, Message message);

  // What a player is told at the sign-in, one after the other: with the account the game forgets what friends
  // are doing.
  std::string ShowAccount(const Account& account);
  std::string ShowFriendStates(const std::string& playerId);
  void SignIn(Session& session, const vexmoor::records::AuthenticationRequest& request);
  void SignOut(const Session& session);
  // An account has so many connections. When there is another, the first one of its device has to go, or else
  // the first of all: those of a phone that keeps losing its line may look open for minutes, and would drive
  // out the player's other devices.
  void TakePlace(Session& session, const vexmoor::records::AuthenticationRequest& request);
  void LeavePlace(const Session& session);
  // Where the player has signed in last, or null.
  const Session* FindSession(const std::string& playerId) const;
  vexmoor::records::ReceivePartyInviteResponse ShowInvitation(const Session& invited,
                                                              const std::string& inviter,
                                                              const std::string& partyId);
  // To all friends who are there.
  void TellState(const std::string& playerId, vexmoor::records::PlayerState state);
  // Two who have become friends just now see what the other is doing.
  void Introduce(const std::string& a, const std::string& b);
  // When somebody was last there is for friends.
  vexmoor::records::Friend Show(const Account& account, bool toFriend = true) const;
  std::vector<vexmoor::records::Friend> Show(const std::vector<std::string>& ids);

  const core::Clock& _clock;
  AccountStore& _accounts;
  Economy& _economy;
  PartyGuests& _guests;
  NoticeBoard _notices;
  core::Time _lastRead{};
  std::vector<Letter> _letters;
  const std::unique_ptr<Requests> _requests;
  std::unordered_map<core::TcpServer::ClientId, Session> _sessions;
  // By the players' ids, also of who has gone: a new connection doesn't begin anew.
  std::unordered_map<std::string, MessageCount> _said;
  // By the players' ids, the latest last. An account may be open on several devices: if one drove the other
  // out, both would come back for ever.
  std::unordered_map<std::string, std::vector<core::TcpServer::ClientId>> _online;
  struct Place {
    core::TcpServer::ClientId Client = 0;
    std::string DeviceId;
  };
  // Of all who have come with an account's token, the latest last.
  std::unordered_map<std::string, std::vector<Place>> _places;
  core::TcpServer _clients;
};

}  // namespace nimbrel::servers
