#include "navigation/BaseScene.h"
#include "support/ModelTest.h"
#include "ui/ads/AdInterface.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using platform::Engine;
using services::AdEvent;
using std::chrono::seconds;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using ui::AdInterface;

struct Screen : navigation::BaseScene {
  std::vector<std::string>* Said = nullptr;
  std::function<void()> OnSuccess;
  void RewardedVideoSuccessCallback() override {
    Said->push_back("success");
    if (OnSuccess) std::exchange(OnSuccess, nullptr)();
  }
  void RewardedVideoErrorCallback() override { Said->push_back("error"); }
};

class AdsTest : public tests::ModelTest {
 protected:
  // An ad service that does what the test wants, also long after the game has forgotten an ad.
  struct Phone : services::Ads {
    struct Video : services::Ad {
      Phone& Of;
      explicit Video(Phone& of) : Of(of) {}
      void Load(const std::vector<std::pair<std::string, std::string>>& extras) override {
        Of.Said.push_back("load " + extras[0].first + extras[0].second);
      }
      bool IsLoaded() const override { return Of.IsLoaded; }
      void Show() override { Of.Said.push_back("show"); }
    };
    std::vector<std::string>& Said;
    bool IsLoaded = false;
    services::AdListener Tell;

    explicit Phone(std::vector<std::string>& said) : Said(said) {}
    std::unique_ptr<services::Ad> MakeRewarded(const std::string&, services::AdListener listener) override {
      Tell = std::move(listener);
      return std::make_unique<Video>(*this);
    }
    std::unique_ptr<services::Ad> MakeInterstitial(const std::string& id,
                                                   services::AdListener listener) override {
      return MakeRewarded(id, std::move(listener));
    }
  };

  AdsTest() {
    auto phone = std::make_unique<Phone>(Said);
    ThePhone = phone.get();
    services::Ads::Provide(std::move(phone));
    AdInterface::ClearAdPointer();
    ui::AdServiceHandler::OnMusic = [this](bool isVideoOn) {
      Said.push_back(isVideoOn ? "silence" : "music");
    };
    Node::Make("Globals").Add<ui::AdServiceHandler>();
    TheScreen = &Node::Make("Screen").Add<Screen>();
    TheScreen->Said = &Said;
    Engine::Tick(0.1);
  }
  ~AdsTest() override {
    services::Ads::Provide(nullptr);
    ui::AdServiceHandler::OnMusic = nullptr;
  }
  // Ads are loaded from now on.
  void Start() {
    AdInterface::Instance().InitAds();
    Engine::Tick(0.1);
    TakeSaid();
  }
  void Show() { AdInterface::Instance().ShowVideo(Say("claim"), records::RewardType::GemVideo); }
  std::vector<std::string> After(std::initializer_list<AdEvent> events) {
    for (const AdEvent event : events) ThePhone->Tell(event, "reason");
    Engine::Tick(0.1);
    return TakeSaid();
  }
  static bool IsCovered() { return Node::FindComponent<ui::AdOverlay>() != nullptr; }

  Phone* ThePhone;
  Screen* TheScreen;
};

TEST_F(AdsTest, WithoutAVideoTheRewardComesAfterAWhile) {
  Start();
  Clock.Advance(seconds(31));
  Show();
  EXPECT_THAT(TakeSaid(), ElementsAre("pressed_watch_video videoType=GemVideo timeSinceLastVideoWatched=-1",
                                      "silence", "load npa0"));
  const auto forgotten = ThePhone->Tell;
  for (int frame = 1; frame < 30; ++frame) {
    Engine::Tick(0.5);
    ASSERT_THAT(TakeSaid(), IsEmpty()) << frame;
  }
  ASSERT_TRUE(IsCovered());
  forgotten(AdEvent::FailedToLoad, "no fill");
  Engine::Tick(0.5);
  EXPECT_THAT(TakeSaid(),
              ElementsAre("watched_no_fill_video videoType=GemVideo failedToShow=0 failedToLoad=1 "
                          "errorMessage=no fill",
                          "claim", "success", "music", "load npa0"));
  Engine::Tick(0.5);
  EXPECT_FALSE(IsCovered());
  forgotten(AdEvent::Rewarded, "");
  forgotten(AdEvent::Closed, "");
  Engine::Tick(0.5);
  EXPECT_THAT(TakeSaid(), IsEmpty());
}

TEST_F(AdsTest, AWatchedVideoIsRewarded) {
  Start();
  ThePhone->IsLoaded = true;
  struct {
    std::vector<AdEvent> Events;
    std::vector<std::string> Said;
  } const cases[] = {
      {{AdEvent::Rewarded, AdEvent::Closed},
       {"watched_rewarded_video type=GemVideo", "claim", "success", "music", "load npa0"}},
      {{AdEvent::Closed}, {"cancel_watch_video videoType=GemVideo", "error", "music", "load npa0"}}};
  for (const auto& [events, said] : cases) {
    Clock.Advance(seconds(40));
    AdInterface::Instance().TryToCacheNewVideo();
    EXPECT_THAT(TakeSaid(), IsEmpty()) << "one is there";
    Clock.Advance(seconds(10));
    Show();
    TakeSaid();
    for (int frame = 1; frame < 3; ++frame) {
      Engine::Tick(0.1);
      EXPECT_THAT(TakeSaid(), IsEmpty());
    }
    Engine::Tick(0.1);
    EXPECT_THAT(TakeSaid(), ElementsAre("show"));
    EXPECT_TRUE(Account().UserTemporaryPaused());
    EXPECT_THAT(After({AdEvent::Opening}), IsEmpty());
    TickFor(60, 1);
    EXPECT_THAT(TakeSaid(), IsEmpty());
    for (const AdEvent event : events) ThePhone->Tell(event, "");
    Engine::Tick(0.1);
    EXPECT_EQ(TakeSaid(), said);
    EXPECT_FALSE(Account().UserTemporaryPaused());
  }
}

TEST_F(AdsTest, AVideoThatCannotBeShownIsNotThePlayersFault) {
  Start();
  ThePhone->IsLoaded = true;
  Show();
  TickFor(1, 0.25);
  TakeSaid();
  EXPECT_THAT(After({AdEvent::FailedToShow, AdEvent::Closed}), IsEmpty());
  TickFor(15, 0.5);
  EXPECT_THAT(TakeSaid(), Contains("claim"));
}

TEST_F(AdsTest, AScreenCanAskForTheNextVideoAtOnce) {
  Start();
  TheScreen->OnSuccess = [this] { Show(); };
  Show();
  TickFor(15.5, 0.5);
  EXPECT_THAT(TakeSaid(), testing::Not(Contains("music")));
  EXPECT_TRUE(IsCovered());
  TickFor(15.5, 0.5);
  EXPECT_THAT(TakeSaid(), testing::IsSupersetOf({"claim", "success", "music"}));
  EXPECT_FALSE(IsCovered());
}

TEST_F(AdsTest, AVideoThatHangsCanBeClosed) {
  Start();
  ThePhone->IsLoaded = true;
  Show();
  TickFor(1, 0.25);
  After({AdEvent::Opening});
  ui::AdOverlay& overlay = *Node::FindComponent<ui::AdOverlay>();
  TickFor(28, 0.5);
  EXPECT_FALSE(overlay.ForceCloseButton->IsActive());
  TickFor(2, 0.5);
  EXPECT_TRUE(overlay.ForceCloseButton->IsActive());
  overlay.ForceClose();
  EXPECT_THAT(TakeSaid(), Contains("claim"));
}

TEST_F(AdsTest, MobileDataIsSpared) {
  Data().Settings->BonusChestOnlyWifi.Set(true);
  platform::Device::NetworkProbe = [] { return platform::Network::Carrier; };
  Start();
  EXPECT_TRUE(AdInterface::Instance().ShouldNotShowAdButton());
  Show();
  TickFor(15.5, 0.5);
  EXPECT_THAT(TakeSaid(), Contains("claim"));
  Data().Settings->TargetedAdsOptout = true;
  platform::Device::NetworkProbe = nullptr;
  AdInterface::Instance().TryToCacheNewVideo();
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), Contains("load npa1"));
  EXPECT_FALSE(AdInterface::Instance().ShouldNotShowAdButton());

  // The next one waits for the next local network.
  ThePhone->IsLoaded = true;
  Show();
  TickFor(1);
  ThePhone->IsLoaded = false;
  platform::Device::NetworkProbe = [] { return platform::Network::Carrier; };
  Clock.Advance(seconds(31));
  EXPECT_THAT(After({AdEvent::Opening, AdEvent::Closed}), Contains("music"));
  Clock.Advance(seconds(31));
  TickFor(1);
  EXPECT_THAT(TakeSaid(), IsEmpty());
  platform::Device::NetworkProbe = nullptr;
  Clock.Advance(seconds(31));
  TickFor(1);
  EXPECT_THAT(TakeSaid(), ElementsAre("load npa1"));
}

TEST_F(AdsTest, InterstitialsKeepTheirDistance) {
  ProvideRemoteValues(
      R"({"interstitials_total_games_needed": 3, "interstitial_max_frequency_seconds": 300})");
  Start();
  struct {
    int Total, Run, SinceVideo, SinceLast;
    bool Shows;
  } const cases[] = {{5, 3, 1300, 400, true},  {5, 2, 1300, 400, false}, {3, 3, 1300, 400, true},
                     {2, 3, 1300, 400, false}, {5, 3, 1100, 400, false}, {5, 3, 1300, 200, false}};
  AdInterface& ads = AdInterface::Instance();
  for (const auto& [total, run, sinceVideo, sinceLast, shows] : cases) {
    Account().GamesPlayed.Set(total);
    Account().GamesPlayedThisSession = run;
    ads.ShowVideo(nullptr, ui::VideoType::CoinVideo);
    Clock.Advance(seconds(sinceVideo - sinceLast));
    ads.ShowInterstitial();
    Clock.Advance(seconds(sinceLast));
    EXPECT_EQ(ads.ShouldShowInterstitalToAccount(), shows) << total << " " << run << " " << sinceVideo;
  }
  TickFor(16, 0.5);
  EXPECT_FALSE(ads.IsInterstitialReady());
  ThePhone->IsLoaded = true;
  ASSERT_TRUE(ads.IsInterstitialReady());
  ads.ShowInterstitial();
  EXPECT_TRUE(Account().CurrentlyWatchingVideo);
  EXPECT_THAT(After({AdEvent::Opening, AdEvent::Closed}), Contains("watched_interstitial"));
  EXPECT_FALSE(Account().CurrentlyWatchingVideo);
}

TEST_F(AdsTest, WithoutAServiceVideosAreActedOut) {
  services::Ads::Provide(nullptr);
  AdInterface::Instance().InitAds();
  Show();
  TickFor(3);
  EXPECT_THAT(TakeSaid(), testing::Not(Contains("claim")));
  TickFor(1);
  EXPECT_THAT(TakeSaid(), testing::IsSupersetOf({"claim", "success", "music"}));
}

}  // namespace
