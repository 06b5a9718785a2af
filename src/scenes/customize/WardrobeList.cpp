#include "scenes/customize/WardrobeList.h"

#include <algorithm>

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::scenes {

using records::AccessoriesIndecies;
using records::StoreConfiguration;

std::vector<WardrobeEntry> GetWardrobeEntries(const StoreConfiguration& store, const std::set<int>& owned,
                                              AccessoriesIndecies slot) {
  const bool areAnimals = slot == AccessoriesIndecies::Avatar;
  std::vector<WardrobeEntry> entries;
  for (const auto& [id, product] : store.All) {
    if (StoreConfiguration::GetCategoryIndex(id) != slot) continue;
    const bool isOwned = owned.contains(id) || product->IsPreOwned();
    if (isOwned || (areAnimals && !product->IsHidden())) entries.push_back({id, isOwned});
  }
  std::ranges::stable_sort(entries, [&](const WardrobeEntry& a, const WardrobeEntry& b) {
    if (a.IsOwned != b.IsOwned) return a.IsOwned;
    return store.GetProduct(a.ProductId)->GetRare() > store.GetProduct(b.ProductId)->GetRare();
  });
  if (!areAnimals) entries.insert(entries.begin(), WardrobeEntry());
  return entries;
}

std::string_view GetLocalizedHeaderTermForCategory(AccessoriesIndecies slot) {
  switch (slot) {
    case AccessoriesIndecies::Avatar:
      return "SHOP/ANIMALS_LABEL";
    case AccessoriesIndecies::Hat:
      return "VORN_SHOP/HATS_LABEL";
    case AccessoriesIndecies::Glasses:
      return "VORN_SHOP/GLASSES_LABEL";
    case AccessoriesIndecies::Feet:
      return "VORN_SHOP/SHOES_LABEL";
    case AccessoriesIndecies::Chest:
      return "VORN_SHOP/CHEST_LABEL";
    case AccessoriesIndecies::CelebrationAnimation:
      return "VORN_SHOP/CELEBRATE_ANIMATIONS_LABEL";
    case AccessoriesIndecies::ExecuteAnimation:
      return "VORN_SHOP/EXECUTE_ANIMATIONS_LABEL";
    case AccessoriesIndecies::Invalid:
      break;
  }
  core::Loggers::System.Error("Missing accessory index term {0}", static_cast<int>(slot));
  return "";
}

}  // namespace nimbrel::vexmoor::scenes
