/*
 * Checks the remote values and the analytics events. Remote values go from built-in defaults to
 * provided ones, and a later fetch counts only after a tick and ApplyFetchedConfig. Events are
 * compared as text, name first and then parameters, in the order they were sent. A match is
 * followed from StartedGame, through what is counted during play, to GameOver, which sends the
 * sums.
 */
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "model/GameStateData.h"
#include "platform/ui/Localisation.h"
#include "support/ModelTest.h"
#include "utils/ConsoleRedirector.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor::model;
using std::chrono::seconds;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class AnalyticsTest : public tests::ModelTest {};

TEST_F(AnalyticsTest, RemoteValuesHoldFromTheStart) {
  constexpr std::string_view Removal = "interstitial_video_ad_removal_time_seconds";
  constexpr std::string_view Frequency = "interstitial_max_frequency_seconds";
  const auto& remote = []() -> VexRemoteConfig& { return VexRemoteConfig::Instance(); };
  // Before the start only the defaults in the code answer. The popup is false here but true in the
  // shipped values, which is how a later test tells the two apart.
  EXPECT_FALSE(remote().RemoteConfigStarted());
  EXPECT_EQ(remote().GetValueInt(Removal), 1200);
  EXPECT_EQ(remote().GetValueInt(Frequency), 0);
  EXPECT_FALSE(remote().GetValueBool(VexRemoteConfig::ShowProgressionPathPopup));
  EXPECT_EQ(remote().GetValueString("day_one_push_variant"), "");
  // A fetch before the start brings nothing, even after a tick.
  remote().FetchAsync();
  platform::Engine::Tick(0.1);
  EXPECT_FALSE(remote().NewConfigReady());

  // Fractions are cut off, so 12.9 gives 12, and a number too large for an int becomes the largest
  // int without an error. Text in place of a number, or JSON that can't be read, leaves the
  // default of 1200 and one error.
  struct {
    const char* Json;
    int Number;
    bool HasError;
  } const cases[] = {{R"({"interstitial_video_ad_removal_time_seconds": 12.9})", 12, false},
                     {R"({"interstitial_video_ad_removal_time_seconds": "abc"})", 1200, true},
                     {R"({"interstitial_video_ad_removal_time_seconds": 1e99})", 2147483647, false},
                     {"{", 1200, true}};
  for (const auto& [json, number, hasError] : cases) {
    ProvideRemoteValues(json);
    EXPECT_EQ(remote().GetValueInt(Removal), number) << json;
    EXPECT_EQ(TakeErrors().size(), hasError) << json;
  }

  // What comes later is applied when the menu is about to open, and not by itself.
  ProvideRemoteValues(R"({"allow_leave_game": true})");
  remote().FetchAsync();
  // The file is replaced after the fetch was begun and before the tick, and its value still
  // arrives, so it is read only after FetchAsync.
  Provide("remoteValues.json", R"({"allow_leave_game": false})");
  // Nothing has arrived yet, so applying now has to leave the old value in place.
  remote().ApplyFetchedConfig();
  EXPECT_TRUE(remote().GetValueBool(VexRemoteConfig::AllowLeaveGame));
  platform::Engine::Tick(0.1);
  ASSERT_TRUE(remote().NewConfigReady());
  remote().ApplyFetchedConfig();
  EXPECT_FALSE(remote().GetValueBool(VexRemoteConfig::AllowLeaveGame));
  EXPECT_TRUE(Account().GotRemoteConfigFilesForOnboardingABTest);
}

TEST_F(AnalyticsTest, TheStartLooksForTheServicesOnce) {
  VexAnalytics::CheckDependencies(Say("checked"));
  // The answer isn't given inside the call but on the next tick.
  EXPECT_THAT(TakeSaid(), IsEmpty());
  platform::Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("checked"));
  EXPECT_TRUE(VexRemoteConfig::Instance().RemoteConfigStarted());
  // The values that are shipped.
  EXPECT_TRUE(VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::ShowProgressionPathPopup));

  struct Missing : vexmoor::services::DependencyCheck {
    // Says at once that the services are missing. The start must go on all the same: the callback
    // still comes, with one error, and the remote values stay at the defaults in the code.
    void Start(std::function<void(bool)> done) override { done(false); }
  };
  vexmoor::services::DependencyCheck::Provide(std::make_unique<Missing>());
  Restart();
  VexAnalytics::CheckDependencies(Say("checked"));
  platform::Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("checked"));
  EXPECT_EQ(TakeErrors().size(), 1u);
  EXPECT_FALSE(VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::ShowProgressionPathPopup));
  // Missing must not stay behind for other tests.
  vexmoor::services::DependencyCheck::Provide(nullptr);
}

TEST_F(AnalyticsTest, EventsHaveTheirNames) {
  using League = vexmoor::records::ProgressionPathLeague;
  // The rows run in order and some depend on the one before: the second claim of Wood2 sends
  // nothing because the first was already reported. A party of 0 is reported as size 1, and an
  // item without a known name by its number.
  struct {
    std::function<void()> Call;
    std::vector<std::string> Events;
  } const cases[] = {
      {[] { VexAnalytics::StartedGame(0); },
       {"started_solo_game", "started_game partySize=1", "onboarding_5_game"}},
      {[] { VexAnalytics::StartedGame(2); },
       {"started_friend_game", "started_game partySize=2", "onboarding_5_game"}},
      {[] { VexAnalytics::StartedGame(3); },
       {"started_full_friend_game", "started_game partySize=3", "onboarding_5_game"}},
      {[] { VexAnalytics::BuyItem(1003); }, {"buy_item name=Frog"}},
      {[] { VexAnalytics::BuyItem(77); }, {"buy_item name=77"}},
      {[] { VexAnalytics::ClaimProgressionPathReward(League::Wood2); }, {"crownpath_claim_wood2"}},
      {[] { VexAnalytics::ClaimProgressionPathReward(League::Wood2); }, {}},
      {[] { VexAnalytics::LogFirstGameOnboardingProgression(4); }, {"onboarding_showing_full_ui"}},
      {[] { VexAnalytics::LogFirstGameOnboardingProgression(5); }, {}},
      {[] { VexAnalytics::LogChatMessage("GAME_MODE/GAME_MODE_ARENA"); },
       {"send_chat_message message=Arena"}},
      {[] { VexAnalytics::LogGameplayQuality(1, 2, 3, true); },
       {"game_quality playerDesyncs=1 playerHardDesyncs=3 avgPing=2 disconnected=1"}},
  };
  // Five games bring onboarding_5_game with each start, and are still below the milestone of 8.
  Account().GamesPlayed.Set(5);
  // The chat message is reported as "Arena" although the player's language is Arabic, so events
  // don't depend on the language.
  ASSERT_TRUE(platform::Localisation::SetLanguage("Arabic"));
  for (const auto& [call, events] : cases) {
    call();
    EXPECT_EQ(TakeSaid(), events);
  }
  // Milestones come once in a run of the app, and again in the next one.
  Account().GamesPlayed.Set(10);
  VexAnalytics::StartedGame(0);
  // The count jumped from 5 to 10, so both milestones that were passed come at once, beside the
  // two events of a solo start. That makes 4 events, and 2 when the milestones were already sent.
  EXPECT_THAT(TakeSaid(), testing::IsSupersetOf({"played_8_games", "played_10_games"}));
  VexAnalytics::StartedGame(0);
  EXPECT_EQ(TakeSaid().size(), 2u);
  Restart();
  VexAnalytics::StartedGame(0);
  EXPECT_EQ(TakeSaid().size(), 4u);
}

TEST_F(AnalyticsTest, SumsUpMatches) {
  vexmoor::utils::ConsoleRedirector::Redirect();
  const auto rules = GameStateData::ReadVornConfigWithJSON();
  GameResult result;
  using Used = VexAnalytics::LastUsed;
  // Each call below has one more part in place than the last, so the errors show the order of the
  // checks: result, controller, team, score. None of these calls sends an event.
  const auto fails = [&](const GameResult* match, const vexmoorcore::VornConfig* config,
                         std::optional<Used> used) {
    VexAnalytics::GameOver(match, config, used, false);
    return TakeErrors();
  };
  EXPECT_THAT(fails(nullptr, rules.get(), Used()), ElementsAre(HasSubstr("GameResult is null.")));
  EXPECT_THAT(fails(&result, rules.get(), {}), ElementsAre(HasSubstr("GameController is null.")));
  EXPECT_THAT(fails(&result, rules.get(), Used()), ElementsAre(HasSubstr("MyTeam is null.")));
  // The team only has to have an entry; a null one is enough to get to the next check.
  result.MyTeam.push_back(nullptr);
  EXPECT_THAT(fails(&result, rules.get(), Used()), ElementsAre(HasSubstr("MainPlayerScore is null.")));
  EXPECT_THAT(TakeSaid(), IsEmpty());

  VexAnalytics::CreateNewUser();
  VexAnalytics::StartedGame(0);
  Account().CountGame(0, 7);
  // Drops the events of the start, so that only those of GameOver are compared below.
  TakeSaid();
  // The duration runs from StartedGame on the test's clock, hence gameDuration=3725.
  Clock.Advance(seconds(3725));
  // Placements count from zero, so 2 is reported as position 3.
  result.Event.TeamPlacement = 2;
  result.Event.MainPlayerScore =
      vexmoorcore::PlayerScore{.HeartsDamaged = 9, .Kills = 3, .HealingDone = 4, .Deaths = 1};
  // Three of four are close, which gives closeToTeammates=75.
  for (const bool isClose : {true, true, true, false}) VexAnalytics::IncrementTeamworkData(isClose);
  VexAnalytics::LogDealDamage("Sword", 5);
  VexAnalytics::LogDealDamage("Bow", 1);
  // Damage is summed for each weapon: the Sword gets 5 + 2 = 7 in one event.
  VexAnalytics::LogDealDamage("Sword", 2);
  const std::string weapon = rules->GetLootConfig(8001)->Name;
  // The weapon is reported by its name in the rules, and a gear of 0 as an empty text.
  VexAnalytics::GameOver(&result, rules.get(), Used{8001, 0}, false);
  EXPECT_THAT(TakeSaid(), ElementsAre("game_results position=3 kills=3 deaths=1 healingDone=4 damageDealt=9 "
                                      "gameDuration=3725 closeToTeammates=75 finalWeaponId=" +
                                          weapon + " finalGearId=",
                                      "game_damage_dealt weapon=Sword damage=7",
                                      "game_damage_dealt weapon=Bow damage=1"));

  // What was counted in a match that was left early is nothing to the next one.
  VexAnalytics::StartedGame(0);
  TakeSaid();
  // Nothing was counted since the start, so the share is 0 of 0, and the sign of that nan can
  // differ. An unknown weapon leaves an error, but the results are still sent.
  VexAnalytics::GameOver(&result, rules.get(), Used{77, 0}, true);
  EXPECT_THAT(TakeErrors(), testing::Contains(HasSubstr("Unknown weapon [77]")));
  EXPECT_THAT(TakeSaid(), ElementsAre(testing::ContainsRegex("closeToTeammates=-?nan finalWeaponId=unknown"),
                                      testing::StartsWith("onboarding_game_results")));

  VexAnalytics::SetUserPropertyOnPause();
  EXPECT_THAT(TakeSaid(), ElementsAre(HasSubstr("onboarding_first_session gamesPlayed=1 avgPosition=6")));
  // The first session is summed up once; a further pause only names the scene.
  VexAnalytics::SetUserPropertyOnPause();
  EXPECT_THAT(TakeSaid(), ElementsAre(testing::StartsWith("quit_in_scene name=")));
}

}  // namespace
