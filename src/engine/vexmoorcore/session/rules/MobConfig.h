#pragma once
#include "describe/Fields.h"
#include "engine/hux/math/Vector2D.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

// How mobs behave. Ranges are whole tiles, speeds tenths of a tile; negative speeds push a player away. What
// a small mob's attack does is written with the item VornLootType::Slime.
struct MobConfig {
  struct Common {
    int CollisionKnockbackSpeed = -150;
    int CollisionKnockbackFrames = 5;
    int DyingFrames = 3;
    int Health = 3;
    int IdleFrames = 120;
    int IdleFramesWhenAggroed = 60;
    int WanderRadius = 10;  // a new group is scattered within it too
    int MoveFrames = 30;
    int ViewDistance = 10;

    static constexpr auto Fields() {
      using S = Common;
      using describe::Field;
      // clang-format off
      return describe::List(
          Field("CollisionKnockbackSpeed",  &S::CollisionKnockbackSpeed),
          Field("CollisionKnockbackFrames", &S::CollisionKnockbackFrames),
          Field("DyingFrames",              &S::DyingFrames),
          Field("Health",                   &S::Health),
          Field("IdleFrames",               &S::IdleFrames),
          Field("IdleFramesWhenAggroed",    &S::IdleFramesWhenAggroed),
          Field("WanderRadius",             &S::WanderRadius),
          Field("MoveFrames",               &S::MoveFrames),
          Field("ViewDistance",             &S::ViewDistance));
      // clang-format on
    }
  };

  struct SmallMobConfig : Common {
    int InvulnerableFrames = 10;
    int MaxTargetRange = 5;
    int NearbyMobUpdateFrequencyInFrames = 30;
    int NearbyPlayerUpdateFrequencyInFrames = 30;
    int TargetUpdateFrequencyInFrames = 15;

    static constexpr auto Fields() {
      using describe::Field;
      return describe::Extend<Common>(
          Field("InvulnerableFrames", &SmallMobConfig::InvulnerableFrames),
          Field("MaxTargetRange", &SmallMobConfig::MaxTargetRange),
          Field("NearbyMobUpdateFrequencyInFrames", &SmallMobConfig::NearbyMobUpdateFrequencyInFrames),
          Field("NearbyPlayerUpdateFrequencyInFrames", &SmallMobConfig::NearbyPlayerUpdateFrequencyInFrames),
          Field("TargetUpdateFrequencyInFrames", &SmallMobConfig::TargetUpdateFrequencyInFrames));
    }
  };

  SmallMobConfig SmallMob;

  static constexpr auto Fields() { return describe::List(describe::Field("SmallMob", &MobConfig::SmallMob)); }
};

// The home of a group of mobs.
struct MobSpawnPoint {
  int SpawnMax = 0;
  int SpawnMin = 0;
  int SpawnRadius = 0;  // for map tools
  Vector2D Point;

  static constexpr auto Fields() {
    return describe::List(describe::Field("SpawnMax", &MobSpawnPoint::SpawnMax),
                          describe::Field("SpawnMin", &MobSpawnPoint::SpawnMin),
                          describe::Field("SpawnRadius", &MobSpawnPoint::SpawnRadius),
                          describe::Field("Point", &MobSpawnPoint::Point));
  }
};

}  // namespace nimbrel::vexmoorcore
