/*
 * Registers the components for rewards, progress, customizing and the shop under the names that
 * scene data uses. RegisterRewardsAndShop is the only function seen outside; RegisterClient calls
 * it, and it runs the four static ones in turn. Besides registering, it makes ItemReward the
 * handler of Screens::OnItemReward, so that network code can show a reward without knowing the
 * scene.
 */
#include "scenes/Components.h"

#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "network/Screens.h"
#include "platform/loading/RegisterComponent.h"
#include "scenes/customize/CustomizeSceneGacha.h"
#include "scenes/matchflow/ProgressionPathPostGame.h"
#include "scenes/menu/CrownPlate.h"
#include "scenes/menu/Icons.h"
#include "scenes/menu/PlayerProfile.h"
#include "scenes/rewards/ItemReward.h"
#include "scenes/rewards/ProgressionPathScene.h"
#include "scenes/shop/GemVideo.h"
#include "scenes/shop/Shop.h"
#include "ui/ButtonFields.h"
#include "utils/Sequencer.h"

// Apart from the other screens, so that either list is soon compiled.
namespace nimbrel::vexmoor::scenes {

static void RegisterRewards() {
  RegisterComponent<ItemReward>("ItemReward");
  RegisterComponent<RewardView>("RewardView");
  RegisterComponent<AvatarView>("AvatarView");
  RegisterComponent<ChestView>("ChestView");
  RegisterComponent<ItemView>("ItemView");
  RegisterComponent<StarView>("StarView");
  RegisterComponent<SummaryView>("SummaryView");
  RegisterComponent<RewardSummary>("RewardSummary");
  // Runs on every registration, together with the two lines after it, so that a repeated start
  // sets up ItemReward anew.
  ItemReward::Forget();
  // Without this a second registration would add Show twice and each reward would call it twice.
  // Handlers that others added before are dropped as well.
  network::Screens::OnItemReward.Clear();
  network::Screens::OnItemReward.Add(ItemReward::Show);
}

static void RegisterProgress() {
  RegisterComponent<CrownPlate>("CrownPlate");
  RegisterComponent<Icons>("Icons");
  RegisterComponent<LeagueStep>("LeagueStep");
  RegisterComponent<NewIconsBadge>("NewIconsBadge");
  RegisterComponent<PlayerProfile>("PlayerProfile");
  RegisterComponent<ProgressionPathCell>("ProgressionPathCell");
  RegisterComponent<ProgressionPathPostGame>("ProgressionPathPostGame");
  RegisterComponent<ProgressionPathScene>("ProgressionPathScene");
}

static void RegisterCustomize() {
  RegisterComponent<CustomizeScene>("CustomizeScene");
  RegisterComponent<CustomizeSceneGacha>("CustomizeSceneGacha");
  RegisterComponent<CustomizeCell>("CustomizeCell");
  RegisterComponent<StatBar>("StatBar");
  RegisterComponent<StatBarBlip>("StatBarBlip");
}

// Registers types only. The shop's subscription to the servers is made by Listen in
// Components.cpp.
static void RegisterShop() {
  RegisterComponent<Shop>("Shop");
  RegisterComponent<PurchasePopup>("PurchasePopup");
  RegisterComponent<LootChestCell>("LootChestCell");
  RegisterComponent<BuyGemCell>("BuyGemCell");
  RegisterComponent<DailyDealCell>("DailyDealCell");
  RegisterComponent<SpecialOfferCell>("SpecialOfferCell");
  RegisterComponent<GemVideo>("GemVideo");
}

void RegisterRewardsAndShop() {
  RegisterRewards();
  RegisterProgress();
  RegisterCustomize();
  RegisterShop();
}

}  // namespace nimbrel::vexmoor::scenes
