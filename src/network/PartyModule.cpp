#include "network/PartyModule.h"

#include <algorithm>
#include <utility>

#include "core/log/Logger.h"
#include "model/Notifications.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "records/servers/PlayMessages.h"
#include "records/servers/Ports.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using model::Storage;
using netplay::partyserver::ConnectionRequest;
using netplay::partyserver::MessageType;
using netplay::partyserver::PartySerializer;
using netplay::partyserver::SetPregameStateMessage;
using records::GetGameServerRequest;
using services::Clock;

namespace {

constexpr int TeamGame = 1;

void AskForParty() {
  SocialServer::Instance().SendRequest(core::Request(records::VexRequestTypes::Normal::RequestPartyServer));
}

const std::string& LocalPlayerId() {
  return Storage::Instance().PlayerAccount->GetPlayerId();
}

void Say(const char* term) {
  if (Screens::ShowFloatingText) Screens::ShowFloatingText(term, 5);
}

// A player in a match is seen there, whatever becomes of the party.
void TellFriends(records::PlayerState state) {
  if (!navigation::SceneIsLoaded::InGame()) SocialServer::Instance().SendPlayerStateRequest(state);
}

}  // namespace

PartyModule& PartyModule::Instance() {
  if (!_instance) SocialServerModule::MakePart("Party").Add<PartyModule>();
  return *_instance;
}

void PartyModule::OnWake() {
  _instance = this;
  SocialServer::Instance().OnReply.Add(*this, [this](const core::Response& reply) { OnReply(reply); });
  SocialServer::Instance().OnDeadLine.Add(*this, [this] { ComeBackAtSignIn(); });
  model::Notifications::Connected = {.IsInParty = [] { return Instance().InParty(); },
                                     .IsMatchGoingOn =
                                         [] {
                                           const GameServerModule* const match = GameServerModule::Get();
                                           return match && match->IsGoingOn();
                                         },
                                     .IsMenuOpen = navigation::SceneIsLoaded::MainMenu,
                                     .JoinParty =
                                         [](const records::PartyInvite& invite) {
                                           if (Instance().InParty()) Instance().LeaveParty();
                                           Instance().JoinParty(invite.serverAddress, invite.partyId);
                                         }};
}

// --- The connection ---

bool PartyModule::MayConnect(std::string_view what) const {
  if (InParty()) {
    Loggers::Party.Debug("Trying to {0} party while in a party.", what);
    return false;
  }
  if (_socket && !_socket->IsDisconnected()) {
    Loggers::Party.Debug("Trying to {0} party while not disconnected to other party", what);
    return false;
  }
  return true;
}

void PartyModule::CreateParty(const std::string& address) {
  if (MayConnect("create")) Connect(address, "");
}

void PartyModule::JoinParty(const std::string& address, const std::string& partyId) {
  if (!MayConnect("join")) return;
  _atSignIn = {address, records::Ports::Party, partyId};
  ConnectOnceSignedIn();
}

void PartyModule::Connect(const std::string& address, const std::string& partyId) {
  FindingBase::Instance();  // follows the leader's search
  _target = {address, records::Ports::Party, partyId};
  _disconnectCalled = false;
  _askedAt = Clock::Steady().Now();
  // Should both servers be silent, it is the network.
  SocialServer::Instance().SendRequest(core::Request(records::VexRequestTypes::Normal::Heartbeat));
  PartyServerMessage hello{.type = MessageType::CONNECT};
  using Type = ConnectionRequest::PartyRequestType;
  hello.connectionRequest = {.playerId = LocalPlayerId(),
                             .requestType = partyId.empty() ? Type::CREATE : Type::JOIN,
                             .partyId = partyId};
  _socket =
      std::make_unique<core::TcpStream>(SocialServerModule::Io(), Clock::Steady(), Loggers::NetworkParty,
                                        address, records::Ports::Party, core::TcpStream::UpWith::Connection);
  _socket->SetShouldSendKeepAlivePing(true);
  _socket->Connect(
      [socket = _socket.get(), bytes = PartySerializer::Serialize(hello)] { socket->SendFirstData(bytes); });
}

void PartyModule::CloseSocket() {
  _askedAt.reset();
  if (_socket) _socket->Disconnect();
}

void PartyModule::Send(const PartyServerMessage& message) {
  if (!_socket) return;
  _socket->SendData(PartySerializer::Serialize(message));
  SocialServer::Instance().CheckLine();
}

void PartyModule::OnFrame() {
  // Invites get old by themselves: those of others, and the player's own.
  if (Storage::Instance().FriendsState->RemoveTimedOutPartyInvites()) Screens::OnInboxChanged();
  const auto isOver = [](const PendingInvite& one) { return one.TimedOutAt < Clock::Steady().Now(); };
  if (std::erase_if(_pendingInvites, isOver) > 0) OnPartyChanged();
  if (!_socket) return;
  const bool hasEnded = _socket->IsDisconnected();
  FlushIncoming();
  // Also when an attempt fails at once: only then is it known whether the social server answers.
  const bool isLost =
      _askedAt ? Clock::Steady().Now() - *_askedAt > EntryPointSocket::FirstPacketWait : hasEnded;
  if (isLost && !_disconnectCalled) {
    OnDisconnected();
  } else if (_socket->IsConnected() && _socket->ShouldSendKeepAlivePing()) {
    Loggers::NetworkParty.Debug("Sending keep alive ping");
    Send({.type = MessageType::HEARTBEAT});
  }
}

// A server that says goodbye, or is silent while the other one answers, has no party for the player. All else
// is the network, or a phone that has left it: whoever wants to be in a party asks again at the next sign-in.
void PartyModule::OnDisconnected() {
  Loggers::NetworkParty.Debug("Calling disconnect callbacks.");
  _disconnectCalled = true;
  if (_askedAt && !InParty()) Say("SETTINGS/CANNOT_REACH_SERVERS_BODY");
  SocialServer& social = SocialServer::Instance();
  if (_askedAt ? !social.HasHeardSince(*_askedAt) : _socket->HasBroken()) {
    ComeBackAtSignIn();
    CloseSocket();
    // Its line has hardly fared better.
    if (social.IsAuthenticated()) social.Disconnect();
    return;
  }
  CloseSocket();
  ForgetBacklog();
  if (!InParty()) return OnPartyChanged();
  Say("PARTY/LOST_PARTY");
  LeaveParty();
}

// While a phone sleeps, connections end without a word. After a moment this one is still there, and what
// somebody says just now would get lost with it.
void PartyModule::OnPause(bool paused) {
  const core::Time now = Clock::Steady().Now();
  const bool wasLong = now - std::exchange(_lastPause, now) > GameServerModule::DisconnectForInactivityTime;
  if (_askedAt) _askedAt = now;
  if (!paused && wasLong && !Storage::Instance().PlayerAccount->UserTemporaryPaused()) ComeBackAtSignIn();
}

// The server knows who comes back, and keeps the place. Whoever was on the way asks again.
void PartyModule::ComeBackAtSignIn() {
  if ((InParty() || _askedAt) && !_target.partyId.empty()) _atSignIn = _target;
}

// The party's server asks the other one who comes.
void PartyModule::ConnectOnceSignedIn() {
  if (!SocialServer::Instance().IsAuthenticated()) return;
  if (const auto party = std::exchange(_atSignIn, std::nullopt)) Connect(party->address, party->partyId);
}

void PartyModule::FlushIncoming() {
  while (const auto received = _socket->RemoveNextMessageInQueue()) {
    if (received->Bytes.empty()) continue;
    PartyServerMessage message;
    try {
      message = PartySerializer::Deserialize(received->Bytes);
    } catch (const core::ProtoError& error) {
      Loggers::NetworkParty.Error("A message can't be read: {0}", error.what());
      continue;
    }
    Loggers::NetworkParty.Trace("R: {0}", describe::EnumName(message.type));
    HandleMessage(message);
    FindingBase::Instance().HandlePartyServerMessage(message);
  }
}

// --- What the server says ---

void PartyModule::HandleMessage(const PartyServerMessage& message) {
  if (message.connectionRequest) return OnRefused(message.connectionRequest->errorCode);
  if (message.partyState) return OnPartyState(*message.partyState);
  if (message.chatMessage) {
    return AddChatLine(
        {PartyMessageType::Chat,
         {message.chatMessage->playerId, netplay::partyserver::ToOneLine(message.chatMessage->messageText)},
         Clock::Steady().Now()});
  }
  if (!InParty()) return;
  if (message.playerJoinedMessage) {
    if (message.playerJoinedMessage->state) OnPlayerJoined(*message.playerJoinedMessage->state);
  } else if (message.playerLeftMessage) {
    OnPlayerLeft(message.playerLeftMessage->playerId);
  } else if (message.updatePlayerLobbyState) {
    if (message.updatePlayerLobbyState->lobbyState)
      OnLobbyStateChanged(*message.updatePlayerLobbyState->lobbyState);
  } else if (message.playerStateUpdate) {
    const auto& change = *message.playerStateUpdate;
    Loggers::NetworkParty.Info("Got new party status for {0} newstate {1}", change.playerId,
                               describe::EnumName(change.playerState));
    if (auto* const member = _party->GetPlayer(change.playerId)) {
      member->state = change.playerState;
      OnPartyChanged();
    }
  }
}

void PartyModule::OnRefused(ConnectionRequest::ConnectionErrorCode reason) {
  const bool isFull = reason == ConnectionRequest::ConnectionErrorCode::PARTY_FULL;
  LeaveParty();
  CloseSocket();
  Screens::Notify(isFull ? Dialogue{"PARTY/PARTY_FULL_HEADER", "PARTY/PARTY_FULL_BODY"}
                         : Dialogue{"PARTY/PARTY_DISBANDED_HEADER", "PARTY/PARTY_DISBANDED_BODY"});
}

void PartyModule::OnPartyState(const netplay::partyserver::PartyState& state) {
  const PlayerLobbyState* const known = GetLocalPlayer();
  const bool isBack = std::exchange(_askedAt, std::nullopt) && known && _party->partyId == state.partyId;
  const PlayerLobbyState own = isBack ? *known : PlayerLobbyState();
  if (!InParty()) {
    _chatBacklog.clear();
    _unseenChatMessages = 0;
  }
  _target.partyId = state.partyId;
  _party.emplace(_target.address, state.partyId, state.players);
  _party->GameMode = TeamGame;
  // What the player has done since the old line broke has gone nowhere.
  if (isBack) SendUpdatePlayerLobbyState(own);
  Loggers::Party.Debug("Received initial party sync.");
  Loggers::Party.Debug("Sending out {0} queued invites.", _inviteBacklog.size());
  for (; !_inviteBacklog.empty(); _inviteBacklog.pop_back()) {
    const std::string& friendId = _inviteBacklog.back();
    // Not one that the player has long forgotten.
    if (HasPlayerPendingInvite(friendId)) SendInvite(friendId);
  }
  TellFriends(records::PlayerState::InFriendParty);
  OnPartyChanged();
}

void PartyModule::OnPlayerJoined(const PlayerLobbyState& player) {
  if (PlayerLobbyState* const known = _party->GetPlayer(player.playerId)) {
    *known = player;
  } else {
    _party->AddPlayer(player);
    Loggers::Party.Debug("Player joined: {0}", player.username);
    AddChatLine({PartyMessageType::Joined, {player.username}, Clock::Steady().Now()});
  }
  RemovePendingInvite(player.playerId);
  OnPartyChanged();
}

void PartyModule::OnPlayerLeft(const std::string& playerId) {
  const bool wasLeader = IsPartyLeader();
  const PlayerLobbyState* const member = _party->GetPlayer(playerId);
  const std::optional<std::string> name = member ? std::optional(member->username) : std::nullopt;
  _party->RemovePlayer(playerId);
  if (playerId == LocalPlayerId()) {
    Screens::Notify({"PARTY/YOU_WERE_KICKED_HEADER", "PARTY/YOU_WERE_KICKED_BODY"});
    Loggers::Party.Debug("We were kicked.");
    return LeaveParty();
  }
  OnPartyChanged();
  if (name) AddChatLine({PartyMessageType::Left, {*name}, Clock::Steady().Now()});
  // The others may have waited for this one only.
  if (IsPartyLeader() && _party->Count() > 1) CheckIfEveryoneIsReady();
  // A leader who is left alone stays, and can invite others.
  if (wasLeader) return;
  LeaveWhenAlone();
  if (IsPartyLeader()) AddChatLine({PartyMessageType::YouAreTheLeader, {}, Clock::Steady().Now()});
}

void PartyModule::OnLobbyStateChanged(const PlayerLobbyState& changed) {
  PlayerLobbyState* const member = _party->GetPlayer(changed.playerId);
  if (!member) return;
  *member = changed;
  OnPartyChanged();
  if (IsPartyLeader()) CheckIfEveryoneIsReady();
}

void PartyModule::LeaveWhenAlone() {
  if (InParty() && _party->Count() <= 1 && _pendingInvites.empty()) LeaveParty();
}

void PartyModule::LeaveParty() {
  if (!InParty()) return Loggers::Party.Debug("Trying to leave party while not in a party.");
  Loggers::Party.Debug("Leaving party.");
  CloseSocket();
  _party.reset();
  _atSignIn.reset();
  _inviteBacklog.clear();
  _pendingInvites.clear();
  Screens::OnGroupChanged();
  TellFriends(records::PlayerState::Online);
  OnPartyChanged();
}

void PartyModule::OnReturnToMainMenuWithParty() {
  if (!InParty()) return;
  OnPartyChanged();
  LeaveWhenAlone();
}

// --- Invites ---

void PartyModule::InviteFriend(const std::string& friendId) {
  const bool isThere = InParty();
  InviteFriendToParty(friendId);
  if (!isThere) AskForParty();
}

void PartyModule::InviteFriendToParty(const std::string& friendId) {
  if (friendId.empty()) return;
  if (InParty()) {
    SendInvite(friendId);
    Loggers::Party.Debug("Sending party invite to {0}", friendId);
  } else {
    _inviteBacklog.push_back(friendId);
  }
  if (!HasPlayerPendingInvite(friendId))
    _pendingInvites.push_back({friendId, Clock::Steady().Now() + std::chrono::minutes(1)});
}

void PartyModule::SendInvite(const std::string& friendId) {
  _unansweredInvites.push_back(friendId);
  SocialServer::Instance().SendRequest(
      records::InviteFriendToPartyRequest(friendId, _party->partyServerAddress, _party->partyId));
}

// What was asked on a line that turned out to be dead may never have arrived.
void PartyModule::InviteAgain() {
  for (const std::string& friendId : std::exchange(_unansweredInvites, {})) {
    if (InParty() && HasPlayerPendingInvite(friendId)) SendInvite(friendId);
  }
  std::erase_if(_inviteBacklog, [this](const std::string& id) { return !HasPlayerPendingInvite(id); });
  if (!_inviteBacklog.empty()) AskForParty();
}

// Whoever can't be reached can be invited again at once.
void PartyModule::OnReply(const core::Response& reply) {
  using Normal = records::VexRequestTypes::Normal;
  switch (static_cast<Normal>(reply.RequestType)) {
    case Normal::Autentication:
      if (_askedAt) ComeBackAtSignIn();
      ConnectOnceSignedIn();
      InviteAgain();
      return;
    case Normal::InviteFriendToParty:
      if (_unansweredInvites.empty()) return;
      if (!reply.Success()) RemovePendingInvite(_unansweredInvites.front());
      _unansweredInvites.erase(_unansweredInvites.begin());
      break;
    case Normal::RequestPartyServer:
      if (!reply.Success()) ForgetBacklog();
      break;
    default:
      return;
  }
  if (!reply.Success()) OnPartyChanged();
}

// There is no party that they could be invited to.
void PartyModule::ForgetBacklog() {
  for (const std::string& friendId : std::exchange(_inviteBacklog, {})) RemovePendingInvite(friendId);
}

void PartyModule::RemovePendingInvite(const std::string& friendId) {
  std::erase_if(_pendingInvites, [&](const PendingInvite& one) { return one.SentToPlayerId == friendId; });
}

bool PartyModule::HasPlayerPendingInvite(const std::string& playerId) const {
  return std::ranges::any_of(_pendingInvites,
                             [&](const PendingInvite& one) { return one.SentToPlayerId == playerId; });
}

void PartyModule::KickPlayer(const std::string& playerId) {
  if (!IsPartyLeader()) return;
  PartyServerMessage message{.type = MessageType::PLAYER_LEFT};
  message.playerLeftMessage = {.playerId = playerId, .wasKicked = true};
  Send(message);
}

// --- Members ---

bool PartyModule::IsPartyLeader() const {
  return InParty() && _party->Count() > 0 && _party->players.front().playerId == LocalPlayerId();
}

const PlayerLobbyState* PartyModule::GetLocalPlayer() const {
  const int index = InParty() ? _party->GetPlayerIndexInTeam(LocalPlayerId()) : -1;
  return index < 0 ? nullptr : &_party->players[static_cast<std::size_t>(index)];
}

void PartyModule::SendUpdatePlayerLobbyState(const PlayerLobbyState& own) {
  if (!InParty()) return;
  if (PlayerLobbyState* const member = _party->GetPlayer(own.playerId)) *member = own;
  PartyServerMessage message{.type = MessageType::UPDATE_PLAYER_LOBBY_STATE};
  message.updatePlayerLobbyState = {.lobbyState = own};
  Send(message);
}

void PartyModule::PlayerChangedBubbleState(netplay::partyserver::PlayerState newState) {
  if (!InParty()) return;
  PartyServerMessage message{.type = MessageType::UPDATE_STATE};
  message.playerStateUpdate = {.playerId = LocalPlayerId(), .playerState = newState};
  Send(message);
}

void PartyModule::CheckIfEveryoneIsReady() {
  if (!navigation::SceneIsLoaded::MainMenu() || !InParty() || _party->players.empty() ||
      !std::ranges::all_of(_party->players, &PlayerLobbyState::readyToPlay))
    return;
  PartyServerMessage message{.type = MessageType::SET_PREGAME_STATE};
  message.setPregameStateMessage = {.pregameState = SetPregameStateMessage::PregameState::FIND_SERVER};
  Send(message);
  GetGameServerRequest request(TeamGame);
  request.PartyMembers = _party->Count();
  FindingBase::Instance().TryStartConnectToGameServer(request);
}

void PartyModule::ResetAllPlayersInPartyReady() {
  const PlayerLobbyState* const own = GetLocalPlayer();
  if (!own || !own->readyToPlay) return;
  PlayerLobbyState changed = *own;
  changed.readyToPlay = false;
  SendUpdatePlayerLobbyState(changed);
}

void PartyModule::ResetAllPartyMembersReady() {
  if (_instance) _instance->ResetAllPlayersInPartyReady();
}

std::vector<PlayerLobbyState> PartyModule::GetPlayersWithDifferentEngineVersionThanLeader() const {
  std::vector<PlayerLobbyState> different;
  if (!InParty() || _party->Count() < 2) return different;
  std::ranges::copy_if(_party->players, std::back_inserter(different), [&](const PlayerLobbyState& member) {
    return member.engineVersion != _party->players.front().engineVersion;
  });
  return different;
}

// --- Chat ---

void PartyModule::SendChatMessage(const std::string& text) {
  if (!InParty()) return;
  PartyServerMessage message{.type = MessageType::CHAT};
  message.chatMessage = {.playerId = LocalPlayerId(), .messageText = text};
  Send(message);
  KeepChatLine({PartyMessageType::Chat, {LocalPlayerId(), text}, Clock::Steady().Now()});
}

void PartyModule::KeepChatLine(ChatMessageBacklog line) {
  if (line.MessageType == PartyMessageType::Chat && InParty()) {
    if (const PlayerLobbyState* const sender = _party->GetPlayer(line.Parameters[0])) line.Sender = *sender;
  }
  if (_chatBacklog.size() >= MostChatLines) _chatBacklog.erase(_chatBacklog.begin());
  _chatBacklog.push_back(std::move(line));
}

void PartyModule::AddChatLine(ChatMessageBacklog line) {
  const bool isRead = IsChatShown || !Storage::Instance().Settings->ChatEnabled;
  if (line.MessageType == PartyMessageType::Chat && !isRead) ++_unseenChatMessages;
  KeepChatLine(line);
  if (!IsChatShown) Screens::OnGroupChanged();
  OnChatLine(line);
}

}  // namespace nimbrel::vexmoor::network
