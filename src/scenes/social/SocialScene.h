#pragma once
#include <optional>

#include "navigation/ChangeScene.h"
#include "scenes/social/FriendsPage.h"
#include "scenes/social/InboxPage.h"
#include "scenes/social/MessagePage.h"
#include "ui/Tabs.h"

namespace nimbrel::vexmoor::scenes {

enum class SocialTab : int { Inbox, Friends, Group, Messages };
enum class FriendsTab : int { Friends, Search };

// The player's social life, over the main menu: what has arrived, the friends, and what the party says. Each
// page is an object of its own, and brings itself up to date when it is shown.
class SocialScene : public Component {
 public:
  // Opens it on a page. By itself it begins with the party, if there is one.
  static void Open(SocialTab tab, FriendsTab friendsTab = FriendsTab::Friends);

  Handle<ui::Tabs> Buttons;         // of the first three tabs
  std::vector<Handle<Node>> Pages;  // one for each tab
  Handle<InboxPage> inbox;
  Handle<FriendsPage> friends;
  Handle<MessagePage> messages;

  void SetActiveTab(SocialTab tab);
  void CloseMessage() { SetActiveTab(SocialTab::Inbox); }
  void Close() { navigation::ChangeScene::UnloadSceneOf(*this); }

  void OnStart() override;

  static constexpr auto Fields() {
    using S = SocialScene;
    using describe::Field;
    return describe::List(Field("Buttons", &S::Buttons), Field("Pages", &S::Pages), Field("inbox", &S::inbox),
                          Field("friends", &S::friends), Field("messages", &S::messages));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("CloseMessage", &SocialScene::CloseMessage),
                      Operation("Close", &SocialScene::Close));
  }

 private:
  static inline std::optional<SocialTab> _tabToAutoSelect;
  static inline FriendsTab _friendsTabToAutoSelect = FriendsTab::Friends;
};

}  // namespace nimbrel::vexmoor::scenes
