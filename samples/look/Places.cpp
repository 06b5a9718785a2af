// The match at places worth seeing: scripts/match-pictures keeps pictures of them.
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/match/ShownMatch.h"
#include "practice/PracticeMatch.h"
#include "samples/look/Example.h"
#include "samples/look/MatchExamples.h"

namespace nimbrel::vexmoor::look {

// The host has the last word on where everybody is.
vexmoorcore::VornSession& Host() {
  return *platform::Node::FindComponent<practice::PracticeMatch>()->GetHostSession();
}
vexmoorcore::VornPlayer& Self() {
  return *Host().GetPlayer(gameplay::ShownMatch::LocalPlayerId);
}
void Wait(int frames) {
  for (int i = 0; i < frames; ++i) PassFrame();
}
void Hold(const vexmoorcore::VornInput& held, int frames) {
  gameplay::MatchControls::Autopilot = [held](auto&, vexmoorcore::VornInput& input) {
    const auto frame = input.Frame;
    input = held;
    input.Frame = frame;
  };
  Wait(frames);
}

namespace {

using hux::FixedMath;
using hux::Vector2D;
using hux::VornTileType;

// When everything that is said at the start has gone.
void Begin() {
  BegunMatch();
  Wait(32 * 7);
}
// Until the camera is there, too.
void Stand(const Vector2D& place) {
  for (int i = 0; i < 60; ++i) {
    Self().GetCurrentState().Position = place;
    PassFrame();
  }
}

// The nearest tile to the middle of the level that pleases.
template <class Pleases>
Vector2D FindTile(const Pleases& pleases) {
  const hux::HuxTileContainer& tiles = Host().GetLevelConfig().LevelTiles;
  Vector2D best;
  std::int64_t nearest = INT64_MAX;
  for (int y = -tiles.HalfHeight + 20; y < tiles.HalfHeight - 20; ++y) {
    for (int x = -tiles.HalfWidth + 20; x < tiles.HalfWidth - 20; ++x) {
      const std::int64_t distance = std::int64_t(x) * x + std::int64_t(y) * y;
      if (distance >= nearest || !pleases(tiles, x, y)) continue;
      nearest = distance;
      best = Vector2D::TileCenter(x, y);
    }
  }
  return best;
}
VornTileType TypeAt(const hux::HuxTileContainer& tiles, int x, int y) {
  const Vector2D center = Vector2D::TileCenter(x, y);
  return tiles.GetTileTypeAtWorld(center.X, center.Y);
}

}  // namespace

void StandOnOpenGround() {
  Begin();
  Hold({}, 1);
  Stand(FindTile([](const auto& tiles, int x, int y) {
    for (int dx = -5; dx <= 5; ++dx) {
      for (int dy = -3; dy <= 1; ++dy) {
        if (tiles.GetTileCollisionData(x + dx, y + dy) != hux::HuxTileCollision::None ||
            tiles.GetBushAtWorld(FixedMath::Create(x + dx), FixedMath::Create(y + dy)) ||
            TypeAt(tiles, x + dx, y + dy) != TypeAt(tiles, x, y))
          return false;
      }
    }
    return TypeAt(tiles, x, y) != VornTileType::DeepWater &&
           TypeAt(tiles, x, y) != VornTileType::ShallowWater;
  }));
}

namespace {

void Fight() {
  Begin();
  const Vector2D middle = Self().GetCurrentState().Position;
  for (int i = 0; i < 26; ++i) {
    for (vexmoorcore::VornPlayer* player : Host().GetAllPlayers()) {
      vexmoorcore::VornPlayerState& state = player->GetCurrentState();
      state.Health = Host().GetConfig().MaxHealth * (2 + player->GetId() % 3) / 5;
      if (i == 0 && player != &Self())
        state.Position =
            middle + Vector2D::FromDoubles(player->GetId() % 4 * 1.8 - 2.7, player->GetId() / 4 * 1.7 - 1.7);
    }
    PassFrame();
  }
}
// Both mates would rather be somewhere else.
void Pings() {
  Fight();
  const gameplay::ShownMatch& match = gameplay::Match();
  const auto here = Self().GetCurrentState().Position;
  int way = 1;
  for (vexmoorcore::VornPlayer* mate : gameplay::ShownMatch::CachedLocalTeamPlayers) {
    if (mate == match.GetLocalMainPlayer()) continue;
    const int color = gameplay::ShownMatch::GetTeamColorIndex(mate->GetMyTeamMemberIndex());
    gameplay::Displays().Map->CreatePingAtMap(*mate, match.SpriteMapper->GetTeamMateColor(color, false),
                                              FixedMath::ToInt(here.X) + 12 * way,
                                              FixedMath::ToInt(here.Y) - 30 - 20 * way);
    way = -way;
  }
}
// One of each rarity, the rarest on the right, and what lies there by twos.
void Loot() {
  StandOnOpenGround();
  using Type = vexmoorcore::VornLootType;
  constexpr int rows[][5] = {
      {Type::CommonDaggers, Type::Sword, Type::Spear, Type::Greatsword, Type::ScarabDaggers},
      {Type::Bow, Type::Bomb, Type::Magnet, Type::Blink, Type::HealingTotem},
      {Type::Bow, Type::Bomb, Type::HeartPotion, Type::ShieldPotion, Type::EventKey}};
  for (int row = 0; row < 3; ++row) {
    for (int i = 0; i < 5; ++i) {
      const Vector2D place =
          Self().GetCurrentState().Position + Vector2D::FromDoubles(i * 2.2 - 4.4, -2.2 * row - 1.6);
      vexmoorcore::LootState loot(place, rows[row][i], row < 2 ? 1 : 2);
      Host().CreateLoot(loot, 0, 0, true);
    }
  }
  Wait(60);
}
void Shore() {
  Begin();
  Stand(FindTile([](const auto& tiles, int x, int y) {
    const auto isWater = [&](int dx) { return TypeAt(tiles, x + dx, y) == VornTileType::DeepWater; };
    const auto isFree = [&](int dx) {
      return !isWater(dx) && tiles.GetTileCollisionData(x + dx, y) == hux::HuxTileCollision::None;
    };
    return isFree(0) && isFree(-1) && isFree(-2) && isWater(3) && isWater(4) && isWater(5);
  }));
}
void House() {
  Begin();
  const auto& houses = Host().GetLevelConfig().LevelTiles.HouseTileGroup.GetAllGroups();
  const Vector2D* const door = houses.front().GetDoorGroups().front().GetLowestYCoordinate();
  const auto& tiles = Host().GetLevelConfig().LevelTiles;
  // Before it, then roofs are seen as well.
  Stand(Vector2D::TileCenter(FixedMath::ToInt(door->X) - tiles.HalfWidth,
                             FixedMath::ToInt(door->Y) - tiles.HalfHeight - 2));
}
// Somebody at every place of a house.
void FullHouse(bool isInside) {
  House();
  Hold({}, 1);
  const auto& tiles = Host().GetLevelConfig().LevelTiles;
  std::vector<Vector2D> places;
  for (const Vector2D& tile : tiles.HouseTileGroup.GetAllGroups().front().GetAllCoordinates()) {
    const int x = FixedMath::ToInt(tile.X) - tiles.HalfWidth, y = FixedMath::ToInt(tile.Y) - tiles.HalfHeight;
    if (tiles.GetTileCollisionData(x, y) == hux::HuxTileCollision::None)
      places.push_back(Vector2D::TileCenter(x, y));
  }
  const Vector2D own = isInside ? places[places.size() / 2] : Self().GetCurrentState().Position;
  for (vexmoorcore::VornPlayer* player : Host().GetAllPlayers()) player->RemoveBotController();
  for (int i = 0; i < 60; ++i) {
    std::size_t next = 0;
    for (vexmoorcore::VornPlayer* player : Host().GetAllPlayers()) {
      player->GetCurrentState().Position = player == &Self() ? own : places[next++ % places.size()];
      player->GetCurrentState().Health = Host().GetConfig().MaxHealth;
    }
    PassFrame();
  }
}
void Bush() {
  Begin();
  // A bot would leave it at once.
  Hold({}, 1);
  Stand(FindTile([](const auto& tiles, int x, int y) {
    const Vector2D center = Vector2D::TileCenter(x, y);
    const auto* const bush = tiles.GetBushAtWorld(center.X, center.Y);
    return bush && bush->GetAllCoordinates().size() > 6;
  }));
}
void Shrine() {
  Begin();
  const vexmoorcore::LevelConfig& level = Host().GetLevelConfig();
  const auto& shrines = level.ShrineConfigs.empty() ? level.KeyShrineConfigs : level.ShrineConfigs;
  Stand(shrines.at(0).ShrineCenter + Vector2D::FromDoubles(0.5, -3.5));
}
void Storm() {
  Begin();
  Wait(32 * 40);
  const auto& state = Host().GetStorm()->GetCurrentState();
  Stand(Vector2D(state.CenterX - state.Radius + 3 * FixedMath::One, state.CenterY));
}

const Example all[] = {
    Example("ingame/fight", BeginTeamMatch, Fight),
    Example("ingame/pings", BeginTeamMatch, Pings),
    Example("ingame/loot", BeginTeamMatch, Loot),
    Example("ingame/houses", BeginTeamMatch, House),
    Example("ingame/full-house", BeginTeamMatch, [] { FullHouse(false); }),
    Example("ingame/in-full-house", BeginTeamMatch, [] { FullHouse(true); }),
    Example("ingame/shore", BeginTeamMatch, Shore),
    Example("ingame/bush", BeginTeamMatch, Bush),
    Example("ingame/shrine", BeginTeamMatch, Shrine),
    Example("ingame/storm", BeginTeamMatch, Storm),
    Example("ingame/desert-fight", BeginDesertMatch, Fight),
    Example("ingame/desert-loot", BeginDesertMatch, Loot),
    Example("ingame/desert-houses", BeginDesertMatch, House),
    Example("ingame/desert-shore", BeginDesertMatch, Shore),
    Example("ingame/desert-bush", BeginDesertMatch, Bush),
    Example("ingame/desert-shrine", BeginDesertMatch, Shrine),
    Example("ingame/desert-storm", BeginDesertMatch, Storm),
};

}  // namespace
}  // namespace nimbrel::vexmoor::look
