#include "scenes/common/DailyQuestCell.h"

#include <fmt/format.h>

#include <algorithm>

#include "gameplay/assets/VornSpriteMapper.h"
#include "scenes/common/Bars.h"

namespace nimbrel::vexmoor::scenes {

static Bars::Look GetLook(const gameplay::VornSpriteMapper* mapper) {
  if (!mapper) return {};
  return {mapper->GachaQuestBarInProgress, mapper->GachaQuestBarFilled};
}

void DailyQuestCell::ResetState() {
  Owner().Scale = Vector3(1);
  Tween::KillAllOf(Owner());
  Tween::KillAllOf(ProgressBar->Owner());
}

void DailyQuestCell::Setup(const QuestGoal& quest, int previousProgress, float delay) {
  ResetState();
  _questId = quest.Definition->questId;
  _amount = quest.Goal->amount;
  ShowTitle(*quest.Goal);
  if (BarText) BarText->Text = fmt::format("{}/{}", quest.Progress, _amount);
  const auto show = [](const Handle<Label>& label, int number) {
    if (!label) return;
    label->Text = std::to_string(number);
    label->Owner().Parent()->SetActive(number > 0);
  };
  const auto& reward = quest.Definition->reward;
  show(CoinReward, reward.currency);
  show(ExperienceReward, reward.experience);
  show(TokenReward, reward.tokens);
  if (BoxReward) BoxReward->SetActive(!reward.gacha.empty());
  if (delay > 0) return Grow(previousProgress, quest.Progress, delay);
  Bars::SetImageBarRectSize(*ProgressBar, GetShare(quest.Progress), GetLook(_spriteMapper.get()));
}

void DailyQuestCell::ShowTitle(const vexmoorcore::Quest::Definition::Goal& goal) {
  const QuestTitle title = QuestTitle::Of(goal);
  if (Localisation::HasTerm(title.Term)) {
    ui::LocalizationParamUtils::Apply(title.Values, ParamsManager.Get());
    Title->SetEnabled(true);
    Title->SetTerm(title.Term);
    return;
  }
  Title->SetEnabled(false);
  if (Label* const label = Title->Owner().Get<Label>())
    label->Text = fmt::format("{} {} {}", describe::EnumName(goal.type), goal.amount, goal.secondaryAmount);
}

float DailyQuestCell::GetShare(int progress) const {
  // A goal without an amount is reached.
  if (_amount <= 0) return 1;
  return std::clamp(static_cast<float>(progress) / static_cast<float>(_amount), 0.0f, 1.0f);
}

void DailyQuestCell::Grow(int from, int to, float delay) {
  Bars::SetImageBarRectSizeOverTime(*ProgressBar,
                                    {GetShare(from), GetShare(to), delay, 0.5f, Ease::InOutQuint},
                                    GetLook(_spriteMapper.get()));
}

void DailyQuestCell::AddProgress(int progress, int previousProgress) {
  Tween::KillAllOf(ProgressBar->Owner());
  if (BarText) BarText->Text = fmt::format("{} / {}", progress, _amount);
  Grow(previousProgress, progress, 0.25f);
}

void DailyQuestCell::ScheduleHiding(float delay) {
  Tween::KillAllOf(Owner());
  Tween::To(Owner(), &Node::Scale, Vector3(0.8f), 0.15f)
      .SetEase(Ease::InQuart)
      .SetDelay(delay)
      .OnComplete(WhileAlive(*this, [this] { Owner().SetActive(false); }));
}

}  // namespace nimbrel::vexmoor::scenes
