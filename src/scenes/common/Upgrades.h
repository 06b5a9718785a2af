#pragma once
#include <string>

#include "describe/Enums.h"
#include "engine/vexmoorcore/session/rules/AnimalConfig.h"
#include "records/StoreConfiguration.h"

// What an animal's levels cost and bring.
namespace nimbrel::vexmoorcore {
struct VornConfig;
}

namespace nimbrel::vexmoor::scenes {

// The way of an animal to its next level.
struct UpgradeProgress {
  int Level = 0;  // 0 for a fresh animal; players read one more
  int Stars = 0;
  int StarsNeeded = -1, Price = -1;  // negative when there is no further level
  bool CanAffordStars = false, CanAffordCoins = false;

  bool IsMax() const { return StarsNeeded < 0 || Price < 0; }
  bool CanUpgrade() const { return CanAffordStars && CanAffordCoins; }
  // 0..1
  float Fill() const { return GetFill(Stars); }
  float GetFill(int stars) const;
  // "3/8", or the stars alone when there is nothing to reach.
  std::string StarsText() const { return StarsText(Stars); }
  std::string StarsText(int stars) const;
  std::string PriceText() const { return IsMax() ? "-" : std::to_string(Price); }
};

// Null stands for an animal that the player has nothing of.
UpgradeProgress GetUpgradeProgress(const records::StoreConfiguration& store, int animal,
                                   const records::GachaStatus* status, int coins);

enum class AnimalStat : int { None = 0, Attack = 1, Health = 2, Speed = 3 };

int GetAnimalStat(const vexmoorcore::VornConfig& rules, AnimalStat stat,
                  const vexmoorcore::AnimalConfig::Animal& animal, int level);

// From the weakest fresh animal to the strongest at its last level.
struct StatRange {
  int Min = 0, Max = 0;
  // Where a value lies between them, from `least` to 1.
  float GetFill(int value, float least) const;
};
StatRange GetStatRange(const vexmoorcore::VornConfig& rules, AnimalStat stat, int lastLevel);

// How much of one of a bar's pieces is filled: nothing, half or all of it.
float GetBlipFill(int index, int count, float fill);

}  // namespace nimbrel::vexmoor::scenes

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::scenes::AnimalStat> {
  using S = vexmoor::scenes::AnimalStat;
  static constexpr std::pair<std::string_view, S> Names[] = {
      {"None", S::None}, {"Attack", S::Attack}, {"Health", S::Health}, {"Speed", S::Speed}};
};
