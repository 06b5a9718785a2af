/*
 * Converts bytes to hexadecimal text and back.
 */
#pragma once
#include <cstdint>
#include <span>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

namespace nimbrel::tests {

// Bytes as readable text, two digits each: "08 0D 10 01".
inline std::string ToHex(std::span<const std::uint8_t> bytes) {
  std::string text;
  for (const std::uint8_t byte : bytes) {
    if (!text.empty()) text += ' ';
    // High half first: 0x1F gives the digits at 1 and 15, "1F".
    text += "0123456789ABCDEF"[byte >> 4];
    text += "0123456789ABCDEF"[byte & 15];
  }
  return text;
}

// Reads groups divided by whitespace and stops at the first that isn't hexadecimal: "08 0D" gives
// 8 and 13.
inline std::vector<std::uint8_t> FromHex(std::string_view text) {
  std::istringstream stream{std::string(text)};
  std::vector<std::uint8_t> bytes;
  for (unsigned byte; stream >> std::hex >> byte;) bytes.push_back(static_cast<std::uint8_t>(byte));
  return bytes;
}

}  // namespace nimbrel::tests
