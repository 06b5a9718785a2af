#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace nimbrel::core {

// Bytes as text, in the standard alphabet with padding.
std::string EncodeBase64(std::span<const std::uint8_t> bytes);
// Nothing for a text that is not Base64.
std::optional<std::vector<std::uint8_t>> DecodeBase64(std::string_view text);

}  // namespace nimbrel::core
