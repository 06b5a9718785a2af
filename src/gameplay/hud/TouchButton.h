#pragma once
#include <utility>
#include <vector>

#include "describe/Enums.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Particles.h"
#include "platform/input/Input.h"
#include "platform/motion/Animator.h"
#include "platform/objects/Event.h"
#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// Which slot of the player a button stands for.
enum class ButtonType { None = 0, Primary = 1, Secondary = 2, Cancel = 3, Loot = 4, AnimalAbility = 5 };

// Whether a finger is over something, and for a moment after it has left: a lift just beside the edge still
// counts.
class Hover {
 public:
  void Enter() { _isOver = true; }
  void Exit();
  bool IsOver() const;

 private:
  bool _isOver = false;
  double _left = -1;
};

// A button of the match. It remembers whether it is held, tells how a finger on it aims, and dresses itself
// by the local player: the item that it stands for, its rarity, how long until it is ready.
class TouchButton : public Component, public PressTarget, public DragTarget {
 public:
  Event<> OnClick;
  // While a finger aims, and when it lifts. In units of the canvas, as the pad is drawn.
  Event<ButtonType, Vector2> OnDragButton, OnEndDragButton;

  ButtonType SwapIcon = ButtonType::None;
  // Shows what lies in reach for its slot, not what the player has.
  bool SwapButton = false;
  bool SetSpriteBasedOnPressState = false;
  Handle<Image> ImageToChange, Cooldown, IconToChange;
  std::shared_ptr<Sprite> IdleState, PressedState;
  Vector2 OffsetIconWhilePressed{0};
  // Shown under the finger that aims; the button's face and these follow it within the pad.
  Handle<Image> BasePad;
  std::vector<Handle<Node>> MoveWithButton;
  Handle<ParticleSystem> RaritySparkleRarity3, RaritySparkleRarity4;

  bool IsHolding() const { return _isHolding; }
  // Whether a finger went down since this was asked last: it may be gone again.
  bool TakeTap() { return std::exchange(_wasPressed, false); }
  float MaxDpadDistance() const;
  bool IsOnCooldown() const { return Cooldown && Cooldown->FillAmount() > 0.001f; }
  void SetLocked(bool locked);
  bool IsLocked() const { return _isLocked; }

  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override { Release(false); }
  void OnFrame() override;
  void OnPointerDown(const Touch& touch) override;
  void OnPointerUp(const Touch&) override;
  void OnBeginDrag(const Touch& touch) override;
  void OnDrag(const Touch& touch) override;
  void OnEndDrag(const Touch& touch) override;

  static constexpr auto Fields() {
    using B = TouchButton;
    using describe::Field;
    return describe::List(
        Field("OnClick", &B::OnClick), Field("SwapIcon", &B::SwapIcon), Field("SwapButton", &B::SwapButton),
        Field("SetSpriteBasedOnPressState", &B::SetSpriteBasedOnPressState),
        Field("ImageToChange", &B::ImageToChange), Field("Cooldown", &B::Cooldown),
        Field("IconToChange", &B::IconToChange), Field("IdleState", &B::IdleState),
        Field("PressedState", &B::PressedState), Field("OffsetIconWhilePressed", &B::OffsetIconWhilePressed),
        Field("BasePad", &B::BasePad), Field("MoveWithButton", &B::MoveWithButton),
        Field("RaritySparkleRarity3", &B::RaritySparkleRarity3),
        Field("RaritySparkleRarity4", &B::RaritySparkleRarity4));
  }

 private:
  Vector2 ToPad(const Touch& touch) const;
  void MoveFace(Vector2 place);
  void Release(bool keepsTap);
  int GetIconId(const vexmoorcore::VornPlayer& player) const;
  bool CanPickup(const vexmoorcore::VornPlayer& player) const;
  void UpdateIcon(const vexmoorcore::VornPlayerState& state, int iconId, bool canClear);
  void UpdateRarity(int rarity);
  void UpdateCooldown(const vexmoorcore::VornPlayer& player);

  bool _isHolding = false, _wasPressed = false, _isLocked = false, _isAiming = false;
  Vector2 _startDrag{0};
  Vector3 _iconPlace{0};
  Handle<CanvasGroup> _canvasGroup;
  int _maxAttackFrame = 0, _lastDurationInFrames = 0, _rarity = -1;
};

// Where a finger that aims is dragged to use nothing.
class CancelButton : public Component, public PressTarget {
 public:
  Color IdleColor{1}, ActiveColor{1, 0, 0, 1};
  Handle<Image> Button;

  bool IsHoveringOver() const { return _hover.IsOver(); }

  void OnEnable() override;
  void OnPointerEnter(const Touch&) override;
  void OnPointerExit(const Touch&) override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("IdleColor", &CancelButton::IdleColor),
                          describe::Field("ActiveColor", &CancelButton::ActiveColor),
                          describe::Field("Button", &CancelButton::Button));
  }

 private:
  Hover _hover;
};

}  // namespace nimbrel::vexmoor::gameplay

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::gameplay::ButtonType> {
  using B = vexmoor::gameplay::ButtonType;
  static constexpr std::pair<std::string_view, B> Names[] = {
      {"None", B::None},     {"Primary", B::Primary}, {"Secondary", B::Secondary},
      {"Cancel", B::Cancel}, {"Loot", B::Loot},       {"AnimalAbility", B::AnimalAbility}};
};
