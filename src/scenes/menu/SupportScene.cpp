#include "scenes/menu/SupportScene.h"

#include "config/AppSettings.h"
#include "model/Storage.h"
#include "network/SocialServer.h"
#include "platform/device/Device.h"
#include "platform/ui/Localisation.h"
#include "records/servers/AccountMessages.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;

void SupportScene::OnWake() {
  version->Text = Device::AppVersion;
  supportCodeCopiedBubble->SetActive(false);
}

void SupportScene::OnStart() {
  BaseScene::OnStart();
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  supportCodeText->Text = account.GetSupportCode();
  if (!account.GetSupportCode().empty()) return;
  copyCode->SetIsInteractable(false);
  supportCodeText->Text = Localisation::Translate("NAME/WAIT");
  network::SocialServer::Instance().PostSecureRequest(
      records::GetSupportCodeRequest(account.GetPlayerId(), account.GetAuthToken()),
      [page = Handle(this)](const core::HttpReply&) {
        if (page) page->supportCodeText->Text = Localisation::Translate("MISC/DISCONNECTED_LABEL");
      });
}

void SupportScene::SuccessCallback(const core::Response& reply) {
  const auto* const code = dynamic_cast<const records::GetSupportCodeResponse*>(&reply);
  if (!code) return;
  supportCodeText->Text = code->supportCode;
  copyCode->SetIsInteractable(true);
}

void SupportScene::BUTTON_CopySupportCode() {
  Device::SetClipboard(Storage::Instance().PlayerAccount->GetSupportCode());
  supportCodeCopiedBubble->SetActive(true);
}

void SupportScene::NeedHelp() {
  Device::OpenLink(config::AppSettings::Instance()->HelpPage);
}

void SupportScene::OnFeedbackButtonPressed() {
  Device::OpenLink(config::AppSettings::Instance()->CommunityLink);
}

}  // namespace nimbrel::vexmoor::scenes
