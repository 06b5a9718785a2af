/*
 * Reads, copies and searches components by tables of members, where an entry gives a name, a byte
 * offset and a type that knows how to treat the value. At adds the offset to the component's
 * address, and the walks hand the resulting place to the member's type. What is wrong in the JSON
 * goes to the SceneReader as a report, so one bad field doesn't keep the others from being read.
 */
#include "platform/describe/ComponentTypes.h"

#include "platform/describe/RegisterComponent.h"

namespace nimbrel::platform {

using describe::Json;

static void* At(void* record, const MemberInfo& member) {
  return static_cast<char*>(record) + member.Offset;
}
static const void* At(const void* record, const MemberInfo& member) {
  return static_cast<const char*>(record) + member.Offset;
}

static void ReadMember(void* value, const MemberInfo& member, const Json& json) {
  // A string is looked up as a name just where the member has NumberOf. The result is written
  // through an int pointer, so such a member must be an int underneath.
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
  // The offsets come from `from` and are used on both sides, so `to` has to be of the same
  // component type.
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
    // Put together from the inside out: the type leaves "[2].Label", and the member Rows makes it
    // ".Rows[2].Label".
    name = "." + std::string(member.Name) + name;
    return true;
  }
  return false;
}

}  // namespace nimbrel::platform
