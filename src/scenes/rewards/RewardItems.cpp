/*
 * Turns a reward into the ordered list that the player is shown, and works out the kind, place and
 * summary time of its entries. Nothing is stored here. A box that the reward comes from is put at
 * index 0, and GetRewardPlace looks for it there.
 */
#include "scenes/rewards/RewardItems.h"

#include "records/StoreConfiguration.h"

namespace nimbrel::vexmoor::scenes {

using Store = records::StoreConfiguration;

ItemInfos RewardContainerToItemReward(const records::RewardContainer& reward, int sourceId) {
  ItemInfos items;
  // Amounts of zero or less leave no entry.
  const auto add = [&](int id, int quantity) {
    if (quantity > 0) items.push_back({id, quantity});
  };
  if (Store::IsLootChest(sourceId)) add(sourceId, 1);
  add(Store::Coins, reward.SoftCurrencyReward);
  add(Store::Gems, reward.HardCurrencyReward);
  add(CrownsId, reward.progressionPathRating);
  add(ExperienceId, reward.ExperienceReward);
  for (const int id : reward.Items) add(id, 1);
  // An avatar here is entered as its stars, while one in Items stays the animal itself.
  for (const auto& [id, status] : reward.gachaRewarded)
    add(Store::IsAvatar(id) ? id + Store::StarsOffset : id, status.count);
  return items;
}

RewardKind GetRewardKind(int id) {
  if (Store::IsAvatar(id)) return RewardKind::Avatar;
  if (Store::IsLootChest(id)) return RewardKind::Chest;
  if (Store::IsAvatarStars(id)) return RewardKind::Stars;
  return Store::IsCoins(id) || Store::IsGems(id) ? RewardKind::Coins : RewardKind::Item;
}

RewardPlace GetRewardPlace(const ItemInfos& items, int index) {
  const int count = static_cast<int>(items.size());
  // A box and three things give index 1 the place 1 / 3; without the box, index 0 gets it.
  const int before = items.empty() || Store::IsLootChest(items[0].Id) ? 0 : -1;
  return {.HasNext = index < count - 1,
          .HasPrevious = before < index && index > 0,
          .IsCounted = before < index && index < count,
          .Number = index - before,
          .Count = count - 1 - before};
}

std::vector<float> GetSummaryTimes(const ItemInfos& items, float interval) {
  constexpr float FirstAfter = 0.25f;
  std::vector<float> times;
  for (std::size_t i = 0; i < items.size(); ++i) {
    // A box leaves its slot empty: at an interval of 0.5, two things come at 0.75 and 1.25,
    // without it at 0.25 and 0.75.
    if (!Store::IsLootChest(items[i].Id)) times.push_back(FirstAfter + interval * static_cast<float>(i));
  }
  return times;
}

}  // namespace nimbrel::vexmoor::scenes
