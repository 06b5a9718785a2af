#pragma once
#include <optional>
#include <vector>

#include "engine/vexmoorcore/entity/VornLoot.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "support/TestRules.h"

namespace nimbrel::tests {

// The test rules with this map, on which nothing lies around.
inline std::shared_ptr<const VornConfig> RulesWithMap(std::initializer_list<std::string_view> rows) {
  return TestRules([&](VornConfig& rules) {
    LevelConfig& level = rules.Levels[0];
    level.LevelTiles = TileMap(rows);
    level.LootNodes = {};
    level.KeyShrineConfigs.clear();
  });
}

// A match whose players the test steers frame by frame and looks into:
//
//   TestMatch match({0, 1});                              // player 0 of team 0 against player 1 of team 1
//   match.Place(1, 1.5, 0);
//   match.Hold(0, {.PrimaryAttackButton = true});
//   match.Through(99);                                    // frames 0 to 99 have passed
//   match.Hold(0, {});                                    // let go in frame 100
//   match.Through(105);
//   EXPECT_EQ(match.State(1).Health, 9);
//
// Everybody stands still until told otherwise, in a row through the free middle of the map, and can be hurt
// from the start. The world is there, but no mobs: add them with Session->SetupServerSidedEntities().
class TestMatch {
 public:
  enum Side { Server, Client };

  explicit TestMatch(const std::vector<int>& teams, std::shared_ptr<const VornConfig> rules = TestRules(),
                     Side side = Server, int gameMode = VornConfig::GameModeVornTeam)
      : Rules(std::move(rules)),
        Session(VornSession::CreateSession(1, side == Server, *Rules, &Rules->Levels[0], gameMode, Quests)),
        _held(teams.size(), VornInput()) {
    for (const int team : teams) {
      VornPlayerInfo info;
      info.Team = team;
      info.SpawnPosition = Vector2D::Tiles(2 * static_cast<int>(Session->GetAllPlayers().size()) - 4, -1);
      VornPlayer& player = Session->CreatePlayer({info});
      player.GetCurrentState().InvulnerableTimer = 0;
    }
    Session->SetupWorld();
    if (side == Client) {
      Player(0).LocalPlayer = true;
      Session->SetClientMainPlayer(Player(0));
    }
  }

  VornPlayer& Player(int id) { return *Session->GetAllPlayers()[static_cast<std::size_t>(id)]; }
  VornPlayerState& State(int player) { return Player(player).GetCurrentState(); }
  void Place(int player, double x, double y) { State(player).Position = Vector2D::FromDoubles(x, y); }

  // The player's controls from the next frame on. Without any (nullopt), nothing more is heard of the player.
  void Hold(int player, std::optional<VornInput> input) { _held[static_cast<std::size_t>(player)] = input; }

  void Run(int frames = 1) {
    for (; frames > 0; --frames) {
      const int frame = Session->GetFrameCounter();
      for (std::size_t i = 0; i < _held.size(); ++i) {
        if (!_held[i]) continue;
        _held[i]->Frame = static_cast<std::int16_t>(frame);
        Player(static_cast<int>(i)).AddInput(*_held[i], false, frame);
      }
      Session->FixedUpdate(0, false);
    }
  }
  // Runs until this frame has been simulated.
  void Through(int frame) { Run(frame + 1 - Session->GetFrameCounter()); }

  // Server: something on the ground, old enough to be picked up.
  VornLoot& Drop(int item, int count, double x, double y) {
    LootState loot(Vector2D::FromDoubles(x, y), item, count);
    loot.SpawnTime = VornLoot::SpawnTimeRequired;
    return *Session->CreateLoot(loot, 0, 0, true);
  }

  // The events of one kind since the match began, or since Session->ClearAllServerEvents().
  template <class Event>
  std::vector<Event> Events() const {
    std::vector<Event> events;
    for (const VornEvent& event : Session->GetAllServerEvents()) {
      if (const auto* match = std::get_if<Event>(&event)) events.push_back(*match);
    }
    return events;
  }

  const std::shared_ptr<const VornConfig> Rules;
  const QuestConfig Quests;
  const std::unique_ptr<VornSession> Session;

 private:
  std::vector<std::optional<VornInput>> _held;
};

}  // namespace nimbrel::tests
