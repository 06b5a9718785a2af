#include "platform/objects/ComponentTypes.h"

#include <algorithm>
#include <map>
#include <typeindex>
#include <unordered_map>

#include "platform/device/Log.h"
#include "platform/objects/Node.h"

namespace nimbrel::platform {

// ---------------------------------------------------------------- which there are

namespace {

struct Types {
  std::map<std::string_view, ComponentType> ByName;
  std::unordered_map<std::type_index, const ComponentType*> ByType;
};
Types& types = *new Types;

}  // namespace

Component* ComponentType::FindOn(const Node& node) const {
  for (const auto& component : node.Components()) {
    if (Of(*component) == this) return component.get();
  }
  return nullptr;
}

const OperationInfo* ComponentType::FindOperation(std::string_view name) const {
  const auto found =
      std::find_if(Operations.begin(), Operations.end(), [&](auto& one) { return one.Name == name; });
  return found == Operations.end() ? nullptr : &*found;
}

const ComponentType* ComponentType::Find(std::string_view name) {
  const auto found = types.ByName.find(name);
  return found == types.ByName.end() ? nullptr : &found->second;
}

const ComponentType* ComponentType::Of(const Component& component) {
  const auto found = types.ByType.find(typeid(component));
  return found == types.ByType.end() ? nullptr : found->second;
}

void ComponentType::Add(const std::type_info& type, ComponentType description) {
  const auto [place, isNew] = types.ByName.emplace(description.Name, std::move(description));
  if (isNew) {
    types.ByType[type] = &place->second;
  } else if (!types.ByType.contains(type)) {
    Log::Error("Two components are called {0}; files get the first", place->first);
  }
}

void Binding::Call(const Argument& passed) const {
  Component* target = Target.Get();
  if (!target && !Elsewhere.empty()) {
    if (const Node* node = Node::FindByName(Elsewhere)) target = Type->FindOn(*node);
  }
  if (!target) return;
  const Argument& value = PassesOn && !Operation->Accepts({}) ? passed : Value;
  if (Operation->Accepts(value)) Operation->Call(*target, value);
}

// ---------------------------------------------------------------- their fields

void ComponentType::CopyFields(const Component& from, Component& to, const Copies& copies) const {
  for (const MemberInfo& member : Members(from)) member.Type->Copy(member.In(&from), member.In(&to), copies);
}

void ComponentType::VisitAssets(Component& component, AssetKeeper& keeper) const {
  for (const MemberInfo& member : Members(component)) {
    member.Type->VisitAssets(member.In(&component), keeper);
  }
}

bool ComponentType::FindReference(const Component& component, const void* place, std::string& name) const {
  for (const MemberInfo& member : Members(component)) {
    if (!member.Type->FindReference(member.In(&component), place, name)) continue;
    name = "." + std::string(member.Name) + name;
    return true;
  }
  return false;
}

}  // namespace nimbrel::platform
