/*
 * Makes two textures from the looks of a level. The ground map holds codes for a material, one
 * texel for each tile, while the map picture holds real colours, the averages of the pictures that
 * the looks refer to. Those averages are kept for the scenery used last, in statics without a
 * lock, so calls for a map picture have to come one at a time.
 */
#include "gameplay/level/MapPicture.h"

#include "platform/device/Resources.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

std::shared_ptr<platform::Texture> MakeGroundMap(const LevelLook& look) {
  platform::Picture map(look.Width, look.Height);
  for (int y = 0; y < look.Height; ++y) {
    for (int x = 0; x < look.Width; ++x) {
      const TileLook& ground = *look.GroundAt(x, y);
      const TileLook* standing = look.StandingAt(x, y);
      const bool stands = ground.Top || (standing && (standing->Top || !standing->Things.empty()));
      // Red is the field times 8, so field 5 becomes 40 and the last of the 32 fields 248, which
      // still fits a byte. Hard wins over water if a look is both.
      map.At(x, y) = {static_cast<std::uint8_t>(ground.Ground * 8),
                      static_cast<std::uint8_t>(ground.IsHard    ? 255
                                                : ground.IsWater ? 128
                                                                 : 0),
                      static_cast<std::uint8_t>(stands ? 255 : 0), 255};
    }
  }
  auto texture = std::make_shared<platform::Texture>(std::move(map));
  // The texels are codes: a blend of fields 5 and 9 would point to a field that is in neither
  // tile.
  texture->Filter = platform::Filter::Point;
  return texture;
}

// The colour that a part of a picture has on the whole.
static Color AverageOf(const platform::Picture& picture, Vector2 min, Vector2 size) {
  Color sum(0);
  // Takes 12 by 12 samples from the middles of equal cells: on a width of 120 they are at 5, 15
  // and so on up to 115.
  constexpr int Steps = 12;
  for (int y = 0; y < Steps; ++y) {
    for (int x = 0; x < Steps; ++x) {
      const Vector2 at = min + size * (Vector2(x, y) + 0.5f) / static_cast<float>(Steps);
      const Color texel = picture.At(static_cast<int>(at.x), static_cast<int>(at.y)).ToColor();
      // Weighted by alpha, so clear texels don't tinge the result. If all samples are clear, the
      // result has alpha 0, which callers read as no colour.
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
  // Weak, so the cache doesn't keep a scenery alive. Once that one is gone, lock() gives null, and
  // the next scenery fills the colours anew.
  static std::weak_ptr<const Scenery> known;
  static std::vector<TileColors> colors;
  if (known.lock() == scenery) return colors;
  known = scenery;
  colors.clear();
  const auto sheet = platform::Resources::Take<platform::Picture>("Images/world/ground");
  for (const TileLook& tile : scenery->Tiles) {
    // One entry for each tile, even without pictures, since the colours are found by the tile's
    // index.
    TileColors& color = colors.emplace_back();
    if (tile.Ground >= 0 && sheet) {
      const Vector2 field = Vector2(sheet->Width, sheet->Height) / Vector2(8, 4);
      // Fields count from the upper left, but the picture's rows from the bottom. Field 10 is
      // column 2 of the second row, so it starts at 2 fields across and 2 up.
      color.Ground = AverageOf(*sheet, Vector2(tile.Ground % 8, 3 - tile.Ground / 8) * field, field);
    }
    // What is seen from above comes first: the roof hides the wall below it.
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
    // The index is the distance from the first tile. This works only because look was built from
    // this same scenery.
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

}  // namespace nimbrel::vexmoor::gameplay
