#pragma once
#include <array>
#include <cstddef>
#include <functional>
#include <glm/gtc/quaternion.hpp>
#include <optional>
#include <span>
#include <typeinfo>
#include <utility>

#include "describe/Json.h"
#include "platform/device/Resources.h"
#include "platform/loading/SceneReader.h"
#include "platform/objects/ComponentTypes.h"
#include "platform/objects/Event.h"
#include "platform/objects/Node.h"

// Makes component types and assets known to scene files. Heavy: include it only in the .cpp file of a module
// that lists its own.
namespace nimbrel::describe {

namespace detail {
template <int Length, class Vector>
void ReadVector(const Json& json, Vector& value, const std::string& place) {
  if (!json.is_array() || json.size() != Length) {
    throw JsonError(place, "expected " + std::to_string(Length) + " numbers");
  }
  for (int i = 0; i < Length; ++i) ReadJson(json[i], value[i], place + "[" + std::to_string(i) + "]");
}
}  // namespace detail

template <>
struct JsonForm<glm::vec2> {
  static void Read(const Json& json, glm::vec2& value, const std::string& place) {
    detail::ReadVector<2>(json, value, place);
  }
};

// Flat things need no third number: it stays as it was.
template <>
struct JsonForm<glm::vec3> {
  static void Read(const Json& json, glm::vec3& value, const std::string& place) {
    if (json.is_array() && json.size() == 2) {
      detail::ReadVector<2>(json, value, place);
    } else {
      detail::ReadVector<3>(json, value, place);
    }
  }
};

// A colour: "#RRGGBB", "#RRGGBBAA", or four numbers 0..1.
template <>
struct JsonForm<glm::vec4> {
  static void Read(const Json& json, glm::vec4& value, const std::string& place);
};

// Euler angles in degrees.
template <>
struct JsonForm<glm::quat> {
  static void Read(const Json& json, glm::quat& value, const std::string& place) {
    glm::vec3 degrees;
    ReadJson(json, degrees, place);
    value = platform::FromEuler(degrees);
  }
};

template <>
struct JsonForm<platform::LayerMask> {
  static void Read(const Json& json, platform::LayerMask& value, const std::string& place);
};

template <class T>
struct JsonForm<std::shared_ptr<T>> {
  static void Read(const Json& json, std::shared_ptr<T>& value, const std::string& place) {
    value = nullptr;
    // A gap in a list.
    if (json.is_null()) return;
    std::string path;
    ReadJson(json, path, place);
    value = platform::Resources::Load<std::remove_const_t<T>>(path);
    if (!value) platform::SceneReader::ReportMissing(place, path);
  }
};

template <class T>
struct JsonForm<platform::Handle<T>> {
  static void Read(const Json& json, platform::Handle<T>& value, const std::string& place);
};
template <class T>
void JsonForm<platform::Handle<T>>::Read(const Json& json, platform::Handle<T>& value,
                                         const std::string& place) {
  std::string reference;
  ReadJson(json, reference, place);
  auto& reader = platform::SceneReader::Current();
  platform::Node* node = reader.FindObject(reference, place);
  if constexpr (std::is_same_v<T, platform::Node>) {
    value = node;
  } else {
    value = node ? node->Get<T>() : nullptr;
    if (node && !value)
      reader.ReportField(place, "\"" + reference + "\" has no component of the wanted type");
  }
}

template <class... Args>
struct JsonForm<platform::Event<Args...>> {
  static void Read(const Json& json, platform::Event<Args...>& value, const std::string& place) {
    std::vector<std::string> texts;
    ReadJson(json, texts, place);
    value.Clear();
    const platform::Argument passed = platform::MakeArgument(std::remove_cvref_t<Args>()...);
    for (std::size_t i = 0; i < texts.size(); ++i) {
      const std::string there = place + "[" + std::to_string(i) + "]";
      auto binding = platform::SceneReader::Current().Bind(texts[i], there, passed);
      if (binding) value.Add(std::move(binding));
    }
  }
};

}  // namespace nimbrel::describe

namespace nimbrel::platform {

class AssetKeeper {
 public:
  explicit AssetKeeper(const std::unordered_map<const void*, std::string>& paths) : _known(&paths) {}
  void BeginToTakeUp() { _known = nullptr; }

  // Assets without a file stay.
  template <class T>
  void Visit(std::shared_ptr<T>& value) {
    using Asset = std::remove_const_t<T>;
    if (_known) {
      const auto path = _known->find(value.get());
      _paths.push_back(path == _known->end() ? "" : path->second);
      if (!_paths.back().empty()) value = nullptr;
    } else if (const std::string& path = _paths[_next++]; !path.empty()) {
      value = Resources::Load<Asset>(path);
    }
  }

 private:
  const std::unordered_map<const void*, std::string>* _known;
  std::vector<std::string> _paths;
  std::size_t _next = 0;
};

namespace detail {

template <class T>
void VisitAssets(T&, AssetKeeper&) {}
template <class T>
void VisitAssets(std::shared_ptr<T>& value, AssetKeeper& keeper) {
  keeper.Visit(value);
}
template <class T>
void VisitAssets(std::vector<T>& list, AssetKeeper& keeper);

template <class T>
requires describe::Described<T>
void VisitAssets(T& record, AssetKeeper& keeper) {
  describe::ForEachValue(record, [&](const auto&, auto& member) { VisitAssets(member, keeper); });
}

template <class T>
void VisitAssets(std::vector<T>& list, AssetKeeper& keeper) {
  if constexpr (!std::is_same_v<T, bool>) {
    for (T& element : list) VisitAssets(element, keeper);
  }
}

template <class T>
void Redirect(T&, const Copies&) {}

template <class T>
void Redirect(Handle<T>& value, const Copies& copies) {
  value = copies.Of(value);
}

template <class... Args>
void Redirect(Event<Args...>& value, const Copies& copies) {
  const auto authored = value.Authored();
  value.Clear();
  for (const auto& original : authored) {
    auto binding = std::make_shared<Binding>(*original);
    binding->Target = copies.Of(binding->Target);
    value.Add(std::move(binding));
  }
}

template <class T>
void Redirect(std::vector<T>& list, const Copies& copies);

template <class T>
requires describe::Described<T>
void Redirect(T& record, const Copies& copies) {
  describe::ForEachValue(record, [&](const auto&, auto& member) { Redirect(member, copies); });
}

template <class T>
void Redirect(std::vector<T>& list, const Copies& copies) {
  if constexpr (!std::is_same_v<T, bool>) {
    for (T& element : list) Redirect(element, copies);
  }
}

// Whether the reference that is stored at a place belongs to this value; `name` then says which it is:
// ".Rows[2].Label".
template <class T>
bool FindReference(const T&, const void*, std::string&) {
  return false;
}
template <class T>
bool FindReference(const Handle<T>& value, const void* place, std::string&) {
  return &value == place;
}
template <class T>
bool FindReference(const std::vector<T>& list, const void* place, std::string& name);

template <class T>
requires describe::Described<T>
bool FindReference(const T& record, const void* place, std::string& name) {
  bool isFound = false;
  describe::ForEachValue(record, [&](const auto& field, const auto& member) {
    if (isFound || !FindReference(member, place, name)) return;
    isFound = true;
    name = "." + std::string(field.Name) + name;
  });
  return isFound;
}

template <class T>
bool FindReference(const std::vector<T>& list, const void* place, std::string& name) {
  if constexpr (!std::is_same_v<T, bool>) {
    for (std::size_t i = 0; i < list.size(); ++i) {
      if (!FindReference(list[i], place, name)) continue;
      name = "[" + std::to_string(i) + "]" + name;
      return true;
    }
  }
  return false;
}

template <class Class, class Result>
void ParameterOf(Result (Class::*)());
template <class Class, class Result>
void ParameterOf(Result (Class::*)() const);
template <class Class, class Result, class Parameter>
std::remove_cvref_t<Parameter> ParameterOf(Result (Class::*)(Parameter));
template <class Class, class Result, class Parameter>
std::remove_cvref_t<Parameter> ParameterOf(Result (Class::*)(Parameter) const);

template <class T, std::size_t Index>
inline constexpr auto OperationOf = std::get<Index>(T::Operations());

template <class T, std::size_t Index>
constexpr OperationInfo DescribeOperation() {
  using Parameter = decltype(ParameterOf(OperationOf<T, Index>.Call));
  if constexpr (std::is_void_v<Parameter>) {
    return {OperationOf<T, Index>.Name, [](const Argument& value) { return value.index() == 0; },
            [](Component& component, const Argument&) {
              (static_cast<T&>(component).*OperationOf<T, Index>.Call)();
            }};
  } else {
    return {OperationOf<T, Index>.Name,
            [](const Argument& value) { return ArgumentAs<Parameter>(value).has_value(); },
            [](Component& component, const Argument& value) {
              (static_cast<T&>(component).*OperationOf<T, Index>.Call)(*ArgumentAs<Parameter>(value));
            }};
  }
}

template <class T>
inline constexpr ValueType ValueTypeOf = {
    [](const describe::Json& json, void* value, const std::string& place) {
      describe::ReadJson(json, *static_cast<T*>(value), place);
    },
    [](const describe::Json& json, const std::string& place, const ReportPlace& report) {
      describe::FindUnknownMembers<T>(json, place, report);
    },
    [](const void* from, void* to, const Copies& copies) {
      T& copy = *static_cast<T*>(to);
      copy = *static_cast<const T*>(from);
      Redirect(copy, copies);
    },
    [](void* value, AssetKeeper& keeper) { VisitAssets(*static_cast<T*>(value), keeper); },
    [](const void* value, const void* place, std::string& name) {
      return FindReference(*static_cast<const T*>(value), place, name);
    }};

// The fields of a record, which lie at the same distance from its Base in all records of the type.
template <class Base, class T>
std::span<const MemberInfo> MembersOf(const T& record) {
  if constexpr (describe::Described<T>) {
    static const auto members = [&] {
      const auto* const start = reinterpret_cast<const char*>(static_cast<const Base*>(&record));
      std::array<MemberInfo, describe::FieldsOf<T>.Size> list;
      MemberInfo* next = list.data();
      describe::ForEachValue(record, [&]<class Field, class Value>(const Field& field, const Value& value) {
        *next = {field.Name, reinterpret_cast<const char*>(&value) - start, &ValueTypeOf<Value>, nullptr};
        if constexpr (requires { field.Form.NumberOf(std::string_view()); }) {
          static_assert(std::is_same_v<Value, int>);
          next->NumberOf = field.Form.NumberOf;
        }
        ++next;
      });
      return list;
    }();
    return members;
  } else {
    return {};
  }
}

// Reports each field that is wrong, and reads the others.
void ReadMembers(void* record, std::span<const MemberInfo> members, const describe::Json& json,
                 SceneReader& reader);
template <class T>
void ReadRecord(T& record, const describe::Json& json, SceneReader& reader) {
  ReadMembers(&record, MembersOf<T>(record), json, reader);
}

}  // namespace detail

// A described record as an asset: Resources::Load<Mapper>("Config/Mapper") is data/Config/Mapper.json, by the
// names of its fields, and components can name it in a field of type std::shared_ptr<const Mapper>. It may
// refer to templates and other assets, which may refer to it.
template <class T>
void RegisterAsset() {
  Resources::SetLoader<T>([](const std::string& path) -> std::shared_ptr<T> {
    auto asset = std::make_shared<T>();
    const bool exists = SceneReader::ReadAsset(path, [&](const describe::Json& json, SceneReader& reader) {
      Resources::Provide<T>(path, asset);
      detail::ReadRecord(*asset, json, reader);
      reader.KeepTemplates(asset);
    });
    return exists ? asset : nullptr;
  });
}

template <class T>
void RegisterComponent(std::string_view name) {
  ComponentType type{name,
                     hooks::Of<T>(),
                     [] { return std::unique_ptr<Component>(new T); },
                     [](const Component& component) {
                       return detail::MembersOf<Component>(static_cast<const T&>(component));
                     },
                     {}};
  if constexpr (requires { T::Operations(); }) {
    static constexpr auto operations = []<std::size_t... Index>(std::index_sequence<Index...>) {
      return std::array{detail::DescribeOperation<T, Index>()...};
    }
    (std::make_index_sequence<std::tuple_size_v<decltype(T::Operations())>>());
    type.Operations = operations;
  }
  ComponentType::Add(typeid(T), type);
}

}  // namespace nimbrel::platform
