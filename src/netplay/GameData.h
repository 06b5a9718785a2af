#pragma once
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

namespace nimbrel::vexmoorcore {
struct QuestConfig;
struct VornConfig;
}  // namespace nimbrel::vexmoorcore

// From the texts of the game's data files to what a match works with. The texts may be downloaded ones: a
// file that is malformed, cut or contradicts itself raises a GameDataError, and nothing of it remains.
namespace nimbrel::netplay {

// What is wrong with a file, and where: "GameConfig.Loots[3].Id: expected a whole number".
class GameDataError : public std::runtime_error {
  using std::runtime_error::runtime_error;
};

// The match rules, ready for any number of matches on any threads. Bots need the paths; a client that only
// takes part in matches doesn't.
std::shared_ptr<const vexmoorcore::VornConfig> LoadVornConfig(const std::string& text,
                                                              bool generatePathfinding = false);

std::shared_ptr<const vexmoorcore::QuestConfig> LoadQuestConfig(const std::string& text);

// The rules file as it is released: with the levels, each of them the text of one level record, in place of
// those that the rules text has.
std::string JoinLevels(const std::string& rulesText, const std::vector<std::string>& levelTexts);

}  // namespace nimbrel::netplay
