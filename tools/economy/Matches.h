#pragma once
#include <map>
#include <memory>
#include <vector>

#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"

namespace nimbrel::economy {

// What matches of bots bring: how far one takes a player with each quest.
class Matches {
 public:
  using Definition = vexmoorcore::Quest::Definition;

  Matches(const vexmoorcore::VornConfig& rules, const vexmoorcore::QuestConfig& quests,
          int matchesOfEachMode);

  // One player's match.
  struct Played {
    bool IsWon = false;
    int Knockouts = 0;
    std::map<int, int> Progress;  // by quest
  };
  std::vector<Played> Solo, Team;
  double Minutes = 0;  // of a match

  // How many matches each quest takes: in both modes, for everybody and for those with three knockouts or
  // more.
  void Print() const;

 private:
  void Play(const vexmoorcore::VornConfig& rules, const vexmoorcore::QuestConfig& quests, bool isSolo,
            int matches);

  std::vector<Definition> _quests;
};

}  // namespace nimbrel::economy
