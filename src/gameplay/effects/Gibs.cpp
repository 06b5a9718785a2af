#include "gameplay/effects/Gibs.h"

#include <algorithm>
#include <cmath>

#include "engine/hux/core/HuxConfig.h"
#include "engine/vexmoorcore/entity/AreaEffects.h"
#include "engine/vexmoorcore/session/rules/LevelConfig.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/motion/Animator.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using hux::FixedMath;
using vexmoorcore::VornTileType;

hux::Vector2D Scaled(const hux::Vector2D& v, double factor) {
  const auto fixed = FixedMath::Create(factor);
  return {FixedMath::Mul(v.X, fixed), FixedMath::Mul(v.Y, fixed)};
}

}  // namespace

// ---------------------------------------------------------------- gibs

void GibVisualizer::Reset() {
  _position = MathUtil::ToVector2D(Owner().Position());
  _velocity = MathUtil::ToVector2D(InitialSpeed);
  _bodyVelocity = Vector2(0, YSpeed);
  const float direction = _velocity.X != 0 ? std::copysign(10.0f, static_cast<float>(_velocity.X))
                                           : (Random::Range(0, 2) ? 6.0f : -6.0f);
  _spin = YSpeed * direction;
  _hasGroundChecked = false;
  _flies = true;
  Body->SetLocalPosition(Vector3(0));
}

bool GibVisualizer::IsOverWater() const {
  const auto tile = Match().GetLevelConfig().LevelTiles.GetTileTypeAtWorld(_position.X, _position.Y);
  return tile == VornTileType::ShallowWater || tile == VornTileType::DeepWater;
}

void GibVisualizer::OnFixedStep() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->GetGameSession() || !_flies) return;
  HandleBounce();
  if (!_flies) return;
  const float seconds = Time::FixedStep();
  _bodyVelocity.y -= Gravity * seconds;
  Body->SetLocalPosition(Body->LocalPosition() + Vector3(_bodyVelocity * seconds, 0));
  Body->Rotation = Body->Rotation * FromEuler({0, 0, _spin * seconds});

  const hux::HuxMovingCircle circle{_position, _velocity, FixedMath::Half, FixedMath::Half};
  vexmoorcore::DefaultPhysicsPass(match->GetLevelConfig(), circle,
                                  match->GetGameConfig().OneOverFrameLengthInMilliseconds);
  Owner().SetPosition(MathUtil::ToVector3(_position));
  const int order = GetSortingOrderBasedOnY(Owner().Position().y);
  if (GibSprite) GibSprite->SortingOrder = order;
  if (GibShadow) GibShadow->SortingOrder = order - 1000;
}

void GibVisualizer::HandleBounce() {
  const Vector3 at = Body->LocalPosition();
  if (at.y >= 0) return;
  if (_bodyVelocity.y < 0) {
    _bodyVelocity.y *= -0.6f;
    if (!_hasGroundChecked) {
      if (IsOverWater()) {
        Effects().CreateEnterExitWaterEffect(Owner().Position());
        End();
        _flies = false;
        Owner().SetActive(false);
        return;
      }
      _hasGroundChecked = glm::length(_bodyVelocity) <= 1;
    }
    if (glm::length(_bodyVelocity) <= 0.1f) _bodyVelocity = Vector2(0);
    _spin *= 0.6f;
  }
  // It lies still when it can neither bounce nor slide any more.
  _flies =
      _bodyVelocity.y > Gravity * Time::FixedStep() || glm::length(MathUtil::ToVector2(_velocity)) > 0.1f;
  _velocity = Scaled(_velocity, 0.8);
  Body->SetLocalPosition({at.x, 0, 0});
  if (!_flies) LieStill();
}

void GibVisualizer::OnLateFrame() {
  EffectVisualizer::OnLateFrame();
  if (RotateShadow && GibShadow && GibSprite) GibShadow->Owner().Rotation = GibSprite->Owner().Rotation;
}

// ---------------------------------------------------------------- jelly

void GibJellyBlobVisualizer::SetSpriteMap(const JellyGibMap* map) {
  _spriteMap = map;
  if (!map) return;
  GibSprite->Sprite = map->air;
  GibShadow->Sprite = map->shadow;
}

void GibJellyBlobVisualizer::Reset() {
  GibVisualizer::Reset();
  GibShadow->SetEnabled(true);
  _hasSplatted = false;
  _activeTime = _dropletTimer = 0;
  _predictedFlightTime = EstimateFlightTime();
}

void GibJellyBlobVisualizer::HandleBounce() {
  const Vector3 at = Body->LocalPosition();
  if (at.y < 0) {
    Splat();
    _velocity = Scaled(_velocity, 0.2);
    Body->SetLocalPosition({at.x, 0, 0});
    _flies = false;
    return;
  }
  const float seconds = Time::FixedStep();
  if (size == BlobSize::Large && splatterMotion) {
    _dropletTimer += seconds;
    if (_dropletTimer > splatterMotion->DropletFrequency) {
      _dropletTimer -= splatterMotion->DropletFrequency;
      SpawnDroplet();
    }
  }
  _activeTime += seconds;
  if (_predictedFlightTime <= 0) return;
  const float share = std::min(_activeTime / _predictedFlightTime, 1.0f);
  if (horizontalSpeedCurve) _velocity = Scaled(_velocity, horizontalSpeedCurve->At(share));
  if (verticalSpeedCurve) _bodyVelocity *= verticalSpeedCurve->At(share);
}

void GibJellyBlobVisualizer::SpawnDroplet() {
  MatchEffects& effects = Effects();
  GibVisualizer* droplet = Random::Range(0.0f, 1.0f) > _activeTime
                               ? effects.CreateGibGooDropletSmallEffect(Vector2(Owner().Position()))
                               : effects.CreateGibGooDropletMediumEffect(Vector2(Owner().Position()));
  if (droplet) droplet->Body->SetLocalPosition(Body->LocalPosition());
}

void GibJellyBlobVisualizer::Splat() {
  if (_hasSplatted) return;
  MatchEffects& effects = Effects();
  const Vector3 here = Owner().Position();
  if (IsOverWater()) {
    effects.CreateEnterExitWaterEffect(here);
    End();
    Owner().SetActive(false);
    return;
  }
  _hasSplatted = true;
  if (_spriteMap) GibSprite->Sprite = _spriteMap->ground;
  GibSprite->Owner().Rotation = platform::Rotation(1, 0, 0, 0);
  GibShadow->SetEnabled(false);
  // One splat of each size for a tile, so that many deaths in one place don't pile up.
  using Goo = EffectKind;
  switch (size) {
    case BlobSize::Large:
      if (splatterMotion) {
        const Vector2 count = splatterMotion->SplashDropsToCreate;
        for (int i = Random::Range(static_cast<int>(count.x), static_cast<int>(count.y) + 1); i > 0; --i) {
          effects.CreateGooLandingSplash(Vector2(here));
        }
      }
      effects.CreateSplat(Goo::GooLargeSplat, here, {Goo::GooLargeSplat});
      // It lies there itself, too.
      LiveToFrame = Match().GetCurrentFrame() + RemainsFrames;
      FadeOut(30);
      LieStill();
      return;
    case BlobSize::Medium:
      if (splatterMotion && Random::Range(0.0f, 1.0f) < splatterMotion->ChanceToSpawnLargeSplat) {
        effects.CreateSplat(Goo::GooLargeSplat, here, {Goo::GooLargeSplat});
      } else {
        effects.CreateSplat(Goo::GooMediumSplat, here, {Goo::GooLargeSplat, Goo::GooMediumSplat});
      }
      break;
    case BlobSize::Small:
      effects.CreateSplat(Goo::GooSmallSplat, here,
                          {Goo::GooLargeSplat, Goo::GooMediumSplat, Goo::GooSmallSplat});
      break;
  }
  End();
  Owner().SetActive(false);
}

void GooSplatVisualizer::Settle() {
  YSortSpriteRenderers();
  FadeOut(30);
  LieStill();
}

void GooSplatVisualizer::YSortSpriteRenderers() {
  int order = GetSortingOrderBasedOnY(Owner().Position().y);
  for (SpriteRenderer* sprite : Sprites()) sprite->SortingOrder = order--;
}

// ---------------------------------------------------------------- stars

void StunStarsVisualizer::OnEnable() {
  if (auto* animator = Owner().Get<Animator>()) {
    animator->ResetTrigger("StarsDespawn");
    animator->Play("Spawn", 0, 0);
    animator->Play("StunnedStars", 1, 0);
  }
}

void StunStarsVisualizer::OnLateFrame() {
  if (!ToFollow) return;
  Owner().SetPosition(ToFollow->Position() + Offset);
  // They may themselves be above the house.
  UpdateLayers(Target ? Target->Position() : Owner().Position());
  const ShownMatch* match = ShownMatch::Get();
  if (match && Target && !match->HasLocalPlayerVisibilityAtPoint(MathUtil::ToVector2D(Target->Position())))
    End();
}

void StunStarsVisualizer::PostSimulationUpdate() {
  if (_triggeredExit || LiveToFrame - Match().GetCurrentFrame() > FramesBeforeTriggerExit) return;
  _triggeredExit = true;
  if (auto* animator = Owner().Get<Animator>()) animator->SetTrigger("StarsDespawn");
}

}  // namespace nimbrel::vexmoor::gameplay
