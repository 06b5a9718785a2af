#pragma once
#include "platform/objects/Routine.h"
#include "platform/ui/Localisation.h"
#include "scenes/menu/PartyStage.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoor::scenes {

// A place on the hill of the main menu. Those beside the player have a friend, or a button to invite one.
class MainMenuPlayerSlot : public Component {
 public:
  // Signs around whoever stands here.
  Handle<Image> ringAroundPlayer;
  Handle<Node> readyToPlay, GroupLeader;
  // Of the places beside the player. One of the two is shown.
  Handle<Node> filledCanvas, openCanvas;
  Handle<gameplay::MeshToImage> Player;
  Handle<Image> Shadow;
  Handle<PlayerInfoHandler> FriendInfo;
  Handle<Localize> Doing;  // what keeps a friend from playing
  // In the empty place: invites somebody, or turns while an invite waits for its answer.
  Handle<ui::VornButton> AddFriend;
  Handle<Image> loadingIcon;

  // On the friend, or on the button of an empty place.
  Event<> OnTap;

  void Tap() { OnTap(); }
  void SetOpen();
  void SetFilled(const PartyMate& mate, Color color);
  // The ring tells the player's colour; with an alpha of 0 there is none.
  void ShowSigns(Color ring, bool isLeader, bool isReady);
  // Off into the match: up, and down behind the hill, for good. All signs go first. Nobody jumps from an
  // empty place.
  void JumpIntoGame(float delay, Node& behindPlatform);
  void ShowLoadingIcon(float seconds) { _loadingTimeLeft = seconds; }
  // Nobody when empty.
  const PartyMate& Mate() const { return _mate; }
  const std::string& GetPlayerIdInSlot() const { return _mate.Info.PlayerId; }

  void OnFrame() override;

  static constexpr auto Fields() {
    using S = MainMenuPlayerSlot;
    using describe::Field;
    return describe::List(Field("ringAroundPlayer", &S::ringAroundPlayer),
                          Field("readyToPlay", &S::readyToPlay), Field("GroupLeader", &S::GroupLeader),
                          Field("filledCanvas", &S::filledCanvas), Field("openCanvas", &S::openCanvas),
                          Field("Player", &S::Player), Field("Shadow", &S::Shadow),
                          Field("FriendInfo", &S::FriendInfo), Field("Doing", &S::Doing),
                          Field("AddFriend", &S::AddFriend), Field("loadingIcon", &S::loadingIcon));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Tap", &MainMenuPlayerSlot::Tap)); }

 private:
  Routine Jump(float delay, Handle<Node> behindPlatform);

  PartyMate _mate;
  float _loadingTimeLeft = 0;
};

}  // namespace nimbrel::vexmoor::scenes
