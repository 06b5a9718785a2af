/*
 * Checks each configured icon against an account and an app build, and returns one entry per icon
 * so that positions match the configuration.
 */
#include "records/PlayerIconConfiguration.h"

namespace nimbrel::vexmoor::records {

std::vector<int> PlayerIconConfiguration::GetAvailability(const IconOwner& owner, int build) const {
  std::vector<int> result;
  for (const auto& [id, icon] : PlayerIcons) {
    const bool isEarned = icon.AchievementReq || icon.ManuallyAdded.value_or(false);
    // A missing requirement falls back to the owner's own value, which makes the comparison true.
    // The owner's callbacks run only when the tests before them have passed.
    const bool isAvailable = icon.MinBuild <= build && owner.Level >= icon.LvlReq.value_or(owner.Level) &&
                             owner.Prestige >= icon.PrestigeReq.value_or(owner.Prestige) &&
                             (!isEarned || owner.HasManuallyAddedIcon(id)) &&
                             (!icon.ItemReq || owner.IsItemBought(*icon.ItemReq));
    result.push_back(isAvailable ? id : -1);
  }
  return result;
}

}  // namespace nimbrel::vexmoor::records
