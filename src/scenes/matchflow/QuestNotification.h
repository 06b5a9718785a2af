#pragma once
#include <map>

#include "engine/vexmoorcore/events/VornEvent.h"
#include "scenes/common/DailyQuestCell.h"

namespace nimbrel::vexmoor::scenes {

// Drops down for some seconds in a match when one of the player's quests goes on.
class QuestNotification : public Component {
 public:
  Handle<DailyQuestCell> Cell;

  void OnStart() override;
  void OnFrame() override;
  void Show(const vexmoorcore::QuestEvent& event);

  static constexpr auto Fields() { return describe::List(describe::Field("Cell", &QuestNotification::Cell)); }

 private:
  // What is remembered of a quest's progress.
  int& Remembered(int questId);

  int _progress = 0, _before = 0;  // of what is shown
  std::map<int, int> _told;        // by quest
  bool _isHeldBack = false;
};

}  // namespace nimbrel::vexmoor::scenes
