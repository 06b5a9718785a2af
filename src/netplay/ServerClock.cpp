/*
 * Matches answers to awaited pings, and derives from them the round trip figures and the offset
 * between the two clocks.
 */
#include "netplay/ServerClock.h"

#include <algorithm>
#include <numeric>

namespace nimbrel::netplay::gameserver {

bool ServerClock::OnPingAnswered(std::int64_t sentAt, std::int64_t receivedAt, std::int64_t serverTime) {
  if (std::erase(_awaited, sentAt) == 0) return false;
  _lastRTT = receivedAt - sentAt;
  const std::int64_t sample = std::max<std::int64_t>(*_lastRTT, 0);
  _window[static_cast<std::size_t>(_samples++ % RequiredPingSamples)] = sample;
  if (_samples >= RequiredPingSamples) {
    // Round trips of 60, 80 and 101 sum to 241, which gives 80 by whole division and 40 after the
    // shift.
    _halfRTT = std::accumulate(_window.begin(), _window.end(), std::int64_t{0}) / RequiredPingSamples >> 1;
    _minRTT = std::min(*std::min_element(_window.begin(), _window.end()), _minRTT.value_or(sample));
  }
  if (_fastestRTT && sample >= *_fastestRTT) return true;
  _fastestRTT = sample;
  // Sent at 1000, received at 1100 with server time 5000: the offset is 1100 - 5000 - 50 = -3950,
  // so our 1100 reads as 5050 there.
  if (serverTime > 0) _offset = receivedAt - serverTime - sample / 2;
  return true;
}

}  // namespace nimbrel::netplay::gameserver
