#include "platform/loading/SceneReader.h"

#include <algorithm>

#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/loading/SceneFiles.h"

namespace nimbrel::platform {

using describe::Json;

// Whether the object's path ends like this.
static bool EndsWith(const Node& node, std::string_view path) {
  const std::size_t slash = path.rfind('/');
  if (slash == std::string_view::npos) return node.Name == path;
  return node.Name == path.substr(slash + 1) && node.Parent() &&
         EndsWith(*node.Parent(), path.substr(0, slash));
}

void SceneReader::FindByEnd(Node& node, std::string_view path, std::vector<Node*>& found) {
  if (EndsWith(node, path)) found.push_back(&node);
  for (const auto& child : node.Children()) FindByEnd(*child, path, found);
}

static Node* FollowSteps(Node* node, std::string_view steps) {
  while (node && !steps.empty()) {
    const std::size_t slash = steps.find('/');
    const std::string_view step = steps.substr(0, slash);
    if (step == "..") {
      node = node->Parent();
    } else if (step != ".") {
      node = node->Find(step);
    }
    steps = slash == std::string_view::npos ? std::string_view() : steps.substr(slash + 1);
  }
  return node;
}

void SceneReader::Report(const std::string& place, const std::string& problem) {
  std::string line = _file + ": " + place + (place.empty() ? "" : ": ") + problem;
  if (_problems) {
    _problems->push_back(std::move(line));
  } else {
    Log::Error("{0}", line);
  }
}

std::string SceneReader::PlaceOf(const std::string& field) const {
  if (!_reads.Owner) return field;
  std::string place = _reads.Owner->Path() + "/";
  place += _reads.Type->Name;
  return field.empty() ? place : place + "." + field;
}

void SceneReader::ReportField(const std::string& field, const std::string& problem) {
  Report(PlaceOf(field), problem);
}

void SceneReader::ReportMissing(const std::string& field, const std::string& asset) {
  const std::string problem = "missing asset \"" + asset + "\"";
  if (_current) return _current->ReportField(field, problem);
  Log::Error("{0}: {1}", field, problem);
}

bool SceneReader::ReadAsset(const std::string& path,
                            const std::function<void(const Json&, SceneReader&)>& read) {
  const std::string file = path + ".json";
  const auto text = Resources::ReadText(file);
  if (!text) return false;
  SceneReader reader(file);
  const Turn turn(reader);
  try {
    const Json json = describe::ParseJson(*text);
    if (!json.is_object()) throw describe::JsonError("", "expected an object");
    read(json, reader);
  } catch (const describe::JsonError& error) {
    reader.Report("", error.what());
  }
  return true;
}

Node* SceneReader::Look(std::string_view reference, bool& isAmbiguous) const {
  if (reference.starts_with('.')) return FollowSteps(_reads.Owner, reference);
  std::vector<Node*> found;
  for (Node* root : _roots) FindByEnd(*root, reference, found);
  // A whole path from the top means what it says, whatever else ends like it.
  const auto isWhole = [&](const Node* node) { return node->Path() == reference; };
  if (std::count_if(found.begin(), found.end(), isWhole) == 1) {
    return *std::find_if(found.begin(), found.end(), isWhole);
  }
  isAmbiguous = found.size() > 1;
  return found.size() == 1 ? found[0] : nullptr;
}

Node* SceneReader::FindObject(const std::string& reference, const std::string& place) {
  constexpr std::string_view templates = "template:";
  if (reference.starts_with(templates)) {
    const std::size_t inside = reference.find('#');
    const std::string path = reference.substr(templates.size(), inside - templates.size());
    Node* found = SceneFiles::Template(path);
    if (!found) ReportField(place, "missing template \"" + path + "\"");
    if (!found || inside == std::string::npos) return found;
    found = found->Find(std::string_view(reference).substr(inside + 1));
    if (!found) ReportField(place, "\"" + reference + "\": no such object in the template");
    return found;
  }
  bool isAmbiguous = false;
  Node* found = Look(reference, isAmbiguous);
  if (!found) {
    ReportField(place, isAmbiguous ? "several objects are called \"" + reference + "\""
                                   : "no object called \"" + reference + "\"");
  }
  return found;
}

std::shared_ptr<const Binding> SceneReader::Bind(const std::string& text, const std::string& place,
                                                 const Argument& passed) {
  const auto refuse = [&](const std::string& problem) {
    ReportField(place, "\"" + text + "\": " + problem);
    return nullptr;
  };
  const std::size_t bracket = text.find('(');
  std::string_view call = std::string_view(text).substr(0, bracket);
  std::string_view object = ".";
  if (const std::size_t slash = call.rfind('/'); slash != std::string_view::npos) {
    object = call.substr(0, slash);
    call.remove_prefix(slash + 1);
  }
  const std::size_t dot = call.find('.');
  if (dot == std::string_view::npos) return refuse("expected Object/Component.Operation()");

  auto binding = std::make_shared<Binding>();
  binding->Type = ComponentType::Find(call.substr(0, dot));
  if (!binding->Type) return refuse("unknown component");
  binding->Operation = binding->Type->FindOperation(call.substr(dot + 1));
  if (!binding->Operation) return refuse("unknown operation");

  binding->PassesOn = bracket == std::string::npos;
  if (binding->PassesOn) {
    // Which texts fit is only known when they come.
    const bool fits = binding->Operation->Accepts({}) || binding->Operation->Accepts(passed) ||
                      std::holds_alternative<std::string>(passed);
    if (!fits) return refuse("the operation needs an argument that the event doesn't have");
  } else {
    if (text.back() != ')') return refuse("expected a closing bracket");
    const std::string argument = text.substr(bracket + 1, text.size() - bracket - 2);
    const Json value = Json::parse(argument, nullptr, false);
    if (value.is_boolean()) {
      binding->Value = value.get<bool>();
    } else if (value.is_number()) {
      binding->Value = value.get<double>();
    } else if (value.is_string()) {
      binding->Value = value.get<std::string>();
    } else if (!argument.empty()) {
      binding->Value = argument;  // the name of an enumeration's member
    }
    if (!binding->Operation->Accepts(binding->Value)) return refuse("the argument doesn't fit");
  }

  bool isAmbiguous = false;
  if (const Node* node = Look(object, isAmbiguous)) {
    binding->Target = binding->Type->FindOn(*node);
    if (!binding->Target) return refuse("the object has no such component");
  } else if (isAmbiguous) {
    return refuse("several objects are called so");
  } else if (object.starts_with('.')) {
    return refuse("no such object");
  } else {
    binding->Elsewhere = object;
    if (_elsewhere) _elsewhere->emplace_back(_file + ": " + PlaceOf(place), binding);
  }
  return binding;
}

void SceneReader::KeepTemplates(const std::shared_ptr<const void>& holder) {
  for (const std::string& path : _named) SceneFiles::KeepTemplate(path, holder);
}

}  // namespace nimbrel::platform
