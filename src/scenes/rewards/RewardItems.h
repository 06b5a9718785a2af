#pragma once
#include <vector>

#include "records/Rewards.h"

namespace nimbrel::vexmoor::scenes {

// One thing that a reward holds, as the player gets to see it.
struct ItemInfo {
  int Id = 0;  // a product, or one of the pseudo ids below
  int Quantity = 1;

  friend bool operator==(const ItemInfo&, const ItemInfo&) = default;
  static constexpr auto Fields() {
    return describe::List(describe::Field("Id", &ItemInfo::Id),
                          describe::Field("Quantity", &ItemInfo::Quantity));
  }
};
using ItemInfos = std::vector<ItemInfo>;

constexpr int CrownsId = 903, ExperienceId = 910;

// In the order in which they are shown. A reward out of a box begins with the box: `sourceId` is what it
// comes from, if anything.
ItemInfos RewardContainerToItemReward(const records::RewardContainer& reward, int sourceId);

enum class RewardKind { Chest, Avatar, Stars, Coins, Item };
RewardKind GetRewardKind(int id);

// What stands around the entry at an index. Past the last entry lies the summary; a box in front isn't
// counted.
struct RewardPlace {
  bool HasNext = false, HasPrevious = false;
  bool IsCounted = false;
  int Number = 0, Count = 0;  // "2 / 5"
};
RewardPlace GetRewardPlace(const ItemInfos& items, int index);

// When the cells of the summary come, in seconds after it has opened: one for each entry, none for a box.
std::vector<float> GetSummaryTimes(const ItemInfos& items, float interval);

}  // namespace nimbrel::vexmoor::scenes
