/*
 * Checks the loaded rules and derives what a match needs from them. Init first refuses missing
 * basics, then prepares the items and indexes them by id, then prepares the levels, the loot
 * droppers and the storm's end frame. A failed check throws a RulesError at once, leaving the
 * later steps undone.
 */
#include "engine/vexmoorcore/session/rules/VornConfig.h"

#include <algorithm>

#include "engine/vexmoorcore/session/rules/RulesError.h"

namespace nimbrel::vexmoorcore {

namespace {

std::string Place(const char* list, std::size_t index) {
  return std::string(list) + "[" + std::to_string(index) + "]";
}

template <class List>
void RefuseSameIds(const List& records, const char* list) {
  for (std::size_t i = 0; i < records.size(); ++i) {
    for (std::size_t j = 0; j < i; ++j) {
      // Each record is compared with the earlier ones, so the error names the later record as the
      // offender and the earlier one as the owner of the id.
      if (records[i].Id != records[j].Id) continue;
      throw RulesError(Place(list, i),
                       "the id " + std::to_string(records[i].Id) + " is taken by " + Place(list, j));
    }
  }
}

}  // namespace

void VornConfig::Init(bool generatePathfinding) {
  if (GameModeConfigs.size() < 2) throw RulesError("GameModeConfigs", "a solo and a team mode are needed");
  if (EyeOfTheStormSteps.empty()) throw RulesError("EyeOfTheStormSteps", "at least one step is needed");
  if (!AnimalConfig.GetDefaultAnimal()) throw RulesError("AnimalConfig", "there is no animal with the id 0");

  const Vector2D square[] = {{FixedMath::Half, FixedMath::Half},
                             {-FixedMath::Half, FixedMath::Half},
                             {-FixedMath::Half, -FixedMath::Half},
                             {FixedMath::Half, -FixedMath::Half}};
  if (!Box.Set(square)) throw RulesError("Box", "not a shape");

  RefuseSameIds(Loots, "Loots");
  // Cleared so that the resize below fills every slot with null and no pointer of an earlier call
  // remains.
  _lootMap.clear();
  for (std::size_t i = 0; i < Loots.size(); ++i) {
    const std::string place = Place("Loots", i);
    // Items travel as ids of 15 bits.
    if (Loots[i].Id < 1 || Loots[i].Id > 32767) {
      throw RulesError(place, "item ids run from 1 to 32767, this one is " + std::to_string(Loots[i].Id));
    }
    Loots[i].Prepare(place);
  }
  if (!Loots.empty()) {
    const auto [first, last] = std::minmax_element(Loots.begin(), Loots.end(),
                                                   [](const auto& a, const auto& b) { return a.Id < b.Id; });
    _firstLootId = first->Id;
    // One slot for each id in the range, gaps included: ids 5 and 9 give five slots, with null for
    // 6 to 8. The slots point into Loots, which must not be resized afterwards.
    _lootMap.resize(static_cast<std::size_t>(last->Id - first->Id) + 1);
  }
  for (const LootConfig& item : Loots) _lootMap[static_cast<std::size_t>(item.Id - _firstLootId)] = &item;

  RequirePlayable();

  RefuseSameIds(Levels, "Levels");
  for (std::size_t i = Levels.size(); i-- > 0;) Levels[i].Init(generatePathfinding, Place("Levels", i));

  CreateRandomLootDroppers(GameModeVornSolo);
  CreateRandomLootDroppers(GameModeVornTeam);

  _frameToStartMultiplyingStormDamage = StormFramesToFirstAnnouncement;
  for (const VornStormStepConfig& step : EyeOfTheStormSteps) {
    // Widening the first operand makes the whole sum 64 bits wide. A first announcement at 300 and
    // one step of 100, 50 and 200 frames give 650.
    _frameToStartMultiplyingStormDamage += std::int64_t{step.DelayFramesAfterAnnouncement} +
                                           step.FramesBeforeNextAnnouncement + step.FramesToReachTargetRadius;
  }
}

}  // namespace nimbrel::vexmoorcore
