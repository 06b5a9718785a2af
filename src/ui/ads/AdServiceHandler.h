#pragma once
#include <functional>
#include <memory>
#include <string>

#include "core/time/Clock.h"
#include "describe/Enums.h"
#include "platform/objects/Event.h"
#include "services/Ads.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// What a rewarded video is for. Analytics have the names.
enum class VideoType : int {
  CoinVideo,
  GemVideo,
  XpBoostVideo,
  XpBankVideo,
  ConsecutiveLoginVideo,
  ArenaLastChanceVideo,
  ArenaFreeTryVideo,
  Unkown,
};

// Loads and shows ads; on the object "Globals". Screens use AdInterface.
//
// A rewarded video ends in one of two ways. It was watched: then the reward is claimed, if it was watched to
// its reward. Or there was none to watch for 15 seconds: then the reward is claimed too, for the ad service's
// failure isn't the player's. Screens hear of both (BaseScene).
class AdServiceHandler : public Component {
 public:
  // Sends the request that claims the reward.
  using Claim = std::function<void()>;

  static constexpr float AdTimout = 15;     // seconds without a video
  static constexpr float CacheTimout = 13;  // of waiting for one that loads

  // Nothing is loaded while videos wait for a local network, and there is only the carrier's.
  void Init();
  bool IsVideoReady() const;
  // Unless there is one. At most once in 30 seconds.
  void TryToCacheNewVideo();

  // Covers the screen until the video has ended.
  void ShowBlockingWaitScreen();
  // One that is loaded.
  void QueueVideo(Claim claim, VideoType type);
  // One that has to be loaded first.
  void CacheAndTryAndPlayVideo(Claim claim, VideoType type);
  // Nobody has to wait any longer: the reward is claimed.
  void GiveRewardOnLocalTimout();

  // Loads one when there is none.
  bool IsInterstitialReadyAndCacheIfNot();
  void ShowInterstitial();

  // The menu music makes way for a video, and comes back.
  static inline std::function<void(bool isVideoOn)> OnMusic;
  // A rewarded video can be shown from now on.
  static inline platform::Event<> OnVideoReady;

  void OnFrame() override;

 private:
  using Event = void (AdServiceHandler::*)(services::AdEvent event, const std::string& message);

  services::AdListener Listen(int ad, Event handle);
  void OnRewardedEvent(services::AdEvent event, const std::string& message);
  void OnInterstitialEvent(services::AdEvent event, const std::string& message);
  void CacheVideo();
  void CacheInterstitial();
  bool IsLoaded() const { return _haveStarted && rewardedAd && rewardedAd->IsLoaded(); }
  void ShowVideo();
  void UpdateAdTimers();
  void GiveRewardOnUserClosedRewardedVideo();
  void CloseDownRewardedVideo(bool giveReward);

  // What has happened to the rewarded video.
  struct State {
    bool DidWatchToRewarded = false, DidFailToShow = false, DidFailToLoad = false, WasClosed = false;
    std::string ErrorMessage;
  };

  std::unique_ptr<services::Ad> interstitial, rewardedAd;
  // What a forgotten ad still says counts no more.
  int _lastAd = 0, _rewardedAd = 0, _interstitialAd = 0;
  Claim _videoSuccsessRequest;
  VideoType _videoType = VideoType::Unkown;
  int _framesToWaitBeforePlayingVideo = 0;
  bool _haveStarted = false;
  float _adTimoutTimer = 0, _cacheTimoutTimer = 0;
  int _attempt = 0;
  Handle<Node> _instanceOverlay;
  State _video;
  core::Time _lastAutoCacheTry{};
  bool _isNextWanted = false;  // as soon as one may be asked for again
};

// Over everything while a video is on its way. Who waits for very long can close it, and has the reward.
class AdOverlay : public Component {
 public:
  Handle<Node> ForceCloseButton;
  Handle<AdServiceHandler> Handler;

  void OnWake() override { ForceCloseButton->SetActive(false); }
  void OnFrame() override;
  void ForceClose();

  static constexpr auto Fields() {
    return describe::List(describe::Field("ForceCloseButton", &AdOverlay::ForceCloseButton));
  }
  static constexpr auto Operations() { return std::tuple(Operation("ForceClose", &AdOverlay::ForceClose)); }

 private:
  float _forcedOverlayRemoveTimer = 0;
};

}  // namespace nimbrel::vexmoor::ui

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::ui::VideoType> {
  using E = vexmoor::ui::VideoType;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"CoinVideo", E::CoinVideo},
      {"GemVideo", E::GemVideo},
      {"XpBoostVideo", E::XpBoostVideo},
      {"XpBankVideo", E::XpBankVideo},
      {"ConsecutiveLoginVideo", E::ConsecutiveLoginVideo},
      {"ArenaLastChanceVideo", E::ArenaLastChanceVideo},
      {"ArenaFreeTryVideo", E::ArenaFreeTryVideo},
      {"Unkown", E::Unkown}};
};
