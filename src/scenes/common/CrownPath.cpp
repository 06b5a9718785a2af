#include "scenes/common/CrownPath.h"

#include <algorithm>

#include "records/StoreConfiguration.h"

namespace nimbrel::vexmoor::scenes {

using records::ProgressionPathContainer;
using records::ProgressionPathStep;

PathReward GetPathReward(const ProgressionPathStep& step) {
  if (!step.Reward.gachaRewarded.IsEmpty() || !step.GachaRewardId.empty()) return PathReward::Chest;
  if (step.Reward.SoftCurrencyReward > 0) return PathReward::Coins;
  if (step.QuestsUnlocked) return PathReward::Quests;
  if (step.MapUnlocked) return PathReward::Map;
  const auto& items = step.Reward.Items;
  if (items.empty()) return PathReward::None;
  return std::any_of(items.begin(), items.end(), records::StoreConfiguration::IsAvatar)
             ? PathReward::Avatar
             : PathReward::Accessory;
}

PathCellState GetPathCellState(const ProgressionPathStep& step, int rating, bool isClaimed, bool isWaiting) {
  if (rating < step.RatingRequired) return PathCellState::NotYetUnlocked;
  if (step.AutoUnlocked || isClaimed) return PathCellState::Claimed;
  return isWaiting ? PathCellState::Waiting : PathCellState::Claimable;
}

float GetPathShare(const ProgressionPathContainer& path, int league, int rating) {
  const auto next = static_cast<std::size_t>(league);
  if (next >= path.Steps.size()) return 1;
  const int from = next == 0 ? 0 : path.Steps[next - 1].RatingRequired;
  const int to = path.Steps[next].RatingRequired;
  if (rating >= to) return 1;
  return std::max(0.0f, static_cast<float>(rating - from) / static_cast<float>(to - from));
}

float GetPathScroll(const ProgressionPathContainer& path, int rating) {
  if (path.Steps.empty()) return 0;
  return static_cast<float>(path.GetLeagueForProgressionRating(rating)) /
         static_cast<float>(path.Steps.size());
}

std::vector<PathMove> GetPathMoves(const ProgressionPathContainer& path, int league, int rating, int gained,
                                   float seconds) {
  const auto next = static_cast<std::size_t>(league);
  if (gained < 1 || next >= path.Steps.size()) return {};
  const int end = rating + gained;
  const int required = path.Steps[next].RatingRequired;
  const auto share = [&](bool isOnNext, int now) { return GetPathShare(path, league + isOnNext, now); };
  if (rating >= required || end < required) {
    const bool isOnNext = rating >= required;
    return {{isOnNext, share(isOnNext, rating), share(isOnNext, end), rating, end, 0, seconds}};
  }
  // Both bars move at the pace of the crowns.
  const float after = seconds * static_cast<float>(end - required) / static_cast<float>(gained);
  return {{false, share(false, rating), 1, rating, required, 0, seconds - after},
          {true, 0, share(true, end), required, end, seconds - after, after}};
}

int CrownGains::Clamp(int rating, int most) {
  if (rating + Total() <= most) return 0;
  const int before = Total();
  int tooMuch = rating + before - most;
  for (int* gain : {&Placement, &Kills, &Completion}) {
    const int taken = std::min(*gain, tooMuch);
    *gain -= taken;
    tooMuch -= taken;
  }
  return before - Total();
}

}  // namespace nimbrel::vexmoor::scenes
