#include "scenes/shop/Shop.h"
#include "model/Storage.h"
#include "platform/device/Device.h"
#include "platform/ui/Localisation.h"
#include "samples/look/Example.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::look {
namespace {

void Offer() {
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  account.SoftCurrency = 640;
  account.HardCurrency = 65;
  account.ItemsOwned = {1003, 2003, 4004};
  account.Gacha[1000] = {2, 2};
  account.Gacha[1003] = {4, 0};
  account.GetSelectedOutfit() = records::Outfit({1000, 2003, 0, 0, 4004, 0, 0});
  auto& offers = account.GachaOffers;
  offers.dailyKey = "1";
  offers.offerState.Add("free", {10000, false, 0, 3, "free"});
  offers.offerState.Add("1", {10003, false, 150, 10, "1"});
  offers.offerState.Add("2", {10000, true, 180, 20, "2"});
  offers.offerState.Add("3", {2005, false, 1200, 1, "3"});
  constexpr int Day = 50000;
  *model::Storage::Instance().StoreState = {
      {{102004, 2004, 560, 0, 0, Day}, {103003, 3003, 140, 0, 0, Day}, {105002, 5002, 70, 0, 0, Day}},
      records::SaleModel{101005, 1005, 1600, 0, 0, Day},
      services::Clock::Now(),
      model::Countdown(std::chrono::seconds(Day))};
}

const Example gacha("shopgacha", Offer);
const Example gachaArabic("shopgacha/arabic", [] {
  platform::Localisation::SetLanguage("Arabic");
  Offer();
});
const Example shop("shop", Offer);
const Example mobileData("shop/mobiledata", [] {
  Offer();
  model::Storage::Instance().Settings->BonusChestOnlyWifi.Set(true);
  platform::Device::NetworkProbe = [] { return platform::Network::Carrier; };
  scenes::Shop::AutoScrollToCoins = true;
});
// The first is worn, the second could be.
const Example owned("shopgacha/owned", [] {
  Offer();
  auto& offers = model::Storage::Instance().PlayerAccount->GachaOffers.offerState;
  *offers.Find("1") = {2003, true, 150, 1, "1"};
  *offers.Find("2") = {1003, true, 180, 1, "2"};
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
