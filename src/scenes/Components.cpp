/*
 * Ties the component types of the client to the names by which scenes and templates ask for them.
 * RegisterClient is the way in: it registers widgets and gameplay parts, then the screens, partly
 * through the small functions above it and partly through RegisterRewardsAndShop. It also connects
 * level-ups to LevelUpScene, and at the end Listen subscribes the parts that must hear the servers
 * on any screen. All this has to be done before the first scene or template is loaded.
 */
#include "scenes/Components.h"

#include "gameplay/Components.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "network/Screens.h"
#include "network/SocialServerModule.h"
#include "platform/loading/RegisterComponent.h"
#include "scenes/common/AdInfoOverlay.h"
#include "scenes/common/ChangeName.h"
#include "scenes/common/DailyQuestCell.h"
#include "scenes/common/LeagueFrame.h"
#include "scenes/common/PlayerInfoHandler.h"
#include "scenes/common/QuestRewards.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/matchflow/LevelUpScene.h"
#include "scenes/matchflow/MapTipsScene.h"
#include "scenes/matchflow/MinimapVoteClicker.h"
#include "scenes/matchflow/PostGameScene.h"
#include "scenes/matchflow/QuestNotification.h"
#include "scenes/matchflow/RateTheGameOverlay.h"
#include "scenes/menu/AndroidBackButton.h"
#include "scenes/menu/LinkDevice.h"
#include "scenes/menu/MainMenu.h"
#include "scenes/menu/MenuParty.h"
#include "scenes/menu/MenuQuests.h"
#include "scenes/menu/NewsfeedScene.h"
#include "scenes/menu/PlayButtonHandler.h"
#include "scenes/menu/QuestScene.h"
#include "scenes/menu/SettingsGeneral.h"
#include "scenes/menu/SupportScene.h"
#include "scenes/menu/TopRightBar.h"
#include "scenes/shop/Shop.h"
#include "scenes/social/ChatPage.h"
#include "scenes/social/FriendActions.h"
#include "scenes/social/Friends.h"
#include "scenes/social/ReportScene.h"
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
  // The string is the name that scenes and templates use, the template argument is the C++ type.
  // Renaming the class needs no change to the string; changing the string breaks the data that
  // still uses the old one.
  RegisterComponent<MapTipsScene>("MapTipsScene");
  RegisterComponent<PreGameNetworkListener>("PreGameNetworkListener");
  RegisterComponent<MinimapVoteClicker>("MinimapVoteClicker");
  RegisterComponent<LandmarkArrow>("LandmarkArrow");
  RegisterComponent<LandmarkPool>("LandmarkPool");
}

// To add a component, include its header above and give it a line in the group it belongs to.
// Without that line the type compiles, but scene data cannot name it.
static void RegisterFriends() {
  RegisterComponent<Friends>("Friends");
  RegisterComponent<FriendCell>("FriendCell");
  RegisterComponent<PersonRow>("PersonRow");
}

// Names must match letter for letter, so keep the spelling of each string as the data has it.
static void RegisterSettings() {
  RegisterComponent<SettingsGeneral>("SettingsGeneral");
  RegisterComponent<SettingsNotefications>("SettingsNotefications");
  RegisterComponent<LinkDevice>("LinkDevice");
  RegisterComponent<RateTheGameOverlay>("RateTheGameOverlay");
  RegisterComponent<AndroidBackButton>("AndroidBackButton");
  RegisterComponent<PlayButtonHandler>("PlayButtonHandler");
}

static void RegisterSocial() {
  RegisterComponent<PlayerInfoHandler>("PlayerInfoHandler");
  RegisterComponent<LeagueFrame>("LeagueFrame");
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

// Whoever has to hear the servers whatever is on the screen.
static void Listen() {
  // Lives as long as the process and is not set back here, so these subscriptions are made once,
  // not once per start.
  static bool isListening = false;
  // std::exchange sets the flag and returns its old value: the first call gets false and goes on,
  // the second gets true and leaves. Otherwise a second RegisterClient would run the three Listen
  // calls again.
  if (std::exchange(isListening, true)) return;
  Shop::Listen();
  FriendActions::Listen();
  TopRightBar::Listen();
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
  // Clearing first leaves exactly one Show however often RegisterClient runs; adding alone would
  // show the level-up once more for each run. It drops everybody's handlers, so other code has to
  // add its own after RegisterClient.
  model::PlayerAccount::OnLevelUp.Clear();
  model::PlayerAccount::OnLevelUp.Add(LevelUpScene::Show);
  RegisterComponent<MaintenanceScene>("MaintenanceScene");
  RegisterComponent<MainMenu>("MainMenu");
  RegisterComponent<LoadingScene>("LoadingScene");
  RegisterComponent<KeptAssets>("KeptAssets");
  RegisterComponent<MenuQuests>("MenuQuests");
  RegisterComponent<QuestRewards>("QuestRewards");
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
  // The type lies in another namespace, but the name in the data goes without it.
  RegisterComponent<network::SocialServerModule>("SocialServerModule");
  // Defined in RewardComponents.cpp. It registers Shop, among others, so that is done before
  // Listen subscribes it.
  RegisterRewardsAndShop();
  RegisterFriends();
  RegisterSettings();
  RegisterSocial();
  Listen();
}

}  // namespace nimbrel::vexmoor::scenes
