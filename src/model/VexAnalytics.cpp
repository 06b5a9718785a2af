#include "model/VexAnalytics.h"

#include <algorithm>
#include <limits>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "model/VexRemoteConfig.h"
#include "platform/objects/MainThread.h"
#include "platform/objects/Scene.h"
#include "platform/ui/Localisation.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::model {

using core::Loggers;
using services::Clock;

namespace {

const PlayerAccount& Account() {
  return *Storage::Instance().PlayerAccount;
}

int SecondsSince(core::Time time) {
  const auto passed = std::chrono::duration_cast<std::chrono::seconds>(Clock::Steady().Now() - time);
  return static_cast<int>(std::clamp<std::int64_t>(passed.count(), 0, std::numeric_limits<int>::max()));
}

std::string LowerCase(std::string_view name) {
  std::string lower(name);
  std::transform(lower.begin(), lower.end(), lower.begin(),
                 [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
  return lower;
}

// What the rules call the item; "unknown" after a warning.
std::string NameOf(const vexmoorcore::VornConfig& rules, int itemId, std::string_view kind) {
  if (const auto* const item = rules.GetLootConfig(itemId)) return item->Name;
  const std::string reason = fmt::format("VexAnalytics.GameOver: Unknown {} [{}]", kind, itemId);
  Loggers::System.Warn("{0}.", reason);
  BaseAnalyticCall::LogBreadcrumb("[WARNING] " + reason);
  return "unknown";
}

}  // namespace

void VexAnalytics::CheckDependencies(std::function<void()> done) {
  const auto goOn = [done = std::move(done)](bool areAvailable) {
    platform::MainThread::Post([=] {
      ServiceDependencyStatus = areAvailable;
      if (areAvailable) {
        if (Account().GetPlayerId().empty()) SetNewUserProperties();
        VexRemoteConfig::Instance().FetchAsync();
      } else {
        Loggers::System.Error("The phone lacks what analytics and remote values need");
      }
      if (done) done();
    });
  };
  try {
    services::DependencyCheck::Current().Start(goOn);
  } catch (const std::exception& error) {
    Loggers::System.Error("The phone's services can't be looked for: {0}", error.what());
    goOn(false);
  }
}

// ---------------------------------------------------------------- a match

void VexAnalytics::StartedGame(int partySize) {
  Counters.Match = {.StartedAt = Clock::Steady().Now()};
  const bool isAlone = partySize < 2, isFull = partySize == 3;
  LogSimpleEvent(isAlone ? "started_solo_game" : isFull ? "started_full_friend_game" : "started_friend_game");
  Log("started_game", "partySize", isAlone ? "1" : isFull ? "3" : "2");
  const int games = Account().GamesPlayed.Get();
  if (games >= 1 && games <= 5) LogSimpleEvent(fmt::format("onboarding_{}_game", games));
  for (const int milestone : {8, 10, 12}) {
    if (games >= milestone) LogSimpleEvent(fmt::format("played_{}_games", milestone), true);
  }
}

int VexAnalytics::GetGameDurationInSeconds() {
  return SecondsSince(Counters.Match.StartedAt);
}

void VexAnalytics::IncrementTeamworkData(bool closeToFriend) {
  ++(closeToFriend ? Counters.Match.FriendCloseInSec : Counters.Match.FriendFarAwayInSec);
}

void VexAnalytics::LogDealDamage(std::string_view weapon, int damage) {
  auto& dealt = Counters.Match.DamageDealt;
  if (int* const before = dealt.Find(weapon)) {
    *before += damage;
  } else {
    dealt.Add(std::string(weapon), damage);
  }
}

void VexAnalytics::GameOver(const GameResult* result, const vexmoorcore::VornConfig* rules,
                            const std::optional<LastUsed>& lastUsed, bool firstOnboardingGame) {
  const char* const missing = !result                          ? "GameResult is null"
                              : !lastUsed                      ? "GameController is null"
                              : !rules                         ? "VornConfig is null"
                              : result->MyTeam.empty()         ? "MyTeam is null"
                              : !result->Event.MainPlayerScore ? "MainPlayerScore is null"
                                                               : nullptr;
  if (missing) {
    Loggers::System.Error("Failed to submit game_results: {0}.", missing);
    CreateBreadcrumb(
        fmt::format("[ERROR] VexAnalytics.GameOver - Failed to submit game_results: {}", missing));
    return;
  }
  const vexmoorcore::PlayerScore& score = *result->Event.MainPlayerScore;
  const int placement = result->Event.TeamPlacement + 1;
  const int duration = GetGameDurationInSeconds();
  const double close = Counters.Match.FriendCloseInSec, far = Counters.Match.FriendFarAwayInSec;
  const EventParameters parameters = {
      {"position", std::to_string(placement)},
      {"kills", score.Kills},
      {"deaths", score.Deaths},
      {"healingDone", score.HealingDone},
      {"damageDealt", score.HeartsDamaged},
      {"gameDuration", duration},
      // Without a sample this is no number; the service can tell it from one.
      {"closeToTeammates", close / (close + far) * 100},
      {"finalWeaponId", NameOf(*rules, lastUsed->WeaponId, "weapon")},
      {"finalGearId", lastUsed->GearId == 0 ? "" : NameOf(*rules, lastUsed->GearId, "gear")}};
  LogEvent("game_results", parameters);
  if (firstOnboardingGame) LogEvent("onboarding_game_results", parameters);

  if (Counters.IsFirstSession) {
    Counters.SumPosition += placement;
    Counters.TimeInGameFirstSession += duration;
  }
  for (const auto& [weapon, damage] : Counters.Match.DamageDealt) {
    LogEvent("game_damage_dealt", {{"weapon", weapon}, {"damage", damage}});
  }
}

void VexAnalytics::LogGameplayQuality(std::int64_t playerDesyncs, std::int64_t avgPing,
                                      std::int64_t playerHardDesyncs, bool disconnected) {
  LogEvent("game_quality", {{"playerDesyncs", playerDesyncs},
                            {"playerHardDesyncs", playerHardDesyncs},
                            {"avgPing", avgPing},
                            {"disconnected", disconnected}});
}

void VexAnalytics::LogChatMessage(std::string_view term) {
  Log("send_chat_message", "message",
      platform::Localisation::FindInFirstLanguage(term).value_or(std::string(term)));
}

// ---------------------------------------------------------------- the first match

void VexAnalytics::CreateNewUser() {
  LogSimpleEvent("new_user");
  Counters.IsFirstSession = true;
}

void VexAnalytics::OnboardingFirstUdp() {
  LogSimpleEvent("onboarding_received_game_udp");
  Counters.OnboardingFirstUdpAt = Clock::Steady().Now();
}

void VexAnalytics::OnboardingGotStartMessage() {
  Counters.FirstSessionLoadTime = SecondsSince(Counters.OnboardingFirstUdpAt);
  Log("onboarding_got_start_message", "loadTime", Counters.FirstSessionLoadTime);
}

void VexAnalytics::LogFirstGameOnboardingProgression(int state) {
  constexpr std::string_view Shown[] = {"holding_device", "move_tutorial", "attack_tutorial", "full_ui"};
  if (state < 1 || state > 4) return;
  LogSimpleEvent(fmt::format("onboarding_showing_{}", Shown[state - 1]));
}

// ---------------------------------------------------------------- quests, rewards, purchases

void VexAnalytics::ClaimQuest() {
  LogSimpleEvent("claim_quest");
  ++Counters.QuestClaimedThisSession;
}

void VexAnalytics::ClaimOnboardingQuest(int id) {
  if (id > 1000 && id < 1100) LogSimpleEvent(fmt::format("onboarding_claim_quest_{}", id));
}

void VexAnalytics::ClaimProgressionPathReward(records::ProgressionPathLeague league) {
  LogSimpleEvent("crownpath_claim_" + LowerCase(describe::EnumName(league)), true);
}

void VexAnalytics::BuyItem(int productId) {
  const auto product = config::Config::Instance()->StoreConfiguration->GetProduct(productId);
  Log("buy_item", "name", product ? product->GetEnglishName() : std::to_string(productId));
}

// ---------------------------------------------------------------- ads

void VexAnalytics::PressStartToWatchRewardedVideo(std::string_view videoType,
                                                  double timeSinceLastVideoWatched) {
  LogEvent("pressed_watch_video",
           {{"videoType", std::string(videoType)}, {"timeSinceLastVideoWatched", timeSinceLastVideoWatched}});
}

void VexAnalytics::WatchedNoRewardedVideo(std::string_view videoType, bool failedToShow, bool failedToLoad,
                                          std::string_view errorMessage) {
  LogEvent("watched_no_fill_video", {{"videoType", std::string(videoType)},
                                     {"failedToShow", failedToShow},
                                     {"failedToLoad", failedToLoad},
                                     {"errorMessage", std::string(errorMessage)}});
}

// ---------------------------------------------------------------- the app

void VexAnalytics::UseVersion() {
  Log("build_version", "version", config::ApplicationConfig::Instance().GetMinBuild());
}

void VexAnalytics::SetUserId() {
  BaseAnalyticCall::SetUserId(Account().GetPlayerId());
}

void VexAnalytics::SetUserProperty() {
  const PlayerAccount& account = Account();
  const std::pair<std::string_view, int> properties[] = {
      {"level", account.GetLevel()},
      {"exp", account.GetExperience()},
      {"prestige", account.Prestige},
      {"crowns", account.GetTotalProgressionRating()},
      {"coins", account.SoftCurrency},
      {"rating", account.Rating},
      {"league", account.League},
      {"games_played", account.GamesPlayed.Get()},
      {"games_played_solo", account.SoloGamesPlayed.Get()},
      {"games_played_team", account.TeamGamesPlayed.Get()},
      {"number_of_friends",
       static_cast<int>(Storage::Instance().FriendsState->FriendsFromAuthentication.size())},
      {"items_owned", account.GetItemsOwned()}};
  for (const auto& [name, value] : properties) {
    BaseAnalyticCall::ServiceSetUserProperty(name, std::to_string(value));
  }
  // There are no clans yet.
  BaseAnalyticCall::ServiceSetUserProperty("inClan", "false");
}

void VexAnalytics::SetNewUserProperties() {
  BaseAnalyticCall::ServiceSetUserProperty("games_played", "0");
}

void VexAnalytics::SetUserPropertyOnPause() {
  SetUserProperty();
  const std::string scene = platform::Scene::Active().Name;
  if (!std::exchange(Counters.IsFirstSession, false)) return Log("quit_in_scene", "name", scene);
  const int games = Account().GamesPlayedThisSession;
  LogEvent("onboarding_first_session", {{"gamesPlayed", games},
                                        {"avgPosition", Counters.SumPosition / games},
                                        {"timeInGame", Counters.TimeInGameFirstSession},
                                        {"questClaimed", Counters.QuestClaimedThisSession},
                                        {"level", Account().GetLevel()},
                                        {"quitInScene", scene},
                                        {"loadTime", Counters.FirstSessionLoadTime}});
}

}  // namespace nimbrel::vexmoor::model
