/*
 * Turns a session's level into scene nodes. One short-lived Builder finds the look of each tile,
 * then lets TileShapes put quads into renderers, one part of the level after another. What covers
 * what is settled by sorting layers and by an order taken from a tile's world y, not by the order
 * of these calls. Loops run in array coordinates, counted from the lower left corner; ToWorld
 * leads from there to the scene, while the special tile types are asked for with coordinates
 * counted from the middle of the map. Loot crates and breakable things come from the session's
 * entities instead of the tiles.
 */
#include "gameplay/level/LevelBuilder.h"

#include <map>

#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/level/MapPicture.h"
#include "gameplay/level/TileShapes.h"
#include "gameplay/match/AmbientSounds.h"
#include "gameplay/visuals/LevelVisualizers.h"
#include "gameplay/visuals/ShrineVisualizers.h"
#include "platform/device/Resources.h"
#include "platform/draw/Painter.h"
#include "platform/loading/SceneFiles.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using hux::HouseTileGroup;
using hux::VornTileType;

// Tiles in one renderer of a row. A level 70 wide has up to three for each row: columns 0 to 29,
// 30 to 59 and 60 to 69.
constexpr int ChunkWidth = 30;
// Inside a house one sees over the walls.
constexpr float HeightIndoors = 0.5f;

// Puts everything of a level into its scene; what it looks like is the business of TileShapes.
class Builder {
 public:
  // Each initializer uses the ones before it: the look needs level and scenery, the shapes need
  // tiles and look. Members are set up in the order of their declaration, so that order must stay
  // the same.
  explicit Builder(const vexmoorcore::VornSession& session)
      : _session(session),
        _level(session.GetLevelConfig()),
        _tiles(_level.LevelTiles),
        _scenery(platform::Resources::Load<Scenery>("Match/Scenery")),
        _look(_level, *_scenery),
        _shapes(_tiles, _look),
        _root(Node::Make("Level")) {}

  // The key shrines get a node without a parent, so they stand beside "Level" and not under it.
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
  // The position given here doesn't move what is drawn: quads carry world coordinates of their
  // own. A caller must therefore add them in world space, not relative to the node.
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
    // A copy, since the map and the area set on it belong to this level alone.
    auto material = platform::Resources::Load<platform::Material>("Materials/Match/Ground")->Copy();
    material->SetTexture("_Tiles", MakeGroundMap(_look));
    const Vector2 origin = _shapes.ToWorld(0, 0), size(_look.Width, _look.Height);
    // Origin in the first two components, size in the last two. It is the area of the map itself,
    // without the margin that the quad gets below.
    material->SetVector("_Area", Color(origin, size));
    ground.Material = material;
    // The sea goes on beyond the map.
    constexpr float Beyond = 30;
    // A map of 60 by 60 gets a sheet of 120 by 120. The texture coordinates run from 0 to 1 over
    // this larger sheet, so they don't tell the tile; position and _Area do.
    const Vector2 min = origin - Beyond, max = origin + size + Beyond;
    ground.Add({{min, Vector2(max.x, min.y), max, Vector2(min.x, max.y)},
                {Vector2(0), Vector2(1, 0), Vector2(1), Vector2(0, 1)},
                {Color(1), Color(1), Color(1), Color(1)},
                material->MainTexture()});
  }

  // --- Outside: one renderer for each row and thirty tiles, covered by whoever stands below it
  void AddRows() {
    const auto material = platform::Resources::Load<platform::Material>("Materials/Match/SilhouetteMaterial");
    for (int y = _look.Height - 1; y >= 0; --y) {
      for (int start = 0; start < _look.Width; start += ChunkWidth) {
        // Made at the first tile that has something to draw, so a stretch of bare ground leaves no
        // node behind.
        SceneryRenderer* row = nullptr;
        const int end = std::min(start + ChunkWidth, _look.Width);
        for (int x = start; x < end; ++x) {
          // Tiles of houses are drawn by AddHouse.
          if (_shapes.HouseAt(x, y)) continue;
          const TileLook* block = _shapes.BlockAt(x, y);
          const TileLook* standing = _look.StandingAt(x, y);
          // Asked for only where no block stands: a free tile may have to show the corners of the
          // rock next to it.
          const TileLook* rock = block ? nullptr : _shapes.RockBeside(x, y);
          const bool hasThing = standing && !standing->Things.empty() && !IsDynamic(x, y);
          if (!block && !rock && !hasThing) continue;
          if (!row) {
            // The x is that of the first tile drawn, but the order depends on y alone, so it holds
            // for the whole stretch. The half leads to the middle of the tile.
            row = &AddRenderer(_root, "Row", _shapes.ToWorld(x, y) + 0.5f, SortingLayer::Player,
                               GetSortingOrderBasedOnY(_shapes.ToWorld(x, y).y + 0.5f));
            row->Material = material;
          }
          // Null where there is only a thing. That does no harm, as belongs is handed on only
          // together with a block or a rock.
          const TileLook* solid = block ? block : rock;
          const auto belongs = [&](int ox, int oy) {
            return _shapes.IsLike(*solid, ox, oy) && !_shapes.HouseAt(ox, oy);
          };
          // Not part of the choice below: a tree beside a rock gets both, the corners first. A
          // block, however, hides a thing on the same tile.
          if (rock) _shapes.AddRockCorners(*row, x, y, *rock, belongs);
          if (block && block->IsRock) {
            _shapes.AddRock(*row, x, y, *block, belongs);
          } else if (block) {
            _shapes.AddBlock(*row, x, y, *block, TileShapes::HeightOf(*block), belongs);
          } else if (hasThing) {
            _shapes.AddThing(*row, x, y, *standing);
          }
        }
      }
    }
  }
  // Crates, doors, bushes and what can be broken have visuals of their own.
  bool IsDynamic(int x, int y) const {
    // The special types are counted from the middle of the map: with a HalfWidth of 30, column 0
    // is asked for as -30.
    const VornTileType type = _tiles.GetSpecialTileTypeData(x - _tiles.HalfWidth, y - _tiles.HalfHeight);
    return type == VornTileType::Bush || type == VornTileType::HouseDoor || type == VornTileType::Breakable ||
           type == VornTileType::BreakableTough || hux::IsLootCrateTile(type);
  }

  // --- Houses: a roof for those outside; walls, furniture and a mask for those within
  void AddHouse(const HouseTileGroup& house) {
    // Highest row first, so begin() is the row at the back. The house must have at least one tile,
    // as its node is placed by the first one of that row.
    std::map<int, std::vector<int>, std::greater<>> rows;
    const TileLook* walls = nullptr;
    for (const hux::Vector2D& tile : house.GetAllCoordinates()) {
      const int x = hux::FixedMath::ToInt(tile.X), y = hux::FixedMath::ToInt(tile.Y);
      rows[y].push_back(x);
      // The first ground with a RoofTop decides for the whole house. If there is none, the house
      // gets no roof renderers, but still its inside and its mask.
      if (const TileLook* look = _look.GroundAt(x, y); !walls && look->RoofTop) walls = look;
    }
    // Compares addresses, so house has to be the very group that HouseAt gives, not a copy. A
    // house next door counts as outside.
    const auto isHouse = [&](int x, int y) { return _shapes.HouseAt(x, y) == &house; };
    const RoofShape shape(house);
    const auto material = platform::Resources::Load<platform::Material>("Materials/Match/SilhouetteMaterial");
    const int mask = platform::LayerNumber("HouseFloor");
    Node& home = Node::Make("House", &_root);
    home.SetPosition(Vector3(_shapes.ToWorld(rows.begin()->second.front(), rows.begin()->first) + 0.5f, 0));
    auto& visual = home.Add<HouseRoofVisualizer>();
    visual.Roof = &Node::Make("Roof", &home);
    visual.Mask = &Node::Make("Mask", &home);
    for (const auto& [y, columns] : rows) {
      const Vector2 at = _shapes.ToWorld(columns.front(), y) + 0.5f;
      const int order = GetSortingOrderBasedOnY(at.y);
      // The inside hangs from the level, while floor and roof hang from the two nodes that the
      // visualizer was given. Inside and roof of a row share one order, so people are sorted
      // against both in the same way.
      SceneryRenderer& inside = AddRenderer(_root, "Inside", at, SortingLayer::Player, order);
      SceneryRenderer& floor = AddRenderer(*visual.Mask, "Floor", at, SortingLayer::Default, 0);
      floor.Owner().Layer = mask;
      SceneryRenderer* roof = nullptr;
      if (walls) {
        roof = &AddRenderer(*visual.Roof, "Roof", at, SortingLayer::Player, order);
        roof->Material = material;
      }
      for (const int x : columns) {
        const TileLook* block = _shapes.BlockAt(x, y);
        const TileLook* standing = _look.StandingAt(x, y);
        if (block) {
          // Joins blocks of this house only; the same wall in a house next door keeps its own
          // side.
          const auto belongs = [&](int ox, int oy) {
            return _shapes.IsLike(*block, ox, oy) && isHouse(ox, oy);
          };
          _shapes.AddBlock(inside, x, y, *block, HeightIndoors, belongs);
        } else if (standing && !standing->Things.empty() && !IsDynamic(x, y)) {
          _shapes.AddThing(inside, x, y, *standing);
        }
        if (roof) _shapes.AddRoof(*roof, x, y, *walls, shape, house);
        // Where the house ends towards the back, the mask reaches up by the height of the wall
        // seen from within. A tile whose lower edge is at 4 is covered up to 5.5 there, and up to
        // 5 where another tile of the house follows.
        const Vector2 min = _shapes.ToWorld(x, y),
                      max = min + Vector2(1, 1 + (isHouse(x, y + 1) ? 0 : HeightIndoors));
        floor.Add({{min, Vector2(max.x, min.y), max, Vector2(min.x, max.y)},
                   {Vector2(0), Vector2(0), Vector2(0), Vector2(0)},
                   {Color(1), Color(1), Color(1), Color(1)},
                   platform::Painter::White()});
      }
    }
    AddDoors(house);
  }

  // A door is placed by its lowest row. The roof and inside of that row must have the plain order
  // of the row, since the leaf is put just one above it.
  void AddDoors(const HouseTileGroup& house) {
    for (const hux::HuxTileGroup& door : house.GetDoorGroups()) {
      const hux::Vector2D* lowest = door.GetLowestYCoordinate();
      if (!lowest) continue;
      const int x = hux::FixedMath::ToInt(lowest->X), y = hux::FixedMath::ToInt(lowest->Y);
      // Counts the door's tiles in its lowest row. Two side by side make 2 and get the double
      // door; two above each other make 1 and get the single one.
      const auto width = std::ranges::count(door.GetAllCoordinates(), lowest->Y, &hux::Vector2D::Y);
      // Half the width from the left edge of the lowest tile: for columns 5 and 6 that is the seam
      // between them, as long as the lowest coordinate is the left one of its row.
      Node& node = Place(width > 1 ? "Match/HouseDoubleDoor" : "Match/HouseDoor", _root,
                         _shapes.ToWorld(x, y) + Vector2(static_cast<float>(width) / 2, 0.02f));
      SpriteRenderer& leaf = *node.Get<HouseDoorVisualizer>()->Door;
      leaf.SortingOrder = GetSortingOrderBasedOnY(_shapes.ToWorld(x, y).y + 0.5f) + 1;
      // One that doesn't lead down the screen is behind the house: it is heard, and lets light in.
      if (_shapes.HouseAt(x, y - 1)) leaf.Owner().Destroy();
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
        // Asks the level that is played, so a look with things that belongs to another kind of
        // tile is left to the other steps.
        if (_tiles.GetSpecialTileTypeData(x - _tiles.HalfWidth, y - _tiles.HalfHeight) != VornTileType::Bush)
          continue;
        Node& node = Node::Make("Bush", &_root);
        node.SetPosition(Vector3(_shapes.ToWorld(x, y) + Vector2(0.5f, 0.3f), 0));
        auto& renderer = node.Add<SpriteRenderer>();
        const auto count = static_cast<float>(look->Things.size());
        // With three pictures a chance of 0.7 gives 2.1 and so the last one, index 2. The limit is
        // for a chance of 1, which would give index 3.
        renderer.Sprite = look->Things[std::min(static_cast<std::size_t>(TileShapes::Chance(x, y, 0) * count),
                                                look->Things.size() - 1)];
        renderer.FlipX = TileShapes::Chance(x, y, 4) > 0.5f;
        renderer.StandsStill = true;
        renderer.SortingLayer = SortingLayer::Player;
        // Who stands in it is behind it.
        renderer.SortingOrder = GetSortingOrderBasedOnY(_shapes.ToWorld(x, y).y) + 1;
      }
    }
  }

  // --- What this match has put there
  void AddBreakables() {
    // Loot by the exact place of its node. Fixed numbers compare exactly, so an entity finds its
    // crate only if it stands precisely there. If two nodes share a place, the later one counts,
    // and Low comes last.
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
      // A container without a node at its place looks like a random crate. Other breakables take
      // the type of their tile; their place is already counted from the middle of the map, so no
      // half is subtracted.
      const VornTileType type = isCrate ? (crate == crates.end() ? VornTileType::CrateRandom : crate->second)
                                        : _tiles.GetSpecialTileTypeData(hux::FixedMath::ToInt(place.X),
                                                                        hux::FixedMath::ToInt(place.Y));
      const TileLook* look = _look.Find(type);
      // Without a look for its type the entity gets no node at all.
      if (!look || look->Things.empty()) continue;
      const char* const path = isCrate                                ? "Match/Crate"
                               : type == VornTileType::BreakableTough ? "Match/Rubble"
                                                                      : "Match/Obstacle";
      // The picture is set a little lower than the entity, but the order below uses the true
      // place.
      Node& node = Place(path, _root, MathUtil::ToVector2(place) - Vector2(0, 0.2f));
      auto* visual = node.Get<BreakableVisualizer>();
      // A look with a single picture shows the same one whole and broken.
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
      // The template sets the number of pads. With four pads and three points, the first three are
      // placed and the fourth is switched off; points beyond the last pad get none.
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
    // Looks at each third tile in both directions, 400 of them on a map of 60 by 60, and counts by
    // the name of the ground. Other names count for neither side, and a tie means forest.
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
  // Sounds are optional: without the AmbientSounds object or the area for the theme, the level is
  // built without them. The area covers the map only, not the sea around it.
  void AddSounds() {
    AmbientSounds* sounds = AmbientSounds::Instance.Get();
    if (!sounds) return;
    const auto& areas = GetTheme() == VornTheme::Desert ? sounds->desertSoundAreas : sounds->forestSoundAreas;
    if (!areas) return;
    const Vector2 min = _shapes.ToWorld(0, 0), max = _shapes.ToWorld(_look.Width, _look.Height);
    areas->Add<platform::PolygonArea>().Points = {min, {max.x, min.y}, max, {min.x, max.y}};
  }

  const vexmoorcore::VornSession& _session;
  const vexmoorcore::LevelConfig& _level;
  const hux::HuxTileContainer& _tiles;
  // The looks are pointers into this scenery's tiles, so it has to be held as long as _look and
  // _shapes are used.
  std::shared_ptr<const Scenery> _scenery;
  LevelLook _look;
  TileShapes _shapes;
  Node& _root;
};

}  // namespace

// The builder lives for this call only, the nodes stay. The session is just borrowed.
void BuildLevel(const vexmoorcore::VornSession& session) {
  Builder(session).Build();
}

}  // namespace nimbrel::vexmoor::gameplay
