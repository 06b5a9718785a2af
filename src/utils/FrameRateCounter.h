#pragma once
#include <algorithm>
#include <array>
#include <limits>
#include <string>

#include <fmt/format.h>

#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::utils {

// Frames per second, as long as its owner updates it in each frame. The highest and the lowest rate are
// forgotten ten seconds after they were last set.
class FrameRateCounter {
 public:
  float Average = 0, Current = 0;  // over the last 200 frames; of the last one
  float Max = 0, Min = 0;          // Min is 0 for the first ten seconds

  void Update() { Update(platform::Time::RenderedFrame()); }
  void Update(float seconds) {
    ForgetAfterTenSeconds(_minTimer, seconds, Min, std::numeric_limits<float>::max());
    ForgetAfterTenSeconds(_maxTimer, seconds, Max, std::numeric_limits<float>::lowest());
    Current = 1 / seconds;
    _frames[_index] = Current;
    _index = (_index + 1) % _frames.size();
    _count = std::min(_count + 1, _frames.size());
    if (Current < Min) Min = Current, _minTimer = 0;
    if (Current > Max) Max = Current, _maxTimer = 0;
    float sum = 0;
    for (std::size_t i = 0; i < _count; ++i) sum += _frames[i];
    Average = sum / static_cast<float>(_count);
  }
  std::string ToString() const { return fmt::format("Min:{0}, Max:{1}, Avg:{2}", Min, Max, Average); }

 private:
  static void ForgetAfterTenSeconds(float& timer, float seconds, float& value, float none) {
    timer += seconds;
    if (timer <= 10) return;
    timer -= 10;
    value = none;
  }

  std::array<float, 200> _frames{};
  std::size_t _index = 0, _count = 0;
  float _minTimer = 0, _maxTimer = 0;
};

}  // namespace nimbrel::vexmoor::utils
