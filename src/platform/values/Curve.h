#pragma once
#include <vector>

#include "describe/Fields.h"

namespace nimbrel::platform {

// A value over time, given by keys in the order of time: straight between them, and even outside.
struct Curve {
  struct Key {
    float Time = 0, Value = 0;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Time", &Key::Time), describe::Field("Value", &Key::Value));
    }
  };
  std::vector<Key> Keys;

  static constexpr auto Fields() { return describe::List(describe::Field("Keys", &Curve::Keys)); }

  float At(float time) const {
    if (Keys.empty()) return 0;
    if (time <= Keys.front().Time) return Keys.front().Value;
    for (std::size_t i = 1; i < Keys.size(); ++i) {
      const Key &from = Keys[i - 1], &to = Keys[i];
      if (time < to.Time)
        return from.Value + (to.Value - from.Value) * (time - from.Time) / (to.Time - from.Time);
    }
    return Keys.back().Value;
  }
};

}  // namespace nimbrel::platform
