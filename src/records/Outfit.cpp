/*
 * Reads, changes and compares the list of product ids that makes up an outfit. Slots serve as
 * indexes, and the list grows only when a slot beyond its end is set. Copying an outfit and
 * resetting it both go through SetAccessory and touch only the wearable slots.
 */
#include "records/Outfit.h"

#include <algorithm>

namespace nimbrel::vexmoor::records {

std::int32_t Outfit::GetAccessory(AccessoriesIndecies slot) const {
  const auto index = static_cast<std::size_t>(slot);
  return index < AvatarComponentList.size() ? AvatarComponentList[index] : 0;
}

void Outfit::SetAccessory(AccessoriesIndecies slot, std::int32_t productId) {
  if (slot == AccessoriesIndecies::Invalid) return;
  const auto index = static_cast<std::size_t>(slot);
  // The gap is filled with 0: setting slot 3 of an empty list gives 0, 0, 0 and the product.
  if (index >= AvatarComponentList.size()) AvatarComponentList.resize(index + 1);
  AvatarComponentList[index] = productId;
}

void Outfit::SetAvatarComponents(const OutfitList& list) {
  // The list must cover all accessory slots, although only the wearable ones are copied.
  if (list.size() < NumberOfAccessories) return SetDefaultOutfit(*this);
  for (int slot = 0; slot < NumberOfWearables; ++slot) {
    SetAccessory(static_cast<AccessoriesIndecies>(slot), list[static_cast<std::size_t>(slot)]);
  }
}

void Outfit::SetDefaultOutfit(Outfit& outfit) {
  for (int slot = 0; slot < NumberOfWearables; ++slot) {
    outfit.SetAccessory(static_cast<AccessoriesIndecies>(slot), slot == 0 ? DefaultAvatar : 0);
  }
}

Outfit Outfit::GetDefaultOutfit() {
  Outfit outfit;
  SetDefaultOutfit(outfit);
  return outfit;
}

bool Outfit::Equals(const Outfit& other) const {
  const OutfitList &mine = AvatarComponentList, &theirs = other.AvatarComponentList;
  // The size test comes first because std::equal reads as many entries from the other list as this
  // one has. An outfit of {1000} equals {1000, 5}, but not the other way round.
  return mine.size() <= theirs.size() && std::equal(mine.begin(), mine.end(), theirs.begin());
}

}  // namespace nimbrel::vexmoor::records
