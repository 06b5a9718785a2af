#include "scenes/menu/LinkDevice.h"

#include "model/Storage.h"
#include "network/SocialServer.h"
#include "platform/objects/Time.h"
#include "records/servers/AccountMessages.h"
#include "services/GameService.h"
#include "ui/ModalDialogue.h"
#include "ui/TextInput.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::SocialServer;
using Secure = records::VexRequestTypes::Secure;
using ui::MobileKeyboardController;

namespace {

// As the server numbers them.
int PlatformCode() {
  return Device::Kind == Platform::Android ? 1 : Device::Kind == Platform::IPhone ? 0 : -1;
}

bool IsReplyTo(const core::Response& reply, Secure request) {
  return reply.RequestType == static_cast<int>(request);
}

}  // namespace

void LinkDevice::OnStart() {
  BaseScene::OnStart();
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const bool isApple = Device::Kind == Platform::IPhone;
  const bool isLinkedHere = isApple ? account.SetBackEndAppleId : account.SetBackEndGoogleId;
  const bool isLinkedElsewhere = isApple ? account.SetBackEndGoogleId : account.SetBackEndAppleId;
  if (!Device::IsMobile()) {
    CloseWith("SETTINGS/LINK_DEVICE", services::GameService::OnlyOnPhones);
  } else if (!isLinkedHere) {
    CloseWith(
        "MISC/ERROR_HEADER", "SETTINGS/SIGN_IN_WITH_SERVICE_FIRST_BODY",
        Localisation::Translate(isApple ? "MISC/APPLE_GAME_CENTER_TITLE" : "MISC/GOOGLE_PLAY_GAMES_TITLE"));
  } else if (isLinkedElsewhere) {
    CloseWith("SETTINGS/ALREADY_LINKED_HEADER", "SETTINGS/ALREADY_LINKED_BODY");
  }
}

void LinkDevice::Close() {
  Owner().Destroy();
}

void LinkDevice::CloseWith(std::string_view headerTerm, std::string_view bodyTerm,
                           const std::string& service) {
  Close();
  ui::ModalDialogue::CreateForceYes(headerTerm, bodyTerm, nullptr, {}, {{"SERVICE", service}});
}

void LinkDevice::Show(const Handle<Node>& panel) {
  for (const Handle<Node>& one :
       {RootPanel, LinkApple, LinkGoogle, LinkCode, LinkEnterCode, LinkSamePlatform})
    one->SetActive(one == panel);
}

void LinkDevice::ThisIsTheOldDevice() {
  Show(Device::Kind == Platform::IPhone ? LinkGoogle : LinkApple);
}

void LinkDevice::ShowHowToReconnectSameDevicePopup() {
  Show(LinkSamePlatform);
  LinkSamePlatformText->SetTerm(Device::Kind == Platform::IPhone ? "SETTINGS/MULTIPLE_IOS_DESCRIPTION"
                                                                 : "SETTINGS/MULTIPLE_ANDROID_DESCRIPTION");
}

// --- the old device

std::string LinkDevice::FormatCode(const std::string& code) {
  return code.substr(0, 4) + " " + code.substr(4, 4) + " " + code.substr(8, 4);
}

void LinkDevice::GetCode() {
  ShowCode("", 120);
  Show(LinkCode);
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  SocialServer::Instance().PostSecureRequest(
      records::StartLinkDeviceRequest(account.GetPlayerId(), account.GetAuthToken(), PlatformCode()),
      [page = Handle(this)](const core::HttpReply&) {
        if (page) page->CloseWith("MISC/ERROR_HEADER", "SETTINGS/CANNOT_REACH_SERVERS_BODY");
      });
}

// Empty while it is on its way.
void LinkDevice::ShowCode(const std::string& code, int seconds) {
  CodeLabel->Text = code;
  _timeRemaining = static_cast<float>(seconds);
  ShowTime();
  TimeRemaining->Owner().SetActive(!code.empty());
  WaitingForCode->SetActive(code.empty());
}

void LinkDevice::OnFrame() {
  if (!_receivedCode) return;
  _timeRemaining -= Time::Frame();
  if (_timeRemaining > 0) return ShowTime();
  _receivedCode = false;
  CloseWith("MISC/ERROR_HEADER", "SETTINGS/TIMES_UP_TRY_AGAIN_BODY");
}

void LinkDevice::ShowTime() {
  const int seconds = static_cast<int>(_timeRemaining);
  TimeRemaining->SetParameterValue("MINUTES", std::to_string(seconds / 60));
  TimeRemaining->SetParameterValue("SECONDS", std::to_string(seconds % 60));
}

// --- the new one

void LinkDevice::PressedCodeInput() {
  if (!CodeInput->Interactable) return;
  const auto write = [field = CodeInput](const std::string& text) {
    if (field) field->SetText(ui::InputChecker::SanitizeUsername(text));
  };
  MobileKeyboardController::OpenKeyboard(*CodeInput, write, write, write);
}

void LinkDevice::EnteredCode() {
  const std::string code = CodeInput->Text();
  if (code.size() != RequiredCodeLength || !CodeInput->Interactable) return;
  CodeInput->Interactable = false;
  services::GameService::Instance().GetIdForRegistration(
      [page = Handle(this), code](const std::optional<std::string>& id) {
        const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
        records::CompleteLinkDeviceRequest request(account.GetPlayerId(), account.GetAuthToken());
        request.Platform = PlatformCode();
        request.Token = code;
        request.GoogleRefreshToken = id;
        SocialServer::Instance().PostSecureRequest(request, [page](const core::HttpReply&) {
          if (!page) return;
          page->CodeInput->Interactable = true;
          ui::ModalDialogue::CreateForceYes("MISC/ERROR_HEADER", "SETTINGS/CANNOT_REACH_SERVERS_BODY");
        });
      });
}

// --- what the server says; its refusals have dialogues of their own

void LinkDevice::SuccessCallback(const core::Response& reply) {
  const auto* const start = dynamic_cast<const records::StartLinkDeviceResponse*>(&reply);
  if (!start || start->TokenToDisplay.size() < RequiredCodeLength) return;
  ShowCode(FormatCode(start->TokenToDisplay), start->SecondsRemaining);
  _receivedCode = true;
}

void LinkDevice::ErrorCallback(const core::Response& reply) {
  if (IsReplyTo(reply, Secure::StartDeviceLink)) Close();
  if (IsReplyTo(reply, Secure::CompleteDeviceLink)) CodeInput->Interactable = true;
}

}  // namespace nimbrel::vexmoor::scenes
