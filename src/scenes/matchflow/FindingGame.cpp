#include "scenes/matchflow/FindingGame.h"

#include <fmt/format.h>

#include "gameplay/assets/VornSpriteMapper.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using navigation::ChangeScene;

void FindingGame::Start(int gameMode) {
  if (!Request) {
    return network::FindingBase::Instance().StartConnectToGameServer(records::GetGameServerRequest(gameMode));
  }
  if (!ChangeScene::LoadScene(ChangeScene::findingGame, false)) return;
  Storage::Instance().GameStateData->LobbyState.reset();
  Request(gameMode);
}

void FindingGame::OnStart() {
  GameNetworkListener::OnStart();
  // Until the result or the menu says something else: every way out of a match ends there.
  network::PartyModule::Instance().PlayerChangedBubbleState(netplay::partyserver::PlayerState::IN_GAME);
  _tip = Random::Range(0, 100);
  ShowNextTip();
  // The menu would only look for a new player's first match again.
  if (CancelButton) CancelButton->SetActive(!Storage::Instance().VexOnboardingState->FirstOnboardingGame());
}

void FindingGame::ShowNextTip() {
  _tipLeft = SecondsForTip;
  if (!SpriteMapper || SpriteMapper->Tips.empty()) return;
  const gameplay::Tip& tip = SpriteMapper->Tips[static_cast<std::size_t>(++_tip) % SpriteMapper->Tips.size()];
  if (Tip) Tip->SetTerm(tip.LocalizedTerm);
  if (TipIcon) TipIcon->Sprite = tip.Icon;
}

void FindingGame::OnFrame() {
  _tipLeft -= Time::Frame();
  if (_tipLeft <= 0) ShowNextTip();
  const network::FindingBase& search = network::FindingBase::Instance();
  const int players = search.PlayersFound;
  if (players != _shownPlayers) {
    _shownPlayers = players;
    if (Players) Players->Text = players > 0 ? fmt::format("{0}/{1}", players, search.PlayersWanted) : "";
    if (State) State->SetTerm(players > 0 ? "MATCHMAKING/GATHERING" : "MATCHMAKING/SEARCHING");
  }
}

void FindingGame::GameServerCallback(const network::GameServerMessage& message) {
  using State = netplay::gameserver::GameStateUpdate::GameState;
  if (!message.gameStateUpdate || message.gameStateUpdate->state == State::MATCHMAKING || _hasEntered) return;
  _hasEntered = true;
  const bool isRunning = message.gameStateUpdate->state == State::START;
  ChangeScene::LoadScene(isRunning ? ChangeScene::ingame : ChangeScene::maptips, false);
}

void FindingGame::Cancel() {
  if (_hasEntered) return;
  network::FindingBase::Instance().Cancel();
}

}  // namespace nimbrel::vexmoor::scenes
