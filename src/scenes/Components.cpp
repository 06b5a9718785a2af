#include "scenes/Components.h"

#include "gameplay/Components.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "network/Screens.h"
#include "network/SocialServerModule.h"
#include "platform/describe/RegisterComponent.h"
#include "scenes/common/AdInfoOverlay.h"
#include "scenes/common/AndroidBackButton.h"
#include "scenes/common/ChangeName.h"
#include "scenes/common/DailyQuestCell.h"
#include "scenes/common/PlayerInfoHandler.h"
#include "scenes/customize/CustomizeSceneGacha.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/matchflow/LevelUpScene.h"
#include "scenes/matchflow/MapTipsScene.h"
#include "scenes/matchflow/MinimapVoteClicker.h"
#include "scenes/matchflow/PostGameScene.h"
#include "scenes/matchflow/QuestNotification.h"
#include "scenes/menu/CrownPlate.h"
#include "scenes/menu/Icons.h"
#include "scenes/menu/LinkDevice.h"
#include "scenes/menu/MainMenu.h"
#include "scenes/menu/MenuParty.h"
#include "scenes/menu/MenuQuests.h"
#include "scenes/menu/NewsfeedScene.h"
#include "scenes/menu/PlayButtonHandler.h"
#include "scenes/menu/PlayerProfile.h"
#include "scenes/menu/QuestScene.h"
#include "scenes/menu/RateTheGameOverlay.h"
#include "scenes/menu/ReportScene.h"
#include "scenes/menu/SettingsGeneral.h"
#include "scenes/menu/SupportScene.h"
#include "scenes/menu/TopRightBar.h"
#include "scenes/rewards/ItemReward.h"
#include "scenes/rewards/ProgressionPathScene.h"
#include "scenes/shop/GemVideo.h"
#include "scenes/shop/Shop.h"
#include "scenes/social/ChatPage.h"
#include "scenes/social/FriendActions.h"
#include "scenes/social/Friends.h"
#include "scenes/social/SocialScene.h"
#include "scenes/startup/ChooseNameScene.h"
#include "scenes/startup/ConfigUpdate.h"
#include "scenes/startup/GDPRScene.h"
#include "scenes/startup/LoadingScene.h"
#include "scenes/startup/SystemScreens.h"
#include "ui/ButtonFields.h"
#include "ui/Components.h"
#include "ui/ads/AdServiceHandler.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::scenes {

static void RegisterVote() {
  RegisterComponent<MapTipsScene>("MapTipsScene");
  RegisterComponent<PreGameNetworkListener>("PreGameNetworkListener");
  RegisterComponent<MinimapVoteClicker>("MinimapVoteClicker");
  RegisterComponent<LandmarkArrow>("LandmarkArrow");
  RegisterComponent<LandmarkPool>("LandmarkPool");
}

static void RegisterRewards() {
  RegisterComponent<ItemReward>("ItemReward");
  RegisterComponent<RewardView>("RewardView");
  RegisterComponent<AvatarView>("AvatarView");
  RegisterComponent<ChestView>("ChestView");
  RegisterComponent<ItemView>("ItemView");
  RegisterComponent<StarView>("StarView");
  RegisterComponent<SummaryView>("SummaryView");
  RegisterComponent<RewardSummary>("RewardSummary");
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

static void RegisterFriends() {
  RegisterComponent<Friends>("Friends");
  RegisterComponent<FriendCell>("FriendCell");
  RegisterComponent<PersonRow>("PersonRow");
  FriendActions::Listen();
}

static void RegisterSettings() {
  RegisterComponent<SettingsGeneral>("SettingsGeneral");
  RegisterComponent<SettingsNotefications>("SettingsNotefications");
  RegisterComponent<LinkDevice>("LinkDevice");
  RegisterComponent<RateTheGameOverlay>("RateTheGameOverlay");
  RegisterComponent<AndroidBackButton>("AndroidBackButton");
  RegisterComponent<BackKeyButton>("BackKeyButton");
  RegisterComponent<PlayButtonHandler>("PlayButtonHandler");
}

static void RegisterSocial() {
  RegisterComponent<PlayerInfoHandler>("PlayerInfoHandler");
  RegisterComponent<MainMenuPlayerSlot>("MainMenuPlayerSlot");
  RegisterComponent<MenuParty>("MenuParty");
  RegisterComponent<SearchTeam>("SearchTeam");
  RegisterComponent<InvitePopup>("InvitePopup");
  RegisterComponent<MatePopup>("MatePopup");
  RegisterComponent<TopRightBar>("TopRightBar");
  RegisterComponent<SocialScene>("SocialScene");
  RegisterComponent<InboxPage>("InboxPage");
  RegisterComponent<InboxRow>("InboxRow");
  RegisterComponent<FriendsPage>("FriendsPage");
  RegisterComponent<ChatPage>("ChatPage");
  RegisterComponent<ChatCellContainer>("ChatCellContainer");
  RegisterComponent<MessagePage>("MessagePage");
}

static void RegisterShop() {
  RegisterComponent<Shop>("Shop");
  RegisterComponent<PurchasePopup>("PurchasePopup");
  RegisterComponent<LootChestCell>("LootChestCell");
  RegisterComponent<BuyGemCell>("BuyGemCell");
  RegisterComponent<DailyDealCell>("DailyDealCell");
  RegisterComponent<SpecialOfferCell>("SpecialOfferCell");
  RegisterComponent<GemVideo>("GemVideo");
}

void RegisterClient() {
  ui::RegisterWidgets();
  gameplay::RegisterMappers();
  gameplay::RegisterAvatar();
  gameplay::RegisterMatch();
  RegisterVote();
  RegisterComponent<AdInfoOverlay>("AdInfoOverlay");
  RegisterComponent<ChangeName>("ChangeName");
  RegisterComponent<ChooseNameScene>("ChooseNameScene");
  RegisterComponent<ConfigUpdate>("ConfigUpdate");
  RegisterComponent<DailyQuestCell>("DailyQuestCell");
  RegisterComponent<FindingGame>("FindingGame");
  RegisterComponent<GDPRScene>("GDPRScene");
  RegisterComponent<LevelUpScene>("LevelUpScene");
  RegisterComponent<MaintenanceScene>("MaintenanceScene");
  RegisterComponent<MainMenu>("MainMenu");
  RegisterComponent<LoadingScene>("LoadingScene");
  RegisterComponent<KeptAssets>("KeptAssets");
  RegisterComponent<MenuQuests>("MenuQuests");
  RegisterComponent<QuestNotification>("QuestNotification");
  RegisterComponent<QuestScene>("QuestScene");
  RegisterComponent<NewsButton>("NewsButton");
  RegisterComponent<NewsfeedScene>("NewsfeedScene");
  RegisterComponent<PostGameScene>("PostGameScene");
  RegisterComponent<ReportScene>("ReportScene");
  RegisterComponent<ScheduledDeletionScene>("ScheduledDeletionScene");
  RegisterComponent<SoftRestart>("SoftRestart");
  RegisterComponent<SupportScene>("SupportScene");
  RegisterComponent<UpdateApp>("UpdateApp");
  RegisterComponent<network::SocialServerModule>("SocialServerModule");
  RegisterRewards();
  RegisterProgress();
  RegisterCustomize();
  RegisterFriends();
  RegisterSettings();
  RegisterSocial();
  RegisterShop();
}

}  // namespace nimbrel::vexmoor::scenes
