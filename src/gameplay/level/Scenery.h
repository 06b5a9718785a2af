#pragma once
#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "engine/vexmoorcore/session/rules/LevelConfig.h"
#include "platform/picture/Sprite.h"

namespace nimbrel::vexmoor::gameplay {

using SpriteAsset = std::shared_ptr<platform::Sprite>;

// How one kind of tile looks, by its name in the map editor.
struct TileLook {
  std::string Name;
  // Its ground: a field of Images/world/ground, counted from the upper left; -1 leaves what is below.
  int Ground = -1;
  // Ground that ends exactly with its tile. Other kinds blend into each other.
  bool IsHard = false;
  bool IsWater = false;
  // A block as large as the tile, whose sides join those of its neighbours: four by four tiles of its top,
  // and four of its side.
  SpriteAsset Top, Front;
  // Natural: its steps are shown as slopes.
  bool IsRock = false;
  // Of the house that has such walls.
  SpriteAsset RoofTop, RoofFront;
  // One of these stands in the middle of the tile. Crates and obstacles: whole, then broken.
  std::vector<SpriteAsset> Things;
  // The same where a row of them leads up the screen, as a fence does; may be left out.
  std::vector<SpriteAsset> ThingsUpwards;
  // How far from the middle, so that many of them make no pattern.
  float Jitter = 0;

  static constexpr auto Fields() {
    using T = TileLook;
    using describe::Field;
    return describe::List(Field("Name", &T::Name), Field("Ground", &T::Ground), Field("Hard", &T::IsHard),
                          Field("Water", &T::IsWater), Field("Top", &T::Top), Field("Front", &T::Front),
                          Field("Rock", &T::IsRock), Field("RoofTop", &T::RoofTop),
                          Field("RoofFront", &T::RoofFront), Field("Things", &T::Things),
                          Field("ThingsUpwards", &T::ThingsUpwards), Field("Jitter", &T::Jitter));
  }
};

// All looks: data/Match/Scenery.json.
struct Scenery {
  std::vector<TileLook> Tiles;

  static constexpr auto Fields() { return describe::List(describe::Field("Tiles", &Scenery::Tiles)); }
};

// What every tile of a level looks like. The painted map tells (data/maps), as far as it agrees with the
// level that is played; elsewhere it is the first look of the tile's kind.
class LevelLook {
 public:
  LevelLook(const vexmoorcore::LevelConfig& level, const Scenery& scenery);

  int Width = 0, Height = 0;
  // Never null, and null where nothing stands. In array coordinates.
  const TileLook* GroundAt(int x, int y) const { return _ground[Index(x, y)]; }
  const TileLook* StandingAt(int x, int y) const { return _standing[Index(x, y)]; }
  // Of a crate or an obstacle; null for a kind without one.
  const TileLook* Find(hux::VornTileType type) const;

 private:
  std::size_t Index(int x, int y) const {
    return static_cast<std::size_t>(std::clamp(y, 0, Height - 1)) * static_cast<std::size_t>(Width) +
           static_cast<std::size_t>(std::clamp(x, 0, Width - 1));
  }
  std::vector<const TileLook*> _ground, _standing;
  std::vector<std::pair<hux::VornTileType, const TileLook*>> _byType;
};

}  // namespace nimbrel::vexmoor::gameplay
