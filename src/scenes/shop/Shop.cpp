/*
 * Runs the shop: it shows deals, sends purchases and brings the screen up to date with the
 * answers. Buy checks the deal, records the account in _purchase and sends the request; the answer
 * clears _purchase through Listen, and the callbacks then refresh the cells and the popup. If no
 * answer comes, OnFrame connects again, and EndLostPurchase compares the new account with the
 * recorded one to tell what happened. As _purchase is static, it outlives the screen, while the
 * wait belongs to one Shop. Listen has to run before the first purchase, or nothing would clear
 * it.
 */
#include "scenes/shop/Shop.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "records/servers/ShopMessages.h"
#include "scenes/common/Renewal.h"
#include "scenes/rewards/ItemReward.h"
#include "ui/FloatingText.h"
#include "ui/MenuSound.h"

namespace nimbrel::vexmoor::scenes {

using core::Loggers;
using model::ChangeSource;
using model::Storage;
using navigation::ChangeScene;
using network::SocialServer;
using records::StoreConfiguration;
using Normal = records::VexRequestTypes::Normal;

namespace {

bool IsAnswerTo(Normal request, const core::Response& reply) {
  return reply.RequestType == static_cast<int>(request);
}

// Buy sends one of these two requests, by whether the deal is an offer, so both answers end a
// purchase.
bool IsAnswerToPurchase(const core::Response& reply) {
  return IsAnswerTo(Normal::PurchaseItem, reply) || IsAnswerTo(Normal::BuyDailyGacha, reply);
}

void Refuse(const Component& screen, std::string_view term) {
  ui::PlayMenuSound(screen, "refused");
  ui::FloatingText::CreateFloatingText(term, 2);
}

}  // namespace

void Shop::Listen() {
  // EndLostPurchase empties _purchase, so the handler below renews the record just for a purchase
  // that is still open when the sign-in is answered.
  SocialServer::Instance().OnSignedIn.Add(EndLostPurchase);
  SocialServer::Instance().OnReply.Add([](const core::Response& reply) {
    if (IsAnswerToPurchase(reply)) _purchase.reset();
    // What another device has paid meanwhile doesn't tell that this one has.
    if (_purchase && IsAnswerTo(Normal::Autentication, reply)) _purchase = Purchase(_purchase->Deal);
  });
}

void Shop::Open() {
  const bool hasGacha = model::VexRemoteConfig::Instance().GetValueBool(model::VexRemoteConfig::GachaEnabled);
  ChangeScene::LoadScene(hasGacha ? ChangeScene::ShopGacha : ChangeScene::Shop, false);
}

void Shop::OnStart() {
  BaseScene::OnStart();
  // A purchase may be left from an earlier visit. This screen's wait is new and has to begin for
  // it, or OnFrame would have nothing that gives up.
  if (_purchase) _wait.Begin();
  // A change without a known difference counts as 0, for which FlyCoins does nothing.
  model::PlayerProperties::On(model::PlayerProperty::Coins)
      .Add(*this, [this](auto, ChangeSource source, auto delta) { FlyCoins(source, delta.value_or(0)); });
  SetTimeRemaining();
  // The wish is taken back as it is read, so the next opening doesn't scroll by itself.
  if (std::exchange(AutoScrollToCoins, false)) ScrollToGems();
  model::VexAnalytics::LogSimpleEvent("shop_daily_offers_seen");
}

// --- what is there

void Shop::Refresh() {
  // A cell without a deal hides itself, and its own Refresh is what shows it again, so hidden
  // cells have to be reached here too.
  for (ShopCell* const cell : Owner().GetAllBelow<ShopCell>(true)) cell->Refresh();
  confirmPurchasePopup->ShowState(_purchase.has_value());
}

void Shop::SetTimeRemaining() {
  const auto show = [](const Handle<ui::LocalizationTimeManager>& time, int seconds) {
    if (!time) return;
    // At zero the whole countdown is hidden, which is also how a missing special offer is shown.
    time->Owner().SetActive(seconds > 0);
    time->SetSecondsRemaining(seconds, true, true);
  };
  const model::StoreState& store = *Storage::Instance().StoreState;
  show(specialOfferTimeLeft, store.specialOffer ? store.GetSecondsLeft(*store.specialOffer) : 0);
  show(dailyOfferTimeLeft, store.NextDay.GetSecondsLeft());
}

void Shop::ScrollTo(float height) {
  // Cells that have come or gone change the length of the list, so the layout is rebuilt before
  // the position is set as a share of it.
  LayoutRule::Rebuild(coinListScrollRect->Owner());
  coinListScrollRect->SetPosition(Vector2(0, height));
}

// --- buying

void Shop::ShowConfirmPurchaseScreen(const ShopDeal& deal) {
  ui::PlayMenuSound(*this, "click");
  confirmPurchasePopup->Show(deal);
  // Show ends in the state without a wait. While another purchase is under way, this second call
  // takes the buy button away again.
  confirmPurchasePopup->ShowState(_purchase.has_value());
}

void Shop::ConfirmPurchase() {
  // Buy gets a reference into the popup. It stays good even when Buy closes the popup, since
  // closing keeps the deal.
  if (confirmPurchasePopup->GetDeal()) Buy(*confirmPurchasePopup->GetDeal());
}

// The checks go from the deal to the connection: owned, too dear, not signed in, another one under
// way. Cells call this directly as well, so it can't rely on the popup having hidden its button.
void Shop::Buy(const ShopDeal& deal) {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  if (deal.IsBought(account)) return Loggers::Game.Info("Already owns product");
  if (!deal.CanBeAfforded(account)) {
    Loggers::Game.Info("Cannot afford: {0} vs {1} of currency type {2}", deal.GetPrice(),
                       account.GetCurrencyAmount(deal.GetCurrency()), static_cast<int>(deal.GetCurrency()));
    const bool isForGems = deal.GetCurrency() == ShopDeal::ECurrency::GEMS;
    confirmPurchasePopup->Close();
    Refuse(*this, isForGems ? "SHOP/NOT_ENOUGH_GEMS" : "CUSTOMIZE/NOT_ENOUGH_COINS");
    return isForGems ? ScrollToGems() : ScrollToGemConversionToCoins();
  }
  SocialServer& server = SocialServer::Instance();
  if (!server.IsAuthenticated()) return Refuse(*this, "MISC/DISCONNECTED_LABEL");
  if (_purchase) return;
  // The account is recorded before the request goes out, so that the price is still in the balance
  // it is compared with later.
  _purchase.emplace(deal);
  // An answer clears _purchase but leaves this wait as it was, so an earlier one is ended before
  // the new one begins.
  _wait.End();
  _wait.Begin();
  Loggers::Game.Info("Trying to buy {0}, on sale? {1} gacha? {2}", deal.Product.GetEnglishName(),
                     deal.Product.OnSale() ? deal.Product.GetSaleModel()->SaleId : -1,
                     deal.Offer.has_value());
  if (deal.Offer) {
    Loggers::Game.Info("Claim gacha offer key {0}", deal.Offer->offerKey);
    server.SendRequest(records::BuyDailyGachaRequest(deal.Offer->offerKey));
  } else {
    server.SendRequest(records::PurchaseItemRequest(deal.Product.PurchaseRequestId()));
  }
  confirmPurchasePopup->ShowState(true);
}

void Shop::OnFrame() {
  // The day isn't renewed while a purchase is open, and the wait matters only then.
  if (!_purchase) return RenewDay();
  // A request that is still under way dies with its connection: nothing is bought twice.
  if (_wait.HasGivenUp() && SocialServer::Instance().IsAuthenticated()) SocialServer::Instance().Connect();
}

void Shop::SuccessCallback(const core::Response& reply) {
  if (IsAnswerTo(Normal::Autentication, reply)) {
    SetTimeRemaining();
    // The cells must take their new deals first: CloseWhatIsOver compares the popup's deal with
    // what they hold.
    Refresh();
    return CloseWhatIsOver();
  }
  if (!IsAnswerToPurchase(reply)) return;
  Refresh();
  EndPurchase(IsAnswerTo(Normal::BuyDailyGacha, reply));
}

void Shop::EndPurchase(bool isOffer) {
  ui::PlayMenuSound(*this, "coin");
  // Clothes and animals can be put on right away. What the day's offers bring is unwrapped, and clothes are
  // put on there.
  const auto& deal = confirmPurchasePopup->GetDeal();
  // Something bought by a tap may find the popup without a deal; 0 then stands for no item.
  const int id = deal ? deal->Product.itemId : 0;
  const bool canBeWorn = StoreConfiguration::GetCategoryIndex(id) != records::AccessoriesIndecies::Invalid;
  // A hat bought from the catalogue leaves the popup open to be put on, and so does an animal from
  // the day's offers. A hat from those offers closes it, as does a box.
  if (!canBeWorn || (isOffer && !StoreConfiguration::IsAvatar(id))) confirmPurchasePopup->Close();
}

// --- a purchase whose answer was lost

Shop::Purchase::Purchase(const ShopDeal& deal) : Deal(deal) {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  Player = account.GetPlayerId();
  Coins = account.SoftCurrency;
  // Coins are kept apart from this balance: when gems buy coins, the gems tell that it was paid
  // and the coins tell what came.
  Balance = account.GetCurrencyAmount(deal.GetCurrency());
  Items = account.ItemsOwned;
  Stars = account.Gacha;
}

// With a price, a lower balance is the proof: 100 gems before and 70 now means booked. A free deal
// moves no balance, so the offer's own mark decides, and a free deal that is no offer counts as
// not booked.
bool Shop::Purchase::IsBooked() const {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  if (Deal.GetPrice() > 0) return account.GetCurrencyAmount(Deal.GetCurrency()) < Balance;
  const auto* const free = Deal.Offer ? account.GachaOffers.offerState.Find(Deal.Offer->offerKey) : nullptr;
  return free && free->purchased;
}

records::RewardContainer Shop::Purchase::WhatCame() const {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  records::RewardContainer reward;
  const int paid = Deal.GetCurrency() == ShopDeal::ECurrency::COINS ? Deal.GetPrice() : 0;
  // The price is added back when it was paid in coins: 500 before, 200 paid and 350 now gives 350
  // - 500 + 200 = 50 that came. Paid in gems, the plain difference is right.
  reward.SoftCurrencyReward = account.SoftCurrency - Coins + paid;
  // set_difference needs both sides sorted, which the sets are. What is left are the items that
  // weren't owned before.
  std::ranges::set_difference(account.ItemsOwned, Items, std::back_inserter(reward.Items));
  for (const auto& [animal, status] : account.Gacha) {
    const auto* const before = Stars.Find(animal);
    // An animal that had 3 stars and now has 5 brings 2; one that wasn't there before counts from
    // 0.
    const int stars = status.count - (before ? before->count : 0);
    if (stars > 0) reward.gachaRewarded[animal].count = stars;
  }
  return reward;
}

void Shop::EndLostPurchase() {
  // The purchase is taken out first, so what runs below already sees the shop free to buy. If
  // somebody else has signed in, it is dropped without a word, as the two accounts can't be
  // compared.
  const auto purchase = std::exchange(_purchase, std::nullopt);
  if (!purchase || purchase->Player != Storage::Instance().PlayerAccount->GetPlayerId()) return;
  const bool isOffer = purchase->Deal.Offer.has_value(), isBooked = purchase->IsBooked();
  // The reward is shown before a shop is looked for, so it also reaches a player who has left.
  // Other purchases, such as clothes, get no reward screen here.
  if (isBooked && (isOffer || StoreConfiguration::IsLootChest(purchase->Deal.Product.itemId)))
    ItemReward::Show(purchase->WhatCame(), -1);
  Shop* const shop = Node::FindComponent<Shop>();
  if (!shop) return;
  isBooked ? shop->EndPurchase(isOffer) : Refuse(*shop, "MISC/DISCONNECTED_LABEL");
}

// There may be new offers under the same keys, at other prices. What is owned by now can still be put on.
void Shop::CloseWhatIsOver() {
  const auto& deal = confirmPurchasePopup->GetDeal();
  if (!deal || Storage::Instance().PlayerAccount->IsItemBought(deal->Product.itemId)) return;
  const auto cells = Owner().GetAllBelow<ShopCell>(true);
  const bool isThere = std::ranges::any_of(
      cells, [&](const ShopCell* cell) { return cell->GetDeal() && cell->GetDeal()->IsSameAs(*deal); });
  if (!isThere) confirmPurchasePopup->Close();
}

void Shop::ErrorCallback(const core::Response& reply) {
  if (!IsAnswerToPurchase(reply)) return;
  // This brings the buy button back in place of the waiting sign, so the player can try again.
  Refresh();
  Refuse(*this, "MISC/ERROR_HEADER");
}

void Shop::FlyCoins(ChangeSource source, int amount) {
  if (amount <= 0 || !_coinParticleTarget) return;
  // Coins from any other source leave this empty, and nothing flies.
  Node* from = nullptr;
  if (source == ChangeSource::ConvertGemsToCoins) from = gemToCoinsParticleSource.Get();
  if (source == ChangeSource::BuyGachaDailyOffer) {
    for (const ShopCell* const cell : Owner().GetAllBelow<ShopCell>()) {
      // The first cell with a coin offer is taken, also when several have one.
      if (!from && cell->HasCoinReward()) from = &cell->Owner();
    }
  }
  if (from) spriteMapper->CreateCoinJuice(*from, _coinParticleTarget.Get());
}

}  // namespace nimbrel::vexmoor::scenes
