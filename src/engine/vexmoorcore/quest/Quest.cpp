/*
 * Relates a quest's progress to its definition by step and goal index, and changes neither.
 */
#include "engine/vexmoorcore/quest/Quest.h"

#include <algorithm>

namespace nimbrel::vexmoorcore {

// An empty list counts as done.
bool Quest::Progression::AllGoalsAreDone() const {
  return std::all_of(goalProgress.begin(), goalProgress.end(),
                     [](const GoalProgress& goal) { return goal.completed; });
}

const Quest::Definition::Step* Quest::CurrentStep() const {
  // A negative index turns into a huge one here, so the single bounds check below catches it too.
  const auto index = static_cast<std::size_t>(progression.stepIndex);
  return definition && index < definition->steps.size() ? &definition->steps[index] : nullptr;
}

float Quest::GetProgressPercentage(int goalIndex) const {
  const Definition::Step* step = CurrentStep();
  const auto index = static_cast<std::size_t>(goalIndex);
  // The server's progress may list fewer goals than the step has, so both lists are checked.
  if (!step || index >= step->goals.size() || index >= progression.goalProgress.size()) return 0;
  const int amount = step->goals[index].amount;
  if (amount == 0) return 1;  // nothing asked for
  return static_cast<float>(progression.goalProgress[index].progress) / static_cast<float>(amount);
}

}  // namespace nimbrel::vexmoorcore
