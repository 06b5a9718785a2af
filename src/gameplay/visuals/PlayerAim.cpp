#include "gameplay/visuals/PlayerAim.h"

#include <algorithm>
#include <cmath>

#include "core/log/Logger.h"
#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/vexmoorcore/entity/gear/VornGear.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/avatar/PlayerMesh.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/match/VisualState.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/MobVisualizer.h"
#include "gameplay/visuals/SpeedVisualizer.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

// Kept, as finding one by its name takes a search.
static const platform::Property cutoffValue("_Cutoff");
namespace {

using vexmoorcore::ItemStateType;
using vexmoorcore::VornInput;
using vexmoorcore::VornLootType;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornPlayerState;
namespace AttackSlot = vexmoorcore::AttackSlot;

constexpr float SecondsPerFrame = 1.0f / 30;
// The combo index of a blow in a chosen direction.
constexpr int ComboAimed = 2;

float Radians(int steps) {
  return glm::radians(static_cast<float>(steps) / 64 * 360);
}
bool IsHeld(const VornInput& input, int slot) {
  return slot == AttackSlot::Primary     ? input.PrimaryAttackButton
         : slot == AttackSlot::Secondary ? input.SecondaryAttackButton
                                         : input.AbilityButton;
}
// -1 for none.
int HeldSlot(const VornInput& input) {
  for (int slot : AttackSlot::All) {
    if (IsHeld(input, slot)) return slot;
  }
  return -1;
}

}  // namespace

// ---------------------------------------------------------------- in the hand

void PlayerAim::End() {
  EndGearInHand();
  HideTargetLock();
  RemoveCircles();
  _isStuck = false;
  _aimedSlot = _chargedSlot = -1;
}

void PlayerAim::EndGearInHand() {
  if (_gearInHand) _gearInHand->End();
  _gearInHand = nullptr;
  _itemInHand = 0;
}

void PlayerAim::UpdateWeaponAndGear(const VornPlayerState& state) {
  const VisualState &now = _player.Current, &before = _player.Last;
  const VornPlayerState& last = _player.LastState;
  MatchEffects& effects = Effects();
  const VornPlayer& player = *_player.Player;
  const bool isHidden = now.House && now.House != ShownMatch::MainPlayerHouse;

  if (_player.MainPlayer && now.AttackCounter >= 1 && state.HitSomethingDuringAttack &&
      !last.HitSomethingDuringAttack) {
    Match().FollowPlayerCamera->TinyShake();
  }
  if (HasSpeed(state)) SpeedVisualizer::ShowTrail(_player);
  if (HasSpeed(state) && !HasSpeed(last)) effects.CreateSpeedVisualizer(_player);
  UpdateSyrup(state);

  // The weapon comes back into the hand while gear still cools down.
  if (!now.IsAttacking || now.BeginsAttackAfter(before) || now.WeaponIndexToShow != before.WeaponIndexToShow)
    _hidesWeapon = false;
  if (now.IsAttackInStrike && !before.IsAttackInStrike) {
    const Vector3 place = MathUtil::ToVector3(state.Position);
    const int item = player.GetSlotItem(state, now.AttackId);
    if (!isHidden && now.AttackId == AttackSlot::Primary) {
      effects.CreateAttackEffect(_player, state, item, state.ComboIndex);
    } else if (!isHidden) {
      switch (item) {
        case VornLootType::TeamSpeed:
          effects.CreateTeamSpeedVisualizer(_player);
          break;
        case VornLootType::TeamStealth:
          effects.CreateTeamStealthFx(Vector2(place));
          break;
        case VornLootType::HealingPulse:
        case VornLootType::HealingPulseAbility1:
          effects.CreateHealingPulseFx(player.GetId(), place);
          break;
        case VornLootType::Hypervision:
          effects.CreateHypervisionFx(_player, place);
          break;
        case VornLootType::DashAbility1:
          effects.PlayOnUseSoundForGear(_player.GetAudioSource(), item, _player.MainPlayer);
          break;
        default:
          break;
      }
    }
    if (now.Brush) effects.CreateEnterExitBushEffect(_player, _player.Owner().Position());
  }
  if (state.KnockbackCounter >= 1 && last.KnockbackCounter < 1 && state.KnockbackFromBlock && !isHidden) {
    effects.CreateBlockEffect(_player);
  }

  UpdateItemInHand(state);
}

void PlayerAim::UpdateItemInHand(const VornPlayerState& state) {
  const VisualState& now = _player.Current;
  const VornPlayer& player = *_player.Player;
  const int shown = _hidesWeapon ? -1 : now.WeaponIndexToShow;
  const int withoutModel = _player.PlayerMesh->CheckWeaponMesh(
      shown, state, player.PlayedAnimal ? player.PlayedAnimal->Ability : 0);
  const int held = now.IsAttackInCharge || now.IsAiming ? withoutModel : 0;
  if (_itemInHand != held) {
    EndGearInHand();
    _itemInHand = held;
    if (held != 0) _gearInHand = Effects().CreateGearInHandEffect(*_player.RightPalm, held);
  }
  if (auto* const item = _gearInHand ? _gearInHand->Owner().GetBelow<SpriteRenderer>() : nullptr) {
    // What hides the animal hides it, too.
    item->SortingLayer = _player.FinalRenderer->SpriteRenderer->SortingLayer;
    item->SortingOrder = _player.FinalRenderer->SpriteRenderer->SortingOrder + 1;
  }
  if (shown == AttackSlot::Primary && HasLightningRune(player, state) && Random::Range(0.0f, 1.0f) < 0.2f) {
    const auto& sparkle = Effects().ActiveRuneParticles;
    if (sparkle) {
      // Indoors players lie on a later layer.
      sparkle->SortingLayer =
          ShownMatch::MainPlayerHouse ? SortingLayer::FrontOfForeground : SortingLayer::FrontOfPlayer;
      sparkle->EmitAt(GetRunePosition(state.PrimaryWeapon), sparkle->FromColor);
    }
  }
}

Vector3 PlayerAim::GetRunePosition(int weapon) const {
  const LootGraphics* graphics = Match().SpriteMapper->GetGraphics(weapon);
  const float along = graphics ? graphics->RuneEffectOffset.y : 0;
  return _player.RightPalm->ToWorld(Vector3(0, 0, -along));
}

// It lies there for as long as somebody is stuck, also when that is seen only later.
void PlayerAim::UpdateSyrup(const VornPlayerState& state) {
  const bool isStuck = state.HasActiveGear(VornLootType::SyrupGun);
  SpriteRenderer* syrup = _player.FxSprite.Get();
  if (!syrup || std::exchange(_isStuck, isStuck) == isStuck) return;
  Node& node = syrup->Owner();
  Tween::KillAllOf(node);
  syrup->Sprite = Match().SpriteMapper->SyrupStuckEffect;
  syrup->SetEnabled(true);
  node.Scale = Vector3(isStuck ? 0 : 1);
  Tween scale = Tween::To(node, &Node::Scale, Vector3(isStuck ? 1 : 0), 1.25f).SetEase(Ease::OutBack);
  if (!isStuck) scale.OnComplete(WhileAlive(*syrup, [syrup] { syrup->SetEnabled(false); }));
  if (isStuck && !_player.LastState.HasActiveGear(VornLootType::SyrupGun)) {
    Effects().PlayOnHitSoundForGear(_player.GetAudioSource(), VornLootType::SyrupGun, _player.MainPlayer);
  }
}

// ---------------------------------------------------------------- the ring answers

void PlayerAim::OnInputSubmitted(const VornInput& input, Vector2 move, bool isPadHeld) {
  if (_input.Frame != 0 && input.Frame != _input.Frame + 1)
    core::Loggers::Game.Info("Submitted not sequential frame {0}, last {1}", input.Frame, _input.Frame);
  _prevInput = _input;
  _input = input;
  for (int slot : AttackSlot::All) {
    _pressed |= IsHeld(_input, slot) && !IsHeld(_prevInput, slot);
    if (!IsHeld(_input, slot) && IsHeld(_prevInput, slot)) {
      _released = true;
      _releasedAtFrame = input.Frame;
      _chargedSlot = slot == _aimedSlot && !input.CancelButton ? slot : -1;
    }
  }
  SpriteRenderer* arrow = _player.MovementDirectionRenderer.Get();
  if (!arrow) return;
  arrow->SetEnabled(isPadHeld && move != Vector2(0) && _player.IsDrawn());
  arrow->Owner().SetLocalPosition(Vector3(move * 0.95f, 0));
  if (move != Vector2(0))
    arrow->Owner().Rotation = FromEuler({0, 0, glm::degrees(std::atan2(move.y, move.x)) - 90});
}

void PlayerAim::UpdateRing() {
  SpriteRenderer* ring = _player.RingAroundPlayer.Get();
  if (!ring) return;
  Node& node = ring->Owner();
  if (_ringSize == Vector3(0)) _ringSize = node.Scale;
  const auto punch = [&](float strength, float seconds, int vibrato) {
    Tween::KillAllOf(node);
    node.Scale = _ringSize;
    Tween::Punch(node, TweenPart::Scale, Vector3(strength), seconds, vibrato);
  };
  if (std::exchange(_pressed, false)) {
    Tween::KillAllOf(node);
    node.Scale = _ringSize * 1.1f;
  }
  if (std::exchange(_released, false)) {
    const bool isBusy = _player.Current.IsAttacking;
    punch(isBusy ? 0.25f : 0.4f, isBusy ? 0.25f : 0.5f, 10);
  }
  // A push that breaks off an attack is shown in red.
  const bool wasBrokenOff = std::exchange(_isBrokenOff, _player.LastState.KnockbackCancelledAttack);
  if (_isBrokenOff && !wasBrokenOff) {
    _redUntil = Time::SinceLevelLoad() + 0.75;
    punch(0.7f, 0.75f, 20);
  }
  const bool isHeld = HeldSlot(_input) >= 0;
  const Color own = Match().SpriteMapper->LocalPlayerColor;
  ring->Tint = Time::SinceLevelLoad() < _redUntil
                   ? Color(1, 0, 0, ring->Alpha())
                   : Color(glm::min(Vector3(own) + (isHeld ? 0.3f : 0.0f), Vector3(1)), ring->Alpha());
}

// ---------------------------------------------------------------- locked targets

void PlayerAim::HideTargetLock() {
  if (_player.TargetLockAnimator) _player.TargetLockAnimator->Owner().SetActive(false);
  if (_player.TargetLockLine) _player.TargetLockLine->SetEnabled(false);
  TakeRing(nullptr);
}

void PlayerAim::TakeRing(PlayerVisualizer* target) {
  if (_lastTargetLock.Get() == target) return;
  if (_lastTargetLock) _lastTargetLock->SetLocked(false);
  _lastTargetLock = target;
  if (target) target->SetLocked(true);
}

void PlayerAim::UpdateTargetLock() {
  const VornPlayer& player = *_player.Player;
  const int targetId = player.GetTargetId(_player.LastState, 0);
  const vexmoorcore::VornEntity* target =
      targetId >= 0 ? player.GetSession().GetEntityWithId(targetId) : nullptr;
  PlayerVisualizer* const visual = target ? Entities().GetPlayerVisualizer(targetId) : nullptr;
  // Nothing more is heard of an enemy who has fallen, and the match takes it for alive for two seconds.
  if (!target || (visual && visual->InRespawnAnimation())) {
    _lookAt.reset();
    if (_player.MainPlayer) HideTargetLock();
    return;
  }
  _lookAt = MathUtil::ToVector2(target->GetSpatialPosition(0));
  if (!_player.MainPlayer || !_player.TargetLockSprite || !_player.TargetLockAnimator) return;
  Vector2 place = *_lookAt;
  Color color = Match().SpriteMapper->TargetLockColor;
  TakeRing(visual);
  if (visual) {
    place = Vector2(visual->Owner().Position());
  } else if (const auto& mobs = Entities().MobVisualizerPooler) {
    if (const MobVisualizer* mob = mobs->Find(VisualizerKey::OfId(targetId))) {
      place = Vector2(mob->Owner().Position());
      color = mob->GetTargettingColor();
    }
  }
  _player.TargetLockSprite->Tint = color;
  Animator& mark = *_player.TargetLockAnimator;
  mark.Owner().SetPosition(Vector3(place, -1.5f));
  // It closes in on each new one.
  const bool isNew = std::exchange(_lockedId, targetId) != targetId;
  if (isNew || !mark.Owner().IsActiveSelf()) {
    mark.Owner().SetActive(false);
    mark.Owner().SetActive(true);
    mark.SetBool("TargetIndicatorActive", true);
    mark.Advance(0);
  }
  LineRenderer* line = _player.TargetLockLine.Get();
  if (!line) return;
  const Vector2 here(_player.Owner().Position()), way = place - here;
  const float length = glm::length(way), reach = hux::FixedMath::ToFloat(player.GetConfig().TargetLockRange);
  line->SetEnabled(length > 1.5f);
  if (length <= 1.5f) return;
  line->Points.resize(2);
  line->Points[0] = Vector3(here + way / length * 0.5f, 0);
  line->Points[1] = Vector3(place - way / length, 0);
  line->StartColor = line->EndColor =
      Color(Vector3(color), 1 - Eased(Ease::InOutSine, std::min(1.0f, length / reach)));
}

// ---------------------------------------------------------------- cones and circles

PlayerAim::Cone PlayerAim::GetCone(int slot, const VornPlayerState& state) const {
  const auto& rules = _player.Player->GetConfig();
  const int id = _player.Player->GetSlotItem(state, slot);
  const auto* item = rules.GetLootConfig(id);
  if (!item) return {};
  const auto stat = [&](const auto& from, ItemStateType type) {
    return static_cast<float>(from.GetGlobalStatSafeDefaultZero(type));
  };
  const auto ofStrike = [&](const vexmoorcore::LootConfig& weapon) {
    const vexmoorcore::ComboSequence& strike = weapon.GetCombo(2);
    const float forward = static_cast<float>(strike.Stats.Get(ItemStateType::FrameCountAttack) *
                                             strike.Stats.Get(ItemStateType::AttackSpeed)) /
                          10 * SecondsPerFrame;
    return Cone{hux::FixedMath::ToFloat(strike.Width), hux::FixedMath::ToFloat(strike.Height) + forward};
  };
  if (slot == AttackSlot::Primary) return ofStrike(*item);
  if (id == VornLootType::DashAbility1) {
    const auto* daggers = rules.GetLootConfig(VornLootType::Daggers);
    Cone cone = daggers ? ofStrike(*daggers) : Cone{1, 1};
    cone.Length += stat(*item, ItemStateType::FrameCountAttack) * stat(*item, ItemStateType::AttackSpeed) /
                   10 * SecondsPerFrame;
    return cone;
  }
  return {stat(*item, ItemStateType::Radius) * 0.2f, stat(*item, ItemStateType::ProjectileSpeed) / 10 *
                                                         stat(*item, ItemStateType::ProjectileLifetime) *
                                                         SecondsPerFrame};
}

void PlayerAim::ShowCone(int slot, float angle, float cutOff, Color color) {
  SpriteRenderer* cone = _player.AttackDirection.Get();
  const int item = _player.Player->GetSlotItem(_player.LastState, slot);
  const LootGraphics* graphics = item > 0 ? Match().SpriteMapper->GetGraphics(item) : nullptr;
  if (!cone || !graphics || !graphics->AimCone) return;
  const Cone size = GetCone(slot, _player.LastState);
  cone->SetEnabled(true);
  cone->Sprite = graphics->AimCone;
  cone->Size = {size.Width, size.Length};
  cone->Tint = color;
  cone->Values.SetFloat(cutoffValue, cutOff);
  cone->Owner().Rotation = FromEuler({0, 0, angle - 90});
}

void PlayerAim::RemoveCircles() {
  for (auto* circle : {&_range, &_target, &_trajectory}) {
    if (*circle) (*circle)->FramesToLive = 0;
    *circle = nullptr;
  }
}

void PlayerAim::ShowCircles(int slot, float angle, float strength, Color color) {
  const VornPlayer& player = *_player.Player;
  const int id = player.GetSlotItem(_player.LastState, slot);
  if (std::exchange(_circledItem, id) != id) RemoveCircles();
  // The last of it may be thrown already.
  const auto* item = id == 0 ? nullptr : player.GetConfig().GetLootConfig(id);
  const auto tiles = [&](ItemStateType type) {
    return item ? static_cast<float>(item->GetGlobalStatSafeDefaultZero(type)) / 10 : 0.0f;
  };
  const bool isThrown = id == VornLootType::Bomb || id == VornLootType::Magnet;
  const bool blinks = id == VornLootType::Blink || id == VornLootType::BlinkAbility1;
  const float range = isThrown ? tiles(ItemStateType::ThrowRadius)
                      : blinks ? tiles(ItemStateType::Radius)
                               : 0;
  const float area = blinks ? 0.5f : tiles(ItemStateType::Radius);
  if (range <= 0 && area <= 0) {
    RemoveCircles();
    return;
  }
  MatchEffects& effects = Effects();
  const Vector3 here = _player.Owner().Position();
  const auto create = [&](Handle<CircleVisualizer>& circle, float radius, float thickness, Node* follow) {
    if (!circle && radius > 0) {
      circle = effects.CreateCircleAtPoint(here, radius, thickness, color, CircleVisualizer::Forever, follow);
      if (!circle) return;
      circle->TargetCircle->SortingLayer = SortingLayer::BehindPlayer;
      circle->Owner().Scale = Vector3(0);
      Tween::To(circle->Owner(), &Node::Scale, Vector3(1), 0.2f).SetEase(Ease::OutBack);
    }
    if (circle) circle->SetColor(color);
  };
  create(_range, range, 0.2f, &_player.Owner());
  create(_target, area, 0.15f, nullptr);
  if (!_target) return;

  Vector3 end = here;
  if (isThrown) {
    // Where the throw will really end, walls included.
    const hux::Vector2D from = _player.LastState.Position;
    const std::optional<hux::Vector2D> locked =
        player.GetTargetLockPosition(player.GetTargetId(_player.LastState, 0), 0);
    const hux::Vector2D wanted = vexmoorcore::GetThrownEndPosition(
        hux::FixedMath::Create(range), _input.AttackJoystickStrength == 0 ? locked : std::nullopt, from,
        _player.LastState.Rotation, _input);
    end = MathUtil::ToVector3(hux::HuxTileCollider::ClipThrownProjectilePosition(
        from.X, from.Y, wanted.X, wanted.Y, player.GetLevelConfig().LevelTiles));
  } else if (range > 0) {
    const float turn = glm::radians(angle);
    end = here + Vector3(std::cos(turn), std::sin(turn), 0) * range * strength;
  }
  _target->SetPosition(glm::mix(_target->Owner().Position(), end, 0.8f));
  if (!isThrown) return;
  if (!_trajectory) {
    _trajectory =
        effects.CreateTrajectory(here, end, 0.1f, color, CircleVisualizer::Forever, &_player.Owner());
    if (_trajectory) _trajectory->TargetCircle->SortingLayer = SortingLayer::BehindPlayer;
  } else {
    _trajectory->SetTrajectory(Vector3(0), _target->Owner().Position() - here, 0.1f, color);
  }
}

void PlayerAim::UpdateAiming() {
  const VornPlayer& player = *_player.Player;
  const VornPlayerState& state = player.GetCurrentState();
  UpdateTargetLock();
  _facing = PlayerVisualizer::GetRotationFromState(state);
  const VornInput& seen = _player.MainPlayer ? _input : player.GetLastInput();
  const bool hasStick = seen.AttackJoystickStrength != 0;
  // The own finger is followed at once, others when their input acts.
  if (hasStick && (_player.MainPlayer || _player.Current.IsAiming))
    _facing = glm::degrees(Radians(seen.AttackJoystickRotation));
  if (!_player.MainPlayer) return;

  UpdateRing();
  if (_player.AttackDirection) _player.AttackDirection->SetEnabled(false);
  if (Match().IsGameOver()) {
    // No input follows the last one, whatever it held.
    if (_player.MovementDirectionRenderer) _player.MovementDirectionRenderer->SetEnabled(false);
    HideTargetLock();
    RemoveCircles();
    return;
  }
  const int held = HeldSlot(_input);
  const bool isSwimming = _player.Current.OnTile == hux::VornTileType::DeepWater;
  const bool isLocked = state.TargetLockCounter >= player.GetConfig().TargetLockFramesRequired;
  _aimedSlot = -1;
  if (!VornPlayer::IsAlive(state) || isSwimming || held < 0 || (!hasStick && !isLocked)) {
    RemoveCircles();
    if (!isSwimming) ShowCharge(state);
    return;
  }
  const bool canAttack = player.CanAttack(state, held, Match().GetCurrentFrame());
  const Color color = canAttack ? Color(1) : Match().SpriteMapper->CannotAttackConeTint;
  if (canAttack) _aimedSlot = held;
  _aimedAngle = _facing;
  const int item = player.GetSlotItem(state, held);
  const LootGraphics* graphics = item > 0 ? Match().SpriteMapper->GetGraphics(item) : nullptr;
  if (graphics && graphics->AimCone) {
    RemoveCircles();
    ShowCone(held, _facing, 0, color);
  } else {
    const float strength = hasStick ? static_cast<float>(_input.AttackJoystickStrength) / 31 : 1;
    ShowCircles(held, _facing, strength, color);
  }
}

// An aimed attack fills its cone from the moment on when it is let go, though the match begins it later.
void PlayerAim::ShowCharge(const VornPlayerState& state) {
  const VornPlayer& player = *_player.Player;
  const int frame = Match().GetCurrentFrame(), delay = Match().GetInputFrameDelay();
  const auto show = [&](const VornPlayerState& charged, int slot, int counter, float angle) {
    const hux::Fixed done = player.GetChargingAttackPercent(charged, slot, frame, counter, delay);
    ShowCone(slot, angle, 1 - hux::FixedMath::ToFloat(done), Color(1));
  };
  for (int slot : {AttackSlot::Ability, AttackSlot::Secondary, AttackSlot::Primary}) {
    if (state.*VornPlayer::Slots[slot].ComboIndex != ComboAimed ||
        !player.IsChargingAttack(state, slot, frame))
      continue;
    _chargedSlot = -1;
    show(state, slot, VornPlayer::GetCounter(state, slot), PlayerVisualizer::GetRotationFromState(state));
    return;
  }
  // One that the match doesn't take is forgotten soon.
  if (frame > _releasedAtFrame + 2) _chargedSlot = -1;
  if (_chargedSlot < 0) return;
  VornPlayerState charged = state;
  charged.*VornPlayer::Slots[_chargedSlot].ComboIndex = ComboAimed;
  show(charged, _chargedSlot, _releasedAtFrame + player.GetAttackTimes(charged, _chargedSlot).Total,
       _aimedAngle);
}

}  // namespace nimbrel::vexmoor::gameplay
