#include "scenes/menu/SettingsGeneral.h"

#include "config/AppSettings.h"
#include "config/Config.h"
#include "core/log/Logger.h"
#include "model/VexAnalytics.h"
#include "network/SocialServer.h"
#include "platform/device/Device.h"
#include "platform/loading/SceneFiles.h"
#include "records/servers/AccountMessages.h"
#include "services/GameService.h"
#include "ui/FloatingText.h"
#include "ui/ModalDialogue.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using core::Loggers;
using model::Storage;
using network::SocialServer;
using services::GameService;

void SettingsGeneral::OnStart() {
  BaseScene::OnStart();
  SettingsSwitch::HasServerToKnow = false;
  AppVersion->Text = "Vexmoor\n" + Device::AppVersion;
  UpdateGameCenterButtonText();
  UpdateStates();
  ShowName();
}

void SettingsGeneral::OnDestroy() {
  TellServer();
  BaseScene::OnDestroy();
}

void SettingsGeneral::TellServer() {
  if (std::exchange(_uploadLanguage, false))
    SocialServer::Instance().SendChoice(records::SetLanguageRequest(Localisation::CurrentLanguage()));
  if (!std::exchange(SettingsSwitch::HasServerToKnow, false)) return;
  const model::Settings& settings = *Storage::Instance().Settings;
  records::UpdateSettingsRequest request;
  request.GameInvites = settings.GameInviteNotificationsEnabled;
  request.FriendRequests = settings.FriendRequestNotificationsEnabled;
  request.GeneralUpdates = settings.NotificationsEnabled;
  request.ClanUpdates = settings.ClanMOTD;
  SocialServer::Instance().SendChoice(request);
}

// --- switches

void SettingsGeneral::UpdateStates() {
  const model::Settings& settings = *Storage::Instance().Settings;
  soundAndMusic->SetSwitch(settings.GetSoundEnabled());
  FriendRequest->SetSwitch(settings.FriendRequestNotificationsEnabled);
  GameInvite->SetSwitch(settings.GameInviteNotificationsEnabled);
  Quests->SetSwitch(settings.DailyChallengeNotificationsEnabled);
  Chat->SetSwitch(settings.ChatEnabled);
  NetworkDebugging->SetSwitch(settings.NetworkDebugging);
  BonusChest->SetSwitch(settings.BonusChestOnlyWifi);
}

void SettingsGeneral::ToggleSound() {
  model::Settings& settings = *Storage::Instance().Settings;
  const bool wasOn = settings.GetSoundEnabled();
  Loggers::Game.Info("Toggling sound, old val {0}", wasOn ? "True" : "False");
  settings.SetSoundEnabled(!wasOn);
  UpdateStates();
}

// Reminders are among the news: without these there are none, and whoever wants them wants both.
void SettingsNotefications::ToggleTimerReminders() {
  const model::Settings& settings = *Storage::Instance().Settings;
  const bool hasNews = settings.NotificationsEnabled;
  if (!hasNews) SettingsSwitch::Toggle<&model::Settings::NotificationsEnabled>();
  if (hasNews || !settings.ArenaNotificationsEnabled)
    SettingsSwitch::Toggle<&model::Settings::ArenaNotificationsEnabled>();
  ShowStates();
}

void SettingsNotefications::ShowStates() {
  const model::Settings& settings = *Storage::Instance().Settings;
  const auto show = [](const Handle<Localize>& text, bool isOn) {
    if (!text) return;  // a page needn't have all
    text->SetTerm(isOn ? "SETTINGS/ON" : "SETTINGS/OFF");
    if (auto* const row = text->Owner().GetInParents<ui::VornButton>()) row->SetSwitch(isOn);
  };
  show(GameInviteText, settings.GameInviteNotificationsEnabled);
  show(FriendRequestText, settings.FriendRequestNotificationsEnabled);
  show(TimersText, settings.NotificationsEnabled && settings.ArenaNotificationsEnabled);
  show(GeneralUpatesText, settings.NotificationsEnabled);
  show(GameInvitesIngameText, settings.DropdownDuringGameplay);
}

// --- name and language

void SettingsGeneral::ShowName() {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  PlayerName->Text = account.GetUsername();
  PlayerNameCode->Text = "#" + std::to_string(account.GetUsernameCode());
}

void SettingsGeneral::SuccessCallback(const core::Response& reply) {
  if (!dynamic_cast<const records::ChangeUsernameResponse*>(&reply)) return;
  Storage::Instance().PlayerAccount->HaveFreeNameChange = false;
  ChangeNamePopup->Owner().SetActive(false);
  ShowName();
  model::VexAnalytics::LogSimpleEvent("set_username");
}

void SettingsGeneral::ErrorCallback(const core::Response& reply) {
  if (dynamic_cast<const records::ChangeUsernameResponse*>(&reply))
    ChangeNamePopup->SetServerErrorFeedback(reply);
}

void SettingsGeneral::ChangeLanguage(int step) {
  std::vector<std::string> names;
  for (const platform::Language& language : Localisation::Languages())
    if (language.IsEnabled) names.push_back(language.Name);
  if (names.empty()) return;
  const int count = static_cast<int>(names.size());
  const auto current = std::find(names.begin(), names.end(), Localisation::CurrentLanguage());
  const int from = current != names.end() ? static_cast<int>(current - names.begin()) : step > 0 ? -1 : count;
  Localisation::SetLanguage(names[static_cast<std::size_t>((from + step + count) % count)]);
  config::Config::OnLanguageChange();
  UpdateGameCenterButtonText();
  SocialServer::Instance().KeepChoice(records::SetLanguageRequest(Localisation::CurrentLanguage()));
  _uploadLanguage = true;
}

// --- the phone's game service

void SettingsGeneral::OnPause(bool paused) {
  paused ? TellServer() : UpdateGameCenterButtonText();
}

void SettingsGeneral::UpdateGameCenterButtonText() {
  if (Device::Kind == Platform::IPhone) GamecenterIcon->Sprite = AppleIcon;
  if (Device::Kind == Platform::Other) GamecenterIcon->Sprite = TransparentIcon;
  const bool isSignedIn = GameService::Instance().IsValid();
  GamecenterButtonText->SetTerm(isSignedIn           ? "SETTINGS/CONNECTED_LABEL"
                                : Device::IsMobile() ? "SETTINGS/DISCONNECTED_LABEL"
                                                     : GameService::OnlyOnPhones);
  // An iPhone's player signs out in the phone's own settings.
  GamecenterObject->SetIsInteractable(!(isSignedIn && Device::Kind == Platform::IPhone));
}

void SettingsGeneral::ConnectGameCenter() {
  GameService& service = GameService::Instance();
  const bool wasSignedIn = service.IsValid();
  if (wasSignedIn || service.IsInvalidated()) {
    Loggers::GameServices.Info("{0}", wasSignedIn ? "Already linked" : "Can't link, invalidated service");
    service.Logout();
    const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
    SocialServer::Instance().PostSecureRequest(
        records::RemovePlayServicesRequest(account.GetPlayerId(), account.GetAuthToken()));
    if (wasSignedIn || !Device::IsMobile()) return UpdateGameCenterButtonText();
  } else if (!Device::IsMobile()) {
    Loggers::GameServices.Info("Invalid platform {0}", Device::PlatformName());
    return ui::ModalDialogue::CreateForceYes("SETTINGS/GAME_SERVICE", GameService::OnlyOnPhones);
  }
  LinkGameService();
}

void SettingsGeneral::LinkGameService() {
  Loggers::GameServices.Info("Send link message");
  GameService::Instance().GetServerAuthTokenWhenInvalid(
      [page = Handle(this)](const std::string& code) {
        model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
        records::RegisterGameServiceRequest request;
        request.PlayerId = account.GetPlayerId();
        request.AuthToken = account.GetAuthToken();
        request.GooglePlayServicesId = code;
        SocialServer::Instance().PostSecureRequest(request);
        // Taken back if the server refuses.
        (Device::Kind == Platform::IPhone ? account.SetBackEndAppleId : account.SetBackEndGoogleId) = true;
        if (page) page->UpdateGameCenterButtonText();
      },
      [] {
        ui::ModalDialogue::CreateForceYes("SETTINGS/GOOGLE_PLAY_GAMES_ERROR_HEADER",
                                          "SETTINGS/GOOGLE_PLAY_GAMES_ERROR_BODY");
      });
}

void SettingsGeneral::OpenLinkDevice() {
  if (const Node* const page = SceneFiles::Template("Menu/LinkDevice")) page->Copy(&Owner());
}

// --- help, and the end of the account

void SettingsGeneral::NeedHelp() {
  Device::OpenLink(config::AppSettings::Instance()->HelpPage);
}

void SettingsGeneral::ConfirmDeleteAccount() {
  // It would look done.
  if (!SocialServer::Instance().IsAuthenticated())
    return ui::FloatingText::CreateFloatingText("MISC/DISCONNECTED_LABEL", 2);
  SocialServer::Instance().SendRequest(core::Request(records::VexRequestTypes::Normal::ScheduleDeletion));
  CloseDeleteAccount();
}

}  // namespace nimbrel::vexmoor::scenes
