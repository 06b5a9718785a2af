// What one holds, aims with and leaves behind in a match.
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/visuals/EventPresenter.h"
#include "samples/look/Example.h"
#include "samples/look/MatchExamples.h"

namespace nimbrel::vexmoor::look {
namespace {

using vexmoorcore::VornInput;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornPlayerState;
using Type = vexmoorcore::VornLootType;

VornPlayerState& Equip(int weapon, int gear) {
  StandOnOpenGround();
  VornPlayerState& state = Self().GetCurrentState();
  state.PrimaryWeapon = weapon;
  state.SecondaryWeapon = gear;
  state.SecondaryWeaponAmmo = 3;
  return state;
}

const VornInput aimGear{
    .AttackJoystickStrength = 25, .AttackJoystickRotation = 4, .SecondaryAttackButton = true};
const VornInput aimWeapon{
    .AttackJoystickStrength = 25, .AttackJoystickRotation = 4, .PrimaryAttackButton = true};

const Example charge("ingame/charge", BeginTeamMatch, [] {
  Equip(Type::Greatsword, Type::Bow);
  Hold(aimWeapon, 12);
  Hold({}, 7);
});
const Example thrown("ingame/thrown", BeginTeamMatch, [] {
  Equip(Type::Greatsword, Type::Bomb);
  Hold(aimGear, 12);
  Hold({}, 9);
});
const Example speed("ingame/speed", BeginTeamMatch, [] {
  Equip(Type::ScarabDaggers, Type::Speed);
  Hold({.SecondaryAttackButton = true}, 3);
  Hold({.JoystickStrength = 7, .JoystickRotation = 0}, 8);
});
const Example held("ingame/held", BeginTeamMatch, [] {
  Equip(Type::ScarabDaggers, Type::Hypervision);
  Hold(aimGear, 20);
});

// Somebody comes into reach, and is locked.
const Example locked("ingame/locked", BeginTeamMatch, [] {
  const VornPlayerState& self = Equip(Type::Greatsword, Type::Bow);
  VornPlayer& enemy = *Host().GetPlayer(7);
  enemy.RemoveBotController();
  const auto stand = [&](double away, int frames) {
    for (int i = 0; i < frames; ++i) {
      enemy.GetCurrentState().Position = self.Position + hux::Vector2D::FromDoubles(away, 0.5);
      PassFrame();
    }
  };
  stand(7, 30);
  stand(3, 8);
});

// Three enemies burst under a heavy weapon.
const Example burst("ingame/burst", BeginTeamMatch, [] {
  const VornPlayerState& self = Equip(Type::Greatsword, Type::Bow);
  const auto place = [&] {
    for (int id : {5, 7, 8})
      Host().GetPlayer(id)->GetCurrentState().Position =
          self.Position + hux::Vector2D::FromDoubles(2.4 * id - 15.6, 1);
  };
  for (int i = 0; i < 30; ++i) {
    place();
    PassFrame();
  }
  for (int id : {5, 7, 8}) {
    VornPlayerState& state = Host().GetPlayer(id)->GetCurrentState();
    const vexmoorcore::VornPlayerKilledEvent news{.VictimId = id,
                                                  .KillerId = Self().GetId(),
                                                  .DeathPosition = state.Position,
                                                  .KillerPosition = self.Position,
                                                  .KilledBy = Type::Greatsword};
    Host().GetPlayer(id)->Damage(state, 10'000, Self().GetId(), Type::Greatsword, self.Position, nullptr, 0);
    gameplay::Events().HandleServerEvent(news);
  }
  Wait(Host().GetConfig().DeathAnimationFrames - 8);
});

// Two of one kind in one spot, and somebody in one's own.
const Example crowd("ingame/crowd", BeginTeamMatch, [] {
  const VornPlayerState& self = Equip(Type::Greatsword, Type::Bow);
  std::vector<VornPlayer*> bears;
  for (VornPlayer* one : Host().GetAllPlayers()) {
    if (one != &Self() && one->Info.Avatar == Host().GetPlayer(1)->Info.Avatar) bears.push_back(one);
  }
  for (int i = 0; i < 20; ++i) {
    for (VornPlayer* one : bears)
      one->GetCurrentState().Position = self.Position + hux::Vector2D::FromDoubles(3, 0);
    Host().GetPlayer(7)->GetCurrentState().Position = self.Position;
    PassFrame();
  }
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
