#pragma once
#include <algorithm>
#include <vector>

#include "core/log/Logger.h"
#include "gameplay/effects/Visualizer.h"
#include "gameplay/match/ShownMatch.h"

namespace nimbrel::vexmoor::gameplay {

// Copies of one template, handed out to what they show. Subject is what this pool's visuals are bound to; a
// pool of effects takes anything or nothing as its key.
//
//   class LootVisualizerPool : public VisualizerPool<LootVisualizer, VornLoot> {
//     void RefreshVisualizer(LootVisualizer& visual, VornLoot* loot) override { visual.Loot = loot; }
//   };
template <class T, class Subject = const void>
class VisualizerPool : public Component {
 public:
  Handle<Node> Container;
  // An object of the scene that isn't active, or "template:Match/Arrow".
  Handle<Node> VisualizerTemplate;
  int StartPoolSize = 0;
  // No more than those: when all are out, the one that was handed out first comes back for the next.
  bool IsLimited = false;

  void OnStart() override {
    for (int i = 0; i < StartPoolSize; ++i) {
      T* visual = CreateVisualizer();
      if (!visual) break;
      PutBack(*visual);
    }
    if (AutoPostSimulationUpdate())
      ShownMatch::PostSimulationUpdate.Add(*this, [this] { PostSimulationUpdate(); });
  }

  // The visual of that object, or a free one that is bound to it now. Null only when the template is broken.
  T* GetVisualizer(Subject* object = nullptr) { return GetVisualizer(KeyOf(object), object); }
  T* GetVisualizer(VisualizerKey key, Subject* object = nullptr) {
    T* visual = Find(key);
    if (!visual) {
      if (IsLimited && _pooled.empty() && !_active.empty()) Recycle(*_active.front());
      if (!_pooled.empty()) {
        visual = _pooled.front();
        _pooled.erase(_pooled.begin());
        visual->OnReuse();
        Reuse(*visual);
      } else {
        visual = CreateVisualizer();
        if (!visual) return nullptr;
      }
      visual->Key = key;
      visual->IsHandedOut = true;
      _active.push_back(visual);
    }
    RefreshVisualizer(*visual, object);
    if (!visual->Owner().IsActiveSelf()) visual->Owner().SetActive(true);
    return visual;
  }
  // The visual that is bound to this key; null when there is none.
  T* Find(VisualizerKey key) const {
    if (!key) return nullptr;
    const auto found =
        std::find_if(_active.begin(), _active.end(), [&](const T* one) { return one->Key == key; });
    return found == _active.end() ? nullptr : *found;
  }
  bool IsVisualizerWithKeyActive(VisualizerKey key) const { return Find(key) != nullptr; }

  // Does nothing for a visual that is back already.
  virtual void Recycle(T& visual) {
    if (!visual.IsHandedOut) return;
    std::erase(_active, &visual);
    PutBack(visual);
  }

  // From the last to the first, so that those that go don't disturb the walk.
  void PostSimulationUpdate() {
    for (std::size_t i = _active.size(); i-- > 0;) {
      if (i >= _active.size()) continue;
      T& visual = *_active[i];
      if (visual.ShouldRecycle()) {
        Recycle(visual);
      } else {
        visual.PostSimulationUpdate();
      }
    }
  }
  const std::vector<T*>& GetAllActiveVisualizers() const { return _active; }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Container", &VisualizerPool::Container),
                          describe::Field("VisualizerTemplate", &VisualizerPool::VisualizerTemplate),
                          describe::Field("StartPoolSize", &VisualizerPool::StartPoolSize));
  }

 protected:
  // Binds the visual to the object: with every call of GetVisualizer, also when it was bound already.
  virtual void RefreshVisualizer(T& /*visual*/, Subject* /*object*/) {}
  virtual VisualizerKey KeyOf(Subject* object) const { return VisualizerKey(object); }
  virtual void Reuse(T& /*visual*/) {}
  // False for visuals that somebody else refreshes and takes back.
  virtual bool AutoPostSimulationUpdate() const { return true; }

 private:
  T* CreateVisualizer() {
    T* visual = nullptr;
    if (VisualizerTemplate)
      visual = VisualizerTemplate->Copy(Container ? Container.Get() : &Owner()).template Get<T>();
    if (!visual) core::Loggers::Game.Error("Missing visualizer for {0}", Owner().Name);
    return visual;
  }
  void PutBack(T& visual) {
    visual.OnRecycle();
    visual.Key = {};
    visual.IsHandedOut = false;
    _pooled.push_back(&visual);
  }

  std::vector<T*> _active;  // in the order in which they were handed out
  std::vector<T*> _pooled;  // the one that is free longest comes first
};

}  // namespace nimbrel::vexmoor::gameplay
