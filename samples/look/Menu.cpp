#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "netplay/match/MatchPlayers.h"
#include "samples/look/Example.h"
#include "scenes/startup/LoadingScene.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;

void FillAccount() {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  account.SetUsername("Marigold");
  account.SoftCurrency = 1250;
  account.HardCurrency = 85;
  account.SetLevel(7, false);
  account.SetProgressionRating(1000, 64);
  account.GachaOffers.offerState.Add("free", {10000, false, 0, 3, "free"});
  account.Gacha[1000] = {12, 0};
}

const Example loading(
    "loadingassets", [] { scenes::LoadingScene::SignsIn = false; },
    [] {
      if (auto* scene = Node::FindComponent<scenes::LoadingScene>()) scene->Bar->SetFillAmount(0.6f);
    });
const Example menu("mainmenu", FillAccount);
const Example finding("findinggame", FillAccount);

const Example result("postgame", [] {
  FillAccount();
  model::GameStateData& state = *Storage::Instance().GameStateData;
  state.CreateNewGameSession(1, vexmoorcore::VornConfig::GameModeVornTeam, 4, false);
  netplay::gameserver::LobbyState lobby;
  for (int i = 0; i < 3; ++i) {
    auto& player = lobby.players.emplace_back();
    player.identity = i;
    player.playerId = i == 0 ? "me" : "p" + std::to_string(i);
    player.username = i == 0 ? "Marigold" : i == 1 ? "Bramble" : "Pip";
    player.avatar = 1000 + 3 * i;
  }
  vexmoorcore::GameOverEvent event;
  event.TeamPlacement = 1;
  event.MainPlayerScore = vexmoorcore::PlayerScore{840, 3, 120, 1};
  event.MainPlayerProgressionPathRatingCompletionGains = 2;
  event.MainPlayerProgressionPathRatingKillsGains = 3;
  event.MainPlayerProgressionPathRatingPlacementGains = 6;
  if (!state.GameSession) return;
  netplay::CreatePlayers(*state.GameSession, lobby, "me", false);
  state.Result = {event, state.GameSession->GetPlayersInTeam(0)};
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
