/*
 * Stands between the screens and the ad handler on the "Globals" node, which it looks up anew
 * whenever it needs it. Without a handler, requests to show or load do nothing and the readiness
 * checks answer false. It keeps for itself when a video and an interstitial were last requested,
 * and spaces interstitials by those times and by the games played.
 */
#include "ui/ads/AdInterface.h"

#include "core/log/Logger.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "platform/device/Device.h"

namespace nimbrel::vexmoor::ui {

using core::Loggers;
using model::Storage;
using model::VexAnalytics;
using records::RewardType;
using services::Clock;

namespace {

AdInterface instance;

// Keeps fractions, so 29.5 seconds still fall short of a limit of 30.
double SecondsSince(core::Time time) {
  return std::chrono::duration<double>(Clock::Steady().Now() - time).count();
}

}  // namespace

AdInterface& AdInterface::Instance() {
  return instance;
}

void AdInterface::ClearAdPointer() {
  // A fresh object also resets both timestamps and the first-video flag, so the next video is
  // reported as a first one again.
  instance = {};
}

AdServiceHandler* AdInterface::Handler() const {
  const Node* const globals = Node::FindByName("Globals");
  AdServiceHandler* const handler = globals ? globals->Get<AdServiceHandler>() : nullptr;
  if (!handler) Loggers::Ads.Debug("{0}", "There is no object \"Globals\" with an AdServiceHandler");
  return handler;
}

void AdInterface::InitAds() {
  if (AdServiceHandler* const handler = Handler()) handler->Init();
}

bool AdInterface::IsVideoReady() const {
  const AdServiceHandler* const handler = Handler();
  return handler && handler->IsVideoReady();
}

void AdInterface::TryToCacheNewVideo() {
  if (AdServiceHandler* const handler = Handler()) handler->TryToCacheNewVideo();
}

VideoType AdInterface::GetVideoType(RewardType rewardType) {
  switch (rewardType) {
    case RewardType::CoinVideo:
      return VideoType::CoinVideo;
    case RewardType::GemVideo:
      return VideoType::GemVideo;
    case RewardType::ConsecutiveLoginVideo:
      return VideoType::ConsecutiveLoginVideo;
    default:
      // The type only names the video in analytics here, so one of this kind still plays.
      return VideoType::Unkown;
  }
}

void AdInterface::ShowVideo(Claim claim, VideoType videoType) {
  AdServiceHandler* const handler = Handler();
  if (!handler) return;
  // Reports -1 for the first video and the seconds since the previous request for later ones. It
  // has to come before the timestamp is renewed, or the span would be about 0.
  VexAnalytics::PressStartToWatchRewardedVideo(
      describe::EnumName(videoType),
      std::exchange(_firstVideo, false) ? -1.0 : SecondsSince(_videoAdWatchedTimestamp));
  _videoAdWatchedTimestamp = Clock::Steady().Now();
  if (AdServiceHandler::OnMusic) AdServiceHandler::OnMusic(true);
  // Resets the handler's video state and timers, so it has to precede the calls below: afterwards
  // it would clear the cache timer that CacheAndTryAndPlayVideo sets.
  handler->ShowBlockingWaitScreen();
  if (handler->IsVideoReady()) {
    handler->QueueVideo(std::move(claim), videoType);
  } else {
    handler->CacheAndTryAndPlayVideo(std::move(claim), videoType);
  }
}

bool AdInterface::ShouldNotShowAdButton() const {
  return Storage::Instance().Settings->BonusChestOnlyWifi && Device::GetNetwork() != Network::Local &&
         !IsVideoReady();
}

bool AdInterface::IsInterstitialReady() {
  AdServiceHandler* const handler = Handler();
  // Asking has an effect: when none is ready, the handler tries to load one for a later call.
  return handler && handler->IsInterstitialReadyAndCacheIfNot();
}

void AdInterface::ShowInterstitial() {
  Loggers::Ads.Trace("{0}", "Show interstitial");
  // Counts from the request, whether or not an ad appears.
  _interstitialAdWatchedTimestamp = Clock::Steady().Now();
  if (AdServiceHandler* const handler = Handler()) handler->ShowInterstitial();
}

// The first condition that fails decides, and logs its reason. Reaching a limit is enough for
// these: with 60 seconds required, 59.9 refuses and 60 passes.
bool AdInterface::ShouldShowInterstitalToAccount() const {
  const auto remote = [](std::string_view key) {
    return model::VexRemoteConfig::Instance().GetValueInt(key);
  };
  const auto refuse = [](std::string_view reason) {
    Loggers::Ads.Debug("Interstital is not ready on account of {0}.", reason);
    return false;
  };
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  if (SecondsSince(_videoAdWatchedTimestamp) < remote("interstitial_video_ad_removal_time_seconds")) {
    return refuse("time since watching video ad is too short");
  }
  if (account.GamesPlayed.Get() < remote("interstitials_total_games_needed")) {
    return refuse("adplugin says we should not show");
  }
  if (SecondsSince(_interstitialAdWatchedTimestamp) < remote("interstitial_max_frequency_seconds")) {
    return refuse("time since another interstital ad is too short");
  }
  Loggers::Ads.Trace("{0}", "Check if session has played enough to show interstitial.");
  // Has to be exceeded, unlike the limits above: a requirement of 2 is met by the third game of
  // the session.
  return account.GamesPlayedThisSession > remote("interstitial_session_games_requirement");
}

}  // namespace nimbrel::vexmoor::ui
