#pragma once
#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/vexmoorcore/session/rules/VornConfig.h"

// How matches of bots go, over many of them.
namespace nimbrel::balance {

struct AnimalFigures {
  int Played = 0;
  int Won = 0;
};

struct MatchFigures {
  std::vector<int> Lengths;      // in frames, sorted
  std::vector<int> EndedInStep;  // how many matches ended in each step of the storm
  std::vector<int> DeathsByMinute;
  std::map<std::string, int> Deaths;     // by what caused them: "players", or the source's name
  std::map<int, AnimalFigures> Animals;  // by id
  std::vector<AnimalFigures> Levels;     // by the animal's level
};

// Plays so many matches on all cores, on all maps of the mode in turn, from seed 1 on.
MatchFigures PlayMatches(std::shared_ptr<const vexmoorcore::VornConfig> rules, int gameMode, int matches);

}  // namespace nimbrel::balance
