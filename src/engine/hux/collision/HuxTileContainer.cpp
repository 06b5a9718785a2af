/*
 * Holds a level map as three layers of equal size: solid parts, ground types and an overlay.
 * Deserialize reads the layers from a bit stream and hands them to the constructor, which checks
 * the size and derives the groups of houses, bushes and ramps; Serialize writes the layers alone.
 * On top of them lie questions about single tiles and the search for places to spawn, where random
 * points are drawn and CanSpawnHere decides on each.
 */
#include "engine/hux/collision/HuxTileContainer.h"

#include <cassert>
#include <utility>

#include "engine/hux/util/Console.h"
#include "engine/hux/util/HuxBitStream.h"

namespace nimbrel::hux {
namespace {

// Far above every real level. A hostile file could otherwise make much out of few bytes.
constexpr std::int64_t MostTiles = 1 << 20;
// Counted over all houses together, so a door tile that several houses share counts for each of
// them.
constexpr std::int64_t MostDoorTiles = 1 << 16;

// Three bits hold 0 to 7 and the kinds end at 5; five bits hold 0 to 31 and the types end at 26.
// ReadTiles refuses the values between.
constexpr int CollisionBits = 3;
constexpr int TypeBits = 5;

// Every tile is a bit that says "like the one before", or a clear bit and the new value.
template <class Tile>
std::vector<Tile> ReadTiles(HuxBitStream& stream, std::size_t count, int bits, Tile last) {
  std::vector<Tile> tiles(count);
  // No tile has this value, so a stream whose first bit says "like the one before" is refused
  // instead of read as some kind.
  int value = -1;
  for (Tile& tile : tiles) {
    if (!stream.ReadBit()) value = stream.ReadIntFixedBits(bits, false);
    if (value < 0 || value > static_cast<int>(last))
      throw StreamError("the level has a tile of no known kind");
    tile = static_cast<Tile>(value);
  }
  return tiles;
}

// The mirror of ReadTiles. The first tile differs from -1 and is thus written in full. Ten equal
// tiles of 5 bits take 1 + 5 + 9 = 15 bits instead of 50.
template <class Tile>
void WriteTiles(HuxBitStream& stream, const std::vector<Tile>& tiles, int bits) {
  int previous = -1;
  for (const Tile tile : tiles) {
    const int value = static_cast<int>(tile);
    stream.WriteBit(value == previous);
    if (value != previous) stream.WriteIntFixedBits(value, bits, false);
    previous = value;
  }
}

}  // namespace

// HalfWidthFP is made from HalfWidth and HalfHeightFP from HalfHeight, and members are initialised
// in the order of their declaration, so the halves must be declared first. An odd size rounds
// down: width 7 gives 3.
HuxTileContainer::HuxTileContainer(int width, int height, std::vector<HuxTileCollision> collision,
                                   std::vector<VornTileType> types, std::vector<VornTileType> special)
    : Width(width),
      HalfWidth(width >> 1),
      HalfWidthFP(FixedMath::Create(HalfWidth)),
      Height(height),
      HalfHeight(height >> 1),
      HalfHeightFP(FixedMath::Create(HalfHeight)),
      TileCollisionData(std::move(collision)),
      TileTypeData(std::move(types)),
      SpecialTypeData(std::move(special)) {
  // Widened before the multiplication: two 16-bit sizes can give more than an int holds.
  const std::int64_t count = std::int64_t{width} * height;
  if (count > MostTiles) throw StreamError("the level is too large");
  assert(std::ssize(TileCollisionData) == count && std::ssize(TileTypeData) == count &&
         std::ssize(SpecialTypeData) == count);

  // The groups read the layers and the half sizes, so they come after the size check. Setup below
  // gets this object while it is still being built and may rely on nothing that is set later.
  HouseTileGroup = FindGroups<hux::HouseTileGroup>(VornTileType::House);
  BushTileGroup = FindGroups<HuxTileGroup>(VornTileType::Bush);
  CliffRampGroup = FindGroups<HuxTileGroup>(VornTileType::CliffRamp);

  // Doors that touch are one door of each house that they lie on. On a map full of doors and small houses,
  // nearly every door tile would belong to every house.
  std::int64_t doorTiles = 0;
  for (hux::HouseTileGroup& house : HouseTileGroup.GetAllGroups()) {
    doorTiles += house.Setup(*this);
    // Checked after each house, so that the work ends soon once the total is passed.
    if (doorTiles > MostDoorTiles) throw StreamError("the level's houses share too many doors");
  }
}

// The outer ring of tiles never starts a group.
template <class Group>
HuxTileGroupContainer<Group> HuxTileContainer::FindGroups(VornTileType type) const {
  // On a map 5 wide and 4 high, only columns 1 to 3 of rows 1 and 2 can start a group. A map less
  // than 3 wide or high has no starts.
  std::vector<Vector2D> starts;
  for (int row = 1; row < Height - 1; ++row) {
    for (int column = 1; column < Width - 1; ++column) {
      const auto index = static_cast<std::size_t>(column + row * Width);
      if (TileTypeData[index] == type) starts.push_back(Vector2D::Tiles(column, row));
    }
  }
  return {TileTypeData, Width, type, Vector2D(HalfWidthFP, HalfHeightFP), starts};
}

HuxTileContainer HuxTileContainer::Deserialize(std::span<const std::uint8_t> bytes) {
  HuxBitStream stream(bytes);
  const int width = stream.ReadUInt16();
  const int height = stream.ReadUInt16();
  // A map of 100 by 100 tiles needs at least 30000 bits, which is 3750 bytes. This must stand
  // before ReadTiles, which allocates a whole layer before it reads the first tile.
  const std::int64_t count = std::int64_t{width} * height;
  // Each tile takes a bit in each layer at least: no memory for what cannot be there.
  if (3 * count > std::ssize(bytes) * 8) throw StreamError("the level ends before its last tile");
  const auto tiles = static_cast<std::size_t>(count);
  // The layers follow each other without a mark between them, so their order and bit widths must
  // match Serialize. The last argument is the highest value allowed: an enum that grows at its end
  // needs a new one here.
  auto collision = ReadTiles(stream, tiles, CollisionBits, HuxTileCollision::CornerUR);
  auto types = ReadTiles(stream, tiles, TypeBits, VornTileType::CrateGearGuaranteedEpic);
  auto special = ReadTiles(stream, tiles, TypeBits, VornTileType::CrateGearGuaranteedEpic);
  return {width, height, std::move(collision), std::move(types), std::move(special)};
}

// Groups are not written, as the constructor finds them again from the layers.
std::vector<std::uint8_t> HuxTileContainer::Serialize() const {
  HuxBitStream stream;
  stream.WriteUInt16(Width);
  stream.WriteUInt16(Height);
  WriteTiles(stream, TileCollisionData, CollisionBits);
  WriteTiles(stream, TileTypeData, TypeBits);
  WriteTiles(stream, SpecialTypeData, TypeBits);
  return stream.ToByteArray();
}

Fixed HuxTileContainer::GetPathfinderHeuristicScale(int x, int y) const {
  const int index = IndexOf(x, y);
  if (index < 0) return FixedMath::One;
  // The overlay goes before the ground: a bush on a house tile gives 2, not 3/2.
  if (SpecialTypeData[static_cast<std::size_t>(index)] == VornTileType::Bush) return FixedMath::Create(2);
  switch (TileTypeData[static_cast<std::size_t>(index)]) {
    case VornTileType::House:
      return FixedMath::Create(3, 2);
    case VornTileType::DeepWater:
      return FixedMath::Create(3);
    case VornTileType::ShallowWater:
      return FixedMath::Create(2);
    default:
      return FixedMath::One;
  }
}

std::optional<Vector2D> HuxTileContainer::GetJumpTarget(int x, int y) const {
  // The first side with a cliff wins, in the order up, down, left, right. Without a cliff the jump
  // stays zero, and the loop below tests the tile itself each time.
  TileOffset jump{0, 0};
  for (const TileOffset& side : {TileOffset{0, 1}, {0, -1}, {-1, 0}, {1, 0}}) {
    if (GetTileTypeData(x + side.X, y + side.Y) != VornTileType::Cliff) continue;
    jump = side;
    break;
  }
  // Sideways, the place where one lands sinks by a row with every second tile.
  for (int distance = 1; distance <= 5; ++distance) {
    // From (10, 10) with a cliff to the right, the tiles tried are (11, 10), (12, 10), (13, 9),
    // (14, 9) and (15, 8). The first that is not solid is taken.
    const int targetX = x + jump.X * distance;
    const int targetY = y + jump.Y * distance - (jump.X != 0 ? (distance - 1) / 2 : 0);
    if (GetTileCollisionData(targetX, targetY) == HuxTileCollision::None)
      return Vector2D::Tiles(targetX, targetY);
  }
  return std::nullopt;
}

bool HuxTileContainer::CanSpawnHere(const Vector2D& pos, const Vector2D& stormStartCenter,
                                    int stormStartRadius) const {
  // Nobody starts further out, whatever the size of the map.
  constexpr int FurthestTile = 308;
  const Fixed radius = FixedMath::Create(stormStartRadius);
  // Squares are compared, which saves the root. A point exactly on the circle still counts as
  // inside.
  if (pos.SqrDistance(stormStartCenter) > FixedMath::Mul(radius, radius)) return false;
  const int x = FixedMath::ToInt(pos.X), y = FixedMath::ToInt(pos.Y);
  if (GetTileCollisionData(x, y) != HuxTileCollision::None) return false;
  // These are whole tile numbers, not fixed-point values, and so is the limit.
  if (FixedMath::AbsMoreThan(x, FurthestTile) || FixedMath::AbsMoreThan(y, FurthestTile)) return false;
  switch (const VornTileType type = GetTileTypeData(x, y)) {
    case VornTileType::House:
    case VornTileType::ShallowWater:
    case VornTileType::HouseDoor:
    case VornTileType::DeepWater:
      return false;
    default:
      return !IsLootCrateTile(type);
  }
}

void HuxTileContainer::FixSpawnCoordinate(HuxRandom& random, Vector2D& pos, const Vector2D& stormStartCenter,
                                          int stormStartRadius) const {
  // A good position costs no draw, so how far the random sequence advances depends on the map.
  if (CanSpawnHere(pos, stormStartCenter, stormStartRadius)) return;
  for (int attempt = 0; attempt < 10; ++attempt) {
    // Each attempt is made round the old position, because pos changes only on success. After ten
    // failures it stays as it was.
    const Vector2D point = CreatePointInCircle(random, pos, 1, 20);
    if (!CanSpawnHere(point, stormStartCenter, stormStartRadius)) continue;
    pos = point;
    return;
  }
}

// The angle is drawn first.
Vector2D HuxTileContainer::CreatePointInCircle(HuxRandom& random, const Vector2D& center, int minRadius,
                                               int maxRadius) {
  // The draws are statements of their own: as arguments of one call, their order would be left
  // open by the language.
  const Fixed theta = FixedMathTrig::Deg2Rad(FixedMath::Create(random.NextInt(360)));
  const Fixed fraction = FixedMath::Create(random.NextInt(10000), 10000);
  // With radii 3 and 10, a draw of 5000 gives 0.5 * 7 + 3 = 6.5. Distances are spread evenly, not
  // areas, so points lie denser near the centre.
  const Fixed distance =
      FixedMath::Mul(fraction, FixedMath::Create(maxRadius - minRadius)) + FixedMath::Create(minRadius);
  // Sine goes to X and cosine to Y: angle 0 points up and 90 to the right.
  return {center.X + FixedMath::Mul(FixedMathTrig::Sin(theta), distance),
          center.Y + FixedMath::Mul(FixedMathTrig::Cos(theta), distance)};
}

std::vector<Vector2D> HuxTileContainer::CreateLocalTeamSpawnPoints(int toCreate, HuxRandom& random,
                                                                   const Vector2D& stormStartCenter,
                                                                   int stormStartRadius) const {
  // Each point is drawn on its own, without a look at the others, so two teams may come out close
  // together.
  std::vector<Vector2D> points;
  for (int i = 0; i < toCreate; ++i) {
    points.push_back(CreateRandomBaseSpawnPoint(random, stormStartCenter, stormStartRadius));
  }
  return points;
}

Vector2D HuxTileContainer::CreateRandomBaseSpawnPoint(HuxRandom& random, const Vector2D& stormStartCenter,
                                                      int stormStartRadius) const {
  Vector2D point;
  for (int attempt = 0; attempt < 11; ++attempt) {
    // Ten tiles are kept free to the storm's edge: a start radius of 100 gives distances from 0 to
    // 90.
    point = CreatePointInCircle(random, stormStartCenter, 0, stormStartRadius - 10);
    if (CanSpawnHere(point, stormStartCenter, stormStartRadius)) return point;
  }
  Console::Line("Error - Could not find base that is safe to spawn at {0} vs {1}", point.ToString(),
                stormStartCenter.ToString());
  // The last point tried comes back although CanSpawnHere refused it; the line in the log is the
  // only sign of that.
  return point;
}

Vector2D HuxTileContainer::CreatePlayerSpawnPointFromBase(HuxRandom& random, const Vector2D& basePoint,
                                                          const Vector2D& stormStartCenter,
                                                          int stormStartRadius) const {
  Vector2D point;
  for (int attempt = 0; attempt < 11; ++attempt) {
    point = CreatePointInCircle(random, basePoint, 3, 10);
    if (CanSpawnHere(point, stormStartCenter, stormStartRadius)) return point;
  }
  Console::Line("Error - Could not find close spawnpoint that is safe to spawn at {0} vs {1}",
                basePoint.ToString(), point.ToString());
  // Unlike the search for a base, this one falls back to the base point and not to the last try.
  // Players whose searches all fail share one place.
  return basePoint;
}

}  // namespace nimbrel::hux
