#pragma once
#include <functional>
#include <vector>

#include "records/PlayerIconConfiguration.h"

namespace nimbrel::vexmoor::config {

// The icons that a player may choose, and which of them are new since the last look.
class PlayerIcons {
 public:
  // Gets the places in the file's order of icons that have become available, to mark them.
  static inline std::function<void(const std::vector<int>& positions)> OnNewIcons;

  // For each icon its id, or -1 while this account may not use it; with onlyVisible without the latter. With
  // notifyIcons the list is compared with the one before, and remembered. After a reload of the configuration
  // the first one is only remembered.
  static std::vector<int> GetPlayerIconList(const records::IconOwner& owner, bool notifyIcons,
                                            bool onlyVisible);
};

}  // namespace nimbrel::vexmoor::config
