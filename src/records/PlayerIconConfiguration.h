#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "describe/OrderedMap.h"

namespace nimbrel::vexmoor::records {

// A picture that players may choose for themselves, and what they need for it.
struct PlayerIconConfig {
  std::string Name;
  int MinBuild = 0;  // the first build of the app that shows it
  std::optional<int> LvlReq;
  std::optional<int> PrestigeReq;
  // Whatever the number: a step of an achievement gives the icon, as with ManuallyAdded.
  std::optional<int> AchievementReq;
  std::optional<int> ItemReq;  // a product id
  std::optional<bool> ManuallyAdded;

  static constexpr auto Fields() {
    using S = PlayerIconConfig;
    using describe::Field;
    return describe::List(Field("name", &S::Name), Field("minBuild", &S::MinBuild),
                          Field("lvlReq", &S::LvlReq), Field("prestigeReq", &S::PrestigeReq),
                          Field("achievementReq", &S::AchievementReq), Field("itemReq", &S::ItemReq),
                          Field("manuallyAdded", &S::ManuallyAdded));
  }
};

// What icons ask of an account.
struct IconOwner {
  int Level = 0;
  int Prestige = 0;
  std::function<bool(int iconId)> HasManuallyAddedIcon;
  std::function<bool(int productId)> IsItemBought;
};

// The file "playerIconConfig".
struct PlayerIconConfiguration {
  static constexpr std::string_view Path = "playerIconConfig";
  static constexpr std::string_view RequiredMembers[] = {"playerIcons"};

  describe::OrderedMap<int, PlayerIconConfig> PlayerIcons;

  bool HasConfig(int id) const { return PlayerIcons.Contains(id); }
  // For each icon of the file, in its order, the icon's id, or -1 while this account may not use it.
  std::vector<int> GetAvailability(const IconOwner& owner, int build) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("playerIcons", &PlayerIconConfiguration::PlayerIcons));
  }
};

}  // namespace nimbrel::vexmoor::records
