#pragma once
#include "describe/Enums.h"

namespace nimbrel::vexmoor::records {

// The slots of an outfit, in the order in which its list of product ids has them.
enum class AccessoriesIndecies : int {
  Invalid = -1,
  Avatar,
  Hat,
  Glasses,
  Feet,
  Chest,
  CelebrationAnimation,
  ExecuteAnimation,
};
inline constexpr int NumberOfAccessories = 7;
inline constexpr int NumberOfWearables = 5;  // the animal and its clothes, without the animations

}  // namespace nimbrel::vexmoor::records

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::records::AccessoriesIndecies> {
  using E = vexmoor::records::AccessoriesIndecies;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"Invalid", E::Invalid},
      {"Avatar", E::Avatar},
      {"Hat", E::Hat},
      {"Glasses", E::Glasses},
      {"Feet", E::Feet},
      {"Chest", E::Chest},
      {"CelebrationAnimation", E::CelebrationAnimation},
      {"ExecuteAnimation", E::ExecuteAnimation}};
};
