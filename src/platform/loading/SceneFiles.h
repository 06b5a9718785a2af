#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/objects/Node.h"

namespace nimbrel::platform {

// Scenes and templates as files: data/scenes/NAME.json and data/templates/PATH.json, with comments.
//
//   { "Objects": [
//     { "Name": "Panel",
//       "Rect": {"Anchor": "TopLeft", "Size": [400, 120], "Margin": [40, 24]},
//       "CanvasGroup": {"Alpha": 0},                  // a component and its fields
//       "Sequencer": [{...}, {...}],                  // several of one type
//       "Children": [
//         { "Name": "Close", "Template": "UI/Button", "Position": [10, -10, 0],
//           "VornButton": {"onPointerUpCallback": ["Panel/DropdownMenu.Hide()"]} } ] } ] }
//
// A rectangle's Anchor is the part of its parent that it keeps to, and Margin how far its edges stay from the
// edges there, inwards; from a middle it counts to the right and up.
//   TopLeft Top TopRight Left Center Right BottomLeft Bottom BottomRight   with a Size of its own
//   Fill                                    over everything; the word alone will do: "Rect": "Fill"
//   FillTop FillBottom FillLeft FillRight   along a whole edge, from which it grows: {"Size": [0, 90]}
// Margin takes [x, y] for both sides, or [left, bottom, right, top]. AnchorMin, AnchorMax, Pivot and, beside
// "Rect", "Position" (from the anchors to the pivot, which is in the middle) say the rest. Alignments of
// texts have the names of the first line.
//
// A template file is one such object. An object made from a template can change it: fields of the
// components that it has already, and children by their names; what is new is added.
//
// A reference is the path of an object, or so much of its end as is found once in the file; "./Label" and
// "../Other" start from the object itself; "template:UI/Cell" is a template, to be copied, and
// "template:UI/Cell#Icon/Badge" something in it.
//
// Whatever is wrong is written as an error line with file and place, and the rest is loaded.
class SceneFiles {
 public:
  using Objects = std::vector<std::unique_ptr<Node>>;

  // The objects of a scene, asleep. Nothing when the file is missing or no scene at all.
  static std::optional<Objects> ReadScene(std::string_view name);
  // The same a little at a time, so that the frames go on: files are read beside the main thread meanwhile.
  class Reading {
   public:
    explicit Reading(std::string scene);
    ~Reading();
    // Takes about so many seconds. False once there is nothing left to do.
    bool GoOn(double seconds);
    // 0..1
    float Progress() const;
    std::optional<Objects> Take();

   private:
    friend class SceneFiles;
    class Work;
    std::unique_ptr<Work> _work;
  };
  // A template, to be copied; it never wakes itself. Read once. Null when it is missing.
  static Node* Template(std::string_view path);
  // Templates that have no such file, written as one: "Models/hen" is data/Models/hen.glb. Nothing for a path
  // that it doesn't know.
  static inline std::function<std::optional<std::string>(const std::string& path)> Importer;

  // Reads every scene and template in the folder of the resources and returns what is wrong with them, terms
  // without a text included.
  static std::vector<std::string> CheckAll();

 private:
  friend class Engine;
  friend class Scenes;
  friend class SceneReader;
  class Builder;
  // It stays whole for as long as the holder is there.
  static void KeepTemplate(const std::string& path, const std::shared_ptr<const void>& holder);
  // When a scene takes the place of all others: what only templates hold that it doesn't name is released.
  // They take it up again when they are copied.
  static void ReleaseTemplates(const std::string& scene);
  static void TakeUp(const Node& root);
  static void Reset();
};

}  // namespace nimbrel::platform
