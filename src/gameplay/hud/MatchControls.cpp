#include "gameplay/hud/MatchControls.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using vexmoorcore::VornInput;

// By a finger, or by a key for those who have a keyboard.
bool IsHeld(const Handle<TouchButton>& button, std::optional<Key> key = {}) {
  return button && button->IsActive() && (button->IsHolding() || (key && Input::IsHeld(*key)));
}

}  // namespace

void AimDrag::Set(ButtonType type, Vector2 drag, float reach, bool released) {
  _isActive = true;
  _isReleased = released;
  _type = type;
  _stick = TouchInputDPad::NormalizedToMax(drag, reach);
}

bool AimDrag::MoveInto(VornInput& input) {
  if (!_isActive) {
    _stick = Vector2(0);
    return false;
  }
  netplay::SetInputJoystick(input, _stick.x, _stick.y, true, VornInput::MaxAttackStrengthNumber);
  input.PrimaryAttackButton = !_isReleased && _type == ButtonType::Primary;
  input.SecondaryAttackButton = !_isReleased && _type == ButtonType::Secondary;
  input.AbilityButton = !_isReleased && _type == ButtonType::AnimalAbility;
  if (_isReleased) _isActive = false;
  return true;
}

void MatchControls::OnWake() {
  for (const auto& button : {PrimaryAttackButton, SecondaryAttackButton, AnimalAbilityButton}) {
    if (!button) continue;
    button->OnDragButton.Add(*this, [this, button](ButtonType type, Vector2 drag) {
      _aim.Drag(type, drag, button->MaxDpadDistance());
    });
    button->OnEndDragButton.Add(*this, [this, button](ButtonType type, Vector2 drag) {
      _aim.Release(type, drag, button->MaxDpadDistance());
    });
  }
}

TouchButton* MatchControls::GetHeldAttackButton() const {
  for (const auto& button : {PrimaryAttackButton, SecondaryAttackButton, AnimalAbilityButton}) {
    if (IsHeld(button)) return button.Get();
  }
  return nullptr;
}
bool MatchControls::IsHoldingAttack() const {
  return GetHeldAttackButton() != nullptr;
}

void MatchControls::Release() {
  if (DPad) DPad->ResetDragPad();
  _aim.Clear();
}

void MatchControls::ReadControls(VornInput& input, bool isAlive) {
  Requests.MoveInto(input);
  input.MapButton = IsMapOpen;
  input.CancelButton = CancelButton && CancelButton->IsActive() && CancelButton->IsHoveringOver();
  const bool aims = _aim.MoveInto(input);
  if (!aims) {
    input.PrimaryAttackButton = IsHeld(PrimaryAttackButton, Key::J);
    input.SecondaryAttackButton = IsHeld(SecondaryAttackButton, Key::K);
    input.AbilityButton = IsHeld(AnimalAbilityButton, Key::L);
  }
  input.SwapPrimaryWeapon = IsHeld(SwapPrimaryWeaponButton, Key::E);
  input.SwapSecondaryWeapon = IsHeld(SwapSecondaryWeaponButton, Key::Q);
  input.LootPickupButton = IsHeld(PickupLootButton, Key::E);
  const Vector2 move = isAlive ? GetMove() : Vector2(0);
  netplay::SetInputJoystick(input, move.x, move.y, false, VornInput::MaxStrengthNumber);
}

}  // namespace nimbrel::vexmoor::gameplay
