#pragma once
#include "model/Storage.h"
#include "navigation/BaseScene.h"
#include "scenes/common/ChangeName.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// Turns a switch of the settings over. The server wants to know about some of them: it is told once, when the
// settings close or the app goes to the background.
struct SettingsSwitch {
  using Settings = model::Settings;

  template <model::Setting Settings::*Which>
  static void Toggle() {
    model::Setting& setting = (*model::Storage::Instance().Settings).*Which;
    setting.Set(!setting);
    HasServerToKnow = HasServerToKnow || IsKnownToServer(Which);
  }
  static constexpr bool IsKnownToServer(model::Setting Settings::*which) {
    return which == &Settings::NotificationsEnabled ||
           which == &Settings::FriendRequestNotificationsEnabled ||
           which == &Settings::GameInviteNotificationsEnabled || which == &Settings::ClanMOTD;
  }
  static inline bool HasServerToKnow = false;
};

// The settings: what the player wants to hear and to be told, the own name and language, and how the account
// is linked to others, and ends.
class SettingsGeneral : public navigation::BaseScene {
 public:
  Handle<Label> PlayerName, PlayerNameCode, AppVersion;
  Handle<ui::VornButton> soundAndMusic, FriendRequest, GameInvite, Quests, Chat, NetworkDebugging, BonusChest;
  Handle<scenes::ChangeName> ChangeNamePopup;
  // The button for the phone's game service.
  Handle<ui::VornButton> GamecenterObject;
  Handle<Localize> GamecenterButtonText;
  Handle<Image> GamecenterIcon;
  std::shared_ptr<Sprite> AppleIcon, TransparentIcon;
  Handle<Node> confirmDeleteAccountBubble;

  void ToggleSound();
  void ChangeName() { ChangeNamePopup->Owner().SetActive(true); }
  void PrevLanguage() { ChangeLanguage(-1); }
  void NextLanguage() { ChangeLanguage(1); }
  // Signs in or out.
  void ConnectGameCenter();
  void OpenLinkDevice();
  void NeedHelp();
  void BUTTON_DeleteAccount() { confirmDeleteAccountBubble->SetActive(true); }
  void ConfirmDeleteAccount();
  void CloseDeleteAccount() { confirmDeleteAccountBubble->SetActive(false); }
  void UpdateStates();

  void OnStart() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = SettingsGeneral;
    using describe::Field;
    return describe::List(
        Field("PlayerName", &S::PlayerName), Field("PlayerNameCode", &S::PlayerNameCode),
        Field("AppVersion", &S::AppVersion), Field("soundAndMusic", &S::soundAndMusic),
        Field("FriendRequest", &S::FriendRequest), Field("GameInvite", &S::GameInvite),
        Field("Quests", &S::Quests), Field("Chat", &S::Chat), Field("NetworkDebugging", &S::NetworkDebugging),
        Field("BonusChest", &S::BonusChest), Field("ChangeNamePopup", &S::ChangeNamePopup),
        Field("GamecenterObject", &S::GamecenterObject),
        Field("GamecenterButtonText", &S::GamecenterButtonText), Field("GamecenterIcon", &S::GamecenterIcon),
        Field("AppleIcon", &S::AppleIcon), Field("TransparentIcon", &S::TransparentIcon),
        Field("confirmDeleteAccountBubble", &S::confirmDeleteAccountBubble));
  }
  static constexpr auto Operations() {
    using S = SettingsGeneral;
    using model::Settings;
    return std::tuple(
        Operation("ToggleSound", &S::ToggleSound),
        Operation("ToggleChat", &S::Toggle<&Settings::ChatEnabled>),
        Operation("ToggleNetworkDebugging", &S::Toggle<&Settings::NetworkDebugging>),
        Operation("ToggleBonusChest", &S::Toggle<&Settings::BonusChestOnlyWifi>),
        Operation("ToggleFriendRequest", &S::Toggle<&Settings::FriendRequestNotificationsEnabled>),
        Operation("ToggleGameInvites", &S::Toggle<&Settings::GameInviteNotificationsEnabled>),
        Operation("ToggleQuest", &S::Toggle<&Settings::DailyChallengeNotificationsEnabled>),
        Operation("ChangeName", &S::ChangeName), Operation("PrevLanguage", &S::PrevLanguage),
        Operation("NextLanguage", &S::NextLanguage), Operation("ConnectGameCenter", &S::ConnectGameCenter),
        Operation("OpenLinkDevice", &S::OpenLinkDevice), Operation("NeedHelp", &S::NeedHelp),
        Operation("BUTTON_DeleteAccount", &S::BUTTON_DeleteAccount),
        Operation("ConfirmDeleteAccount", &S::ConfirmDeleteAccount),
        Operation("CloseDeleteAccount", &S::CloseDeleteAccount), Operation("UpdateStates", &S::UpdateStates));
  }

 private:
  template <model::Setting model::Settings::*Which>
  void Toggle() {
    SettingsSwitch::Toggle<Which>();
    UpdateStates();
  }
  void ShowName();
  void ChangeLanguage(int step);
  void UpdateGameCenterButtonText();
  void LinkGameService();
  void TellServer();

  bool _uploadLanguage = false;
};

// The second page: all that may tell the player something, each with the word ON or OFF.
class SettingsNotefications : public Component {
 public:
  Handle<Localize> GameInviteText, FriendRequestText, TimersText, GeneralUpatesText, GameInvitesIngameText;

  void Open() { Owner().SetActive(true); }
  void Close() { Owner().SetActive(false); }

  void OnEnable() override { ShowStates(); }

  static constexpr auto Fields() {
    using S = SettingsNotefications;
    using describe::Field;
    return describe::List(
        Field("GameInviteText", &S::GameInviteText), Field("FriendRequestText", &S::FriendRequestText),
        Field("TimersText", &S::TimersText), Field("GeneralUpatesText", &S::GeneralUpatesText),
        Field("GameInvitesIngameText", &S::GameInvitesIngameText));
  }
  static constexpr auto Operations() {
    using S = SettingsNotefications;
    using model::Settings;
    return std::tuple(
        Operation("Open", &S::Open), Operation("Close", &S::Close),
        Operation("ToggleGameInvitesDropdown", &S::Toggle<&Settings::DropdownDuringGameplay>),
        Operation("ToggleGeneralNotification", &S::Toggle<&Settings::NotificationsEnabled>),
        Operation("ToggleTimerReminders", &S::ToggleTimerReminders),
        Operation("ToggleFriendRequest", &S::Toggle<&Settings::FriendRequestNotificationsEnabled>),
        Operation("ToggleGameInvites", &S::Toggle<&Settings::GameInviteNotificationsEnabled>));
  }

 private:
  template <model::Setting model::Settings::*Which>
  void Toggle() {
    SettingsSwitch::Toggle<Which>();
    ShowStates();
  }
  void ToggleTimerReminders();
  void ShowStates();
};

}  // namespace nimbrel::vexmoor::scenes
