/*
 * Looks up animals and applies their modifiers to base values in fixed point, rounding only at the
 * end so that small gains are not lost between steps.
 */
#include "engine/vexmoorcore/session/rules/AnimalConfig.h"

#include <algorithm>

namespace nimbrel::vexmoorcore {

const AnimalConfig::Animal* AnimalConfig::GetAnimal(int avatarId) const {
  const auto found = std::find_if(Animals.begin(), Animals.end(),
                                  [avatarId](const Animal& animal) { return animal.Id == avatarId; });
  return found == Animals.end() ? nullptr : &*found;
}

int AnimalConfig::GetAdjustedBaseStat(const Animal& animal, int baseStat, Fixed baseModifier, int level) {
  // An int times a Fixed is already a Fixed, so this product needs no FixedMath::Mul.
  return GetAdjustedValue_Long(animal, baseStat * (baseModifier + FixedMath::One), level);
}

int AnimalConfig::GetAdjustedValue_Long(const Animal& animal, Fixed value, int level) {
  // Levels past the list use all of it, and level 0 uses none. The modifiers compound: 100 at
  // level 2 with 0.1 and 0.1 becomes 110, then 121.
  const int levels = std::min(level, static_cast<int>(animal.LevelModifiers.size()));
  for (int i = 0; i < levels; ++i) {
    value = FixedMath::Mul(value, animal.LevelModifiers[static_cast<std::size_t>(i)] + FixedMath::One);
  }
  return FixedMath::RoundToInt(value);
}

Fixed AnimalConfig::CalculateShiftedBaseStat(int baseStat, Fixed baseModifier, int percentageShift) {
  // For example 100 with a modifier of 0.1 and a shift of 20 percent gives 100 * 1.1 * 1.2 = 132.
  return FixedMath::Mul(baseStat * (baseModifier + FixedMath::One),
                        FixedMath::Create(percentageShift, 100) + FixedMath::One);
}

}  // namespace nimbrel::vexmoorcore
