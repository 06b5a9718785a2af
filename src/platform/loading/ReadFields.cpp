// How the fields of components and assets are read from files.
#include <algorithm>

#include "platform/loading/RegisterComponent.h"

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
      ReadMember(member.In(record), member, *found);
    } catch (const describe::JsonError& error) {
      reader.ReportField("", error.what());
    }
  }
  const ReportPlace report = [&](const std::string& place) { reader.ReportField(place, "unknown field"); };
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

}  // namespace nimbrel::platform
