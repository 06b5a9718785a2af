#include "scenes/common/AdInfoOverlay.h"

#include "navigation/ChangeScene.h"
#include "platform/device/Log.h"
#include "platform/device/Preferences.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using ui::VideoType;

void AdInfoOverlay::OnStart() {
  Active = true;
  const VideoType type = Info.RewardType;
  const std::size_t entry = type == VideoType::XpBoostVideo ? 0
                            : type == VideoType::CoinVideo  ? 1
                            : type == VideoType::GemVideo   ? 2
                                                            : RewardImages.size();
  if (entry >= RewardImages.size() || entry >= RewardDescriptions.size()) {
    Log::Warning("Trying to show ad popup but cant find image for reward.");
    return OnPressWatchAd();
  }
  RewardImage->Sprite = RewardImages[entry];
  RewardDescription->SetTerm(RewardDescriptions[entry]);
  if (LocalizationParams* const numbers = RewardDescription->Owner().Get<LocalizationParams>()) {
    numbers->SetParameterValue("ADDITIONALINFO1", std::to_string(Info.AdditionalInfo[0]));
    numbers->SetParameterValue("ADDITIONALINFO2", std::to_string(Info.AdditionalInfo[1]));
  }
}

void AdInfoOverlay::OnPressWatchAd() {
  ui::AdInterface::Instance().ShowVideo(Info.Request, Info.RewardType);
  Close(Info.OnWatch);
}

void AdInfoOverlay::OnPressNo() {
  Close(Info.OnDecline);
}

void AdInfoOverlay::OnPressToggle() {
  DontShowAgainToggle->SetSwitch(!DontShowAgainToggle->IsSwitchOn());
  DontShowAgainMark->SetActive(DontShowAgainToggle->IsSwitchOn());
}

void AdInfoOverlay::Close(const std::function<void()>& then) {
  const auto call = then;
  Preferences::SetInt("SkipAdPopup", DontShowAgainToggle->IsSwitchOn());
  Info = {};
  navigation::ChangeScene::UnloadSceneOf(*this);
  if (call) call();
}

}  // namespace nimbrel::vexmoor::scenes
