/*
 * Turns a C++ type that lists its fields into functions that read it from JSON, copy it, swap its
 * assets and find references in it. RegisterComponent packs these into a ComponentType, and
 * RegisterAsset sets a loader that shares ReadRecord with it. ReadRecord goes over the fields and
 * calls ReadJson, for which the JsonForm specialisations add vectors, assets, handles and events.
 * Handles and events ask SceneReader::Current(), so a reader has to be at work while they are
 * read. The other walks choose an overload by the kind of field and descend into lists and
 * described records.
 */
#pragma once
#include <glm/gtc/quaternion.hpp>
#include <typeinfo>
#include <utility>

#include "describe/Json.h"
#include "platform/describe/ComponentTypes.h"
#include "platform/describe/Resources.h"
#include "platform/scene/Event.h"
#include "platform/scene/Node.h"

// Makes component types and assets known to scene files. Heavy: include it only in the .cpp file of a module
// that lists its own.
namespace nimbrel::platform {

// What the description of a component or an asset needs while a file is read.
class SceneReader {
 public:
  // The one at work.
  static SceneReader& Current();
  // Reads data/PATH.json and hands it over. False when there is no such file; whatever else is wrong is
  // written as an error line.
  static bool ReadAsset(const std::string& path,
                        const std::function<void(const describe::Json&, SceneReader&)>& read);

  void Report(const std::string& place, const std::string& problem);
  // Also while an asset is read, whose file isn't part of a scene.
  static void ReportMissing(const std::string& place, const std::string& asset);
  // Null, with a report, when there is no such object.
  Node* FindObject(const std::string& reference, const std::string& place);
  // Templates that were named so far stay whole for as long as this is there.
  void KeepTemplates(const std::shared_ptr<const void>& holder);
  // `passed` is such a value as the event passes on.
  std::shared_ptr<const Binding> Bind(const std::string& text, const std::string& place,
                                      const Argument& passed);

 private:
  friend class SceneFiles;
  class Work;
  // Borrows the Work without owning it, so the Work has to outlive the reader.
  explicit SceneReader(Work& work) : _work(work) {}
  Work& _work;
};

}  // namespace nimbrel::platform

namespace nimbrel::describe {

namespace detail {
template <int Length, class Vector>
void ReadVector(const Json& json, Vector& value, const std::string& place) {
  if (!json.is_array() || json.size() != Length) {
    throw JsonError(place, "expected " + std::to_string(Length) + " numbers");
  }
  // Numbers are written one by one, so when the second of three is wrong, the first has already
  // changed. The index goes into the place: "Offset[1]".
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
  // Cleared first, so a path that can't be read or loaded leaves null and not the former asset.
  // The const is taken off for Load, so that fields of shared_ptr<const T> and shared_ptr<T> share
  // one loader and one kept asset.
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
  static void Read(const Json& json, platform::Handle<T>& value, const std::string& place) {
    std::string reference;
    ReadJson(json, reference, place);
    auto& reader = platform::SceneReader::Current();
    platform::Node* node = reader.FindObject(reference, place);
    if constexpr (std::is_same_v<T, platform::Node>) {
      value = node;
    } else {
      // When the object itself is missing, FindObject has already reported it, so the report below
      // is for an object that lacks the component.
      value = node ? node->Get<T>() : nullptr;
      if (node && !value) reader.Report(place, "\"" + reference + "\" has no component of the wanted type");
    }
  }
};

template <class... Args>
struct JsonForm<platform::Event<Args...>> {
  static void Read(const Json& json, platform::Event<Args...>& value, const std::string& place) {
    std::vector<std::string> texts;
    ReadJson(json, texts, place);
    value.Clear();
    // A sample made of default values: Bind gets it to see what kind of argument the event will
    // pass on, since no real one exists while reading.
    const platform::Argument passed = platform::MakeArgument(std::remove_cvref_t<Args>()...);
    for (std::size_t i = 0; i < texts.size(); ++i) {
      const std::string there = place + "[" + std::to_string(i) + "]";
      auto binding = platform::SceneReader::Current().Bind(texts[i], there, passed);
      // A text that gives no binding is left out, and the ones after it are still bound.
      if (binding) value.Add(std::move(binding));
    }
  }
};

}  // namespace nimbrel::describe

namespace nimbrel::platform {

// Lets go of assets and loads them anew, in two passes over the same fields. The first pass notes
// each asset's path and sets the field to null; after BeginToTakeUp, the second loads from the
// noted paths. Paths are matched by position alone, so both passes must visit the same fields in
// the same order, with lists of unchanged length. For a clip from "Sounds/step" followed by an
// asset made in code, the notes are "Sounds/step" and "": the second pass loads the first and
// leaves the other as it is.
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
      // An entry is added for assets without a path too, null ones included; without it the later
      // paths would slip to the wrong fields.
      _paths.push_back(path == _known->end() ? "" : path->second);
      if (!_paths.back().empty()) value = nullptr;
    } else if (const std::string& path = _paths[_next++]; !path.empty()) {
      value = Resources::Load<Asset>(path);
    }
  }

 private:
  // Borrowed, so the map has to live until BeginToTakeUp. Null marks the second pass.
  const std::unordered_map<const void*, std::string>* _known;
  std::vector<std::string> _paths;
  std::size_t _next = 0;
};

namespace detail {

// Chosen for values that hold no asset, such as numbers and texts.
template <class T>
void VisitAssets(T&, AssetKeeper&) {}
template <class T>
void VisitAssets(std::shared_ptr<T>& value, AssetKeeper& keeper) {
  keeper.Visit(value);
}
// Declared ahead for the record overload below. Without this, a list inside a record would quietly
// go to the overload that does nothing.
template <class T>
void VisitAssets(std::vector<T>& list, AssetKeeper& keeper);

template <class T>
requires describe::Described<T>
void VisitAssets(T& record, AssetKeeper& keeper) {
  describe::ForEachValue(record, [&](const auto&, auto& member) { VisitAssets(member, keeper); });
}

template <class T>
void VisitAssets(std::vector<T>& list, AssetKeeper& keeper) {
  // The elements of std::vector<bool> are no real bool objects, so T& can't bind to them; they
  // hold no assets either.
  if constexpr (!std::is_same_v<T, bool>) {
    for (T& element : list) VisitAssets(element, keeper);
  }
}

template <class T>
void Redirect(T&, const Copies&) {}

template <class T>
void Redirect(Handle<T>& value, const Copies& copies) {
  // A handle to something inside the copied tree moves to its counterpart, and one to something
  // outside stays. So `copies` must hold all objects of the copy before the first redirect.
  value = copies.Of(value);
}

template <class... Args>
void Redirect(Event<Args...>& value, const Copies& copies) {
  // Taken out before Clear empties the event. Each binding is then duplicated before its target
  // changes, because bindings are shared and the original component's must go on pointing at its
  // own objects.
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
  // Compares addresses, not what the handles refer to, so two fields that name the same object are
  // told apart. `place` must therefore be the address of the handle inside this very component.
  return &value == place;
}
template <class T>
bool FindReference(const std::vector<T>& list, const void* place, std::string& name);

template <class T>
requires describe::Described<T>
bool FindReference(const T& record, const void* place, std::string& name) {
  bool isFound = false;
  describe::ForEachValue(record, [&](const auto& field, const auto& member) {
    // ForEachValue can't be left early, so after a hit the remaining fields are skipped here. That
    // also keeps `name` from being extended twice.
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

// These are declared for decltype alone and need no bodies. They give void for an operation
// without a parameter and otherwise its bare type: a const std::string& becomes std::string. An
// operation with two parameters matches none and doesn't compile.
template <class Class, class Result>
void ParameterOf(Result (Class::*)());
template <class Class, class Result>
void ParameterOf(Result (Class::*)() const);
template <class Class, class Result, class Parameter>
std::remove_cvref_t<Parameter> ParameterOf(Result (Class::*)(Parameter));
template <class Class, class Result, class Parameter>
std::remove_cvref_t<Parameter> ParameterOf(Result (Class::*)(Parameter) const);

template <class T, std::size_t Index>
OperationInfo DescribeOperation() {
  // Static, so that the lambdas can use it without a capture; with one they wouldn't convert to
  // the plain function pointers of OperationInfo.
  static constexpr auto operation = std::get<Index>(T::Operations());
  using Parameter = decltype(ParameterOf(operation.Call));
  if constexpr (std::is_void_v<Parameter>) {
    return {operation.Name, [](const Argument& value) { return value.index() == 0; },
            [](Component& component, const Argument&) { (static_cast<T&>(component).*operation.Call)(); }};
  } else {
    // Call takes the converted argument without looking whether there is one, so Accepts has to be
    // asked first with the same argument.
    return {operation.Name, [](const Argument& value) { return ArgumentAs<Parameter>(value).has_value(); },
            [](Component& component, const Argument& value) {
              (static_cast<T&>(component).*operation.Call)(*ArgumentAs<Parameter>(value));
            }};
  }
}

// Reports each field that is wrong, and reads the others.
template <class T>
void ReadRecord(T& record, const describe::Json& json, SceneReader& reader) {
  describe::ForEachValue(record, [&](const auto& field, auto& member) {
    const auto found = json.find(field.Name);
    // A field that is absent or null keeps the value it had, which for a new object is the default
    // from its class.
    if (found == json.end() || found->is_null()) return;
    try {
      // Numbers that have names.
      if constexpr (requires { field.Form.NumberOf(std::string_view()); }) {
        // Names are an addition: a value that is no string goes on to ReadJson below.
        if (found->is_string()) {
          const auto number = field.Form.NumberOf(found->template get_ref<const std::string&>());
          if (!number) throw describe::JsonError(std::string(field.Name), "unknown name " + found->dump());
          member = *number;
          return;
        }
      }
      describe::ReadJson(*found, member, std::string(field.Name));
    } catch (const describe::JsonError& error) {
      reader.Report("", error.what());
    }
  });
  describe::FindUnknownMembers<T>(json, "", [&](const std::string& place) {
    if (place != "Enabled") reader.Report(place, "unknown field");
  });
}

template <class T>
void ReadFields(Component& component, const describe::Json& json, SceneReader& reader) {
  if constexpr (describe::Described<T>) {
    ReadRecord(static_cast<T&>(component), json, reader);
  } else {
    // A type without fields still has its keys checked, so that a misspelt or outdated one is
    // noticed.
    for (const auto& [key, value] : json.items()) {
      if (key != "Enabled") reader.Report(key, "unknown field");
    }
  }
}

template <class T>
void CopyFields(const Component& from, Component& to, const Copies& copies) {
  if constexpr (describe::Described<T>) {
    const T& original = static_cast<const T&>(from);
    describe::ForEachValue(static_cast<T&>(to), [&](const auto& field, auto& member) {
      // The plain assignment leaves handles and events pointing at the original's objects;
      // Redirect then turns them to the copy's. Both components must really be of type T, as the
      // casts don't check it.
      member = original.*field.Member;
      Redirect(member, copies);
    });
  }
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
      // Provided before its fields are read, so that something it refers to can refer back to it.
      // Such a reference finds this half-read asset; otherwise loading the same path again would
      // end in the "contains itself" error. Code that runs during the reading can't count on its
      // fields being filled.
      Resources::Provide<T>(path, asset);
      detail::ReadRecord(*asset, json, reader);
      // Has to come after the fields are read, since it covers the templates named up to then. The
      // asset is the holder, so they stay as long as it does.
      reader.KeepTemplates(asset);
    });
    return exists ? asset : nullptr;
  });
}

template <class T>
void RegisterComponent(std::string_view name) {
  ComponentType type{name,
                     hooks::Of<T>(),
                     [] { return std::unique_ptr<Component>(std::make_unique<T>()); },
                     detail::ReadFields<T>,
                     detail::CopyFields<T>,
                     [](Component& component, AssetKeeper& keeper) {
                       detail::VisitAssets(static_cast<T&>(component), keeper);
                     },
                     [](const Component& component, const void* place, std::string& name) {
                       return detail::FindReference(static_cast<const T&>(component), place, name);
                     },
                     {}};
  if constexpr (requires { T::Operations(); }) {
    constexpr std::size_t count = std::tuple_size_v<decltype(T::Operations())>;
    // Expands to one push_back per entry of the tuple, in its order. The index is a template
    // argument because every entry can have a type of its own.
    [&]<std::size_t... Index>(std::index_sequence<Index...>) {
      (type.Operations.push_back(detail::DescribeOperation<T, Index>()), ...);
    }
    (std::make_index_sequence<count>());
  }
  ComponentType::Add(typeid(T), std::move(type));
}

}  // namespace nimbrel::platform
