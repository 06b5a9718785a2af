/*
 * Draws gear in play by following its simulated state. Bind ties a pooled visual to one gear and
 * places it through HardSetPosition; PostSimulationUpdate then moves it and plays what changes,
 * and OnRecycle lets OnGone add a closing effect before the gear is let go. Some visuals go on for
 * a few frames after their gear has run out, counted in fields of their own. OnReuse has to undo
 * whatever such an end changed, because the same object serves again.
 */
#include "gameplay/visuals/GearVisualizers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using vexmoorcore::ItemStateType;
using vexmoorcore::VornGear;
using vexmoorcore::VornLootType;

constexpr Vector2 PuffSpread(0.75f, 0.35f);

const VornAudioMapper& Sounds() {
  return *Match().AudioMapper;
}
// Gives 0 both for gear without a config and for a missing value, so callers have to cope with 0.
int Stat(const VornGear& gear, ItemStateType type) {
  const auto* item = gear.GetConfig().GetLootConfig(gear.GetGearType());
  return item ? item->GetGlobalStatSafeDefaultZero(type) : 0;
}
void Trigger(const Component& component, std::string_view name) {
  if (auto* animator = component.Owner().GetBelow<Animator>()) animator->SetTrigger(name);
}
// Directions have 64 steps; sprites look up.
platform::Rotation SpriteRotation(int rotation) {
  // One step is 5.625 degrees. Step 0 gives -90, which turns an upward sprite to the right, and
  // step 16 gives 0, which leaves it upright.
  return FromEuler({0, 0, static_cast<float>(rotation) / 64 * 360 - 90});
}

}  // namespace

// The gear has to be set before HardSetPosition, whose overrides read it. There is no frame limit,
// since the end follows from the gear's own state.
void GearVisualizer::Bind(VornGear& gear) {
  _gear = &gear;
  LiveToFrame = Forever;
  HardSetPosition();
}

void GearVisualizer::OnRecycle() {
  EffectVisualizer::OnRecycle();
  // OnGone still reads the gear, so the pointer is cleared only afterwards. Gear taken back by a
  // rewind gets no closing effect, as if it had never been there.
  if (_gear && !_gear->RewindDestroyed) OnGone();
  _gear = nullptr;
}

// ---------------------------------------------------------------- arrows, syrup, saw blades

const vexmoorcore::VornProjectileState& ArrowVisualizer::State() const {
  // The two kinds of bow are separate classes, so the gear type decides the cast. Any other type
  // bound to this visual has to be a VornBow.
  if (Gear()->GetGearType() == VornLootType::Sawbow) {
    return static_cast<const vexmoorcore::VornSawBow*>(Gear())->GetCurrentState();
  }
  return static_cast<const vexmoorcore::VornBow*>(Gear())->GetCurrentState();
}

void ArrowVisualizer::Place() {
  Owner().SetPosition(MathUtil::ToVector3(State().Position));
  if (ArrowSprite) ArrowSprite->SortingOrder = GetSortingOrderBasedOnY(Owner().Position().y);
}

void ArrowVisualizer::HardSetPosition() {
  Place();
  for (const auto& sprite : {ArrowSprite, ShadowSprite}) {
    if (sprite) sprite->Owner().Rotation = SpriteRotation(State().Rotation);
  }
}

void ArrowVisualizer::PostSimulationUpdate() {
  if (!Gear()) return;
  if (State().FramesRemaining >= 1) {
    Place();
    if (ToRotate) ToRotate->Rotation = ToRotate->Rotation * FromEuler({0, 0, -400 * Time::Frame()});
    return;
  }
  // True only in the first frame after the end, because the counter drops right below. The sprites
  // vanish then, while the visual stays so that feathers already in the air can finish.
  if (_extraDelay == FramesAfterTheEnd) {
    for (const auto& sprite : {ArrowSprite, ShadowSprite}) {
      if (sprite) sprite->SetEnabled(false);
    }
    if (Feathers) {
      Feathers->SetEmission(false);
      Effects().CreateGearHitEffect(Owner().Position(), Gear()->GetGearType(), 30);
    }
  }
  --_extraDelay;
}

void ArrowVisualizer::OnReuse() {
  _extraDelay = FramesAfterTheEnd;
  for (const auto& sprite : {ArrowSprite, ShadowSprite}) {
    if (sprite) sprite->SetEnabled(true);
  }
  if (Feathers) Feathers->SetEmission(true);
}

void SawBladeVisualizer::PostSimulationUpdate() {
  ArrowVisualizer::PostSimulationUpdate();
  if (!Gear()) return;
  const hux::Vector2D velocity = State().Velocity;
  // A changed velocity means the blade has bounced. The first frame has nothing to compare with
  // and stays silent, which is why OnReuse forgets the value of the blade before.
  if (_prevVelocity && *_prevVelocity != velocity) Sounds().SawbowCollision.PlayRandomClip(GetAudioSource());
  _prevVelocity = velocity;
}

void SawBladeVisualizer::OnReuse() {
  ArrowVisualizer::OnReuse();
  _prevVelocity.reset();
}

// ---------------------------------------------------------------- traps

void BearTrapVisualizer::HardSetPosition() {
  Owner().SetPosition(MathUtil::ToVector3(Gear()->GetSpatialPosition(0)));
  if (Shadow) Shadow->SetEnabled(true);
  // Sorted as if it stood half a unit lower than the trap itself.
  if (Shut) Shut->SortingOrder = GetSortingOrderBasedOnY(Owner().Position().y - 0.5f);
}

void BearTrapVisualizer::PostSimulationUpdate() {
  if (!Gear() || static_cast<vexmoorcore::VornBearTrap*>(Gear())->GetCurrentState().FramesRemaining > 0)
    return;
  // The first frame after the trap has run out: it snaps shut once. The counter then falls each
  // frame, and the puff comes in the single frame where it reaches 0.
  if (_extraFrames == FramesClosed) {
    Trigger(*this, "Trigger");
    Sounds().OnHit.PlayRandomSoundForKey(VornLootType::BearTrap, GetAudioSource());
    if (Shadow) Shadow->SetEnabled(false);
  }
  if (--_extraFrames == 0) Effects().CreateSmokePuff(Owner().Position(), 5, PuffSpread);
}

void BearTrapVisualizer::OnReuse() {
  _extraFrames = FramesClosed;
}

void BearTrapVisualizer::OnGone() {
  // The visual may also be recycled because the trap left the screen; only one that has run out
  // gets the effect.
  if (static_cast<vexmoorcore::VornBearTrap*>(Gear())->GetCurrentState().FramesRemaining < 1) {
    Effects().CreateGearHitEffect(Owner().Position(), VornLootType::BearTrap, 40);
  }
}

// ---------------------------------------------------------------- totems

void HealingTotemVisualizer::HardSetPosition() {
  const auto& state = static_cast<vexmoorcore::VornHealingTotem*>(Gear())->GetCurrentState();
  Owner().SetPosition(MathUtil::ToVector3(state.Position));
  if (HealingTotemSprite) HealingTotemSprite->SortingOrder = GetSortingOrderBasedOnY(Owner().Position().y);
  // Starts from the current count, so a totem that comes into view late does not replay pulses it
  // has already given.
  _lastRepeat = state.RepeatsLeft;
}

void HealingTotemVisualizer::PostSimulationUpdate() {
  if (!Gear()) return;
  const auto& state = static_cast<vexmoorcore::VornHealingTotem*>(Gear())->GetCurrentState();
  // One effect for each drop that is noticed, however large: from 5 to 3 still shows a single
  // pulse.
  if (state.RepeatsLeft < _lastRepeat) Effects().CreateHealingTotemEffect(state.OwnerId, Owner().Position());
  _lastRepeat = state.RepeatsLeft;
}

bool HealingTotemVisualizer::IsOver() const {
  return static_cast<const vexmoorcore::VornHealingTotem*>(Gear())->GetCurrentState().FramesRemaining < 1;
}

void HealingTotemVisualizer::OnGone() {
  const auto& state = static_cast<vexmoorcore::VornHealingTotem*>(Gear())->GetCurrentState();
  // With frames or repeats left it did not end by itself, so nothing is played. If _lastRepeat is
  // still above 0 below, the final drop was not yet shown by PostSimulationUpdate and is made up
  // for.
  if (state.FramesRemaining >= 1 || state.RepeatsLeft >= 1) return;
  // It goes with its last pulse.
  if (_lastRepeat > 0) Effects().CreateHealingTotemEffect(state.OwnerId, Owner().Position());
  Effects().CreateGearHitEffect(Owner().Position(), VornLootType::HealingTotem, 20);
  Effects().CreateSmokePuff(Owner().Position(), 5, PuffSpread);
}

// ---------------------------------------------------------------- thrown gear

const vexmoorcore::VornThrownProjectileState& ThrownProjectileVisualizer::State() const {
  return static_cast<const vexmoorcore::VornThrownGear*>(Gear())->GetCurrentState();
}

void ThrownProjectileVisualizer::HardSetPosition() {
  const auto& state = State();
  _fuseTime = Stat(*Gear(), ItemStateType::FuseLifetime);
  // The frames left include the fuse. With 90 left and a fuse of 60 it flies for 30 more; with a
  // longest duration of 40 the strength is 0.75. Gear bound after landing gets 0 and is placed at
  // its end at once.
  _framesInAir = std::max(0, state.FramesRemaining - _fuseTime);
  const int longest = Stat(*Gear(), ItemStateType::Duration);
  _airStrength = longest > 0 ? static_cast<float>(_framesInAir) / static_cast<float>(longest) : 0;
  _landsInWater = Gear()->GetLevelConfig().LevelTiles.GetTileTypeAtWorld(state.End.X, state.End.Y) ==
                  hux::VornTileType::DeepWater;
  // Cleared before Place, which returns at once while it is set.
  _isUnderWater = false;
  const vexmoorcore::VornPlayer* thrower = Match().GetGameSession()->GetPlayer(state.OwnerId);
  if (Silhouette && thrower) Silhouette->SilhouetteColor = PlayerVisualizer::GetSilhouetteColor(*thrower);
  Place();
}

void ThrownProjectileVisualizer::Place() {
  if (!Gear() || _isUnderWater) return;
  const auto& state = State();
  // The share of the flight that is done. With a fuse of 60, 30 frames in the air and 75 left it
  // is 1 - 15/30 = 0.5. During the fuse the clamp holds it at 1.
  const float flown = _framesInAir > 0
                          ? std::clamp(1 - static_cast<float>(state.FramesRemaining - _fuseTime) /
                                               static_cast<float>(_framesInAir),
                                       0.0f, 1.0f)
                          : 1;
  const Vector3 start = MathUtil::ToVector3(state.Start), end = MathUtil::ToVector3(state.End);
  if (flown >= 1 && _landsInWater) {
    // Set so that the splash comes only once; later calls return at the top. The sprites stay
    // hidden until OnReuse.
    _isUnderWater = true;
    Effects().CreateEnterExitWaterEffect(end);
    for (const auto& sprite : {ProjectileSprite, Shadow}) {
      if (sprite) sprite->SetEnabled(false);
    }
    return;
  }
  Owner().SetPosition(glm::mix(start, end, flown));
  if (ProjectileVisual) {
    // The strength also scales the arc, so a short throw stays lower than a long one.
    ProjectileVisual->SetLocalPosition({0, YOffset + Height.At(flown) * 5 * _airStrength, -1});
  }
  if (ProjectileSprite) ProjectileSprite->SortingOrder = GetSortingOrderBasedOnY(Owner().Position().y);
  // It tumbles so that it comes to lie upright.
  if (Spin && ToRotate) {
    // The angle shrinks with the frames still to fly and reaches 0 on landing. With 30 frames in
    // the air, half of them flown and a strength of 0.75, it is 25 * 0.75 * 15 = 281.25 degrees,
    // turned the other way for a throw to the left.
    const float left = static_cast<float>(_framesInAir) * (1 - flown);
    ToRotate->Rotation = FromEuler({0, 0, (end.x < start.x ? -25 : 25) * _airStrength * left});
  }
}

void ThrownProjectileVisualizer::OnReuse() {
  for (const auto& sprite : {ProjectileSprite, Shadow}) {
    if (sprite) sprite->SetEnabled(true);
  }
}

float BombVisualizer::GetTick(int framesLeft, int fuse, float firstTick, float fallOff) {
  if (framesLeft <= 2) return framesLeft == 2 ? 0.75f : 1.0f;
  float elapsed = static_cast<float>(fuse - framesLeft) / 30;
  float tick = firstTick;
  while (elapsed > tick) {
    elapsed -= tick;
    tick = std::max(tick * fallOff, 0.1f);
  }
  return std::sin(elapsed / tick * std::numbers::pi_v<float>);
}

void BombVisualizer::SetBombPercent(float percent) {
  if (ProjectileVisual) ProjectileVisual->Scale = Vector3(1 + ExtraScale * percent);
  if (ProjectileSprite) {
    ProjectileSprite->Tint = Color(glm::mix(Vector3(1), Vector3(FlashColor), FlashStrength * percent), 1);
  }
}

void BombVisualizer::PostSimulationUpdate() {
  ThrownProjectileVisualizer::PostSimulationUpdate();
  // A bomb in the water neither ticks nor makes its landing sounds.
  if (!Gear() || _isUnderWater) return;
  const int left = State().FramesRemaining;
  if (left <= _fuseTime) SetBombPercent(GetTick(left, _fuseTime, OneTickStartDuration, OneTickFallOff));
  if (LandsNow()) {
    Sounds().BombLand.PlayRandomClip(GetAudioSource());
    Sounds().BombFuse.PlayRandomClipLooping(FuseLoopSource.Get());
  }
}

void BombVisualizer::OnReuse() {
  ThrownProjectileVisualizer::OnReuse();
  SetBombPercent(0);
}

void BombVisualizer::OnGone() {
  // The loop begun on landing has to be stopped in every case, also when the bomb only leaves the
  // screen. The blast needs a fuse that has run out on dry ground, and it is placed at the target.
  if (FuseLoopSource) FuseLoopSource->Stop();
  const auto& state = State();
  if (!_isUnderWater && state.FramesRemaining < 1) {
    Effects().CreateGearHitEffect(MathUtil::ToVector3(state.End), VornLootType::Bomb, 120);
  }
}

void MagnetVisualizer::PostSimulationUpdate() {
  ThrownProjectileVisualizer::PostSimulationUpdate();
  if (!Gear() || _isUnderWater) return;
  const int left = State().FramesRemaining;
  if (LandsNow()) {
    Effects().CreateGearHitEffect(Owner().Position(), VornLootType::Magnet, 120);
    Trigger(*this, "Activate");
    Sounds().MagnetLand.PlayRandomClip(GetAudioSource());
  }
  if (left == 6) Trigger(*this, "Trigger");
  // Counts only once the gear has run out, and the equality lets the puff come a single time.
  if (left <= 0 && ++_framesOver == FramesAfterTheEnd) {
    Effects().CreateSmokePuff(Owner().Position(), 5, PuffSpread);
  }
}

bool MagnetVisualizer::IsOver() const {
  // Under water PostSimulationUpdate returns before it counts _framesOver, so there the gear's own
  // frames have to decide.
  return _isUnderWater ? State().FramesRemaining < 1 : _framesOver >= FramesAfterTheEnd;
}

void MagnetVisualizer::OnReuse() {
  ThrownProjectileVisualizer::OnReuse();
  _framesOver = 0;
}

}  // namespace nimbrel::vexmoor::gameplay
