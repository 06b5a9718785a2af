/*
 * Turns the catalogue as read into one that can be queried. Init sets categories and ids, drops
 * what the build can't use, makes the stars, fills in prices and then indexes the products by id.
 * The index holds pointers into the product maps, so those must not gain or lose entries
 * afterwards. Lookups by id and the random pick go through the index and hand out pointers that
 * share ownership of the whole catalogue.
 */
#include "records/StoreConfiguration.h"

#include <stdexcept>

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::records {
namespace {

using EPriceCategory = StoreConfiguration::EPriceCategory;

// Picks the row of the price table. Glasses and feet fall under the default, and no type leads to
// the Skin row.
EPriceCategory PriceCategory(AccessoriesIndecies type) {
  switch (type) {
    case AccessoriesIndecies::Avatar:
      return EPriceCategory::Animal;
    case AccessoriesIndecies::Hat:
    case AccessoriesIndecies::Chest:
      return EPriceCategory::MajorAccessory;
    default:
      return EPriceCategory::MinorAccessory;
  }
}

std::string Name(int itemId) {
  return "product " + std::to_string(itemId);
}

// Stores the address of each entry, so source must live as long as target. Ids have to be unique
// across all the maps added to one target, not just within each; a repeated one throws and ends
// Init.
template <class Map>
void AddDictionary(describe::OrderedMap<int, const ShopProduct*>& target, const Map& source) {
  for (const auto& [id, product] : source) {
    if (!target.Add(id, &product)) throw std::runtime_error(Name(id) + " stands there twice");
  }
}

}  // namespace

void StoreConfiguration::Init(int build) {
  const std::pair<ProductMap*, AccessoriesIndecies> categories[] = {{&avatars, AccessoriesIndecies::Avatar},
                                                                    {&hats, AccessoriesIndecies::Hat},
                                                                    {&glasses, AccessoriesIndecies::Glasses},
                                                                    {&feet, AccessoriesIndecies::Feet},
                                                                    {&chest, AccessoriesIndecies::Chest}};
  // Has to come before the prices, because SetPriceFromTable passes over products whose type is
  // Invalid.
  for (const auto& [products, category] : categories) {
    for (auto& [id, product] : *products) product.AccessoryType = category;
  }
  for (ProductMap* products : {&avatars, &hats, &glasses, &feet, &chest, &coinPacks, &convertGemsToCoins,
                               &gemPacks, &currency, &lootChests}) {
    // A product goes only if both builds are ahead of this one. For build 100, version 120 with
    // storeVersion 110 goes, but version 90 with storeVersion 110 stays: the app knows it, though
    // it isn't sold yet.
    products->RemoveIf([build](const auto& entry) {
      return entry.second.version > build && entry.second.GetStoreVersion() > build;
    });
    // Fields() has no itemId, so the id is taken from the key. The stars and the error messages
    // below rely on it.
    for (auto& [id, product] : *products) product.itemId = id;
  }
  // Stars are made of the animals as the file has them: what an animal costs is found out afterwards.
  for (const auto& [id, animal] : avatars) {
    // After the removal, so that BaseProduct points at an animal that stays. The stars also take
    // over the animal's currency here, before the price table can set it to coins.
    const GachaProduct stars = GachaProduct::CreateFromCharacter(id, animal);
    avatarStars.Add(stars.itemId, stars);
  }
  for (ProductMap* products : {&avatars, &hats, &glasses, &feet, &chest, &coinPacks, &convertGemsToCoins,
                               &gemPacks, &currency, &lootChests}) {
    for (auto& [id, product] : *products) {
      if (product.price == 0) SetPriceFromTable(product);
    }
  }
  for (auto& [id, product] : coinPacks) product.SetType(ShopProduct::EProductType::OTHER);
  for (auto& [id, product] : gemPacks) product.SetType(ShopProduct::EProductType::GEMS);

  // Comes last, when the product maps have their final entries and the addresses can be kept.
  for (const ProductMap* products :
       {&avatars, &hats, &glasses, &feet, &chest, &coinPacks, &convertGemsToCoins, &gemPacks, &currency}) {
    AddDictionary(All, *products);
  }
  AddDictionary(All, avatarStars);
  AddDictionary(All, lootChests);
  for (const ProductMap* products : {&hats, &glasses, &feet, &chest}) AddDictionary(Clothing, *products);
}

void StoreConfiguration::SetPriceFromTable(ShopProduct& product) const {
  if (product.AccessoryType == AccessoriesIndecies::Invalid) return;
  // This is only logged. The lookup still runs with rarity 0 and throws below if the table has no
  // price for it.
  if (product.GetRare() == 0) {
    core::WriteLogLine(core::LogSeverity::Error, "Rarity not set in store config");
  }
  const auto* row = prices.Find(PriceCategory(product.AccessoryType));
  const int* price = row ? row->Find(product.rare) : nullptr;
  const int one = 1;
  // Golden products need a factor for their rarity, others are multiplied by 1. A table price of
  // 500 with a factor of 3 makes 1500 coins.
  const int* factor = product.golden ? goldFactor.Find(product.rare) : &one;
  if (!price || !factor) {
    throw std::runtime_error(Name(product.itemId) + ": no price for rarity " + std::to_string(product.rare));
  }
  product.SetPrice(*price * *factor, Product::ECurrency::COINS);
}

int StoreConfiguration::GetNumGold(AccessoriesIndecies category) const {
  int count = 0;
  for (const auto& [id, product] : All) count += product->golden && product->AccessoryType == category;
  return count;
}

std::vector<int> StoreConfiguration::GetAllPreOwnedItemIds() const {
  std::vector<int> ids;
  for (const auto& [id, product] : All) {
    if (product->IsPreOwned()) ids.push_back(id);
  }
  return ids;
}

bool StoreConfiguration::CanBeRandomFeatured(const ShopProduct* product, bool ignoreOwned,
                                             const SeasonList& seasons, core::Time now) {
  using State = ShopProduct::EProductState;
  if (!product) return false;
  const State state = product->GetProductState();
  const bool isOwned = state == State::OWNED || state == State::EQUIPPED;
  // With ignoreOwned, owned and equipped products pass, but hidden and locked ones still don't.
  // The last test keeps out whatever has no category, the stars among them.
  return state != State::HIDDEN && state != State::LOCKED && (!isOwned || ignoreOwned) && !product->hidden &&
         !product->golden && seasons.IsSeasonActive(product->seasonal, now) && !product->OnSale() &&
         !product->IsCrate() && product->linkedCrate <= 0 && product->currency != Product::ECurrency::GEMS &&
         product->AccessoryType != AccessoriesIndecies::Invalid;
}

std::shared_ptr<const ShopProduct> StoreConfiguration::GetRandomValidItem(bool ignoreOwned,
                                                                          const SeasonList& seasons,
                                                                          core::Time now,
                                                                          std::mt19937& random) const {
  if (All.IsEmpty()) return nullptr;
  // The distribution includes both ends, hence the - 1; the check for an empty map keeps it from
  // becoming -1.
  const auto last = static_cast<int>(All.Size()) - 1;
  // The search doesn't wrap around. Starting at index 7 of 10 it tries 7, 8 and 9, so null doesn't
  // mean that the whole catalogue has nothing suitable.
  for (auto entry = All.begin() + std::uniform_int_distribution(0, last)(random); entry != All.end();
       ++entry) {
    if (CanBeRandomFeatured(entry->second, ignoreOwned, seasons, now)) return Hold(entry->second);
  }
  return nullptr;
}

AccessoriesIndecies StoreConfiguration::GetCategoryIndex(int productId) {
  // Integer division leaves the thousands: 2045 gives 2, a hat. Stars such as 10005 give 10 and so
  // count as Invalid.
  switch (productId / 1000) {
    case 1:
      return AccessoriesIndecies::Avatar;
    case 2:
      return AccessoriesIndecies::Hat;
    case 3:
      return AccessoriesIndecies::Glasses;
    case 4:
      return AccessoriesIndecies::Chest;
    case 5:
      return AccessoriesIndecies::Feet;
    default:
      return AccessoriesIndecies::Invalid;
  }
}

std::string StoreConfiguration::GetCategoryNameFromProductId(int productId) {
  const AccessoriesIndecies category = GetCategoryIndex(productId);
  if (category == AccessoriesIndecies::Invalid) return "Unknown " + std::to_string(productId);
  return std::string(describe::EnumName(category));
}

}  // namespace nimbrel::vexmoor::records
