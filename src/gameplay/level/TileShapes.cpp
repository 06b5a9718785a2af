/*
 * Turns the tiles of a level into textured quads: a front that stands on the lower edge, a top
 * raised by the front's height, and outlines where a neighbour isn't of the same block or house.
 * Collision shapes and houses come from _tiles, pictures from _look; the drawing methods keep
 * nothing between calls and append to the SceneryRenderer they are given. The belongs callback
 * decides which neighbours continue a block, and with that its edges, shades and cut corners. A
 * RoofShape has to be built from a house before AddRoof can read corner heights from it. Outlined
 * edges run counter-clockwise, which puts the outline on the inner side.
 */
#include "gameplay/level/TileShapes.h"

#include <cmath>

#include "engine/hux/collision/HouseTileGroup.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using hux::HouseTileGroup;
using hux::HuxTileCollision;

// Four tiles of a block's picture lie side by side.
constexpr int TilesOfPicture = 4;
constexpr float TexelsPerTile = 64;
constexpr float OutlineWidth = 0.045f;
constexpr Color Outline{0.23f, 0.14f, 0.34f, 1};
// Of a tile, counter-clockwise.
constexpr glm::ivec2 Corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

// A part of a picture of blocks: so many tiles from its left edge, and between two heights.
std::array<Vector2, 4> UvsOf(const platform::Sprite& sprite, int column, float from, float to) {
  // The result has the order of Corners, so one index fits both. In a sprite 256 texels wide the
  // inset is about 0.002, and column 1 spans 0.252 to 0.498 of the width.
  const Vector2 min = sprite.UvMin(), size = sprite.UvMax() - min;
  // Half a texel inside, or neighbours in the texture show.
  const float inset = 0.5f / sprite.Size.x;
  const float left = static_cast<float>(column) / TilesOfPicture + inset;
  const float right = static_cast<float>(column + 1) / TilesOfPicture - inset;
  const auto at = [&](float x, float y) { return min + size * Vector2(x, std::clamp(y, inset, 1 - inset)); };
  return {at(left, from), at(right, from), at(right, to), at(left, to)};
}
// The remainder of a negative number is negative in C++, so it is shifted and taken again: -1
// gives 3, and the picture repeats without a break across zero.
int Column(int v) {
  return (v % TilesOfPicture + TilesOfPicture) % TilesOfPicture;
}

void AddOutline(SceneryRenderer& row, const platform::Sprite& sprite, Vector2 from, Vector2 to) {
  // The strip lies to the left of the way from one point to the other: from (0, 0) to (1, 0) it
  // covers y from 0 to 0.045. The points must differ, as their distance is a divisor.
  const Vector2 along = to - from, across = Vector2(-along.y, along.x) / glm::length(along) * OutlineWidth;
  // One point of the picture serves for the four corners, so the strip has an even colour.
  const Vector2 uv = sprite.UvMin() + (sprite.UvMax() - sprite.UvMin()) * 0.37f;
  row.Add({{from, to, to + across, from + across},
           {uv, uv, uv, uv},
           {Outline, Outline, Outline, Outline},
           sprite.Texture});
}

// What is below an edge, by two points of the tile from 0 to 1. Light comes from the right.
void AddFront(SceneryRenderer& row, const platform::Sprite& front, int x, Vector2 at, Vector2 from,
              Vector2 to, Vector2 up) {
  // Points count from the tile's left edge, so half a side takes just half of the column and the
  // picture isn't squeezed.
  const auto uvs = UvsOf(front, Column(x), 0, 1);
  const auto uv = [&](Vector2 point, std::size_t left, std::size_t right) {
    return glm::mix(uvs[left], uvs[right], point.x);
  };
  // Expects points from left to right. An edge that rises to the right faces the light and gets
  // 1.08, one that falls gets 0.82.
  const float light = from.y == to.y ? 1 : from.y > to.y ? 0.82f : 1.08f;
  const Color tint(light, light, light, 1);
  row.Add({{at + from, at + to, at + to + up, at + from + up},
           {uv(from, 0, 1), uv(to, 0, 1), uv(to, 3, 2), uv(from, 3, 2)},
           {tint, tint, tint, tint},
           front.Texture});
  AddOutline(row, front, at + from, at + to);
}

// Covers the line where two slopes of a roof meet.
void AddCap(SceneryRenderer& row, const platform::Sprite& sprite, Vector2 from, Vector2 to) {
  const Vector2 uv = sprite.UvMin() + (sprite.UvMax() - sprite.UvMin()) * 0.37f;
  const Vector2 along = to - from;
  // The dark stroke reaches 0.07 to both sides of the line, the light one 0.07 to the left but
  // 0.021 to the right. With the light one on top, 0.049 stay dark on the right, so the order of
  // the two points matters.
  const Vector2 half = Vector2(-along.y, along.x) / glm::length(along) * 0.07f, lit = half * 0.3f;
  const Color shade(0.36f, 0.2f, 0.38f, 1), light(1, 0.93f, 0.82f, 1);
  const auto stroke = [&](Vector2 below, Vector2 above, Color color) {
    row.Add({{from - below, to - below, to + above, from + above},
             {uv, uv, uv, uv},
             {color, color, color, color},
             sprite.Texture});
  };
  stroke(half, half, shade);
  stroke(lit, half, light);
}

}  // namespace

// ---------------------------------------------------------------- roofs

// What is higher is flat.
static constexpr int MostSteps = 4;

RoofShape::RoofShape(const HouseTileGroup& house) {
  for (const hux::Vector2D& tile : house.GetAllCoordinates())
    _tiles.insert({hux::FixedMath::ToInt(tile.X), hux::FixedMath::ToInt(tile.Y)});
}

int RoofShape::HeightAt(int x, int y) const {
  // The squares around the corner contain each other, so the first one that isn't covered ends the
  // search. In a house of 6 by 4 tiles starting at (0, 0), corner (2, 2) has reach 2 covered, but
  // reach 3 would need column -1: its height is 2.
  int steps = 0;
  while (steps < MostSteps && IsCovered(x, y, steps + 1)) ++steps;
  return steps;
}

bool RoofShape::IsCovered(int x, int y, int reach) const {
  // The corner lies between tiles, so there are as many on either side: reach 1 asks for the four
  // that meet there, x - 1 and x by y - 1 and y.
  for (int i = -reach; i < reach; ++i) {
    for (int k = -reach; k < reach; ++k) {
      if (!_tiles.contains({x + i, y + k})) return false;
    }
  }
  return true;
}

// ---------------------------------------------------------------- tiles

float TileShapes::Chance(int x, int y, int which) {
  // Unsigned numbers wrap around on overflow, which a hash can rely on; signed ones may not.
  std::uint32_t hash = static_cast<std::uint32_t>(x) * 374761393u +
                       static_cast<std::uint32_t>(y) * 668265263u +
                       static_cast<std::uint32_t>(which) * 2246822519u;
  hash = (hash ^ (hash >> 13)) * 1274126177u;
  // Both ends can be reached, 0 and exactly 1, so whoever picks an index by it has to limit the
  // result.
  return static_cast<float>((hash ^ (hash >> 16)) & 0xffff) / 65535.0f;
}

Vector2 TileShapes::ToWorld(int x, int y) const {
  // A tile is one unit wide, and tile (HalfWidth, HalfHeight) starts at the world's origin.
  return Vector2(static_cast<float>(x - _tiles.HalfWidth), static_cast<float>(y - _tiles.HalfHeight));
}

const HouseTileGroup* TileShapes::HouseAt(int x, int y) const {
  // Asks at the tile's middle, where it can't be confused with a neighbour as it could on an edge.
  const hux::Vector2D center = hux::Vector2D::TileCenter(x - _tiles.HalfWidth, y - _tiles.HalfHeight);
  return _tiles.GetHouseAtWorld(center.X, center.Y);
}

const TileLook* TileShapes::BlockAt(int x, int y) const {
  if (x < 0 || y < 0 || x >= _look.Width || y >= _look.Height) return nullptr;
  // What stands on a tile hides its ground. A look without a Top isn't a block, so a tree leaves
  // the choice to the ground below it.
  const TileLook* standing = _look.StandingAt(x, y);
  if (standing && standing->Top) return standing;
  const TileLook* ground = _look.GroundAt(x, y);
  return ground->Top ? ground : nullptr;
}

const TileLook* TileShapes::RockBeside(int x, int y) const {
  const TileLook *left = BlockAt(x - 1, y), *right = BlockAt(x + 1, y);
  // Above and below needn't be asked: AddRockCorners fills a corner only if the tile to its left
  // or right belongs too. The left one wins if both are rock.
  return left && left->IsRock ? left : right && right->IsRock ? right : nullptr;
}

bool TileShapes::IsLike(const TileLook& block, int x, int y) const {
  const TileLook* other = BlockAt(x, y);
  // Compares the top pictures, not the looks, so two looks that share a top run into each other
  // without an edge.
  return other && other->Top == block.Top;
}

float TileShapes::HeightOf(const TileLook& block) {
  // A front 96 texels high stands 1.5 tiles high.
  return block.Front->Size.y / TexelsPerTile;
}

// ---------------------------------------------------------------- blocks

// Lighter towards the middle of what they belong to, by the four tiles at a corner.
std::array<Color, 4> TileShapes::Shades(int x, int y, const Belongs& belongs, float dark) const {
  const auto shade = [&](int dx, int dy) {
    int inner = 0;
    for (int i = -1; i <= 0; ++i) {
      for (int k = -1; k <= 0; ++k) inner += belongs(x + dx + i, y + dy + k);
    }
    // With two of the four tiles inside and a dark of 0.84 this is 0.92; with four it is 1.
    // Neighbouring tiles count the same four at a shared corner, so their shades meet without a
    // seam.
    const float light = glm::mix(dark, 1.0f, static_cast<float>(inner) / 4);
    return Color(light, light * 0.97f + 0.03f, light, 1);
  };
  return {shade(0, 0), shade(1, 0), shade(1, 1), shade(0, 1)};
}

// A part of a tile's top by points from 0 to 1, counter-clockwise.
void TileShapes::AddTop(SceneryRenderer& row, int x, int y, const TileLook& block, float height,
                        std::span<const Vector2> points, const Belongs& belongs) const {
  const platform::Sprite& top = *block.Top;
  const auto uvs = UvsOf(top, Column(x), static_cast<float>(Column(y)) / TilesOfPicture,
                         static_cast<float>(Column(y) + 1) / TilesOfPicture);
  const auto shades = Shades(x, y, belongs, 0.84f);
  const Vector2 at = ToWorld(x, y) + Vector2(0, height);
  // A fan around the first point, two triangles to a quad, so the points have to form a convex
  // shape. Five points give {0, 1, 2, 3} and {0, 3, 4, 4}, where the repeated corner leaves a
  // triangle; fewer than three give nothing.
  for (std::size_t i = 1; i + 1 < points.size(); i += 2) {
    const std::size_t corners[] = {0, i, i + 1, std::min(i + 2, points.size() - 1)};
    SceneryRenderer::Quad quad;
    quad.Picture = top.Texture;
    for (std::size_t k = 0; k < 4; ++k) {
      const Vector2 point = points[corners[k]];
      quad.Corners[k] = at + point;
      // Mixes x and y separately between opposite corners, so a cut top shows the same piece of
      // picture that a whole one would have there.
      quad.Uvs[k] = glm::mix(uvs[0], uvs[2], point);
      quad.Tints[k] =
          glm::mix(glm::mix(shades[0], shades[1], point.x), glm::mix(shades[3], shades[2], point.x), point.y);
    }
    row.Add(std::move(quad));
  }
}

void TileShapes::AddBlock(SceneryRenderer& row, int x, int y, const TileLook& block, float height,
                          const Belongs& belongs) const {
  const HuxTileCollision shape = _tiles.GetTileCollisionData(x - _tiles.HalfWidth, y - _tiles.HalfHeight);
  const Vector2 at = ToWorld(x, y), up(0, height);
  const auto front = [&](int from, int to) {
    AddFront(row, *block.Front, x, at, Vector2(Corners[from]), Vector2(Corners[to]), up);
  };
  // A corner shape is named by the part that is solid. CornerUL is free at the lower right, so its
  // front runs along the diagonal from the lower left to the upper right. The two lower shapes
  // have their slope at the back, and get a straight front like a full tile.
  if (shape == HuxTileCollision::CornerUL) {
    front(0, 2);
  } else if (shape == HuxTileCollision::CornerUR) {
    front(3, 1);
  } else if (!belongs(x, y - 1)) {
    front(0, 1);
  }
  // Without the corner that is free.
  const int open = shape == HuxTileCollision::CornerLL   ? 2
                   : shape == HuxTileCollision::CornerLR ? 3
                   : shape == HuxTileCollision::CornerUR ? 0
                   : shape == HuxTileCollision::CornerUL ? 1
                                                         : -1;
  // Leaving one out keeps the others counter-clockwise, as AddTop and AddOutline need them.
  std::vector<Vector2> points;
  for (int i = 0; i < 4; ++i) {
    if (i != open) points.emplace_back(Corners[i]);
  }
  AddTop(row, x, y, block, height, points, belongs);
  const auto edge = [&](int from, int to) {
    AddOutline(row, *block.Top, at + Vector2(Corners[from]) + up, at + Vector2(Corners[to]) + up);
  };
  if (open >= 0) {
    // Only the long side is open to somebody who walks by.
    edge((open + 3) % 4, (open + 1) % 4);
    return;
  }
  if (!belongs(x, y - 1)) edge(0, 1);
  if (!belongs(x + 1, y)) edge(1, 2);
  if (!belongs(x, y + 1)) edge(2, 3);
  if (!belongs(x - 1, y)) edge(3, 0);
}

// ---------------------------------------------------------------- rock

// A side that can be walked along, counter-clockwise around the rock: its edge, and what is below it.
void TileShapes::AddRockSide(SceneryRenderer& row, int x, int y, const TileLook& block, Vector2 from,
                             Vector2 to) const {
  const Vector2 at = ToWorld(x, y), up(0, HeightOf(block));
  // Counter-clockwise, a side that runs to the right has the rock above it and faces the viewer.
  // Upright sides and those at the back get just the outline.
  if (to.x > from.x) AddFront(row, *block.Front, x, at, from, to, up);
  AddOutline(row, *block.Top, at + from + up, at + to + up);
}

void TileShapes::AddRock(SceneryRenderer& row, int x, int y, const TileLook& block,
                         const Belongs& belongs) const {
  const auto has = [&](glm::ivec2 step) { return belongs(x + step.x, y + step.y); };
  std::vector<Vector2> points;
  std::vector<std::pair<Vector2, Vector2>> sides;
  for (std::size_t i = 0; i < 4; ++i) {
    const Vector2 corner(Corners[i]), end(Corners[(i + 1) % 4]);
    // Turns 0 and 1 into -1 and 1, the steps to the tile diagonally across the corner. For corner
    // (0, 0) sign is (-1, -1) and next (1, -1), so after is (0, -1), below, and before is (-1, 0),
    // to the left.
    const glm::ivec2 sign = 2 * Corners[i] - 1, next = 2 * Corners[(i + 1) % 4] - 1;
    // The sides before and after the corner, seen from the middle.
    const glm::ivec2 after = (sign + next) / 2, before = sign - after;
    const Vector2 middle = (corner + end) * 0.5f;
    // The diagonal tile counts too: if it belongs, the two rocks touch at this corner, and a cut
    // would tear them apart.
    const bool isCut = !has(before) && !has(after) && !has(sign);
    if (isCut) {
      // The middle of the side before the corner. A tile without neighbours is cut four times and
      // becomes a diamond, with no straight side left.
      const Vector2 start = corner - Vector2(after) * 0.5f;
      points.push_back(start);
      points.push_back(middle);
      sides.emplace_back(start, middle);
    } else {
      points.push_back(corner);
    }
    // Must come after the points are added: a side towards more rock needs no edge, but the top
    // still needs its corner.
    if (has(after)) continue;
    // Halves of the side that a cut or a filled corner has taken are gone.
    const auto isFilled = [&](glm::ivec2 along) { return has(along) && has(along + after); };
    // The step along this side beyond its end, as before is the one beyond its start.
    const glm::ivec2 forth = next - after;
    const bool isEndCut = !has(forth) && !has(next);
    // If the tile before and the one below it belong while the tile below is free, AddRockCorners
    // fills that free tile's corner and hides this half of the side.
    const Vector2 from = isCut || isFilled(before) ? middle : corner;
    const Vector2 to = isEndCut || isFilled(forth) ? middle : end;
    // Both halves can be gone, and AddOutline can't take a side without length.
    if (from != to) sides.emplace_back(from, to);
  }
  AddTop(row, x, y, block, HeightOf(block), points, belongs);
  for (const auto& [from, to] : sides) AddRockSide(row, x, y, block, from, to);
}

void TileShapes::AddRockCorners(SceneryRenderer& row, int x, int y, const TileLook& block,
                                const Belongs& belongs) const {
  for (const glm::ivec2 place : Corners) {
    const glm::ivec2 sign = 2 * place - 1;
    // Here the tile itself is free. Both neighbours at the corner and the one between them have to
    // belong, or the filling would hang on to nothing on one side.
    if (!belongs(x + sign.x, y) || !belongs(x, y + sign.y) || !belongs(x + sign.x, y + sign.y)) continue;
    const Vector2 corner(place);
    const Vector2 beside(0.5f, corner.y), above(corner.x, 0.5f);
    // At the lower left and upper right corners the way round leads over the horizontal side
    // first, at the other two over the upright one. This keeps the triangle counter-clockwise, so
    // AddRockSide finds the sides that need a front.
    const bool isLeftTurn = sign.x == sign.y;
    const Vector2 from = isLeftTurn ? beside : above, to = isLeftTurn ? above : beside;
    AddTop(row, x, y, block, HeightOf(block), std::array{corner, from, to}, belongs);
    AddRockSide(row, x, y, block, from, to);
  }
}

// ---------------------------------------------------------------- things and roofs

// How many tiles beside this one look the same, one step after the other.
int TileShapes::RunOf(const TileLook& look, int x, int y, int stepX, int stepY) const {
  // The tile itself isn't counted. Looks are compared by address, so the caller has to pass the
  // one from the level's look and not a copy.
  int run = 0;
  const auto isInside = [this](int tileX, int tileY) {
    return tileX >= 0 && tileY >= 0 && tileX < _look.Width && tileY < _look.Height;
  };
  while (isInside(x += stepX, y += stepY) && _look.StandingAt(x, y) == &look) ++run;
  return run;
}

void TileShapes::AddThing(SceneryRenderer& row, int x, int y, const TileLook& look) const {
  // Only a longer run upwards counts: a single piece, or one with equal runs both ways, takes
  // Things.
  const bool leadsUp = !look.ThingsUpwards.empty() && RunOf(look, x, y, 0, 1) + RunOf(look, x, y, 0, -1) >
                                                          RunOf(look, x, y, 1, 0) + RunOf(look, x, y, -1, 0);
  const auto& things = leadsUp ? look.ThingsUpwards : look.Things;
  const auto count = static_cast<float>(things.size());
  // Chance can be exactly 1, which with three things would give index 3; the limit makes it 2. The
  // list must not be empty.
  const auto which = std::min(static_cast<std::size_t>(Chance(x, y, 0) * count), things.size() - 1);
  // Each choice has its own number for Chance, so place, size and picture don't depend on each
  // other. A Jitter of 0.2 moves a thing by up to 0.2 each way and sizes it from 0.9 to 1.1; with
  // 0 it stays in place, at size 1 and unflipped.
  const Vector2 jitter = Vector2(Chance(x, y, 1) - 0.5f, Chance(x, y, 2) - 0.5f) * 2.0f * look.Jitter;
  const float size = 1 + (Chance(x, y, 3) - 0.5f) * look.Jitter;
  const Vector2 flip(look.Jitter > 0 && Chance(x, y, 4) > 0.5f ? -size : size, size);
  row.AddSprite(*things[which], ToWorld(x, y) + Vector2(0.5f, 0.35f) + jitter, flip);
}

void TileShapes::AddRoof(SceneryRenderer& row, int x, int y, const TileLook& walls, const RoofShape& shape,
                         const HouseTileGroup& house) const {
  constexpr float Rise = 0.42f;
  const platform::Sprite &top = *walls.RoofTop, &front = *walls.RoofFront;
  const Vector2 at = ToWorld(x, y), up(0, front.Size.y / TexelsPerTile);
  const auto uvs = UvsOf(top, Column(x), static_cast<float>(Column(y)) / TilesOfPicture,
                         static_cast<float>(Column(y) + 1) / TilesOfPicture);
  std::array<int, 4> heights;
  std::array<Vector2, 4> corners;
  for (std::size_t i = 0; i < 4; ++i) {
    // Tiles that share a corner ask for the same height, so their slopes meet without a gap. A
    // height of 2 lifts the corner by 0.84 above the wall.
    heights[i] = shape.HeightAt(x + Corners[i].x, y + Corners[i].y);
    corners[i] = at + Vector2(Corners[i]) + up + Vector2(0, Rise * static_cast<float>(heights[i]));
  }
  if (HouseAt(x, y - 1) != &house) AddFront(row, front, x, at, Vector2(0), Vector2(1, 0), up);

  // Light falls from above the screen's lower edge; each half of the tile has its own slope.
  const auto add = [&](std::array<std::size_t, 4> used, int right, int back) {
    // A slope that rises to the back faces the viewer and is lightest, one that falls to the back
    // is darkest. Only without either does the slope to the side decide.
    const float light = back > 0 ? 1.0f : back < 0 ? 0.5f : right > 0 ? 0.86f : right < 0 ? 0.64f : 0.92f;
    const Color tint(glm::mix(Vector3(0.42f, 0.3f, 0.62f), Vector3(1), light), 1);
    SceneryRenderer::Quad quad;
    quad.Picture = top.Texture;
    for (std::size_t i = 0; i < 4; ++i) {
      quad.Corners[i] = corners[used[i]];
      quad.Uvs[i] = uvs[used[i]];
      quad.Tints[i] = tint;
    }
    row.Add(std::move(quad));
  };
  const auto [a, b, c, d] = heights;
  // Slopes meet between the corners whose neighbours are of one height, in ridges and in valleys.
  const bool isFlat = a + c == b + d, meetsUpwards = !isFlat && (b == d || (a != c && a + c > b + d));
  if (isFlat) {
    add({0, 1, 2, 3}, b - a, d - a);
  } else if (meetsUpwards) {
    // The last corner is repeated to make a triangle. Each half takes its slopes from the two
    // sides of the tile that it contains.
    add({0, 1, 2, 2}, b - a, c - b);
    add({0, 2, 3, 3}, c - d, d - a);
  } else {
    add({0, 1, 3, 3}, b - a, d - a);
    add({1, 2, 3, 3}, c - d, c - b);
  }
  // Along the middle of the roof, and down to its corners.
  const auto cap = [&](std::size_t from, std::size_t to) { AddCap(row, top, corners[from], corners[to]); };
  if (meetsUpwards) cap(0, 2);
  if (!isFlat && !meetsUpwards) cap(1, 3);
  const auto falls = [&](int dx, int dy, int from) { return shape.HeightAt(x + dx, y + dy) < from; };
  // A ridge along the tile's upper side: the tile rises to it, and the next one falls again. Four
  // tiles deep, the heights are 0, 1, 2, 1, 0 and the second row draws it; three deep they are 0,
  // 1, 1, 0, and the flat middle gets none. Lower and left sides aren't tested, so no ridge is
  // drawn twice.
  if (c == d && a < d && b < c && falls(0, 2, d) && falls(1, 2, c)) cap(3, 2);
  if (b == c && a < b && d < c && falls(2, 0, b) && falls(2, 1, c)) cap(1, 2);
  const auto edge = [&](std::size_t from, std::size_t to) {
    AddOutline(row, top, corners[from], corners[to]);
  };
  if (HouseAt(x, y - 1) != &house) edge(0, 1);
  if (HouseAt(x + 1, y) != &house) edge(1, 2);
  if (HouseAt(x, y + 1) != &house) edge(2, 3);
  if (HouseAt(x - 1, y) != &house) edge(3, 0);
}

}  // namespace nimbrel::vexmoor::gameplay
