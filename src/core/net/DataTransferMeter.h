#pragma once
#include <atomic>
#include <cstdint>
#include <string>

namespace nimbrel::core {

// Counts the bytes that pass through a connection, in all and for each second, for the network read-out on
// the screen. Any thread may add; one thread updates and reads.
class DataTransferMeter {
 public:
  void AddBytes(std::int64_t count) {
    _totalBytesThrough += count;
    _bytesThrough += count;
  }

  // Moves on by so many seconds, once per rendered frame. Of a pause longer than a second only the
  // fraction counts.
  void Update(float deltaTime);
  // The current second begins anew; what was counted in it stays.
  void ResetSecondCounter() { _secondCounterFraction = 0; }

  std::int64_t GetTotalBytes() const { return _totalBytesThrough; }
  std::int64_t GetBytesSoFarThisSecond() const { return _bytesThrough; }
  std::int64_t GetBytesThroughLastSecond() const { return _lastBytesThrough; }

  std::string GetBytesFormatted() const { return CreateBytesString(_lastBytesThrough); }
  std::string GetTotalBytesFormatted() const { return CreateBytesString(_totalBytesThrough); }
  std::string GetBitsFormatted() const { return CreateBitsPerSecString(_lastBytesThrough * 8); }
  std::string GetTotalBitsFormatted() const { return CreateBitsPerSecString(_totalBytesThrough * 8); }

  // "1.5 kb", and from 1048576 on "1.00 mb".
  static std::string CreateBytesString(std::int64_t bytes);
  // Likewise in "kbit/s" and "mbit/s".
  static std::string CreateBitsPerSecString(std::int64_t bits);

 private:
  float _secondCounterFraction = 0;
  std::atomic<std::int64_t> _totalBytesThrough = 0;
  std::atomic<std::int64_t> _bytesThrough = 0;
  std::int64_t _lastBytesThrough = 0;
};

}  // namespace nimbrel::core
