#include "scenes/menu/MainMenu.h"

#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/SocialServer.h"
#include "platform/loading/Scenes.h"
#include "platform/values/Random.h"
#include "records/servers/AccountMessages.h"
#include "scenes/common/Renewal.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/menu/MenuParty.h"
#include "scenes/rewards/ItemReward.h"
#include "scenes/shop/Shop.h"
#include "ui/Badges.h"
#include "ui/ModalDialogue.h"
#include "ui/MusicHandler.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using model::VexAnalytics;
using model::VexRemoteConfig;
using navigation::ChangeScene;
using vexmoorcore::VornConfig;

namespace {

// What the play button does.
enum Decider { Solo = 0, Team = 1, PlayerChoosesAndIsCounted = 2 };
int GetDecider() {
  return VexRemoteConfig::Instance().GetValueInt("play_button_gamemode_decider");
}

// Stars and boxes have screens of their own, where there are such things.
bool HasGacha() {
  return VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::GachaEnabled);
}

}  // namespace

void MainMenu::OnWake() {
  ui::MusicHandler::MakeOnce();
}

void MainMenu::OnStart() {
  BaseScene::OnStart();
  ForgetLobby();
  HideGameModeChoice();
  // A party that the player has come into meanwhile plays as a team.
  network::PartyModule::Instance().OnPartyChanged.Add(*this, [this] {
    HideGameModeChoice();
    ShowNotifications();
  });
  ShowAccount();
  for (const auto property : {model::PlayerProperty::Coins, model::PlayerProperty::Gems})
    model::PlayerProperties::On(property).Add(*this, [this](auto...) { ShowAccount(); });
  // What stood above may have brought an animal, or clothes that are worn already.
  platform::Scenes::OnUnloaded().Add(*this, [this](const platform::Scene&) { ShowAccount(); });
  // Letters come only when asked for, and a new player's first one brings coins.
  if (auto& server = network::SocialServer::Instance(); server.IsAuthenticated())
    server.SendRequest(core::Request(records::VexRequestTypes::Normal::GetDirectMessageInbox));
  if (HasGacha() && ui::DisplayNotification::GetNotificationCount(ui::NotificationType::Shop) > 0)
    VexAnalytics::LogSimpleEvent("shop_daily_offers_notification");
  CheckForOnboardingLogic();
  ItemReward::ShowUnseen();
  Run(WatchForSearch());
}

// Whoever begins it: the player, or the leader of the party.
Routine MainMenu::WatchForSearch() {
  do co_await EndOfFrame();
  while (!ChangeScene::IsOpen(ChangeScene::findingGame));
  FindingGame::KeepScreenBefore();
}

void MainMenu::OnFrame() {
  RenewDay();
}

void MainMenu::SuccessCallback(const core::Response& reply) {
  if (dynamic_cast<const records::AuthenticationResponse*>(&reply)) ShowNotifications();
}

// The day's free offer; new animals or, without any, those that can have their next level.
void MainMenu::ShowNotifications() {
  using Manager = ui::NotificationManager;
  using Type = ui::NotificationType;
  const auto count = [](Type type, bool counts) {
    return counts ? ui::DisplayNotification::GetNotificationCount(type) : 0;
  };
  const int unseen = count(Type::UnseenAnimals, true);
  const int offers = count(Type::Shop, HasGacha());
  // Whoever is ready can't go there.
  const network::PlayerLobbyState* const mate = network::PartyModule::Instance().GetLocalPlayer();
  const bool canGo = !mate || !mate->readyToPlay;
  if (_shopButtonHighlighted) _shopButtonHighlighted->SetActive(canGo && offers > 0);
  if (_animalButtonHighlighted) _animalButtonHighlighted->SetActive(canGo && unseen > 0);
  if (_shopNotification) Manager::CreateRedNotification("Shop", *_shopNotification, offers);
  if (!_animalNotification) return;
  Manager::CreateRedNotification("UnseenAnimals", *_animalNotification, unseen);
  Manager::CreateGreenNotification("UpgradableAnimals", *_animalNotification,
                                   count(Type::UpgradableAnimals, HasGacha() && unseen == 0), Vector3(0),
                                   Manager::Green::Normal);
}

// What a search or a match has left behind.
void MainMenu::ForgetLobby() {
  model::GameStateData& state = *Storage::Instance().GameStateData;
  if (std::exchange(state.DisconnectedWhileInMapVoting, false)) {
    VexAnalytics::LogSimpleEvent("disconnected_in_maptips");
    ui::ModalDialogue::CreateForceYes("MISC/FAILED_TO_CONNECT_HEADER", "MISC/LOST_MATCH");
  }
  state.LobbyState.reset();
}

// A new player's first match begins by itself. After some more it is time for a name.
void MainMenu::CheckForOnboardingLogic() {
  const model::OnboardingState& state = *Storage::Instance().VexOnboardingState;
  if (state.IsOnboardingCompleted()) return;
  if (state.FirstOnboardingGame()) {
    VexAnalytics::LogSimpleEvent("onboarding_request_first_game");
    GetDecider() == Team ? TryConnectGameServerTeam() : TryConnectGameServerSolo();
    // The search comes with the next frame: in this one the menu would only flash up.
    if (ChangeScene::IsOpen(ChangeScene::findingGame)) Content->Alpha = 0;
    return;
  }
  // Whoever has lost a match wants to get back to it first.
  if (!state.ShowChooseName() || network::FindingBase::Instance().CanReturnToMatch()) return;
  VexAnalytics::LogSimpleEvent("onboarding_request_choose_name");
  ChangeScene::LoadScene(ChangeScene::ChooseName, true);
}

void MainMenu::ShowAccount() {
  if (LocalPlayer) {
    LocalPlayer->SetupRenderImage(Storage::Instance().PlayerAccount->GetSelectedOutfit());
    LocalPlayer->PlayAnimation("MenuIdle");
  }
  ShowNotifications();
}

void MainMenu::GreetPlayer() {
  constexpr std::string_view clips[] = {"MenuWave", "MenuHurray", "MenuJump"};
  if (LocalPlayer) LocalPlayer->PlayAnimation(clips[static_cast<std::size_t>(Random::Range(0, 3))]);
}

void MainMenu::GoToCustomize() {
  ChangeScene::LoadScene(HasGacha() ? ChangeScene::CustomizeGacha : ChangeScene::Customize, false);
}

void MainMenu::GoToShop() {
  Shop::Open();
}

void MainMenu::OnPlayButtonPressed() {
  // Matches in the same process need no server.
  if (!FindingGame::Request && !network::SocialServer::Instance().IsConnectedSoon())
    return ui::ModalDialogue::CreateForceYes("MISC/DISCONNECTED_LABEL", "SETTINGS/CANNOT_REACH_SERVERS_BODY");
  VexAnalytics::LogSimpleEvent("request_game");
  if (network::PartyModule::Instance().HasMates()) return MenuParty::PressedPlayButtonInParty();
  const int decider = GetDecider();
  if (decider == Solo) return TryConnectGameServerSolo();
  if (decider == Team) return TryConnectGameServerTeam();
  if (ForcedGameModeChoiceContainer) ForcedGameModeChoiceContainer->SetActive(true);
}

void MainMenu::TryConnectGameServerSolo() {
  if (GetDecider() == PlayerChoosesAndIsCounted) VexAnalytics::LogSimpleEvent("chose_game_mode_solo");
  Request(VornConfig::GameModeVornSolo);
}
void MainMenu::TryConnectGameServerTeam() {
  if (GetDecider() == PlayerChoosesAndIsCounted) VexAnalytics::LogSimpleEvent("chose_game_mode_team");
  Request(VornConfig::GameModeVornTeam);
}

void MainMenu::Request(int gameMode) {
  HideGameModeChoice();
  if (network::FindingBase::TakeStartTap()) FindingGame::Start(gameMode);
}

void MainMenu::HideGameModeChoice() {
  if (ForcedGameModeChoiceContainer) ForcedGameModeChoiceContainer->SetActive(false);
}

}  // namespace nimbrel::vexmoor::scenes
