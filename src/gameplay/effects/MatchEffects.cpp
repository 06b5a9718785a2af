#include "gameplay/effects/MatchEffects.h"

#include <algorithm>
#include <cmath>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/effects/DeathBarVisualizer.h"
#include "gameplay/effects/Gibs.h"
#include "gameplay/effects/ShownPlayer.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/match/VisualState.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using vexmoorcore::ItemStateType;
using vexmoorcore::VornLootType;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornPlayerState;

const VornAudioMapper& Sounds() {
  return *Match().AudioMapper;
}
int Stat(int item, ItemStateType type) {
  const vexmoorcore::LootConfig* config = Match().GetGameConfig().GetLootConfig(item);
  return config ? config->GetGlobalStat(type) : 0;
}
float Uniform(Vector2 range) {
  return Random::Range(range.x, range.y);
}
int Whole(Vector2 range) {
  return Random::Range(static_cast<int>(range.x), static_cast<int>(range.y) + 1);
}
float AngleOf(Vector2 direction) {
  return glm::degrees(std::atan2(direction.y, direction.x));
}
bool IsSeen(Vector2 position) {
  return Match().HasLocalPlayerVisibilityAtPoint(MathUtil::ToVector2D(position));
}
// What would lie over a roof, or in the dark around a house.
bool IsCovered(Vector2 position) {
  return !Match().IsOpenToLocalPlayer(MathUtil::ToVector2D(position));
}

}  // namespace

// ---------------------------------------------------------------- pools

void MatchEffects::OnWake() {
  Instance = this;
  for (const PoolEntry& entry : Pools) {
    Node& node = Node::Make(std::string(describe::EnumName(entry.Kind)), &Owner());
    auto& pool = node.Add<EffectVisualizerPool>();
    pool.VisualizerTemplate = entry.Template;
    pool.StartPoolSize = entry.Size;
    pool.IsLimited = entry.IsLimited;
    _pools.push_back({entry.Kind, entry.Id, &pool});
  }
}

EffectVisualizerPool* MatchEffects::GetPool(EffectKind kind, int id) const {
  for (const MadePool& made : _pools) {
    if (made.Kind == kind && made.Id == id) return made.Pool;
  }
  return nullptr;
}

EffectVisualizer* MatchEffects::Show(EffectKind kind, int id, Vector3 position, int frames,
                                     VisualizerKey key) {
  EffectVisualizerPool* pool = GetPool(kind, id);
  EffectVisualizer* effect = pool ? pool->GetVisualizer(key) : nullptr;
  if (effect) {
    effect->Begin(position, frames);
    effect->StartAllParticleSystems();
  } else if (std::ranges::find(_missing, kind) == _missing.end()) {
    _missing.push_back(kind);
    core::Loggers::Game.Warn("No effect {0} {1} in this match", describe::EnumName(kind), id);
  }
  return effect;
}

// ---------------------------------------------------------------- players

void MatchEffects::CreateDamageEffect(VornPlayer& player, int hpDamage, int armorDamage, int hitSource,
                                      int comboIndex) {
  const VornPlayerState& state = player.GetCurrentState();
  if (hpDamage < 1 && armorDamage < 1) return;
  if (!Match().HasLocalPlayerVisibilityAtPoint(state.Position)) return;
  // Up to a tenth of a life is a light blow, up to two a middle one.
  const int tenths = 10 * hpDamage / std::max(player.GetConfig().GetMaxHealth(player), 1);
  const EffectKind kind = armorDamage >= 1 || hpDamage < 1 ? EffectKind::DamageEffectArmor
                          : tenths <= 1                    ? EffectKind::DamageEffect1
                          : tenths <= 2                    ? EffectKind::DamageEffect2
                                                           : EffectKind::DamageEffect3;
  // One flash of a kind for a player at a time.
  const VisualizerKey key(&player);
  const EffectVisualizerPool* pool = GetPool(kind);
  if (pool && pool->IsVisualizerWithKeyActive(key)) return;
  const bool isLocal = player.GetId() == ShownMatch::LocalPlayerId;
  if (EffectVisualizer* effect = Show(kind, 0, MathUtil::ToVector3(state.Position), 30, key)) {
    const SoundDictionary& sounds = armorDamage >= 1  ? Sounds().OnHitArmor
                                    : comboIndex == 0 ? Sounds().OnHit
                                                      : Sounds().OnHitHeavy;
    sounds.PlayRandomSoundForKey(hitSource, effect->GetAudioSource(), Random::Range(0.0f, 1.0f), !isLocal);
  }
  if (isLocal) Match().FollowPlayerCamera->SmallShake();
}

int MatchEffects::VariantFor(int ownerId, int ownVariant) const {
  const VornPlayer* owner = Match().GetGameSession()->GetPlayer(ownerId);
  const bool isEnemy = owner && owner->Info.Team != ShownMatch::LocalPlayerTeam;
  return isEnemy && HasPool(EffectKind::HealingPulseEffects, ownVariant + 2) ? ownVariant + 2 : ownVariant;
}

void MatchEffects::CreateHealEffect(const ShownPlayer& player) {
  const VornPlayerState& state = player.Player->GetCurrentState();
  if (!player.IsDrawn() || !Match().HasLocalPlayerVisibilityAtPoint(state.Position)) return;
  Show(EffectKind::HealingPulseEffects, VariantFor(player.Player->GetId(), 1),
       MathUtil::ToVector3(state.Position), 60);
}

void MatchEffects::CreateDeathEffect(const void* entity, Vector2 position, Vector2 direction) {
  if (auto* effect = Show(EffectKind::DeathFX, 0, Vector3(position, 0), 30, VisualizerKey(entity))) {
    effect->StartParticlesAlong(direction);
  }
}

void MatchEffects::CreateMobDamageEffect(const void* key, Vector2 position, Vector2 direction) {
  if (auto* effect = Show(EffectKind::MobDeathFX, 0, Vector3(position, 0), 30, VisualizerKey(key))) {
    effect->StartParticlesAlong(direction);
  }
}

void MatchEffects::CreateStormHitEffect(ShownPlayer& player) {
  if (!player.IsDrawn()) return;
  Show(EffectKind::StormHit, 0, player.Owner().Position(), 60);
  Sounds().OnHitByStorm.PlayRandomClip(player.GetAudioSource(), 1, !player.MainPlayer);
}

void MatchEffects::CreateBlockEffect(ShownPlayer& player) {
  const VornPlayerState& state = player.Player->GetCurrentState();
  const float angle = glm::radians(ShownPlayer::GetRotationFromState(state));
  const Vector2 ahead = Vector2(std::cos(angle), std::sin(angle)) * 2.0f;
  Show(EffectKind::BlockEffect, 0, MathUtil::ToVector3(state.Position) + Vector3(ahead, 0), 30);
  if (player.MainPlayer) Match().FollowPlayerCamera->MediumShake();
  Sounds().Parry.PlayRandomSoundForKey(-1, player.GetAudioSource(), 1, !player.MainPlayer);
}

EffectVisualizer* MatchEffects::CreateRespawningHereMarker(VornPlayer& player, Vector3 position) {
  EffectVisualizer* marker = Show(EffectKind::RespawningHere, 0, position, EffectVisualizer::Forever);
  if (!marker) return nullptr;
  const bool isLocal = player.GetId() == ShownMatch::LocalPlayerId;
  const Color color = player.Info.Team != ShownMatch::LocalPlayerTeam
                          ? Match().SpriteMapper->EnemyColor
                          : Match().SpriteMapper->GetTeamMateColor(
                                ShownMatch::GetTeamColorIndex(player.GetMyTeamMemberIndex()), isLocal);
  if (auto* sprite = marker->Owner().GetBelow<SpriteRenderer>(true)) sprite->Tint = color;
  return marker;
}

EffectVisualizer* MatchEffects::CreateStunStars(Visualizer& target, Node& toFollow, Vector3 offset,
                                                int framesStunnedLeft) {
  if (!IsSeen(Vector2(target.Owner().Position()))) return nullptr;
  EffectVisualizer* stars = Show(EffectKind::StunStars, 0, target.Owner().Position(), framesStunnedLeft + 3);
  if (!stars) return nullptr;
  stars->ToFollow = &toFollow;
  if (auto* circling = dynamic_cast<StunStarsVisualizer*>(stars)) {
    circling->Offset = offset;
    circling->Target = &target.Owner();
  }
  return stars;
}

void MatchEffects::CreatePickupEffect(ShownPlayer& player, int pickupType, Vector2 position) {
  if (!player.IsDrawn() || !IsSeen(position)) return;
  const EffectKind kind = pickupType == VornLootType::HeartPotion     ? EffectKind::PickupHeart
                          : pickupType == VornLootType::LightningRune ? EffectKind::PickupRuneLightning
                                                                      : EffectKind::PickupGeneric;
  Show(kind, 0, Vector3(position, 0), 60);
  Sounds().LootPickup.PlayRandomClip(player.GetAudioSource(), 1, !player.MainPlayer);
}

void MatchEffects::CreatePlayerDeathBar(ShownPlayer& player) {
  if (DeathBarPooler) DeathBarPooler->GetVisualizer(&player);
}

// ---------------------------------------------------------------- attacks and gear

void MatchEffects::CreateAttackEffect(ShownPlayer& visual, const VornPlayerState& state, int weaponId,
                                      int comboIndex) {
  const bool isHeavy = comboIndex > 1;
  const EffectKind kind = isHeavy && HasPool(EffectKind::HeavyAttackEffect, weaponId)
                              ? EffectKind::HeavyAttackEffect
                              : EffectKind::AttackEffect;
  if (!HasPool(kind, weaponId)) return;
  (isHeavy ? Sounds().HeavyGrunt : Sounds().LightGrunt)
      .PlayRandomClip(visual.GetAudioSource(), Random::Range(0.0f, 1.0f), true);
  EffectVisualizer* effect = Show(kind, weaponId, MathUtil::ToVector3(state.Position), 50);
  if (!effect) return;
  if (auto* swing = dynamic_cast<AttackVisualizer*>(effect)) {
    const float angle = ShownPlayer::GetRotationFromState(state) - 90;
    if (swing->ToRotate) swing->ToRotate->Rotation = FromEuler({0, 0, angle});
    if (swing->ToCounterRotate) swing->ToCounterRotate->Rotation = FromEuler({0, 0, -angle});
    if (swing->LightningRuneEffects) {
      swing->LightningRuneEffects->SetActive(HasLightningRune(*visual.Player, state));
      swing->StartAllParticleSystems();
    }
  }
  effect->ToFollow = &visual.Owner();
  const SoundDictionary& sounds = isHeavy ? Sounds().OnUseHeavy : Sounds().OnUse;
  sounds.PlayRandomSoundForKey(weaponId, effect->GetAudioSource(), Random::Range(0.0f, 1.0f),
                               !visual.MainPlayer);
}

void MatchEffects::CreateChainLightning(int ownerId, Vector2 from, Vector2 to) {
  if (IsCovered(from) && IsCovered(to)) return;
  EffectVisualizer* bolt = Show(EffectKind::ChainLightning, 0, Vector3(from, 0), 20);
  if (!bolt) return;
  bolt->Owner().Rotation = FromEuler({0, 0, AngleOf(to - from) + 90});
  bolt->Owner().Scale = Vector3(4, glm::distance(from, to), 1);
  PlayOnHitSoundForGear(bolt->GetAudioSource(), VornLootType::LightningRune,
                        ownerId == ShownMatch::LocalPlayerId);
}

void MatchEffects::CreateBlinkEffect(ShownPlayer* user, int blinkId, Vector2 start, Vector2 end) {
  const std::pair<int, Vector2> parts[] = {{0, start}, {2, start}, {1, end}};
  const float reach = static_cast<float>(Stat(blinkId, ItemStateType::Radius)) / 10;
  const float share = reach > 0 ? std::min(glm::distance(start, end) / reach, 1.0f) : 1;
  for (const auto& [id, position] : parts) {
    // Nobody is given away by it who blinks into cover.
    if (!(user && user->MainPlayer) && !IsSeen(position)) continue;
    if (EffectVisualizer* effect = Show(EffectKind::BlinkEffects, id, Vector3(position, -1), 90))
      effect->StartParticlesAlong(end - start, id == 2 ? share : 1);
  }
  if (user) PlayOnUseSoundForGear(user->GetAudioSource(), blinkId, false);
}

EffectVisualizer* MatchEffects::CreateGearInHandEffect(Node& hand, int itemId) {
  const LootGraphics* graphics = Match().SpriteMapper->GetGraphics(itemId);
  EffectVisualizer* effect =
      graphics ? Show(EffectKind::GearInHand, 0, hand.Position(), EffectVisualizer::Forever) : nullptr;
  if (!effect) return nullptr;
  effect->ToFollow = &hand;
  if (auto* item = effect->Owner().GetBelow<SpriteRenderer>()) item->Sprite = graphics->LootIcon;
  return effect;
}

void MatchEffects::CreateGearHitEffect(Vector3 position, int type, int frames) {
  // A blast is seen and heard through all windows.
  if (!HasPool(EffectKind::HitEffect, type) || (type != VornLootType::Bomb && IsCovered(position))) return;
  EffectVisualizer* effect = Show(EffectKind::HitEffect, type, position, frames);
  if (!effect) return;
  effect->RefreshYSort();
  if (!effect->GetAudioSource()) return;
  if (!Sounds().OnHit.HasSoundPair(type)) {
    core::Loggers::Game.Info("Missing hit sound fx for {0}", type);
    return;
  }
  Sounds().OnHit.PlayRandomSoundForKey(type, effect->GetAudioSource(), Random::Range(0.0f, 1.0f));
}

void MatchEffects::CreateHealingTotemEffect(int ownerId, Vector3 position) {
  // The ring is wider than small houses.
  if (IsCovered(position)) return;
  EffectVisualizer* pulse = Show(EffectKind::HealingPulseEffects, VariantFor(ownerId, 0), position, 120);
  if (!pulse) return;
  const int reference = Stat(VornLootType::HealingPulse, ItemStateType::Radius);
  const float scale =
      reference > 0 ? static_cast<float>(Stat(VornLootType::HealingTotem, ItemStateType::Radius)) / reference
                    : 1;
  pulse->Owner().Scale = Vector3(scale);
  PlayOnUseSoundForGear(pulse->GetAudioSource(), VornLootType::HealingPulse, false);
}

void MatchEffects::CreateHealingPulseFx(int ownerId, Vector3 position) {
  EffectVisualizer* pulse = Show(EffectKind::HealingPulseEffects, VariantFor(ownerId, 0), position, 90);
  if (!pulse) return;
  pulse->Owner().Scale = Vector3(1);
  PlayOnUseSoundForGear(pulse->GetAudioSource(), VornLootType::HealingPulse, false);
}

void MatchEffects::CreateStealthStartEffect(ShownPlayer& visual) {
  const EffectVisualizer* start =
      Show(EffectKind::StealthEffects, 0, Vector3(Vector2(visual.Owner().Position()), InFront), 90);
  // Not with the voice of the player: an enemy that can't be seen any more is silent.
  if (start) PlayOnUseSoundForGear(start->GetAudioSource(), VornLootType::Stealth, visual.MainPlayer);
}

void MatchEffects::CreateStealthEndEffect(ShownPlayer& visual) {
  Show(EffectKind::StealthEffects, 1, Vector3(Vector2(visual.Owner().Position()), InFront), 90);
  Sounds().StealthOver.PlayRandomClip(visual.GetAudioSource(), 1, !visual.MainPlayer);
}

void MatchEffects::CreateHypervisionFx(ShownPlayer& visual, Vector3 position) {
  for (int id : {0, 1}) {
    EffectVisualizer* effect = Show(EffectKind::HypervisionEffects, id, position,
                                    Stat(VornLootType::Hypervision, ItemStateType::Duration));
    if (effect) effect->ToFollow = &visual.Owner();
  }
  PlayOnUseSoundForGear(visual.GetAudioSource(), VornLootType::Hypervision, visual.MainPlayer);
}

EffectVisualizer* MatchEffects::CreateHypervisionDetected(ShownPlayer& visual) {
  EffectVisualizer* effect = Show(EffectKind::HypervisionEffects, 2, visual.Owner().Position(), 30);
  if (effect) effect->ToFollow = &visual.Owner();
  return effect;
}

void MatchEffects::CreateSpeedVisualizer(ShownPlayer& visual) {
  if (auto* start = Show(EffectKind::SpeedEffects, 2, visual.Owner().Position(), 120)) {
    start->ToFollow = &visual.Owner();
  }
  PlayOnUseSoundForGear(visual.GetAudioSource(), VornLootType::Speed, visual.MainPlayer);
}

void MatchEffects::CreateTeamSpeedVisualizer(ShownPlayer& visual) {
  Show(EffectKind::SpeedEffects, 1, visual.Owner().Position(), 30);
}

// ---------------------------------------------------------------- the ground

void MatchEffects::CreateEnterExitBushEffect(ShownPlayer& visual, Vector3 position) {
  Show(EffectKind::EnterExitGrass, 0, position, 60);
  Sounds().EnterExitBrush.PlayRandomClip(visual.GetAudioSource(), 1, !visual.MainPlayer);
}

void MatchEffects::SpawnWalkingInBrushParticles(Vector3 position) {
  if (InBrushParticleSystem) InBrushParticleSystem->EmitAt(position, InBrushParticleSystem->FromColor, true);
}

void MatchEffects::SpawnWaves() {
  const FollowPlayer* follow = FollowPlayer::Instance.Get();
  const Camera* camera = follow ? follow->GetCam() : nullptr;
  if (!ShoreWaveParticleSystem || !camera || !Match().IsSetUp()) return;
  const float height = 1.25f * camera->OrthographicSize, width = height * camera->Aspect();
  for (int i = 0; i < 2; ++i) {
    const float x = Random::Range(-width, width), y = Random::Range(-height, height);
    const Vector2 place = Vector2(camera->Owner().Position()) + Vector2(x, y);
    const hux::Vector2D tile = MathUtil::ToVector2D(place);
    const hux::VornTileType type = Match().GetLevelConfig().LevelTiles.GetTileTypeAtWorld(tile.X, tile.Y);
    const bool isDeep = type == hux::VornTileType::DeepWater;
    if (isDeep || (type == hux::VornTileType::ShallowWater && Random::Range(0.0f, 1.0f) > 0.5f)) {
      ShoreWaveParticleSystem->EmitAt(Vector3(place, 0), ShoreWaveParticleSystem->FromColor);
    }
  }
}

void MatchEffects::Puff(ParticleSystem* particles, Vector3 position, int count, Vector2 spread) {
  if (!particles) return;
  for (int i = 0; i < count; ++i) {
    const float x = Random::Range(-spread.x, spread.x), y = Random::Range(-spread.y, spread.y);
    particles->EmitAt(position + Vector3(x, y, 0), particles->FromColor);
  }
}

// ---------------------------------------------------------------- what flies about

GibVisualizer* MatchEffects::Launch(EffectKind kind, Vector2 position, Vector2 speed, float upwards,
                                    int frames) {
  auto* gib = dynamic_cast<GibVisualizer*>(Show(kind, 0, Vector3(position, 0), frames));
  if (!gib) return nullptr;
  gib->InitialSpeed = speed;
  gib->YSpeed = upwards;
  gib->Reset();
  return gib;
}

void MatchEffects::CreateGibSkullEffect(Vector2 position, Vector2 direction) {
  const Vector2 speed = direction * Random::Range(3.0f, 4.0f);
  GibVisualizer* skull =
      Launch(EffectKind::GibSkull, position, speed, 3 * glm::length(speed), GibVisualizer::RemainsFrames);
  if (skull) skull->FadeOut(30);
}

void MatchEffects::CreateGibBoneEffect(Vector2 position, Vector2 direction, float cone) {
  const auto& bones = Match().SpriteMapper->BoneGibs;
  for (int i = Random::Range(3, 5); i > 0; --i) {
    const Vector2 speed = Extensions::RotateRandom(direction, cone) * Random::Range(3.0f, 8.0f);
    GibVisualizer* gib = Launch(EffectKind::Gib, position, speed, 2 * glm::length(speed), 120);
    if (gib && !bones.empty()) gib->GibSprite->Sprite = gib->GibShadow->Sprite = Extensions::GetRandom(bones);
  }
}

void MatchEffects::Splinter(EffectKind kind, const vexmoorcore::IVornBreakable& broken) {
  const Vector2 position = MathUtil::ToVector2(broken.GetPosition());
  for (int i = Random::Range(3, 5); i > 0; --i) {
    const float x = Random::Range(-2.0f, 2.0f), y = Random::Range(-2.0f, 2.0f);
    const Vector2 speed(x, y);
    GibVisualizer* gib = Launch(kind, position, speed, std::max(2.75f * glm::length(speed), 8.0f), 120);
    if (gib) gib->FadeOut(15);
  }
}

GibVisualizer* MatchEffects::LaunchJelly(EffectKind kind, Vector2 position, Vector2 direction,
                                         const JellySplatterMotion& motion, Vector2 speeds, Vector2 upwards) {
  const Vector2 turned = Extensions::RotateRandom(direction, motion.SplatterConeAngle);
  const Vector2 speed = turned * Uniform(speeds);
  GibVisualizer* gib =
      Launch(kind, position, speed, glm::length(speed) * Uniform(upwards), EffectVisualizer::Forever);
  if (auto* blob = dynamic_cast<GibJellyBlobVisualizer*>(gib)) blob->splatterMotion = &motion;
  return gib;
}

void MatchEffects::CreateGibJellyBlobEffect(Vector2 position, Vector2 direction, int weaponId) {
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  const JellySplatterMotion* motion = sprites.GetSplatterForWeapon(weaponId);
  if (!motion) return;
  const auto& looks = sprites.JellyGibs;
  const int first = looks.empty() ? 0 : Random::Range(0, static_cast<int>(looks.size()));
  const int chunks = Whole(motion->ChunksToCreate);
  for (int i = 0; i < chunks; ++i) {
    auto* blob = dynamic_cast<GibJellyBlobVisualizer*>(
        LaunchJelly(EffectKind::GibJellyBlob, position, direction, *motion, motion->ChunkHorizontalVelocity,
                    motion->ChunkVerticalVelocity));
    if (!blob) continue;
    if (!looks.empty()) blob->SetSpriteMap(&looks[(first + i) % looks.size()]);
    blob->horizontalSpeedCurve = &motion->ChunkHorizontalVelocityOverLifetime;
    blob->verticalSpeedCurve = &motion->ChunkVerticalVelocityOverLifetime;
  }
  const int droplets = Whole(motion->InitialDropletsToCreate);
  for (int i = 0; i < droplets; ++i) {
    const EffectKind kind = Random::Range(0, 2) ? EffectKind::GooDropletSmall : EffectKind::GooDropletMedium;
    auto* blob = dynamic_cast<GibJellyBlobVisualizer*>(LaunchJelly(kind, position, direction, *motion,
                                                                   motion->InitialDropletHorizontalVelocity,
                                                                   motion->InitialDropletVerticalVelocity));
    if (!blob) continue;
    blob->horizontalSpeedCurve = &motion->InitialDropletHorizontalVelocityOverLifetime;
    blob->verticalSpeedCurve = &motion->InitialDropletVerticalVelocityOverLifetime;
  }
}

GibVisualizer* MatchEffects::LaunchDroplet(EffectKind kind, Vector2 position, bool isSplash) {
  const JellySplatterMotion* motion = Match().SpriteMapper->GetSplatterForWeapon(0);
  if (!motion) return nullptr;
  const Vector2 direction = Random::InUnitCircle();
  const float speed =
      Uniform(isSplash ? motion->SplashHorizontalVelocity : motion->DropletHorizontalVelocity);
  const float upwards = Uniform(isSplash ? motion->SplashVerticalVelocity : motion->DropletVerticalVelocity);
  GibVisualizer* gib = Launch(kind, position, direction * speed, upwards, EffectVisualizer::Forever);
  if (auto* blob = dynamic_cast<GibJellyBlobVisualizer*>(gib)) {
    blob->splatterMotion = motion;
    blob->horizontalSpeedCurve = isSplash ? &motion->SplashHorizontalVelocityOverLifetime
                                          : &motion->DropletHorizontalVelocityOverLifetime;
    blob->verticalSpeedCurve =
        isSplash ? &motion->SplashVerticalVelocityOverLifetime : &motion->DropletVerticalVelocityOverLifetime;
  }
  return gib;
}

GibVisualizer* MatchEffects::CreateGibGooDropletMediumEffect(Vector2 position) {
  return LaunchDroplet(EffectKind::GooDropletMedium, position, false);
}
GibVisualizer* MatchEffects::CreateGibGooDropletSmallEffect(Vector2 position) {
  return LaunchDroplet(EffectKind::GooDropletSmall, position, false);
}
GibVisualizer* MatchEffects::CreateGooLandingSplash(Vector2 position) {
  return LaunchDroplet(EffectKind::GooDropletMedium, position, true);
}

void MatchEffects::CreateSplat(EffectKind kind, Vector3 position, std::initializer_list<EffectKind> unless) {
  const auto tileOf = [](Vector3 place) { return glm::ivec2(Vector2(place)); };
  for (EffectKind other : unless) {
    const EffectVisualizerPool* pool = GetPool(other);
    if (!pool) continue;
    for (const EffectVisualizer* splat : pool->GetAllActiveVisualizers()) {
      if (tileOf(splat->Owner().Position()) == tileOf(position)) return;
    }
  }
  auto* splat = dynamic_cast<GooSplatVisualizer*>(Show(kind, 0, position, GibVisualizer::RemainsFrames));
  if (splat) splat->Settle();
}

// ---------------------------------------------------------------- lines

CircleVisualizer* MatchEffects::CreateCircleAtPoint(Vector3 position, float radius, float thickness,
                                                    Color color, int framesToLive, Node* toFollow) {
  CircleVisualizer* circle = CirclePooler ? CirclePooler->GetVisualizer() : nullptr;
  if (!circle) return nullptr;
  circle->SetPosition(position);
  circle->SetCircle(radius, thickness, color);
  circle->FramesToLive = framesToLive;
  circle->ToFollow = toFollow;
  return circle;
}

CircleVisualizer* MatchEffects::CreateTrajectory(Vector3 a, Vector3 b, float thickness, Color color,
                                                 int framesToLive, Node* toFollow) {
  CircleVisualizer* line = CirclePooler ? CirclePooler->GetVisualizer() : nullptr;
  if (!line) return nullptr;
  line->SetPosition(a);
  line->SetTrajectory(Vector3(0), b - a, thickness, color);
  line->FramesToLive = framesToLive;
  line->ToFollow = toFollow;
  return line;
}

// ---------------------------------------------------------------- sounds of gear

void MatchEffects::PlayOnSoundForGear(AudioSource* source, int gearId, bool isLocal,
                                      const SoundDictionary& sounds) {
  if (!sounds.HasSoundPair(gearId)) {
    core::Loggers::System.Info("Gear {0} missing onuse sound", gearId);
    return;
  }
  sounds.PlayRandomSoundForKey(gearId, source, 1, !isLocal);
}
void MatchEffects::PlayOnHitSoundForGear(AudioSource* source, int gearId, bool createdByLocalPlayer) {
  PlayOnSoundForGear(source, gearId, createdByLocalPlayer, Sounds().OnHit);
}
void MatchEffects::PlayOnUseSoundForGear(AudioSource* source, int gearId, bool createdByLocalPlayer) {
  PlayOnSoundForGear(source, gearId, createdByLocalPlayer, Sounds().OnUse);
}

}  // namespace nimbrel::vexmoor::gameplay
