#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace nimbrel::netplay::gameserver {

// What a client finds out about the way to its game server, and about the server's clock, from the pings that
// the server answers. Times are milliseconds; the client's own are UTC.
class ServerClock {
 public:
  static constexpr int RequiredPingSamples = 3;

  // Answers count once: repeated datagrams would tell of a round trip that never was. Once there are enough,
  // only those to the ping that was sent last do. Until then several may be under way.
  void OnPingSent(std::int64_t sentAt) {
    if (!WantsPing()) _awaited.clear();
    _awaited.push_back(sentAt);
  }
  // Says whether this one did.
  bool OnPingAnswered(std::int64_t sentAt, std::int64_t receivedAt, std::int64_t serverTime);
  // The next ping should leave at once: there are too few yet.
  bool WantsPing() const { return _samples < RequiredPingSamples; }

  // Half a round trip: of the last three on average, and of the fastest.
  std::int64_t GetHalfRTT() const { return _halfRTT ? *_halfRTT : GetFirstHalfRTT(); }
  std::int64_t GetMinHalfRTT() const { return _minRTT ? *_minRTT >> 1 : GetFirstHalfRTT(); }

  bool HasServerTime() const { return _offset.has_value(); }
  // What the server's clock shows at that moment of ours; ours, while nothing is known.
  std::int64_t GetServerTime(std::int64_t now) const { return now - _offset.value_or(0); }

 private:
  static constexpr std::int64_t AssumedHalfRTT = 70;

  std::int64_t GetFirstHalfRTT() const { return _lastRTT ? *_lastRTT >> 1 : AssumedHalfRTT; }

  std::vector<std::int64_t> _awaited;
  std::array<std::int64_t, RequiredPingSamples> _window{};
  int _samples = 0;
  std::optional<std::int64_t> _lastRTT, _halfRTT, _minRTT;
  // The clock is set by the fastest answer so far: it leaves the least room for error.
  std::optional<std::int64_t> _fastestRTT, _offset;
};

}  // namespace nimbrel::netplay::gameserver
