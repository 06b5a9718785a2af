#include "servers/social/SocialRequests.h"

#include <algorithm>

#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "records/servers/Ports.h"
#include "servers/match/GameServer.h"

namespace nimbrel::servers {

using namespace vexmoor::records;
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
constexpr std::size_t LongestLanguage = 40;
constexpr std::size_t LongestPartyId = 64;

}  // namespace

SocialServer::Requests::Requests(SocialServer& server) {
  On(Normal::Heartbeat, [](Session&) {});
  AnswerProfile(server);
  AnswerFriends(server);
  AnswerLetters(server);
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
    Loggers::NetworkSocial.Warn("{0} reports {1}, reason {2}", session.PlayerId, reported,
                                static_cast<int>(request.Reason));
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
}

void SocialServer::Requests::AnswerLetters(SocialServer& server) {
  AccountStore& accounts = server._accounts;
  Economy& economy = server._economy;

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
    // Another simulation would show another match than the one that is played.
    if (request.GameMode < 0 || request.GameMode > 1 || request.EngineVersion != vexmoorcore::EngineVersion)
      throw Refusal(Code::RequestGameNoServer);
    GetGameServerResponse reply;
    reply.Address = session.At.GetAddressText();
    reply.Port = Ports::Match;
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
        if (server._guests.ExpectGuest(request.friendId, session.PlayerId, request.partyId))
          server.Tell(request.friendId, Normal::ReceivePartyInvite,
                      server.ShowInvitation(*invited, session.PlayerId, request.partyId));
      });
}

}  // namespace nimbrel::servers
