#pragma once
#include <array>

#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"
#include "ui/ads/AdInterface.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

struct AdInfoData {
  ui::AdInterface::Claim Request;
  ui::VideoType RewardType = ui::VideoType::Unkown;
  std::array<int, 2> AdditionalInfo{};  // numbers of the description
  std::function<void()> OnWatch, OnDecline;
};

// Asks the player before a video: what it brings, and whether to watch it. Whoever opens the screen sets Info
// first.
class AdInfoOverlay : public Component {
 public:
  static inline AdInfoData Info;
  static inline bool Active = false;

  Handle<ui::VornButton> DontShowAgainToggle;  // a switch
  Handle<Node> DontShowAgainMark;
  Handle<Image> RewardImage;
  Handle<Localize> RewardDescription;
  // Of experience, coins, gems.
  std::vector<std::shared_ptr<Sprite>> RewardImages;
  std::vector<std::string> RewardDescriptions;  // terms

  void OnStart() override;
  void OnDestroy() override { Active = false; }
  void OnPressWatchAd();
  void OnPressNo();
  void OnPressToggle();

  static constexpr auto Fields() {
    using S = AdInfoOverlay;
    using describe::Field;
    return describe::List(
        Field("DontShowAgainToggle", &S::DontShowAgainToggle),
        Field("DontShowAgainMark", &S::DontShowAgainMark), Field("RewardImage", &S::RewardImage),
        Field("RewardDescription", &S::RewardDescription), Field("RewardImages", &S::RewardImages),
        Field("RewardDescriptions", &S::RewardDescriptions));
  }
  static constexpr auto Operations() {
    using S = AdInfoOverlay;
    return std::tuple(Operation("OnPressWatchAd", &S::OnPressWatchAd), Operation("OnPressNo", &S::OnPressNo),
                      Operation("OnPressToggle", &S::OnPressToggle));
  }

 private:
  void Close(const std::function<void()>& then);
};

}  // namespace nimbrel::vexmoor::scenes
