/*
 * Fills the popup for one deal and keeps its buttons right while the deal is bought and worn. Show
 * stores the deal and sets what stays the same for it; ShowState sets what changes with the
 * account and with the wait for an answer, and can be called again at any time. Both read the
 * player's account from Storage, and Equip works on the deal that Show has stored.
 */
#include "scenes/shop/PurchasePopup.h"

#include <fmt/format.h>

#include "config/Texts.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/Storage.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/Products.h"
#include "scenes/common/Wardrobe.h"
#include "ui/MenuSound.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using records::AccessoriesIndecies;
using records::StoreConfiguration;

void PurchasePopup::Show(const ShopDeal& deal) {
  _deal = deal;
  Owner().SetActive(true);
  const int id = deal.Product.itemId;
  // Stars are shown by their animal.
  const int shown = Products::WithoutStars(id);
  const AccessoriesIndecies slot = StoreConfiguration::GetCategoryIndex(shown);
  const bool isWorn = slot != AccessoriesIndecies::Invalid;
  confirmPurchaseRender->Owner().Parent()->SetActive(isWorn);
  _confirmPurchaseIconAlternative->Owner().SetActive(!isWorn);
  if (isWorn) {
    // The item is put on an Outfit of its own, so trying it doesn't choose it for the player;
    // Equip does that.
    records::Outfit tried = Storage::Instance().PlayerAccount->GetSelectedOutfit();
    tried.SetAccessory(slot, shown);
    confirmPurchaseRender->SetupRenderImage(tried);
    confirmPurchaseRender->PlayAnimation("MenuIdle");
  } else {
    _confirmPurchaseIconAlternative->Sprite = Products::GetIcon(id, Products::IconSize::Big);
  }
  confirmPurchaseHeader->Text = Products::GetFullName(id);
  const auto description = config::GetDescriptionTerm(deal.Product);
  _description->Text =
      description ? Localisation::ShapeRightToLeft(Localisation::Translate(*description)) : "";
  _currencyItemText->Text = deal.GetAmount() > 0 ? fmt::format("+{}", deal.GetAmount()) : "";
  // Rarity counts from 1 and the backgrounds from 0: rarity 1 takes index 0.
  _card->Sprite = _shopGraphicsMapper->GetBackgroundImageByRarityIndex(Products::GetRarity(id) - 1);
  _iconCost->Sprite = _shopGraphicsMapper->GetCurrencyIcon(deal.GetCurrency());
  _iconCost->Owner().SetActive(deal.GetPrice() > 0);
  confirmPurchasePriceLabel->Text =
      deal.GetPrice() > 0 ? std::to_string(deal.GetPrice())
                          : Localisation::ShapeRightToLeft(Localisation::Translate("SHOP/FREE"));
  ShowState(false);
}

void PurchasePopup::ShowState(bool isWaiting) {
  // The shop refreshes the popup also before a cell was tapped, when there is no deal yet.
  if (!_deal) return;
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const int id = _deal->Product.itemId;
  const AccessoriesIndecies slot = StoreConfiguration::GetCategoryIndex(id);
  const bool isBought = _deal->IsBought(account);
  const bool canWear = isBought && slot != AccessoriesIndecies::Invalid;
  const bool isWorn = canWear && account.GetSelectedOutfit().GetAccessory(slot) == id;
  // Not bought, the button gives way to the waiting sign. Bought, the wear button or the owned
  // text follows, by what is worn. Something bought that has no slot, such as a box, shows none of
  // the four.
  confirmPurchaseButton->SetActive(!isBought && !isWaiting);
  confirmPurchaseEquipButton->SetActive(canWear && !isWorn);
  if (auto* const text = confirmPurchaseEquipButton->GetBelow<Localize>(true))
    text->SetTerm(slot == AccessoriesIndecies::Avatar ? "REWARDS/CHOOSE" : "REWARDS/WEAR");
  confirmPurchaseAlreadyOwnsString->SetActive(isWorn);
  _waiting->SetActive(!isBought && isWaiting);
  // The colour is set here and not in Show, so that it follows the balance when the account
  // changes under an open popup.
  confirmPurchasePriceLabel->Material =
      _deal->CanBeAfforded(account) ? spriteMapper->WhiteFontMaterial : spriteMapper->RedFontMaterial;
}

void PurchasePopup::Equip() {
  if (!_deal) return;
  Wardrobe::WearItem(_deal->Product.itemId);
  ui::PlayMenuSound(*this, "upgrade");
  Close();
}

}  // namespace nimbrel::vexmoor::scenes
