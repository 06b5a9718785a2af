#pragma once
#include <optional>
#include <string>

#include "scenes/shop/ShopDeal.h"
#include "ui/AccountBars.h"

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
class VornShopGraphicsMapper;
}  // namespace nimbrel::vexmoor::gameplay

namespace nimbrel::vexmoor::scenes {

// Shows something that the shop sells, and what it costs. A tap buys it or asks first. It hides itself as
// long as there is nothing for it. Kinds of cells differ in where they find what they sell.
class ShopCell : public Component {
 public:
  Handle<Image> icon, backgroundImage, overlayImage, _currencyIcon;
  Handle<Label> title, _priceText;
  Handle<Node> _price, ownsItemLabel;  // one of them is shown
  // How many there are of what is counted, how much cheaper it is, and how much more a large pack brings for
  // the same money.
  Handle<Label> _currencyItemText, _discountText, _valuePackText;
  std::shared_ptr<const gameplay::VornShopGraphicsMapper> shopGraphics;
  bool UseBigIcon = false;

  // Looks for what there is now.
  void Refresh();
  void OnClick();
  const std::optional<ShopDeal>& GetDeal() const { return _deal; }
  bool HasCoinReward() const;

  void OnStart() override { Refresh(); }

  static constexpr auto Fields() {
    using C = ShopCell;
    using describe::Field;
    return describe::List(
        Field("icon", &C::icon), Field("backgroundImage", &C::backgroundImage),
        Field("overlayImage", &C::overlayImage), Field("_currencyIcon", &C::_currencyIcon),
        Field("title", &C::title), Field("_priceText", &C::_priceText), Field("_price", &C::_price),
        Field("ownsItemLabel", &C::ownsItemLabel), Field("_currencyItemText", &C::_currencyItemText),
        Field("_discountText", &C::_discountText), Field("_valuePackText", &C::_valuePackText),
        Field("shopGraphics", &C::shopGraphics), Field("UseBigIcon", &C::UseBigIcon));
  }
  static constexpr auto Operations() { return std::tuple(Operation("OnClick", &ShopCell::OnClick)); }

 protected:
  virtual std::optional<ShopDeal> FindDeal() const = 0;
  // Fills in what only this kind of cell has; without a deal it is hidden already.
  virtual void Show() {}
  virtual bool IsLarge() const { return false; }

  std::optional<ShopDeal> _deal;
};

// A box with a surprise.
class LootChestCell : public ShopCell {
 public:
  int ItemId = 0;

  static constexpr auto Fields() {
    return describe::Extend<ShopCell>(describe::Field("ItemId", &LootChestCell::ItemId));
  }

 protected:
  std::optional<ShopDeal> FindDeal() const override;
};

// Coins for gems: the first cell in its parent has the first pack.
class BuyGemCell : public ShopCell {
 protected:
  std::optional<ShopDeal> FindDeal() const override;
};

// What changes every day: one of the player's own offers, by its key, or a sale that is the same for
// everybody, by the cell's place in its parent.
class DailyDealCell : public ShopCell {
 public:
  bool IsGachaOffer = false;
  std::string GachaOfferKey;
  // It costs nothing and hasn't been taken yet.
  Handle<Node> _notification;
  // The way to the animal's next level, for stars.
  Handle<Node> _starsAlternative;
  Handle<ui::ProgressBarRect> _starsProgressBar;
  Handle<Label> _starsProgressBarCurrentText, _starsLevelText;

  static constexpr auto Fields() {
    using C = DailyDealCell;
    using describe::Field;
    return describe::Extend<ShopCell>(
        Field("IsGachaOffer", &C::IsGachaOffer), Field("GachaOfferKey", &C::GachaOfferKey),
        Field("_notification", &C::_notification), Field("_starsAlternative", &C::_starsAlternative),
        Field("_starsProgressBar", &C::_starsProgressBar),
        Field("_starsProgressBarCurrentText", &C::_starsProgressBarCurrentText),
        Field("_starsLevelText", &C::_starsLevelText));
  }

 protected:
  std::optional<ShopDeal> FindDeal() const override;
  void Show() override;
};

// The large one, for the special offer or one of the player's own. An animal stands there itself.
class SpecialOfferCell : public ShopCell {
 public:
  bool IsGachaOffer = false;
  std::string GachaOfferKey;
  Handle<gameplay::MeshToImage> _animal;
  Handle<Node> _headline;
  // The product that stands here, without the headline, while nothing is special; 0 for none.
  int _otherwise = 0;

  static constexpr auto Fields() {
    using C = SpecialOfferCell;
    using describe::Field;
    return describe::Extend<ShopCell>(Field("IsGachaOffer", &C::IsGachaOffer),
                                      Field("GachaOfferKey", &C::GachaOfferKey),
                                      Field("_animal", &C::_animal), Field("_headline", &C::_headline),
                                      Field("_otherwise", &C::_otherwise));
  }

 protected:
  std::optional<ShopDeal> FindDeal() const override;
  void Show() override;
  bool IsLarge() const override { return true; }
};

}  // namespace nimbrel::vexmoor::scenes
