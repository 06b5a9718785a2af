/*
 * Turns a player's match state into animator parameters, a face and a posture, and runs its death
 * and its drop into the match as two timelines counted in match frames. Update compares the new
 * state with the last one, so that a change fires a trigger once, and starts a fall when health
 * runs out. News of the kill comes separately through OnKilled; UpdateDeathAndReturn joins both
 * and lets the body burst. While a drop begun by BeginFallIn lasts, it takes over that method and
 * leaves the death logic untouched.
 */
#include "gameplay/visuals/PlayerAnimation.h"

#include <algorithm>
#include <cmath>

#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/avatar/PlayerMesh.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/match/VisualState.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/PlayerEffects.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using vexmoorcore::VornPlayerState;

// The part of a span that is over, from 0 to 1. A negative count gives 0, and a span of 0 counts
// as 1, so nothing divides by zero.
float Share(int done, int all) {
  return std::clamp(static_cast<float>(done) / static_cast<float>(std::max(1, all)), 0.0f, 1.0f);
}

}  // namespace

Animator* PlayerAnimation::Anim() const {
  return _player.PlayerMesh ? _player.PlayerMesh->GetAnimator() : nullptr;
}

// Null for enemies.
PlayerUiHealth* PlayerAnimation::OwnBar() const {
  return _player.IsOwnTeam() ? Entities().GetHpInWorld(_player.Player->GetId()) : nullptr;
}

void PlayerAnimation::ResetTriggers() {
  for (std::string_view name : {"Fall", "Damaged", "AttackStrike", "Revived", "Parry", "Attack"}) {
    Anim()->ResetTrigger(name);
  }
}
// Old ones must not fire later.
void PlayerAnimation::Trigger(std::string_view name) {
  ResetTriggers();
  Anim()->SetTrigger(name);
}

// Sets overrides only when the item shown brings another animation set. An item without a set
// keeps the previous one.
void PlayerAnimation::RefreshAnimationOverrides(const VornPlayerState& state) {
  if (!_player.AnimationMapper || !Anim()) return;
  const int item = _player.Player->GetSlotItem(state, _player.Current.WeaponIndexToShow);
  const PlayerAnimationSet* set = _player.AnimationMapper->GetAnimationForWeapon(item);
  if (!set || set == _lastSetAnimation) return;
  set->SetOverrides(*Anim());
  _lastSetAnimation = set;
}

// Needs a mesh with an animator. Trigger clears what was set before it, so the order below is a
// ranking: damage or a fall replaces a parry, strike or attack begun in the same update.
void PlayerAnimation::Update(const VornPlayerState& state) {
  RefreshAnimationOverrides(state);
  Animator& anim = *Anim();
  const VisualState &now = _player.Current, &before = _player.Last;
  const VornPlayerState& last = _player.LastState;
  anim.SetBool("IsWalking", now.IsWalking);
  anim.SetBool("IsRunning", now.IsRunning && !now.Brush && !now.InWater());
  anim.SetBool("IsAiming", now.IsAiming);
  anim.SetBool("IsCooldown", now.IsAttackInCooldown);
  anim.SetBool("IsFallen", now.IsFallen);
  anim.SetBool("IsStunned", now.IsStunned);
  anim.SetBool("HasDPadInput", now.HasDpadInput);
  anim.SetBool("IsAlive", true);
  const bool isHurt = IsHurt(*_player.Player, state);
  anim.SetBool("IsHurt", isHurt);
  // Closes a part of the gap at each update instead of jumping: with a frame time of 0.025 that is
  // a fifth, so from 0 the weight goes to 0.07 and then 0.126. The cap of 1 keeps a long frame
  // from overshooting.
  _hurtWeight = glm::mix(_hurtWeight, isHurt ? 0.35f : 0.0f, std::min(1.0f, Time::Frame() / 0.125f));
  if (const int layer = anim.LayerIndex("Hurt Overlay"); layer >= 0) anim.SetLayerWeight(layer, _hurtWeight);

  if (now.BeginsAttackAfter(before)) {
    Trigger("Attack");
    anim.SetBool("AttackChargeDone", false);
    anim.SetBool("AttackCooldownDone", false);
  } else {
    anim.SetBool("AttackChargeDone", !now.IsAttackInCharge);
    anim.SetBool("AttackCooldownDone",
                 !now.IsAttackInCharge && !now.IsAttackInCooldown && !now.IsAttackInStrike);
  }
  if (now.IsAttackInStrike && !before.IsAttackInStrike && now.AttackId == vexmoorcore::AttackSlot::Primary) {
    Trigger("AttackStrike");
    // Set directly, as Trigger would clear the AttackStrike that must go with it.
    if (state.ComboIndex >= 1) anim.SetTrigger("AttackStrikeHeavy");
  }
  if (state.KnockbackCounter >= 1 && last.KnockbackCounter < 1 && state.KnockbackFromBlock) Trigger("Parry");
  if (state.Health < last.Health || state.Shield < last.Shield) {
    // Lost shield counts as damage too, but whether the player falls depends on health alone.
    state.Health >= 1 ? Trigger("Damaged") : Fall();
  }
  if (state.Health >= 1 && anim.StateOf() == "Fallen") anim.Rebind();
}

// Attacking or aiming wins over suffering. Invulnerability shows as suffering only after the
// countdown frames, so nobody looks hurt while the match counts down.
void PlayerAnimation::UpdateFace(const VornPlayerState& state) {
  const VisualState& now = _player.Current;
  const int frame = Match().GetCurrentFrame();
  const bool isShaken =
      frame < state.InvulnerableTimer && frame > _player.Player->GetConfig().CountDownFrames;
  const bool suffers = now.IsStunned || now.IsFallen || isShaken || IsHurt(*_player.Player, state);
  _player.PlayerMesh->SetFaceMesh(now.IsAttacking || now.IsAiming ? FaceState::Focus
                                  : suffers                       ? FaceState::Hurt
                                                                  : FaceState::Idle);
}

// ---------------------------------------------------------------- posture

void PlayerAnimation::TurnModel(float degrees, float share) {
  // Facing runs against the model's yaw: 0 degrees becomes a yaw of 90, and 90 becomes 0. A share
  // of 0.5 halves the angle that is left with each call.
  Node& model = *_player.ModelContainer;
  model.Rotation = glm::slerp(model.Rotation, FromEuler({0, 90 - degrees, 0}), share);
}

void PlayerAnimation::UpdatePosture(float facing, const std::optional<Vector2>& lookAt) {
  TurnModel(facing, 0.5f);
  if (!_player.Head || !lookAt) return;
  const Vector2 way = *lookAt - Vector2(_player.Owner().Position());
  float turn = facing - glm::degrees(std::atan2(way.y, way.x));
  // Takes the short way round: facing 170 with a target at -170 gives 340, which becomes -20.
  // Targets more than 120 degrees off leave the head as it is.
  turn -= 360 * std::round(turn / 360);
  if (std::abs(turn) <= 120) _player.Head->Rotation = _player.Head->Rotation * FromEuler({0, turn, 0});
}

// ---------------------------------------------------------------- death and return

void PlayerAnimation::Fall() {
  // A loss of health and the news of the kill can both lead here; the second one must not start
  // the fall again.
  if (_killedFrame != 0) return;
  _killedFrame = Match().GetCurrentFrame();
  _hasQueuedGibs = true;
  Trigger("Fall");
  Anim()->SetBool("IsFallen", true);
  // Shown without an end of its own, so the handle is kept for End to stop it.
  _dying = Effects().Show(EffectKind::DyingFX, 0, _player.Owner().Position(), EffectVisualizer::Forever,
                          VisualizerKey(_player.Player));
}

void PlayerAnimation::OnKilled(const vexmoorcore::VornPlayerKilledEvent& event) {
  WaitForRespawn = true;
  _toldFrame = Match().GetCurrentFrame();
  if (_player.IsDrawn()) Fall();
  _killerWeapon = event.KilledBy;
  _killPosition = MathUtil::ToVector2(event.DeathPosition);
  const Vector2 away = _killPosition - MathUtil::ToVector2(event.KillerPosition);
  // From the killer to the victim. With both on one spot there is no direction to normalize, so a
  // fixed one is used.
  _killDirection = away == Vector2(0) ? Vector2(0, 1) : glm::normalize(away);
}

bool PlayerAnimation::HasReturned(const VornPlayerState& state) const {
  return state.Health > 0 && state.RespawnTimer == 0 &&
         _player.Player->GetLastReceivedUpdateFrame() > _toldFrame;
}

void PlayerAnimation::UpdateDeathAndReturn() {
  const int frame = Match().GetCurrentFrame();
  if (IsFallingIn()) {
    UpdateFallIn(frame);
    return;
  }
  const VornPlayerState& state = _player.Player->GetCurrentState();
  if (state.Health > 0 && !WaitForRespawn) {
    _killedFrame = 0;
    _hasQueuedGibs = false;
    return;
  }
  // A death that never went through Fall, such as one that wasn't drawn, starts its count here.
  if (_killedFrame == 0) {
    _killedFrame = frame;
    _hasQueuedGibs = true;
  }
  const int length = _player.Player->GetConfig().DeathAnimationFrames;
  if (!WaitForRespawn && state.RespawnTimer != 0 && frame > _killedFrame + 2 * length) {
    // It fell while the local player was away from the match: no news will tell.
    WaitForRespawn = true;
    _toldFrame = frame;
    _hasQueuedGibs = false;
    _player.Hide();
    if (PlayerUiHealth* bar = OwnBar()) bar->FadeOut(false);
  }
  // The burst needs the animation's length to be over and the kill to be known, as that brings
  // weapon and direction. With a length of 30 and a fall at frame 100 it comes at 130, or later
  // with the news.
  if (!_hasQueuedGibs || !WaitForRespawn || frame < _killedFrame + length) return;
  _hasQueuedGibs = false;
  const Vector2 place = _player.IsSeen() ? Vector2(_player.Owner().Position()) : _killPosition;
  _player.Effects().ExplodeIntoGibs(place, _killDirection, _killerWeapon);
  _player.Hide();
}

void PlayerAnimation::End() {
  if (_dying) _dying->End();
  _dying = nullptr;
}

void PlayerAnimation::BeginFallIn(int start, int end, bool showsMarker) {
  // Read only once: a drop moves the sprite and scales the shadow, so reading again during one
  // would take a raised place for the place of rest.
  if (!_knowsRest && _player.FinalRenderer) {
    _restPosition = _player.FinalRenderer->SpriteRenderer->Owner().LocalPosition();
    if (_player.Shadow) _restShadow = _player.Shadow->Owner().Scale;
    _knowsRest = true;
  }
  _start = start;
  // An end of 0 means that no drop is going on, so it must be at least 1.
  _end = std::max(1, end);
  _hasLanded = _hasSounded = false;
  _killedFrame = 0;
  _hasQueuedGibs = WaitForRespawn = false;
  End();
  if (Animator* anim = Anim()) {
    ResetTriggers();
    anim->SetBool("IsFallen", false);
    anim->SetBool("SpawnFalling", true);
    anim->SetBool("SpawnDown", true);
    anim->Play("SpawnFalling");
  }
  _player.ModelContainer->Rotation = FromEuler({0, Random::Range(0.0f, 360.0f), 0});
  if (showsMarker) {
    _respawnMarker = Effects().CreateRespawningHereMarker(*_player.Player, _player.Owner().Position());
  }
}

// With start 100 and end 200 the player lands at 120, gets up from 158 and stands at 200. At frame
// 105 a quarter of the drop is done: the sprite is 13.5 above its rest and the shadow has a
// quarter of its size.
void PlayerAnimation::UpdateFallIn(int frame) {
  if (frame >= _end) {
    EndFallIn();
    return;
  }
  if (frame < _start) {
    _player.Hide();
    return;
  }
  Animator& anim = *Anim();
  Node& sprite = _player.FinalRenderer->SpriteRenderer->Owner();
  const int land = _start + FallFrames, getUp = _end - GetUpFrames;
  if (!_player.IsDrawn()) _player.Show();
  _player.FinalRenderer->SetOnGround();
  _player.FinalRenderer->SetTintColor(Color(1));
  const float fallen = Share(frame - _start, FallFrames);
  sprite.SetLocalPosition(_restPosition + Vector3(0, 18 * (1 - fallen), 0));
  if (_player.Shadow) _player.Shadow->Owner().Scale = _restShadow * fallen;
  if (_player.RingAroundPlayer) _player.RingAroundPlayer->SetAlpha(Share(frame - getUp, GetUpFrames));
  anim.SetBool("SpawnFalling", frame < land - 5);
  anim.SetBool("SpawnDown", frame < getUp);
  // Compared with >= and a flag, so that a skipped frame neither loses the sound nor plays it
  // twice.
  if (frame >= land && !_hasSounded) {
    _hasSounded = true;
    Match().AudioMapper->IntroSplat.PlayRandomClip(_player.Voice.Get(), 1, !_player.MainPlayer,
                                                   _player.GetLoudness());
  }
  if (frame >= land + 2 && !_hasLanded) {
    _hasLanded = true;
    if (_player.MainPlayer) Match().FollowPlayerCamera->MediumShake();
    Node& head = _player.Head ? *_player.Head : _player.Owner();
    // Landing at 120 with an end at 200, this runs at 122 and the stars get 63 frames, so they are
    // gone before the player stands.
    if (_end - frame > 20) Effects().CreateStunStars(_player, head, Vector3(0, 1, 0), _end - frame - 15);
  }
  if (frame < getUp) return;
  if (PlayerUiHealth* bar = OwnBar()) bar->FadeInIfNotAlreadyDoneSo();
  const float up = Share(frame - getUp, GetUpFrames);
  // The last quarter of getting up turns the model from its random rotation to the state's, with a
  // share that grows from 0 towards 1.
  if (up >= 0.75f)
    TurnModel(PlayerVisualizer::GetRotationFromState(_player.Player->GetCurrentState()), (up - 0.75f) * 4);
}

void PlayerAnimation::EndFallIn() {
  // Cleared first, so IsFallingIn is false from here on and UpdateDeathAndReturn goes back to
  // watching health.
  _end = 0;
  if (_respawnMarker) _respawnMarker->End();
  _respawnMarker = nullptr;
  _player.FinalRenderer->SpriteRenderer->Owner().SetLocalPosition(_restPosition);
  if (_player.Shadow) _player.Shadow->Owner().Scale = _restShadow;
  if (_player.RingAroundPlayer) _player.RingAroundPlayer->SetAlpha(1);
  Animator& anim = *Anim();
  ResetTriggers();
  anim.SetBool("SpawnFalling", false);
  anim.SetBool("SpawnDown", false);
  anim.Play("Idle");
  // The drop shows the player wherever it is, so one off the screen has to be hidden again.
  if (!Entities().IsEntityOnScreen(*_player.Player)) _player.Hide();
}

}  // namespace nimbrel::vexmoor::gameplay
