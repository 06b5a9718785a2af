/*
 * Turns the JSON texts of data files into configs, and puts level texts into a rules text. Both
 * loaders let ReadMember check the required members and fill a record, then call its Init and hand
 * it out as const. Runtime errors on the way leave as GameDataError, so a caller has one type to
 * catch and never sees a half-filled record.
 */
#include "netplay/GameData.h"

#include "core/Base64.h"
#include "describe/Json.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"

using namespace nimbrel::vexmoorcore;

namespace nimbrel::netplay {

using describe::Json;

namespace {

// The record under the file's one member.
template <class Record>
std::shared_ptr<Record> ReadMember(const std::string& text, const char* member,
                                   std::initializer_list<const char*> required) {
  const Json file = describe::ParseJson(text);
  const auto found = file.is_object() ? file.find(member) : file.end();
  if (found == file.end() || !found->is_object()) throw GameDataError(std::string(member) + " is missing");
  // Null counts as missing. Without Loots the error reads "GameConfig.Loots is missing".
  for (const char* name : required) {
    const auto value = found->find(name);
    if (value == found->end() || value->is_null()) {
      throw GameDataError(std::string(member) + "." + name + " is missing");
    }
  }
  auto record = std::make_shared<Record>();
  describe::ReadJson(*found, *record, member);
  return record;
}

HuxTileContainer ReadLevel(const std::string& encoded) {
  const auto bytes = core::DecodeBase64(encoded);
  if (!bytes) throw GameDataError("not a Base64 text");
  return HuxTileContainer::Deserialize(*bytes);
}

}  // namespace

std::shared_ptr<const VornConfig> LoadVornConfig(const std::string& text, bool generatePathfinding) try {
  const std::shared_ptr<VornConfig> rules = ReadMember<VornConfig>(text, "GameConfig", {"Loots", "Levels"});
  // Goes from the last level to the first: three levels give i = 2, 1, 0, and an empty list skips
  // the loop. Of several broken levels, the error names the one with the highest index.
  for (std::size_t i = rules->Levels.size(); i-- > 0;) {
    LevelConfig& level = rules->Levels[i];
    try {
      level.LevelTiles = ReadLevel(level.LevelEncoded);
    } catch (const std::runtime_error& error) {
      throw GameDataError("Levels[" + std::to_string(i) + "].LevelEncoded: " + error.what());
    }
    level.LevelEncoded = {};
  }
  // Has to wait for the loop, which gives each level its tiles.
  rules->Init(generatePathfinding);
  return rules;
} catch (const std::runtime_error& error) {
  throw GameDataError(error.what());
}

std::shared_ptr<const QuestConfig> LoadQuestConfig(const std::string& text) try {
  const std::shared_ptr<QuestConfig> quests =
      ReadMember<QuestConfig>(text, "questConfig", {"dailyQuests", "onboardingQuests", "dailyGachaQuest"});
  quests->Init();
  return quests;
} catch (const std::runtime_error& error) {
  throw GameDataError(error.what());
}

std::string JoinLevels(const std::string& rulesText, const std::vector<std::string>& levelTexts) try {
  Json rules = describe::ParseJson(rulesText);
  Json levels = Json::array();
  for (const std::string& text : levelTexts) levels.push_back(describe::ParseJson(text));
  // A missing GameConfig raises an error here, while Levels is replaced or added. No level texts
  // give an empty array.
  rules.at("GameConfig")["Levels"] = std::move(levels);
  return rules.dump();
} catch (const std::exception& error) {
  throw GameDataError(error.what());
}

}  // namespace nimbrel::netplay
