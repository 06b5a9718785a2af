#include "scenes/menu/MainMenu.h"

#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "platform/tween/Random.h"
#include "scenes/matchflow/FindingGame.h"
#include "services/Clock.h"
#include "ui/MusicHandler.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using model::VexAnalytics;
using model::VexRemoteConfig;
using vexmoorcore::VornConfig;

namespace {

// What the play button does.
enum Decider { Solo = 0, Team = 1, PlayerChoosesAndIsCounted = 2 };
int GetDecider() {
  return VexRemoteConfig::Instance().GetValueInt("play_button_gamemode_decider");
}

}  // namespace

void MainMenu::OnWake() {
  ui::MusicHandler::MakeOnce();
}

void MainMenu::OnStart() {
  BaseScene::OnStart();
  Storage::Instance().GameStateData->LobbyState.reset();
  HideGameModeChoice();
  ShowAccount();
  for (const auto property :
       {model::PlayerProperty::Coins, model::PlayerProperty::Gems, model::PlayerProperty::Username})
    model::PlayerProperties::On(property).Add(*this, [this](auto...) { ShowAccount(); });
}

void MainMenu::ShowAccount() {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const auto show = [](const Handle<Label>& label, const std::string& text) {
    if (label) label->Text = text;
  };
  show(Username, account.GetUsername());
  show(Level, std::to_string(account.GetLevel()));
  show(Coins, std::to_string(account.SoftCurrency));
  show(Gems, std::to_string(account.HardCurrency));
  show(Crowns, std::to_string(account.GetTotalProgressionRating()));
  show(AnimalLevel, std::to_string(account.GetAvatarLevel() + 1));
  if (LocalPlayer) {
    LocalPlayer->SetupRenderImage(account.GetSelectedOutfit());
    LocalPlayer->PlayAnimation("MenuIdle");
  }
}

void MainMenu::GreetPlayer() {
  constexpr std::string_view clips[] = {"MenuWave", "MenuCheer", "MenuJump"};
  if (LocalPlayer) LocalPlayer->PlayAnimation(clips[static_cast<std::size_t>(Random::Range(0, 3))]);
}

void MainMenu::OnPlayButtonPressed() {
  VexAnalytics::LogSimpleEvent("request_game");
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
  // Two quick taps mean one match.
  core::Time& last = Storage::Instance().PlayerAccount->LastStartGameClickTime;
  const core::Time now = services::Clock::Now();
  if (now <= last + std::chrono::seconds(1)) return;
  last = now;
  FindingGame::Start(gameMode);
}

void MainMenu::HideGameModeChoice() {
  if (ForcedGameModeChoiceContainer) ForcedGameModeChoiceContainer->SetActive(false);
}

}  // namespace nimbrel::vexmoor::scenes
