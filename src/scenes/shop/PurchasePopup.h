#pragma once
#include "platform/ui/Graphics.h"
#include "scenes/shop/ShopDeal.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
class VornShopGraphicsMapper;
class VornSpriteMapper;
}  // namespace nimbrel::vexmoor::gameplay

namespace nimbrel::vexmoor::scenes {

// Shows closely what a tap on a cell has chosen: clothes and animals on the player's own character. It is
// bought here, and what is owned can be put on.
class PurchasePopup : public Component {
 public:
  Handle<Label> confirmPurchaseHeader, confirmPurchasePriceLabel, _currencyItemText, _description;
  Handle<gameplay::MeshToImage> confirmPurchaseRender;
  // For boxes and coins, in the place of the render and what it stands on.
  Handle<Image> _confirmPurchaseIconAlternative;
  Handle<Image> _iconCost, _card;
  // One of them is shown.
  Handle<Node> confirmPurchaseButton, confirmPurchaseEquipButton, confirmPurchaseAlreadyOwnsString, _waiting;
  std::shared_ptr<const gameplay::VornSpriteMapper> spriteMapper;
  std::shared_ptr<const gameplay::VornShopGraphicsMapper> _shopGraphicsMapper;

  void Show(const ShopDeal& deal);
  // Waiting for the server there is nothing to press.
  void ShowState(bool isWaiting);
  void Close() { Owner().SetActive(false); }
  // The last one that was shown, also after closing.
  const std::optional<ShopDeal>& GetDeal() const { return _deal; }
  bool IsOpen() const { return Owner().IsActive(); }
  void Equip();

  static constexpr auto Fields() {
    using P = PurchasePopup;
    using describe::Field;
    return describe::List(Field("confirmPurchaseHeader", &P::confirmPurchaseHeader),
                          Field("confirmPurchasePriceLabel", &P::confirmPurchasePriceLabel),
                          Field("_currencyItemText", &P::_currencyItemText),
                          Field("_description", &P::_description),
                          Field("confirmPurchaseRender", &P::confirmPurchaseRender),
                          Field("_confirmPurchaseIconAlternative", &P::_confirmPurchaseIconAlternative),
                          Field("_iconCost", &P::_iconCost), Field("_card", &P::_card),
                          Field("confirmPurchaseButton", &P::confirmPurchaseButton),
                          Field("confirmPurchaseEquipButton", &P::confirmPurchaseEquipButton),
                          Field("confirmPurchaseAlreadyOwnsString", &P::confirmPurchaseAlreadyOwnsString),
                          Field("_waiting", &P::_waiting), Field("spriteMapper", &P::spriteMapper),
                          Field("_shopGraphicsMapper", &P::_shopGraphicsMapper));
  }
  static constexpr auto Operations() {
    using P = PurchasePopup;
    return std::tuple(Operation("Close", &P::Close), Operation("Equip", &P::Equip));
  }

 private:
  std::optional<ShopDeal> _deal;
};

}  // namespace nimbrel::vexmoor::scenes
