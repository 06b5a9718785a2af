/*
 * Puts the client's state through restarts, wipes, kills, clock changes and server updates, and
 * reads back what is left. The tests change the state through Data() and Account(), then drop what
 * is in memory with ClearStorage, Restart or Reboot, so that a value found afterwards must have
 * come from the device. Time moves only by the manual Clock. Callbacks and fakes write into Said,
 * and errors are collected apart from it; both are taken out and compared in order.
 */
#include <sys/mman.h>
#include <sys/wait.h>

#include <csignal>
#include <random>
#include <thread>

#include "engine/vexmoorcore/session/VornSession.h"
#include "model/Countdowns.h"
#include "model/GameStateData.h"
#include "platform/audio/Audio.h"
#include "services/GameService.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor::model;
using namespace nimbrel::vexmoor::records;
using core::Loggers;
using platform::Preferences;
using platform::ProtectedStore;
using std::chrono::seconds;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

class StorageTest : public tests::ModelTest {
 protected:
  // Everything in memory is gone too, but not the time.
  void Reboot() {
    // Taken before Engine::Reset and put back before Restart, so that the start already runs with
    // the old time.
    const auto clock = platform::Device::UtcClock;
    platform::Engine::Reset();
    platform::Device::UtcClock = clock;
    Restart();
  }
};

TEST_F(StorageTest, ASoftRestartKeepsWhatStaysOnTheDevice) {
  Account().SetIdentity("p1", "t1");
  Account().SetUsername("Ann");
  // The second time the player has come back into it.
  for (int i = 0; i < 2; ++i) Account().CountGame(1, 7);
  Account().SoftCurrency = 5;
  // Holds on to the old account object. ClearStorage puts another one in its place instead of
  // emptying it, so a holder still reads 5 at the end while the new account has 0.
  const auto before = Data().PlayerAccount;
  Data().ClickedNotification.emplace();
  Storage::ClearStorage();
  EXPECT_EQ(Account().GetPlayerId(), "p1");
  EXPECT_EQ(Account().GetUsername(), "Ann");
  // Both counters in one number: one game and one team game give 1 * 10 + 1 = 11. If the repeated
  // CountGame(1, 7) counted again, it would be 22.
  EXPECT_EQ(Account().GamesPlayed.Get() * 10 + Account().TeamGamesPlayed.Get(), 11);
  EXPECT_EQ(Account().SoftCurrency, 0);
  EXPECT_FALSE(Data().ClickedNotification);
  EXPECT_EQ(before->SoftCurrency, 5);

  const std::string device = Data().DeviceUniqueIdentifier;
  // The first call books the wipe and returns true. The second returns false but doesn't cancel
  // it, as IsWipeDue shows after the reboot.
  EXPECT_TRUE(Storage::WipeAtNextStart());
  EXPECT_FALSE(Storage::WipeAtNextStart());
  Reboot();
  ASSERT_TRUE(Storage::IsWipeDue());
  Storage::WipeDevice();
  // Starts once more to see that the wipe reached the device and is no longer due. The player's
  // id, token and name are gone, but the identifier of the device stays.
  Reboot();
  EXPECT_FALSE(Storage::IsWipeDue());
  EXPECT_EQ(Account().GetPlayerId() + Account().GetAuthToken() + Account().GetUsername(), "");
  EXPECT_EQ(Data().DeviceUniqueIdentifier, device);
  EXPECT_FALSE(Data().Settings->BonusChestOnlyWifi);
}

TEST_F(StorageTest, WritesMissingSettingsOnly) {
  Preferences::DeleteAll();
  // These two are stored before the settings load and must win over the defaults. For chat, 2
  // reads as off, and switching it on writes 1. The 0 for sound becomes the volume.
  Preferences::SetInt("chat", 2);
  Preferences::SetInt("sound", 0);
  Storage::ClearStorage();
  Settings& settings = *Data().Settings;
  EXPECT_FALSE(settings.ChatEnabled);
  EXPECT_EQ(platform::Audio::Volume, 0);
  EXPECT_TRUE(settings.MusicEnabled && settings.ClanMOTD);
  EXPECT_FALSE(settings.BonusChestOnlyWifi || settings.NetworkDebugging);
  // A setting can have its default without a key: NetworkDebugging reads as false, and nothing is
  // written for it.
  EXPECT_FALSE(Preferences::Has("network_debugging"));
  settings.SetSoundEnabled(true);
  EXPECT_EQ(platform::Audio::Volume, 1);
  settings.ChatEnabled.Set(true);
  // It isn't lost when the app is killed now.
  EXPECT_THAT(platform::Files::Read("preferences.json").value_or(""), HasSubstr("\"chat\": 1"));
}

TEST_F(StorageTest, SecretsStayOutOfLogAndPlainFiles) {
  // At Trace the loggers hold back the least, so a secret that is logged at a low level shows up
  // in Infos too.
  for (core::Logger* logger : Loggers::All) logger->Level = core::LogLevel::Trace;
  const std::vector<std::string> secrets = {"secret-token", "secret-push", "secret-code"};
  Account().SetIdentity("p1", secrets[0]);
  PlayerAccount::SetPushToken(secrets[1]);
  Account().SetSupportCode(secrets[2]);
  Account().SetGifts({{}});
  // Writes the file now, because the checks below read preferences.json and dereference the
  // result.
  Preferences::Save();
  // Empties the memory, so the secrets that are read next must have been stored. As
  // preferences.json doesn't contain them in plain text, both halves together show that they are
  // kept in another form or place.
  Reboot();
  EXPECT_EQ(Account().GetAuthToken(), secrets[0]);
  EXPECT_EQ(PlayerAccount::GetPushToken(), secrets[1]);
  EXPECT_EQ(Account().GetSupportCode(), secrets[2]);
  for (const std::string& secret : secrets) {
    EXPECT_THAT(Infos, Not(Contains(HasSubstr(secret))));
    EXPECT_THAT(*platform::Files::Read("preferences.json"), Not(HasSubstr(secret)));
  }
  // The loggers are shared, so a level left at Trace would outlive this test.
  for (core::Logger* logger : Loggers::All) logger->Level = core::LogLevel::Info;
}

TEST_F(StorageTest, SupportCodesLastTwoWeeks) {
  Account().SetSupportCode("code");
  // The steps add up: after 1,209,599 s the code is still there, and one second later, at exactly
  // 14 * 86,400 = 1,209,600 s, it is gone. The restart makes each check read the stored code and
  // its age.
  for (const auto& [later, code] : {std::pair{14 * 86400 - 1, "code"}, {1, ""}}) {
    Clock.Advance(seconds(later));
    Restart();
    EXPECT_EQ(Account().GetSupportCode(), code);
  }
}

// A process that signs in as one player after the other, and counts, is killed again and again. The next
// start finds the count that was saved last, and the token of the player that it finds.
TEST_F(StorageTest, SurvivesBeingKilled) {
  Preferences::Save();
  // The count has to be in shared memory: after fork, ordinary memory is separate, and the parent
  // would never see the child's writes. An anonymous mapping starts zeroed, so the first child
  // begins with 1.
  auto* const saved = static_cast<std::atomic<int>*>(
      mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  ASSERT_NE(saved, MAP_FAILED);
  // A fixed seed gives the same series of delays in each run, though the moment at which a kill
  // hits the child still varies.
  std::mt19937 random(7);
  int accounts = 0;
  for (int round = 0; round < 15; ++round) {
    const pid_t child = fork();
    if (child == 0) {
      // The child never leaves this loop; only the kill ends it. The order matters: count, then
      // identity, then *saved, so *saved is never ahead of what was stored. Going on from *saved +
      // 1 keeps the numbers rising from round to round.
      for (int i = *saved + 1;; ++i) {
        Account().GamesPlayed.Set(i);
        Account().SetIdentity("player" + std::to_string(i), "token" + std::to_string(i));
        *saved = i;
      }
    }
    // Waits until the child has finished at least one pass, so that the kill, up to 10 ms later,
    // hits it while it is writing and not while it starts.
    for (const int before = *saved; *saved == before;) std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 10000));
    kill(child, SIGKILL);
    // Once the child is reaped, neither *saved nor the files can change any more, and they can be
    // compared.
    waitpid(child, nullptr, 0);
    // The parent still has its own state in memory. It is dropped here, so that the values below
    // are those the child left on the device.
    platform::Engine::Reset();
    Storage::ClearStorage();
    const int games = Account().GamesPlayed.Get();
    // With *saved at 41, a kill between storing 42 and the assignment leaves 42 games. Fewer than
    // 41 would be a lost save, and more than 42 can't have been written.
    ASSERT_TRUE(games == *saved || games == *saved + 1) << games << " after " << *saved;
    const std::string id = Account().GetPlayerId();
    // A round may end without an account, and then there is no pair to compare. The total makes
    // sure that this wasn't so in all rounds.
    accounts += !id.empty();
    if (id.empty()) continue;
    // Cuts "token" off "token42" and expects "player42", so the id and token of different passes
    // are noticed. A token shorter than five characters makes substr throw, which fails the test
    // too.
    ASSERT_EQ("player" + Account().GetAuthToken().substr(5), id);
  }
  EXPECT_GT(accounts, 0);
  munmap(saved, sizeof(std::atomic<int>));
}

// Players do that, and phones themselves when they find a network.
TEST_F(StorageTest, NothingGetsOldOrYoungWhenTheDeviceIsSet) {
  Account().NextCrownBox = Countdown(seconds(90));
  *Data().StoreState = {{{1, 2005, 150, 0, 0, 90}}, {}, vexmoor::services::Clock::Steady().Now()};
  for (const auto change : {std::chrono::hours(30), std::chrono::hours(-60)}) {
    // Added in each round and removed at its end, so the size must be 1 both times. Invites last a
    // minute, so a jump of hours would end this one if its age came from the device's clock.
    Data().FriendsState->AddPartyInvite({"A", "", "s", "1"});
    Account().RequestedProgressionPathStatus();
    Clock.SetDevice(change);
    // Measured by the device's clock, the 90 seconds would be over after the jump forward and
    // would have grown to hours after the jump back.
    EXPECT_EQ(Account().NextCrownBox.GetSecondsLeft(), 90);
    EXPECT_EQ(Data().StoreState->GetSecondsLeft(Data().StoreState->activeSales[0]), 90);
    EXPECT_EQ(Data().FriendsState->GetPartyInvites().size(), 1u);
    EXPECT_FALSE(Account().ShouldRequestProgressionPathStatus());
    Data().FriendsState->RemoveAllGameInvitesFrom("A");
  }
}

TEST_F(StorageTest, OnboardingCountsUnderItsOldKeys) {
  OnboardingState& state = *Data().VexOnboardingState;
  EXPECT_TRUE(state.FirstOnboardingGame());
  // The keys are crossed: weapons are counted under LootGear and gear under LootWeapon. With keys
  // that match the names, counts already stored on devices would be read as each other's.
  state.NumberOfWeaponsPickedUp.Set(3);
  EXPECT_EQ(Preferences::GetInt("VexOnboardingLootGear"), 3);
  state.NumberOfGearPickedUp.Set(4);
  EXPECT_EQ(Preferences::GetInt("VexOnboardingLootWeapon"), 4);

  Account().HaveFreeNameChange = true;
  // The name is asked for from the first finished game up to the 19th. With 20 games the
  // onboarding is over, and the question stops with it.
  for (const auto& [games, asks, isOver] :
       {std::tuple{0, false, false}, {1, true, false}, {19, true, false}, {20, false, true}}) {
    Account().GamesPlayed.Set(games);
    EXPECT_EQ(state.ShowChooseName(), asks) << games;
    EXPECT_EQ(state.IsOnboardingCompleted(), isOver) << games;
  }
  // Back to a count at which the question was asked above, so that only HasSatNameOnce can be what
  // silences it.
  Account().GamesPlayed.Set(1);
  state.HasSatNameOnce.Set(true);
  EXPECT_FALSE(state.ShowChooseName());
}

// ---------------------------------------------------------------- friends and messages

class FriendsTest : public StorageTest {
 protected:
  FriendsState& State() { return *Data().FriendsState; }
  static Friend Make(std::string id, PlayerState state = PlayerState::Offline, int minutesAgo = 0) {
    Friend one;
    one.PlayerId = one.Username = std::move(id);
    one.State = state;
    one.LastOnline = minutesAgo;
    return one;
  }
  // Joins the ids without a separator, so one comparison covers both members and order. It stays
  // unambiguous as long as the ids are single letters.
  static std::string Ids(const FriendList& list) {
    std::string ids;
    for (const auto& one : list) ids += one->PlayerId;
    return ids;
  }
};

TEST_F(FriendsTest, FollowWhatTheServerSays) {
  Account().SetIdentity("me", "t");
  State().SetFriends({Make("X", PlayerState::Offline, 30), Make("Z")}, {Make("R")});
  EXPECT_EQ(Ids(State().AllFriends), "XZR");
  // Adds the same invite twice; none may be left once the changes of X are applied.
  for (int i = 0; i < 2; ++i) State().AddPartyInvite({"X", "X", "server", "party"});
  const int listener =
      FriendStateListener::On("X").Add([this](const Friend& one) { Said.push_back(one.PlayerId); });
  // Applied in order: X goes through Online to Arena, and its listener is called for both steps.
  // LastOnline falls from 30 to 0. Y is in no list, and a change doesn't make it a friend, as
  // IsNotMeOrFriend shows below.
  State().FriendStateChanges = {{"X", PlayerState::Online, {}, {}},
                                {"X", PlayerState::Arena, {}, {}},
                                {"Y", PlayerState::Playing, {}, {}}};
  State().ApplyFriendStateChanges();
  EXPECT_EQ(Ids(State().GetFriendsByState(PlayerState::Arena)), "X");
  EXPECT_EQ(Ids(State().GetOnlineFriends()), "X");
  EXPECT_EQ(State().GetFriendForId("X")->LastOnline, 0);
  EXPECT_THAT(State().GetPartyInvites(), IsEmpty());
  EXPECT_THAT(TakeSaid(), ElementsAre("X", "X"));
  EXPECT_THAT(State().FriendStateChanges, IsEmpty());
  // The listener captures this test object, so it has to be removed before the test ends. It would
  // also add to Said in the second half.
  FriendStateListener::On("X").Remove(listener);

  Account().GiftsReceived.GiftsReceived.resize(2);
  FriendsState::RecalculateFriendNotifications();
  // Two gifts and the one entry R in the second list of SetFriends make 3.
  EXPECT_EQ(FriendsState::FriendNotifications, 3);
  EXPECT_TRUE(Account().IsNotMeOrFriend("Y"));
  EXPECT_FALSE(Account().IsNotMeOrFriend("me") || Account().IsNotMeOrFriend("Z"));
  // The player's own id is found although it is in neither list, and it counts as online.
  EXPECT_EQ(State().GetFriendForId("me")->State, PlayerState::Online);

  // Signing in again: X went offline while nobody listened.
  std::string shown = "X";
  // Starting with "X" tells a callback that ran and found nobody from one that never ran. The
  // callback refers to a local variable and must be removed before that goes out of scope.
  const int screen =
      FriendsState::OnFriendStatesChanged.Add([&] { shown = Ids(State().GetOnlineFriends()); });
  State().SetFriends({Make("X")}, {});
  EXPECT_EQ(shown, "");
  FriendsState::OnFriendStatesChanged.Remove(screen);
  State().RemoveFriendFromAllLists("X");
  // SetFriends replaced both lists, so Z and R were gone already, and without X nothing is left.
  EXPECT_EQ(Ids(State().AllFriends), "");
}

TEST_F(FriendsTest, InvitesLastAMinute) {
  State().AddPartyInvite({"A", "", "s", "1"});
  Clock.Advance(seconds(59));
  EXPECT_EQ(State().GetPartyInvites().size(), 1u);
  State().AddPartyInvite({"B", "", "s", "1"});
  // A is now 60 s old and drops out, while B is 1 s old. The size is 1 before and after, so only
  // HasGameInviteFrom tells which of them is left.
  Clock.Advance(seconds(1));
  EXPECT_EQ(State().GetPartyInvites().size(), 1u);
  EXPECT_TRUE(State().HasGameInviteFrom("B"));
  // Fetched before declining, because afterwards the list no longer has it.
  const auto invite = State().GetPartyInvites()[0];
  State().DeclineGameInvitesFrom("B");
  EXPECT_FALSE(State().HasGameInviteFrom("B"));
  // A declined invite is remembered. The same one is ignored when the flag is true and let through
  // when it is false.
  EXPECT_TRUE(State().IgnoreIfKnown(invite, true));
  EXPECT_FALSE(State().IgnoreIfKnown(invite, false)) << "the friend means it anew";
}

TEST_F(FriendsTest, AreSortedByWhoCanPlay) {
  std::vector<Friend> friends = {Make("Offline30", PlayerState::Offline, 30),
                                 Make("Online", PlayerState::Online), Make("Arena", PlayerState::Arena),
                                 Make("Offline5", PlayerState::Offline, 5),
                                 Make("Party", PlayerState::InFriendParty)};
  // A negative result means that a comes first. State decides before time: even someone seen 5
  // minutes ago comes after everyone online, and among those offline the smaller LastOnline wins.
  std::sort(friends.begin(), friends.end(), [](auto& a, auto& b) { return a.CompareTo(b) < 0; });
  std::string order;
  for (const Friend& one : friends) order += one.PlayerId + " ";
  EXPECT_EQ(order, "Arena Party Online Offline5 Offline30 ");

  // As a dictionary has them; each of these comes before the next one.
  const char* const names[] = {"", "ann", "Ann", "\u00E4nn", "Anna", "bob", "\u00C9mile", "emily", "\u6F22"};
  // Checks each pair both ways round, since std::sort needs a consistent order. Letters count
  // before accents and case, so "änn" stands before "Anna". By bytes, "Ann" would come before
  // "ann", and "änn" after "bob".
  for (std::size_t i = 0; i + 1 < std::size(names); ++i) {
    EXPECT_LT(CompareNames(names[i], names[i + 1]), 0) << names[i];
    EXPECT_GT(CompareNames(names[i + 1], names[i]), 0) << names[i];
  }
  Friend one = Make("A"), other = one;
  // With the same name and state, the smaller UsernameCode comes first.
  other.UsernameCode = 3;
  EXPECT_LT(one.CompareTo(other), 0);
  EXPECT_EQ(one.CompareTo(one), 0);
  one.ClanSupporter = 100;
  // Two results in one number: at 40 there are 100 - 40 = 60 seconds left, and at 250 there are 0,
  // not -150. That makes 60 * 1000 + 0.
  EXPECT_EQ(one.GetSupporterSecondsLeft(40) * 1000 + one.GetSupporterSecondsLeft(250), 60000);
}

TEST_F(StorageTest, TheInboxShowsUnreadMessagesFirst) {
  DirectMessagesState& inbox = *Data().DirectMessagesState;
  const auto make = [](std::string id, bool read, std::int64_t time) {
    DirectMessage message;
    message.id = std::move(id);
    message.read = read;
    message.timeStamp = time;
    return message;
  };
  inbox.Set(
      {make("a", true, 5), make("b", false, 1), make("c", false, 9), make("d", true, 7), make("b", true, 7)});
  inbox.SortMessages();
  std::string order;
  for (const auto& message : inbox.Messages) order += message->id;
  // Unread ones come first, newest on top: c (9), b (1). Then the read ones: d (7), b (7), a (5).
  // The two with time 7 stay in the order in which they were set.
  EXPECT_EQ(order, "cbdba");
  EXPECT_EQ(inbox.GetUnreadMessages(), 2);
  // Two messages have the id "b", and the search returns the first in sorted order, the unread
  // one. Delete goes by the message and not by its id, so the read one is found afterwards.
  const auto first = inbox.TryFind("b");
  EXPECT_FALSE(first->read);
  EXPECT_TRUE(inbox.Delete(first));
  EXPECT_FALSE(inbox.Delete(first) || inbox.Delete(nullptr) || inbox.TryFind(""));
  EXPECT_TRUE(inbox.TryFind("b")->read);

  DirectMessage own = DirectMessagesState::Create("Hello", "text", "");
  EXPECT_EQ(own.id.size(), 36u);
  EXPECT_NE(own.id, DirectMessagesState::Create("Hello", "text", "").id);
  // An empty list of rewards leaves nothing to claim, so the message must not count as having a
  // reward.
  EXPECT_FALSE(own.AddItemRewards({}).hasUnclaimedReward());
  EXPECT_TRUE(own.AddCoinReward(5).AddItemReward(2001).hasUnclaimedReward());
}

// ---------------------------------------------------------------- challenges, achievements, the match

TEST_F(StorageTest, ChallengesAdvanceWithMatches) {
  DailyChallengeState& state = *Data().DailyChallengeState;
  for (const int id : {1, 2, 999}) {
    state.DailyChallenges.Add(
        id, DailyChallengeInfo::CreateOnboardingDailyChallenge(id, 0, false, false, nullptr));
  }
  // Ids and values belong together by position: 2 gets 7 and 1 gets 3. For 999 and 5 there is no
  // value; 999 stays at 0, and 5 isn't among the challenges at all.
  state.UpdateWithGameServerValues({2, 1, 999, 5}, {7, 3});
  EXPECT_TRUE(state.DailyChallenges.Find(1)->IsCompleted());
  EXPECT_EQ(state.DailyChallenges.Find(2)->GetProgression(), 7);
  EXPECT_EQ(state.DailyChallenges.Find(999)->GetProgression(), 0);
}

TEST_F(StorageTest, ThePhonesAchievementsFollow) {
  struct Phone : vexmoor::services::GamePlatform {
    // Refers to the test's list, so the phone must be taken out again before the test ends.
    std::vector<std::string>& Said;
    explicit Phone(std::vector<std::string>& said) : Said(said) {}
    void SignIn(std::function<void(bool)> done) override { done(true); }
    std::optional<Player> GetLocalPlayer() const override { return Player{"p", "Ann"}; }
    void ReportProgress(const std::string& id, double percent, std::function<void(bool)>) override {
      Said.push_back(fmt::format("{} {}", id, percent));
    }
  };
  AchievementState& state = *Data().AchievementState;
  state.Achievements = {{1, {0.25f, 0, 0}}, {2, {0.5f, 1, 0}}, {99, {1, 0, 0}}};
  state.CheckForCompletedAchievementsAndUpdateGameServices();
  // Nobody is signed in yet, so nothing is reported.
  EXPECT_THAT(TakeSaid(), IsEmpty());

  vexmoor::services::GamePlatform::Provide(std::make_unique<Phone>(Said));
  vexmoor::services::GameService::Instance().Authenticate(nullptr, nullptr);
  platform::Engine::Tick(0.1);
  platform::Device::Kind = platform::Platform::Android;
  state.CheckForCompletedAchievementsAndUpdateGameServices();
  // The first number is the share of the current step, the second its index. For 1, 0.25 at step 0
  // gives 25 percent. For 2, index 1 means that step 0 is done and gets 100, while step 1 gets 50.
  // The id 99 is passed over.
  EXPECT_THAT(TakeSaid(), ElementsAre("vexmoor_matches_100 25", "vexmoor_wins_1 100", "vexmoor_wins_50 50"));

  // A tier that this app's file doesn't have yet, however high.
  state.Achievements = {{2, {1, 2'000'000'000, 0}}};
  // An index beyond the last step counts each known step as done. It must be limited before it is
  // used to look up or count steps, and it leaves one error.
  state.CheckForCompletedAchievementsAndUpdateGameServices();
  EXPECT_THAT(TakeSaid(), ElementsAre("vexmoor_wins_50 100", "vexmoor_wins_1 100"));
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Could not find Achievement stepIndex")));
  vexmoor::services::GameService::Instance().Logout();
  vexmoor::services::GamePlatform::Provide(nullptr);
}

TEST_F(StorageTest, CarriesAMatchOverAReload) {
  GameStateData& state = *Data().GameStateData;
  // No level has the id 999, so no session is made, and the call leaves an error that is taken at
  // the end.
  state.CreateNewGameSession(999, 0, 1, false);
  EXPECT_FALSE(state.GameSession);
  const int level = GameStateData::ReadVornConfigWithJSON()->Levels[0].Id;
  state.CreateNewGameSession(level, 0, 1, true);
  ASSERT_TRUE(state.GameSession);
  EXPECT_TRUE(state.GameSession->IsOnboardingGame());
  // The session was made from the rules that Reload replaces. It has to go on with them, so
  // setting up the world and running a frame must still work.
  vexmoor::config::Config::Reload();
  state.GameSession->SetupWorld();
  state.GameSession->FixedUpdate(0, false);
  // A result left from the last match must not survive into the next one; creating a session
  // clears it.
  state.Result.emplace();
  state.CreateNewGameSession(level, 0, 2, false);
  EXPECT_FALSE(state.Result);
  EXPECT_EQ(state.GameSession->GetSeed(), 2);

  // The two times are separate. The watch starts at -2000 now, and 2500 ms later shows 500. The
  // start message was already 1000 ms old, so its age is then 3500.
  state.StartGameWatch(vexmoor::services::Clock::Now() - seconds(1), -2000);
  EXPECT_EQ(state.GetStopWatchTime(), -2000);
  Clock.Advance(std::chrono::milliseconds(2500));
  EXPECT_EQ(state.GetStopWatchTime(), 500);
  EXPECT_EQ(state.GetMsSinceGottenStartMessage(), 3500);
  // Newcomers have another level.
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("No match without its level"), HasSubstr("storm centres")));
}

}  // namespace
