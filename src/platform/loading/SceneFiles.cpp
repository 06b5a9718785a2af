#include "platform/loading/SceneFiles.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <filesystem>
#include <map>
#include <set>

#include "platform/loading/Ahead.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/motion/Animator.h"
#include "platform/ui/Localisation.h"
#include "platform/values/Place.h"

namespace nimbrel::platform {

using describe::Json;

// ---------------------------------------------------------------- building objects

namespace {
struct KnownTemplate {
  // Null when it can't be read.
  std::unique_ptr<Node> Root;
  // The other templates that it names, and the assets that name it.
  std::set<std::string> Named;
  std::vector<std::weak_ptr<const void>> Holders;
  std::optional<AssetKeeper> Released;
};
std::map<std::string, KnownTemplate, std::less<>>& templates =
    *new std::map<std::string, KnownTemplate, std::less<>>;
// The templates that each scene names.
std::map<std::string, std::set<std::string>>& namedInScenes =
    *new std::map<std::string, std::set<std::string>>;
// Those on the way, the outermost first. Others may refer to them, but not contain them.
std::vector<std::string>& beingRead = *new std::vector<std::string>;
}  // namespace

class SceneFiles::Builder {
 public:
  explicit Builder(std::string file) : _reader(std::move(file)) {}

  std::optional<Json> ReadFile(const std::string& importedFrom = "") {
    auto text = Resources::ReadText(_reader._file);
    if (!text && Importer && !importedFrom.empty()) text = Importer(importedFrom);
    if (!text) {
      _reader.Report("", "no such file");
      return std::nullopt;
    }
    try {
      Json json = describe::ParseJson(*text);
      if (json.is_object()) return json;
      _reader.Report("", "expected an object");
    } catch (const describe::JsonError& error) {
      _reader.Report("", error.what());
    }
    return std::nullopt;
  }

  std::unique_ptr<Node> BuildRoot(const Json& json) {
    auto root = Build(json, "");
    if (root) _reader._roots.push_back(root.get());
    return root;
  }

  SceneReader& Reader() { return _reader; }

  // The fields of one more component. False when that was all.
  bool ReadComponent() {
    if (_read == _toRead.size()) return false;
    const Fields& fields = _toRead[_read++];
    _reader._reads = {fields.Owner, fields.Type};
    detail::ReadMembers(fields.Target, fields.Type->Members(*fields.Target), *fields.Source, _reader);
    _reader._reads = {};
    return true;
  }
  float Progress() const { return float(_read) / float(std::max<std::size_t>(_toRead.size(), 1)); }

  void Report(const std::string& place, const std::string& problem) { _reader.Report(place, problem); }

 private:
  std::unique_ptr<Node> Build(const Json& json, const std::string& parentPath) {
    if (!json.is_object()) {
      _reader.Report(parentPath, "expected an object");
      return nullptr;
    }
    std::unique_ptr<Node> node;
    std::string name, source;
    Read(json, "Template", source, parentPath);
    const auto loop = std::find(beingRead.begin(), beingRead.end(), source);
    if (loop != beingRead.end()) {
      std::string way = source;
      for (auto next = loop + 1; next != beingRead.end(); ++next) way += " > " + *next;
      _reader.Report(parentPath, "a template that contains itself: " + way + " > " + source);
    } else if (!source.empty()) {
      if (const Node* original = Template(source)) {
        node = original->CopyAsleep();
      } else {
        _reader.Report(parentPath, "missing template \"" + source + "\"");
      }
    }
    if (!node) node.reset(new Node);
    Read(json, "Name", node->Name, parentPath);
    Apply(json, *node, parentPath.empty() ? node->Name : parentPath + "/" + node->Name);
    return node;
  }

  void Apply(const Json& json, Node& node, const std::string& path) {
    if (const auto rect = json.find("Rect"); rect != json.end()) {
      ReadRect(*rect, node, path);
      if (rect->is_object() && rect->contains("Margin") && json.contains("Position"))
        _reader.Report(path, "Margin and Position both say where it is");
    }
    for (const auto& [key, value] : json.items()) {
      if (key == "Name" || key == "Template" || key == "Rect") {
        continue;
      } else if (key == "Tag") {
        Read(json, key, node.Tag, path);
      } else if (key == "Layer") {
        std::string layer;
        Read(json, key, layer, path);
        node.Layer = LayerNumber(layer);
      } else if (key == "Active") {
        Read(json, key, node._activeSelf, path);
      } else if (key == "Position") {
        Read(json, key, node._position, path);
      } else if (key == "Rotation") {
        Read(json, key, node.Rotation, path);
      } else if (key == "Scale") {
        Read(json, key, node.Scale, path);
      } else if (key == "Children") {
        ReadChildren(value, node, path);
      } else {
        AddComponents(key, value, node, path);
      }
    }
  }

  void ReadRect(const Json& json, Node& node, const std::string& path) {
    RectLayout& rect = node.Rect ? *node.Rect : node.Rect.emplace();
    const std::string place = path + ".Rect";
    if (json.is_string()) return SetAnchor(json.get<std::string>(), rect, place);
    if (!json.is_object()) return _reader.Report(place, "expected an object or a word such as \"Fill\"");
    // The word first, since the others may differ from it.
    if (const auto word = json.find("Anchor"); word != json.end())
      SetAnchor(word->is_string() ? word->get<std::string>() : word->dump(), rect, place);
    for (const auto& [key, value] : json.items()) {
      Vector2* const target = key == "AnchorMin"   ? &rect.AnchorMin
                              : key == "AnchorMax" ? &rect.AnchorMax
                              : key == "Pivot"     ? &rect.Pivot
                              : key == "Size"      ? &rect.SizeDelta
                                                   : nullptr;
      const auto corner = value.is_string() && key == "Pivot"
                              ? describe::EnumFromName<Place>(value.get_ref<const std::string&>())
                              : std::nullopt;
      if (corner) {
        rect.Pivot = PointOf(*corner);
      } else if (target) {
        Read(json, key, *target, place);
      } else if (key != "Anchor" && key != "Margin") {
        _reader.Report(place + "." + key, "unknown field");
      }
    }
    if (json.contains("Margin")) ReadMargin(json, node, place);
  }

  void SetAnchor(const std::string& word, RectLayout& rect, const std::string& place) {
    const bool fills = word.starts_with("Fill");
    const auto at = describe::EnumFromName<Place>(word == "Fill" ? "Center" : word.substr(fills ? 4 : 0));
    if (!at || (fills && static_cast<int>(*at) % 2 == 0 && *at != Place::Center))
      return _reader.Report(place, "unknown anchor \"" + word + "\"");
    rect.AnchorMin = rect.AnchorMax = PointOf(*at);
    rect.Pivot = fills ? PointOf(*at) : Vector2(0.5f);
    // As long as its parent along that edge, or everywhere.
    for (int axis = 0; axis < 2 && fills; ++axis) {
      if (rect.AnchorMin[axis] != 0.5f) continue;
      rect.AnchorMin[axis] = 0;
      rect.AnchorMax[axis] = 1;
      rect.SizeDelta[axis] = 0;
    }
  }

  // How far the edges keep from those that they are anchored to.
  void ReadMargin(const Json& json, Node& node, const std::string& place) {
    std::vector<float> numbers;
    Read(json, "Margin", numbers, place);
    if (numbers.size() != 2 && numbers.size() != 4)
      return _reader.Report(place + ".Margin", "expected 2 or 4 numbers");
    const Vector2 low(numbers[0], numbers[1]), high(numbers[numbers.size() - 2], numbers.back());
    RectLayout& rect = *node.Rect;
    for (int axis = 0; axis < 2; ++axis) {
      const float anchor = rect.AnchorMin[axis];
      if (anchor != rect.AnchorMax[axis]) {
        rect.SizeDelta[axis] = -low[axis] - high[axis];
        node._position[axis] = glm::mix(low[axis], -high[axis], rect.Pivot[axis]);
      } else {
        const float inwards = anchor == 1 ? -high[axis] : low[axis];
        node._position[axis] = inwards + (rect.Pivot[axis] - anchor) * rect.SizeDelta[axis];
      }
    }
  }

  // One letter too many, too few, or another one. Numbers and capitals tell pieces of a kind apart.
  static bool IsMisspelt(std::string_view name, std::string_view known) {
    if (std::min(name.size(), known.size()) < 4) return false;
    const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    while (!name.empty() && !known.empty() && same(name.front(), known.front())) {
      name.remove_prefix(1);
      known.remove_prefix(1);
    }
    while (!name.empty() && !known.empty() && same(name.back(), known.back())) {
      name.remove_suffix(1);
      known.remove_suffix(1);
    }
    const auto isSmall = [](std::string_view rest) { return rest.empty() || std::islower(rest[0]); };
    return name.size() <= 1 && known.size() <= 1 && isSmall(name) && isSmall(known);
  }

  // A change to a child that the template hasn't got would pass for a new child.
  void CheckNewChild(const Json& child, const std::string& name, const Node& parent, std::size_t inherited,
                     const std::string& path) {
    if (inherited == 0) return;
    for (std::size_t i = 0; i < inherited; ++i) {
      const std::string& known = parent.Child(i).Name;
      if (IsMisspelt(name, known))
        return _reader.Report(path, "the template has no \"" + name + "\", but \"" + known + "\"");
    }
    if (parent.Rect && !child.contains("Rect"))
      _reader.Report(path, "the template has no \"" + name + "\", and a new child needs a Rect");
  }

  void ReadChildren(const Json& json, Node& node, const std::string& path) {
    if (!json.is_array()) return _reader.Report(path + ".Children", "expected a list");
    // Those that came with a template can be changed by their names.
    const std::size_t inherited = node.ChildCount();
    for (const Json& child : json) {
      std::string name;
      if (child.is_object() && !child.contains("Template")) Read(child, "Name", name, path);
      Node* existing = nullptr;
      for (std::size_t i = 0; i < inherited && !existing; ++i) {
        if (!name.empty() && node.Child(i).Name == name) existing = &node.Child(i);
      }
      if (existing) {
        Apply(child, *existing, path + "/" + name);
        continue;
      }
      if (!name.empty()) CheckNewChild(child, name, node, inherited, path);
      if (auto built = Build(child, path)) {
        node.Adopt(std::move(built));
      }
    }
  }

  void AddComponents(const std::string& name, const Json& json, Node& node, const std::string& path) {
    const ComponentType* type = ComponentType::Find(name);
    if (!type) return _reader.Report(path + "." + name, "neither a field nor a registered component");
    std::vector<Component*> existing;
    for (const auto& component : node._components) {
      if (ComponentType::Of(*component) == type) existing.push_back(component.get());
    }
    const std::size_t count = json.is_array() ? json.size() : 1;
    std::size_t next = 0;
    for (std::size_t i = 0; i < count; ++i) {
      const Json& fields = json.is_array() ? json[i] : json;
      if (!fields.is_object()) {
        _reader.Report(path + "." + name, "expected an object");
        continue;
      }
      if (next == existing.size()) {
        auto component = type->Make();
        existing.push_back(component.get());
        node.Attach(std::move(component), type->Hooks);
      }
      Component& component = *existing[next++];
      Read(fields, "Enabled", component._enabled, path + "." + name);
      _toRead.push_back({&node, &component, type, &fields});
    }
  }

  template <class T>
  void Read(const Json& json, const std::string& key, T& value, const std::string& path) {
    const auto found = json.find(key);
    if (found == json.end()) return;
    try {
      describe::ReadJson(*found, value, key);
    } catch (const describe::JsonError& error) {
      _reader.Report(path, error.what());
    }
  }

  // Read when all objects of the file are there, since they refer to them.
  struct Fields {
    Node* Owner;
    Component* Target;
    const ComponentType* Type;
    const Json* Source;
  };

  SceneReader _reader;
  std::vector<Fields> _toRead;
  std::size_t _read = 0;
};

class SceneFiles::Reading::Work {
 public:
  Work(const std::string& scene, bool isAhead) : _builder("scenes/" + scene + ".json"), _scene(scene) {
    if (isAhead) _ahead.emplace(scene);
  }

  // One step; false when there is none left.
  bool Step() {
    if (_ahead && _nextTemplate < _ahead->Templates().size()) {
      // Each by itself, before the objects ask for all of them.
      Template(_ahead->Templates()[_nextTemplate++]);
      return true;
    }
    const SceneReader::Turn turn(_builder.Reader());
    if (!_json) return Begin();
    if (_nextRoot < _list->size()) {
      if (auto root = _builder.BuildRoot((*_list)[_nextRoot++])) Made.push_back(std::move(root));
      return true;
    }
    if (_builder.ReadComponent()) return true;
    IsWhole = true;
    namedInScenes[_scene] = std::move(_builder.Reader()._named);
    return false;
  }
  bool IsWaiting() const { return _ahead && !_ahead->IsDone(); }
  float Progress() const {
    return IsWaiting() ? 0.7f * _ahead->Progress() : _json ? 0.7f + 0.3f * _builder.Progress() : 0.7f;
  }

  Objects Made;
  bool IsWhole = false;

 private:
  bool Begin() {
    _json = _builder.ReadFile();
    if (!_json) return false;
    const auto list = _json->find("Objects");
    if (list == _json->end() || !list->is_array()) {
      _builder.Report("Objects", "expected a list");
      return false;
    }
    _list = &*list;
    return true;
  }

  std::optional<Ahead> _ahead;
  Builder _builder;
  std::string _scene;
  std::optional<Json> _json;
  const Json* _list = nullptr;
  std::size_t _nextTemplate = 0, _nextRoot = 0;
};

SceneFiles::Reading::Reading(std::string scene) : _work(std::make_unique<Work>(scene, true)) {}
SceneFiles::Reading::~Reading() = default;

bool SceneFiles::Reading::GoOn(double seconds) {
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + std::chrono::duration<double>(seconds);
  do {
    if (_work->IsWaiting()) return true;
    if (!_work->Step()) return false;
  } while (Clock::now() < end);
  return true;
}

float SceneFiles::Reading::Progress() const {
  return _work->Progress();
}

std::optional<SceneFiles::Objects> SceneFiles::Reading::Take() {
  return _work->IsWhole ? std::optional(std::move(_work->Made)) : std::nullopt;
}

std::optional<SceneFiles::Objects> SceneFiles::ReadScene(std::string_view name) {
  Reading::Work work(std::string(name), false);
  while (work.Step()) {
  }
  return work.IsWhole ? std::optional(std::move(work.Made)) : std::nullopt;
}

Node* SceneFiles::Template(std::string_view path) {
  if (SceneReader::_current) SceneReader::_current->_named.emplace(path);
  if (const auto known = templates.find(path); known != templates.end()) {
    if (Node* root = known->second.Root.get()) TakeUp(*root);
    return known->second.Root.get();
  }
  const auto place = templates.try_emplace(std::string(path)).first;
  Builder builder("templates/" + place->first + ".json");
  const SceneReader::Turn turn(builder.Reader());
  const auto json = builder.ReadFile(place->first);
  if (!json) return nullptr;
  beingRead.push_back(place->first);
  std::unique_ptr<Node>& root = place->second.Root;
  root = builder.BuildRoot(*json);
  if (root && root->Name.empty()) root->Name = path.substr(path.rfind('/') + 1);
  while (builder.ReadComponent()) {
  }
  place->second.Named = std::move(builder.Reader()._named);
  beingRead.pop_back();
  return root.get();
}

void SceneFiles::KeepTemplate(const std::string& path, const std::shared_ptr<const void>& holder) {
  templates[path].Holders.emplace_back(holder);
}

static void VisitAssets(Node& node, AssetKeeper& keeper) {
  for (const auto& component : node.Components()) {
    if (const ComponentType* type = ComponentType::Of(*component)) type->VisitAssets(*component, keeper);
  }
  for (const auto& child : node.Children()) VisitAssets(*child, keeper);
}

void SceneFiles::ReleaseTemplates(const std::string& scene) {
  std::set<std::string> used;
  const auto use = [&](const auto& self, const std::set<std::string>& named) -> void {
    for (const std::string& path : named) {
      const auto known = templates.find(path);
      if (used.insert(path).second && known != templates.end()) self(self, known->second.Named);
    }
  };
  use(use, namedInScenes[scene]);
  const auto paths = Resources::Paths();
  for (auto& [path, known] : templates) {
    if (!known.Root || known.Released || used.contains(path)) continue;
    VisitAssets(*known.Root, known.Released.emplace(paths));
    known.Root->_isReleased = true;
  }
  Node::_takeUpAssets = TakeUp;
  Resources::ReleaseUnused();
  // Assets that are still there may name some of them.
  for (auto& [path, known] : templates) {
    std::erase_if(known.Holders, [](const auto& holder) { return holder.expired(); });
    if (known.Released && !known.Holders.empty()) TakeUp(*known.Root);
  }
}

void SceneFiles::TakeUp(const Node& root) {
  if (!root._isReleased) return;
  for (auto& [path, known] : templates) {
    if (known.Root.get() != &root) continue;
    known.Root->_isReleased = false;
    AssetKeeper keeper = std::move(*known.Released);
    known.Released.reset();
    keeper.BeginToTakeUp();
    VisitAssets(*known.Root, keeper);
    return;
  }
}

void SceneFiles::Reset() {
  templates.clear();
  namedInScenes.clear();
}

// ---------------------------------------------------------------- checking

// Names each term once, where it is met first.
static void CheckTerms(const Node& root, const std::string& file, std::set<std::string>& known,
                       std::vector<std::string>& problems) {
  for (const Localize* label : root.GetAllBelow<Localize>(true)) {
    if (label->Term().empty() || !known.insert(label->Term()).second) continue;
    for (const std::string& language : Localisation::FindLanguagesWithout(label->Term())) {
      problems.push_back(file + ": " + label->Owner().Path() + ": no text for \"" + label->Term() + "\" in " +
                         language);
    }
  }
}

// A clip calls operations by name on whatever object it is played.
static void CheckAnimations(const Node& root, const std::string& file, std::vector<std::string>& problems) {
  for (const Animator* animator : root.GetAllBelow<Animator>(true)) {
    if (!animator->Controller) continue;
    for (const auto& layer : animator->Controller->Layers) {
      for (const auto& state : layer.States) {
        for (std::size_t i = 0; state.Clip && i < state.Clip->Events.size(); ++i) {
          const std::string& operation = state.Clip->Events[i].Operation;
          const auto& components = animator->Owner().Components();
          const bool isThere = std::any_of(components.begin(), components.end(), [&](const auto& component) {
            const ComponentType* type = ComponentType::Of(*component);
            const OperationInfo* found = type ? type->FindOperation(operation) : nullptr;
            return found && found->Accepts({});
          });
          if (!isThere) {
            problems.push_back(file + ": " + animator->Owner().Path() + ": the clip " + state.Clip->Name +
                               " calls " + operation + ", which no component there has");
          }
        }
      }
    }
  }
}

std::vector<std::string> SceneFiles::CheckAll() {
  std::vector<std::string> problems;
  std::vector<std::pair<std::string, std::shared_ptr<const Binding>>> elsewhere;
  SceneReader::_problems = &problems;
  SceneReader::_elsewhere = &elsewhere;
  std::vector<std::pair<std::string, Objects>> scenes;
  for (const std::string kind : {"templates", "scenes"}) {
    const std::filesystem::path folder = std::filesystem::path(Resources::Folder()) / kind;
    if (!std::filesystem::exists(folder)) continue;
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      if (entry.path().extension() != ".json") continue;
      names.push_back(entry.path().lexically_relative(folder).replace_extension().generic_string());
    }
    std::sort(names.begin(), names.end());
    for (const std::string& name : names) {
      if (kind == "templates") {
        Template(name);
      } else if (name != "order") {
        if (auto objects = ReadScene(name)) scenes.emplace_back("scenes/" + name, std::move(*objects));
      }
    }
  }
  SceneReader::_problems = nullptr;
  SceneReader::_elsewhere = nullptr;

  std::vector<Node*> roots;
  std::set<std::string> terms;
  const auto check = [&](const Node& root, const std::string& file) {
    CheckAnimations(root, file, problems);
    CheckTerms(root, file, terms, problems);
  };
  for (const auto& [path, known] : templates) {
    // A model gets the components that its clips call where it is used.
    if (known.Root && Resources::ReadText("templates/" + path + ".json"))
      check(*known.Root, "templates/" + path);
  }
  for (const auto& [file, objects] : scenes) {
    for (const auto& root : objects) {
      roots.push_back(root.get());
      check(*root, file);
    }
  }
  // What a scene expects of the others: an object of that name in any of them.
  for (const auto& [place, binding] : elsewhere) {
    std::vector<Node*> found;
    for (Node* root : roots) SceneReader::FindByEnd(*root, binding->Elsewhere, found);
    const ComponentType* type = binding->Type;
    const bool exists =
        std::any_of(found.begin(), found.end(), [&](const Node* node) { return type->FindOn(*node); });
    if (!exists)
      problems.push_back(place + ": no scene has \"" + binding->Elsewhere + "\" with such a component");
  }
  return problems;
}

}  // namespace nimbrel::platform
