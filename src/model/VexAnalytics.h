#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include <utility>

#include "core/time/Clock.h"
#include "describe/OrderedMap.h"
#include "records/ProgressionPath.h"
#include "services/BaseAnalyticCall.h"

namespace nimbrel::vexmoorcore {
struct VornConfig;
}

namespace nimbrel::vexmoor::model {

struct GameResult;

using services::BaseAnalyticCall;
using services::EventParameters;

// What is counted until the app ends, for events that sum up. A test begins a new run with {}.
struct AnalyticsCounters {
  struct {
    core::Time StartedAt{};
    int FriendCloseInSec = 0;  // samples near a teammate
    int FriendFarAwayInSec = 0;
    describe::OrderedMap<std::string, int> DamageDealt;  // by weapon
  } Match;

  // Of a new player's first session
  bool IsFirstSession = false;
  int TimeInGameFirstSession = 0;  // seconds
  int FirstSessionLoadTime = 0;    // seconds
  double SumPosition = 0;
  int QuestClaimedThisSession = 0;
  core::Time OnboardingFirstUdpAt{};
};

// The game's events by name, as what they are about: VexAnalytics::ClaimQuest(). Plain events without a name
// here go by LogSimpleEvent. Nothing that a service does comes back to the caller.
class VexAnalytics {
 public:
  static constexpr std::string_view Gems = "gems";
  static constexpr std::string_view Coins = "coins";

  static inline AnalyticsCounters Counters;

  // Whether analytics, remote values and push notices are there. False until the check is over.
  static inline bool ServiceDependencyStatus = false;
  // Once, at the start: looks for them, and asks for new remote values. `done` follows in any case, on the
  // main thread.
  static void CheckDependencies(std::function<void()> done);

  static void LogSimpleEvent(std::string_view name, bool logEventOnce = false) {
    BaseAnalyticCall::LogEvent(name, logEventOnce);
  }
  static void LogEvent(std::string_view name, const EventParameters& parameters) {
    BaseAnalyticCall::LogEvent(name, parameters);
  }
  static void CreateBreadcrumb(std::string_view info) { BaseAnalyticCall::LogBreadcrumb(info); }

  // --- a match

  // The size of the player's party, 0 without one. What a match counted that was left early is forgotten.
  static void StartedGame(int partySize);
  static int GetGameDurationInSeconds();
  // A sample: near a teammate, or far away from all of them.
  static void IncrementTeamworkData(bool closeToFriend);
  static void LogDealDamage(std::string_view weapon, int damage);
  // The weapon and the gear that the player used last, 0 for none.
  struct LastUsed {
    int WeaponId = 0;
    int GearId = 0;
  };
  // Says in one line what is missing when something is.
  static void GameOver(const GameResult* result, const vexmoorcore::VornConfig* rules,
                       const std::optional<LastUsed>& lastUsed, bool firstOnboardingGame);
  static void LogKilledByObject(std::string_view name) { Log("game_killed_by", "object", name); }
  static void LogDisconnectedFromGame() {
    Log("disconnected_from_game", "timeInGame", GetGameDurationInSeconds());
  }
  static void LogGameplayQuality(std::int64_t playerDesyncs, std::int64_t avgPing,
                                 std::int64_t playerHardDesyncs, bool disconnected);
  // By its term; sent in the first language.
  static void LogChatMessage(std::string_view term);

  // --- the first match

  static void CreateNewUser();
  static void OnboardingFirstUdp();
  static void OnboardingGotStartMessage();
  // 1 to 4, as the interface appears bit by bit.
  static void LogFirstGameOnboardingProgression(int state);

  // --- quests, rewards, purchases

  static void ClaimQuest();
  static void SawClaimableQuest(int questId) { Log("saw_claimable_quest", "questId", questId); }
  // Does nothing for other quests than a new player's first ones.
  static void ClaimOnboardingQuest(int id);
  static void ClaimProgressionPathReward(records::ProgressionPathLeague league);
  static void LevelUp(int newLevel) { Log("level_up", "level", newLevel); }
  static void SpendCurrency(std::string_view type, int amount) {
    BaseAnalyticCall::LogCurrencyChange(type, 0, amount);
  }
  static void EarnCurrency(std::string_view type, int amount) {
    BaseAnalyticCall::LogCurrencyChange(type, amount, 0);
  }
  static void BuyItem(int productId);

  // --- ads

  static void WatchedInterstitial() { LogSimpleEvent("watched_interstitial"); }
  // Seconds since the one before, -1 for the first.
  static void PressStartToWatchRewardedVideo(std::string_view videoType, double timeSinceLastVideoWatched);
  static void WatchedRewardedVideo(std::string_view videoType) {
    Log("watched_rewarded_video", "type", videoType);
  }
  static void CancelRewardedVideo(std::string_view videoType) {
    Log("cancel_watch_video", "videoType", videoType);
  }
  static void WatchedNoRewardedVideo(std::string_view videoType, bool failedToShow, bool failedToLoad,
                                     std::string_view errorMessage);

  // --- the app

  static void OpenAppFromNotification(std::string_view id) { Log("open_app_from_notification", "id", id); }
  // "party", "socialSearch" or "postGame".
  static void LogSentFriendRequest(std::string_view source) { Log("friend_request_sent", "source", source); }
  static void LogRateApp(bool pressedYes) { Log("rate_app", "didPressYes", int{pressedYes}); }
  static void UseVersion();
  static void SetUserId();
  static void SetUserProperty();
  static void SetNewUserProperties();
  // The app goes to the background.
  static void SetUserPropertyOnPause();

 private:
  static void Log(std::string_view event, std::string_view parameter, std::string_view text) {
    BaseAnalyticCall::LogEvent(event, parameter, std::string(text));
  }
  static void Log(std::string_view event, std::string_view parameter, int number) {
    BaseAnalyticCall::LogEvent(event, parameter, number);
  }
};

}  // namespace nimbrel::vexmoor::model
