#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <variant>

#include "describe/OrderedMap.h"
#include "services/Service.h"

namespace nimbrel::vexmoor::services {

// Values that switch the game's behaviour from outside, without a new version of the app. Without a service
// that has them they stand in data/remoteValues.json.
class RemoteValues : public Service<RemoteValues> {
 public:
  using Value = std::variant<bool, double, std::string>;
  using Map = describe::OrderedMap<std::string, Value>;

  // What holds for keys that the service has no value for.
  virtual void SetDefaults(Map defaults) { _defaults = std::move(defaults); }
  // Gets new values, which count once they are activated. `done` follows also when it fails, on any thread.
  virtual void Fetch(std::function<void()> done) { done(); }
  // Throws std::runtime_error when the values can't be read.
  virtual void ActivateFetched();

  // 0, false or empty for a key that nobody knows. They throw std::runtime_error for a value of another kind.
  virtual double GetNumber(std::string_view key) const;
  virtual bool GetBool(std::string_view key) const;
  virtual std::string GetText(std::string_view key) const;

 private:
  template <class T>
  T Get(std::string_view key) const;

  Map _defaults, _values;
};

}  // namespace nimbrel::vexmoor::services
