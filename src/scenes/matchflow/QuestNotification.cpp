#include "scenes/matchflow/QuestNotification.h"

#include <algorithm>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EventPresenter.h"
#include "model/Storage.h"

namespace nimbrel::vexmoor::scenes {

using gameplay::ShownMatch;
using model::Storage;

void QuestNotification::OnStart() {
  Cell->Owner().SetActive(false);
  if (!ShownMatch::Get() || !gameplay::EventPresenter::Instance) return;
  gameplay::Events().OnPresented.Add(*this, [this](const vexmoorcore::VornEvent& event) {
    if (const auto* quest = std::get_if<vexmoorcore::QuestEvent>(&event)) Show(*quest);
  });
}

// The account's list stays as it was before the match, since the result shows what has come since. The crown
// box's quest isn't in it.
int& QuestNotification::Remembered(int questId) {
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  for (const records::Quest& quest : account.GetQuests()) {
    if (quest.definition->questId != questId) continue;
    const auto goal = QuestGoal::Of(quest);
    return _told.try_emplace(questId, goal ? goal->Progress : 0).first->second;
  }
  const bool isCrownBox = account.CrownBoxQuest && !account.CrownBoxQuest->progression.goalProgress.empty();
  return isCrownBox ? account.CrownBoxQuest->progression.goalProgress[0].progress : _told[questId];
}

// Who has knocked the player out is said in the same place, and first; so is the team's place, and last.
void QuestNotification::OnFrame() {
  if (!ShownMatch::Get()) return;
  const gameplay::MatchDisplays& displays = gameplay::Displays();
  const bool isCovered = (displays.KillScreen && displays.KillScreen->IsActive()) ||
                         (displays.GameOverScreen && displays.GameOverScreen->IsActive());
  if (isCovered && Cell->Owner().IsActiveSelf()) {
    Cell->Owner().SetActive(false);
    _isHeldBack = true;
  } else if (!isCovered && std::exchange(_isHeldBack, false)) {
    Cell->ResetState();
    Cell->Owner().SetActive(true);
    Cell->AddProgress(_progress, _before);
    Cell->ScheduleHiding(3);
  }
}

void QuestNotification::Show(const vexmoorcore::QuestEvent& event) {
  core::Loggers::Game.Debug("Quest progress! P:{0} Q{1}-{2}-{3}", event.PlayerId, event.QuestId, event.StepId,
                            event.GoalId);
  const int rating = Storage::Instance().PlayerAccount->GetTotalProgressionRating();
  const bool hasQuests = config::Config::Instance()->AwardConfig->HasUnlockedQuests(rating);
  if (event.PlayerId != ShownMatch::LocalPlayerId || !hasQuests) return;
  const auto* definition =
      gameplay::Match().GetGameSession()->GetQuestConfig().GetQuestDefinition(event.QuestId);
  const auto step = static_cast<std::size_t>(event.StepId);
  if (!definition || step >= definition->steps.size() || definition->steps[step].goals.empty()) return;

  _progress = event.Progression;
  _before = std::exchange(Remembered(event.QuestId), event.Progression);
  const bool isShown = Cell->Owner().IsActiveSelf() && Cell->GetCurrentDropdownQuestId() == event.QuestId;
  Cell->Owner().SetActive(true);
  if (isShown) {
    Cell->AddProgress(event.Progression, _before);
  } else {
    Cell->Setup({definition, &definition->steps[step].goals[0], event.Progression}, _before, 0.35f);
  }
  Cell->ScheduleHiding(3);
}

}  // namespace nimbrel::vexmoor::scenes
