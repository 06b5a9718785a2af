#include "scenes/matchflow/FindingGame.h"

#include <fmt/format.h>

#include "gameplay/assets/VornSpriteMapper.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "platform/draw/Drawing.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/Sequencer.h"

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

void FindingGame::KeepScreenBefore() {
  Picture screen = platform::Drawing::Capture();
  if (screen.Width > 0) _screenBefore = std::make_shared<Texture>(std::move(screen));
}

void FindingGame::OnStart() {
  GameNetworkListener::OnStart();
  ScreenBefore->Texture = std::exchange(_screenBefore, nullptr);
  ScreenBefore->Owner().SetActive(ScreenBefore->Texture != nullptr);
  ScreenBefore->Texture ? CloudsClose->Play() : PartClouds();
  _tip = Random::Range(0, 100);
  ShowNextTip();
  // The menu would only look for a new player's first match again.
  if (CancelButton) CancelButton->SetActive(!Storage::Instance().VexOnboardingState->FirstOnboardingGame());
}

void FindingGame::PartClouds() {
  ScreenBefore->Owner().SetActive(false);
  ScreenBefore->Texture = nullptr;
  CloudsPart->Play();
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
  if (!message.gameStateUpdate || message.gameStateUpdate->state == State::MATCHMAKING) return;
  const State state = message.gameStateUpdate->state;
  const bool wasLeaving = std::exchange(_hasEntered, true);
  const auto& lobby = Storage::Instance().GameStateData->LobbyState;
  if (state == State::VOTING && !(lobby && lobby->isOnboardingGame)) {
    if (!wasLeaving) Run(LeaveForVote());
  } else {
    // Also for who has looked away, and hears of the vote and its end at once.
    ChangeScene::LoadScene(state == State::START ? ChangeScene::ingame : ChangeScene::maptips, false);
  }
}

// The time for the vote runs already.
Routine FindingGame::LeaveForVote() {
  constexpr float SecondsOfJump = 1.1f, SecondsOfClouds = 0.4f;
  if (CancelButton) CancelButton->SetActive(false);
  OnPlayersTogether();
  co_await Seconds(SecondsOfJump);
  CloudsRise->Play();
  co_await Seconds(SecondsOfClouds);
  ChangeScene::LoadScene(ChangeScene::maptips, false);
}

void FindingGame::Cancel() {
  if (_hasEntered) return;
  network::FindingBase::Instance().Cancel();
}

}  // namespace nimbrel::vexmoor::scenes
