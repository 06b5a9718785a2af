/*
 * Offers a rewarded video for gems and keeps the button in step with what can be watched now.
 * Refresh chooses between the button and the text in its place; it runs at the start, when a video
 * is ready, after a sign-in and after the answer to a claim. The claim goes to the server, and the
 * gems fly when its success comes back.
 */
#include "scenes/shop/GemVideo.h"

#include "gameplay/assets/VornSpriteMapper.h"
#include "model/GemVideos.h"
#include "model/Storage.h"
#include "network/SocialServer.h"
#include "platform/ui/Localisation.h"
#include "records/servers/ShopMessages.h"
#include "ui/VornButton.h"
#include "ui/ads/AdInterface.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using records::RewardType;

static bool IsVideoReward(const core::Response& reply) {
  return reply.RequestType == static_cast<int>(records::VexRequestTypes::Normal::ClaimDailyReward);
}

void GemVideo::OnStart() {
  BaseScene::OnStart();
  ui::AdServiceHandler::OnVideoReady.Add(*this, [this] { Refresh(); });
  ui::AdInterface::Instance().TryToCacheNewVideo();
  Refresh();
}

void GemVideo::Refresh() {
  const std::string& today = Storage::Instance().PlayerAccount->GachaOffers.dailyKey;
  // Without a key for the day, as an empty one, nothing counts as over, and the ads alone decide.
  const bool isOver = !today.empty() && !model::GemVideos::Of(today).HasMore();
  // Another network means another sign-in, after which this is looked at again.
  const bool canWatch = !isOver && !ui::AdInterface::Instance().ShouldNotShowAdButton();
  _button->Owner().SetActive(canWatch);
  _comeBackTomorrow->SetActive(!canWatch);
  // A spent day goes first: it gives the term for tomorrow even when the ads can't be shown
  // either.
  _comeBackTomorrow->GetBelow<Localize>(true)->SetTerm(isOver ? "SHOP/TOMORROW"
                                                              : "SETTINGS/VIDEOS_OVER_WIFI");
}

void GemVideo::ShowRewardedVideo() {
  ui::AdInterface::Instance().ShowVideo(
      [] {
        network::SocialServer::Instance().SendDeed(records::ClaimDailyRewardRequest(RewardType::GemVideo));
      },
      RewardType::GemVideo);
}

void GemVideo::SuccessCallback(const core::Response& reply) {
  if (reply.RequestType == static_cast<int>(records::VexRequestTypes::Normal::Autentication)) Refresh();
  if (!IsVideoReward(reply)) return;
  spriteMapper->CreateGemJuice(*_particleSource, _particleTarget.Get());
  Refresh();
}

void GemVideo::ErrorCallback(const core::Response& reply) {
  // A refused claim may mean that the state has changed, so the button is looked at again, without
  // flying gems.
  if (IsVideoReward(reply)) Refresh();
}

}  // namespace nimbrel::vexmoor::scenes
