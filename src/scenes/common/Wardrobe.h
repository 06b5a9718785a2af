#pragma once
#include <functional>

#include "model/PlayerAccount.h"

namespace nimbrel::vexmoor::scenes {

// Trying things on, and wearing them.
struct Wardrobe {
  using Slot = records::AccessoriesIndecies;

  // What is left of a try: each slot whose thing the player doesn't own keeps what is worn. Clothes can be
  // taken off, the animal can't.
  static records::Outfit KeepOwned(const records::Outfit& tried, const records::Outfit& worn,
                                   const std::function<bool(int)>& owns);

  // The player wears this from now on: tells the server and the party. Nothing is sent for the same again,
  // unless the animal has a new level, which the party must know.
  static void Wear(const records::Outfit& outfit, bool hasNewLevel);
  static void WearItem(int productId);
};

}  // namespace nimbrel::vexmoor::scenes
