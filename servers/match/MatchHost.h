#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "describe/Hash.h"
#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "servers/match/PlayerBook.h"

namespace nimbrel::servers {

// Who takes part in a match, in the order of their ids: team by team, as many to each as the mode has. Drawn
// from the seed, but not with the match's own generator.
std::vector<vexmoorcore::VornPlayerInfo> CreateLobby(const vexmoorcore::VornConfig& rules,
                                                     const vexmoorcore::LevelConfig& level, int gameMode,
                                                     std::int64_t seed);

// The server's side of one match: makes the session with its players and its world, and keeps it going. It
// knows nothing of connections or clocks; who has those reads and writes the session between the frames.
//
//   MatchHost match(rules, quests, level, gameMode, seed, lobby);
//   while (!match.IsOver()) {
//     match.Step();
//     // The events of this frame stand in GetSession().GetAllServerEvents() until the next one.
//   }
//
// Everybody is played by a bot until somebody says otherwise.
class MatchHost {
 public:
  // `level` belongs to the rules. Quests stand beside their players; there may be fewer of them.
  MatchHost(std::shared_ptr<const vexmoorcore::VornConfig> rules,
            std::shared_ptr<const vexmoorcore::QuestConfig> questConfig,
            const vexmoorcore::LevelConfig& level, int gameMode, std::int64_t seed,
            const std::vector<vexmoorcore::VornPlayerInfo>& lobby,
            const std::vector<PlayerQuests>& quests = {});

  vexmoorcore::VornSession& GetSession() { return *_session; }
  const vexmoorcore::VornSession& GetSession() const { return *_session; }
  const vexmoorcore::VornConfig& GetRules() const { return *_rules; }

  // One frame of 1/30 s.
  void Step();
  bool IsOver() const { return !_session->ShouldUpdateSession(); }

 private:
  std::shared_ptr<const vexmoorcore::VornConfig> _rules;
  std::shared_ptr<const vexmoorcore::QuestConfig> _quests;
  std::unique_ptr<vexmoorcore::VornSession> _session;
};

}  // namespace nimbrel::servers
