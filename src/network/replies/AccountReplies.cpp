#include "config/Config.h"
#include "core/json/JsonForm.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "navigation/Singularity.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/VexRequestMaps.h"
#include "records/servers/AccountMessages.h"
#include "services/BaseAnalyticCall.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::network {

using config::ApplicationConfig;
using config::Config;
using core::Loggers;
using core::Reply;
using model::ChangeSource;
using model::PlayerAccount;
using model::Storage;
using model::VexAnalytics;
using navigation::ChangeScene;
using records::ErrorCodes;
using ECurrency = records::Product::ECurrency;
using Normal = records::VexRequestTypes::Normal;

namespace {

struct AuthenticationResponse : records::AuthenticationResponse {
  void Execute() override {
    ApplicationConfig& app = ApplicationConfig::Instance();
    if (app.GetMinBuild() < ServerMinVersion) {
      ChangeScene::LoadScene(ChangeScene::updateApp, false);
      return;
    }
    app.SetServerVersion(ServerVersion);
    app.ServerConfigVersion = configVersion.empty() ? app.LocalConfigVersion() : configVersion;
    SocialServer::Instance().GetKeptChoices().ApplyTo(*this);
    StoreAccount(*Storage::Instance().PlayerAccount);
    StoreProgress(*Storage::Instance().PlayerAccount);
    StoreTheRest();
    SocialServer::Instance().SetAuthenticated();
    ReportWhoItIs(*Storage::Instance().PlayerAccount);
  }

  void StoreAccount(PlayerAccount& account) {
    account.SetUsername(Username);
    account.SetUsernameCode(UsernameCode);
    account.SetBackEndGoogleId = GooglePlayerId.has_value();
    account.SetBackEndAppleId = ApplePlayerId.has_value();
    account.SetLevel(Level, false);
    account.SetExperience(Experience);
    account.SetCurrencyAmount(ECurrency::COINS, SoftCurrency, ChangeSource::System);
    account.SetCurrencyAmount(ECurrency::GEMS, HardCurrency, ChangeSource::System);
    account.Spins = Spins;
    account.Rating = Rating;
    account.League = CurrentLeague;
    account.Prestige = Prestige;
    account.GamesPlayed.Set(gamesPlayed);
    account.SoloGamesPlayed.Set(soloGamesPlayed);
    account.TeamGamesPlayed.Set(teamGamesPlayed);
    account.FacebookId = FacebookId;
    account.Consumables = std::move(Consumables);
    account.SelectedOutfitIndex = SelectedOutfitIndex;
    account.Outfits = std::move(Outfits);
    account.ItemsOwned = {ItemsOwned.begin(), ItemsOwned.end()};
    account.Icon = ActiveIcon;
    account.IconsManuallyAdded = std::move(IconsManuallyUnlocked);
    account.HaveFreeNameChange = FreeNameChange;
    account.Country = Country;
    account.NumberOfUnreadNewsfeedItems = UnreadNewsItems;
    if (PromptRateApp.value_or(false)) account.PromptRateApp = true;
  }

  void StoreProgress(PlayerAccount& account) {
    account.SetProgressionRating(std::move(progressionPerAnimal));
    account.ClaimedProgressionPathSteps = std::move(AlreadyClaimedProgressionPathLeagues);
    account.RequestedProgressionPathStatus();
    if (VideosRemaining) account.VideosRemaining = *VideosRemaining;
    const auto quests = Config::Instance()->QuestConfig;
    if (QuestProgressions) account.SetQuests(records::CreateQuests(quests, *QuestProgressions));
    if (DailyGachaQuest) {
      account.CrownBoxQuest = records::Quest::CreateCrownBoxQuest(quests, *DailyGachaQuest);
      account.NextCrownBox = model::Countdown(std::chrono::seconds(SecondsToNewDailyQuest));
      if (DailyGachaQuest->state == records::Quest::State::Completed)
        VexAnalytics::LogSimpleEvent("chestquest_completed");
    }
    account.Gacha = std::move(GachaStatus);
    account.SendAnalyticsForReadyUpgrades(account.Gacha);
    account.SendAnalyticsForUpgradedAnimals();
    for (auto& [key, offer] : GachaDailyOffers.offerState) offer.offerKey = key;
    account.GachaOffers = std::move(GachaDailyOffers);
    account.RemainingDailyRewards = std::move(RemainingDailyRewards);
    account.BonusXpTimeLeft = model::Countdown(std::chrono::seconds(XpBonusTimeRemaining));
    account.SetConsecutiveLoginState(std::move(ActiveConsecutiveLogin), ConsecutiveLoginCount,
                                     MinutesBeforeNewConsecutiveLogin, TopConsecutiveLoginCount);
    account.SetGifts(std::move(giftsReceived));
    // Who follows it shows crowns and the animal's level as well.
    model::PlayerProperties::OnPropertyChanged(model::PlayerProperty::Experience, ChangeSource::System, {});
  }

  void StoreTheRest() {
    Storage& storage = Storage::Instance();
    storage.DailyChallengeState->DailyChallenges = std::move(DailyChallenges);
    storage.DailyChallengeState->NextUnlock =
        model::Countdown(std::chrono::seconds(SecondsToNextDailyChallengeUnlock));
    storage.FriendsState->SetFriends(std::move(Friends), std::move(FriendRequests));
    storage.FriendsState->ApplyFriendStateChanges();
    model::FriendsState::RecalculateFriendNotifications();
    storage.Settings->HideNewsFeed = HideNewsFeed;
    Screens::NewsFeedUrl = std::move(NewsFeedUrl);
    // The day ends a little later for each player, by up to a minute: else all games would sign in anew in
    // the same second. Until then the servers sell what they have said.
    const std::size_t later = std::hash<std::string>()(storage.PlayerAccount->GetPlayerId()) % 60;
    const core::Time sampledAt = services::Clock::Steady().Now() + std::chrono::seconds(later);
    const model::Countdown nextDay(GetRestOfTheDay(), sampledAt);
    *storage.StoreState = {std::move(ActiveSales), std::move(SpecialOffer), sampledAt, nextDay};
    if (LanguageCode && *LanguageCode != Localisation::CurrentLanguage() &&
        Localisation::SetLanguage(*LanguageCode))
      Config::OnLanguageChange();
  }

  // Everything that changes daily ends together. Whoever owns everything has no sales, and only the minutes,
  // which were rounded down.
  std::chrono::seconds GetRestOfTheDay() const {
    if (SpecialOffer) return std::chrono::seconds(SpecialOffer->EndTime);
    if (!ActiveSales.empty()) return std::chrono::seconds(ActiveSales.front().EndTime);
    return std::chrono::minutes(MinutesBeforeNewConsecutiveLogin + 1);
  }

  static void ReportWhoItIs(const PlayerAccount& account) {
    VexAnalytics::SetUserId();
    const std::string& name = account.GetUsername();
    services::BaseAnalyticCall::SetCrashReporterInfo(
        account.GetPlayerId(), name.empty() ? "" : name + "#" + std::to_string(account.GetUsernameCode()));
    VexAnalytics::SetUserProperty();
  }

  void LogFailedResponse(const core::Logger& logger) const override {
    if (ErrorCode != ErrorCodes::InvalidAuthToken) Response::LogFailedResponse(logger);
  }
  // The account is gone, or belongs to another device: this one begins anew.
  void ExecuteFailed() override {
    if (ErrorCode != ErrorCodes::InvalidAuthToken || !Storage::WipeAtNextStart()) return;
    Screens::Notify(
        {"MISC/LOGGED_OUT_HEADER", "MISC/LOGGED_OUT_BODY", navigation::Singularity::ShutdownRestart});
  }
};

struct ScheduleDeletionResponse : core::Response {
  void Execute() override { navigation::Singularity::ShutdownRestart(); }
};

struct ScheduledDeletionResponse : records::ScheduledDeletionResponse {
  void Execute() override {
    constexpr int ThirtyDays = 30 * 24 * 60 * 60;
    if (secondsRemaining < 0) {
      Loggers::Game.Warn("Account is scheduled for deletion!");
      Screens::DeletionSeconds = ThirtyDays;
    } else {
      Loggers::Game.Warn("BANNED! {0} seconds left ", secondsRemaining);
      Screens::DeletionSeconds = static_cast<int>(std::min<std::int64_t>(secondsRemaining, INT32_MAX));
    }
    ChangeScene::LoadScene(ChangeScene::ScheduledDeletion, false);
  }
};

struct ChangeUsernameResponse : records::ChangeUsernameResponse {
  void Execute() override {
    PlayerAccount& account = *Storage::Instance().PlayerAccount;
    account.SetUsername(Username);
    account.SetUsernameCode(UsernameCode);
  }
};

}  // namespace

ReplyTable AccountReplies() {
  return {
      Reply<AuthenticationResponse>(Normal::Autentication),
      Reply<records::RequestRemainingReportsResponse>(Normal::GetRemainingReports),
      Reply<records::ChangeOutfitResponse>(Normal::ChangeOutfit),  // the screen has changed it already
      Reply<ChangeUsernameResponse>(Normal::ChangeUsername),
      Reply<ScheduleDeletionResponse>(Normal::ScheduleDeletion),
      Reply<ScheduledDeletionResponse>(Normal::AccountScheduledForDeletion),
  };
}

}  // namespace nimbrel::vexmoor::network
