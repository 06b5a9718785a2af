/*
 * Checks which local notifications are planned when the app is paused, and what happens when a
 * notification is tapped or a push arrives. Reminders are chosen from the player's progress and
 * moved out of the night, first tested alone with a made-up clock. The other tests put a Phone in
 * place of the real service, which writes into the same list as the analytics events, so their
 * order can be compared too. Init has to come before OnPause has an effect, and it works once
 * until Forget is called.
 */
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "model/Notifications.h"
#include "model/Reminders.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor::model;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// A clock on the wall that shows this time now.
auto At(int hour, int minute) {
  // Gives the time that many seconds from now. Only the hour is filled in, and it wraps at
  // midnight: 23:00 plus 86400 seconds is hour 47, which becomes 23.
  return [=](int seconds) {
    std::tm time{};
    time.tm_hour = (hour * 3600 + minute * 60 + seconds) / 3600 % 24;
    return time;
  };
}

TEST(Reminders, LeaveTheNightAlone) {
  // Hours from 22 up to, but not including, 8 are night. What falls there moves by whole hours to
  // hour 8 and keeps its minutes: 21:30 plus one hour is 22:30, so ten more hours lead to 8:30, 11
  // * 3600 in all. 8:00 and 21:59 themselves stay.
  struct {
    int Hour, Minute, Seconds, Moved;
  } const cases[] = {{13, 45, 18 * 3600 + 14 * 60, 69240},
                     {23, 0, 86400, 118800},
                     {6, 0, 3 * 86400, 266400},
                     {21, 30, 3600, 11 * 3600},
                     {6, 10, 3600, 2 * 3600},
                     {10, 0, 3600, 3600},
                     {7, 0, 3600, 3600},
                     {20, 59, 3600, 3600}};
  for (const auto& [hour, minute, seconds, moved] : cases) {
    EXPECT_EQ(MoveOutOfTheNight(seconds, At(hour, minute)), moved) << hour << ":" << minute;
  }
}

TEST(Reminders, FollowThePlayersProgress) {
  struct {
    PlayerProgress Player;
    std::string Reminders;  // with hours
  } const cases[] = {
      {{0, 0, false, false}, "JoinFun 1, WinToday 24, "},
      {{1, 0, false, false}, "GloryAwaits 24, WinToday 48, "},
      {{2, 0, false, false}, "SlayDragon 24, "},
      {{3, 0, false, false}, "BraggingRights 24, "},
      {{4, 0, true, false}, "WinToday 24, "},
      {{5, 0, false, false}, "GreatProgress 24, TwoFriends 48, "},
      {{7, 400, false, false}, "Customize 24, WinTodayLate 96, GloryAwaitsLate 168, TwoFriends 48, "},
      {{19, 300, true, false}, "FunQuestRewards 24, WinTodayLate 96, GloryAwaitsLate 168, "},
      {{20, 0, false, false}, "GloryAwaitsLate 168, SlayDragonLate 336, TwoFriends 72, DoQuests 48, "},
      {{20, 0, true, true}, "GloryAwaitsLate 168, SlayDragonLate 336, FriendsNeed 72, JoinForces 216, "},
      {{-1, 0, false, false}, ""},
  };
  for (const auto& [player, expected] : cases) {
    std::string reminders;
    // Seen from noon, whole days end at noon and one hour ends at 13, so nothing is moved and the
    // texts show the choice alone.
    for (const Reminder& one : ChooseReminders(player, At(12, 0))) {
      // Divided as a floating-point number, so that a part of an hour would show up instead of
      // being cut off.
      reminders += fmt::format("{} {}, ", one.Tag, one.Seconds / 3600.0);
    }
    EXPECT_EQ(reminders, expected) << player.GamesPlayed;
  }
  // Late in the evening; what comes several times as late isn't moved once more.
  std::vector<int> seconds;
  // 24 hours from 23:00 is night and becomes 33 hours, or 118800 seconds. The reminders for 96 and
  // 168 hours are 4 and 7 times that, 475200 and 831600. TwoFriends is moved by itself, from 48 to
  // 57 hours.
  for (const Reminder& one : ChooseReminders({7, 400, false, false}, At(23, 0)))
    seconds.push_back(one.Seconds);
  EXPECT_THAT(seconds, ElementsAre(118800, 475200, 831600, 205200));
}

class NotificationsTest : public tests::ModelTest {
 protected:
  struct Phone : vexmoor::services::LocalNotifications {
    // Refers to the test's own list, so the Phone must not be used after the test is gone.
    std::vector<std::string>& Said;
    std::optional<Tapped> Last;
    explicit Phone(std::vector<std::string>& said) : Said(said) {}
    void CreateLocalNotification(const std::string& title, const std::string& message, const std::string& tag,
                                 int seconds) override {
      // A text that was not translated would still show its key with this prefix.
      EXPECT_THAT(title + message, Not(HasSubstr("NOTIFICATION/")));
      Said.push_back(fmt::format("{} {}", tag, seconds));
    }
    void CancelLocalNotifications() override { Said.push_back("cancel"); }
    std::optional<Tapped> GetLastTapped() const override { return Last; }
    void Tap(int id, std::string tag) { Last = Tapped{id, std::move(tag)}; }
  };

  NotificationsTest() {
    auto phone = std::make_unique<Phone>(Said);
    // The service owns the Phone from the next line on. This pointer is good only until another
    // one is provided.
    ThePhone = phone.get();
    vexmoor::services::LocalNotifications::Provide(std::move(phone));
    // Clears what an earlier test left, or Init would do nothing here.
    Notifications::Forget();
    // The night depends on local time, so the zone is fixed to give the same results on every
    // machine; tzset makes the change count.
    setenv("TZ", "UTC", 1);
    tzset();
  }
  ~NotificationsTest() override {
    vexmoor::services::LocalNotifications::Provide(nullptr);
    Notifications::Forget();
  }
  static void Push(std::string custom) {
    Notifications::ReceiveMessage({true, {{"custom", std::move(custom)}}});
  }

  Phone* ThePhone;
};

TEST_F(NotificationsTest, ComeWhileTheAppIsClosed) {
  // Before Init a pause plans nothing.
  Notifications::OnPause(true);
  EXPECT_THAT(TakeSaid(), IsEmpty());
  // Has to come before Init, which is where the last tapped notification is looked up.
  ThePhone->Tap(1, "JoinFun");
  Notifications::Init();
  // The second call adds nothing: there is one "cancel" and one event below.
  Notifications::Init();
  EXPECT_THAT(TakeSaid(), ElementsAre("cancel", "open_app_from_notification id=JoinFun"));

  Notifications::OnPause(true);
  EXPECT_THAT(TakeSaid(), ElementsAre("JoinFun 3600", "WinToday 86400"));
  Notifications::OnPause(false);
  EXPECT_THAT(TakeSaid(), ElementsAre("cancel"));

  // Quests are unlocked, one is done, and the next one comes in the night.
  Account().GamesPlayed.Set(3);
  Account().SetProgressionRating({{1000, 100}});
  Account().CrownBoxQuest =
      vexmoor::records::Quest::CreateCrownBoxQuest(vexmoor::config::Config::Instance()->QuestConfig, {});
  Account().CrownBoxQuest->progression.state = vexmoorcore::Quest::State::Completed;
  // 11 hours are 39600 seconds, and the notification comes at 72000, nine hours later, as from 23
  // to 8 o'clock.
  Account().NextCrownBox = Countdown(std::chrono::hours(11));
  ProvideRemoteValues(R"({"day_two_push_variant": "Hello"})");
  Notifications::OnPause(true);
  EXPECT_THAT(TakeSaid(), ElementsAre("OneNewQuestReady 72000", "BraggingRights 86400",
                                      "closed_app_with_completed_quests", "QuestToClaim 4",
                                      "LN:day_two_push_variant 72000"));

  // A pause while a video is being watched plans nothing and reports nothing.
  Account().CurrentlyWatchingVideo = true;
  Notifications::OnPause(true);
  EXPECT_THAT(TakeSaid(), IsEmpty());
  Account().CurrentlyWatchingVideo = false;
  Data().Settings->ArenaNotificationsEnabled.Set(false);
  Notifications::OnPause(true);
  EXPECT_THAT(TakeSaid(), ElementsAre("OneNewQuestReady 72000", "closed_app_with_completed_quests",
                                      "QuestToClaim 4", "LN:day_two_push_variant 72000"))
      << "no reminders, but news";
  // With this setting off only the news of the next quest is left; the remote value below stops
  // that as well.
  Data().Settings->NotificationsEnabled.Set(false);
  Notifications::OnPause(true);
  EXPECT_THAT(TakeSaid(), ElementsAre("OneNewQuestReady 72000"));
  ProvideRemoteValues(R"({"show_local_notifications": false})");
  Notifications::OnPause(true);
  EXPECT_THAT(TakeSaid(), IsEmpty());
}

TEST_F(NotificationsTest, ATappedInviteLeadsToTheParty) {
  const std::string invite = R"({"m": 18, "p": "ann", "n": "Ann", "a": "server", "i": "party7"})";
  bool isInMatch = false, isInParty = false, isMenuOpen = false;
  // The first three read the local flags by reference, so changing a flag changes the next answer.
  // They must not be called once this test has returned.
  Notifications::Connected = {
      [&] { return isInParty; }, [&] { return isInMatch; }, [&] { return isMenuOpen; },
      [this](const auto& one) { Said.push_back(one.serverAddress + " " + one.partyId); }};
  const auto waits = [] { return Data().ClickedNotification.has_value(); };
  // The same invite is also in the list of friends' invites, and opening the push has to take it
  // out.
  Data().FriendsState->AddPartyInvite({"ann", "Ann", "server", "party7"});

  // Without a menu it waits for one.
  Push(invite);
  EXPECT_THAT(TakeSaid(), ElementsAre("open_app_from_notification id=party_invite"));
  EXPECT_THAT(Data().FriendsState->GetPartyInvites(), IsEmpty());
  ASSERT_TRUE(waits());
  Notifications::CheckClickedNotification();
  // The first call joins and uses up the waiting invite, so the second does nothing.
  Notifications::CheckClickedNotification();
  EXPECT_THAT(TakeSaid(), ElementsAre("server party7"));

  // With the menu open the party is joined at once, before the event is sent.
  isMenuOpen = true;
  Push(invite);
  EXPECT_THAT(TakeSaid(), ElementsAre("server party7", HasSubstr("party_invite")));
  // Someone who is in a party already isn't moved to another, and the invite doesn't wait for
  // later either.
  isInParty = true;
  Push(invite);
  EXPECT_FALSE(waits());
  isInMatch = true;
  Push(invite);
  EXPECT_FALSE(waits());
  // One entry for each of the last two pushes, so neither of them led to joining.
  EXPECT_EQ(TakeSaid().size(), 2u);
}

TEST_F(NotificationsTest, OtherPushesAreOnlyReported) {
  // "m" has to be a number in an object. Without it the push is reported as one without a message;
  // with text, a list or broken JSON nothing is reported.
  struct {
    const char* Custom;
    std::vector<std::string> Events;
  } const cases[] = {{R"({"m": 7})", {"open_app_from_notification id=server_push_message_7"}},
                     {"{}", {"open_app_from_notification id=server_push_without_message"}},
                     {R"({"m": "18"})", {}},
                     {"[18]", {}},
                     {"{\"m\":", {}}};
  for (const auto& [custom, events] : cases) {
    Push(custom);
    EXPECT_EQ(TakeSaid(), events) << custom;
  }
  Push(R"({"m": 18, "p": 5})");
  // Exactly one error, so the unreadable pushes above were dropped without any.
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("An invite can't be read")));
  EXPECT_FALSE(Data().ClickedNotification);
  // With false in front the same content isn't reported. The empty list also shows that the bad
  // invite sent no event.
  Notifications::ReceiveMessage({false, {{"custom", "{}"}}});
  EXPECT_THAT(TakeSaid(), IsEmpty());
}

// The token comes on a thread of the service's own.
TEST_F(NotificationsTest, ThePushTokenIsKeptSecret) {
  struct Push : vexmoor::services::PushNotifications {
    Listeners Told;
    // Keeps the listeners, so that the test can call them itself when it wants a token to come.
    void Subscribe(Listeners listeners) override { Told = std::move(listeners); }
  };
  auto push = std::make_unique<Push>();
  // Taken before the object is handed over. It is good until the service is given another one at
  // the end.
  const Push& told = *push;
  vexmoor::services::PushNotifications::Provide(std::move(push));
  Notifications::Init();
  // Init doesn't subscribe while the service dependencies aren't known to be there. Forget is then
  // needed, or the second Init would do nothing.
  EXPECT_FALSE(told.Told.OnToken);
  Notifications::Forget();
  VexAnalytics::ServiceDependencyStatus = true;
  Notifications::Init();
  ASSERT_TRUE(told.Told.OnToken);
  told.Told.OnToken("secret-token");
  // The listener only passes the token on; it is stored on the next tick, away from the service's
  // thread.
  EXPECT_EQ(PlayerAccount::GetPushToken(), "");
  platform::Engine::Tick(0.1);
  EXPECT_EQ(PlayerAccount::GetPushToken(), "secret-token");
  EXPECT_THAT(Infos, Not(Contains(HasSubstr("secret-token"))));
  vexmoor::services::PushNotifications::Provide(nullptr);
}

}  // namespace
