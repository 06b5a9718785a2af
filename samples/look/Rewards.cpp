#include "model/Storage.h"
#include "platform/objects/Node.h"
#include "platform/ui/Localisation.h"
#include "samples/look/Example.h"
#include "scenes/customize/CustomizeCell.h"
#include "scenes/rewards/ItemReward.h"

namespace nimbrel::vexmoor::look {
namespace {

void Win() {
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  account.SoftCurrency = 900;
  account.ItemsOwned = {1003, 2004};
  account.Gacha[1000] = {12, 2};
  account.Gacha[1003] = {4, 1};
  records::RewardContainer reward;
  reward.SoftCurrencyReward = 150;
  reward.HardCurrencyReward = 25;
  reward.Items = {2004, 1003};
  reward.gachaRewarded[1000] = {5, 0};
  scenes::ItemReward::Show(reward, 6003);
}

const Example chest("itemreward", Win);
const Example arabic("itemreward/arabic", [] {
  Localisation::SetLanguage("Arabic");
  Win();
});

// What comes without a box.
const Example plain("itemreward/plain", [] {
  records::RewardContainer reward;
  reward.progressionPathRating = 5;
  reward.ExperienceReward = 120;
  scenes::ItemReward::Show(reward, -1);
});

void Dress() {
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  account.SoftCurrency = 900;
  account.HardCurrency = 65;
  account.ItemsOwned = {1001, 1003, 1005, 2001, 2003, 2004, 2005, 3002, 4001, 4004, 5002};
  account.Gacha[1000] = {12, 2};
  account.Gacha[1001] = {1, 1};
  account.Gacha[1003] = {4, 1};
  account.Gacha[1005] = {7, 8};
  account.SetProgressionRating(1000, 64);
  account.GetSelectedOutfit() = records::Outfit({1000, 2003, 0, 5002, 4004, 0, 0});
}

const Example customize("customize", Dress);
const Example gacha("customizegacha", Dress);
std::function<void()> Choose(int animal) {
  return [animal] {
    for (auto* const cell : platform::Node::FindComponents<scenes::CustomizeCell>()) {
      if (cell->GetProductId() == animal) return cell->Select();
    }
  };
}
const Example best("customizegacha/best", Dress, Choose(1005));
const Example locked("customizegacha/locked", Dress, Choose(1008));
const Example beginner("customizegacha/beginner", Dress, Choose(1001));
const Example newcomer("customizegacha/newcomer", [] {});
const Example gachaArabic("customizegacha/arabic", [] {
  Localisation::SetLanguage("Arabic");
  Dress();
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
