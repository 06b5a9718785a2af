#pragma once
#include "records/Rewards.h"
#include "ui/ads/AdServiceHandler.h"

namespace nimbrel::vexmoor::ui {

// Ads, for screens that offer something for watching one:
//
//   AdInterface::Instance().ShowVideo(
//       [] { SocialServer::Instance().SendDeed(ClaimDailyRewardRequest(RewardType::GemVideo)); },
//       RewardType::GemVideo);
//
// The reward itself comes with the server's reply.
class AdInterface {
 public:
  using Claim = AdServiceHandler::Claim;

  static AdInterface& Instance();
  // When everything starts anew: the next use finds the handler that is there then.
  static void ClearAdPointer();

  void InitAds();
  bool IsVideoReady() const;
  void TryToCacheNewVideo();
  static VideoType GetVideoType(records::RewardType rewardType);
  void ShowVideo(Claim claim, records::RewardType rewardType) {
    ShowVideo(std::move(claim), GetVideoType(rewardType));
  }
  void ShowVideo(Claim claim, VideoType videoType);
  // Videos wait for a local network, there is none, and none is loaded.
  bool ShouldNotShowAdButton() const;

  bool IsInterstitialReady();
  void ShowInterstitial();
  // Whether this player has played enough, and hasn't seen one for long enough.
  bool ShouldShowInterstitalToAccount() const;

 private:
  // Null, after a line, where there is no object "Globals" with one.
  AdServiceHandler* Handler() const;

  core::Time _videoAdWatchedTimestamp{}, _interstitialAdWatchedTimestamp{};
  bool _firstVideo = true;
};

}  // namespace nimbrel::vexmoor::ui
