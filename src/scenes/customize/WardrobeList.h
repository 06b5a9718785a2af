#pragma once
#include <string_view>
#include <vector>

#include "model/PlayerAccount.h"
#include "records/StoreConfiguration.h"

namespace nimbrel::vexmoor::scenes {

// A cell of the wardrobe. Product 0 takes off what is worn in the slot.
struct WardrobeEntry {
  int ProductId = 0;
  bool IsOwned = true;

  friend bool operator==(const WardrobeEntry&, const WardrobeEntry&) = default;
};

// What there is for a slot, the rarest first: the player's own, and all animals that could still be won.
std::vector<WardrobeEntry> GetWardrobeEntries(const records::StoreConfiguration& store,
                                              const std::set<int>& owned, records::AccessoriesIndecies slot);

// The headline's term; empty, with an error line, for a slot that has none.
std::string_view GetLocalizedHeaderTermForCategory(records::AccessoriesIndecies slot);

}  // namespace nimbrel::vexmoor::scenes
