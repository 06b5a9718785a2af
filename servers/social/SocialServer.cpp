#include "servers/social/SocialServer.h"

#include <algorithm>

#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "servers/social/SocialRequests.h"

namespace nimbrel::servers {

using namespace vexmoor::records;
using namespace std::chrono_literals;
using core::Loggers;
using core::Response;
using Code = SocialServerErrorCodes;
using Normal = VexRequestTypes::Normal;
using Tie = AccountStore::Tie;

namespace {

// Then the answers leave.
constexpr auto AtATime = 20ms;
constexpr std::size_t MostDevices = 5;
// Far more than anybody taps.
constexpr int MostMessages = 300;

core::ByteView View(const std::string& text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

constexpr Normal MoneyRequests[] = {Normal::PurchaseItem,
                                    Normal::BuyDailyGacha,
                                    Normal::UpgradeGacha,
                                    Normal::ClaimDailyGachaQuest,
                                    Normal::ClaimDailyReward,
                                    Normal::ClaimQuest,
                                    Normal::ClaimProgressionPathStep,
                                    Normal::ClaimDirectMessageReward};

Response Refused(int code) {
  Response response;
  response.ErrorCode = code;
  return response;
}

}  // namespace

SocialServer::SocialServer(core::IoThread& io, const core::Clock& clock, AccountStore& accounts,
                           Economy& economy, PartyGuests& guests, const std::string& notices,
                           const core::Endpoint& address)
    : _clock(clock),
      _accounts(accounts),
      _economy(economy),
      _guests(guests),
      _notices(notices),
      _requests(std::make_unique<Requests>(*this)),
      _clients(io, Loggers::NetworkSocial, address) {}

SocialServer::~SocialServer() = default;

// --- Connections ---

void SocialServer::Update() {
  ReadNotices();
  _accounts.Gather();
  for (const auto end = std::chrono::steady_clock::now() + AtATime; std::chrono::steady_clock::now() < end;) {
    const auto event = _clients.RemoveNextEvent();
    if (!event) break;
    Receive(*event);
  }
  SendLetters(_accounts.Keep());
}

void SocialServer::Send(core::TcpServer::ClientId client, std::string text, std::optional<int> answers) {
  _letters.push_back({client, std::move(text), answers});
}

void SocialServer::Close(core::TcpServer::ClientId client) {
  _letters.push_back({client, {}, {}});
}

void SocialServer::SendLetters(bool isKept) {
  for (Letter& letter : std::exchange(_letters, {})) {
    if (!letter.Text) {
      _clients.Close(letter.To);
    } else if (isKept) {
      _clients.Send(letter.To, View(*letter.Text));
    } else if (letter.Answers && *letter.Answers != static_cast<int>(Normal::Autentication)) {
      // Whoever wanted to sign in tries again when nothing comes; an answer would leave them outside.
      _clients.Send(letter.To, View(Write(*letter.Answers, Refused(Code::InvalidMessage))));
    }
  }
}

void SocialServer::ReadNotices() {
  if (_clock.Now() - _lastRead < 5s) return;
  _lastRead = _clock.Now();
  std::erase_if(_said, [&](const auto& entry) { return entry.second.IsOver(_clock.Now()); });
  if (!_notices.ReadAnew() || !_notices.IsClosed()) return;
  for (const auto& [client, session] : _sessions) {
    if (session.PlayerId.empty()) continue;
    Send(client, ShowMaintenance());
    Close(client);
  }
}

bool SocialServer::SaysTooMuch(const std::string& playerId, std::size_t size) {
  return _said[playerId].IsTooMuch(_clock.Now(), size, MostMessages);
}

std::string SocialServer::ShowMaintenance() const {
  MaintenanceResponse closed;
  closed.message = _notices.Get().Maintenance.Text;
  closed.secondsRemaining = _notices.GetSecondsLeft(_clock.Now());
  return Write(static_cast<int>(Normal::Maintenance), closed);
}

void SocialServer::Receive(const core::TcpServer::Event& event) {
  if (!event.Message) {
    const auto session = _sessions.find(event.Client);
    if (session == _sessions.end()) return;
    const Session gone = std::move(session->second);
    _sessions.erase(session);
    LeavePlace(gone);
    return SignOut(gone);
  }
  Session& session = _sessions[event.Client];
  session.Client = event.Client;
  session.From = event.From;
  session.At = event.At;
  if (session.IsLeaving) return;
  if (!session.PlayerId.empty() && SaysTooMuch(session.PlayerId, event.Message->size())) {
    Loggers::NetworkSocial.Warn("{0} sends too much", session.PlayerId);
    session.IsLeaving = true;
    return Close(event.Client);
  }
  int type = 0;
  std::string reply;
  try {
    const auto json = describe::ParseForeignJson({event.Message->begin(), event.Message->end()});
    Response plain;
    describe::ReadJson(json, plain);
    type = plain.RequestType;
    if (type == static_cast<int>(Normal::Autentication)) {
      AuthenticationRequest request;
      describe::ReadJson(json, request);
      return SignIn(session, request);
    }
    if (session.PlayerId.empty()) return Close(event.Client);
    const auto handler = _requests->Handlers.find(type);
    reply = handler == _requests->Handlers.end() ? Write(type, Refused(Code::NotImplemented))
                                                 : handler->second(session, json);
  } catch (const Refusal& refusal) {
    reply = Write(type, Refused(refusal.Code));
  } catch (const describe::JsonError&) {
    if (session.PlayerId.empty()) return Close(event.Client);
    Loggers::NetworkSocial.Warn("{0} sent a broken request of type {1}", event.From.ToString(), type);
    reply = Write(type, Refused(Code::InvalidMessage));
  } catch (const std::exception& error) {
    // Such as a full disk: this request has failed, and nothing of it remains.
    Loggers::NetworkSocial.Error("A request of type {0} has failed: {1}", type, error.what());
    // The game connects anew when it hears nothing. An answer would leave it here, neither in nor out.
    if (type == static_cast<int>(Normal::Autentication)) return;
    reply = Write(type, Refused(Code::InvalidMessage));
  }
  Send(event.Client, std::move(reply), type);
  if (std::ranges::find(MoneyRequests, static_cast<Normal>(type)) != std::end(MoneyRequests))
    TellOtherDevices(session);
}

void SocialServer::SignIn(Session& session, const AuthenticationRequest& request) {
  constexpr int type = static_cast<int>(Normal::Autentication);
  if (!_accounts.IsToken(request.PlayerId, request.AuthToken))
    return Send(session.Client, Write(type, Refused(Code::AuthenticateInvalidAuth)), type);
  if (SaysTooMuch(request.PlayerId, 0)) return Close(session.Client);
  TakePlace(session, request);
  if (_notices.IsClosed()) return Send(session.Client, ShowMaintenance());
  bool hasNewOffers = false;
  const Account account = _accounts.Change(request.PlayerId, [&](Account& changed) {
    changed.DeviceId = request.DeviceId.substr(0, Account::LongestDeviceId);
    changed.LastOnline = _economy.Now();
    changed.HasFriends = !_accounts.GetTied(request.PlayerId, Tie::Friends).empty();
    if (!changed.NewsSeen) changed.NewsSeen = _notices.Get().News.Items;
    _economy.Refresh(changed);
    hasNewOffers = _economy.RenewOffers(changed);
    return changed;
  });
  if (account.DeleteAt > 0) {
    ScheduledDeletionResponse deletion;
    deletion.secondsRemaining = std::max<std::int64_t>((account.DeleteAt - _economy.Now()) / 1000, 0);
    return Send(session.Client, Write(static_cast<int>(Normal::AccountScheduledForDeletion), deletion));
  }
  // The answer says what is missing, and the game goes no further.
  if (request.BuildNumber < _notices.Get().LowestBuild)
    return Send(session.Client, ShowAccount(account), type);
  if (session.PlayerId != account.Id) SignOut(session);
  session.PlayerId = account.Id;
  session.State = PlayerState::Online;
  session.EngineVersion = request.EngineVersion;
  auto& devices = _online[account.Id];
  std::erase(devices, session.Client);
  devices.push_back(session.Client);
  _guests.OnSignedIn(account.Id);

  // Before the account: the game has shown them already if it had a line, and what comes later is new.
  for (const auto& [inviter, partyId] : _guests.GetOpenInvitations(account.Id)) {
    if (_accounts.GetTie(inviter, account.Id) != Tie::Friends) continue;
    Send(session.Client,
         Write(static_cast<int>(Normal::ReceivePartyInvite), ShowInvitation(session, inviter, partyId)));
  }
  Send(session.Client, ShowAccount(account), type);
  if (hasNewOffers) TellOtherDevices(session);

  Send(session.Client, ShowFriendStates(account.Id));
  TellState(account.Id, session.State);
  Loggers::NetworkSocial.Info("{0} is here, from {1}", account.Id, session.From.GetAddressText());
}

void SocialServer::TakePlace(Session& session, const AuthenticationRequest& request) {
  _clients.Welcome(session.Client);
  LeavePlace(session);
  session.PlaceOf = request.PlayerId;
  auto& places = _places[request.PlayerId];
  places.push_back({session.Client, request.DeviceId.substr(0, Account::LongestDeviceId)});
  if (places.size() <= MostDevices) return;
  // The new one itself when its device has no other.
  auto goes = std::ranges::find(places, places.back().DeviceId, &Place::DeviceId);
  if (goes == std::prev(places.end())) goes = places.begin();
  Close(goes->Client);
  places.erase(goes);
}

void SocialServer::LeavePlace(const Session& session) {
  const auto places = _places.find(session.PlaceOf);
  if (places == _places.end()) return;
  std::erase_if(places->second, [&](const Place& place) { return place.Client == session.Client; });
  if (places->second.empty()) _places.erase(places);
}

std::string SocialServer::ShowAccount(const Account& account) {
  AuthenticationResponse reply = account.Shown;
  reply.configVersion = _economy.GetConfigVersion();
  const Notices& notices = _notices.Get();
  reply.ServerMinVersion = notices.LowestBuild;
  reply.NewsFeedUrl = notices.News.Address;
  reply.HideNewsFeed = notices.News.Address.empty();
  reply.UnreadNewsItems = std::max(notices.News.Items - account.NewsSeen.value_or(0), 0);
  reply.Friends = Show(_accounts.GetTied(account.Id, Tie::Friends));
  reply.FriendRequests = Show(_accounts.GetTied(account.Id, Tie::Requested));
  return Write(static_cast<int>(Normal::Autentication), reply);
}

std::string SocialServer::ShowFriendStates(const std::string& playerId) {
  GetOnlineFriendsResponse states;
  for (const std::string& id : _accounts.GetTied(playerId, Tie::Friends)) {
    if (const Session* const here = FindSession(id))
      states.FriendStateChanges.push_back({id, here->State, {}, {}});
  }
  return Write(static_cast<int>(Normal::GetOnlineFriends), states);
}

void SocialServer::TellDevices(const std::string& playerId,
                               const std::function<bool(const Session&)>& isNews) {
  const auto found = _online.find(playerId);
  if (found == _online.end()) return;
  std::vector<core::TcpServer::ClientId> devices = found->second;
  std::erase_if(devices,
                [&](const core::TcpServer::ClientId client) { return !isNews(_sessions.at(client)); });
  if (devices.empty()) return;
  try {
    Account account = _accounts.Get(playerId);
    _economy.Refresh(account);
    const std::string text = ShowAccount(account), friends = ShowFriendStates(playerId);
    for (const core::TcpServer::ClientId client : devices) {
      Send(client, text);
      Send(client, friends);
    }
  } catch (const std::exception& error) {
    Loggers::NetworkSocial.Error("Devices of {0} aren't told: {1}", playerId, error.what());
  }
}

void SocialServer::TellOtherDevices(const Session& session) {
  TellDevices(session.PlayerId, [&](const Session& one) { return one.Client != session.Client; });
}

void SocialServer::OnMatchFinished(const std::string& playerId) {
  TellDevices(playerId, [](const Session& one) { return one.State != PlayerState::Playing; });
}

void SocialServer::SignOut(const Session& session) {
  if (session.PlayerId.empty()) return;
  const std::string id = session.PlayerId;
  auto& devices = _online[id];
  const bool wasLatest = devices.back() == session.Client;
  std::erase(devices, session.Client);
  if (devices.empty()) _online.erase(id);
  try {
    if (wasLatest) _accounts.Change(id, [&](Account& account) { account.LastOnline = _economy.Now(); });
    // Also of an old line, whose last words may have come only now.
    const Session* const other = FindSession(id);
    TellState(id, other ? other->State : PlayerState::Offline);
  } catch (const std::exception& error) {
    Loggers::NetworkSocial.Error("{0} left, but {1}", id, error.what());
  }
}

const SocialServer::Session* SocialServer::FindSession(const std::string& playerId) const {
  const auto devices = _online.find(playerId);
  return devices == _online.end() ? nullptr : &_sessions.at(devices->second.back());
}

std::optional<int> SocialServer::FindEngineVersion(const std::string& playerId,
                                                   const core::Endpoint& from) const {
  const auto devices = _online.find(playerId);
  if (devices == _online.end()) return std::nullopt;
  std::optional<int> version;
  for (const core::TcpServer::ClientId client : devices->second) {
    const Session& session = _sessions.at(client);
    if (session.From.Address == from.Address) version = session.EngineVersion;
  }
  return version;
}

void SocialServer::OnAchieved(const std::string& playerId,
                              const GotAchievementCompletedResponse& achievement) {
  Tell(playerId, Normal::GotAchievement, achievement);
}

// --- Friends ---

Friend SocialServer::Show(const Account& account, bool toFriend) const {
  Friend shown;
  shown.PlayerId = account.Id;
  shown.Username = account.Shown.Username;
  shown.UsernameCode = account.Shown.UsernameCode;
  shown.Picture = account.Shown.ActiveIcon;
  shown.ProgressionRating = account.GetCrowns();
  // 0 says that the player is here, or nothing.
  if (toFriend && !FindSession(account.Id))
    shown.LastOnline = std::max<std::int64_t>((_economy.Now() - account.LastOnline) / 60'000, 1);
  return shown;
}

std::vector<Friend> SocialServer::Show(const std::vector<std::string>& ids) {
  std::vector<Friend> friends;
  for (const std::string& id : ids) {
    try {
      friends.push_back(Show(_accounts.Get(id)));
    } catch (const std::exception& error) {
      // One spoilt account would keep all friends out.
      Loggers::NetworkSocial.Error("Nobody is shown {0}: {1}", id, error.what());
    }
  }
  return friends;
}

void SocialServer::TellState(const std::string& playerId, PlayerState state) {
  SetPlayerStateResponse change;
  change.FriendStateChange = {playerId, state, {}, {}};
  for (const std::string& id : _accounts.GetTied(playerId, Tie::Friends))
    Tell(id, Normal::SetPlayerState, change);
}

ReceivePartyInviteResponse SocialServer::ShowInvitation(const Session& invited, const std::string& inviter,
                                                        const std::string& partyId) {
  ReceivePartyInviteResponse invite;
  invite.playerId = inviter;
  invite.inviterUsername = _accounts.Get(inviter).Shown.Username;
  // The friend may know this machine by another address.
  invite.serverAddress = invited.At.GetAddressText();
  invite.partyId = partyId;
  return invite;
}

void SocialServer::Introduce(const std::string& a, const std::string& b) {
  for (const auto& [one, other] : {std::pair(&a, &b), std::pair(&b, &a)}) {
    const Session* const here = FindSession(*other);
    if (!here) continue;
    SetPlayerStateResponse change;
    change.FriendStateChange = {*other, here->State, {}, {}};
    Tell(*one, Normal::SetPlayerState, change);
  }
}

}  // namespace nimbrel::servers
