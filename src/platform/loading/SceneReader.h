#pragma once
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "describe/Json.h"
#include "platform/objects/ComponentTypes.h"

namespace nimbrel::platform {

// One file while it is read: what its fields may refer to, and where something is wrong with it. A template
// that it names is a file of its own, read before this one goes on.
class SceneReader {
 public:
  explicit SceneReader(std::string file) : _file(std::move(file)) {}
  SceneReader(const SceneReader&) = delete;

  // The one at work.
  static SceneReader& Current() { return *_current; }
  // Reads data/PATH.json and hands it over. False when there is no such file; whatever else is wrong is
  // written as an error line.
  static bool ReadAsset(const std::string& path,
                        const std::function<void(const describe::Json&, SceneReader&)>& read);

  // Of a field of the component that is being read.
  void ReportField(const std::string& field, const std::string& problem);
  // Also while an asset is read, whose file isn't part of a scene.
  static void ReportMissing(const std::string& field, const std::string& asset);
  // Null, with a report, when there is no such object.
  Node* FindObject(const std::string& reference, const std::string& place);
  // Templates that were named so far stay whole for as long as this is there.
  void KeepTemplates(const std::shared_ptr<const void>& holder);
  // `passed` is such a value as the event passes on.
  std::shared_ptr<const Binding> Bind(const std::string& text, const std::string& place,
                                      const Argument& passed);

 private:
  friend class SceneFiles;

  // While this lives the file is the one at work.
  class Turn {
   public:
    explicit Turn(SceneReader& reader) : _outer(std::exchange(_current, &reader)) {}
    ~Turn() { _current = _outer; }
    Turn(const Turn&) = delete;

   private:
    SceneReader* _outer;
  };

  void Report(const std::string& place, const std::string& problem);
  std::string PlaceOf(const std::string& field) const;
  // Null without a report when no object fits.
  Node* Look(std::string_view reference, bool& isAmbiguous) const;
  // All objects whose path ends like this.
  static void FindByEnd(Node& node, std::string_view path, std::vector<Node*>& found);

  std::string _file;
  std::vector<Node*> _roots;
  // The component whose fields are being read.
  struct {
    Node* Owner = nullptr;
    const ComponentType* Type = nullptr;
  } _reads;
  std::set<std::string> _named;  // templates

  static inline thread_local SceneReader* _current = nullptr;
  // Where the problems go while a whole folder is checked, and the bindings to other scenes.
  static inline std::vector<std::string>* _problems = nullptr;
  static inline std::vector<std::pair<std::string, std::shared_ptr<const Binding>>>* _elsewhere = nullptr;
};

}  // namespace nimbrel::platform
