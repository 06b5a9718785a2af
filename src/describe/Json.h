#pragma once
#include <charconv>
#include <concepts>
#include <cstdint>
#include <limits>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <vector>

#include "describe/AnyValue.h"
#include "describe/Enums.h"
#include "describe/Fields.h"
#include "describe/OrderedMap.h"

// JSON to and from described records, by the names of their fields. Include this in .cpp files only: the
// JSON library is heavy.
//
// Reading: a member that is absent or null leaves the field as it was (its default), an unknown member is
// ignored, and a value of the wrong kind or out of range raises a JsonError that names its place.
// Writing: in the order of the fields, without the optional ones that hold nothing.
// An OrderedMap is an object in the map's order, its keys written as texts: "1003", or an enumeration's
// names.
//
// A type with a form of its own in JSON specialises JsonForm.
namespace nimbrel::describe {

using Json = nlohmann::ordered_json;

// What is wrong and where, as "Levels[2].SpawnPoints: expected a list".
class JsonError : public std::runtime_error {
 public:
  JsonError(const std::string& place, const std::string& reason)
      : std::runtime_error(place.empty() ? reason : place + ": " + reason) {}
};

// Specialise with: static void Read(const Json&, T&, const std::string& place);
//                  static Json Write(const T&);
template <class T>
struct JsonForm;

template <class T>
concept HasJsonForm = requires(const Json& json, T& value) {
  JsonForm<T>::Read(json, value, std::string());
};

// Parses a text, refusing with the place of the first error. Comments are allowed.
Json ParseJson(const std::string& text);
// The same, and refuses an object that names a member twice, of which otherwise the last one holds.
Json ParseJsonStrictly(const std::string& text);
// What strangers send. Each name is compared with all before it in its object, so that one with thousands
// would take long: it is refused.
Json ParseForeignJson(const std::string& text);

namespace detail {

template <class T>
struct IsVector : std::false_type {};
template <class T>
struct IsVector<std::vector<T>> : std::true_type {};
template <class T>
struct IsOptional : std::false_type {};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {};
template <class T>
struct IsMap : std::false_type {};
template <class T>
struct IsMap<std::map<std::string, T>> : std::true_type {};
template <class T>
struct IsOrderedMap : std::false_type {};
template <class Key, class T>
struct IsOrderedMap<OrderedMap<Key, T>> : std::true_type {};

template <class T>
T WholeNumber(const Json& json, const std::string& place) {
  if (!json.is_number_integer()) throw JsonError(place, "expected a whole number");
  if (json.is_number_unsigned()) {
    const auto number = json.get<std::uint64_t>();
    if (!std::in_range<T>(number)) throw JsonError(place, "number out of range: " + json.dump());
    return static_cast<T>(number);
  }
  const auto number = json.get<std::int64_t>();
  if (!std::in_range<T>(number)) throw JsonError(place, "number out of range: " + json.dump());
  return static_cast<T>(number);
}

template <class Key>
Key ReadKey(const std::string& text, const std::string& place) {
  if constexpr (std::same_as<Key, std::string>) {
    return text;
  } else if constexpr (NamedEnum<Key>) {
    if (const auto member = EnumFromName<Key>(text)) return *member;
    throw JsonError(place, "unknown name \"" + text + "\"");
  } else {
    // In one way only: "7", neither "07" nor "+7".
    Key key{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), key);
    if (error == std::errc() && std::to_string(key) == text) return key;
    throw JsonError(place, "expected a whole number as name, not \"" + text + "\"");
  }
}

template <class Key>
std::string WriteKey(const Key& key) {
  if constexpr (std::same_as<Key, std::string>) {
    return key;
  } else if constexpr (NamedEnum<Key>) {
    return std::string(EnumName(key));
  } else {
    return std::to_string(key);
  }
}

}  // namespace detail

template <class T>
void ReadJson(const Json& json, T& value, const std::string& place = "") {
  if constexpr (HasJsonForm<T>) {
    JsonForm<T>::Read(json, value, place);
  } else if constexpr (std::same_as<T, AnyValue>) {
    value.Json = json.dump();
  } else if constexpr (std::same_as<T, bool>) {
    if (!json.is_boolean()) throw JsonError(place, "expected true or false");
    value = json.get<bool>();
  } else if constexpr (std::is_enum_v<T>) {
    if constexpr (NamedEnum<T>) {
      if (json.is_string()) {
        const auto member = EnumFromName<T>(json.get_ref<const std::string&>());
        if (member) {
          value = *member;
        } else if constexpr (requires { EnumNames<T>::Unknown; }) {
          value = EnumNames<T>::Unknown;
        } else {
          throw JsonError(place, "unknown name " + json.dump());
        }
        return;
      }
    }
    value = static_cast<T>(detail::WholeNumber<std::underlying_type_t<T>>(json, place));
  } else if constexpr (std::integral<T>) {
    value = detail::WholeNumber<T>(json, place);
  } else if constexpr (std::floating_point<T>) {
    if (!json.is_number()) throw JsonError(place, "expected a number");
    value = json.get<T>();
  } else if constexpr (std::same_as<T, std::string>) {
    if (!json.is_string()) throw JsonError(place, "expected a text");
    value = json.get<std::string>();
  } else if constexpr (detail::IsOptional<T>::value) {
    ReadJson(json, value.emplace(), place);
  } else if constexpr (detail::IsVector<T>::value) {
    if (!json.is_array()) throw JsonError(place, "expected a list");
    value.clear();
    for (const Json& element : json) {
      typename T::value_type next{};
      ReadJson(element, next, place + "[" + std::to_string(value.size()) + "]");
      value.push_back(std::move(next));
    }
  } else if constexpr (detail::IsMap<T>::value) {
    if (!json.is_object()) throw JsonError(place, "expected an object");
    value.clear();
    for (const auto& [key, element] : json.items()) ReadJson(element, value[key], place + "." + key);
  } else if constexpr (detail::IsOrderedMap<T>::value) {
    if (!json.is_object()) throw JsonError(place, "expected an object");
    value.Clear();
    for (const auto& [key, element] : json.items()) {
      ReadJson(element, value[detail::ReadKey<typename T::key_type>(key, place)], place + "." + key);
    }
  } else {
    static_assert(Described<T>, "this type has neither fields nor a JsonForm");
    if (!json.is_object()) throw JsonError(place, "expected an object");
    ForEachValue(value, [&](const auto& field, auto& member) {
      const auto found = json.find(field.Name);
      if (found == json.end() || found->is_null()) return;
      ReadJson(*found, member,
               place.empty() ? std::string(field.Name) : place + "." + std::string(field.Name));
    });
  }
}

// Calls report(place) for each member of the JSON that reading it as a T would ignore.
template <class T, class Report>
void FindUnknownMembers(const Json& json, const std::string& place, const Report& report) {
  if constexpr (HasJsonForm<T>) {
    return;
  } else if constexpr (detail::IsOptional<T>::value) {
    FindUnknownMembers<typename T::value_type>(json, place, report);
  } else if constexpr (detail::IsVector<T>::value) {
    if (!json.is_array()) return;
    for (std::size_t i = 0; i < json.size(); ++i) {
      FindUnknownMembers<typename T::value_type>(json[i], place + "[" + std::to_string(i) + "]", report);
    }
  } else if constexpr (detail::IsMap<T>::value || detail::IsOrderedMap<T>::value) {
    if (!json.is_object()) return;
    for (const auto& [key, element] : json.items()) {
      FindUnknownMembers<typename T::mapped_type>(element, place + "." + key, report);
    }
  } else if constexpr (Described<T>) {
    if (!json.is_object()) return;
    for (auto member = json.begin(); member != json.end(); ++member) {
      const std::string there = place.empty() ? member.key() : place + "." + member.key();
      bool known = false;
      ForEachField<T>([&](const auto& field) {
        if (field.Name != member.key()) return;
        known = true;
        FindUnknownMembers<typename std::remove_cvref_t<decltype(field)>::ValueType>(*member, there, report);
      });
      if (!known) report(there);
    }
  }
}

template <class T>
Json WriteJson(const T& value) {
  if constexpr (HasJsonForm<T>) {
    return JsonForm<T>::Write(value);
  } else if constexpr (std::same_as<T, AnyValue>) {
    return ParseJson(value.Json);
  } else if constexpr (std::is_enum_v<T>) {
    if constexpr (NamedEnum<T>) {
      if (IsEnumMember(value)) return Json(std::string(EnumName(value)));
    }
    return Json(static_cast<std::underlying_type_t<T>>(value));
  } else if constexpr (std::is_arithmetic_v<T> || std::same_as<T, std::string>) {
    return Json(value);
  } else if constexpr (detail::IsOptional<T>::value) {
    return value ? WriteJson(*value) : Json();
  } else if constexpr (detail::IsVector<T>::value) {
    Json list = Json::array();
    for (const auto& element : value) list.push_back(WriteJson<typename T::value_type>(element));
    return list;
  } else if constexpr (detail::IsMap<T>::value) {
    Json object = Json::object();
    for (const auto& [key, element] : value) object[key] = WriteJson(element);
    return object;
  } else if constexpr (detail::IsOrderedMap<T>::value) {
    Json object = Json::object();
    for (const auto& [key, element] : value) object[detail::WriteKey(key)] = WriteJson(element);
    return object;
  } else {
    static_assert(Described<T>, "this type has neither fields nor a JsonForm");
    Json object = Json::object();
    ForEachValue(value, [&](const auto& field, const auto& member) {
      if (Json json = WriteJson(member); !json.is_null()) object[std::string(field.Name)] = std::move(json);
    });
    return object;
  }
}

}  // namespace nimbrel::describe
