/*
 * Works out what is left of a countdown from the steady time since it arrived.
 */
#include "model/Countdowns.h"

#include <algorithm>
#include <limits>

namespace nimbrel::vexmoor::model {

int Countdown::GetSecondsLeft() const {
  if (IsToNothing()) return 0;
  const auto passed =
      std::chrono::duration_cast<std::chrono::milliseconds>(services::Clock::Steady().Now() - _receivedAt);
  // Cut to whole seconds: 1999 ms gives 1, 999 ms gives 0. HasEnded turns true only more than a
  // second after the end.
  const std::int64_t left = (_time - passed).count() / 1000;
  return static_cast<int>(std::clamp<std::int64_t>(left, 0, std::numeric_limits<int>::max()));
}

bool Countdown::HasEnded() const {
  return !IsToNothing() && services::Clock::Steady().Now() - _receivedAt > _time + std::chrono::seconds(1);
}

}  // namespace nimbrel::vexmoor::model
