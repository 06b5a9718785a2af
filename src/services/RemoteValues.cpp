/*
 * Reads remoteValues.json into one map and answers each question from it, then from the defaults,
 * then with the type's zero value. The file counts only once ActivateFetched has run.
 */
#include "services/RemoteValues.h"

#include "describe/Json.h"
#include "platform/device/Resources.h"

namespace nimbrel::vexmoor::services {

void RemoteValues::ActivateFetched() {
  const auto text = platform::Resources::ReadText("remoteValues.json");
  if (!text) return;
  Map values;
  const describe::Json file = describe::ParseJsonStrictly(*text);
  for (const auto& [key, value] : file.items()) {
    if (value.is_boolean()) {
      values.Add(key, value.get<bool>());
    } else if (value.is_number()) {
      values.Add(key, value.get<double>());
    } else if (value.is_string()) {
      values.Add(key, value.get<std::string>());
    } else {
      throw describe::JsonError(key, "expected a number, a text, true or false");
    }
  }
  // Replaced only when the whole file has been read: if one entry throws, the earlier values stay.
  _values = std::move(values);
}

template <class T>
T RemoteValues::Get(std::string_view key) const {
  const Value* value = _values.Find(key);
  if (!value) value = _defaults.Find(key);
  if (!value) return T();
  // The first value found decides, even if the default would fit: 1 in the file is a double, so
  // GetBool throws.
  if (const T* typed = std::get_if<T>(value)) return *typed;
  throw std::runtime_error("a value of another kind");
}

double RemoteValues::GetNumber(std::string_view key) const {
  return Get<double>(key);
}
bool RemoteValues::GetBool(std::string_view key) const {
  return Get<bool>(key);
}
std::string RemoteValues::GetText(std::string_view key) const {
  return Get<std::string>(key);
}

}  // namespace nimbrel::vexmoor::services
