/*
 * Lists the icons that an account may use and reports those that the remembered list lacked.
 * GetPlayerIconList asks the current configuration, has CheckForNewIcons compare the result with
 * the shared memory, and drops the unavailable ones last.
 */
#include "config/PlayerIcons.h"

#include <algorithm>

#include "config/Config.h"

namespace nimbrel::vexmoor::config {
namespace {

struct Memory {
  // Weak, so that a replaced configuration isn't kept alive from here.
  std::weak_ptr<const records::PlayerIconConfiguration> Icons;
  std::vector<int> Available;
} memory;

void CheckForNewIcons(const std::vector<int>& list) {
  std::vector<int> positions;
  // With 5, -1, -1 remembered and 5, -1, 7 now, positions becomes 2.
  for (std::size_t i = 0; i < list.size(); ++i) {
    const auto& known = memory.Available;
    if (list[i] >= 0 && std::find(known.begin(), known.end(), list[i]) == known.end()) {
      positions.push_back(static_cast<int>(i));
    }
  }
  const bool isFirst = memory.Available.empty();
  memory.Available = list;
  // A later list without new icons calls it too, with no positions.
  if (!isFirst && !list.empty() && PlayerIcons::OnNewIcons) PlayerIcons::OnNewIcons(positions);
}

}  // namespace

std::vector<int> PlayerIcons::GetPlayerIconList(const records::IconOwner& owner, bool notifyIcons,
                                                bool onlyVisible) {
  const auto icons = Config::Instance()->IconConfig;
  std::vector<int> list = icons->GetAvailability(owner, ApplicationConfig::Instance().GetMinBuild());
  if (notifyIcons) {
    if (memory.Icons.lock() != icons) memory = {icons, {}};
    CheckForNewIcons(list);
  }
  if (onlyVisible) {
    // Only after the comparison, because positions count places in the full list.
    std::erase(list, -1);
    if (notifyIcons) memory.Available = list;
  }
  return list;
}

}  // namespace nimbrel::vexmoor::config
