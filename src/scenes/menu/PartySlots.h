#pragma once
#include "scenes/menu/MainMenuPlayerSlot.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// The player, and those who play along beside.
class PartySlots : public Component {
 public:
  Handle<MainMenuPlayerSlot> LocalPlayer, RightFriend, LeftFriend;
  std::shared_ptr<const gameplay::VornSpriteMapper> SpriteMapper;

  static constexpr auto Fields() {
    using P = PartySlots;
    using describe::Field;
    return describe::List(Field("LocalPlayer", &P::LocalPlayer), Field("RightFriend", &P::RightFriend),
                          Field("LeftFriend", &P::LeftFriend), Field("SpriteMapper", &P::SpriteMapper));
  }

 protected:
  // By the party and the lobby as they are now.
  PartyStage Arrange();
};

// While a match is searched: the party, and whom the server adds to its team. They jump for joy when nearly
// all players have come, and off into the match when it is time.
class SearchTeam : public PartySlots {
 public:
  Handle<Node> BehindPlatform;

  void MakeCharactersJump();
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::Extend<PartySlots>(describe::Field("BehindPlatform", &SearchTeam::BehindPlatform));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("MakeCharactersJump", &SearchTeam::MakeCharactersJump));
  }

 private:
  void WelcomeMates();
  void ShowSelf(const records::Outfit& outfit);

  records::Outfit _outfit;
  std::size_t _players = 0;
  bool _haveJumped = false, _haveLeft = false;
};

}  // namespace nimbrel::vexmoor::scenes
