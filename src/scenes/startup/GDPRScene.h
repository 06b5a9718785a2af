#pragma once
#include "navigation/BaseScene.h"

namespace nimbrel::vexmoor::scenes {

// Asks a new player for consent to the use of data. The loading screen below waits for it.
class GDPRScene : public navigation::BaseScene {
 public:
  void AcceptConsent();
  void OpenPrivacyLink();
  void OpenTermsLink();

  static constexpr auto Fields() { return describe::List(); }
  static constexpr auto Operations() {
    return std::tuple(Operation("AcceptConsent", &GDPRScene::AcceptConsent),
                      Operation("OpenPrivacyLink", &GDPRScene::OpenPrivacyLink),
                      Operation("OpenTermsLink", &GDPRScene::OpenTermsLink));
  }
};

}  // namespace nimbrel::vexmoor::scenes
