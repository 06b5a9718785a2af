#include "gameplay/level/LevelBuilder.h"

#include <cmath>
#include <map>
#include <set>
#include <span>

#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/level/SceneryRenderer.h"
#include "gameplay/match/AmbientSounds.h"
#include "gameplay/visuals/LevelVisualizers.h"
#include "gameplay/visuals/ShrineVisualizers.h"
#include "platform/describe/Resources.h"
#include "platform/describe/SceneFiles.h"
#include "platform/draw/Painter.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using hux::HouseTileGroup;
using hux::HuxTileCollision;
using hux::VornTileType;

constexpr int ChunkWidth = 30;
// Four tiles of a block's picture lie side by side.
constexpr int TilesOfPicture = 4;
constexpr float TexelsPerTile = 64;
// Inside a house one sees over the walls.
constexpr float HeightIndoors = 0.5f;
constexpr float OutlineWidth = 0.045f;
constexpr Color Outline{0.23f, 0.14f, 0.34f, 1};

// The same for a tile in every match.
float Chance(int x, int y, int which) {
  std::uint32_t hash = static_cast<std::uint32_t>(x) * 374761393u +
                       static_cast<std::uint32_t>(y) * 668265263u +
                       static_cast<std::uint32_t>(which) * 2246822519u;
  hash = (hash ^ (hash >> 13)) * 1274126177u;
  return static_cast<float>((hash ^ (hash >> 16)) & 0xffff) / 65535.0f;
}

class Builder {
 public:
  explicit Builder(const vexmoorcore::VornSession& session)
      : _session(session),
        _level(session.GetLevelConfig()),
        _tiles(_level.LevelTiles),
        _scenery(platform::Resources::Load<Scenery>("Match/Scenery")),
        _look(_level, *_scenery),
        _root(Node::Make("Level")) {}

  void Build() {
    AddGround();
    AddRows();
    for (const HouseTileGroup& house : _tiles.HouseTileGroup.GetAllGroups()) AddHouse(house);
    AddBushes();
    AddBreakables();
    AddSounds();
    AddShrines(_root, _level.ShrineConfigs, "Match/Shrine");
    AddShrines(Node::Make("KeyShrines"), _level.KeyShrineConfigs, "Match/KeyShrine");
  }

 private:
  // --- Places: tiles count from the lower left one, as in the map's layers
  Vector2 ToWorld(int x, int y) const {
    return Vector2(static_cast<float>(x - _tiles.HalfWidth), static_cast<float>(y - _tiles.HalfHeight));
  }
  const HouseTileGroup* HouseAt(int x, int y) const {
    const hux::Vector2D center = hux::Vector2D::TileCenter(x - _tiles.HalfWidth, y - _tiles.HalfHeight);
    return _tiles.GetHouseAtWorld(center.X, center.Y);
  }
  HuxTileCollision CollisionAt(int x, int y) const {
    return _tiles.GetTileCollisionData(x - _tiles.HalfWidth, y - _tiles.HalfHeight);
  }
  // The wall, rock or hedge that fills a tile.
  const TileLook* BlockAt(int x, int y) const {
    if (x < 0 || y < 0 || x >= _look.Width || y >= _look.Height) return nullptr;
    const TileLook* standing = _look.StandingAt(x, y);
    if (standing && standing->Top) return standing;
    const TileLook* ground = _look.GroundAt(x, y);
    return ground->Top ? ground : nullptr;
  }
  // Rock that reaches into a free tile.
  const TileLook* RockBeside(int x, int y) const {
    const TileLook *left = BlockAt(x - 1, y), *right = BlockAt(x + 1, y);
    return left && left->IsRock ? left : right && right->IsRock ? right : nullptr;
  }
  // Of one rock or wall, whichever part of the tile it fills.
  bool IsLike(const TileLook& block, int x, int y) const {
    const TileLook* other = BlockAt(x, y);
    return other && other->Top == block.Top;
  }

  SceneryRenderer& AddRenderer(Node& parent, const char* name, Vector2 at, SortingLayer layer, int order) {
    Node& node = Node::Make(name, &parent);
    node.SetPosition(Vector3(at, 0));
    auto& renderer = node.Add<SceneryRenderer>();
    renderer.SortingLayer = layer;
    renderer.SortingOrder = order;
    renderer.StandsStill = true;
    return renderer;
  }

  // --- The ground: one sheet, coloured by what lies where
  void AddGround() {
    SceneryRenderer& ground = AddRenderer(_root, "Ground", Vector2(0), SortingLayer::Default, -1000);
    auto material = platform::Resources::Load<platform::Material>("Materials/Match/Ground")->Copy();
    material->SetTexture("_Tiles", MakeGroundMap(_look));
    const Vector2 origin = ToWorld(0, 0), size(_look.Width, _look.Height);
    material->SetVector("_Area", Color(origin, size));
    ground.Material = material;
    // The sea goes on beyond the map.
    constexpr float Beyond = 30;
    const Vector2 min = origin - Beyond, max = origin + size + Beyond;
    ground.Add({{min, Vector2(max.x, min.y), max, Vector2(min.x, max.y)},
                {Vector2(0), Vector2(1, 0), Vector2(1), Vector2(0, 1)},
                {Color(1), Color(1), Color(1), Color(1)},
                material->MainTexture()});
  }

  // --- Blocks
  // A part of a picture of blocks: so many tiles from its left edge, and between two heights.
  static std::array<Vector2, 4> UvsOf(const platform::Sprite& sprite, int column, float from, float to) {
    const Vector2 min = sprite.UvMin(), size = sprite.UvMax() - min;
    // Half a texel inside, or neighbours in the texture show.
    const float inset = 0.5f / sprite.Size.x;
    const float left = static_cast<float>(column) / TilesOfPicture + inset;
    const float right = static_cast<float>(column + 1) / TilesOfPicture - inset;
    const auto at = [&](float x, float y) {
      return min + size * Vector2(x, std::clamp(y, inset, 1 - inset));
    };
    return {at(left, from), at(right, from), at(right, to), at(left, to)};
  }
  static int Column(int v) { return (v % TilesOfPicture + TilesOfPicture) % TilesOfPicture; }

  void AddOutline(SceneryRenderer& row, const platform::Sprite& sprite, Vector2 from, Vector2 to) {
    const Vector2 along = to - from, across = Vector2(-along.y, along.x) / glm::length(along) * OutlineWidth;
    const Vector2 uv = sprite.UvMin() + (sprite.UvMax() - sprite.UvMin()) * 0.37f;
    row.Add({{from, to, to + across, from + across},
             {uv, uv, uv, uv},
             {Outline, Outline, Outline, Outline},
             sprite.Texture});
  }

  // Lighter towards the middle of what they belong to, by the four tiles at a corner.
  template <class Belongs>
  std::array<Color, 4> Shades(int x, int y, const Belongs& belongs, float dark) const {
    const auto shade = [&](int dx, int dy) {
      int inner = 0;
      for (int i = -1; i <= 0; ++i) {
        for (int k = -1; k <= 0; ++k) inner += belongs(x + dx + i, y + dy + k);
      }
      const float light = glm::mix(dark, 1.0f, static_cast<float>(inner) / 4);
      return Color(light, light * 0.97f + 0.03f, light, 1);
    };
    return {shade(0, 0), shade(1, 0), shade(1, 1), shade(0, 1)};
  }

  void AddFront(SceneryRenderer& row, const platform::Sprite& front, int x, Vector2 from, Vector2 to,
                Vector2 up) {
    row.Add({{from, to, to + up, from + up},
             UvsOf(front, Column(x), 0, 1),
             {Color(1), Color(1), Color(1), Color(1)},
             front.Texture});
    AddOutline(row, front, from, to);
  }

  // The top, raised by the height, and the side that can be seen, if the block below isn't of the same kind.
  template <class Belongs>
  void AddBlock(SceneryRenderer& row, int x, int y, const platform::Sprite& top,
                const platform::Sprite& front, float height, HuxTileCollision shape, const Belongs& belongs) {
    const Vector2 at = ToWorld(x, y), up(0, height);
    const Vector2 corners[] = {at, at + Vector2(1, 0), at + Vector2(1), at + Vector2(0, 1)};
    const auto uvs = UvsOf(top, Column(x), static_cast<float>(Column(y)) / TilesOfPicture,
                           static_cast<float>(Column(y) + 1) / TilesOfPicture);
    const auto shades = Shades(x, y, belongs, 0.84f);
    // Corners of the half that is solid; a triangle names one of them twice.
    std::array<int, 4> used = {0, 1, 2, 3};
    if (shape == HuxTileCollision::CornerLL) used = {0, 1, 1, 3};
    if (shape == HuxTileCollision::CornerLR) used = {0, 1, 2, 2};
    if (shape == HuxTileCollision::CornerUL) used = {0, 2, 2, 3};
    if (shape == HuxTileCollision::CornerUR) used = {1, 2, 3, 3};

    const auto addFront = [&](Vector2 from, Vector2 to) { AddFront(row, front, x, from, to, up); };
    if (shape == HuxTileCollision::CornerUL) {
      addFront(corners[0], corners[2]);
    } else if (shape == HuxTileCollision::CornerUR) {
      addFront(corners[3], corners[1]);
    } else if (!belongs(x, y - 1)) {
      addFront(corners[0], corners[1]);
    }
    SceneryRenderer::Quad quad;
    quad.Picture = top.Texture;
    for (std::size_t i = 0; i < 4; ++i) {
      const auto corner = static_cast<std::size_t>(used[i]);
      quad.Corners[i] = corners[corner] + up;
      quad.Uvs[i] = uvs[corner];
      quad.Tints[i] = shades[corner];
    }
    row.Add(std::move(quad));
    const bool isWhole = shape == HuxTileCollision::Fill || shape == HuxTileCollision::None;
    const auto edge = [&](Vector2 from, Vector2 to) { AddOutline(row, top, from + up, to + up); };
    if (isWhole) {
      if (!belongs(x, y - 1)) edge(corners[0], corners[1]);
      if (!belongs(x + 1, y)) edge(corners[1], corners[2]);
      if (!belongs(x, y + 1)) edge(corners[2], corners[3]);
      if (!belongs(x - 1, y)) edge(corners[3], corners[0]);
    } else {
      // Only the long side is open to somebody who walks by.
      if (shape == HuxTileCollision::CornerLL) edge(corners[1], corners[3]);
      if (shape == HuxTileCollision::CornerLR) edge(corners[2], corners[0]);
      if (shape == HuxTileCollision::CornerUL) edge(corners[0], corners[2]);
      if (shape == HuxTileCollision::CornerUR) edge(corners[3], corners[1]);
    }
  }

  // --- Natural rock: the corners of its steps are cut off from the middle of one side to the middle of the
  // next, and what lies between two sides is filled in the same way, so that steps become slopes. What is
  // solid stays whole tiles; nobody comes closer to a corner than that anyway.
  static constexpr glm::ivec2 CornerSigns[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};

  // A part of a tile's top by points from 0 to 1, counter-clockwise.
  template <class Belongs>
  void AddTop(SceneryRenderer& row, int x, int y, const TileLook& block, std::span<const Vector2> points,
              const Belongs& belongs) {
    const platform::Sprite& top = *block.Top;
    const auto uvs = UvsOf(top, Column(x), static_cast<float>(Column(y)) / TilesOfPicture,
                           static_cast<float>(Column(y) + 1) / TilesOfPicture);
    const auto shades = Shades(x, y, belongs, 0.84f);
    const Vector2 at = ToWorld(x, y) + Vector2(0, HeightOf(block));
    for (std::size_t i = 1; i + 1 < points.size(); i += 2) {
      const std::size_t corners[] = {0, i, i + 1, std::min(i + 2, points.size() - 1)};
      SceneryRenderer::Quad quad;
      quad.Picture = top.Texture;
      for (std::size_t k = 0; k < 4; ++k) {
        const Vector2 point = points[corners[k]];
        quad.Corners[k] = at + point;
        quad.Uvs[k] = uvs[0] + (uvs[2] - uvs[0]) * point;
        quad.Tints[k] = glm::mix(glm::mix(shades[0], shades[1], point.x),
                                 glm::mix(shades[3], shades[2], point.x), point.y);
      }
      row.Add(std::move(quad));
    }
  }
  static float HeightOf(const TileLook& block) { return block.Front->Size.y / TexelsPerTile; }

  // A side that can be walked along, counter-clockwise around the rock: its edge, and what is below it. Light
  // comes from the right.
  void AddRockSide(SceneryRenderer& row, int x, int y, const TileLook& block, Vector2 from, Vector2 to) {
    const Vector2 at = ToWorld(x, y), up(0, HeightOf(block));
    if (to.x > from.x) {
      const auto uvs = UvsOf(*block.Front, Column(x), 0, 1);
      const auto along = [&](std::size_t left, float share) {
        return glm::mix(uvs[left], uvs[left == 0 ? 1 : 2], share);
      };
      const float light = from.y == to.y ? 1 : from.y > to.y ? 0.82f : 1.08f;
      const Color tint(light, light, light, 1);
      row.Add({{at + from, at + to, at + to + up, at + from + up},
               {along(0, from.x), along(0, to.x), along(3, to.x), along(3, from.x)},
               {tint, tint, tint, tint},
               block.Front->Texture});
      AddOutline(row, *block.Front, at + from, at + to);
    }
    AddOutline(row, *block.Top, at + from + up, at + to + up);
  }

  template <class Belongs>
  void AddRock(SceneryRenderer& row, int x, int y, const TileLook& block, const Belongs& belongs) {
    const auto has = [&](glm::ivec2 step) { return belongs(x + step.x, y + step.y); };
    std::vector<Vector2> points;
    std::vector<std::pair<Vector2, Vector2>> sides;
    for (std::size_t i = 0; i < 4; ++i) {
      const glm::ivec2 sign = CornerSigns[i], next = CornerSigns[(i + 1) % 4];
      const Vector2 corner = Vector2(sign + 1) * 0.5f, end = Vector2(next + 1) * 0.5f;
      // The sides before and after the corner, seen from the middle.
      const glm::ivec2 after = (sign + next) / 2, before = sign - after;
      const Vector2 middle = (corner + end) * 0.5f;
      const bool isCut = !has(before) && !has(after) && !has(sign);
      if (isCut) {
        const Vector2 start = corner - Vector2(after) * 0.5f;
        points.push_back(start);
        points.push_back(middle);
        sides.emplace_back(start, middle);
      } else {
        points.push_back(corner);
      }
      if (has(after)) continue;
      // Halves of the side that a cut or a filled corner has taken are gone.
      const auto isFilled = [&](glm::ivec2 along) { return has(along) && has(along + after); };
      const glm::ivec2 forth = next - after;
      const bool isEndCut = !has(forth) && !has(next);
      const Vector2 from = isCut || isFilled(before) ? middle : corner;
      const Vector2 to = isEndCut || isFilled(forth) ? middle : end;
      if (from != to) sides.emplace_back(from, to);
    }
    AddTop(row, x, y, block, points, belongs);
    for (const auto& [from, to] : sides) AddRockSide(row, x, y, block, from, to);
  }

  // Between the sides of rock that meet beside a free tile.
  template <class Belongs>
  void AddRockCorners(SceneryRenderer& row, int x, int y, const TileLook& block, const Belongs& belongs) {
    for (const glm::ivec2 sign : CornerSigns) {
      if (!belongs(x + sign.x, y) || !belongs(x, y + sign.y) || !belongs(x + sign.x, y + sign.y)) continue;
      const Vector2 corner = Vector2(sign + 1) * 0.5f;
      const Vector2 beside(0.5f, corner.y), above(corner.x, 0.5f);
      const bool isLeftTurn = sign.x == sign.y;
      const Vector2 from = isLeftTurn ? beside : above, to = isLeftTurn ? above : beside;
      AddTop(row, x, y, block, std::array{corner, from, to}, belongs);
      AddRockSide(row, x, y, block, from, to);
    }
  }

  // How many tiles beside this one look the same, one step after the other.
  int RunOf(const TileLook& look, int x, int y, int stepX, int stepY) const {
    int run = 0;
    const auto isInside = [this](int tileX, int tileY) {
      return tileX >= 0 && tileY >= 0 && tileX < _look.Width && tileY < _look.Height;
    };
    while (isInside(x += stepX, y += stepY) && _look.StandingAt(x, y) == &look) ++run;
    return run;
  }

  void AddThing(SceneryRenderer& row, int x, int y, const TileLook& look) {
    const bool leadsUp =
        !look.ThingsUpwards.empty() && RunOf(look, x, y, 0, 1) + RunOf(look, x, y, 0, -1) >
                                           RunOf(look, x, y, 1, 0) + RunOf(look, x, y, -1, 0);
    const auto& things = leadsUp ? look.ThingsUpwards : look.Things;
    const auto count = static_cast<float>(things.size());
    const auto which = std::min(static_cast<std::size_t>(Chance(x, y, 0) * count), things.size() - 1);
    const Vector2 jitter = Vector2(Chance(x, y, 1) - 0.5f, Chance(x, y, 2) - 0.5f) * 2.0f * look.Jitter;
    const float size = 1 + (Chance(x, y, 3) - 0.5f) * look.Jitter;
    const Vector2 flip(look.Jitter > 0 && Chance(x, y, 4) > 0.5f ? -size : size, size);
    row.AddSprite(*things[which], ToWorld(x, y) + Vector2(0.5f, 0.35f) + jitter, flip);
  }

  // --- Outside: one renderer for each row and thirty tiles, covered by whoever stands below it
  void AddRows() {
    const auto material = platform::Resources::Load<platform::Material>("Materials/Match/SilhouetteMaterial");
    for (int y = _look.Height - 1; y >= 0; --y) {
      for (int start = 0; start < _look.Width; start += ChunkWidth) {
        SceneryRenderer* row = nullptr;
        const int end = std::min(start + ChunkWidth, _look.Width);
        for (int x = start; x < end; ++x) {
          if (HouseAt(x, y)) continue;
          const TileLook* block = BlockAt(x, y);
          const TileLook* standing = _look.StandingAt(x, y);
          const TileLook* rock = block ? nullptr : RockBeside(x, y);
          const bool hasThing = standing && !standing->Things.empty() && !IsDynamic(x, y);
          if (!block && !rock && !hasThing) continue;
          if (!row) {
            row = &AddRenderer(_root, "Row", ToWorld(x, y) + 0.5f, SortingLayer::Player,
                               GetSortingOrderBasedOnY(ToWorld(x, y).y + 0.5f));
            row->Material = material;
          }
          const TileLook* solid = block ? block : rock;
          const auto belongs = [&](int ox, int oy) { return IsLike(*solid, ox, oy) && !HouseAt(ox, oy); };
          if (rock) AddRockCorners(*row, x, y, *rock, belongs);
          if (block && block->IsRock) {
            AddRock(*row, x, y, *block, belongs);
          } else if (block) {
            AddBlock(*row, x, y, *block->Top, *block->Front, HeightOf(*block), CollisionAt(x, y), belongs);
          } else if (hasThing) {
            AddThing(*row, x, y, *standing);
          }
        }
      }
    }
  }
  // Crates, doors, bushes and what can be broken have visuals of their own.
  bool IsDynamic(int x, int y) const {
    const VornTileType type = _tiles.GetSpecialTileTypeData(x - _tiles.HalfWidth, y - _tiles.HalfHeight);
    return type == VornTileType::Bush || type == VornTileType::HouseDoor || type == VornTileType::Breakable ||
           type == VornTileType::BreakableTough || hux::IsLootCrateTile(type);
  }

  // --- Roofs rise from all sides of a house towards its middle
  class RoofShape {
   public:
    explicit RoofShape(const HouseTileGroup& house) {
      for (const hux::Vector2D& tile : house.GetAllCoordinates())
        _tiles.insert({hux::FixedMath::ToInt(tile.X), hux::FixedMath::ToInt(tile.Y)});
    }
    // Of the lower left corner of a tile, in steps of as many tiles from the edge.
    int HeightAt(int x, int y) const {
      int steps = 0;
      while (steps < Most && IsCovered(x, y, steps + 1)) ++steps;
      return steps;
    }

   private:
    // What is higher is flat.
    static constexpr int Most = 4;
    bool IsCovered(int x, int y, int reach) const {
      for (int i = -reach; i < reach; ++i) {
        for (int k = -reach; k < reach; ++k) {
          if (!_tiles.contains({x + i, y + k})) return false;
        }
      }
      return true;
    }
    std::set<std::pair<int, int>> _tiles;
  };

  void AddRoof(SceneryRenderer& row, int x, int y, const TileLook& walls, const RoofShape& shape,
               const HouseTileGroup& house) {
    constexpr float Rise = 0.42f;
    const platform::Sprite &top = *walls.RoofTop, &front = *walls.RoofFront;
    const Vector2 at = ToWorld(x, y), up(0, front.Size.y / TexelsPerTile);
    const auto uvs = UvsOf(top, Column(x), static_cast<float>(Column(y)) / TilesOfPicture,
                           static_cast<float>(Column(y) + 1) / TilesOfPicture);
    constexpr glm::ivec2 Offsets[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    std::array<int, 4> heights;
    std::array<Vector2, 4> corners;
    for (std::size_t i = 0; i < 4; ++i) {
      heights[i] = shape.HeightAt(x + Offsets[i].x, y + Offsets[i].y);
      corners[i] = at + Vector2(Offsets[i]) + up + Vector2(0, Rise * static_cast<float>(heights[i]));
    }
    if (HouseAt(x, y - 1) != &house) AddFront(row, front, x, at, at + Vector2(1, 0), up);

    // Light falls from above the screen's lower edge; each half of the tile has its own slope.
    const auto add = [&](std::array<std::size_t, 4> used, int right, int back) {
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
    if (a + c == b + d) {
      add({0, 1, 2, 3}, b - a, d - a);
    } else if (a + c > b + d) {
      add({0, 1, 2, 2}, b - a, c - b);
      add({0, 2, 3, 3}, c - d, d - a);
    } else {
      add({0, 1, 3, 3}, b - a, d - a);
      add({1, 2, 3, 3}, c - d, c - b);
    }
    // Caps lie where slopes meet: along the middle of the roof, and down to its corners.
    const auto cap = [&](std::size_t from, std::size_t to) {
      const Vector2 uv = top.UvMin() + (top.UvMax() - top.UvMin()) * 0.37f;
      const Vector2 along = corners[to] - corners[from];
      const Vector2 half = Vector2(-along.y, along.x) / glm::length(along) * 0.07f, lit = half * 0.3f;
      const Color shade(0.36f, 0.2f, 0.38f, 1), light(1, 0.93f, 0.82f, 1);
      const auto stroke = [&](Vector2 below, Vector2 above, Color color) {
        row.Add({{corners[from] - below, corners[to] - below, corners[to] + above, corners[from] + above},
                 {uv, uv, uv, uv},
                 {color, color, color, color},
                 top.Texture});
      };
      stroke(half, half, shade);
      stroke(lit, half, light);
    };
    if (a + c > b + d) cap(0, 2);
    if (a + c < b + d) cap(1, 3);
    const auto falls = [&](int dx, int dy, int from) { return shape.HeightAt(x + dx, y + dy) < from; };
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

  // --- Houses: a roof for those outside; walls, furniture and a mask for those within
  void AddHouse(const HouseTileGroup& house) {
    std::map<int, std::vector<int>, std::greater<>> rows;
    const TileLook* walls = nullptr;
    for (const hux::Vector2D& tile : house.GetAllCoordinates()) {
      const int x = hux::FixedMath::ToInt(tile.X), y = hux::FixedMath::ToInt(tile.Y);
      rows[y].push_back(x);
      if (const TileLook* look = _look.GroundAt(x, y); !walls && look->RoofTop) walls = look;
    }
    const auto isHouse = [&](int x, int y) { return HouseAt(x, y) == &house; };
    const RoofShape shape(house);
    const auto material = platform::Resources::Load<platform::Material>("Materials/Match/SilhouetteMaterial");
    const int mask = platform::LayerNumber("HouseFloor");
    Node& home = Node::Make("House", &_root);
    home.SetPosition(Vector3(ToWorld(rows.begin()->second.front(), rows.begin()->first) + 0.5f, 0));
    auto& visual = home.Add<HouseRoofVisualizer>();
    visual.Roof = &Node::Make("Roof", &home);
    visual.Mask = &Node::Make("Mask", &home);
    for (const auto& [y, columns] : rows) {
      const Vector2 at = ToWorld(columns.front(), y) + 0.5f;
      const int order = GetSortingOrderBasedOnY(at.y);
      SceneryRenderer& inside = AddRenderer(_root, "Inside", at, SortingLayer::Player, order);
      SceneryRenderer& floor = AddRenderer(*visual.Mask, "Floor", at, SortingLayer::Default, 0);
      floor.Owner().Layer = mask;
      SceneryRenderer* roof = nullptr;
      if (walls) {
        roof = &AddRenderer(*visual.Roof, "Roof", at, SortingLayer::Player, order);
        roof->Material = material;
      }
      for (const int x : columns) {
        const TileLook* block = BlockAt(x, y);
        const TileLook* standing = _look.StandingAt(x, y);
        if (block) {
          const auto belongs = [&](int ox, int oy) { return IsLike(*block, ox, oy) && isHouse(ox, oy); };
          AddBlock(inside, x, y, *block->Top, *block->Front, HeightIndoors, CollisionAt(x, y), belongs);
        } else if (standing && !standing->Things.empty() && !IsDynamic(x, y)) {
          AddThing(inside, x, y, *standing);
        }
        if (roof) AddRoof(*roof, x, y, *walls, shape, house);
        const Vector2 min = ToWorld(x, y),
                      max = min + Vector2(1, 1 + (isHouse(x, y + 1) ? 0 : HeightIndoors));
        floor.Add({{min, Vector2(max.x, min.y), max, Vector2(min.x, max.y)},
                   {Vector2(0), Vector2(0), Vector2(0), Vector2(0)},
                   {Color(1), Color(1), Color(1), Color(1)},
                   platform::Painter::White()});
      }
    }
    AddDoors(house);
  }

  void AddDoors(const HouseTileGroup& house) {
    for (const hux::HuxTileGroup& door : house.GetDoorGroups()) {
      const hux::Vector2D* lowest = door.GetLowestYCoordinate();
      if (!lowest) continue;
      const int x = hux::FixedMath::ToInt(lowest->X), y = hux::FixedMath::ToInt(lowest->Y);
      // Seen only where the way out leads down the screen.
      if (HouseAt(x, y - 1)) continue;
      const auto width = std::ranges::count(door.GetAllCoordinates(), lowest->Y, &hux::Vector2D::Y);
      Node& node = Place(width > 1 ? "Match/HouseDoubleDoor" : "Match/HouseDoor", _root,
                         ToWorld(x, y) + Vector2(static_cast<float>(width) / 2, 0.02f));
      for (Renderer* renderer : node.GetAllBelow<Renderer>(true))
        renderer->SortingOrder = GetSortingOrderBasedOnY(ToWorld(x, y).y + 0.5f) + 1;
    }
  }

  Node& Place(const char* path, Node& parent, Vector2 at) {
    return platform::SceneFiles::Template(path)->CopyAt(Vector3(at, 0), &parent);
  }

  // --- Bushes: each by itself, as whole groups fade
  void AddBushes() {
    for (int y = _look.Height - 1; y >= 0; --y) {
      for (int x = 0; x < _look.Width; ++x) {
        const TileLook* look = _look.StandingAt(x, y);
        if (!look || look->Things.empty()) continue;
        if (_tiles.GetSpecialTileTypeData(x - _tiles.HalfWidth, y - _tiles.HalfHeight) != VornTileType::Bush)
          continue;
        Node& node = Node::Make("Bush", &_root);
        node.SetPosition(Vector3(ToWorld(x, y) + Vector2(0.5f, 0.3f), 0));
        auto& renderer = node.Add<SpriteRenderer>();
        const auto count = static_cast<float>(look->Things.size());
        renderer.Sprite = look->Things[std::min(static_cast<std::size_t>(Chance(x, y, 0) * count),
                                                look->Things.size() - 1)];
        renderer.FlipX = Chance(x, y, 4) > 0.5f;
        renderer.StandsStill = true;
        renderer.SortingLayer = SortingLayer::Player;
        // Who stands in it is behind it.
        renderer.SortingOrder = GetSortingOrderBasedOnY(ToWorld(x, y).y) + 1;
      }
    }
  }

  // --- What this match has put there
  void AddBreakables() {
    std::map<std::pair<hux::Fixed, hux::Fixed>, VornTileType> crates;
    const auto& loot = _level.LootNodes;
    for (const auto* category : {&loot.High, &loot.Medium, &loot.Low}) {
      for (const auto& group : category->Nodes) {
        for (const auto& node : group)
          crates[{node.Position.X, node.Position.Y}] = static_cast<VornTileType>(node.LootType);
      }
    }
    for (const vexmoorcore::VornEntity* entity : _session.GetAllEntities()) {
      const bool isCrate = entity->GetEntityType() == vexmoorcore::VornEntityType::EntityTypeLootContainer;
      if (!isCrate && entity->GetEntityType() != vexmoorcore::VornEntityType::EntityTypeBreakable) continue;
      const hux::Vector2D place = entity->GetSpatialPosition(0);
      const auto crate = crates.find({place.X, place.Y});
      const VornTileType type = isCrate ? (crate == crates.end() ? VornTileType::CrateRandom : crate->second)
                                        : _tiles.GetSpecialTileTypeData(hux::FixedMath::ToInt(place.X),
                                                                        hux::FixedMath::ToInt(place.Y));
      const TileLook* look = _look.Find(type);
      if (!look || look->Things.empty()) continue;
      Node& node = Place(isCrate ? "Match/Crate" : "Match/Obstacle", _root,
                         MathUtil::ToVector2(place) - Vector2(0, 0.2f));
      auto* visual = node.Get<BreakableVisualizer>();
      visual->BoxSprite = look->Things.front();
      visual->BrokenBoxSprite = look->Things.back();
      visual->BreakableSprite->Sprite = visual->BoxSprite;
      visual->BreakableSprite->SortingOrder = GetSortingOrderBasedOnY(MathUtil::ToVector2(place).y);
    }
  }

  // --- Shrines, and their pads on the ground
  void AddShrines(Node& parent, const std::vector<vexmoorcore::ShrineConfig>& shrines, const char* path) {
    for (const vexmoorcore::ShrineConfig& shrine : shrines) {
      Node& node = Place(path, parent, MathUtil::ToVector2(shrine.ShrineCenter));
      auto* visual = node.Get<ShrineVisualizer>();
      visual->Theme = GetTheme();
      for (std::size_t i = 0; i < visual->Pads.size(); ++i) {
        Node& pad = visual->Pads[i]->Owner();
        pad.SetActive(i < shrine.InteractionPoints.size());
        if (i < shrine.InteractionPoints.size())
          pad.SetPosition(Vector3(MathUtil::ToVector2(shrine.InteractionPoints[i]), 0));
      }
    }
  }

  // --- The air of the landscape
  VornTheme GetTheme() const {
    int sand = 0, grass = 0;
    for (int y = 0; y < _look.Height; y += 3) {
      for (int x = 0; x < _look.Width; x += 3) {
        const std::string& name = _look.GroundAt(x, y)->Name;
        grass += name == "Grass" || name == "Meadow";
        sand += name == "Red earth" || name == "Dust road";
      }
    }
    return sand > grass ? VornTheme::Desert : VornTheme::Forest;
  }
  void AddSounds() {
    AmbientSounds* sounds = AmbientSounds::Instance.Get();
    if (!sounds) return;
    const auto& areas = GetTheme() == VornTheme::Desert ? sounds->desertSoundAreas : sounds->forestSoundAreas;
    if (!areas) return;
    const Vector2 min = ToWorld(0, 0), max = ToWorld(_look.Width, _look.Height);
    areas->Add<platform::PolygonArea>().Points = {min, {max.x, min.y}, max, {min.x, max.y}};
  }

  const vexmoorcore::VornSession& _session;
  const vexmoorcore::LevelConfig& _level;
  const hux::HuxTileContainer& _tiles;
  std::shared_ptr<const Scenery> _scenery;
  LevelLook _look;
  Node& _root;
};

}  // namespace

std::shared_ptr<platform::Texture> MakeGroundMap(const LevelLook& look) {
  platform::Picture map(look.Width, look.Height);
  for (int y = 0; y < look.Height; ++y) {
    for (int x = 0; x < look.Width; ++x) {
      const TileLook& ground = *look.GroundAt(x, y);
      const TileLook* standing = look.StandingAt(x, y);
      const bool stands = ground.Top || (standing && (standing->Top || !standing->Things.empty()));
      map.At(x, y) = {static_cast<std::uint8_t>(ground.Ground * 8),
                      static_cast<std::uint8_t>(ground.IsHard    ? 255
                                                : ground.IsWater ? 128
                                                                 : 0),
                      static_cast<std::uint8_t>(stands ? 255 : 0), 255};
    }
  }
  auto texture = std::make_shared<platform::Texture>(std::move(map));
  texture->Filter = platform::Filter::Point;
  return texture;
}

// The colour that a part of a picture has on the whole.
static Color AverageOf(const platform::Picture& picture, Vector2 min, Vector2 size) {
  Color sum(0);
  constexpr int Steps = 12;
  for (int y = 0; y < Steps; ++y) {
    for (int x = 0; x < Steps; ++x) {
      const Vector2 at = min + size * (Vector2(x, y) + 0.5f) / static_cast<float>(Steps);
      const Color texel = picture.At(static_cast<int>(at.x), static_cast<int>(at.y)).ToColor();
      sum += Color(Vector3(texel) * texel.a, texel.a);
    }
  }
  return sum.a > 0 ? Color(Vector3(sum) / sum.a, 1) : Color(0);
}

// Ground and block of each look. The pictures are read for this alone, and only once.
struct TileColors {
  Color Ground{0}, Block{0};
};
static const std::vector<TileColors>& ColorsOf(const std::shared_ptr<const Scenery>& scenery) {
  static std::weak_ptr<const Scenery> known;
  static std::vector<TileColors> colors;
  if (known.lock() == scenery) return colors;
  known = scenery;
  colors.clear();
  const auto sheet = platform::Resources::Take<platform::Picture>("Images/world/ground");
  for (const TileLook& tile : scenery->Tiles) {
    TileColors& color = colors.emplace_back();
    if (tile.Ground >= 0 && sheet) {
      const Vector2 field = Vector2(sheet->Width, sheet->Height) / Vector2(8, 4);
      color.Ground = AverageOf(*sheet, Vector2(tile.Ground % 8, 3 - tile.Ground / 8) * field, field);
    }
    const SpriteAsset sprite = tile.RoofTop          ? tile.RoofTop
                               : tile.Top            ? tile.Top
                               : tile.Things.empty() ? nullptr
                                                     : tile.Things[0];
    const auto block = sprite ? platform::Resources::Take<platform::Picture>(sprite->Name) : nullptr;
    if (block) color.Block = AverageOf(*block, Vector2(0), Vector2(block->Width, block->Height));
  }
  return colors;
}

std::shared_ptr<platform::Texture> MakeMapPicture(const vexmoorcore::LevelConfig& level) {
  constexpr int Detail = 4;
  const auto scenery = platform::Resources::Load<Scenery>("Match/Scenery");
  const LevelLook look(level, *scenery);
  const auto& colors = ColorsOf(scenery);
  const auto colorOf = [&](const TileLook* tile) {
    return colors[static_cast<std::size_t>(tile - scenery->Tiles.data())];
  };
  platform::Picture picture(look.Width * Detail, look.Height * Detail);
  for (int y = 0; y < picture.Height; ++y) {
    for (int x = 0; x < picture.Width; ++x) {
      const int tileX = x / Detail, tileY = y / Detail;
      const auto [ground, block] = colorOf(look.GroundAt(tileX, tileY));
      Color color = block.a > 0 ? block : ground;
      if (const TileLook* standing = look.StandingAt(tileX, tileY)) {
        const Vector2 from = (Vector2(x % Detail, y % Detail) + 0.5f) / static_cast<float>(Detail) - 0.5f;
        const Color thing = colorOf(standing).Block;
        if (thing.a > 0 && (standing->Top || glm::length(from) < 0.55f)) color = thing;
      }
      picture.At(x, y) = platform::Texel::Of(color);
    }
  }
  return std::make_shared<platform::Texture>(std::move(picture));
}

void BuildLevel(const vexmoorcore::VornSession& session) {
  Builder(session).Build();
}

}  // namespace nimbrel::vexmoor::gameplay
