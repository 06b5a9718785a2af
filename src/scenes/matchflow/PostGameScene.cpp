#include "scenes/matchflow/PostGameScene.h"

#include <algorithm>

#include "config/Config.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "utils/ChangeScene.h"

namespace nimbrel::vexmoor::scenes {

using gameplay::GameController;
using model::Storage;
using vexmoorcore::VornPlayer;

int PostGameScene::ClampStatsIfAnimalHasReachedMaxProgression(int rating, int most, Gains& gains) {
  if (gains.Total() < 1 || rating + gains.Total() <= most) return 0;
  const int deduction = rating + gains.Total() - most;
  int left = deduction;
  for (int* gain : {&gains.Placement, &gains.Kills, &gains.Completion}) {
    const int taken = std::min(*gain, left);
    *gain -= taken;
    left -= taken;
  }
  return deduction;
}

void PostGameScene::OnStart() {
  BaseScene::OnStart();
  model::GameStateData& state = *Storage::Instance().GameStateData;
  state.LobbyState.reset();
  if (!state.Result) return;
  const vexmoorcore::GameOverEvent& event = state.Result->Event;
  ShowTeam(state.Result->MyTeam, event.TeamPlacement);
  ShowScore(event);
  if (!Placement) return;
  Placement->Owner().SetActive(event.TeamPlacement >= 0);
  if (event.TeamPlacement >= 0)
    Placement->SetTerm(gameplay::GameOver::GetPlacement(std::min(event.TeamPlacement, 9)));
}

void PostGameScene::ShowTeam(const std::vector<VornPlayer*>& team, int placement) {
  // The own animal comes first.
  std::vector<const VornPlayer*> shown(team.begin(), team.end());
  std::stable_partition(shown.begin(), shown.end(),
                        [](const VornPlayer* one) { return one->GetId() == GameController::LocalPlayerId; });
  for (std::size_t i = 0; i < players.size(); ++i) {
    const bool isThere = i < shown.size();
    players[i]->Owner().SetActive(isThere);
    if (i < Names.size() && Names[i]) Names[i]->Text = isThere ? shown[i]->Info.Name : "";
    if (!isThere) continue;
    players[i]->SetupRenderImage(gameplay::CharacterParts(shown[i]->Info));
    players[i]->PlayAnimation(placement == 0 ? "MenuCheer" : "MenuIdle");
  }
}

void PostGameScene::ShowScore(const vexmoorcore::GameOverEvent& event) {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const int animal = account.GetSelectedOutfit().Avatar();
  const int rating = account.GetProgressionForAnimal(animal);
  // Without results they are below 0.
  Gains gains{std::max(event.MainPlayerProgressionPathRatingCompletionGains, 0),
              std::max(event.MainPlayerProgressionPathRatingKillsGains, 0),
              std::max(event.MainPlayerProgressionPathRatingPlacementGains, 0)};
  const vexmoorcore::PlayerScore score = event.MainPlayerScore.value_or(vexmoorcore::PlayerScore{});
  const int most = config::Config::Instance()->AwardConfig->MaxProgressionPerAnimal;
  const bool isFull = ClampStatsIfAnimalHasReachedMaxProgression(rating, most, gains) > 0;
  const auto show = [](const Handle<Label>& label, int number, const char* sign = "") {
    if (label) label->Text = sign + std::to_string(number);
  };
  show(Crowns, gains.Total(), "+");
  show(CompletionCrowns, gains.Completion);
  show(KillCrowns, gains.Kills);
  show(PlacementCrowns, gains.Placement);
  show(Kills, score.Kills);
  show(Damage, score.HeartsDamaged);
  show(Healing, score.HealingDone);
  show(Deaths, score.Deaths);
  if (maxProgressionPerAnimalContainer) maxProgressionPerAnimalContainer->SetActive(isFull);
  account.SetProgressionRating(animal, std::clamp(rating + gains.Total(), 0, 500));
}

void PostGameScene::BackToMainMenu() {
  utils::ChangeScene::LoadMainMenu();
}

}  // namespace nimbrel::vexmoor::scenes
