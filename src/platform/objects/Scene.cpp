#include "platform/objects/Scene.h"

#include "platform/objects/Node.h"

namespace nimbrel::platform {

std::vector<std::unique_ptr<Scene>>& Scene::All() {
  static auto& all = *new std::vector<std::unique_ptr<Scene>>;
  return all;
}

Scene& Scene::Active() {
  return _active ? *_active : Kept();
}

Scene& Scene::Kept() {
  static Scene& kept = *new Scene;
  return kept;
}

}  // namespace nimbrel::platform
