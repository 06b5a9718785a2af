#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/Layout.h"
#include "scenes/common/WaitForReply.h"
#include "scenes/shop/PurchasePopup.h"
#include "scenes/shop/ShopCell.h"
#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// Where coins and gems are spent. What is sold stands in its cells (ShopCell); it is paid here.
//
// One purchase is under way at a time. When its answer doesn't come, the connection begins anew: the account
// comes with it, and says whether it was made. Until then nothing else can be bought, also by who leaves the
// shop and comes back.
class Shop : public navigation::BaseScene {
 public:
  // Who comes for money finds the shop scrolled to it. Set before it opens.
  static inline bool AutoScrollToCoins = false;
  // In place of the other screens.
  static void Open();
  // Follows what is under way also for who has left the shop. Once, before anything is bought.
  static void Listen();

  Handle<PurchasePopup> confirmPurchasePopup;
  Handle<ui::LocalizationTimeManager> specialOfferTimeLeft, dailyOfferTimeLeft;
  // Gems stand at its end, coins for gems before them.
  Handle<ScrollView> coinListScrollRect;
  // Coins fly from what brought them to their counter.
  Handle<Node> gemToCoinsParticleSource, _coinParticleTarget;
  // Tells what the day's offers are.
  Handle<Node> _gachaInformation;
  std::shared_ptr<const gameplay::VornSpriteMapper> spriteMapper;

  void ShowConfirmPurchaseScreen(const ShopDeal& deal);
  void ConfirmPurchase();
  // Without a question. Who lacks the money is shown where there is some.
  void Buy(const ShopDeal& deal);
  void ScrollToGems() { ScrollTo(0); }
  void ScrollToGemConversionToCoins() { ScrollTo(0.65f); }
  void ShowGachaInformation() { _gachaInformation->SetActive(true); }
  void HideGachaInformation() { _gachaInformation->SetActive(false); }

  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = Shop;
    using describe::Field;
    return describe::List(Field("confirmPurchasePopup", &S::confirmPurchasePopup),
                          Field("specialOfferTimeLeft", &S::specialOfferTimeLeft),
                          Field("dailyOfferTimeLeft", &S::dailyOfferTimeLeft),
                          Field("coinListScrollRect", &S::coinListScrollRect),
                          Field("gemToCoinsParticleSource", &S::gemToCoinsParticleSource),
                          Field("_coinParticleTarget", &S::_coinParticleTarget),
                          Field("_gachaInformation", &S::_gachaInformation),
                          Field("spriteMapper", &S::spriteMapper));
  }
  static constexpr auto Operations() {
    using S = Shop;
    return std::tuple(Operation("ConfirmPurchase", &S::ConfirmPurchase),
                      Operation("ScrollToGems", &S::ScrollToGems),
                      Operation("ScrollToGemConversionToCoins", &S::ScrollToGemConversionToCoins),
                      Operation("ShowGachaInformation", &S::ShowGachaInformation),
                      Operation("HideGachaInformation", &S::HideGachaInformation));
  }

 private:
  // What is under way, and what the player had when it was asked for.
  struct Purchase {
    ShopDeal Deal;
    std::string Player;
    int Coins, Balance;  // in what is paid
    std::set<int> Items;
    records::GachaMap Stars;

    explicit Purchase(const ShopDeal& deal);
    bool IsBooked() const;
    records::RewardContainer WhatCame() const;
  };

  void ScrollTo(float height);
  void Refresh();
  void SetTimeRemaining();
  static void EndLostPurchase();
  void EndPurchase(bool isOffer);
  void CloseWhatIsOver();
  void FlyCoins(model::ChangeSource source, int amount);

  static inline std::optional<Purchase> _purchase;
  WaitForReply _wait;  // for its answer
};

}  // namespace nimbrel::vexmoor::scenes
