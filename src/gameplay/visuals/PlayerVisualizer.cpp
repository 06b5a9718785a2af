#include "gameplay/visuals/PlayerVisualizer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/avatar/PlayerMesh.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/PlayerAim.h"
#include "gameplay/visuals/PlayerAnimation.h"
#include "gameplay/visuals/PlayerEffects.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using vexmoorcore::VornLootType;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornPlayerState;

void SetShown(const Handle<SpriteRenderer>& sprite, bool shown) {
  if (sprite) sprite->SetEnabled(shown);
}

}  // namespace

PlayerVisualizer::~PlayerVisualizer() = default;

void PlayerVisualizer::OnWake() {
  _animation = std::make_unique<PlayerAnimation>(*this);
  _aim = std::make_unique<PlayerAim>(*this);
  _effects = std::make_unique<PlayerEffects>(*this);
  Hide();
}

// ---------------------------------------------------------------- whose it is

bool PlayerVisualizer::IsOwnTeam() const {
  return Player->Info.Team == ShownMatch::LocalPlayerTeam;
}

float PlayerVisualizer::GetSilhouetteColor(const VornPlayer& player) {
  if (player.Info.Team != ShownMatch::LocalPlayerTeam) return 0.7f;
  if (player.GetId() == ShownMatch::LocalPlayerId) return 0.5f;
  return 0.1f + 0.2f * static_cast<float>(ShownMatch::GetTeamColorIndex(player.GetMyTeamMemberIndex()));
}

void PlayerVisualizer::Bind(VornPlayer& player) {
  Player = &player;
  Owner().Name = "Player:" + player.Info.Name;
  MainPlayer = player.GetId() == ShownMatch::LocalPlayerId;
  LastState = player.GetCurrentState();
  Last = Current = VisualState::From(player, LastState, Match().GetCurrentFrame(), nullptr, false);

  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  if (IsOwnTeam()) {
    const int color = ShownMatch::GetTeamColorIndex(player.GetMyTeamMemberIndex());
    BaseColor = sprites.GetTeamMateColor(color, MainPlayer);
  } else {
    BaseColor = sprites.EnemyColor;
    if (RingAroundPlayer && sprites.EnemyCircle) RingAroundPlayer->Sprite = sprites.EnemyCircle;
  }
  if (RingAroundPlayer) RingAroundPlayer->Tint = BaseColor;
  PlayerMesh->SetupPlayer(player.Info);
  FinalRenderer->SetCharacter(*PlayerMesh);
  FinalRenderer->SilhouetteColor = GetSilhouetteColor(player);
  _animation->RefreshAnimationOverrides(LastState);
}

// ---------------------------------------------------------------- after each frame

void PlayerVisualizer::PostSimulationUpdate() {
  const VornPlayerState& state = Player->GetCurrentState();
  if (_animation->IsFallingIn()) return;
  if (_animation->WaitForRespawn) {
    // Who has fallen looks on from where its mates are; its body stays.
    if (state.Health < 1 && !_animation->HasBody()) UpdateVisualPosition(state);
    if (!_animation->HasReturned(state)) return;
    _animation->WaitForRespawn = false;
  }
  if (!HasRecentNetworkUpdate(state)) {
    Hide();
    return;
  }
  const vexmoorcore::VornInput& input = Player->GetLastInput();
  Current =
      VisualState::From(*Player, state, Match().GetCurrentFrame(), &input, state.Eliminated && IsDrawn());
  _withinHypervision = !IsOwnTeam() && IsWithinHypervision(state);
  if (state.Eliminated) return;
  UpdateVisualPosition(state);
  if (ShouldBeSeen()) {
    if (!IsDrawn()) Show();
    PlayerUiHealth* bar = IsOwnTeam() ? Entities().GetHpInWorld(Player->GetId()) : nullptr;
    if (bar) bar->FadeInIfNotAlreadyDoneSo();
    _animation->Update(state);
    UpdateMeshMaterial(state);
    _aim->UpdateWeaponAndGear(state);
    _animation->UpdateFace(state);
    _effects->Update(state, _withinHypervision);
  } else {
    // Who strikes out of another bush gives itself away, but not who it is.
    if (!MainPlayer && Current.Brush && Current.Brush != ShownMatch::MainPlayerBrush &&
        Current.BeginsAttackAfter(Last)) {
      gameplay::Effects().CreateBrushAttackEffect(MathUtil::ToVector3(state.Position));
    }
    _effects->StopAudio();
    Hide();
  }
  _effects->CheckStealthGear(state);
  // Nobody in hiding is given away by looking at the map.
  SetShown(MiniMapIcon, input.MapButton && IsDrawn());
  LastState = state;
  Last = Current;
}

bool PlayerVisualizer::HasRecentNetworkUpdate(const VornPlayerState& state) const {
  const auto& rules = Player->GetConfig();
  const int threshold =
      state.Health < 1 ? rules.FinalDeathFramesRequired : std::max(0, 30 + Match().GetAvgInputFramesAhead());
  return Player->HasRecentUpdate(Match().GetCurrentFrame(), threshold);
}

Vector3 PlayerVisualizer::Approach(Vector3 shown, Vector3 target, float share) {
  const Vector3 way = target - shown;
  return glm::dot(way, way) >= 16 ? target : shown + way * share;
}

Vector2 PlayerVisualizer::KeepApart(Vector2 aside, Vector2 toOther) {
  constexpr float Room = 1, Most = 0.6f;  // tiles
  const float distance = glm::length(toOther);
  if (distance >= Room) return aside;
  const Vector2 away = distance > 0.001f ? -toOther / distance : Vector2(1, 0);
  aside += away * (Room - distance) * 0.5f;
  return aside * std::min(1.0f, Most / std::max(glm::length(aside), 0.001f));
}

void PlayerVisualizer::StepAside() {
  _aside *= 0.8f;
  // The own animal is where the thumb has it.
  if (MainPlayer || Current.IsFallen) return;
  const Vector2 here(Owner().Position());
  for (const PlayerVisualizer* other : Entities().PlayerVisualizerPooler->GetAllActiveVisualizers()) {
    if (other == this || !other->IsDrawn() || other->Current.IsFallen) continue;
    _aside = KeepApart(_aside, Vector2(other->Owner().Position()) - here);
  }
}

void PlayerVisualizer::UpdateVisualPosition(const VornPlayerState& state) {
  const int frame = Match().GetCurrentFrame();
  if (state.JumpTargetTimer == 0) {
    StepAside();
    const Vector3 place = MathUtil::ToVector3(state.Position) + Vector3(_aside, 0);
    Owner().SetPosition(Approach(Owner().Position(), place, LerpFactor));
    return;
  }
  const VornAudioMapper& sounds = *Match().AudioMapper;
  if (state.Health > 0 && LastState.JumpTargetTimer == 0) {
    _jumpFrom = Owner().Position();
    sounds.Jump.PlayRandomClip(Voice.Get(), 1, !MainPlayer);
  }
  if (frame == state.JumpTargetTimer) sounds.Land.PlayRandomClip(Voice.Get(), 1, !MainPlayer);
  const int length = std::max(1, Player->GetConfig().FramesToCompleteJump);
  const float left =
      std::clamp(static_cast<float>(state.JumpTargetTimer - frame) / static_cast<float>(length), 0.0f, 1.0f);
  const Vector3 landing(static_cast<float>(state.JumpTargetX) + 0.5f,
                        static_cast<float>(state.JumpTargetY) + 0.5f, 0);
  Owner().SetPosition(glm::mix(_jumpFrom, landing, 1 - left) +
                      Vector3(0, std::sin((1 - left) * std::numbers::pi_v<float>), 0));
}

// ---------------------------------------------------------------- who sees it

bool PlayerVisualizer::IsWithinHypervision(const VornPlayerState& state) const {
  const auto* item = Player->GetConfig().GetLootConfig(VornLootType::Hypervision);
  if (!item) return false;
  const hux::Fixed radius =
      item->GetGlobalStatSafeDefaultZero(vexmoorcore::ItemStateType::Radius) * hux::FixedMath::OneTenth;
  return std::ranges::any_of(ShownMatch::CachedLocalTeamPlayers, [&](const VornPlayer* mate) {
    const VornPlayerState& its = mate->GetCurrentState();
    return its.Health > 0 && its.HasActiveGear(VornLootType::Hypervision) &&
           its.Position.SqrDistance(state.Position) <= hux::FixedMath::Mul(radius, radius);
  });
}

bool PlayerVisualizer::ShouldBeSeen() const {
  if (!Entities().IsEntityOnScreen(*Player)) return false;
  if (IsOwnTeam() || _withinHypervision) return true;
  if (Current.Brush) {
    const auto& ours = ShownMatch::MainTeamInBushes;
    return std::ranges::find(ours, Current.Brush) != ours.end();
  }
  if (Current.IsStealthed) return false;
  return Match().HasLocalPlayerVisibilityAtPoint(Current.Position);
}

bool PlayerVisualizer::IsDrawn() const {
  return FinalRenderer && FinalRenderer->SpriteRenderer && FinalRenderer->SpriteRenderer->IsEnabled();
}
bool PlayerVisualizer::IsSeen() const {
  return IsDrawn() && FinalRenderer->SpriteRenderer->IsVisible();
}
bool PlayerVisualizer::InRespawnAnimation() const {
  return _animation->IsFallingIn() || _animation->WaitForRespawn;
}

void PlayerVisualizer::Show() {
  FinalRenderer->SpriteRenderer->SetEnabled(true);
  SetShown(RingAroundPlayer, !_isLocked);
  SetShown(Shadow, true);
}

void PlayerVisualizer::SetLocked(bool isLocked) {
  _isLocked = isLocked;
  SetShown(RingAroundPlayer, IsDrawn() && !isLocked);
}

void PlayerVisualizer::Hide() {
  if (FinalRenderer && FinalRenderer->SpriteRenderer) FinalRenderer->SpriteRenderer->SetEnabled(false);
  for (const auto& sprite :
       {RingAroundPlayer, MovementDirectionRenderer, Shadow, MiniMapIcon, AttackDirection, FxSprite}) {
    SetShown(sprite, false);
  }
  _effects->End();
  _aim->End();
  _animation->End();
}

void PlayerVisualizer::UpdateMeshMaterial(const VornPlayerState& state) {
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  const hux::HouseTileGroup* inside = ShownMatch::MainPlayerHouse;
  const bool isElsewhere = inside && !MainPlayer && Current.House != inside;
  const bool isHidden = Current.Brush || Current.IsStealthed;
  Color tint(1);
  if (IsOwnTeam()) {
    if (isElsewhere) {
      tint = Color(Vector3(BaseColor), 1);
    } else if (isHidden) {
      tint.a = 0.3f;
    }
  } else if (isElsewhere && _withinHypervision) {
    tint = Color(Vector3(sprites.EnemyColor), 1);
  } else if (!Current.House && isHidden) {
    tint = Color(1, 0, 0, 0.7f);
  }
  if (Player->IsInvulnerable(state) && state.Health > 0) {
    const int frames = std::max(1, sprites.BlinkFrames);
    const float share = static_cast<float>(Match().GetCurrentFrame() % frames) / static_cast<float>(frames);
    tint.a = sprites.BlinkTransparencyBase +
             std::sin(share * std::numbers::pi_v<float>) * sprites.BlinkTransparencyAdd;
  }
  const MaterialMode mode = isElsewhere         ? MaterialMode::FakeSilhouette
                            : Current.InWater() ? MaterialMode::InWater
                                                : MaterialMode::Normal;
  if (mode != MaterialMode::InWater) {
    FinalRenderer->SetOnGround();
  } else if (Current.OnTile == hux::VornTileType::DeepWater) {
    FinalRenderer->SetInDeepWater();
  } else {
    FinalRenderer->SetInShallowWater();
  }
  FinalRenderer->SetBack = 0;
  if (Current.House && !inside) {
    constexpr float BehindAll = 100;  // more than any screen shows: a silhouette from head to foot
    const bool isInFrontDoor = !Match().GetLevelConfig().LevelTiles.GetHouseAtWorld(
        state.Position.X, state.Position.Y - hux::FixedMath::One);
    FinalRenderer->SetBack = isInFrontDoor ? -1 : BehindAll;
  }
  FinalRenderer->SpriteRenderer->SortingLayer = inside ? SortingLayer::Foreground : SortingLayer::Player;
  FinalRenderer->SetTintColor(tint);
  PlayerMesh->RefreshMaterials(mode);
}

// ---------------------------------------------------------------- between the frames

void PlayerVisualizer::OnLateFrame() {
  if (!Player || !ShownMatch::Get() || !Match().IsSetUp()) return;
  _animation->UpdateDeathAndReturn();
  if (!IsSeen() || InRespawnAnimation() || Match().GetCurrentFrame() <= Player->GetConfig().CountDownFrames)
    return;
  _aim->UpdateAiming();
  _animation->UpdatePosture(_aim->GetFacing(), _aim->GetLookAt());
}

void PlayerVisualizer::SetupStartRespawn() {
  const int end = Player->GetConfig().CountDownFrames;
  _animation->BeginFallIn(end - 82, end, false);
}

void PlayerVisualizer::ServerKilledEvent(const vexmoorcore::VornPlayerKilledEvent& event) {
  if (MainPlayer) Match().FollowPlayerCamera->MediumShake();
  _aim->End();
  SetShown(FxSprite, false);
  PlayerMesh->CheckWeaponMesh(-1, LastState, 0);  // it lies on the ground now
  _animation->OnKilled(event);
  if (Player->StandingOnTile(Player->GetCurrentState()) == hux::VornTileType::DeepWater) Hide();
}

void PlayerVisualizer::ServerExecuteEvent() {
  if (MainPlayer) Match().FollowPlayerCamera->MediumShake();
}

void PlayerVisualizer::ServerReviveEvent() {
  _animation->Trigger("Revived");
  if (IsSeen()) gameplay::Effects().CreateReviveEffect(MathUtil::ToVector3(LastState.Position));
}

void PlayerVisualizer::ServerRespawnEvent(const vexmoorcore::VornPlayerRespawnEvent& event) {
  Owner().SetPosition(MathUtil::ToVector3(event.Position));
  _animation->BeginFallIn(Match().GetCurrentFrame(), event.RespawnedAtFrame, true);
}

}  // namespace nimbrel::vexmoor::gameplay
