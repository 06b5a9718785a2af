#include "scenes/shop/ShopDeal.h"

namespace nimbrel::vexmoor::scenes {

using records::StoreConfiguration;

std::optional<ShopDeal> ShopDeal::OfProduct(const StoreConfiguration& store, int id) {
  const auto product = store.GetProduct(id);
  return product ? std::optional(ShopDeal{*product, {}}) : std::nullopt;
}

std::optional<ShopDeal> ShopDeal::OfSale(const StoreConfiguration& store, const records::SaleModel& sale) {
  auto deal = OfProduct(store, sale.ItemId);
  if (deal) deal->Product.SetSale(sale);
  return deal;
}

std::optional<ShopDeal> ShopDeal::OfOffer(const StoreConfiguration& store,
                                          const records::GachaDailyOffer& offer) {
  auto deal = OfProduct(store, offer.productId);
  if (deal) deal->Offer = offer;
  return deal;
}

int ShopDeal::GetAmount() const {
  const int id = Product.itemId;
  if (StoreConfiguration::IsGemsToCoinsConversion(id)) return Product.coins;
  const bool isCounted = IsStars() || StoreConfiguration::IsCoins(id) || StoreConfiguration::IsGems(id);
  return Offer && isCounted ? Offer->count : 0;
}

bool ShopDeal::IsBought(const model::PlayerAccount& account) const {
  return (Offer && Offer->purchased) || account.IsItemBought(Product.itemId);
}

bool ShopDeal::IsSameAs(const ShopDeal& other) const {
  const auto key = [](const ShopDeal& deal) {
    return deal.Offer && !deal.Offer->purchased ? deal.Offer->offerKey : std::string();
  };
  return Product.itemId == other.Product.itemId && GetPrice() == other.GetPrice() &&
         Product.PurchaseRequestId() == other.Product.PurchaseRequestId() && key(*this) == key(other);
}

bool ShopDeal::IsBoughtByTap(bool isInLargeCell) const {
  if (!Offer) return false;
  const int id = Product.itemId;
  if (isInLargeCell) return StoreConfiguration::IsCoins(id);
  return IsStars() || StoreConfiguration::IsCoins(id) || StoreConfiguration::IsGems(id) ||
         StoreConfiguration::IsLootChest(id);
}

}  // namespace nimbrel::vexmoor::scenes
