#pragma once
#include <memory>

namespace nimbrel::vexmoorcore {
struct QuestConfig;
struct VornConfig;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::servers {

// What matches are made of. The rules must know the ways of bots.
struct GameData {
  std::shared_ptr<const vexmoorcore::VornConfig> Rules;
  std::shared_ptr<const vexmoorcore::QuestConfig> Quests;
};

}  // namespace nimbrel::servers
