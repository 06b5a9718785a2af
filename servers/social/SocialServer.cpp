#include "servers/social/SocialServer.h"

#include <algorithm>

#include "core/json/JsonForm.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "servers/match/GameServer.h"

namespace nimbrel::servers {

using namespace vexmoor::records;
using namespace std::chrono_literals;
using core::Loggers;
using core::Response;
using Code = SocialServerErrorCodes;
using Normal = VexRequestTypes::Normal;
using Tie = AccountStore::Tie;

namespace {

constexpr std::size_t MostFriends = 100;
constexpr int ReportsPerDay = 3;
constexpr std::int64_t DaysToDeletion = 30;
constexpr std::int64_t MillisecondsPerDay = 86'400'000;
// Then the answers leave.
constexpr auto AtATime = 20ms;
constexpr std::size_t MostDevices = 5;
constexpr std::size_t LongestLanguage = 40;
constexpr std::size_t LongestPartyId = 64;
// Far more than anybody taps.
constexpr int MostMessages = 300;

core::ByteView View(const std::string& text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

template <class Message>
std::string Write(int type, Message message) {
  message.RequestType = type;
  return core::Serialize(message);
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

// What is answered, and how: by the number of each request.
struct SocialServer::Requests {
  using Handler = std::function<std::string(Session& session, const describe::Json& json)>;
  std::unordered_map<int, Handler> Handlers;

  // From a session and, unless it brings nothing, the request to the reply; one without a reply of its own
  // has nothing to return. A Refusal becomes the reply's error code.
  template <class Request, class Handle>
  void On(Normal type, Handle handle) {
    Handlers[static_cast<int>(type)] = [type, handle](Session& session, const describe::Json& json) {
      Request request;
      describe::ReadJson(json, request);
      if constexpr (std::is_void_v<decltype(handle(session, request))>) {
        handle(session, request);
        return Write(static_cast<int>(type), Response());
      } else {
        return Write(static_cast<int>(type), handle(session, request));
      }
    };
  }
  template <class Handle>
  void On(Normal type, Handle handle) {
    On<Response>(type, [handle](Session& session, const Response&) { return handle(session); });
  }

  explicit Requests(SocialServer& server);
  void AnswerProfile(SocialServer& server);
  void AnswerFriends(SocialServer& server);
  void AnswerProgress(SocialServer& server);
  void AnswerShop(SocialServer& server);
  void AnswerPlay(SocialServer& server);
};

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
  _clients.Welcome(session.Client);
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
  auto& devices = _online[account.Id];
  std::erase(devices, session.Client);
  devices.push_back(session.Client);
  if (devices.size() > MostDevices) Close(devices.front());
  _guests.OnSignedIn(account.Id);

  Send(session.Client, ShowAccount(account), type);
  if (hasNewOffers) TellOtherDevices(session);

  GetOnlineFriendsResponse states;
  for (const std::string& id : _accounts.GetTied(account.Id, Tie::Friends)) {
    if (const Session* const here = FindSession(id))
      states.FriendStateChanges.push_back({id, here->State, {}, {}});
  }
  Send(session.Client, Write(static_cast<int>(Normal::GetOnlineFriends), states));
  TellState(account.Id, session.State);
  Loggers::NetworkSocial.Info("{0} is here, from {1}", account.Id, session.From.GetAddressText());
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

void SocialServer::TellOtherDevices(const Session& session) {
  const auto& devices = _online.at(session.PlayerId);
  if (devices.size() < 2) return;
  try {
    Account account = _accounts.Get(session.PlayerId);
    _economy.Refresh(account);
    const std::string text = ShowAccount(account);
    for (const core::TcpServer::ClientId client : devices) {
      if (client != session.Client) Send(client, text);
    }
  } catch (const std::exception& error) {
    Loggers::NetworkSocial.Error("Other devices of {0} aren't told: {1}", session.PlayerId, error.what());
  }
}

void SocialServer::SignOut(const Session& session) {
  if (session.PlayerId.empty()) return;
  const std::string id = session.PlayerId;
  auto& devices = _online[id];
  const bool wasLatest = devices.back() == session.Client;
  std::erase(devices, session.Client);
  if (devices.empty()) _online.erase(id);
  if (!wasLatest) return;
  try {
    _accounts.Change(id, [&](Account& account) { account.LastOnline = _economy.Now(); });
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

bool SocialServer::IsHere(const std::string& playerId, const core::Endpoint& from) const {
  const auto devices = _online.find(playerId);
  return devices != _online.end() &&
         std::ranges::any_of(devices->second, [&](core::TcpServer::ClientId client) {
           return _sessions.at(client).From.Address == from.Address;
         });
}

template <class Message>
void SocialServer::Tell(const std::string& playerId, Normal type, Message message) {
  const auto devices = _online.find(playerId);
  if (devices == _online.end()) return;
  const std::string text = Write(static_cast<int>(type), std::move(message));
  for (const core::TcpServer::ClientId client : devices->second) Send(client, text);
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
  for (const std::string& id : ids) friends.push_back(Show(_accounts.Get(id)));
  return friends;
}

void SocialServer::TellState(const std::string& playerId, PlayerState state) {
  SetPlayerStateResponse change;
  change.FriendStateChange = {playerId, state, {}, {}};
  for (const std::string& id : _accounts.GetTied(playerId, Tie::Friends))
    Tell(id, Normal::SetPlayerState, change);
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

// --- Requests ---

SocialServer::Requests::Requests(SocialServer& server) {
  On(Normal::Heartbeat, [](Session&) {});
  AnswerProfile(server);
  AnswerFriends(server);
  AnswerProgress(server);
  AnswerShop(server);
  AnswerPlay(server);
}

void SocialServer::Requests::AnswerProfile(SocialServer& server) {
  AccountStore& accounts = server._accounts;
  Economy& economy = server._economy;

  On<ChangeUsernameRequest>(
      Normal::ChangeUsername, [&](Session& session, const ChangeUsernameRequest& request) {
        if (!AccountStore::IsGoodName(request.NewUsername)) throw Refusal(Code::ChangeUsernameBanned);
        const Account account = accounts.Change(session.PlayerId, [&](Account& changed) {
          if (!std::exchange(changed.Shown.FreeNameChange, false)) {
            throw Refusal(Code::ChangeUsernameInsufficientCurrency);
          }
          accounts.Rename(changed, request.NewUsername);
          return changed;
        });
        ChangeUsernameResponse reply;
        reply.Username = account.Shown.Username;
        reply.UsernameCode = account.Shown.UsernameCode;
        return reply;
      });
  On<SetLanguageRequest>(Normal::SetLanguage, [&](Session& session, const SetLanguageRequest& request) {
    if (request.LanguageCode.size() > LongestLanguage) throw Refusal(Code::InvalidMessage);
    accounts.Change(session.PlayerId,
                    [&](Account& account) { account.Shown.LanguageCode = request.LanguageCode; });
  });
  On<SetPlayerIconRequest>(Normal::SetPlayerIcon, [&](Session& session, const SetPlayerIconRequest& request) {
    accounts.Change(session.PlayerId,
                    [&](Account& account) { economy.ChangeIcon(account, request.PlayerIcon); });
  });
  On<ChangeOutfitRequest>(Normal::ChangeOutfit, [&](Session& session, const ChangeOutfitRequest& request) {
    return accounts.Change(session.PlayerId, [&](Account& account) {
      economy.ChangeOutfit(account, request.IndexToChange, request.OutfitToSet.AvatarComponentList);
      ChangeOutfitResponse reply;
      reply.IndexChanged = request.IndexToChange;
      reply.NewOutfit = account.Shown.Outfits[static_cast<std::size_t>(request.IndexToChange)];
      return reply;
    });
  });
  On<RateTheGameRequest>(Normal::SetRatedAppState, [&](Session& session, const RateTheGameRequest& request) {
    if (request.State == RateAppState::None) return;
    accounts.Change(session.PlayerId, [](Account& account) { account.Shown.PromptRateApp = false; });
  });
  // There are no push notices yet: nothing depends on this.
  On(Normal::UpdatePushSettings, [](Session&) {});
  On(Normal::SetNewsTimestamp, [&](Session& session) {
    accounts.Change(session.PlayerId,
                    [&](Account& account) { account.NewsSeen = server._notices.Get().News.Items; });
  });

  On<ReportPlayerRequest>(Normal::ReportPlayer, [&](Session& session, const ReportPlayerRequest& request) {
    const std::string reported = accounts.Get(request.TargetPlayerId).Id;
    accounts.Change(session.PlayerId, [&](Account& account) {
      economy.Refresh(account);
      if (account.ReportsToday >= ReportsPerDay) throw Refusal(Code::InvalidMessage);
      ++account.ReportsToday;
    });
    Loggers::NetworkSocial.Warn("{0} reports {1} in match {2}, reason {3}", session.PlayerId, reported,
                                request.GameId, static_cast<int>(request.Reason));
  });
  On(Normal::GetRemainingReports, [&](Session& session) {
    return accounts.Change(session.PlayerId, [&](Account& account) {
      economy.Refresh(account);
      RequestRemainingReportsResponse reply;
      reply.CurrentReportStatus.RemainingReports = ReportsPerDay - account.ReportsToday;
      reply.CurrentReportStatus.TimeToNextUnlock = economy.SecondsToTomorrow();
      return reply;
    });
  });
  On(Normal::ScheduleDeletion, [&](Session& session) {
    accounts.Change(session.PlayerId, [&](Account& account) {
      account.DeleteAt = economy.Now() + DaysToDeletion * MillisecondsPerDay;
    });
  });
}

void SocialServer::Requests::AnswerFriends(SocialServer& server) {
  AccountStore& accounts = server._accounts;
  Economy& economy = server._economy;
  const auto befriend = [&](const std::string& id, const std::string& asker) {
    for (const std::string& each : {id, asker}) {
      if (accounts.GetTied(each, Tie::Friends).size() >= MostFriends) {
        throw Refusal(Code::FriendRequestTooManyFriends);
      }
    }
    accounts.MakeFriends(id, asker);
    GotFriendAcceptedResponse accepted;
    accepted.NewFriend = server.Show(accounts.Get(id));
    server.Tell(asker, Normal::ReceiveAcceptedFriend, accepted);
    server.Introduce(id, asker);
  };

  On<FriendRequest>(Normal::FriendRequest, [&, befriend](Session& session, const FriendRequest& request) {
    const Account asked = accounts.Get(request.PlayerId);
    if (asked.Id == session.PlayerId) throw Refusal(Code::FriendRequestSelf);
    const Tie tie = accounts.GetTie(session.PlayerId, asked.Id);
    if (tie == Tie::Friends) throw Refusal(Code::FriendRequestAlreadyFriends);
    if (tie == Tie::Requested) {
      // Both have asked.
      befriend(session.PlayerId, asked.Id);
      GotFriendAcceptedResponse accepted;
      accepted.NewFriend = server.Show(asked);
      return server.Tell(session.PlayerId, Normal::ReceiveAcceptedFriend, accepted);
    }
    if (accounts.GetTied(asked.Id, Tie::Requested).size() >= MostFriends) {
      throw Refusal(Code::FriendRequestTooManyRequests);
    }
    accounts.AddRequest(asked.Id, session.PlayerId);
    GotFriendRequestResponse got;
    got.FriendRequest = server.Show(accounts.Get(session.PlayerId));
    server.Tell(asked.Id, Normal::ReceiveFriendRequest, got);
  });
  On<AcceptFriendInviteRequest>(Normal::AcceptFriendRequest,
                                [&, befriend](Session& session, const AcceptFriendInviteRequest& request) {
                                  if (accounts.GetTie(session.PlayerId, request.PlayerId) != Tie::Requested) {
                                    throw Refusal(Code::AcceptFriendRequestNoSuchRequest);
                                  }
                                  befriend(session.PlayerId, request.PlayerId);
                                });
  const auto decline = [&](const std::string& id, const std::string& asker) {
    if (accounts.GetTie(id, asker) == Tie::Requested) accounts.Part(id, asker);
  };
  On<RemoveFriendInviteRequest>(Normal::RemoveFriendRequest,
                                [decline](Session& session, const RemoveFriendInviteRequest& request) {
                                  decline(session.PlayerId, request.PlayerId);
                                });
  On(Normal::RemoveAllFriendRequests, [&, decline](Session& session) {
    for (const std::string& asker : accounts.GetTied(session.PlayerId, Tie::Requested)) {
      decline(session.PlayerId, asker);
    }
  });
  On<RemoveFriendRequest>(Normal::RemoveFriend, [&](Session& session, const RemoveFriendRequest& request) {
    if (accounts.GetTie(session.PlayerId, request.PlayerId) != Tie::Friends) return;
    accounts.Part(session.PlayerId, request.PlayerId);
    GotFriendDeletedResponse deleted;
    deleted.FriendIdToDelete = session.PlayerId;
    server.Tell(request.PlayerId, Normal::ReceiveDeletedFriend, deleted);
  });
  On<PlayerSearchRequest>(Normal::PlayerSearch, [&](Session& session, const PlayerSearchRequest& request) {
    PlayerSearchResponse reply;
    for (const Account& found : accounts.Search(request.Username, request.UsernameCode)) {
      if (found.Id == session.PlayerId) continue;
      const bool isKnown = accounts.GetTie(session.PlayerId, found.Id) != Tie::None;
      reply.Matches.push_back(server.Show(found, isKnown));
    }
    return reply;
  });
  On<SetPlayerStateRequest>(
      Normal::SetPlayerState, [&](Session& session, const SetPlayerStateRequest& request) {
        if (request.NewState < PlayerState::Online || request.NewState > PlayerState::WatchingAd) {
          throw Refusal(Code::InvalidMessage);
        }
        session.State = request.NewState;
        server.TellState(session.PlayerId, session.State);
        return SetPlayerStateResponse();
      });
  On<GetLeaderboardDetailsRequest>(Normal::GetLeaderboardDetails,
                                   [&](Session&, const GetLeaderboardDetailsRequest& request) {
                                     const Account account = accounts.Get(request.PlayerId);
                                     GetLeaderboardDetailsResponse reply;
                                     reply.Time = request.Time;
                                     reply.Player.PlayerId = account.Id;
                                     reply.Player.Username = account.Shown.Username;
                                     reply.Player.UsernameCode = account.Shown.UsernameCode;
                                     reply.Player.Rating = account.GetCrowns();
                                     reply.Player.Level = account.Shown.Level;
                                     reply.Player.Icon = account.Shown.ActiveIcon;
                                     reply.Player.ActiveOutfit = account.GetOutfit();
                                     reply.Player.NumberOfGames = account.Shown.gamesPlayed;
                                     return reply;
                                   });

  On(Normal::GetDirectMessageInbox, [&](Session& session) {
    GetInboxResponse reply;
    reply.Inbox = accounts.Get(session.PlayerId).Inbox;
    return reply;
  });
  On<ReadDirectMessageRequest>(
      Normal::ReadDirectMessage, [&](Session& session, const ReadDirectMessageRequest& request) {
        accounts.Change(session.PlayerId, [&](Account& account) {
          const auto message = std::ranges::find(account.Inbox, request.DirectMessageId, &DirectMessage::id);
          if (message != account.Inbox.end()) message->read = true;
        });
      });
  On<ClaimDirectMessageRewardRequest>(Normal::ClaimDirectMessageReward,
                                      [&](Session& session, const ClaimDirectMessageRewardRequest& request) {
                                        ClaimDirectMessageResponse reply;
                                        reply.DirectMessageId = request.DirectMessageId;
                                        reply.Reward =
                                            accounts.Change(session.PlayerId, [&](Account& account) {
                                              return economy.ClaimMessage(account, request.DirectMessageId);
                                            });
                                        return reply;
                                      });
  On<DeleteDirectMessageRequest>(
      Normal::DeleteDirectMessage, [&](Session& session, const DeleteDirectMessageRequest& request) {
        accounts.Change(session.PlayerId, [&](Account& account) {
          std::erase_if(account.Inbox,
                        [&](const DirectMessage& message) { return message.id == request.DirectMessageId; });
        });
      });
}

void SocialServer::Requests::AnswerProgress(SocialServer& server) {
  AccountStore& accounts = server._accounts;
  Economy& economy = server._economy;

  On(Normal::GetQuests, [&](Session& session) {
    return accounts.Change(session.PlayerId, [&](Account& account) {
      economy.Refresh(account);
      GetQuestsResponse reply;
      reply.QuestProgressions = *account.Shown.QuestProgressions;
      reply.SecondsUntilNextQuestUnlock = economy.SecondsToNextQuest(account);
      reply.DailyCrownQuest = account.Shown.DailyGachaQuest;
      reply.SecondsTilNextDailyCrownQuest = economy.MillisecondsToCrownBox(account) / 1000;
      return reply;
    });
  });
  On<ClaimQuestRequest>(Normal::ClaimQuest, [&](Session& session, const ClaimQuestRequest& request) {
    ClaimQuestResponse reply;
    reply.Reward = accounts.Change(
        session.PlayerId, [&](Account& account) { return economy.ClaimQuest(account, request.QuestId); });
    return reply;
  });
  // The game has quests in place of challenges.
  On(Normal::RequestDailyChallenges, [&](Session& session) {
    GetDailyChallengesResponse reply;
    reply.SecondsToNextDailyChallengeUnlock = economy.SecondsToNextQuest(accounts.Get(session.PlayerId));
    return reply;
  });
  On(Normal::GetProgressionPathState, [&](Session& session) {
    GetProgressionPathStateResponse reply;
    reply.AlreadyClaimedProgressionPathLeagues =
        accounts.Get(session.PlayerId).Shown.AlreadyClaimedProgressionPathLeagues;
    return reply;
  });
  On<ClaimProgressionPathStepRequest>(
      Normal::ClaimProgressionPathStep,
      [&](Session& session, const ClaimProgressionPathStepRequest& request) {
        ClaimProgressionPathStepResponse reply;
        reply.LeagueClaimed = request.League;
        reply.Reward = accounts.Change(
            session.PlayerId, [&](Account& account) { return economy.ClaimStep(account, request.League); });
        return reply;
      });
}

void SocialServer::Requests::AnswerShop(SocialServer& server) {
  AccountStore& accounts = server._accounts;
  Economy& economy = server._economy;

  On<PurchaseItemRequest>(Normal::PurchaseItem, [&](Session& session, const PurchaseItemRequest& request) {
    // Nobody can give things away yet.
    if (request.targetPlayerId && *request.targetPlayerId != session.PlayerId)
      throw Refusal(Code::NotImplemented);
    PurchaseItemResponse reply;
    accounts.Change(session.PlayerId,
                    [&](Account& account) { economy.Purchase(account, request.ItemToBuy, reply); });
    return reply;
  });
  On<BuyDailyGachaRequest>(Normal::BuyDailyGacha, [&](Session& session, const BuyDailyGachaRequest& request) {
    return accounts.Change(session.PlayerId, [&](Account& account) {
      BuyDailyGachaResponse reply;
      reply.purchasedKey = request.purchasedKey;
      reply.reward = economy.BuyOffer(account, request.purchasedKey);
      reply.NewOfferStatus = account.Shown.GachaDailyOffers;
      return reply;
    });
  });
  On<UpgradeGachaRequest>(Normal::UpgradeGacha, [&](Session& session, const UpgradeGachaRequest& request) {
    return accounts.Change(session.PlayerId, [&](Account& account) {
      economy.Upgrade(account, request.ProductId, request.NextLevel);
      UpgradeGachaResponse reply;
      reply.NewGachaStatus = account.Shown.GachaStatus;
      reply.CurrencyNow = Economy::GetCurrencies(account);
      return reply;
    });
  });
  On(Normal::ClaimDailyGachaQuest, [&](Session& session) {
    return accounts.Change(session.PlayerId, [&](Account& account) {
      ClaimDailyGachaQuestResponse reply;
      reply.Reward = economy.ClaimCrownBox(account);
      reply.status = account.Shown.GachaStatus;
      reply.TimeUntilRegainQuestMillis = economy.MillisecondsToCrownBox(account);
      return reply;
    });
  });
  On(Normal::WatchedDailyGachaVideoAd, [&](Session& session) {
    return accounts.Change(session.PlayerId, [&](Account& account) {
      economy.ShortenCrownBox(account);
      GachaQuestVideoAdResponse reply;
      reply.DailyGachaQuest = *account.Shown.DailyGachaQuest;
      reply.TimeUntilRegainQuestMillis = economy.MillisecondsToCrownBox(account);
      reply.VideosRemaining = account.Shown.VideosRemaining.value_or(0);
      return reply;
    });
  });
  On<ClaimDailyRewardRequest>(
      Normal::ClaimDailyReward, [&](Session& session, const ClaimDailyRewardRequest& request) {
        return accounts.Change(session.PlayerId, [&](Account& account) {
          economy.Refresh(account);
          ClaimDailyRewardResponse reply;
          reply.RewardTypeClaimed = request.Type;
          reply.RewardValue = economy.ClaimVideo(account, request.Type);
          reply.UpdatedDailyRewardsState = account.Shown.RemainingDailyRewards;
          reply.NewValueFromServer =
              request.Type == RewardType::GemVideo ? account.Shown.HardCurrency : account.Shown.SoftCurrency;
          return reply;
        });
      });
}

void SocialServer::Requests::AnswerPlay(SocialServer& server) {
  AccountStore& accounts = server._accounts;

  On<GetGameServerRequest>(Normal::RequestGame, [](Session& session, const GetGameServerRequest& request) {
    if (request.GameMode < 0 || request.GameMode > 1) throw Refusal(Code::RequestGameNoServer);
    GetGameServerResponse reply;
    reply.Address = session.At.GetAddressText();
    reply.Port = GameServer::DefaultPort;
    reply.GameMode = request.GameMode;
    reply.PartyMembers = request.PartyMembers;
    return reply;
  });
  On(Normal::RequestPartyServer, [&](Session& session) {
    server._guests.ExpectLeader(session.PlayerId);
    GetPartyServerResponse reply;
    reply.serverAddress = session.At.GetAddressText();
    return reply;
  });
  On<InviteFriendToPartyRequest>(
      Normal::InviteFriendToParty, [&](Session& session, const InviteFriendToPartyRequest& request) {
        if (request.partyId.size() > LongestPartyId) throw Refusal(Code::InvalidMessage);
        const Session* const invited = server.FindSession(request.friendId);
        if (accounts.GetTie(session.PlayerId, request.friendId) != Tie::Friends || !invited) {
          throw Refusal(Code::FriendRequestNoSuchPlayer);
        }
        ReceivePartyInviteResponse invite;
        invite.playerId = session.PlayerId;
        invite.inviterUsername = accounts.Get(session.PlayerId).Shown.Username;
        // The friend may know this machine by another address.
        invite.serverAddress = invited->At.GetAddressText();
        invite.partyId = request.partyId;
        server._guests.ExpectGuest(request.friendId, session.PlayerId, request.partyId);
        server.Tell(request.friendId, Normal::ReceivePartyInvite, invite);
      });
}

}  // namespace nimbrel::servers
