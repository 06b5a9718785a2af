/*
 * Loads and shows rewarded videos and interstitials, and settles the claim that comes with a
 * video. The service's events are moved to the main thread; for a rewarded video they mostly set
 * flags, which OnFrame acts on together with the timers. An attempt starts with
 * ShowBlockingWaitScreen, goes through QueueVideo or CacheAndTryAndPlayVideo to ShowVideo, and
 * ends in CloseDownRewardedVideo, whether the player closed the video, time ran out or the overlay
 * was forced shut. Each ad has a number, by which events of a replaced one are dropped.
 */
#include "ui/ads/AdServiceHandler.h"

#include "config/AppSettings.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/BaseScene.h"
#include "platform/device/Device.h"
#include "platform/device/Log.h"
#include "platform/loading/SceneFiles.h"
#include "platform/objects/MainThread.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::ui {

using model::Storage;
using model::VexAnalytics;
using services::AdEvent;
using services::Clock;

namespace {

const std::string& RewardedUnit(const config::AppSettings& settings) {
  return Device::Kind == Platform::Android  ? settings.AdUnitAndroid
         : Device::Kind == Platform::IPhone ? settings.AdUnitIPhone
                                            : settings.AdUnitOther;
}

std::vector<std::pair<std::string, std::string>> CreateAdRequest() {
  // Read anew for each load, so a changed opt-out counts from the next ad on.
  return {{"npa", Storage::Instance().Settings->TargetedAdsOptout ? "1" : "0"}};
}

bool MayLoad() {
  // Refuses only on the carrier's network with the setting on. Any other network state lets a load
  // be tried.
  return !Storage::Instance().Settings->BonusChestOnlyWifi || Device::GetNetwork() != Network::Carrier;
}

void MarkWatching(bool isWatching) {
  Storage::Instance().PlayerAccount->CurrentlyWatchingVideo = isWatching;
}

void Music(bool isVideoOn) {
  if (AdServiceHandler::OnMusic) AdServiceHandler::OnMusic(isVideoOn);
}

}  // namespace

void AdServiceHandler::Init() {
  // When loading isn't allowed, _haveStarted stays false, so TryToCacheNewVideo can come back here
  // later.
  if (_haveStarted || !MayLoad()) return;
  _haveStarted = true;
  Log::Info("The ad service has started");
  services::Ads::Current().Initialize([self = Handle(this)](const services::Ads::Adapters& adapters) {
    MainThread::Post([=] {
      bool isReady = false;
      for (const auto& [name, ready] : adapters) {
        Log::Info("Adapter: {0} {1}", name, ready ? "is initialized." : "not ready.");
        isReady |= ready;
      }
      // One ready adapter is enough. The handle is tested inside the posted call because the
      // handler may be gone by then.
      if (isReady && self) self->TryToCacheNewVideo();
    });
  });
}

services::AdListener AdServiceHandler::Listen(int ad, Event handle) {
  // The service has threads of its own.
  return [=, self = Handle(this)](AdEvent event, const std::string& message) {
    // Copies the message, as the reference needn't outlive the service's call. The number is
    // compared only when the post runs: if ad 5 has replaced ad 4 by then, a late event of 4 is
    // dropped.
    MainThread::Post([=] {
      if (self && (ad == self->_rewardedAd || ad == self->_interstitialAd)) {
        (*self.*handle)(event, message);
      }
    });
  };
}

// ---------------------------------------------------------------- rewarded videos

bool AdServiceHandler::IsVideoReady() const {
  if (!_haveStarted || !rewardedAd) return false;
  Log::Info("Rewarded video is loaded {0}", rewardedAd->IsLoaded() ? "True" : "False");
  return rewardedAd->IsLoaded();
}

void AdServiceHandler::TryToCacheNewVideo() {
  // Perhaps there is a local network by now.
  if (!_haveStarted) return Init();
  if (IsLoaded()) return;
  const core::Time now = Clock::Steady().Now();
  // Within 30 seconds of the last automatic try, the wish is only noted and OnFrame asks again
  // while there is no ad. After a try at 100 s, a call at 110 s waits and one at 131 s loads.
  _isNextWanted = now - _lastAutoCacheTry <= std::chrono::seconds(30);
  if (_isNextWanted) return;
  CacheVideo();
  // CacheVideo makes no ad where loading isn't allowed. The wish then stays, for another try once
  // the 30 seconds are over.
  _isNextWanted = !rewardedAd;
  _lastAutoCacheTry = now;
}

void AdServiceHandler::CacheVideo() {
  if (!_haveStarted || !MayLoad()) return;
  // Both kinds of ad draw on one counter, so a number never fits the two at once. From here on,
  // events of the previous video no longer count.
  _rewardedAd = ++_lastAd;
  rewardedAd = services::Ads::Current().MakeRewarded(RewardedUnit(*config::AppSettings::Instance()),
                                                     Listen(_rewardedAd, &AdServiceHandler::OnRewardedEvent));
  rewardedAd->Load(CreateAdRequest());
}

void AdServiceHandler::OnRewardedEvent(AdEvent event, const std::string& message) {
  switch (event) {
    case AdEvent::Loaded:
      Log::Info("Ad available: video");
      return OnVideoReady();
    case AdEvent::FailedToLoad:
      // Ends nothing by itself: the time-out timer runs on, reports this message and gives the
      // reward.
      _video.DidFailToLoad = true;
      _video.ErrorMessage = message;
      return Log::Info("Ad: failed to load video");
    case AdEvent::Opening:
      // The video may outlast both timers, so they stop once it is on screen.
      _adTimoutTimer = _cacheTimoutTimer = 0;
      return Log::Info("Ad started: video");
    case AdEvent::FailedToShow:
      _video.DidFailToShow = true;
      _video.ErrorMessage = message;
      return Log::Info("Ad closed: failed to show");
    case AdEvent::Rewarded:
      // Only noted. The claim is made when the video closes.
      _video.DidWatchToRewarded = true;
      return Log::Info("Ad rewarded: video");
    case AdEvent::Closed:
      // One that couldn't be shown wasn't closed by the player: the time-out gives the reward.
      _video.WasClosed = !_video.DidFailToShow;
      return Log::Info("Ad closed: video");
    case AdEvent::LeftApp:
      return;
  }
}

void AdServiceHandler::ShowBlockingWaitScreen() {
  // An overlay that is still up is used again, as when a screen asks for the next video while
  // being told of the last one's end.
  const Node* const original = _instanceOverlay ? nullptr : SceneFiles::Template("Prefab/UI/AdOverlay");
  if (original) {
    _instanceOverlay = &original->Copy();
    if (AdOverlay* const overlay = _instanceOverlay->Get<AdOverlay>()) overlay->Handler = this;
  }
  _cacheTimoutTimer = 0;
  _video = {};
  _adTimoutTimer = AdTimout;
  // Tells CloseDownRewardedVideo that a new attempt began during its callbacks.
  ++_attempt;
}

void AdServiceHandler::QueueVideo(Claim claim, VideoType type) {
  _videoSuccsessRequest = std::move(claim);
  _videoType = type;
  // UpdateAdTimers counts this down once a frame, so the video is shown in the third.
  _framesToWaitBeforePlayingVideo = 3;
}

void AdServiceHandler::CacheAndTryAndPlayVideo(Claim claim, VideoType type) {
  _videoSuccsessRequest = std::move(claim);
  _videoType = type;
  _cacheTimoutTimer = CacheTimout;
  CacheVideo();
}

void AdServiceHandler::ShowVideo() {
  // Giving up quietly is enough here, as _adTimoutTimer still runs and ends the attempt.
  if (!IsLoaded()) return;
  MarkWatching(true);
  rewardedAd->Show();
}

void AdServiceHandler::UpdateAdTimers() {
  if (_framesToWaitBeforePlayingVideo > 0 && --_framesToWaitBeforePlayingVideo == 0) return ShowVideo();
  const float passed = Time::RenderedFrame();
  if (_cacheTimoutTimer > 0) {
    _cacheTimoutTimer -= passed;
    // Also tested in the frame where the timer runs out: with 0.01 left and 0.02 passed, a loaded
    // video is still shown. After that a late load isn't shown, and the other timer decides.
    if (IsLoaded()) {
      _cacheTimoutTimer = 0;
      return ShowVideo();
    }
  }
  if (_adTimoutTimer > 0) {
    _adTimoutTimer -= passed;
    if (_adTimoutTimer <= 0) GiveRewardOnLocalTimout();
  }
}

void AdServiceHandler::OnFrame() {
  if (_isNextWanted && !rewardedAd) TryToCacheNewVideo();
  UpdateAdTimers();
  // Comes after the timers. If a time-out has just closed the video down, the flags are reset and
  // nothing is given twice.
  GiveRewardOnUserClosedRewardedVideo();
}

void AdServiceHandler::GiveRewardOnLocalTimout() {
  // Has to report before the close-down, which wipes the flags and the message.
  VexAnalytics::WatchedNoRewardedVideo(describe::EnumName(_videoType), _video.DidFailToShow,
                                       _video.DidFailToLoad, _video.ErrorMessage);
  CloseDownRewardedVideo(true);
}

void AdServiceHandler::GiveRewardOnUserClosedRewardedVideo() {
  if (!_video.WasClosed) return;
  const std::string_view type = describe::EnumName(_videoType);
  if (_video.DidWatchToRewarded && _videoSuccsessRequest) {
    VexAnalytics::WatchedRewardedVideo(type);
  } else {
    VexAnalytics::CancelRewardedVideo(type);
  }
  CloseDownRewardedVideo(_video.DidWatchToRewarded);
}

void AdServiceHandler::CloseDownRewardedVideo(bool giveReward) {
  // Takes the claim out and resets the state before calling anyone, because the claim or a screen
  // may start the next video, and a later reset would wipe that request. It also keeps the claim
  // from running twice.
  const Claim claim = std::exchange(_videoSuccsessRequest, nullptr);
  const bool isClaimed = giveReward && claim;
  const int attempt = _attempt;
  rewardedAd.reset();
  // No ad has this number any more, so late events of the finished video are dropped.
  _rewardedAd = 0;
  _video = {};
  _adTimoutTimer = _cacheTimoutTimer = 0;
  _framesToWaitBeforePlayingVideo = 0;

  if (isClaimed) claim();
  // Without a claim the screens get the error callback, even if a reward was due.
  navigation::TellAll(
      navigation::BaseScene::Scenes, "the end of a video", [=](navigation::BaseScene& screen) {
        isClaimed ? screen.RewardedVideoSuccessCallback() : screen.RewardedVideoErrorCallback();
      });
  // A screen that was told may have asked for the next video, which goes on in silence and under the overlay.
  if (attempt != _attempt) return;
  Music(false);
  MarkWatching(false);
  if (_instanceOverlay) _instanceOverlay->Destroy();
  _instanceOverlay = nullptr;
  TryToCacheNewVideo();
}

// ---------------------------------------------------------------- interstitials

bool AdServiceHandler::IsInterstitialReadyAndCacheIfNot() {
  const bool isReady = _haveStarted && interstitial && interstitial->IsLoaded();
  if (!isReady) CacheInterstitial();
  return isReady;
}

void AdServiceHandler::CacheInterstitial() {
  // An ad that exists, loaded or still loading, prevents a second one, so this can be called
  // repeatedly.
  if (!_haveStarted || interstitial || !MayLoad()) return;
  _interstitialAd = ++_lastAd;
  interstitial = services::Ads::Current().MakeInterstitial(
      config::AppSettings::Instance()->AdUnitInterstitial,
      Listen(_interstitialAd, &AdServiceHandler::OnInterstitialEvent));
  interstitial->Load(CreateAdRequest());
}

void AdServiceHandler::ShowInterstitial() {
  if (!_haveStarted || !interstitial || !interstitial->IsLoaded()) return;
  MarkWatching(true);
  interstitial->Show();
}

void AdServiceHandler::OnInterstitialEvent(AdEvent event, const std::string&) {
  switch (event) {
    case AdEvent::Loaded:
      return VexAnalytics::CreateBreadcrumb("Ad available: interstitial");
    case AdEvent::Opening:
      return VexAnalytics::CreateBreadcrumb("Ad started: interstitial");
    case AdEvent::LeftApp:
      return VexAnalytics::CreateBreadcrumb("Ad: user left app");
    case AdEvent::Closed:
      VexAnalytics::WatchedInterstitial();
      VexAnalytics::CreateBreadcrumb("Ad finished: interstitial");
      [[fallthrough]];
    case AdEvent::FailedToLoad:
    case AdEvent::FailedToShow:
      // Shared by closing and both failures. Releasing the ad is what lets CacheInterstitial make
      // the next one.
      MarkWatching(false);
      interstitial.reset();
      return;
    case AdEvent::Rewarded:
      return;
  }
}

// ---------------------------------------------------------------- the overlay

void AdOverlay::OnFrame() {
  // Once the button shows, the count stops. A reused overlay keeps its count and its button.
  if (ForceCloseButton->IsActiveSelf()) return;
  _forcedOverlayRemoveTimer += Time::RenderedFrame();
  if (_forcedOverlayRemoveTimer > 30) ForceCloseButton->SetActive(true);
}

void AdOverlay::ForceClose() {
  // Ends the attempt just as the time-out does, with the reward.
  if (Handler) Handler->GiveRewardOnLocalTimout();
}

}  // namespace nimbrel::vexmoor::ui
