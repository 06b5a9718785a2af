#include <algorithm>
#include <limits>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornMob.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

namespace {

// A mob's home with how far the nearest player is from it.
struct Candidate {
  const MobSpawnPoint* Point;
  Fixed Distance;
};

// Farthest first. Written out because the order among equals is part of the match: it decides which group
// gets which number and draws.
void SortFarthestFirst(std::vector<Candidate>& spawns, int left, int right) {
  while (left < right) {
    const Fixed pivot = spawns[static_cast<std::size_t>(right)].Distance;
    int middle = left;
    for (int i = left; i < right; ++i) {
      if (pivot < spawns[static_cast<std::size_t>(i)].Distance) {
        std::swap(spawns[static_cast<std::size_t>(middle++)], spawns[static_cast<std::size_t>(i)]);
      }
    }
    std::swap(spawns[static_cast<std::size_t>(middle)], spawns[static_cast<std::size_t>(right)]);
    SortFarthestFirst(spawns, left, middle - 1);
    left = middle + 1;
  }
}

}  // namespace

void VornSession::SetupServerSidedEntities() {
  if (!_onboardingGame) CreateMobs();
}

void VornSession::CreateMobs() {
  const auto spawns = SortMobSpawns(_config->MobSpawnPoints);
  const int count = std::min(static_cast<int>(spawns.size()), _config->MobInitialGroupsToSpawn);
  for (int group = 0; group < count; ++group) SpawnMobGroup(*spawns[static_cast<std::size_t>(group)], group);
}

std::vector<const MobSpawnPoint*> VornSession::SortMobSpawns(std::span<const MobSpawnPoint> points) const {
  std::vector<Candidate> inside;
  for (const MobSpawnPoint& spawn : points) {
    if (VornEyeOfTheStorm::InStorm(spawn.Point, _storm->GetCurrentState())) continue;
    Fixed nearest = std::numeric_limits<Fixed>::max();
    for (const VornPlayer* player : _players) {
      nearest = std::min(nearest, spawn.Point.SqrDistance(player->GetCurrentState().Position));
    }
    inside.push_back({&spawn, nearest});
  }
  SortFarthestFirst(inside, 0, static_cast<int>(inside.size()) - 1);

  std::vector<const MobSpawnPoint*> sorted;
  for (const Candidate& candidate : inside) sorted.push_back(candidate.Point);
  return sorted;
}

void VornSession::SpawnMobGroup(const MobSpawnPoint& spawnPoint, int group) {
  const int radius = _config->Mobs.SmallMob.WanderRadius;
  const int count = spawnPoint.SpawnMin + _random.NextInt(spawnPoint.SpawnMax - spawnPoint.SpawnMin + 1);
  for (int i = 0; i < count; ++i) {
    const int x = _random.NextInt(2 * radius + 1);
    const int y = _random.NextInt(2 * radius + 1);
    CreateMob(VornMobType::Small, spawnPoint.Point,
              spawnPoint.Point + Vector2D::Tiles((x - radius) / 2, (y - radius) / 2), group);
  }
}

VornMob* VornSession::CreateMob(int type, const Vector2D& homePosition, const Vector2D& spawnPosition,
                                int group) {
  const int id = _entityIdGenerator++;
  if (type != VornMobType::Small) {
    Console::Line("[ERROR]: Unknown Mob Type! VornSession.CreateMob");
    return nullptr;
  }
  auto& mob = NewEntity<VornSmallMob>(id, _frameCounter);
  mob.SetSessionAndConfig(*this);
  mob.Group = group;
  _mobs.push_back(&mob);
  VornSmallMobState state = VornSmallMobState::CreateMobStartState(id, homePosition, spawnPosition,
                                                                   _config->Mobs.SmallMob.Health, type);
  mob.InitializeRandom(state, GetMobRandom());
  mob.GetCurrentState() = state;
  AddEntity(mob, 0);
  PostCreated(mob, id);
  return &mob;
}

void VornSession::SpawnExtraMobs(int minGroupCount) {
  const int missing = minGroupCount - GetRemainingMobGroups();
  int added = 0;
  for (const MobSpawnPoint& spawn : _config->MobSecondWaveSpawnPoints) {
    if (added >= missing) return;
    if (_storm->OutsideSafeZone(spawn.Point, _storm->GetCurrentState())) continue;
    SpawnMobGroup(spawn, _config->MobInitialGroupsToSpawn + added++);
  }
}

int VornSession::GetRemainingMobGroups() const {
  const auto remains = [&](const VornMob* mob) {
    const VornSmallMobState& state = mob->GetCurrentState();
    return !state.Dead && !_storm->OutsideSafeZone(state.Position, _storm->GetCurrentState());
  };
  int groups = 0;
  for (auto mob = _mobs.begin(); mob != _mobs.end(); ++mob) {
    const bool counted = std::any_of(_mobs.begin(), mob, [&](const VornMob* earlier) {
      return earlier->Group == (*mob)->Group && remains(earlier);
    });
    if (!counted && remains(*mob)) ++groups;
  }
  return groups;
}

}  // namespace nimbrel::vexmoorcore
