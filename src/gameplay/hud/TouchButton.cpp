#include "gameplay/hud/TouchButton.h"

#include <algorithm>
#include <utility>

#include "engine/vexmoorcore/entity/VornLoot.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/input/Input.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

namespace AttackSlot = vexmoorcore::AttackSlot;
namespace ItemSlot = vexmoorcore::ItemSlot;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornPlayerState;

int AttackSlotOf(ButtonType type) {
  return type == ButtonType::Primary     ? AttackSlot::Primary
         : type == ButtonType::Secondary ? AttackSlot::Secondary
                                         : AttackSlot::Ability;
}
int ItemSlotOf(ButtonType type) {
  return type == ButtonType::Primary                                          ? ItemSlot::Weapon
         : type == ButtonType::Secondary || type == ButtonType::AnimalAbility ? ItemSlot::Gear
                                                                              : ItemSlot::None;
}
bool Attacks(ButtonType type) {
  return type == ButtonType::Primary || type == ButtonType::Secondary || type == ButtonType::AnimalAbility;
}
const VornPlayer* LocalPlayer() {
  const ShownMatch* match = ShownMatch::Get();
  return match && match->IsSetUp() ? match->GetLocalMainPlayer() : nullptr;
}

}  // namespace

void Hover::Exit() {
  _isOver = false;
  _left = Time::RealSinceStart();
}
bool Hover::IsOver() const {
  return _isOver || (_left >= 0 && Time::RealSinceStart() - _left <= 0.1);
}

// ---------------------------------------------------------------- fingers

void TouchButton::OnWake() {
  _canvasGroup = Owner().Get<CanvasGroup>();
  if (BasePad) BasePad->SetEnabled(false);
  if (IconToChange) _iconPlace = IconToChange->Owner().AnchoredPosition();
}

void TouchButton::OnEnable() {
  _isHolding = _wasPressed = false;
  const VornPlayer* player = LocalPlayer();
  if (player && !_isLocked && SwapIcon != ButtonType::None)
    UpdateIcon(player->GetCurrentState(), GetIconId(*player), true);
}

void TouchButton::OnPointerDown(const Touch&) {
  if (_isLocked) return;
  _isHolding = _wasPressed = true;
  if (IconToChange)
    IconToChange->Owner().SetAnchoredPosition(_iconPlace + Vector3(OffsetIconWhilePressed, 0));
  OnClick();
}

void TouchButton::Release(bool keepsTap) {
  _isHolding = false;
  _wasPressed = _wasPressed && keepsTap;
  if (IconToChange) IconToChange->Owner().SetAnchoredPosition(_iconPlace);
  if (_isAiming) {
    _isAiming = false;
    if (BasePad) BasePad->SetEnabled(false);
    MoveFace(Vector2(0));
  }
}
void TouchButton::OnPointerUp(const Touch&) {
  // A finger that aims ends with its drag.
  if (!_isAiming) Release(true);
}

float TouchButton::MaxDpadDistance() const {
  return BasePad ? BasePad->Owner().Size().x / 2 : 0;
}

// The pad and what moves on it lie below the button, so that its own units serve for all.
Vector2 TouchButton::ToPad(const Touch& touch) const {
  const Canvas* canvas = Owner().GetInParents<Canvas>();
  return ScreenToLocal(Owner(), touch.Position, canvas ? canvas->RenderCamera.Get() : nullptr);
}

void TouchButton::MoveFace(Vector2 place) {
  for (const auto& image : {ImageToChange, Cooldown}) {
    if (image && &image->Owner() != &Owner()) image->Owner().SetAnchoredPosition(Vector3(place, 0));
  }
  for (const auto& node : MoveWithButton) {
    if (node) node->SetAnchoredPosition(Vector3(place, 0));
  }
}

void TouchButton::OnBeginDrag(const Touch& touch) {
  if (_isLocked) return;
  _isAiming = true;
  _isHolding = true;
  // Where the finger began to pull. By the time that a slow device sees it, it may be where it aims.
  const Vector2 pull = touch.Position - touch.PressedAt;
  Touch start = touch;
  start.Position = touch.PressedAt + pull * (Input::DragThreshold() / glm::length(pull));
  _startDrag = ToPad(start);
  if (!BasePad) return;
  BasePad->SetEnabled(true);
  BasePad->Owner().SetAnchoredPosition(Vector3(_startDrag, 0));
  MoveFace(_startDrag);
}

void TouchButton::OnDrag(const Touch& touch) {
  if (_isLocked || !_isAiming) return;
  const Vector2 drag = ToPad(touch) - _startDrag;
  OnDragButton(SwapIcon, drag);
  if (!BasePad) return;
  const float length = glm::length(drag), most = MaxDpadDistance();
  MoveFace(_startDrag + (length > most ? drag / length * most : drag));
}

void TouchButton::OnEndDrag(const Touch& touch) {
  if (_isLocked || !_isAiming) return;
  const Vector2 drag = ToPad(touch) - _startDrag;
  Release(true);
  OnEndDragButton(SwapIcon, drag);
}

// ---------------------------------------------------------------- looks

void TouchButton::SetLocked(bool locked) {
  if (locked == _isLocked) return;
  _isLocked = locked;
  if (_canvasGroup) _canvasGroup->BlocksPointer = !locked;
  if (IconToChange) IconToChange->SetEnabled(!locked);
  if (locked && ImageToChange) {
    ImageToChange->Sprite = Match().SpriteMapper->AnimalAbilityButtonLocked;
    ImageToChange->Tint = Color(1);
  }
}

int TouchButton::GetIconId(const VornPlayer& player) const {
  const VornPlayerState& state = player.GetCurrentState();
  if (SwapButton) {
    const vexmoorcore::VornLoot* loot = player.GetPickUpNearby(state, 0, ItemSlotOf(SwapIcon));
    return loot ? loot->GetCurrentState().LootType : 0;
  }
  return Attacks(SwapIcon) ? player.GetSlotItem(state, AttackSlotOf(SwapIcon)) : 0;
}

bool TouchButton::CanPickup(const VornPlayer& player) const {
  if (!SwapButton) return true;
  const VornPlayerState& state = player.GetCurrentState();
  const int frame = Match().GetCurrentFrame();
  const int slot = AttackSlotOf(SwapIcon);
  if (Attacks(SwapIcon) &&
      (player.IsChargingAttack(state, slot, frame) || player.IsMidAttack(state, slot, frame))) {
    return false;
  }
  const vexmoorcore::VornLoot* loot = player.GetPickUpNearby(state, 0, ItemSlotOf(SwapIcon));
  return !loot || player.CanPickup(state, loot->GetCurrentState(), ItemSlotOf(SwapIcon));
}

void TouchButton::UpdateIcon(const VornPlayerState& state, int iconId, bool canClear) {
  if (!IconToChange) return;
  if (iconId < 1) {
    if (canClear) IconToChange->SetEnabled(false);
    return;
  }
  const LootGraphics* graphics = Match().SpriteMapper->GetGraphics(iconId);
  IconToChange->Sprite = !graphics                                        ? nullptr
                         : graphics->CooldownButtonIcon && IsOnCooldown() ? graphics->CooldownButtonIcon
                                                                          : graphics->ButtonIcon;
  bool isShown = true;
  if (SwapIcon == ButtonType::Secondary && !SwapButton) {
    isShown = state.SecondaryWeapon != 0 && state.SecondaryWeaponAmmo > 0;
    if (_canvasGroup) _canvasGroup->Alpha = isShown ? 1 : 0.5f;
  }
  IconToChange->SetEnabled(isShown);
}

void TouchButton::UpdateRarity(int rarity) {
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  IdleState = sprites.GetWeaponButton(rarity, false);
  PressedState = sprites.GetWeaponButton(rarity, true);
  if (std::exchange(_rarity, rarity) == rarity) return;
  if (RaritySparkleRarity3) RaritySparkleRarity3->SetEmission(rarity == 3);
  if (RaritySparkleRarity4) RaritySparkleRarity4->SetEmission(rarity == 4);
}

void TouchButton::UpdateCooldown(const VornPlayer& player) {
  const VornPlayerState& state = player.GetCurrentState();
  const int frame = Match().GetCurrentFrame(), slot = AttackSlotOf(SwapIcon);
  const int counter = VornPlayer::GetCounter(state, slot);
  if (counter > _maxAttackFrame) {
    _maxAttackFrame = counter;
    _lastDurationInFrames = counter - frame;
  }
  float left = 0;
  if (player.StandingOnTile(state) == hux::VornTileType::DeepWater) {
    left = 1;  // nobody fights while swimming
  } else if (counter != 0 && state.*VornPlayer::Slots[slot].OnlyCooldown) {
    left = _lastDurationInFrames > 0
               ? static_cast<float>(counter - frame) / static_cast<float>(_lastDurationInFrames)
               : 0;
  } else if (counter != 0) {
    left = 1 - std::clamp(hux::FixedMath::ToFloat(player.GetCooldownAttackPercent(state, slot, frame)), 0.0f,
                          1.0f);
  }
  Cooldown->SetFillAmount(left);
}

void TouchButton::OnFrame() {
  const VornPlayer* player = _isLocked ? nullptr : LocalPlayer();
  if (!player) return;
  const VornPlayerState& state = player->GetCurrentState();
  int rarity = 0;
  if (SwapIcon != ButtonType::None && SwapIcon != ButtonType::Cancel) {
    const int item = GetIconId(*player);
    const auto* config = item >= 1 ? player->GetConfig().GetLootConfig(item) : nullptr;
    if (config) rarity = config->GetGlobalStatSafeDefaultZero(vexmoorcore::ItemStateType::Rarity);
    UpdateIcon(state, item, false);
  }
  if (SwapIcon == ButtonType::Primary || SwapIcon == ButtonType::Secondary || SwapIcon == ButtonType::Loot) {
    UpdateRarity(rarity);
  }
  if (!SetSpriteBasedOnPressState || !ImageToChange) return;
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  const bool isUsable = CanPickup(*player) && !player->IsInvulnerable(state);
  // The picture has the colour of the rarity.
  ImageToChange->Tint = isUsable ? Color(1) : sprites.ButtonDisabled;
  ImageToChange->Sprite = _isHolding ? PressedState : IdleState;
  if (!Cooldown || !Attacks(SwapIcon)) return;
  Cooldown->Sprite = ImageToChange->Sprite;
  UpdateCooldown(*player);
}

// ---------------------------------------------------------------- cancelling

void CancelButton::OnEnable() {
  _hover = {};
  if (Button) Button->Tint = IdleColor;
}
void CancelButton::OnPointerEnter(const Touch&) {
  _hover.Enter();
  if (Button) Button->Tint = ActiveColor;
}
void CancelButton::OnPointerExit(const Touch&) {
  _hover.Exit();
  if (Button) Button->Tint = IdleColor;
}

}  // namespace nimbrel::vexmoor::gameplay
