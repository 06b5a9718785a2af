#pragma once
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "describe/Enums.h"
#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::utils {

template <class TKey, class TValue>
struct Pair {
  TKey Key{};
  TValue Value{};
};

// A table with one entry for each member of an enumeration, in their order. Its values are authored, or
// filled in by the class that derives from it.
template <class TPair, describe::NamedEnum TKey, class TValue>
class RuntimeEnumMapper {
 public:
  std::vector<TPair> List;

  RuntimeEnumMapper() { Reset(); }

  void Reset() {
    List.clear();
    for (const auto& [name, key] : describe::EnumNames<TKey>::Names) {
      TPair pair;
      pair.Key = key;
      List.push_back(std::move(pair));
    }
  }

  // Null when no pair has this key.
  const TValue* Get(TKey key) const {
    for (const TPair& pair : List) {
      if (pair.Key == key) return &pair.Value;
    }
    return nullptr;
  }
};

// The same as an authored asset.
template <class TPair, class TKey, class TValue>
using EnumMapper = RuntimeEnumMapper<TPair, TKey, TValue>;

// An authored asset of which there is one. The class names its file: static constexpr std::string_view
// FilePath = "ApplicationConfig". Any thread may ask for it.
template <class T>
class ScriptableSingleton {
 public:
  // Null while the asset can't be loaded; each call tries again.
  static T* Instance() {
    const std::lock_guard lock(_mutex);
    if (!_instance) _instance = Resources::Load<T>(GetPath());
    if (!_instance) Log::Error("[ScriptableSingleton] No instance of {0} found!", typeid(T).name());
    return _instance.get();
  }

  static std::string GetPath() {
    if constexpr (requires { T::FilePath; }) {
      return std::string(T::FilePath);
    } else {
      Log::Warning("[ScriptableSingleton] No file path found for {0}!", typeid(T).name());
      return "";
    }
  }

 private:
  static inline std::mutex _mutex;
  static inline std::shared_ptr<T> _instance;
};

}  // namespace nimbrel::vexmoor::utils
