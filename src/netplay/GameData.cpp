#include "netplay/GameData.h"

#include <openssl/evp.h>

#include "describe/Json.h"
#include "engine/hux/util/Console.h"
#include "engine/hux/util/HuxBitStream.h"

using namespace nimbrel::vexmoorcore;

// Newer rules may bring statistics that this version doesn't know: they are passed over.
template <>
struct nimbrel::describe::JsonForm<ItemStateType> {
  static constexpr auto Unknown = static_cast<ItemStateType>(-1);

  static void Read(const Json& json, ItemStateType& value, const std::string& place) {
    const std::optional<ItemStateType> known =
        json.is_string() ? EnumFromName<ItemStateType>(json.get_ref<const std::string&>())
                         : ItemStateType{detail::WholeNumber<int>(json, place)};
    value = known && StatTable::Knows(*known) ? *known : Unknown;
    if (value == Unknown) Console::Line("{0}: unknown statistic {1}", place, json.dump());
  }
  static Json Write(const ItemStateType& value) { return std::string(EnumName(value)); }
};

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

std::vector<std::uint8_t> DecodeBase64(const std::string& text) {
  std::vector<std::uint8_t> bytes(text.size() / 4 * 3);
  const int decoded = EVP_DecodeBlock(bytes.data(), reinterpret_cast<const unsigned char*>(text.data()),
                                      static_cast<int>(text.size()));
  if (decoded < 0 || text.size() % 4 != 0) throw GameDataError("not a Base64 text");
  // The decoder counts the padding as bytes.
  std::size_t size = static_cast<std::size_t>(decoded);
  for (std::size_t i = text.size(); size > 0 && i > 0 && text[i - 1] == '='; --i) --size;
  bytes.resize(size);
  return bytes;
}

}  // namespace

std::shared_ptr<const VornConfig> LoadVornConfig(const std::string& text, bool generatePathfinding) try {
  const std::shared_ptr<VornConfig> rules = ReadMember<VornConfig>(text, "GameConfig", {"Loots", "Levels"});
  for (std::size_t i = rules->Levels.size(); i-- > 0;) {
    LevelConfig& level = rules->Levels[i];
    try {
      level.LevelTiles = HuxTileContainer::Deserialize(DecodeBase64(level.LevelEncoded));
    } catch (const std::runtime_error& error) {
      throw GameDataError("Levels[" + std::to_string(i) + "].LevelEncoded: " + error.what());
    }
    level.LevelEncoded = {};
  }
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
  rules.at("GameConfig")["Levels"] = std::move(levels);
  return rules.dump();
} catch (const std::exception& error) {
  throw GameDataError(error.what());
}

}  // namespace nimbrel::netplay
