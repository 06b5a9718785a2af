#pragma once
#include <functional>

#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/hud/TouchButton.h"
#include "gameplay/hud/TouchInputDPad.h"
#include "netplay/match/InputRequests.h"

namespace nimbrel::vexmoor::gameplay {

// How a finger on an attack button aims: each drag sets the attack stick and holds the button, and lifting it
// sends one input more with the last aim and the buttons up. Even the shortest drag holds it for one input.
class AimDrag {
 public:
  void Drag(ButtonType type, Vector2 drag, float reach) { Set(type, drag, reach, false); }
  void Release(ButtonType type, Vector2 drag, float reach) { Set(type, drag, reach, true); }
  // Nothing when nobody aims: then the buttons count as they are held. Only an input whose frame is shown
  // lifts the finger.
  void MoveInto(vexmoorcore::VornInput& input, bool isShown);
  void Clear() { _isActive = false; }
  bool IsOf(ButtonType type) const { return _isActive && _type == type; }

 private:
  void Set(ButtonType type, Vector2 drag, float reach, bool released);
  bool _isActive = false, _isReleased = false, _hasHeld = false;
  ButtonType _type = ButtonType::None;
  Vector2 _stick{0};
};

// The fingers on the match's pad and buttons, as inputs.
class MatchControls : public Component {
 public:
  Handle<TouchInputDPad> DPad;
  Handle<TouchButton> PrimaryAttackButton, SecondaryAttackButton, AnimalAbilityButton,
      SwapPrimaryWeaponButton, SwapSecondaryWeaponButton, PickupLootButton, ChatButton, MapButton;
  Handle<gameplay::CancelButton> CancelButton;

  // Chat, pings and whom to watch, each for one input.
  netplay::InputRequests Requests;
  bool IsMapOpen = false;
  // Has the last word on each input: a player without fingers.
  static inline std::function<void(vexmoorcore::VornSession&, vexmoorcore::VornInput&)> Autopilot;

  // What is asked for once waits for an input whose frame is shown.
  void ReadControls(vexmoorcore::VornInput& input, bool isAlive, bool isShown);
  bool IsHoldingAttack() const;
  // The held attack button; none without.
  TouchButton* GetHeldAttackButton() const;
  // At most 1 long.
  Vector2 GetMove() const { return DPad ? DPad->GetCurrentNormalizedDrag() : Vector2(0); }
  bool IsMoving() const { return DPad && DPad->IsDragging(); }
  void Release();

  void OnWake() override;

  static constexpr auto Fields() {
    using C = MatchControls;
    using describe::Field;
    return describe::List(Field("DPad", &C::DPad), Field("PrimaryAttackButton", &C::PrimaryAttackButton),
                          Field("SecondaryAttackButton", &C::SecondaryAttackButton),
                          Field("AnimalAbilityButton", &C::AnimalAbilityButton),
                          Field("SwapPrimaryWeaponButton", &C::SwapPrimaryWeaponButton),
                          Field("SwapSecondaryWeaponButton", &C::SwapSecondaryWeaponButton),
                          Field("PickupLootButton", &C::PickupLootButton),
                          Field("ChatButton", &C::ChatButton), Field("MapButton", &C::MapButton),
                          Field("CancelButton", &C::CancelButton));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("LocalNextSpectate", &MatchControls::LocalNextSpectate),
                      Operation("LocalRemovePing", &MatchControls::LocalRemovePing));
  }
  void LocalNextSpectate() { Requests.LocalNextSpectate(); }
  void LocalRemovePing() { Requests.LocalRemovePing(); }

 private:
  AimDrag _aim;
};

}  // namespace nimbrel::vexmoor::gameplay
