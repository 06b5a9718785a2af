/*
 * Holds a message and builds up its optional reward through calls that can be chained. The methods
 * that add coins, experience or items hand their change to one private helper, which creates the
 * reward container on first use. Whether something is left to claim follows from that container
 * and rewardClaimed.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "records/Rewards.h"

namespace nimbrel::vexmoor::records {

// A message from the game to one player, perhaps with something to claim.
struct DirectMessage {
  std::string id;
  bool read = false;
  std::int64_t timeStamp = 0;  // milliseconds since 1970, UTC
  std::string subject;
  std::string body;
  std::string highlight;  // a line of its own; may be empty
  std::optional<RewardContainer> reward;
  bool rewardClaimed = false;

  // This tests whether there is a container, not what is in it.
  bool hasUnclaimedReward() const { return reward && !rewardClaimed; }
  bool Equals(const std::string& otherId) const { return id == otherId; }

  DirectMessage& AddCoinReward(int amount) {
    return Add([=](auto& r) { r.SoftCurrencyReward += amount; });
  }
  DirectMessage& AddExperienceReward(int amount) {
    return Add([=](auto& r) { r.ExperienceReward += amount; });
  }
  DirectMessage& AddItemReward(int productId) { return AddItemRewards({productId}); }
  DirectMessage& AddItemRewards(const std::vector<int>& productIds) {
    // Without this return an empty list would create an empty container, and the message would
    // seem to have something to claim.
    if (productIds.empty()) return *this;
    return Add([&](auto& r) { r.Items.insert(r.Items.end(), productIds.begin(), productIds.end()); });
  }

  static constexpr auto Fields() {
    using S = DirectMessage;
    using describe::Field;
    return describe::List(Field("_id", &S::id), Field("a", &S::read), Field("b", &S::timeStamp),
                          Field("c", &S::subject), Field("d", &S::body), Field("e", &S::highlight),
                          Field("f", &S::reward), Field("g", &S::rewardClaimed));
  }

 private:
  template <class Change>
  DirectMessage& Add(Change&& change) {
    // Creating the container only when there is none keeps earlier rewards: adding 50 and then 20
    // coins raises the same one by 70.
    if (!reward) reward.emplace();
    change(*reward);
    return *this;
  }
};

}  // namespace nimbrel::vexmoor::records
