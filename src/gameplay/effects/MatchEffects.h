#pragma once
#include <initializer_list>
#include <vector>

#include "describe/Enums.h"
#include "gameplay/assets/RandomAudio.h"
#include "gameplay/effects/CircleVisualizer.h"
#include "gameplay/effects/EffectVisualizer.h"

namespace nimbrel::vexmoorcore {
class IVornBreakable;
struct VornPlayerState;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::vexmoor::gameplay {

class DeathBarPool;
class GibVisualizer;
class ShownPlayer;
struct JellySplatterMotion;

// What an effect shows. Those in the last rows have one look for each number: an item, or a variant.
enum class EffectKind {
  DamageEffect1,
  DamageEffect2,
  DamageEffect3,
  DamageEffectArmor,
  DeathFlash,
  DeathFX,
  DyingFX,
  MobDeathFX,
  BrushAttack,
  Revive,
  BlockEffect,
  ChainLightning,
  EnterExitGrass,
  EnterExitWater,
  PickupHeart,
  PickupRuneLightning,
  PickupGeneric,
  RespawningHere,
  StunStars,
  StormHit,
  OutInStorm,
  Gib,
  GibSkull,
  WoodGib,
  StoneGib,
  GibJellyBlob,
  GooDropletMedium,
  GooDropletSmall,
  GooLargeSplat,
  GooMediumSplat,
  GooSmallSplat,
  GearInHand,
  AttackEffect,         // by weapon: the swing; by gear: what flies or lies
  HeavyAttackEffect,    // by weapon
  HitEffect,            // by gear
  BlinkEffects,         // 0 and 2 where it starts, 1 where it ends
  StealthEffects,       // 0 start, 1 end, 2 of a team mate
  HealingPulseEffects,  // 0 a pulse, 1 who is healed; 2 and 3 the same of enemies
  HypervisionEffects,   // 0 and 1 on the user, 2 who was found
  SpeedEffects,         // 0 the trail, 1 of a team mate, 2 the start
};

// Shows and sounds what happens, from pools that are made when the match begins. Names what it is asked for,
// and shows nothing where the match's scene has no such effect.
//
// The scene (data/scenes/ingame.json) lists the template of each kind; `scripts/look Match/Effects/Revive`
// shows one by itself, and `scripts/look ingame/effects` all of them.
class MatchEffects : public Component {
 public:
  static inline Handle<MatchEffects> Instance;

  struct PoolEntry {
    EffectKind Kind = EffectKind::DeathFlash;
    int Id = 0;
    Handle<Node> Template;
    int Size = 2;
    // For what comes in heaps: the oldest gives way when there would be more.
    bool IsLimited = false;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Kind", &PoolEntry::Kind), describe::Field("Id", &PoolEntry::Id),
                            describe::Field("Template", &PoolEntry::Template),
                            describe::Field("Size", &PoolEntry::Size),
                            describe::Field("IsLimited", &PoolEntry::IsLimited));
    }
  };
  std::vector<PoolEntry> Pools;
  Handle<CircleVisualizerPool> CirclePooler;
  Handle<ParticleSystem> SprintParticleSystem, WaterParticleSystem, WaterSplashParticleSystem,
      FootprintParticleSystem, RevivingParticleSystem, ShoreWaveParticleSystem, InBrushParticleSystem,
      ActiveRuneParticles;
  Handle<DeathBarPool> DeathBarPooler;

  // Null when there is none.
  EffectVisualizerPool* GetPool(EffectKind kind, int id = 0) const;
  bool HasPool(EffectKind kind, int id = 0) const { return GetPool(kind, id) != nullptr; }
  // An effect at a place, for so many frames; null without a pool, with one line for each kind that is
  // missing.
  EffectVisualizer* Show(EffectKind kind, int id, Vector3 position, int frames, VisualizerKey key = {});

  // --- Players
  void CreateDamageEffect(vexmoorcore::VornPlayer& player, int hpDamage, int armorDamage, int hitSource,
                          int comboIndex);
  void CreateHealEffect(const ShownPlayer& player);
  void CreateDeathFlashEffect(Vector3 position) { Show(EffectKind::DeathFlash, 0, position, 30); }
  void CreateDeathEffect(const void* entity, Vector2 position, Vector2 direction);
  void CreateStormHitEffect(ShownPlayer& player);
  void CreateBlockEffect(ShownPlayer& player);
  void CreateReviveEffect(Vector3 position) { Show(EffectKind::Revive, 0, position, 150); }
  EffectVisualizer* CreateRespawningHereMarker(vexmoorcore::VornPlayer& player, Vector3 position);
  EffectVisualizer* CreateStunStars(Visualizer& target, Node& toFollow, Vector3 offset,
                                    int framesStunnedLeft);
  void CreatePickupEffect(ShownPlayer& player, int pickupType, Vector2 position);
  // The bar over who is in deep water; it goes by itself.
  void CreatePlayerDeathBar(ShownPlayer& player);

  // --- Attacks and gear
  // Nothing for a weapon without one.
  void CreateAttackEffect(ShownPlayer& visual, const vexmoorcore::VornPlayerState& state, int weaponId,
                          int comboIndex);
  void CreateBrushAttackEffect(Vector3 position) { Show(EffectKind::BrushAttack, 0, position, 30); }
  void CreateChainLightning(int ownerId, Vector2 from, Vector2 to);
  // Silent without a user.
  void CreateBlinkEffect(ShownPlayer* user, int blinkId, Vector2 start, Vector2 end);
  EffectVisualizer* CreateGearInHandEffect(Node& hand, int itemId);
  void CreateGearHitEffect(Vector3 position, int type, int frames);
  void CreateHealingTotemEffect(int ownerId, Vector3 position);
  void CreateHealingPulseFx(int ownerId, Vector3 position);
  void CreateStealthStartEffect(ShownPlayer& visual);
  void CreateStealthEndEffect(ShownPlayer& visual);
  void CreateTeamStealthFx(Vector2 position) {
    Show(EffectKind::StealthEffects, 2, Vector3(position, InFront), 90);
  }
  void CreateHypervisionFx(ShownPlayer& visual, Vector3 position);
  EffectVisualizer* CreateHypervisionDetected(ShownPlayer& visual);
  // What shows that somebody becomes fast.
  void CreateSpeedVisualizer(ShownPlayer& visual);
  void CreateTeamSpeedVisualizer(ShownPlayer& visual);

  // --- The ground
  void CreateEnterExitWaterEffect(Vector3 position) { Show(EffectKind::EnterExitWater, 0, position, 60); }
  void CreateEnterExitBushEffect(ShownPlayer& visual, Vector3 position);
  void SpawnWalkingInBrushParticles(Vector3 position);
  void CreateSmokePuff(Vector3 position, int count, Vector2 spread) {
    Puff(SprintParticleSystem.Get(), position, count, spread);
  }
  void CreateWaterPuff(Vector3 position, int count, Vector2 spread) {
    Puff(WaterParticleSystem.Get(), position, count, spread);
  }

  // --- What flies about
  void CreateGibSkullEffect(Vector2 position, Vector2 direction);
  void CreateGibBoneEffect(Vector2 position, Vector2 direction, float cone);
  void CreateWoodGibEffect(const vexmoorcore::IVornBreakable& broken) {
    Splinter(EffectKind::WoodGib, broken);
  }
  void CreateStoneGibEffect(const vexmoorcore::IVornBreakable& broken) {
    Splinter(EffectKind::StoneGib, broken);
  }
  void CreateGibJellyBlobEffect(Vector2 position, Vector2 direction, int weaponId);
  GibVisualizer* CreateGibGooDropletMediumEffect(Vector2 position);
  GibVisualizer* CreateGibGooDropletSmallEffect(Vector2 position);
  GibVisualizer* CreateGooLandingSplash(Vector2 position);
  // For a while, unless a splat of one of these kinds lies on the tile already.
  void CreateSplat(EffectKind kind, Vector3 position, std::initializer_list<EffectKind> unless);

  // --- Mobs: a blow shows MobDeathFX, and death DamageEffect1
  void CreateMobDamageEffect(const void* key, Vector2 position, Vector2 direction);
  void CreateMobDeathEffect(const void* key, Vector2 position) {
    Show(EffectKind::DamageEffect1, 0, Vector3(position, 0), 30, VisualizerKey(key));
  }

  // --- Lines for aiming; null without a pool
  CircleVisualizer* CreateCircleAtPoint(Vector3 position, float radius, float thickness, Color color,
                                        int framesToLive, Node* toFollow);
  CircleVisualizer* CreateTrajectory(Vector3 a, Vector3 b, float thickness, Color color, int framesToLive,
                                     Node* toFollow);

  void PlayOnHitSoundForGear(AudioSource* source, int gearId, bool createdByLocalPlayer);
  void PlayOnUseSoundForGear(AudioSource* source, int gearId, bool createdByLocalPlayer);

  void OnWake() override;
  void OnFrame() override { SpawnWaves(); }

  static constexpr auto Fields() {
    using M = MatchEffects;
    using describe::Field;
    return describe::List(Field("Pools", &M::Pools), Field("CirclePooler", &M::CirclePooler),
                          Field("SprintParticleSystem", &M::SprintParticleSystem),
                          Field("WaterParticleSystem", &M::WaterParticleSystem),
                          Field("WaterSplashParticleSystem", &M::WaterSplashParticleSystem),
                          Field("FootprintParticleSystem", &M::FootprintParticleSystem),
                          Field("RevivingParticleSystem", &M::RevivingParticleSystem),
                          Field("ShoreWaveParticleSystem", &M::ShoreWaveParticleSystem),
                          Field("InBrushParticleSystem", &M::InBrushParticleSystem),
                          Field("ActiveRuneParticles", &M::ActiveRuneParticles),
                          Field("DeathBarPooler", &M::DeathBarPooler));
  }

 private:
  static constexpr float InFront = -15;

  // Here and there on the water in view; near the shore there are fewer.
  void SpawnWaves();
  // Of the own team, or the look for enemies if there is one.
  int VariantFor(int ownerId, int ownVariant) const;
  GibVisualizer* Launch(EffectKind kind, Vector2 position, Vector2 speed, float upwards, int frames);
  GibVisualizer* LaunchJelly(EffectKind kind, Vector2 position, Vector2 direction,
                             const JellySplatterMotion& motion, Vector2 speeds, Vector2 upwards);
  GibVisualizer* LaunchDroplet(EffectKind kind, Vector2 position, bool isSplash);
  void Splinter(EffectKind kind, const vexmoorcore::IVornBreakable& broken);
  void Puff(ParticleSystem* particles, Vector3 position, int count, Vector2 spread);
  void PlayOnSoundForGear(AudioSource* source, int gearId, bool isLocal, const SoundDictionary& sounds);

  struct MadePool {
    EffectKind Kind;
    int Id;
    EffectVisualizerPool* Pool;
  };
  std::vector<MadePool> _pools;
  std::vector<EffectKind> _missing;
};

inline MatchEffects& Effects() {
  return *MatchEffects::Instance;
}

}  // namespace nimbrel::vexmoor::gameplay

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::gameplay::EffectKind> {
  using K = vexmoor::gameplay::EffectKind;
  static constexpr std::pair<std::string_view, K> Names[] = {{"DamageEffect1", K::DamageEffect1},
                                                             {"DamageEffect2", K::DamageEffect2},
                                                             {"DamageEffect3", K::DamageEffect3},
                                                             {"DamageEffectArmor", K::DamageEffectArmor},
                                                             {"DeathFlash", K::DeathFlash},
                                                             {"DeathFX", K::DeathFX},
                                                             {"DyingFX", K::DyingFX},
                                                             {"MobDeathFX", K::MobDeathFX},
                                                             {"BrushAttack", K::BrushAttack},
                                                             {"Revive", K::Revive},
                                                             {"BlockEffect", K::BlockEffect},
                                                             {"ChainLightning", K::ChainLightning},
                                                             {"EnterExitGrass", K::EnterExitGrass},
                                                             {"EnterExitWater", K::EnterExitWater},
                                                             {"PickupHeart", K::PickupHeart},
                                                             {"PickupRuneLightning", K::PickupRuneLightning},
                                                             {"PickupGeneric", K::PickupGeneric},
                                                             {"RespawningHere", K::RespawningHere},
                                                             {"StunStars", K::StunStars},
                                                             {"StormHit", K::StormHit},
                                                             {"OutInStorm", K::OutInStorm},
                                                             {"Gib", K::Gib},
                                                             {"GibSkull", K::GibSkull},
                                                             {"WoodGib", K::WoodGib},
                                                             {"StoneGib", K::StoneGib},
                                                             {"GibJellyBlob", K::GibJellyBlob},
                                                             {"GooDropletMedium", K::GooDropletMedium},
                                                             {"GooDropletSmall", K::GooDropletSmall},
                                                             {"GooLargeSplat", K::GooLargeSplat},
                                                             {"GooMediumSplat", K::GooMediumSplat},
                                                             {"GooSmallSplat", K::GooSmallSplat},
                                                             {"GearInHand", K::GearInHand},
                                                             {"AttackEffect", K::AttackEffect},
                                                             {"HeavyAttackEffect", K::HeavyAttackEffect},
                                                             {"HitEffect", K::HitEffect},
                                                             {"BlinkEffects", K::BlinkEffects},
                                                             {"StealthEffects", K::StealthEffects},
                                                             {"HealingPulseEffects", K::HealingPulseEffects},
                                                             {"HypervisionEffects", K::HypervisionEffects},
                                                             {"SpeedEffects", K::SpeedEffects}};
};
