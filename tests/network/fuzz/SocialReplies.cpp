#include <cstdint>
#include <string>

#include "core/log/Logger.h"
#include "describe/Json.h"
#include "network/VexRequestMaps.h"

using namespace nimbrel;
using vexmoor::network::VexRequestMaps;

// The first byte says what kind of reply it is; each three of the others are a member, by the letters of its
// key and the kind of its value.
static std::string MakeReply(const std::uint8_t* data, std::size_t size) {
  static constexpr const char* values[] = {"0",
                                           "-1",
                                           "99999999999",
                                           "0.5",
                                           "true",
                                           "null",
                                           R"("x")",
                                           "[]",
                                           "{}",
                                           R"({"a":[1]})",
                                           R"([{"p":"x","s":3}])",
                                           "[7,[]]",
                                           R"({"1":2})",
                                           R"({"x":{}})",
                                           R"({"questId":1,"goalProgress":[{"progress":1}]})",
                                           R"("\ud800")"};
  static constexpr char letters[] = "abcdefghijklmnopqrstuvwxyz";
  std::string text = R"({"m":)" + std::to_string(data[0]);
  for (std::size_t i = 1; i + 2 < size; i += 3) {
    text += ",\"";
    if (data[i] % 3 == 0) text += "fghio"[data[i] / 3 % 5];
    text += letters[data[i + 1] % 26];
    text += "\":";
    text += values[data[i + 2] % std::size(values)];
  }
  return text + "}";
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  core::SetLogOutput([](core::LogSeverity, std::string_view) {});
  const std::string text = MakeReply(data, size);
  for (const auto* mapping : {&VexRequestMaps::Normal(), &VexRequestMaps::Secure()}) {
    try {
      mapping->Parse(text);
    } catch (const describe::JsonError&) {
      continue;
    }
  }
  return 0;
}
