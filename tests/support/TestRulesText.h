#pragma once
#include <openssl/evp.h>

#include "describe/Json.h"
#include "support/TestRules.h"

namespace nimbrel::tests {

// The test rules as the text of a rules file.
inline std::string TestRulesText() {
  VornConfig rules = RawTestRules();
  for (LevelConfig& level : rules.Levels) {
    const std::vector<std::uint8_t> bytes = level.LevelTiles.Serialize();
    level.LevelEncoded.resize((bytes.size() + 2) / 3 * 4 + 1);
    const int length = EVP_EncodeBlock(reinterpret_cast<unsigned char*>(level.LevelEncoded.data()),
                                       bytes.data(), static_cast<int>(bytes.size()));
    level.LevelEncoded.resize(static_cast<std::size_t>(length));
  }
  describe::Json file;
  file["GameConfig"] = describe::WriteJson(rules);
  return file.dump();
}

}  // namespace nimbrel::tests
