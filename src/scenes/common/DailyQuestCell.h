#pragma once
#include "platform/ui/Localisation.h"
#include "scenes/common/QuestRules.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// The row of a quest: what to do, how far it is done, and what it brings. Used again for another quest, it
// starts anew.
class DailyQuestCell : public Component {
 public:
  Handle<Label> BarText;
  Handle<Localize> Title;
  Handle<LocalizationParams> ParamsManager;
  Handle<Image> ProgressBar;
  // Each on an object that is hidden when there is nothing of it.
  Handle<Label> CoinReward, ExperienceReward, TokenReward;
  Handle<Node> BoxReward;
  std::shared_ptr<const gameplay::VornSpriteMapper> _spriteMapper;

  // With a delay the bar first stands at the progress from before, and then grows.
  void Setup(const QuestGoal& quest, int previousProgress = 0, float delay = 0);
  // In place of how far it is.
  void ShowAsNew() { BarText->Text = Localisation::Translate("QUESTS/NEW"); }
  // During a match.
  void AddProgress(int progress, int previousProgress);
  // 0 when no quest is shown.
  int GetCurrentDropdownQuestId() const { return _questId; }
  void ScheduleHiding(float delay);
  void ResetState();

  static constexpr auto Fields() {
    using C = DailyQuestCell;
    using describe::Field;
    return describe::List(
        Field("BarText", &C::BarText), Field("Title", &C::Title), Field("ParamsManager", &C::ParamsManager),
        Field("ProgressBar", &C::ProgressBar), Field("CoinReward", &C::CoinReward),
        Field("ExperienceReward", &C::ExperienceReward), Field("TokenReward", &C::TokenReward),
        Field("BoxReward", &C::BoxReward), Field("_spriteMapper", &C::_spriteMapper));
  }

 private:
  void ShowTitle(const vexmoorcore::Quest::Definition::Goal& goal);
  float GetShare(int progress) const;
  void Grow(int from, int to, float delay);

  int _questId = 0;
  int _amount = 0;
};

}  // namespace nimbrel::vexmoor::scenes
