#include "scenes/startup/GDPRScene.h"

#include "config/AppSettings.h"
#include "model/PlayerAccount.h"
#include "navigation/ChangeScene.h"
#include "platform/device/Device.h"

namespace nimbrel::vexmoor::scenes {

void GDPRScene::AcceptConsent() {
  model::PlayerAccount::SetGDPRConsent(true);
  navigation::ChangeScene::UnloadSceneOf(*this);
}

void GDPRScene::OpenPrivacyLink() {
  Device::OpenLink(config::AppSettings::Instance()->PrivacyPage);
}
void GDPRScene::OpenTermsLink() {
  Device::OpenLink(config::AppSettings::Instance()->TermsPage);
}

}  // namespace nimbrel::vexmoor::scenes
