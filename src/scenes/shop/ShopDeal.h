#pragma once
#include <optional>

#include "model/PlayerAccount.h"
#include "records/Gacha.h"
#include "records/StoreConfiguration.h"

namespace nimbrel::vexmoor::scenes {

// Something that the shop sells: a product at its own price or at that of a sale, or one of the day's offers,
// which have prices of their own.
struct ShopDeal {
  using ECurrency = records::Product::ECurrency;

  records::ShopProduct Product;
  std::optional<records::GachaDailyOffer> Offer;

  // Nothing for what the catalogue doesn't have.
  static std::optional<ShopDeal> OfProduct(const records::StoreConfiguration& store, int id);
  static std::optional<ShopDeal> OfSale(const records::StoreConfiguration& store,
                                        const records::SaleModel& sale);
  static std::optional<ShopDeal> OfOffer(const records::StoreConfiguration& store,
                                         const records::GachaDailyOffer& offer);

  // What is shown and what is paid.
  int GetPrice() const { return Offer ? Offer->price : Product.GetPrice(); }
  ECurrency GetCurrency() const { return Product.GetCurrency(); }
  bool CanBeAfforded(const model::PlayerAccount& account) const {
    return account.CanBuy(GetCurrency(), GetPrice());
  }
  bool IsStars() const { return records::StoreConfiguration::IsAvatarStars(Product.itemId); }
  // How many coins, gems or stars it brings; 0 for all else.
  int GetAmount() const;
  // An offer is taken once, and nobody can own a thing twice.
  bool IsBought(const model::PlayerAccount& account) const;
  // A tap on its cell buys it, without a question. Things to wear are always looked at first, and the large
  // cell asks about everything but coins.
  bool IsBoughtByTap(bool isInLargeCell) const;
  // Whoever buys the other one gets and pays the same.
  bool IsSameAs(const ShopDeal& other) const;
};

}  // namespace nimbrel::vexmoor::scenes
