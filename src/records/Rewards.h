#pragma once
#include <optional>
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "records/Gacha.h"

namespace nimbrel::vexmoor::records {

// What the server hands out, whatever it is for: quests, steps of the crown path, boxes, purchases.
struct RewardContainer {
  int SoftCurrencyReward = 0;  // coins
  int HardCurrencyReward = 0;  // gems
  int SpinReward = 0;
  std::vector<int> Items;  // product ids
  int ExperienceReward = 0;
  int TotalExperience = 0;  // after the reward
  int LevelReward = 0;
  int TotalLevel = 0;             // after the reward
  int progressionPathRating = 0;  // crowns
  GachaMap gachaRewarded;         // stars and levels to add, by animal

  // Crowns and stars alone don't count.
  bool ContainsReward() const {
    return SoftCurrencyReward > 0 || HardCurrencyReward > 0 || SpinReward > 0 || ExperienceReward > 0 ||
           !Items.empty();
  }
  // Whether there is something that flies to its counter first.
  bool ClaimShouldWait() const {
    return SoftCurrencyReward > 0 || HardCurrencyReward > 0 || ExperienceReward > 0;
  }

  static constexpr auto Fields() {
    using S = RewardContainer;
    using describe::Field;
    return describe::List(Field("s", &S::SoftCurrencyReward), Field("h", &S::HardCurrencyReward),
                          Field("n", &S::SpinReward), Field("i", &S::Items), Field("e", &S::ExperienceReward),
                          Field("f", &S::TotalExperience), Field("g", &S::LevelReward),
                          Field("o", &S::TotalLevel), Field("p", &S::progressionPathRating),
                          Field("ga", &S::gachaRewarded));
  }
};

// A gift from a friend.
struct GiftModel {
  std::string Id;
  int GiftId = 0;  // what it is
  std::string FriendId;
  std::string FriendUsername;
  bool RequestedToClaim = false;  // while the request is under way

  bool BigGift() const { return GiftId == 11001; }

  static constexpr auto Fields() {
    return describe::List(describe::Field("_id", &GiftModel::Id), describe::Field("i", &GiftModel::GiftId),
                          describe::Field("f", &GiftModel::FriendId),
                          describe::Field("v", &GiftModel::FriendUsername),
                          describe::Field("RequestedToClaim", &GiftModel::RequestedToClaim));
  }
};

struct GiftContainer {
  int GiftsToGive = 0;
  std::vector<GiftModel> GiftsReceived;

  // The latest one with this id, or null.
  GiftModel* GetGiftWithId(const std::string& id);
  // All of them.
  void RemoveGiftWithId(const std::string& id);

  static constexpr auto Fields() {
    return describe::List(describe::Field("GiftsToGive", &GiftContainer::GiftsToGive),
                          describe::Field("GiftsReceived", &GiftContainer::GiftsReceived));
  }
};

// What a watched video or a day's login is rewarded with.
enum class RewardType : int {
  Invalid,
  CoinChest,
  GemChest,
  XpBoostChest,
  CoinVideo,
  GemVideo,
  ConsecutiveLoginVideo,
  StarterPack,
};

}  // namespace nimbrel::vexmoor::records
