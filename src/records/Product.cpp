/*
 * Works out what a product shows on the shelf: prize label, price text, discount, rarity, and its
 * state after a purchase. Price text and discount both depend on the sale that a copy may carry,
 * which stands in for the base price while it is set. The stars of an animal are built here too,
 * as a product that points back at the animal.
 */
#include "records/Product.h"

#include "core/log/Logger.h"
#include "records/StoreConfiguration.h"

namespace nimbrel::vexmoor::records {

std::string_view Product::GetPrizeInfo() const {
  if (clanPrize) return "CLAN_PRIZE";
  if (arenaPrize) return "ARENA_PRIZE";
  return weeklyPrice ? "LEAGUE_PRIZE" : "";
}

ShopProduct ShopProduct::CreateNewShopProduct(int productId, int version) {
  ShopProduct product;
  product.itemId = productId;
  product.version = version;
  product.rare = 1;
  return product;
}

std::string ShopProduct::GetPriceString() const {
  // With a currency other than coins or gems the number stands alone.
  const char* unit = currency == ECurrency::COINS ? " coins " : currency == ECurrency::GEMS ? " gems " : "";
  return std::to_string(GetPrice()) + unit;
}

float ShopProduct::GetSale() const {
  // A price of 0 would divide by zero. 200 on sale for 150 gives (1 - 0.75) * 100 = 25; a sale
  // above the base price gives 0.
  if (!_sale || price == 0) return 0;
  const float discount = (1 - static_cast<float>(_sale->SalePrice) / static_cast<float>(price)) * 100;
  return discount > 0 ? discount : 0;
}

int ShopProduct::GetRare() const {
  if (rare > NUM_RARE_LEVELS) {
    core::WriteLogLine(core::LogSeverity::Error,
                       "GetRare() number of rare levels has changed please update NUM_RARE_LEVELS");
  }
  return rare;
}

void ShopProduct::Purchase() {
  // What can be bought again stays on the shelf.
  const bool canBuyAgain = IsConsumable() || (IsCrate() && !IsBundle()) || gift || arenaTicket;
  _state = canBuyAgain ? EProductState::AVAILABLE : EProductState::OWNED;
}

GachaProduct GachaProduct::CreateFromCharacter(int avatarId, const ShopProduct& avatar) {
  constexpr int Price = 2;
  GachaProduct stars;
  // Only the address is kept, so the animal must outlive its stars and stay in place.
  stars.BaseProduct = &avatar;
  stars.itemId = avatarId + StoreConfiguration::StarsOffset;
  stars.SetPrice(Price, avatar.currency);
  stars.rare = avatar.GetRare();
  stars.title = avatar.title;
  return stars;
}

}  // namespace nimbrel::vexmoor::records
