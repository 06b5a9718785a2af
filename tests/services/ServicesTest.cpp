/*
 * Checks the game's services against doubles that stand in for the device, and against files and a
 * clock that the tests set. Doubles and callbacks add short entries to a list, and taking that
 * list empties it, so an expectation covers only what has come since. Work handed to the main
 * thread waits for a tick, so tests move the engine by hand. Logged errors have to be taken as
 * well, because the fixture fails a test for those left over. Doubles are provided globally and
 * have to be withdrawn before the objects they refer to are gone.
 */
#include <thread>

#include "platform/device/Device.h"
#include "platform/objects/MainThread.h"
#include "services/Ads.h"
#include "services/BaseAnalyticCall.h"
#include "services/Clock.h"
#include "services/GameService.h"
#include "services/Notices.h"
#include "services/RemoteValues.h"
#include "support/ClientTest.h"
#include "support/TestClock.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor::services;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ServicesTest : public tests::ClientTest {};

TEST_F(ServicesTest, CallsFromOtherThreadsComeInOrderAndAreAloneWithTheirFaults) {
  std::thread other([&] {
    platform::MainThread::Post(Say("first"));
    // Ends as one error in the log and doesn't keep "last" from running in the same tick.
    platform::MainThread::Post([] { throw std::runtime_error("broken"); });
    // A post made while posts are being run waits for the next tick, so "next frame" is missing
    // from the first list.
    platform::MainThread::Post([this] { platform::MainThread::Post(Say("next frame")); });
    platform::MainThread::Post(Say("last"));
  });
  // After the join all four posts are queued in order, and still nothing is said until the engine
  // ticks.
  other.join();
  EXPECT_THAT(TakeSaid(), IsEmpty());
  platform::Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("first", "last"));
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("broken")));
  platform::Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("next frame"));
}

TEST_F(ServicesTest, TheClockIsOne) {
  tests::TestClock clock("12/23/2026 13:45:10");
  EXPECT_EQ(core::FormatTime(Clock::Now()), "12/23/2026 13:45:10");
  clock.Advance(std::chrono::milliseconds(1500));
  // 10 s and 1.5 s make 11.5 s, which is written in whole seconds as 11. The steady and the local
  // time have to follow the same test clock.
  EXPECT_EQ(core::FormatTime(Clock::Steady().Now()), "12/23/2026 13:45:11");
  EXPECT_EQ(Clock::Local().tm_sec, 11);
}

// Remembers what the game reports, and refuses on demand.
struct Reports {
  std::vector<std::string> Lines;
  bool Refuses = false;

  void Add(std::string line) {
    // Thrown before the line is stored, so a refused report leaves nothing in Lines.
    if (Refuses) throw std::runtime_error("no service today");
    Lines.push_back(std::move(line));
  }
  std::vector<std::string> Take() { return std::exchange(Lines, {}); }
};

struct PhoneAnalytics : Analytics {
  Reports& To;
  explicit PhoneAnalytics(Reports& to) : To(to) {}
  void LogEvent(std::string_view name, const Parameters& parameters) override {
    std::string line(name);
    for (const auto& [key, value] : parameters) {
      // Looked up by the index of the variant's alternative, so the order here has to match the
      // order of the types in Parameters.
      const char* const types[] = {"text", "int64", "double"};
      line += fmt::format(" {}:{}", key, types[value.index()]);
    }
    To.Add(line);
  }
  void EarnVirtualCurrency(std::string_view currency, int amount) override {
    To.Add(fmt::format("+{} {}", amount, currency));
  }
  void SpendVirtualCurrency(std::string_view currency, int amount) override {
    To.Add(fmt::format("-{} {}", amount, currency));
  }
};
struct OwnAnalytics : EngineAnalytics {
  Reports& To;
  explicit OwnAnalytics(Reports& to) : To(to) {}
  bool IsEnabled() const override { return true; }
  void CustomEvent(std::string_view name, const EventParameters& parameters) override {
    To.Add(fmt::format("own {} {}", name, parameters.size()));
  }
};
struct CrashReporter : CrashReports {
  Reports& To;
  explicit CrashReporter(Reports& to) : To(to) {}
  // Goes past Add, which would throw here too while Refuses is set, and the failure would go
  // unrecorded.
  void Report(const std::exception& error) override { To.Lines.push_back(error.what()); }
};

TEST_F(ServicesTest, EventsReachBothServicesAndFailuresNobody) {
  Reports reports;
  Analytics::Provide(std::make_unique<PhoneAnalytics>(reports));
  EngineAnalytics::Provide(std::make_unique<OwnAnalytics>(reports));
  CrashReports::Provide(std::make_unique<CrashReporter>(reports));
  // Run is static and outlasts a test, so it is emptied before events are counted.
  BaseAnalyticCall::Run = {};

  // The int 7 and the bool both reach the phone's service as int64, while the engine's own service
  // gets all four parameters.
  const EventParameters good = {{"a", "x"}, {"b", 7}, {"c", true}, {"d", 1.5}};
  BaseAnalyticCall::LogEvent("typed", good);
  EXPECT_THAT(reports.Take(), ElementsAre("typed a:text b:int64 c:int64 d:double", "own typed 4"));
  EventParameters bad = good;
  // One value of an unsupported type at the end drops the whole event for both services, the three
  // good parameters included, and logs one error.
  for (const EventValue& value : {EventValue(1.5f), EventValue(std::monostate())}) {
    bad.back().second = value;
    BaseAnalyticCall::LogEvent("typed", bad);
    EXPECT_THAT(reports.Take(), IsEmpty());
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("wrong format")));
  }

  // With true as the second argument, the repeated event is reported to each service a single
  // time.
  for (int i = 0; i < 2; ++i) BaseAnalyticCall::LogEvent("once", true);
  BaseAnalyticCall::LogCurrencyChange("coins", 50, 0);
  // The second argument is earned and the third spent. Amounts of 0 or -1 are left out, so each
  // call gives one line.
  BaseAnalyticCall::LogCurrencyChange("gems", -1, 3);
  EXPECT_THAT(reports.Take(), ElementsAre("once", "own once 0", "+50 coins", "-3 gems"));

  reports.Refuses = true;
  // Two events meet services that throw, yet the caller sees no exception and a single crash
  // report is made.
  for (int i = 0; i < 2; ++i) BaseAnalyticCall::LogEvent("lost");
  EXPECT_THAT(reports.Take(), ElementsAre("no service today"));
  // The doubles hold references to the local reports, so they have to go before it does.
  Analytics::Provide(nullptr);
  EngineAnalytics::Provide(nullptr);
  CrashReports::Provide(nullptr);
}

TEST_F(ServicesTest, RemoteValuesStandInAFile) {
  RemoteValues values;
  values.SetDefaults({{"a", 3.0}, {"b", true}, {"c", "text"}});
  Provide("remoteValues.json", R"({"a": 12.9, "d": "abc"})");
  EXPECT_EQ(values.GetNumber("a"), 3);
  // The file counts only from here on: "a" is still the default 3 before and 12.9 after, while "b"
  // and "c" keep their defaults.
  values.ActivateFetched();
  EXPECT_EQ(values.GetNumber("a"), 12.9);
  EXPECT_TRUE(values.GetBool("b"));
  EXPECT_EQ(values.GetText("c"), "text");
  EXPECT_EQ(values.GetText("unknown"), "");
  EXPECT_THROW(values.GetNumber("d"), std::runtime_error);
  Provide("remoteValues.json", R"({"a": 1, "b": )");
  // The JSON breaks off after "a": 1, so nothing of it is taken over and 12.9 stays.
  EXPECT_THROW(values.ActivateFetched(), std::runtime_error);
  EXPECT_EQ(values.GetNumber("a"), 12.9);
}

TEST_F(ServicesTest, AdsAreActedOut) {
  std::vector<AdEvent> events;
  auto ad = Ads::Current().MakeRewarded("unit", [&](AdEvent event, auto&) { events.push_back(event); });
  ad->Load({});
  EXPECT_FALSE(ad->IsLoaded());
  TickFor(0.6);
  EXPECT_TRUE(ad->IsLoaded());
  ad->Show();
  TickFor(3.1);
  EXPECT_THAT(events, ElementsAre(AdEvent::Loaded, AdEvent::Opening, AdEvent::Rewarded, AdEvent::Closed));
  events.clear();
  ad->Show();
  // Destroyed while showing, the ad must stay silent: 4 s is longer than the 3.1 s that brought
  // Rewarded and Closed before.
  ad.reset();
  TickFor(4);
  EXPECT_THAT(events, ElementsAre(AdEvent::Opening));
}

TEST_F(ServicesTest, ATappedNoticeIsToldOnce) {
  struct Notices : LocalNotifications {
    std::optional<Tapped> Last;
    // Gives the same tap at each call, so telling it only once is up to the base class.
    std::optional<Tapped> GetLastTapped() const override { return Last; }
    void Tap(int id, std::string tag) { Last = Tapped{id, std::move(tag)}; }
  } notices;
  EXPECT_EQ(notices.GetLastLocalNotificationClickData(), "");
  notices.Tap(7, "JoinFun");
  EXPECT_EQ(notices.GetLastLocalNotificationClickData(), "JoinFun");
  EXPECT_EQ(notices.GetLastLocalNotificationClickData(), "");
}

class GameServiceTest : public ServicesTest {
 protected:
  struct Phone : GamePlatform {
    bool CanSignIn = true;
    std::optional<Player> Local = Player{"p1", "Ann"};
    std::string Code = "secret-code";
    std::vector<std::string> Progress;

    std::string GetName() const override { return "Phone"; }
    // Answers within the call, as the phone's other callbacks do, so any delay that a test sees
    // comes from the service.
    void SignIn(std::function<void(bool)> done) override { done(CanSignIn); }
    std::optional<Player> GetLocalPlayer() const override { return Local; }
    void ReportProgress(const std::string& id, double percent, std::function<void(bool)> done) override {
      Progress.push_back(fmt::format("{} {}", id, percent));
      done(true);
    }
    void RequestCredentials(std::function<void(const Credentials&)> done) override { done({Code, {}}); }
  };

  // Service is a member, so it is built before the phone is provided and destroyed after it is
  // withdrawn.
  GameServiceTest() { GamePlatform::Provide(std::make_unique<Phone>()); }
  ~GameServiceTest() override { GamePlatform::Provide(nullptr); }
  // The cast holds only while a Phone is provided, so not after Provide(nullptr).
  Phone& ThePhone() { return static_cast<Phone&>(GamePlatform::Current()); }
  // Everything that has been said once the phone has answered.
  std::vector<std::string> Answers() {
    // Two ticks, because a post made during the first one runs in the second.
    platform::Engine::Tick(0.1);
    platform::Engine::Tick(0.1);
    return TakeSaid();
  }
  std::function<void(const std::string&)> SayText() {
    return [this](const std::string& text) { Said.push_back(text); };
  }

  GameService Service;
};

TEST_F(GameServiceTest, BelongsToOneAccount) {
  Service.GetIdForRegistration([this](const auto& id) { Said.push_back(id.value_or("none")); });
  EXPECT_THAT(TakeSaid(), ElementsAre("none"));
  Service.SetStoredBackEndPlayerId("p1");
  // The stored id equals the phone's player "p1", so signing in leaves the service valid.
  Service.Authenticate(Say("in"), Say("failed"));
  EXPECT_THAT(Answers(), ElementsAre("in"));
  EXPECT_TRUE(Service.IsValid());
  Service.SetAchievementProgression("a", 0.25);
  EXPECT_THAT(ThePhone().Progress, ElementsAre("a 25"));

  Service.SetStoredBackEndPlayerId("somebody else");
  // Signing in succeeds again, but "p1" isn't the stored account. The service is invalidated, and
  // the unlock below is logged as an error without reaching the phone.
  Service.Authenticate(Say("in"), Say("failed"));
  EXPECT_THAT(Answers(), ElementsAre("in"));
  EXPECT_TRUE(Service.IsInvalidated());
  Service.UnlockAchievement("b");
  EXPECT_EQ(ThePhone().Progress.size(), 1u);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Tried UnlockAchievement while invalid")));

  // Handing out the code for the new account makes the service valid again.
  Service.GetServerAuthTokenWhenInvalid(SayText(), Say("failed"));
  EXPECT_THAT(Answers(), ElementsAre("secret-code"));
  EXPECT_TRUE(Service.IsValid());
  ThePhone().Local.reset();
  // The player has signed out of the phone meanwhile, which is noticed on resuming.
  Service.OnResumed();
  EXPECT_TRUE(Service.IsInvalidated());
  EXPECT_THAT(Infos, Not(testing::Contains(HasSubstr("secret-code"))));
}

TEST_F(GameServiceTest, FailuresAreAnswered) {
  ThePhone().Code = "";
  Service.GetIdForServerLogin(nullptr, SayText(), Say("no code"));
  ThePhone().CanSignIn = false;
  Service.Authenticate(Say("in"), Say("failed"));
  // Both callbacks may be null, and this attempt adds no answer to the list.
  Service.Authenticate(nullptr, nullptr);
  EXPECT_THAT(Answers(), ElementsAre("no code", "failed"));
  // Without a phone's own code nobody waits either.
  GamePlatform::Provide(nullptr);
  Service.Authenticate(Say("in"), Say("failed"));
  EXPECT_THAT(Answers(), ElementsAre("failed"));
}

}  // namespace
