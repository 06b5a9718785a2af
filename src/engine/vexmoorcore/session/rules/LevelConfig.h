#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "describe/Fields.h"
#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/hux/collision/HuxTileContainer.h"
#include "engine/hux/math/Vector2D.h"
#include "engine/hux/pathfinding/Pathfinder.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/session/rules/LootNodes.h"

namespace nimbrel::vexmoorcore {

// Where a team starts.
struct SpawnPoint {
  std::vector<Vector2D> Points;  // by team member
  Vector2D CameraPanFrom;        // where the opening camera move begins

  // Members beyond the list start at the first point.
  const Vector2D& Get(int index) const {
    const auto i = static_cast<std::size_t>(index);
    return Points[i < Points.size() ? i : 0];
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Points", &SpawnPoint::Points),
                          describe::Field("CameraPanFrom", &SpawnPoint::CameraPanFrom));
  }
};

// A start of the onboarding match, with how its bots behave.
struct OnboardingSpawnPoint : SpawnPoint {
  bool SelfDestructIfNotActivated = false;
  int WaitTime = 0;                   // seconds
  std::vector<int> botTypeOverrides;  // by team member; beyond the list 0

  static constexpr auto Fields() {
    using describe::Field;
    return describe::Extend<SpawnPoint>(
        Field("SelfDestructIfNotActivated", &OnboardingSpawnPoint::SelfDestructIfNotActivated),
        Field("WaitTime", &OnboardingSpawnPoint::WaitTime),
        Field("botTypeOverrides", &OnboardingSpawnPoint::botTypeOverrides));
  }
};

struct ShrineConfig {
  // The obstacle that a shrine is, around its centre moved by the offset. Its loot lands beyond it.
  static constexpr Fixed CollisionRadius = FixedMath::Create(25, 10);
  static constexpr Fixed OffsetX = 0;
  static constexpr Fixed OffsetY = -FixedMath::Create(843, 1000);

  int ConfigId = 0;
  Vector2D ShrineCenter;
  std::vector<Vector2D> InteractionPoints;  // the pads that players must stand on

  static constexpr auto Fields() {
    return describe::List(describe::Field("ConfigId", &ShrineConfig::ConfigId),
                          describe::Field("ShrineCenter", &ShrineConfig::ShrineCenter),
                          describe::Field("InteractionPoints", &ShrineConfig::InteractionPoints));
  }
};

// A map, with everything that is placed on it.
struct LevelConfig {
  std::string Name;
  int Id = 0;  // the game server names the map of a match by it
  bool Onboarding = false;
  int GameMode = 0;
  int CustomSeed = 0;        // of the onboarding match
  std::string LevelEncoded;  // the tile map's file as Base64
  bool UnlockedInProgressionPath = false;
  std::string UnlockedLeague;
  std::vector<SpawnPoint> RegularGameSpawnPoints;
  std::vector<OnboardingSpawnPoint> FirstGameOnboardingSpawnPoints;
  std::vector<ShrineConfig> ShrineConfigs;
  std::vector<ShrineConfig> KeyShrineConfigs;
  std::vector<Vector2D> PointsOfInterests;  // bots visit them
  std::vector<Vector2D> CustomStorm;        // the onboarding match's storm centres, one for each step
  vexmoorcore::LootNodes LootNodes;

  HuxTileContainer LevelTiles;  // read from LevelEncoded

  // Derived. A level must not move any more once it has them.
  std::optional<HuxTileCollider> LevelCollider;
  std::unique_ptr<const Pathfinder> LevelPathfinder;                   // null where nobody plays bots
  std::unordered_map<int, Vector2D> ShrinePosition;                    // by ConfigId, without key shrines
  std::unordered_map<std::int64_t, const ShrineConfig*> TileToShrine;  // by CoordinateToSingle

  // Derives the rest. Throws RulesError, which names the place.
  void Init(bool generatePathfinding, const std::string& place);

  const ShrineConfig* GetShrineConfigWithId(int id) const;
  // Where the camera starts for the team whose first member starts exactly at that position.
  std::optional<Vector2D> GetCameraPanFrom(const Vector2D& position) const;

  static constexpr auto Fields() {
    using S = LevelConfig;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("Name",                           &S::Name),
        Field("Id",                             &S::Id),
        Field("Onboarding",                     &S::Onboarding),
        Field("GameMode",                       &S::GameMode),
        Field("CustomSeed",                     &S::CustomSeed),
        Field("LevelEncoded",                   &S::LevelEncoded),
        Field("UnlockedInProgressionPath",      &S::UnlockedInProgressionPath),
        Field("UnlockedLeague",                 &S::UnlockedLeague),
        Field("RegularGameSpawnPoints",         &S::RegularGameSpawnPoints),
        Field("FirstGameOnboardingSpawnPoints", &S::FirstGameOnboardingSpawnPoints),
        Field("ShrineConfigs",                  &S::ShrineConfigs),
        Field("KeyShrineConfigs",               &S::KeyShrineConfigs),
        Field("PointsOfInterests",              &S::PointsOfInterests),
        Field("CustomStorm",                    &S::CustomStorm),
        Field("LootNodes",                      &S::LootNodes));
    // clang-format on
  }
};

}  // namespace nimbrel::vexmoorcore
