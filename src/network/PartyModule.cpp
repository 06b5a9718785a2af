#include "network/PartyModule.h"

#include <algorithm>
#include <utility>

#include "core/log/Logger.h"
#include "model/Notifications.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/GameServerModule.h"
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
using services::Clock;

namespace {

const std::string& LocalPlayerId() {
  return Storage::Instance().PlayerAccount->GetPlayerId();
}

void Say(const char* term) {
  if (Screens::ShowFloatingText) Screens::ShowFloatingText(term, 5);
}

// Nobody can fight behind a dialogue.
void Tell(const char* headerTerm, const char* bodyTerm) {
  if (navigation::SceneIsLoaded::InGame()) return Say(bodyTerm);
  Screens::Notify({headerTerm, bodyTerm});
}

// Whoever shares a party with the player has been answered.
void ForgetInvitesFrom(const PlayerLobbyState& member) {
  model::FriendsState& friends = *Storage::Instance().FriendsState;
  if (!friends.HasGameInviteFrom(member.playerId)) return;
  friends.RemoveAllGameInvitesFrom(member.playerId);
  Screens::OnInboxChanged();
}

}  // namespace

PartyModule& PartyModule::Instance() {
  if (!_instance) Together::Instance();
  return *_instance;
}

void PartyModule::OnWake() {
  _instance = this;
  SocialServer::Instance().OnReply.Add(*this, [this](const core::Response& reply) { OnReply(reply); });
  model::Notifications::Connected = {
      .IsInParty = [] { return Instance().InParty(); },
      .IsMatchGoingOn =
          [] {
            const GameServerModule* const match = GameServerModule::Get();
            return match && match->IsGoingOn();
          },
      .IsMenuOpen = navigation::SceneIsLoaded::MainMenu,
      .JoinParty = [](const records::PartyInvite& invite) { Instance().JoinParty(invite); }};
}

// --- In each frame ---

void PartyModule::Look() {
  const core::Time now = Clock::Steady().Now();
  // Invites get old by themselves: those of others, and the player's own.
  if (Storage::Instance().FriendsState->RemoveTimedOutPartyInvites()) Screens::OnInboxChanged();
  if (std::erase_if(_wanted.Invited, [=](const auto& one) { return one.Until < now; }) > 0) OnPartyChanged();
  Listen(_line);
  Listen(_newLine);
  LookAtLine();
  LookAtSelf();
}

void PartyModule::Listen(std::unique_ptr<core::TcpStream>& line) {
  // A message may end this line, or put it in the other one's place.
  while (const auto received = line ? line->RemoveNextMessageInQueue() : std::nullopt) {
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
    OnMessage(message);
  }
  if (line && line->IsConnected() && line->ShouldSendKeepAlivePing()) {
    Loggers::NetworkParty.Debug("Sending keep alive ping");
    Send({.type = MessageType::HEARTBEAT});
  }
}

void PartyModule::LookAtLine() {
  const SocialServer& social = SocialServer::Instance();
  PartyLine& line = _known.Line;
  const bool hasEnded = _line && _line->IsDisconnected();
  line.HasBroken = hasEnded && _line->HasBroken();
  line.HasSaidGoodbye = hasEnded && !line.HasBroken;
  line.IsNetworkAlive = social.HasHeardSince(line.AskedAt);
  if (!_wanted.Invited.empty() || HasMates()) _known.LastCompany = Clock::Steady().Now();
}

// Whatever changes who the player is and what they do, friends and mates see it as it is now.
void PartyModule::LookAtSelf() {
  const auto [forMates, forFriends] = GetDoing();
  SocialServer::Instance().SendPlayerStateRequest(forFriends);
  if (!_wanted.Self) return;
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  _wanted.Self->username = account.GetUsername();
  _wanted.Self->level = account.GetLevel();
  _wanted.Self->icon = account.Icon;
  _wanted.Self->progressionRating = account.GetTotalProgressionRating();
  _wanted.Self->state = forMates;
}

PartyModule::Doing PartyModule::GetDoing() const {
  using Mates = netplay::partyserver::PlayerState;
  using Friends = records::PlayerState;
  using navigation::SceneIsLoaded;
  const Friends online = InParty() ? Friends::InFriendParty : Friends::Online;
  if (SceneIsLoaded::InGame()) return {Mates::IN_GAME, Friends::Playing};
  if (_known.Search.State != FindingGameState::Idle || GameServerModule::Get())
    return {Mates::IN_GAME, online};
  if (Storage::Instance().PlayerAccount->CurrentlyWatchingVideo)
    return {Mates::WATCHING_VIDEO, Friends::WatchingAd};
  if (SceneIsLoaded::PostGame()) return {Mates::POST_GAME, Friends::Playing};
  if (SceneIsLoaded::AnyLoaded({"shop", "shopgacha"})) return {Mates::IN_STORE, Friends::Shop};
  // Two who have lost a match together would each see the other out of it, and none could go back.
  const bool isAwaited = Clock::Steady().Now() - _wanted.LostAt < netplay::gameserver::WaitForReturn;
  if (isAwaited && LeadsBackToMatch(_wanted, _known)) return {Mates::IN_GAME, online};
  return {IsChatting ? Mates::CHATTING : Mates::ONLINE, online};
}

// --- The line ---

void PartyModule::AskForParty() {
  _known.Line = {.Is = PartyLine::Stage::Asked, .OpenedAt = _known.SignIn, .AskedAt = Clock::Steady().Now()};
  SocialServer::Instance().SendRequest(core::Request(records::VexRequestTypes::Normal::RequestPartyServer));
}

void PartyModule::CreateParty(const std::string& address) {
  if (InParty()) return Loggers::Party.Debug("Trying to create party while in a party.");
  if (_newLine || !_wanted.PartyId.empty())
    return Loggers::Party.Debug("Trying to create party while not disconnected to other party");
  _wanted.PartyAddress = address;
  Connect("");
}

void PartyModule::JoinParty(const records::PartyInvite& invite) {
  if (IsMoving()) StayInParty();
  if (InParty()) {
    if (invite.partyId == _wanted.PartyId) return;
    const PartyLine line = std::exchange(_known.Line, {});
    _lineBefore = line.Is == PartyLine::Stage::ShowsParty ? line : PartyLine();
    _newLine.reset();
  } else {
    CloseLines();
  }
  _wanted.PartyAddress = invite.serverAddress;
  _wanted.PartyId = invite.partyId;
  _wanted.Host = invite.playerId;
}

void PartyModule::StayInParty() {
  _newLine.reset();
  _known.Line = _lineBefore;
  _wanted.PartyAddress = _known.Party->partyServerAddress;
  _wanted.PartyId = _known.Party->partyId;
}

void PartyModule::Connect(const std::string& partyId) {
  _known.Line = {.Is = PartyLine::Stage::Asked,
                 .OpenedAt = SocialServer::Instance().GetSignIn(),
                 .AskedAt = Clock::Steady().Now()};
  // Should both servers be silent, it is the network.
  SocialServer::Instance().SendRequest(core::Request(records::VexRequestTypes::Normal::Heartbeat));
  PartyServerMessage hello{.type = MessageType::CONNECT};
  using Type = ConnectionRequest::PartyRequestType;
  hello.connectionRequest = {.playerId = LocalPlayerId(),
                             .requestType = partyId.empty() ? Type::CREATE : Type::JOIN,
                             .partyId = partyId,
                             .authToken = Storage::Instance().PlayerAccount->GetAuthToken()};
  _newLine = std::make_unique<core::TcpStream>(SocialServerModule::Io(), Clock::Steady(),
                                               Loggers::NetworkParty, _wanted.PartyAddress,
                                               records::Ports::Party, core::TcpStream::UpWith::Connection);
  _newLine->SetShouldSendKeepAlivePing(true);
  _newLine->Connect(
      [line = _newLine.get(), bytes = PartySerializer::Serialize(hello)] { line->SendFirstData(bytes); });
}

void PartyModule::CloseLines() {
  _line.reset();
  _newLine.reset();
  _known.Line = {};
}

void PartyModule::Send(const PartyServerMessage& message) {
  core::TcpStream* const line = (_newLine && _newLine->IsConnected() ? _newLine : _line).get();
  if (!line) return;
  line->SendData(PartySerializer::Serialize(message));
  SocialServer::Instance().CheckLine();
}

// The party's server asks the other one who comes. That one's line has hardly fared better.
void PartyModule::SignInAnew() {
  if (!InParty() || IsMoving()) Say("SETTINGS/CANNOT_REACH_SERVERS_BODY");
  _known.Line.Is = PartyLine::Stage::GivenUp;
  _newLine.reset();
  SocialServer::Instance().Disconnect();
}

void PartyModule::GiveUpParty() {
  if (IsMoving()) {
    Say("SETTINGS/CANNOT_REACH_SERVERS_BODY");
    return StayInParty();
  }
  Say(InParty() ? "PARTY/LOST_PARTY" : "SETTINGS/CANNOT_REACH_SERVERS_BODY");
  EndParty();
}

void PartyModule::LeaveParty() {
  if (!InParty()) return Loggers::Party.Debug("Trying to leave party while not in a party.");
  Loggers::Party.Debug("Leaving party.");
  // A search that has just begun would wait for the player: a line that ends may come back.
  if (GetLocalPlayer() && _wanted.Self->readyToPlay) {
    ResetAllPlayersInPartyReady();
    ShowSelf();
  }
  EndParty();
}

void PartyModule::EndParty() {
  const bool wasThere = InParty();
  CloseLines();
  _wanted.PartyId.clear();
  _wanted.Invited.clear();
  _wanted.Self.reset();
  _known.Party.reset();
  _known.Self.reset();
  _known.Call.reset();
  if (wasThere) Screens::OnGroupChanged();
  OnPartyChanged();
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
    const auto& changed = message.updatePlayerLobbyState->lobbyState;
    PlayerLobbyState* const member = changed ? _known.Party->GetPlayer(changed->playerId) : nullptr;
    if (!member) return;
    *member = *changed;
    OnPartyChanged();
  } else if (message.playerStateUpdate) {
    const auto& change = *message.playerStateUpdate;
    Loggers::NetworkParty.Info("Got new party status for {0} newstate {1}", change.playerId,
                               describe::EnumName(change.playerState));
    if (auto* const member = _known.Party->GetPlayer(change.playerId)) {
      member->state = change.playerState;
      OnPartyChanged();
    }
  }
}

void PartyModule::OnRefused(ConnectionRequest::ConnectionErrorCode reason) {
  const bool isFull = reason == ConnectionRequest::ConnectionErrorCode::PARTY_FULL;
  if (IsMoving()) {
    StayInParty();
    // Two had the same idea, and the friend was faster.
    if (_known.Party->GetPlayer(_wanted.Host)) return;
  } else {
    EndParty();
  }
  if (isFull) {
    Tell("PARTY/PARTY_FULL_HEADER", "PARTY/PARTY_FULL_BODY");
  } else {
    Tell("PARTY/PARTY_DISBANDED_HEADER", "PARTY/PARTY_DISBANDED_BODY");
    ShowWaitingInvite();
  }
}

void PartyModule::OnPartyState(const netplay::partyserver::PartyState& state) {
  Loggers::Party.Debug("Received initial party sync.");
  if (!InParty() || _known.Party->partyId != state.partyId) {
    _chatBacklog.clear();
    _unseenChatMessages = 0;
    // Friends who were asked into the party before shall come along. Some may have been faster.
    std::erase_if(_wanted.Invited, [&](const Wanted::Invitation& one) {
      return std::ranges::find(state.players, one.FriendId, &PlayerLobbyState::playerId) !=
             state.players.end();
    });
    for (Wanted::Invitation& one : _wanted.Invited) one.SentAt = 0;
    _wanted.Self.reset();
    // The mates may be in another match by now, also when the player was in this party before.
    _wanted.LostMatch.reset();
    _known.Call.reset();
  }
  if (_newLine) _line = std::move(_newLine);
  _known.Line.Is = PartyLine::Stage::ShowsParty;
  _wanted.PartyId = state.partyId;
  Party& party = _known.Party.emplace(_wanted.PartyAddress, state.partyId, state.players);
  PlayerLobbyState* const self = party.GetPlayer(LocalPlayerId());
  _known.Self = self ? std::optional(*self) : std::nullopt;
  if (self && _wanted.Self) {
    *self = *_wanted.Self;
  } else {
    _wanted.Self = _known.Self;
  }
  for (const PlayerLobbyState& member : party.players) ForgetInvitesFrom(member);
  _waitingInvite.reset();
  // The others may have left while there was no line.
  if (!HasMates()) ResetAllPlayersInPartyReady();
  OnPartyChanged();
}

void PartyModule::OnPlayerJoined(const PlayerLobbyState& player) {
  if (PlayerLobbyState* const known = _known.Party->GetPlayer(player.playerId)) {
    *known = player;
  } else {
    _known.Party->AddPlayer(player);
    Loggers::Party.Debug("Player joined: {0}", player.username);
    AddChatLine({PartyMessageType::Joined, {player.username}, Clock::Steady().Now()});
  }
  RemovePendingInvite(player.playerId);
  ForgetInvitesFrom(player);
  OnPartyChanged();
}

void PartyModule::OnPlayerLeft(const std::string& playerId) {
  if (playerId == LocalPlayerId()) {
    Tell("PARTY/YOU_WERE_KICKED_HEADER", "PARTY/YOU_WERE_KICKED_BODY");
    Loggers::Party.Debug("We were kicked.");
    LeaveParty();
    return ShowWaitingInvite();
  }
  const bool wasLeader = IsPartyLeader();
  const PlayerLobbyState* const member = _known.Party->GetPlayer(playerId);
  const std::optional<std::string> name = member ? std::optional(member->username) : std::nullopt;
  _known.Party->RemovePlayer(playerId);
  if (name) AddChatLine({PartyMessageType::Left, {*name}, Clock::Steady().Now()});
  if (_known.Party->Count() <= 1) {
    // Nobody is left to be ready for.
    ResetAllPlayersInPartyReady();
  } else if (!wasLeader && IsPartyLeader()) {
    AddChatLine({PartyMessageType::YouAreTheLeader, {}, Clock::Steady().Now()});
  }
  ShowWaitingInvite();
  OnPartyChanged();
}

// --- Invites ---

bool PartyModule::IsTogetherWith(const records::PartyInvite& invite) const {
  return _wanted.PartyId == invite.partyId || (InParty() && _known.Party->GetPlayer(invite.playerId));
}

void PartyModule::ReceiveInvite(const records::PartyInvite& invite) {
  model::FriendsState& friends = *Storage::Instance().FriendsState;
  friends.RemoveTimedOutPartyInvites();
  // With the sign-in the server repeats what may not have been heard.
  const bool isRepeated = !SocialServer::Instance().IsAuthenticated();
  if (IsTogetherWith(invite)) {
    _waitingInvite = invite;
    _waitingInvite->ReceivedAtTimestamp = Clock::Steady().Now();
  } else if (!friends.IgnoreIfKnown(invite, isRepeated)) {
    // Whoever asks again has a new party: the old invite leads nowhere.
    friends.RemoveAllGameInvitesFrom(invite.playerId);
    friends.AddPartyInvite(invite);
    ++model::FriendsState::FriendNotifications;
    Screens::OnPartyInvite(invite);
  }
  Screens::OnGroupChanged();
}

void PartyModule::ShowWaitingInvite() {
  if (!_waitingInvite || IsTogetherWith(*_waitingInvite)) return;
  const records::PartyInvite invite = *std::exchange(_waitingInvite, std::nullopt);
  if (Clock::Steady().Now() - invite.ReceivedAtTimestamp < model::FriendsState::InvitesLast)
    ReceiveInvite(invite);
}

void PartyModule::InviteFriend(const std::string& friendId) {
  if (friendId.empty()) return;
  RemovePendingInvite(friendId);
  _wanted.Invited.push_back({friendId, Clock::Steady().Now() + model::FriendsState::InvitesLast});
}

void PartyModule::SendNextInvite() {
  const auto next = std::ranges::find_if(
      _wanted.Invited, [this](const Wanted::Invitation& one) { return one.SentAt != _known.SignIn; });
  next->SentAt = _known.SignIn;
  next->IsAnswered = false;
  Loggers::Party.Debug("Sending party invite to {0}", next->FriendId);
  SocialServer::Instance().SendRequest(records::InviteFriendToPartyRequest(
      next->FriendId, _known.Party->partyServerAddress, _known.Party->partyId));
}

void PartyModule::OnReply(const core::Response& reply) {
  using Normal = records::VexRequestTypes::Normal;
  const auto type = static_cast<Normal>(reply.RequestType);
  if (type == Normal::RequestPartyServer && !reply.Success() && _wanted.PartyId.empty()) return EndParty();
  if (type != Normal::InviteFriendToParty) return;
  // The server answers in the order in which it was asked.
  const auto asked = std::ranges::find_if(_wanted.Invited, [this](const Wanted::Invitation& one) {
    return one.SentAt == _known.SignIn && !one.IsAnswered;
  });
  if (asked == _wanted.Invited.end()) return;
  asked->IsAnswered = true;
  if (reply.Success()) return;
  // Whoever can't be reached can be invited again at once.
  Say("FRIENDS/FRIEND_OFFLINE_LABEL");
  _wanted.Invited.erase(asked);
  OnPartyChanged();
}

void PartyModule::RemovePendingInvite(const std::string& friendId) {
  std::erase_if(_wanted.Invited, [&](const auto& one) { return one.FriendId == friendId; });
}

bool PartyModule::HasPlayerPendingInvite(const std::string& playerId) const {
  return std::ranges::find(_wanted.Invited, playerId, &Wanted::Invitation::FriendId) != _wanted.Invited.end();
}

void PartyModule::KickPlayer(const std::string& playerId) {
  if (!IsPartyLeader()) return;
  PartyServerMessage message{.type = MessageType::PLAYER_LEFT};
  message.playerLeftMessage = {.playerId = playerId, .wasKicked = true};
  Send(message);
}

// --- Members ---

bool PartyModule::IsPartyLeader() const {
  return _known.IsLeader(LocalPlayerId());
}

void PartyModule::SendUpdatePlayerLobbyState(const PlayerLobbyState& own) {
  if (!InParty()) return;
  _wanted.Self = own;
  // The player sees it at once, whatever the line does.
  if (PlayerLobbyState* const member = _known.Party->GetPlayer(own.playerId)) *member = own;
  OnPartyChanged();
}

void PartyModule::ShowSelf() {
  PartyServerMessage message;
  if (_known.Self) _known.Self->state = _wanted.Self->state;
  if (_known.Self == _wanted.Self) {
    message.type = MessageType::UPDATE_STATE;
    message.playerStateUpdate = {.playerId = LocalPlayerId(), .playerState = _wanted.Self->state};
  } else {
    message.type = MessageType::UPDATE_PLAYER_LOBBY_STATE;
    message.updatePlayerLobbyState = {.lobbyState = _wanted.Self};
  }
  _known.Self = _wanted.Self;
  Send(message);
}

void PartyModule::SetReady(bool isReady) {
  const PlayerLobbyState* const own = GetLocalPlayer();
  if (!own || own->readyToPlay == isReady) return;
  PlayerLobbyState changed = *own;
  changed.readyToPlay = isReady;
  SendUpdatePlayerLobbyState(changed);
}

void PartyModule::ResetAllPartyMembersReady() {
  if (_instance) _instance->ResetAllPlayersInPartyReady();
}

std::vector<PlayerLobbyState> PartyModule::GetPlayersWithDifferentEngineVersionThanLeader() const {
  std::vector<PlayerLobbyState> different;
  if (!InParty() || _known.Party->Count() < 2) return different;
  std::ranges::copy_if(_known.Party->players, std::back_inserter(different),
                       [&](const PlayerLobbyState& member) {
                         return member.engineVersion != _known.Party->players.front().engineVersion;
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
    if (const PlayerLobbyState* const sender = _known.Party->GetPlayer(line.Parameters[0]))
      line.Sender = *sender;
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
