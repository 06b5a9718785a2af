/*
 * Checks a finished level against the rules of the game and reports each problem by layer and
 * tile. Most checks are independent and only add to the shared Mistakes, so one run shows as much
 * as possible. The check for shut-in land comes last and runs only if the middle of the map is
 * free, because it measures everything by the way to that tile. IsLand is the common idea of
 * walkable ground, used by nearly all checks here and by the release step for the homes of mobs.
 */
#include "tools/maps/LevelChecks.h"

#include <algorithm>
#include <set>

#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::maps {

using namespace vexmoorcore;

namespace {

constexpr const char* Ground = "Ground";
constexpr const char* Standing = "Standing";

template <class Visit>
void ForEachTile(const HuxTileContainer& tiles, const Visit& visit) {
  // Tile 0,0 lies in the middle, so a half width of 4 gives x from -4 to 3. Rows go from the top
  // down, the order in which the editor shows them.
  for (int y = tiles.HalfHeight - 1; y >= -tiles.HalfHeight; --y) {
    for (int x = -tiles.HalfWidth; x < tiles.HalfWidth; ++x) visit(x, y);
  }
}

class LevelCheck {
 public:
  LevelCheck(const LevelConfig& level, const VornConfig& rules, Mistakes& mistakes)
      : _level(level), _tiles(level.LevelTiles), _rules(rules), _mistakes(mistakes) {}

  void Run() {
    CheckEdge();
    CheckHouses();
    CheckJumps();
    CheckStarts();
    CheckNewcomer();
    CheckStorm();
    CheckShrines();
    CheckCrates();
    for (const Vector2D& place : _level.PointsOfInterests) RequireLand("Places", place);
    // CheckWays fills the land from 0,0 and searches for paths to it. With the middle blocked
    // there would be nothing to start from.
    if (!IsLand(_tiles, 0, 0)) {
      _mistakes.AtTile(Ground, 0, 0, "the middle of the map must be free land: the storm starts around it");
    } else {
      CheckWays();
    }
  }

 private:
  bool RequireLand(const char* layer, const Vector2D& position) {
    // The answer is returned so that a caller can skip what makes sense on land only, as
    // CheckCrates does.
    const bool land = IsLand(_tiles, FixedMath::ToInt(position.X), FixedMath::ToInt(position.Y));
    if (!land) _mistakes.At(layer, position, "not on free land");
    return land;
  }

  // Beyond the map lies an endless sea. Path searches would go round by it, and players with them.
  void CheckEdge() {
    const auto isRight = [&](int x, int y) {
      const VornTileType type = _tiles.GetTileTypeData(x, y);
      return _tiles.GetTileCollisionData(x, y) == HuxTileCollision::Fill && type != VornTileType::House &&
             type != VornTileType::Bush && type != VornTileType::CliffRamp;
    };
    bool found = false;
    ForEachTile(_tiles, [&](int x, int y) {
      const bool onEdge = x == -_tiles.HalfWidth || x == _tiles.HalfWidth - 1 || y == -_tiles.HalfHeight ||
                          y == _tiles.HalfHeight - 1;
      // Only the first bad tile is reported, the uppermost and then the leftmost. A map with an
      // unpainted edge would otherwise fill the report with one line for each tile.
      if (found || !onEdge || isRight(x, y)) return;
      _mistakes.AtTile(Ground, x, y, "the outermost tiles must be solid, and no house, bush or ramp");
      found = true;
    });
  }

  void CheckHouses() {
    constexpr std::size_t MostDoors = 8;  // the bits of a house's state
    for (const HouseTileGroup& house : _tiles.HouseTileGroup.GetAllGroups()) {
      const std::size_t doors = house.GetDoorGroups().size();
      // The coordinates of a group are offset by half the map. Taking that off gives positions
      // around the middle, as Mistakes expects them.
      const Vector2D where =
          house.GetAllCoordinates().front() - Vector2D(_tiles.HalfWidthFP, _tiles.HalfHeightFP);
      if (doors == 0) _mistakes.At(Ground, where, "a house without a door");
      // The text repeats the value of MostDoors, so both have to change together.
      if (doors > MostDoors) _mistakes.At(Ground, where, "a house with more than 8 doors");
    }
    ForEachTile(_tiles, [&](int x, int y) {
      if (_tiles.GetSpecialTileTypeData(x, y) != VornTileType::HouseDoor) return;
      // The door is a mark of its own on top of the tile. The ground below it must still be of the
      // type House and leave the way free.
      if (_tiles.GetTileTypeData(x, y) != VornTileType::House ||
          _tiles.GetTileCollisionData(x, y) != HuxTileCollision::None) {
        _mistakes.AtTile(Standing, x, y, "a door must stand on the floor of a house");
      }
    });
  }

  void CheckJumps() {
    ForEachTile(_tiles, [&](int x, int y) {
      if (_tiles.GetTileTypeData(x, y) != VornTileType::CliffEdge) return;
      const std::optional<Vector2D> target = _tiles.GetJumpTarget(x, y);
      if (!target || !IsLand(_tiles, FixedMath::ToInt(target->X), FixedMath::ToInt(target->Y))) {
        _mistakes.AtTile(Ground, x, y, "a jump from this edge must find free land within 5 tiles");
      }
    });
  }

  const GameModeConfig* GetMode() const {
    // A level for no mode has GameMode -1, which becomes a huge number in this cast and fails the
    // comparison below. One test thus covers both ends, and callers must be ready for null.
    const auto mode = static_cast<std::size_t>(_level.GameMode);
    return mode < _rules.GameModeConfigs.size() ? &_rules.GameModeConfigs[mode] : nullptr;
  }

  struct Circle {
    Vector2D Center;
    int Radius;  // in tiles
  };
  Circle GetFirstCircle() const {
    // Without points of its own the storm is taken to start around 0,0. The rules must have at
    // least one storm step, since front is called unchecked.
    return {_level.CustomStorm.empty() ? Vector2D() : _level.CustomStorm.front(),
            _rules.EyeOfTheStormSteps.front().TargetRadius};
  }

  void CheckStarts() {
    // Pointers into the level's own lists, so that both kinds of start can go through the same
    // checks. The lists must not change meanwhile.
    std::vector<const SpawnPoint*> starts;
    for (const SpawnPoint& start : _level.RegularGameSpawnPoints) starts.push_back(&start);
    for (const SpawnPoint& start : _level.FirstGameOnboardingSpawnPoints) starts.push_back(&start);

    const auto [center, radius] = GetFirstCircle();
    const GameModeConfig* mode = GetMode();
    // With 10 players in 5 teams each start needs 2 points. Without a mode a single point is
    // enough.
    const int members = mode ? mode->NumberOfPlayers / mode->NumberOfTeams : 1;
    for (const SpawnPoint* start : starts) {
      for (const Vector2D& point : start->Points) {
        if (!_tiles.CanSpawnHere(point, center, radius) ||
            !IsLand(_tiles, FixedMath::ToInt(point.X), FixedMath::ToInt(point.Y))) {
          _mistakes.At("Starts", point, "not on free land outdoors, within the first storm circle");
        }
      }
      if (static_cast<int>(start->Points.size()) < members) {
        // Points[0] is there even for a start that is too small, because the map reader gives each
        // start at least one point.
        _mistakes.At(
            "Starts", start->Points[0],
            fmt::format("a start for {} of the {} members of a team", start->Points.size(), members));
      }
    }
    // How many starts are needed, and how far apart, depends on teams, so a level without a mode
    // is done here.
    if (!mode) return;
    if (static_cast<int>(starts.size()) < mode->NumberOfTeams) {
      _mistakes.Add("Starts", fmt::format("{} starts for {} teams", starts.size(), mode->NumberOfTeams));
    }
    // As far as one sees an enemy.
    constexpr Fixed LeastDistance = 18 * FixedMath::One;
    for (std::size_t i = 0; i < starts.size(); ++i) {
      // With j below i each pair is compared once, and the later start of the two gets the report.
      for (std::size_t j = 0; j < i; ++j) {
        const Vector2D& here = starts[i]->Points[0];
        // Squares are compared, which saves the root: the limit is 18 * 18 = 324 square tiles, and
        // a distance of exactly 18 passes.
        if (here.SqrDistance(starts[j]->Points[0]) < FixedMath::Mul(LeastDistance, LeastDistance)) {
          _mistakes.At("Starts", here, "closer than 18 tiles to the start of another team");
        }
      }
    }
  }

  // Who reads first what to do must not have enemies on its heels meanwhile.
  void CheckNewcomer() {
    const auto& starts = _level.FirstGameOnboardingSpawnPoints;
    // The start at index 0 is the newcomer's, so the others are measured against it.
    for (std::size_t i = 1; i < starts.size(); ++i) {
      const Vector2D way = starts[i].Points[0] - starts[0].Points[0];
      // The bot's view is a rectangle, so being far enough away on one axis will do. One tile is
      // added as a margin. The distances in the message are written out by hand and must follow
      // these constants.
      if (FixedMath::Abs(way.X) <= VornPlayer::BotNearbySearchHalfWidth + FixedMath::One &&
          FixedMath::Abs(way.Y) <= VornPlayer::BotNearbySearchHalfHeight + FixedMath::One) {
        _mistakes.At("Starts", starts[i].Points[0],
                     "so near to the newcomer's start that this bot wakes at once: more than 25 tiles to the "
                     "side, or 15 up or down");
      }
    }
  }

  void CheckStorm() {
    for (const Vector2D& center : _level.CustomStorm) RequireLand("Storm", center);
    const std::size_t steps = _rules.EyeOfTheStormSteps.size();
    // Onboarding levels need a centre for each step. Others may have any number of points, even
    // none.
    if (_level.Onboarding && _level.CustomStorm.size() != steps) {
      _mistakes.Add("Storm",
                    fmt::format("must be a line with {} points, one for each step of the storm", steps));
    }
  }

  void CheckShrines() {
    const GameModeConfig* mode = GetMode();
    std::set<std::int64_t> tiles;
    const auto requireOwnTile = [&](const Vector2D& point) {
      // The insert fails when the tile is already in the set. The set is shared by both lists of
      // shrines, so a pad on the tile of a shrine from the other list is found too.
      if (tiles.insert(CoordinateToSingle(FixedMath::ToInt(point.X), FixedMath::ToInt(point.Y))).second)
        return;
      _mistakes.At("Shrines", point, "two shrines or pads on one tile");
    };
    for (const auto* shrines : {&_level.ShrineConfigs, &_level.KeyShrineConfigs}) {
      for (const ShrineConfig& shrine : *shrines) {
        const Vector2D& center = shrine.ShrineCenter;
        const int pads = static_cast<int>(shrine.InteractionPoints.size());
        if (pads == 0) _mistakes.At("Shrines", center, "a shrine without pads");
        // Without a mode the size of a team is unknown and this check is left out.
        if (mode && pads > mode->NumberOfPlayers / mode->NumberOfTeams) {
          _mistakes.At("Shrines", center, "a shrine with more pads than a team has members");
        }
        requireOwnTile(center);
        for (const Vector2D& pad : shrine.InteractionPoints) requireOwnTile(pad), RequireLand("Shrines", pad);
        // The address of the list tells which kind is being visited. Only key shrines go on to the
        // check of the loot's landing place.
        if (shrines != &_level.KeyShrineConfigs) continue;
        // Where its loot lands, see VornConfig::CreateShrineLootPosition.
        const int x = FixedMath::ToInt(center.X), y = FixedMath::ToInt(center.Y);
        bool free = true;
        // Y grows upwards, so below means negative: 4 rows of 7 tiles, 28 in all, must be free.
        for (int dy = -8; dy <= -5; ++dy) {
          for (int dx = -3; dx <= 3; ++dx) free = free && IsLand(_tiles, x + dx, y + dy);
        }
        if (!free) {
          _mistakes.At("Shrines", center, "its loot needs free land 5 to 8 tiles below, 3 to each side");
        }
      }
    }
  }

  void CheckCrates() {
    // The heaviest pool of all modes is assumed for each crate, so the weight check further down
    // holds whichever of these pools it draws from.
    int heaviestPool = 0;
    for (const GameModeConfig& mode : _rules.GameModeConfigs) {
      for (const LootDropChances* pool : {&mode._commonCrate, &mode._guaranteedWeapon,
                                          &mode._guaranteedWeaponEpic, &mode._guaranteedGearEpic}) {
        heaviestPool = std::max(heaviestPool, pool->WeightSum);
      }
    }
    const Circle first = GetFirstCircle();
    // One grid for all three categories, so that a crate of Loot High on the same tile as one of
    // Loot Low is noticed.
    HuxTilePoints<bool> used(_tiles.Width, _tiles.Height);
    const auto check = [&](const LootNodes::Category& category, const char* layer) {
      // Min counts groups, not crates: with 2 groups a Min of 3 could not be met, however many
      // crates they hold.
      if (category.Min > static_cast<int>(category.Nodes.size()) || category.Min > category.Max) {
        _mistakes.Add(layer, fmt::format("Min is {}, of {} groups and Max {}", category.Min,
                                         category.Nodes.size(), category.Max));
      }
      for (const std::vector<LootNodes::Node>& group : category.Nodes) {
        for (const LootNodes::Node& crate : group) {
          const int x = FixedMath::ToInt(crate.Position.X), y = FixedMath::ToInt(crate.Position.Y);
          if (!RequireLand(layer, crate.Position)) continue;
          if (crate.Position.Distance(first.Center) > first.Radius * FixedMath::One) {
            _mistakes.At(layer, crate.Position, "always in the storm: outside its first circle");
          }
          if (used.Get(x, y)) _mistakes.At(layer, crate.Position, "two crates on one tile");
          used.Set(x, y, true);
          // Summed in 64 bits, so that large biases cannot overflow before the comparison.
          // Negative ones count as 0, which gives the worst case: a pool of 1000 with biases of 50
          // and -20 weighs 1050.
          std::int64_t weight = heaviestPool;
          for (const LootNodes::WeightBias& bias : crate.ItemDropBias) weight += std::max(0, bias.Bias);
          if (weight > HuxRandom::LargestMax) {
            _mistakes.At(layer, crate.Position, "its items weigh more than a draw can carry");
          }
        }
      }
    };
    check(_level.LootNodes.High, "Loot High");
    check(_level.LootNodes.Medium, "Loot Medium");
    check(_level.LootNodes.Low, "Loot Low");
  }

  // Players may land on any free tile, and bots go wherever something is. So all land must hang together,
  // with all crates and barriers in place.
  void CheckWays() {
    // blocked holds everything that cannot be walked on, crates included; seen holds the tiles
    // that some fill has reached.
    HuxTilePoints<bool> blocked(_tiles.Width, _tiles.Height), seen(_tiles.Width, _tiles.Height);
    ForEachTile(_tiles, [&](int x, int y) { blocked.Set(x, y, !IsLand(_tiles, x, y)); });
    const auto forEachCrate = [&](const auto& visit) {
      for (const auto* category : {&_level.LootNodes.High, &_level.LootNodes.Medium, &_level.LootNodes.Low}) {
        for (const std::vector<LootNodes::Node>& group : category->Nodes) {
          for (const LootNodes::Node& crate : group) {
            visit(FixedMath::ToInt(crate.Position.X), FixedMath::ToInt(crate.Position.Y));
          }
        }
      }
    };
    forEachCrate([&](int x, int y) { blocked.Set(x, y, true); });

    struct Tile {
      int X, Y;
    };
    std::vector<Tile> area;
    const auto reach = [&](int x, int y) {
      // Inside the map blocked already covers IsLand. The last question matters for neighbours
      // beyond the border.
      if (blocked.Get(x, y) || seen.Get(x, y) || !IsLand(_tiles, x, y)) return;
      seen.Set(x, y, true);
      area.push_back({x, y});
    };
    const auto spread = [&](int x, int y) {
      area.clear();
      reach(x, y);
      // The list serves as the queue of the fill and grows while it is read. Hence the index, and
      // the copy of the tile below: a reference would dangle once push_back moves the list.
      for (std::size_t i = 0; i < area.size(); ++i) {
        const Tile from = area[i];
        reach(from.X + 1, from.Y), reach(from.X - 1, from.Y);
        reach(from.X, from.Y + 1), reach(from.X, from.Y - 1);
      }
    };
    const Pathfinder paths(_tiles, FixedMath::One);
    // This marks all that hangs together with the middle by steps to the side, up or down. What is
    // left unseen goes to the slower path search.
    spread(0, 0);
    ForEachTile(_tiles, [&](int x, int y) {
      if (blocked.Get(x, y) || seen.Get(x, y)) return;
      // Marks the whole area at once, so that the path search runs and reports once for each area
      // and not for each of its tiles.
      spread(x, y);
      // Nothing but a way between two corners may lead there, which only the path finder knows to judge.
      if (!paths.FindPath(Vector2D::Tiles(x, y), {}, blocked, paths.GetStaticPenaltyTree(), 0)) {
        _mistakes.AtTile(
            Ground, x, y,
            fmt::format("no way on foot from here to the middle of the map ({} tiles are shut in)",
                        area.size()));
      }
    });
    forEachCrate([&](int x, int y) {
      // Crates are blocked and never seen themselves, so one reached neighbour is enough. This has
      // to wait until all areas are filled. A crate in a shut-in area passes here, as that area
      // has been reported above.
      if (seen.Get(x + 1, y) || seen.Get(x - 1, y) || seen.Get(x, y + 1) || seen.Get(x, y - 1)) return;
      _mistakes.AtTile("Loot", x, y, "nobody gets to this crate");
    });
  }

  // Only references are kept, so a LevelCheck must not outlive what it was given. CheckLevel uses
  // it as a temporary.
  const LevelConfig& _level;
  const HuxTileContainer& _tiles;
  const VornConfig& _rules;
  Mistakes& _mistakes;
};

}  // namespace

bool IsLand(const HuxTileContainer& tiles, int x, int y) {
  // These types are refused whatever their collision says. All others, new ones included, count as
  // land as soon as nothing on them collides, so the floor of a house is land too.
  switch (tiles.GetTileTypeData(x, y)) {
    case VornTileType::DeepWater:
    case VornTileType::Breakable:
    case VornTileType::BreakableTough:
    case VornTileType::Dangerous:
    case VornTileType::Dangerous2X:
      return false;
    default:
      return tiles.GetTileCollisionData(x, y) == HuxTileCollision::None;
  }
}

void CheckLevel(const LevelConfig& level, const VornConfig& rules, Mistakes& mistakes) {
  LevelCheck(level, rules, mistakes).Run();
}

}  // namespace nimbrel::maps
