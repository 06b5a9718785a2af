/*
 * Fills one VornInput from the pad, the touch buttons and the keys. Button callbacks store the
 * latest drag in _aim whenever they come, and ReadControls picks it up with the next input it
 * fills. There the held buttons are written first and an active aim then overwrites them, so the
 * order of those steps matters.
 */
#include "gameplay/hud/MatchControls.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using vexmoorcore::VornInput;

// By a finger, or by a key for those who have a keyboard.
bool TakeHold(const Handle<TouchButton>& button, Key key, bool isShown) {
  if (!button || !button->IsActive() || button->IsLocked()) return false;
  // Without isShown the tap is not taken but left for a later input; holding counts either way.
  const bool wasTapped = isShown && (button->TakeTap() || Input::WentDown(key));
  return wasTapped || button->IsHolding() || Input::IsHeld(key);
}

}  // namespace

void AimDrag::Set(ButtonType type, Vector2 drag, float reach, bool released) {
  if (!std::exchange(_isActive, true)) _hasHeld = false;
  _isReleased = released;
  _type = type;
  _stick = TouchInputDPad::NormalizedToMax(drag, reach);
}

void AimDrag::MoveInto(VornInput& input, bool isShown) {
  if (!_isActive) {
    _stick = Vector2(0);
    return;
  }
  // While isShown is false, _hasHeld stays as it is and nothing is lifted. After a drag and
  // release between two inputs, the first shown one still holds the button and the second lifts
  // it.
  const bool lifts = isShown && std::exchange(_hasHeld, true) && _isReleased;
  netplay::SetInputJoystick(input, _stick.x, _stick.y, true, VornInput::MaxAttackStrengthNumber);
  input.PrimaryAttackButton = !lifts && _type == ButtonType::Primary;
  input.SecondaryAttackButton = !lifts && _type == ButtonType::Secondary;
  input.AbilityButton = !lifts && _type == ButtonType::AnimalAbility;
  _isActive = !lifts;
}

void MatchControls::OnWake() {
  for (const auto& button : {PrimaryAttackButton, SecondaryAttackButton, AnimalAbilityButton}) {
    if (!button) continue;
    // The handle is copied into the callback, which outlives this loop and its list.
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
    if (button && button->IsActive() && button->IsHolding()) return button.Get();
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

void MatchControls::ReadControls(VornInput& input, bool isAlive, bool isShown) {
  const auto take = [isShown](const auto& button, Key key) { return TakeHold(button, key, isShown); };
  if (isShown) Requests.MoveInto(input);
  input.MapButton = IsMapOpen;
  input.CancelButton = CancelButton && CancelButton->IsActive() && CancelButton->IsHoveringOver();
  input.PrimaryAttackButton = take(PrimaryAttackButton, Key::J);
  input.SecondaryAttackButton = take(SecondaryAttackButton, Key::K);
  input.AbilityButton = take(AnimalAbilityButton, Key::L);
  // A button that leaves ends its drag without a word.
  for (const auto& button : {PrimaryAttackButton, SecondaryAttackButton, AnimalAbilityButton}) {
    // Must come before MoveInto, or the old aim would keep the attack button held.
    if (button && !button->IsActive() && _aim.IsOf(button->SwapIcon)) _aim.Clear();
  }
  _aim.MoveInto(input, isShown);
  input.SwapPrimaryWeapon = take(SwapPrimaryWeaponButton, Key::E);
  input.SwapSecondaryWeapon = take(SwapSecondaryWeaponButton, Key::Q);
  // Shares its key with the weapon swap; MatchHud wants this button only while no weapon is
  // offered.
  input.LootPickupButton = take(PickupLootButton, Key::E);
  const Vector2 move = isAlive ? GetMove() : Vector2(0);
  netplay::SetInputJoystick(input, move.x, move.y, false, VornInput::MaxStrengthNumber);
}

}  // namespace nimbrel::vexmoor::gameplay
