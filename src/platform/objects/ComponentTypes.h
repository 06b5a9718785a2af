#pragma once
#include <cstddef>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/objects/Binding.h"
#include "platform/objects/Component.h"

namespace nimbrel::platform {

struct OperationInfo {
  std::string_view Name;
  // Whether the operation can be called with this argument.
  bool (*Accepts)(const Argument&);
  void (*Call)(Component&, const Argument&);
};

// Which object of a copy stands for which of the original.
class Copies {
 public:
  void Add(const Object& original, Object& copy) { _copies[&original] = &copy; }
  // The same object when it is not part of what was copied.
  template <class T>
  Handle<T> Of(const Handle<T>& original) const {
    if (!original) return original;
    const auto found = _copies.find(original.Get());
    return found == _copies.end() ? original : Handle<T>(static_cast<T*>(found->second));
  }

 private:
  std::unordered_map<const Object*, Object*> _copies;
};

// Lets go of the assets that fields refer to, and takes them up again in the same order.
class AssetKeeper;

using ReportPlace = std::function<void(const std::string& place)>;

// What files and copies do with a described value. All fields of one type share it, whatever component they
// belong to: code of its own for each field would take minutes to compile.
struct ValueType {
  void (*Read)(const nlohmann::ordered_json&, void* value, const std::string& place);
  // Of what Read ignores.
  void (*FindUnknownMembers)(const nlohmann::ordered_json&, const std::string& place, const ReportPlace&);
  void (*Copy)(const void* from, void* to, const Copies&);
  void (*VisitAssets)(void* value, AssetKeeper&);
  // Whether the reference that is stored at this place belongs to the value, and the name of it.
  bool (*FindReference)(const void* value, const void* place, std::string& name);
};

struct MemberInfo {
  std::string_view Name;
  std::ptrdiff_t Offset;
  const ValueType* Type;
  std::optional<int> (*NumberOf)(std::string_view name);  // of numbers that have names

  void* In(void* record) const { return static_cast<char*>(record) + Offset; }
  const void* In(const void* record) const { return static_cast<const char*>(record) + Offset; }
};

struct ComponentType {
  std::string_view Name;
  std::uint16_t Hooks;
  std::unique_ptr<Component> (*Make)();
  // Its described fields; the same for every component of the type.
  std::span<const MemberInfo> (*Members)(const Component&);
  std::span<const OperationInfo> Operations;

  void CopyFields(const Component& from, Component& to, const Copies& copies) const;
  void VisitAssets(Component& component, AssetKeeper& keeper) const;
  // Whether one of its described references is stored at this place, and the name of it.
  bool FindReference(const Component& component, const void* place, std::string& name) const;
  const OperationInfo* FindOperation(std::string_view name) const;
  // The first component of the type on an object.
  Component* FindOn(const Node& node) const;

  // Null for a type that was not registered.
  static const ComponentType* Find(std::string_view name);
  static const ComponentType* Of(const Component& component);
  static void Add(const std::type_info& type, ComponentType description);
};

}  // namespace nimbrel::platform
