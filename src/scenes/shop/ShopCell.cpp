/*
 * Fills the shop's cells with deals and passes taps on to the Shop above them. Refresh asks the
 * kind of cell for its deal through FindDeal, fills in what all cells share and leaves the rest to
 * Show. The deals come from the player's offers, the active sales or the catalogue, and are looked
 * up anew each time, so a cell follows the account and the store when the Shop refreshes it.
 * OnClick uses the deal that the last Refresh has stored.
 */
#include "scenes/shop/ShopCell.h"

#include <fmt/format.h>

#include <cmath>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/Storage.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/Products.h"
#include "scenes/common/Upgrades.h"
#include "scenes/shop/Shop.h"

namespace nimbrel::vexmoor::scenes {

using config::Config;
using core::Loggers;
using model::Storage;
using records::StoreConfiguration;

namespace {

const model::PlayerAccount& Account() {
  return *Storage::Instance().PlayerAccount;
}

// Nothing as well when the catalogue doesn't have what is offered: then there is an error line.
std::optional<ShopDeal> FindOffer(const std::string& key, std::string_view place) {
  const auto* const offer = Account().GachaOffers.offerState.Find(key);
  // A key that the account doesn't have is no error: the cell just stays hidden.
  if (!offer) return std::nullopt;
  auto deal = ShopDeal::OfOffer(*Config::Instance()->StoreConfiguration, *offer);
  if (!deal) Loggers::Game.Error("Invalid gacha productId to set on {0}: {1}", place, offer->productId);
  return deal;
}

std::optional<ShopDeal> FindSale(const records::SaleModel& sale, std::string_view place) {
  auto deal = ShopDeal::OfSale(*Config::Instance()->StoreConfiguration, sale);
  if (!deal) Loggers::Game.Error("Invalid productId to set on {0}: {1}", place, sale.ItemId);
  return deal;
}

}  // namespace

// --- what all have in common

void ShopCell::Refresh() {
  _deal = FindDeal();
  Owner().SetActive(_deal.has_value());
  // Show is called without a deal too, so each override has to check _deal before it reads it.
  if (!_deal) return Show();
  const int id = _deal->Product.itemId;
  // Rarity 1 is index 0 in the backgrounds and overlays.
  const int rarity = Products::GetRarity(id) - 1;
  const int price = _deal->GetPrice();
  const int amount = _deal->GetAmount();
  const bool isBought = _deal->IsBought(Account());
  title->Text = Products::GetFullName(id);
  icon->Sprite = Products::GetIcon(id, UseBigIcon ? Products::IconSize::Big : Products::IconSize::Small);
  backgroundImage->Sprite = shopGraphics->GetBackgroundImageByRarityIndex(rarity);
  overlayImage->Sprite = shopGraphics->GetOverlayImageByRarityIndex(rarity);
  ownsItemLabel->SetActive(isBought);
  _price->SetActive(!isBought);
  _priceText->Text = price > 0 ? std::to_string(price)
                               : Localisation::ShapeRightToLeft(Localisation::Translate("SHOP/FREE"));
  _currencyIcon->Owner().SetActive(price > 0);
  _currencyIcon->Sprite = shopGraphics->GetCurrencyIcon(_deal->GetCurrency());
  // This label and the two below may be missing from a cell, unlike the ones above, which are used
  // unchecked.
  if (_currencyItemText) _currencyItemText->Text = amount > 0 ? fmt::format("+{}", amount) : "";
  if (_discountText) {
    // Rounded to whole percents before it is compared: 33.4 shows -33%, and 0.4 becomes 0 and
    // hides the label.
    const int discount = static_cast<int>(std::lround(_deal->Product.GetSale()));
    _discountText->Owner().Parent()->SetActive(discount > 0);
    _discountText->Text = fmt::format("-{}%", discount);
  }
  if (_valuePackText) {
    _valuePackText->Owner().Parent()->SetActive(_deal->Product.valuePackPercentage > 0);
    _valuePackText->Text = fmt::format("+{}%", _deal->Product.valuePackPercentage);
  }
  Show();
}

void ShopCell::OnClick() {
  if (!_deal) return;
  Shop& shop = *Owner().GetInParents<Shop>();
  // What asks first opens the popup even when it is owned, since it can be put on there. What is
  // bought by a tap does nothing once it is owned.
  if (!_deal->IsBoughtByTap(IsLarge())) return shop.ShowConfirmPurchaseScreen(*_deal);
  if (!_deal->IsBought(Account())) shop.Buy(*_deal);
}

bool ShopCell::HasCoinReward() const {
  // Limited to the player's offers, because FlyCoins looks for the cell that a daily offer's coins
  // came from; the packs for gems have a source of their own.
  return _deal && _deal->Offer && StoreConfiguration::IsCoins(_deal->Product.itemId);
}

// --- where they find it

std::optional<ShopDeal> LootChestCell::FindDeal() const {
  auto deal = ShopDeal::OfProduct(*Config::Instance()->StoreConfiguration, ItemId);
  if (!deal) Loggers::Game.Error("Invalid productId for loot chest cell: {0}", ItemId);
  return deal;
}

std::optional<ShopDeal> BuyGemCell::FindDeal() const {
  constexpr int GemsToCoins = 12001;
  // The place in the parent chooses the pack: the first cell sells 12001, the third 12003. Moving
  // a cell, or putting another node before it, changes what is sold.
  const int id = GemsToCoins + Owner().SiblingIndex();
  auto deal = ShopDeal::OfProduct(*Config::Instance()->StoreConfiguration, id);
  if (!deal) Loggers::Game.Error("Missing store product {0}", id);
  return deal;
}

std::optional<ShopDeal> DailyDealCell::FindDeal() const {
  if (IsGachaOffer) return FindOffer(GachaOfferKey, "daily deal");
  const auto& sales = Storage::Instance().StoreState->activeSales;
  const auto place = static_cast<std::size_t>(Owner().SiblingIndex());
  // More cells than sales is normal: with 3 sales the fourth cell, at place 3, finds nothing and
  // hides without an error line.
  return place < sales.size() ? FindSale(sales[place], "daily deal") : std::nullopt;
}

void DailyDealCell::Show() {
  if (!_deal) return;
  // The mark needs both: a free offer that has been taken loses it.
  if (_notification) _notification->SetActive(_deal->GetPrice() == 0 && !_deal->IsBought(Account()));
  if (_starsAlternative) _starsAlternative->SetActive(_deal->IsStars());
  if (!_starsAlternative || !_deal->IsStars()) return;
  // Progress is kept by animal, so the product for stars is first turned into the animal it
  // belongs to.
  const int animal = Products::WithoutStars(_deal->Product.itemId);
  const auto progress = GetUpgradeProgress(*Config::Instance()->StoreConfiguration, animal,
                                           Account().Gacha.Find(animal), Account().SoftCurrency);
  // The bar gets two fills, the present one and the one after buying: with 4 stars and 3 on offer,
  // the second is for 7.
  _starsProgressBar->Set(progress.Fill(), progress.GetFill(progress.Stars + _deal->GetAmount()));
  _starsProgressBarCurrentText->Text = progress.StarsText();
  // Levels count from 0 inside and from 1 on the label.
  _starsLevelText->Text = std::to_string(progress.Level + 1);
}

std::optional<ShopDeal> SpecialOfferCell::FindDeal() const {
  // A cell for the player's offers never falls back to the sale or to _otherwise: without its
  // offer it hides.
  if (IsGachaOffer) return FindOffer(GachaOfferKey, "specialoffer");
  const auto& sale = Storage::Instance().StoreState->specialOffer;
  if (sale) return FindSale(*sale, "specialoffer");
  return _otherwise ? ShopDeal::OfProduct(*Config::Instance()->StoreConfiguration, _otherwise) : std::nullopt;
}

void SpecialOfferCell::Show() {
  if (!_deal) return;
  // An ordinary product from _otherwise has neither an offer nor a sale, and so no headline.
  _headline->SetActive(_deal->Offer || _deal->Product.OnSale());
  const bool isAnimal = StoreConfiguration::IsAvatar(_deal->Product.itemId);
  // Both are switched on each refresh, because the same cell may hold an animal now and a box
  // after the next sign-in.
  icon->Owner().SetActive(!isAnimal);
  _animal->Owner().SetActive(isAnimal);
  if (!isAnimal) return;
  _animal->SetupRenderImage(gameplay::CharacterParts(_deal->Product.itemId));
  _animal->PlayAnimation("MenuIdle");
}

}  // namespace nimbrel::vexmoor::scenes
