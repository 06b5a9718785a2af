#include <cstdint>
#include <string_view>

#include "engine/hux/util/Console.h"
#include "netplay/GameData.h"
#include "support/TestRulesText.h"

using namespace nimbrel;
using describe::Json;

// A good rules file, small for speed.
static Json GoodFile() {
  hux::Console::SetSink([](std::string_view) {});
  Json file = describe::ParseJson(tests::TestRulesText());
  Json& rules = file["GameConfig"];
  rules["Loots"].erase(rules["Loots"].begin() + 6, rules["Loots"].end());
  rules["Levels"].erase(1);
  return file;
}

// Changes one value somewhere in the rules: two bytes lead the way to it, two say what becomes of it.
static void Change(Json& rules, const std::uint8_t* data) {
  Json* value = &rules;
  for (unsigned way = data[0] | data[1] << 8; value->is_structured() && !value->empty(); way /= 5) {
    if (value != &rules && way % 16 == 15) break;
    value = &*std::next(value->begin(), static_cast<std::ptrdiff_t>(way % value->size()));
  }
  const int how = data[2], what = data[3];
  if (how % 16 == 0) {
    const Json others[] = {nullptr, 0, "", Json::array(), Json::object()};
    *value = others[what % std::size(others)];
  } else if (value->is_number()) {
    *value = std::int64_t{what - 128} << (how % 4 == 0 ? how % 56 : 0);
  } else if (value->is_array() && !value->empty()) {
    value->push_back(Json(value->at(static_cast<std::size_t>(what) % value->size())));
  } else if (value->is_string() && !value->get_ref<std::string&>().empty()) {
    std::string& text = value->get_ref<std::string&>();
    text[static_cast<std::size_t>(how * 256 + what) % text.size()] = static_cast<char>('A' + what % 26);
  }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // A try takes milliseconds: of the many inputs of an ordinary build, some hundred must do.
  if (size < 5 || data[0] % 32 != 31) return 0;
  static const Json good = GoodFile();
  Json file = good;
  for (std::size_t i = 1; i + 4 <= size && i < 17; i += 4) Change(file["GameConfig"], data + i);
  try {
    netplay::LoadVornConfig(file.dump(), true);
  } catch (const netplay::GameDataError&) {
  }
  return 0;
}
