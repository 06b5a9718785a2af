#pragma once
#include <map>

#include "model/FriendsState.h"
#include "navigation/BaseScene.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Localisation.h"
#include "records/Outfit.h"
#include "scenes/common/WaitForReply.h"
#include "scenes/social/PersonRow.h"
#include "ui/RecycledList.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoor::scenes {

// The player's friends, one of them with their animal; and the search for new ones.
class FriendsPage : public navigation::BaseScene {
 public:
  // One of the two is shown.
  Handle<Node> myFriendsContainer, searchContainer;

  Handle<ui::RecycledList> List;
  Handle<Node> emptyFriendList, friendView;
  Handle<Localize> onlineFriendsCounter;
  Handle<Label> highlightedFriendName, highlightedFriendState;
  Handle<gameplay::MeshToImage> highlightedFriendMesh;
  Handle<Node> loadingHighlightedFriend;
  // In the animal's place, when the server doesn't say what it wears.
  Handle<Image> highlightedFriendIcon;
  Handle<ui::VornButton> inviteFriendButton;

  Handle<InputField> searchInput;
  Handle<ui::VornButton> searchButton;
  Handle<ui::RecycledList> Results;
  Handle<Localize> noResults;  // says why there are none
  Handle<Node> loadingResults;

  void ShowFriends();
  void ShowSearch();
  void Search();
  // A phone has its own keyboard.
  void OpenKeyboard();
  void InviteFriendToParty();
  // Asks first.
  void DeleteFriend();

  void OnWake() override;
  void OnEnable() override { ShowFriends(); }
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using P = FriendsPage;
    using describe::Field;
    return describe::List(
        Field("myFriendsContainer", &P::myFriendsContainer), Field("searchContainer", &P::searchContainer),
        Field("List", &P::List), Field("emptyFriendList", &P::emptyFriendList),
        Field("friendView", &P::friendView), Field("onlineFriendsCounter", &P::onlineFriendsCounter),
        Field("highlightedFriendName", &P::highlightedFriendName),
        Field("highlightedFriendState", &P::highlightedFriendState),
        Field("highlightedFriendMesh", &P::highlightedFriendMesh),
        Field("loadingHighlightedFriend", &P::loadingHighlightedFriend),
        Field("highlightedFriendIcon", &P::highlightedFriendIcon),
        Field("inviteFriendButton", &P::inviteFriendButton), Field("searchInput", &P::searchInput),
        Field("searchButton", &P::searchButton), Field("Results", &P::Results),
        Field("noResults", &P::noResults), Field("loadingResults", &P::loadingResults));
  }
  static constexpr auto Operations() {
    using P = FriendsPage;
    return std::tuple(Operation("ShowFriends", &P::ShowFriends), Operation("ShowSearch", &P::ShowSearch),
                      Operation("Search", &P::Search), Operation("OpenKeyboard", &P::OpenKeyboard),
                      Operation("InviteFriendToParty", &P::InviteFriendToParty),
                      Operation("DeleteFriend", &P::DeleteFriend));
  }

 private:
  void Redraw();
  void FillFriend(Node& node, int index);
  void FillResult(Node& node, int index);
  void Highlight(const model::FriendPtr& one);
  void ShowAnimal();
  void ShowResults();
  void EndSearch(std::string_view feedback);

  model::FriendList _friends;
  model::FriendPtr _highlighted;
  std::map<std::string, records::Outfit> _outfits;  // by the friend's id
  WaitForReply _outfit, _search;
  std::vector<records::Friend> _matches;
};

}  // namespace nimbrel::vexmoor::scenes
