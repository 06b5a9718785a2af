/*
 * Defines the weapon families as an int-based enum that counts up from None at 0, together with
 * the table of their names.
 */
#pragma once
#include "describe/Enums.h"

namespace nimbrel::vexmoorcore {

// Families of weapons, as quests count them and screens show them.
enum class WeaponCategory : int { None, Swords, Daggers, Greatswords, Maces };

}  // namespace nimbrel::vexmoorcore

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoorcore::WeaponCategory> {
  using E = nimbrel::vexmoorcore::WeaponCategory;
  // Kept in step with the enum by hand: a new family needs a row here too.
  static constexpr std::pair<std::string_view, E> Names[] = {{"None", E::None},
                                                             {"Swords", E::Swords},
                                                             {"Daggers", E::Daggers},
                                                             {"Greatswords", E::Greatswords},
                                                             {"Maces", E::Maces}};
};
