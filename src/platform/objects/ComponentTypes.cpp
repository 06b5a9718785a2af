#include "platform/objects/ComponentTypes.h"

#include <algorithm>
#include <map>
#include <typeindex>
#include <unordered_map>

#include "platform/device/Log.h"
#include "platform/loading/Components.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/objects/Node.h"

namespace nimbrel::describe {

void JsonForm<glm::vec4>::Read(const Json& json, glm::vec4& value, const std::string& place) {
  if (!json.is_string()) return detail::ReadVector<4>(json, value, place);
  const auto& text = json.get_ref<const std::string&>();
  const bool isHex = text.find_first_not_of("0123456789abcdefABCDEF", 1) == std::string::npos;
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#' || !isHex) {
    throw JsonError(place, "expected a colour such as \"#FF8000\"");
  }
  value.a = 1;
  for (std::size_t i = 0; 2 * i + 2 < text.size(); ++i) {
    value[i] = std::stoi(text.substr(2 * i + 1, 2), nullptr, 16) / 255.0f;
  }
}

void JsonForm<platform::LayerMask>::Read(const Json& json, platform::LayerMask& value,
                                         const std::string& place) {
  std::vector<std::string> names;
  ReadJson(json, names, place);
  const auto isLeftOut = [](const std::string& name) { return name.starts_with('!'); };
  value.Bits = !names.empty() && std::all_of(names.begin(), names.end(), isLeftOut) ? ~0u : 0u;
  for (const std::string& name : names) {
    const std::uint32_t bit = 1u << platform::LayerNumber(name.substr(isLeftOut(name)));
    isLeftOut(name) ? value.Bits &= ~bit : value.Bits |= bit;
  }
}

}  // namespace nimbrel::describe

namespace nimbrel::platform {

using describe::Json;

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
  RegisterPlatformComponents();
  const auto found = types.ByName.find(name);
  return found == types.ByName.end() ? nullptr : &found->second;
}

const ComponentType* ComponentType::Of(const Component& component) {
  RegisterPlatformComponents();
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

static void* At(void* record, const MemberInfo& member) {
  return static_cast<char*>(record) + member.Offset;
}
static const void* At(const void* record, const MemberInfo& member) {
  return static_cast<const char*>(record) + member.Offset;
}

static void ReadMember(void* value, const MemberInfo& member, const Json& json) {
  if (member.NumberOf && json.is_string()) {
    const auto number = member.NumberOf(json.get_ref<const std::string&>());
    if (!number) throw describe::JsonError(std::string(member.Name), "unknown name " + json.dump());
    *static_cast<int*>(value) = *number;
  } else {
    member.Type->Read(json, value, std::string(member.Name));
  }
}

void detail::ReadMembers(void* record, std::span<const MemberInfo> members, const Json& json,
                         SceneReader& reader) {
  for (const MemberInfo& member : members) {
    const auto found = json.find(member.Name);
    if (found == json.end() || found->is_null()) continue;
    try {
      ReadMember(At(record, member), member, *found);
    } catch (const describe::JsonError& error) {
      reader.Report("", error.what());
    }
  }
  const ReportPlace report = [&](const std::string& place) { reader.Report(place, "unknown field"); };
  for (const auto& [key, value] : json.items()) {
    bool isKnown = key == "Enabled";
    for (const MemberInfo& member : members) {
      if (member.Name != key) continue;
      isKnown = true;
      member.Type->FindUnknownMembers(value, key, report);
    }
    if (!isKnown) report(key);
  }
}

void ComponentType::Read(Component& component, const Json& json, SceneReader& reader) const {
  detail::ReadMembers(&component, Members(component), json, reader);
}

void ComponentType::CopyFields(const Component& from, Component& to, const Copies& copies) const {
  for (const MemberInfo& member : Members(from))
    member.Type->Copy(At(&from, member), At(&to, member), copies);
}

void ComponentType::VisitAssets(Component& component, AssetKeeper& keeper) const {
  for (const MemberInfo& member : Members(component)) {
    member.Type->VisitAssets(At(&component, member), keeper);
  }
}

bool ComponentType::FindReference(const Component& component, const void* place, std::string& name) const {
  for (const MemberInfo& member : Members(component)) {
    if (!member.Type->FindReference(At(&component, member), place, name)) continue;
    name = "." + std::string(member.Name) + name;
    return true;
  }
  return false;
}

}  // namespace nimbrel::platform
