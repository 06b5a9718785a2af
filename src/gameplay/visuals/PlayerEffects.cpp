#include "gameplay/visuals/PlayerEffects.h"

#include <cmath>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/avatar/PlayerMesh.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/AmbientSounds.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/PlayerAim.h"
#include "model/VexRemoteConfig.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using hux::VornTileType;
using model::VexRemoteConfig;
using vexmoorcore::VornLootType;
using vexmoorcore::VornPlayerState;

void Emit(const Handle<ParticleSystem>& particles, Vector3 place) {
  if (particles) particles->EmitAt(place, particles->FromColor, true);
}

}  // namespace

PlayerEffects::PlayerEffects(PlayerVisualizer& player) : _player(player) {
  if (!player.ModelContainer) return;
  if (auto* clips = player.ModelContainer->GetBelow<PlayerAnimationTriggers>(true)) {
    clips->OnFootprintLeft.Add(player, [this] { Footstep(_player.LeftFoot); });
    clips->OnFootprintRight.Add(player, [this] { Footstep(_player.RightFoot); });
    clips->OnHideGear.Add(player, [this] { _player.Aim().HideWeapon(); });
  }
}

void PlayerEffects::Update(const VornPlayerState& state, bool withinHypervision) {
  const VisualState &now = _player.Current, &before = _player.Last;
  MatchEffects& effects = Effects();
  const Vector3 place = _player.Owner().Position();
  if (Match().GetCurrentFrame() % 5 == 0) {
    if (!now.Brush) {
      RaiseDust(state);
    } else if (now.IsRunning || now.IsWalking) {
      effects.SpawnWalkingInBrushParticles(place);
    }
  }
  if (now.OnTile == VornTileType::DeepWater && state.Health > 0) effects.CreatePlayerDeathBar(_player);
  if (now.OnTile != before.OnTile && (now.InWater() || before.InWater()))
    effects.CreateEnterExitWaterEffect(place);
  if (now.Brush != before.Brush) effects.CreateEnterExitBushEffect(_player, place);
  if (withinHypervision && (now.IsStealthed || (now.Brush && now.Brush != ShownMatch::MainPlayerBrush) ||
                            (now.House && now.House != ShownMatch::MainPlayerHouse))) {
    // The last one may show somebody else by now.
    if (!_hypervisionDetected || _hypervisionDetected->ToFollow.Get() != &_player.Owner()) {
      _hypervisionDetected = effects.CreateHypervisionDetected(_player);
    }
    if (_hypervisionDetected) _hypervisionDetected->LiveToFrame = Match().GetCurrentFrame() + 30;
  }
  CheckStorm(state);
  if (now.IsStunned && !before.IsStunned) {
    const int stun = state.GetActiveGearIndexForType(VornLootType::Stun);
    Node& above = _player.FloatingAbovePlayer ? *_player.FloatingAbovePlayer : _player.Owner();
    // The health bar is above them.
    effects.CreateStunStars(_player, above, Vector3(0, -0.5f, 0), state.ActiveGear[stun].FramesToLive);
  }
  if (_player.MainPlayer) CheckAmbientSound();
}

void PlayerEffects::RaiseDust(const VornPlayerState& state) {
  const MatchEffects& effects = Effects();
  const Vector3 place = _player.Owner().Position();
  if (_player.Current.InWater()) {
    Emit(effects.WaterParticleSystem, place);
    if (state.Velocity != hux::Vector2D()) Emit(effects.WaterSplashParticleSystem, place);
  } else if (_player.Current.IsRunning) {
    const float angle = glm::radians(PlayerVisualizer::GetRotationFromState(state));
    Emit(effects.SprintParticleSystem, place - Vector3(std::cos(angle), std::sin(angle), 0) * 0.5f);
  }
}

void PlayerEffects::CheckStorm(const VornPlayerState& state) {
  const vexmoorcore::VornEyeOfTheStorm* storm = Match().GetGameSession()->GetStorm();
  const bool isInside = storm && storm->IsActive(0) &&
                        vexmoorcore::VornEyeOfTheStorm::InStorm(state.Position, storm->GetCurrentState());
  if (isInside && !_outInStorm && Effects().HasPool(EffectKind::OutInStorm)) {
    _outInStorm =
        Effects().Show(EffectKind::OutInStorm, 0, _player.Owner().Position(), EffectVisualizer::Forever);
    if (_outInStorm) _outInStorm->ToFollow = &_player.Owner();
  } else if (!isInside) {
    End();
  }
}

void PlayerEffects::End() {
  if (_outInStorm) _outInStorm->End();
  _outInStorm = nullptr;
}

void PlayerEffects::CheckStealthGear(const VornPlayerState& state) {
  const bool isHidden = IsStealthed(state);
  if (isHidden == IsStealthed(_player.LastState)) return;
  // An enemy under cover isn't given away by it.
  if (!_player.IsOwnTeam() && !Match().HasLocalPlayerVisibilityAtPoint(state.Position)) return;
  if (isHidden) {
    Effects().CreateStealthStartEffect(_player);
  } else {
    Effects().CreateStealthEndEffect(_player);
  }
}

void PlayerEffects::StopAudio() {
  for (const auto& source : {_player.Voice, _player.Feet}) {
    if (source) source->Stop();
  }
}

void PlayerEffects::Footstep(const Handle<Node>& foot) {
  if (!_player.Player || !_player.IsDrawn() || _player.Last.House || !Match().AudioMapper) return;
  const VornAudioMapper& sounds = *Match().AudioMapper;
  const RandomAudio& steps = _player.Last.OnTile == VornTileType::Bush ? sounds.FootstepsBrush
                             : _player.Last.OnTile == VornTileType::ShallowWater
                                 ? sounds.FootstepsShallowWater
                             : _player.Last.OnTile == VornTileType::DeepWater ? sounds.FootstepsDeepWater
                                                                              : sounds.Footsteps;
  steps.PlayRandomClip(_player.Feet.Get(), 1, !_player.MainPlayer, _player.GetLoudness());
  ParticleSystem* const prints = Effects().FootprintParticleSystem.Get();
  if (_player.Last.InWater() || !foot || !prints) return;
  auto* const print = prints->EmitAt(Vector3(Vector2(foot->Position()), 0), prints->FromColor);
  // Toes ahead.
  const Vector2 way = MathUtil::ToVector2(_player.LastState.Velocity);
  if (print) print->Angle = glm::degrees(std::atan2(way.y, way.x)) - 90;
}

void PlayerEffects::ExplodeIntoGibs(Vector2 position, Vector2 direction, int killerWeapon) {
  MatchEffects& effects = Effects();
  const bool isJelly = VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::UseJellyGibs);
  if (_player.IsSeen()) {
    if (isJelly) effects.CreateDeathEffect(_player.Player, position, direction);
    effects.CreateGibBoneEffect(position, direction, 30);
    effects.CreateSmokePuff(Vector3(position, 0), 5, {0.75f, 0.35f});
  }
  effects.CreateGibSkullEffect(position, direction);
  if (isJelly) effects.CreateGibJellyBlobEffect(position, direction, killerWeapon);
}

void PlayerEffects::CheckAmbientSound() {
  FollowPlayer* camera = Match().FollowPlayerCamera.Get();
  if (!AmbientSounds::Instance || !camera || Time::SinceStart() < _nextAmbientCheck) return;
  _nextAmbientCheck = Time::SinceStart() + 2;
  const auto theme = AmbientSounds::Instance->GetSoundTheme(Vector2(_player.Owner().Position()));
  if (!theme) {
    camera->StopAmbientClip();
    return;
  }
  if (camera->IsPlayingAmbientSound()) return;
  const VornAudioMapper& sounds = *Match().AudioMapper;
  const RandomAudio* const byTheme[] = {&sounds.AmbientForest, &sounds.AmbientWinter, &sounds.AmbientDesert,
                                        &sounds.AmbientCandy};
  camera->PlayAmbientClip(byTheme[static_cast<int>(*theme)]->GetRandomClip());
  _nextAmbientCheck = Time::SinceStart() + 5 + Random::Range(0.0f, sounds.AmbientRandomDelayBetweeenSounds);
}

}  // namespace nimbrel::vexmoor::gameplay
