#pragma once
#include <vector>

#include "engine/vexmoorcore/session/rules/VornConfig.h"

// What weapons are worth: two fighters on a meadow run at each other and strike as soon as they can. Bots
// would hide it, since they pause and keep their distance.
namespace nimbrel::balance {

// The share of duels that the first weapon wins against the second, 0 to 1. Each begins a little differently.
double ShareOfWins(const vexmoorcore::VornConfig& rules, int weapon, int otherWeapon, int duels);

// All weapons, from the lowest rarity to the highest.
std::vector<const vexmoorcore::LootConfig*> GetWeapons(const vexmoorcore::VornConfig& rules);

}  // namespace nimbrel::balance
