#pragma once
#include <optional>
#include <string>
#include <type_traits>
#include <variant>

#include "describe/Enums.h"
#include "platform/objects/Object.h"

namespace nimbrel::platform {

class Component;
struct ComponentType;
struct OperationInfo;

// What a binding hands to the operation that it calls.
using Argument = std::variant<std::monostate, bool, double, std::string>;

// Events with more than one argument, or with one that scene files don't know, pass on nothing.
template <class... Args>
Argument MakeArgument(const Args&...) {
  return {};
}
template <class Arg>
Argument MakeArgument(const Arg& arg) {
  if constexpr (std::is_same_v<Arg, bool>) {
    return arg;
  } else if constexpr (std::is_arithmetic_v<Arg>) {
    return static_cast<double>(arg);
  } else if constexpr (std::is_convertible_v<Arg, std::string>) {
    return std::string(arg);
  } else {
    return {};
  }
}

// The argument as an operation's parameter; nothing when it doesn't fit.
template <class T>
std::optional<T> ArgumentAs(const Argument& argument) {
  if constexpr (std::is_same_v<T, bool>) {
    if (const bool* value = std::get_if<bool>(&argument)) return *value;
  } else if constexpr (std::is_arithmetic_v<T>) {
    if (const double* value = std::get_if<double>(&argument)) return static_cast<T>(*value);
  } else if constexpr (describe::NamedEnum<T>) {
    if (const std::string* name = std::get_if<std::string>(&argument)) {
      return describe::EnumFromName<T>(*name);
    }
  } else {
    if (const std::string* text = std::get_if<std::string>(&argument)) return T(*text);
  }
  return std::nullopt;
}

// A call of a described operation, as a scene file writes it:
//   "Panel/DropdownMenu.Show()"     on an object of the same file, found by the end of its path
//   "./ToggleButton.SetExpand(true)"  relative to the object that holds the event
//   "Field/InputChecker.OnValueChanged"  without brackets: passes on what the event says, if the operation
//                                        takes something
// An object that isn't in the file is looked up by name among the live ones at each call; when it is
// missing, the call does nothing.
struct Binding {
  Handle<Component> Target;
  std::string Elsewhere;
  const ComponentType* Type = nullptr;
  const OperationInfo* Operation = nullptr;
  Argument Value;
  bool PassesOn = false;

  void Call(const Argument& passed) const;
};

}  // namespace nimbrel::platform
