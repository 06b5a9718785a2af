#include "config/Config.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/match/ShownMatch.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "netplay/match/MatchPlayers.h"
#include "platform/objects/Node.h"
#include "records/servers/ProgressMessages.h"
#include "samples/look/Example.h"
#include "samples/look/MatchExamples.h"
#include "scenes/matchflow/PostGameScene.h"

namespace nimbrel::vexmoor::look {
namespace {

using model::Storage;
using platform::Node;

void Climb() {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  account.SetUsername("Marigold");
  account.SoftCurrency = 1250;
  account.SetLevel(7, false);
  account.SetExperience(48);
  account.SetProgressionRating(1000, 52);
  account.ClaimedProgressionPathSteps = {2, 3, 4};
  account.RequestedProgressionPathStatus();
}

const Example path("progression", Climb);
const Example firstSteps("progression/beginner", [] {
  Storage::Instance().PlayerAccount->SetProgressionRating(1000, 2);
  Storage::Instance().PlayerAccount->RequestedProgressionPathStatus();
});
const Example profile("playerprofile", Climb);

std::vector<records::Quest> Quests(int one, int two, int three) {
  std::vector<records::Quest::Progression> progressions;
  for (const auto& [id, progress] : {std::pair(1, one), std::pair(2, two), std::pair(5, three)}) {
    if (progress < 0) continue;
    auto& progression = progressions.emplace_back(id, 0, 1);
    progression.goalProgress[0].progress = progress;
    progression.state = records::Quest::State::InProgress;
  }
  return records::CreateQuests(config::Config::Instance()->QuestConfig, progressions);
}

void FinishMatch() {
  Climb();
  model::GameStateData& state = *Storage::Instance().GameStateData;
  state.CreateNewGameSession(1, vexmoorcore::VornConfig::GameModeVornTeam, 4, false);
  if (!state.GameSession) return;
  state.Settings.CurrentGameMode = vexmoorcore::VornConfig::GameModeVornTeam;
  netplay::gameserver::LobbyState& lobby = state.LobbyState.emplace();
  const char* const names[] = {"Marigold", "Bramble", "Pip"};
  for (int i = 0; i < 3; ++i) {
    auto& player = lobby.players.emplace_back();
    player.identity = i;
    player.playerId = i == 0 ? "me" : names[i];
    player.username = names[i];
    player.avatar = 1000 + 3 * i;
    player.level = 7 + 4 * i;
    player.progressionRating = 52 + 70 * i;
  }
  vexmoorcore::GameOverEvent event;
  event.TeamPlacement = 1;
  event.MainPlayerScore = vexmoorcore::PlayerScore{84, 3, 12, 1};
  event.TeamScore = vexmoorcore::PlayerScore{190, 7, 31, 4};
  event.MainPlayerProgressionPathRatingCompletionGains = 1;
  event.MainPlayerProgressionPathRatingKillsGains = 3;
  event.MainPlayerProgressionPathRatingPlacementGains = 6;
  event.MainPlayerProgressionPathRatingTotal = 62;
  netplay::CreatePlayers(*state.GameSession, lobby, "me", false);
  gameplay::ShownMatch::LocalPlayerId = 0;
  state.Result = {event, state.GameSession->GetPlayersInTeam(0)};
  Storage::Instance().PlayerAccount->SetQuests(Quests(1, -1, 2));
}

void Pass(double seconds) {
  for (double passed = 0; passed < seconds; passed += 1.0 / 32) PassFrame();
}

// With the crowns' bar so far on its way.
const Example crowns("postgame/crowns", FinishMatch, [] { Pass(2.2); });
const Example lastLeague("postgame/last", FinishMatch, [] {
  const int last = config::Config::Instance()->AwardConfig->ProgressionPath.Steps.back().RatingRequired;
  if (auto* const crowns = Node::FindComponent<scenes::ProgressionPathPostGame>()) {
    crowns->StopRoutines();
    crowns->Show(last - 3, {1, 2, 3}, false, {});
  }
  Pass(3.5);
});
void CloseCrowns(const std::vector<records::Quest>& quests) {
  if (auto* const crowns = Node::FindComponent<scenes::ProgressionPathPostGame>()) crowns->Close();
  Storage::Instance().PlayerAccount->SetQuests(quests);
  navigation::BaseScene::Tell(records::GetQuestsResponse());
  Pass(2.5);
}
const Example result("postgame", FinishMatch, [] { CloseCrowns(Quests(2, 0, 5)); });
const Example manyQuests("postgame/quests", FinishMatch, [] {
  std::vector<records::Quest> quests;
  for (int i = 0; i < 3; ++i) std::ranges::copy(Quests(i, 1, 2 + i), std::back_inserter(quests));
  CloseCrowns(quests);
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
