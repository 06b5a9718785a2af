#pragma once
#include <optional>
#include <string_view>

#include "platform/device/Preferences.h"

namespace nimbrel::vexmoor::model {

// A number or a switch that stays on the device. It is read at the first question and remembered from then
// on; a switch is stored as a number, on when that is 1.
template <class T>
class Preference {
 public:
  // The key has to outlive this.
  constexpr explicit Preference(std::string_view key, T whenMissing = T())
      : _key(key), _whenMissing(whenMissing) {}

  T Get() const {
    if (!_value) {
      const int stored = platform::Preferences::GetInt(_key, static_cast<int>(_whenMissing));
      if constexpr (std::is_same_v<T, bool>) {
        _value = stored == 1;
      } else {
        _value = stored;
      }
    }
    return *_value;
  }
  // For who reads the file without knowing what counts while it is missing.
  void WriteIfMissing() const {
    if (!platform::Preferences::Has(_key))
      platform::Preferences::SetInt(_key, static_cast<int>(_whenMissing));
  }
  void Set(T value) {
    platform::Preferences::SetInt(_key, static_cast<int>(value));
    _value = value;
  }

 private:
  std::string_view _key;
  T _whenMissing;
  mutable std::optional<T> _value;
};

}  // namespace nimbrel::vexmoor::model
