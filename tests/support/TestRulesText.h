#pragma once
#include "core/Base64.h"
#include "describe/Json.h"
#include "support/TestRules.h"

namespace nimbrel::tests {

// The test rules as the text of a rules file.
inline std::string TestRulesText() {
  VornConfig rules = RawTestRules();
  for (LevelConfig& level : rules.Levels) {
    level.LevelEncoded = core::EncodeBase64(level.LevelTiles.Serialize());
  }
  describe::Json file;
  file["GameConfig"] = describe::WriteJson(rules);
  return file.dump();
}

}  // namespace nimbrel::tests
