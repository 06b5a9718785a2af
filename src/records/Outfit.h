#pragma once
#include <cstdint>
#include <vector>

#include "describe/Fields.h"
#include "records/Accessories.h"

namespace nimbrel::vexmoor::records {

using OutfitList = std::vector<std::int32_t>;

// An outfit as requests carry it.
struct OutfitStruct {
  OutfitList AvatarComponentList;

  static constexpr auto Fields() {
    return describe::List(describe::Field("a", &OutfitStruct::AvatarComponentList));
  }
};

// What a character wears: for each slot the id of a product, 0 for none. A list that ends early has nothing
// in the slots after it.
struct Outfit : OutfitStruct {
  static constexpr std::int32_t DefaultAvatar = 1000;

  Outfit() = default;
  explicit Outfit(OutfitList list) : OutfitStruct{std::move(list)} {}

  std::int32_t GetAccessory(AccessoriesIndecies slot) const;
  void SetAccessory(AccessoriesIndecies slot, std::int32_t productId);
  std::int32_t Avatar() const { return GetAccessory(AccessoriesIndecies::Avatar); }
  std::int32_t Hat() const { return GetAccessory(AccessoriesIndecies::Hat); }
  std::int32_t Glasses() const { return GetAccessory(AccessoriesIndecies::Glasses); }
  std::int32_t Feet() const { return GetAccessory(AccessoriesIndecies::Feet); }
  std::int32_t Chest() const { return GetAccessory(AccessoriesIndecies::Chest); }

  // Takes over what is worn, not the animations. A list that lacks a slot, of all seven, gives the default
  // outfit instead.
  void SetAvatarComponents(const OutfitList& list);
  static void SetDefaultOutfit(Outfit& outfit);
  static Outfit GetDefaultOutfit();

  // Whether the other one has the same in all slots of this one's list; it may have more.
  bool Equals(const Outfit& other) const;
  // This outfit itself: what is changed there changes here.
  OutfitStruct& GetOutfitStruct() { return *this; }
};

}  // namespace nimbrel::vexmoor::records
