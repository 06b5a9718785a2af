#pragma once
#include <memory>
#include <string>
#include <vector>

namespace nimbrel::platform {

class Node;

struct Scene {
  std::string Name;
  // The place in data/scenes/order.json, a list of names; -1 for a scene that is not listed there.
  int BuildIndex = -1;
  std::vector<std::unique_ptr<Node>> Roots;

  // In the order of loading; one whose objects are just waking is here, but not yet loaded.
  static const std::vector<std::unique_ptr<Scene>>& Loaded() { return All(); }
  // Where new objects go: the scene of the last replacing load.
  static Scene& Active();
  // The objects that are kept alive; a scene without a name that is never listed.
  static Scene& Kept();

 private:
  friend class Node;
  friend class Scenes;
  // Objects of a scene that is being taken down no longer wake.
  bool _open = true;
  bool _awake = false;

  static std::vector<std::unique_ptr<Scene>>& All();
  static inline Scene* _active = nullptr;
};

}  // namespace nimbrel::platform
