#pragma once
#include <algorithm>
#include <vector>

namespace nimbrel::vexmoorcore {

class VornEntity;

// What a batch of server updates changed on a client: the entities they touched, and those of them whose
// prediction turned out wrong, which have to be simulated again.
class StateSyncResult {
 public:
  void Reserve(std::size_t entities) {
    _entitiesUpdated.reserve(entities);
    _entitiesOutOfSync.reserve(entities);
  }
  void AddEntityUpdated(VornEntity& entity) { AddOnce(_entitiesUpdated, entity); }
  void AddEntityOutOfSync(VornEntity& entity, int frameOffset) {
    AddOnce(_entitiesOutOfSync, entity);
    _deepestOutOfSync = std::max(_deepestOutOfSync, frameOffset);
  }
  void Reset() {
    _entitiesUpdated.clear();
    _entitiesOutOfSync.clear();
    _deepestOutOfSync = 0;
  }
  int NumberOfEntitiesOutOfSync() const { return static_cast<int>(_entitiesOutOfSync.size()); }
  // How many frames back the oldest wrong prediction lies.
  int GetDeepestOutOfSync() const { return _deepestOutOfSync; }
  std::vector<VornEntity*>& GetEntitiesUpdated() { return _entitiesUpdated; }
  const std::vector<VornEntity*>& GetEntitiesOutOfSync() const { return _entitiesOutOfSync; }

 private:
  static void AddOnce(std::vector<VornEntity*>& list, VornEntity& entity) {
    if (std::find(list.begin(), list.end(), &entity) == list.end()) list.push_back(&entity);
  }

  std::vector<VornEntity*> _entitiesOutOfSync;
  std::vector<VornEntity*> _entitiesUpdated;
  int _deepestOutOfSync = 0;
};

}  // namespace nimbrel::vexmoorcore
