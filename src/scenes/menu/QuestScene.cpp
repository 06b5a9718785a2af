#include "scenes/menu/QuestScene.h"

#include "config/Config.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/ProgressMessages.h"
#include "scenes/common/Renewal.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::SocialServer;
using State = records::Quest::State;

void QuestScene::OnStart() {
  BaseScene::OnStart();
  SocialServer::Instance().OnSignedIn.Add(*this, [this] { ForgetClaims(); });
  for (std::size_t i = 0; i < ClaimButtons.size(); ++i)
    ClaimButtons[i]->onPointerUpCallback.Add(*this, [this, i] { Claim(i); });
  ShowQuests();
}

void QuestScene::ShowQuests() {
  _shown.clear();
  for (const records::Quest& quest : Storage::Instance().PlayerAccount->GetQuests()) {
    const auto goal = QuestGoal::Of(quest);
    const bool isDone =
        quest.progression.state == State::Done || _claimed.contains(quest.progression.questId);
    if (isDone || !goal || _shown.size() == DailyQuestCells.size()) continue;
    const std::size_t row = _shown.size();
    DailyQuestCells[row]->Setup(*goal);
    if (row < ClaimButtons.size()) {
      ClaimButtons[row]->SetIsInteractable(true);
      ClaimButtons[row]->Owner().SetActive(quest.progression.state == State::Completed);
    }
    _shown.push_back(quest.progression.questId);
  }
  for (std::size_t i = 0; i < DailyQuestCells.size(); ++i) {
    DailyQuestCells[i]->Owner().SetActive(i < _shown.size());
    if (i < DailyQuestEmptyCells.size()) DailyQuestEmptyCells[i]->SetActive(i >= _shown.size());
  }
  const int left = Storage::Instance().DailyChallengeState->NextUnlock.GetSecondsLeft();
  const bool areLocked =
      _shown.empty() && !config::Config::Instance()->AwardConfig->HasUnlockedQuests(
                            Storage::Instance().PlayerAccount->GetTotalProgressionRating());
  TimeUntilNewQuest->Owner().Get<Localize>()->SetTerm(areLocked ? "QUESTS/LOCKED" : "QUESTS/NEW_IN");
  TimeUntilNewQuest->Owner().Parent()->SetActive(areLocked || left > 0);
  TimeUntilNewQuest->SetSecondsRemaining(left, true, true);
}

void QuestScene::Claim(std::size_t row) {
  if (row >= _shown.size()) return;
  ClaimButtons[row]->SetIsInteractable(false);
  _claimed.insert(_shown[row]);
  // Not in the button, which goes with the quest.
  Rewards->ParticleSource->SetPosition(ClaimButtons[row]->Owner().Position());
  _wait.End();
  _wait.Begin();
  model::VexAnalytics::ClaimOnboardingQuest(_shown[row]);
  SocialServer::Instance().SendRequest(records::ClaimQuestRequest(_shown[row]));
}

void QuestScene::OnFrame() {
  if (_wait.HasGivenUp()) ForgetClaims();
  RenewQuests();
}

// Whatever can still be claimed is shown again.
void QuestScene::ForgetClaims() {
  _wait.End();
  _claimed.clear();
  ShowQuests();
}

void QuestScene::SuccessCallback(const core::Response& reply) {
  if (dynamic_cast<const records::ClaimQuestResponse*>(&reply)) {
    _wait.End();
    SocialServer::Instance().SendRequest(records::GetQuestsRequest(true));
  } else if (dynamic_cast<const records::GetQuestsResponse*>(&reply) ||
             dynamic_cast<const records::AuthenticationResponse*>(&reply)) {
    ShowQuests();
  }
}

void QuestScene::ErrorCallback(const core::Response& reply) {
  if (dynamic_cast<const records::ClaimQuestResponse*>(&reply)) ForgetClaims();
}

}  // namespace nimbrel::vexmoor::scenes
