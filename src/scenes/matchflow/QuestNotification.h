#pragma once
#include "engine/vexmoorcore/events/VornEvent.h"
#include "scenes/common/DailyQuestCell.h"

namespace nimbrel::vexmoor::scenes {

// Drops down for some seconds in a match when one of the player's quests goes on.
class QuestNotification : public Component {
 public:
  Handle<DailyQuestCell> Cell;

  void OnStart() override;
  void Show(const vexmoorcore::QuestEvent& event);

  static constexpr auto Fields() { return describe::List(describe::Field("Cell", &QuestNotification::Cell)); }
};

}  // namespace nimbrel::vexmoor::scenes
