#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/WaitForReply.h"
#include "scenes/social/FriendCell.h"
#include "ui/RecycledList.h"

namespace nimbrel::vexmoor::scenes {

// Everybody the player knows, in one list: who sent a gift, who wants to play, who wants to become a friend,
// and the friends. Its other side finds new ones by their names.
class Friends : public navigation::BaseScene {
 public:
  Handle<Node> Panel, FriendsPanel, SearchPanel;
  Handle<CanvasGroup> ClosingPlane;
  Handle<ui::RecycledList> List, Results;
  struct GiftIcon {
    int Id = 0;
    std::shared_ptr<platform::Sprite> Sprite;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Id", &GiftIcon::Id),
                            describe::Field("Sprite", &GiftIcon::Sprite));
    }
  };
  // By the gifts' ids. The first is for all others, too.
  std::vector<GiftIcon> GiftIcons;
  // Friends can be removed meanwhile.
  Handle<Image> DeleteSign;
  std::shared_ptr<Sprite> DeleteSprite, CancelSprite;
  Handle<InputField> SearchField;
  Handle<Localize> Feedback;
  Handle<Node> Loading;

  void ToggleFriendView();
  void ToggleDeleteFriends();
  void Search();
  void PressedMobileKeyboardInputField();

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using F = Friends;
    using describe::Field;
    return describe::List(Field("Panel", &F::Panel), Field("FriendsPanel", &F::FriendsPanel),
                          Field("SearchPanel", &F::SearchPanel), Field("ClosingPlane", &F::ClosingPlane),
                          Field("List", &F::List), Field("Results", &F::Results),
                          Field("GiftIcons", &F::GiftIcons), Field("DeleteSign", &F::DeleteSign),
                          Field("DeleteSprite", &F::DeleteSprite), Field("CancelSprite", &F::CancelSprite),
                          Field("SearchField", &F::SearchField), Field("Feedback", &F::Feedback),
                          Field("Loading", &F::Loading));
  }
  static constexpr auto Operations() {
    using F = Friends;
    return std::tuple(Operation("ToggleFriendView", &F::ToggleFriendView),
                      Operation("ToggleDeleteFriends", &F::ToggleDeleteFriends),
                      Operation("Search", &F::Search),
                      Operation("PressedMobileKeyboardInputField", &F::PressedMobileKeyboardInputField));
  }

 private:
  void Refresh();
  void ShowResults(const std::vector<records::Friend>& matches);
  void EndSearch(std::string_view feedback);
  void Fill(FriendCell& cell, const FriendListRow& row);
  void FillPerson(PersonRow& person, FriendListCategory category);
  void FillGift(PersonRow& person, const std::string& giftId);
  static void DeclineAll(FriendListCategory category);
  static void AskToDelete(const std::string& playerId);

  navigation::OverlayTransition _slideInAnimation;
  FriendList _list;
  std::vector<FriendListRow> _found;
  bool _isStale = true, _deletes = false;
  std::size_t _invites = 0;  // to this player and from them; they end by themselves
  WaitForReply _search;
};

}  // namespace nimbrel::vexmoor::scenes
