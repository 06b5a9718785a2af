#include "core/net/DataTransferMeter.h"

#include <fmt/format.h>

#include <cmath>

namespace nimbrel::core {
namespace {

std::string Amount(std::int64_t amount, std::string_view kilo, std::string_view mega) {
  constexpr std::int64_t million = 1 << 20;
  // Halves are rounded up here: left to itself, the format rounds them to the even digit.
  if (amount < million) {
    return fmt::format("{:.1f} {}", std::round(static_cast<float>(amount) / 1024 * 10) / 10, kilo);
  }
  return fmt::format("{:.2f} {}", std::round(static_cast<float>(amount) / million * 100) / 100, mega);
}

}  // namespace

void DataTransferMeter::Update(float deltaTime) {
  _secondCounterFraction += deltaTime <= 1 ? deltaTime : deltaTime - std::floor(deltaTime);
  if (_secondCounterFraction < 1) return;
  _secondCounterFraction -= 1;
  _lastBytesThrough = _bytesThrough.exchange(0);
}

std::string DataTransferMeter::CreateBytesString(std::int64_t bytes) {
  return Amount(bytes, "kb", "mb");
}

std::string DataTransferMeter::CreateBitsPerSecString(std::int64_t bits) {
  return Amount(bits, "kbit/s", "mbit/s");
}

}  // namespace nimbrel::core
