/*
 * Checks a loaded level and derives its look-up data, then answers queries about shrines and
 * camera starts. Init must run after the tiles and lists are filled, because the collider, the
 * pathfinder and the tile map are built from them.
 */
#include "engine/vexmoorcore/session/rules/LevelConfig.h"

#include <fmt/core.h>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/session/rules/RulesError.h"

namespace nimbrel::vexmoorcore {

void LevelConfig::Init(bool generatePathfinding, const std::string& place) {
  const auto requirePoints = [&](const char* list, const auto& spawnPoints) {
    for (const SpawnPoint& spawn : spawnPoints) {
      // SpawnPoint::Get and GetCameraPanFrom read the first point without a check, so an empty
      // list must be stopped here.
      if (spawn.Points.empty()) throw RulesError(place + "." + list, "a start without points");
    }
  };
  requirePoints("RegularGameSpawnPoints", RegularGameSpawnPoints);
  requirePoints("FirstGameOnboardingSpawnPoints", FirstGameOnboardingSpawnPoints);

  LevelCollider.emplace(LevelTiles);
  if (generatePathfinding) {
    Console::Line("Init pathfinder for level {0}", Name);
    LevelPathfinder = std::make_unique<const Pathfinder>(LevelTiles, FixedMath::One);
  }

  ShrinePosition.clear();
  TileToShrine.clear();
  const auto addTile = [&](const ShrineConfig& shrine, const Vector2D& point) {
    const int x = FixedMath::ToInt(point.X), y = FixedMath::ToInt(point.Y);
    // The map keeps pointers into the shrine lists, so those must not grow or move afterwards. An
    // occupied tile makes emplace fail, even when a pad lies on its own shrine's centre.
    if (TileToShrine.emplace(CoordinateToSingle(x, y), &shrine).second) return;
    throw RulesError(place, fmt::format("the tile {0},{1} belongs to two shrines or pads", x, y));
  };
  for (const auto* shrines : {&ShrineConfigs, &KeyShrineConfigs}) {
    for (const ShrineConfig& shrine : *shrines) {
      // Key shrines share the tile map but are kept out of the positions by id, just as
      // GetShrineConfigWithId leaves them out.
      if (shrines == &ShrineConfigs) ShrinePosition[shrine.ConfigId] = shrine.ShrineCenter;
      addTile(shrine, shrine.ShrineCenter);
      for (const Vector2D& pad : shrine.InteractionPoints) addTile(shrine, pad);
    }
  }
}

const ShrineConfig* LevelConfig::GetShrineConfigWithId(int id) const {
  for (const ShrineConfig& shrine : ShrineConfigs) {
    if (shrine.ConfigId == id) return &shrine;
  }
  return nullptr;
}

std::optional<Vector2D> LevelConfig::GetCameraPanFrom(const Vector2D& position) const {
  const auto find = [&](const auto& spawnPoints) -> std::optional<Vector2D> {
    for (const SpawnPoint& spawn : spawnPoints) {
      // Compares exactly, without tolerance, so the caller must pass the unchanged start position;
      // otherwise the result is empty.
      if (spawn.Points[0] == position) return spawn.CameraPanFrom;
    }
    return std::nullopt;
  };
  return Onboarding ? find(FirstGameOnboardingSpawnPoints) : find(RegularGameSpawnPoints);
}

}  // namespace nimbrel::vexmoorcore
