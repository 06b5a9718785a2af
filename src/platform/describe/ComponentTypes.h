#pragma once
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "platform/describe/Binding.h"
#include "platform/scene/Component.h"

namespace nimbrel::platform {

// A component names what a scene file may set and call, once:
//
//   class DropdownMenu : public Component {
//    public:
//     void Show();
//     static constexpr auto Fields() {
//       return describe::List(describe::Field("ButtonIcon", &DropdownMenu::ButtonIcon));
//     }
//     static constexpr auto Operations() { return std::tuple(Operation("Show", &DropdownMenu::Show)); }
//   };
//
// and is made known by RegisterComponent<DropdownMenu>("DropdownMenu") (describe/RegisterComponent.h).
// Fields can be numbers, texts, enumerations, vectors, colours, assets (shared_ptr), events, references to
// objects and components (Handle), described records, and lists of all these.
template <class Member>
struct Operation {
  std::string_view Name;
  Member Call;
  constexpr Operation(std::string_view name, Member call) : Name(name), Call(call) {}
};

struct OperationInfo {
  std::string_view Name;
  // Whether the operation can be called with this argument.
  bool (*Accepts)(const Argument&);
  void (*Call)(Component&, const Argument&);
};

class SceneReader;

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

struct ComponentType {
  std::string_view Name;
  std::uint16_t Hooks;
  std::unique_ptr<Component> (*Make)();
  void (*Read)(Component&, const nlohmann::ordered_json&, SceneReader&);
  void (*CopyFields)(const Component& from, Component& to, const Copies&);
  std::vector<OperationInfo> Operations;

  const OperationInfo* FindOperation(std::string_view name) const;

  // Null for a type that was not registered.
  static const ComponentType* Find(std::string_view name);
  static const ComponentType* Of(const Component& component);
  static void Add(const std::type_info& type, ComponentType description);
};

}  // namespace nimbrel::platform
