#pragma once
#include <memory>
#include <utility>
#include <vector>

#include "engine/hux/core/HuxBody.h"
#include "engine/hux/core/HuxConfig.h"

namespace nimbrel::hux {

// Owns the rigid bodies of one world. New ones wait until AddAllPendingBodies, so that a step may create
// bodies while it walks over them.
class HuxInstance {
 public:
  explicit HuxInstance(const HuxConfig& config = {}) : _config(config) {}

  const HuxConfig& GetConfig() const { return _config; }
  const std::vector<std::unique_ptr<HuxBody>>& GetBodies() const { return _bodies; }

  HuxBody& AddPendingBody() { return *_bodiesToAdd.emplace_back(std::make_unique<HuxBody>()); }
  void AddAllPendingBodies() {
    for (auto& body : _bodiesToAdd) _bodies.push_back(std::move(body));
    _bodiesToAdd.clear();
  }
  void DestroyBody(HuxBody& body) {
    body.OnDestroyed();
    for (const auto& other : _bodies) other->Forget(body);
    for (const auto& other : _bodiesToAdd) other->Forget(body);
    const auto isBody = [&](const auto& owned) { return owned.get() == &body; };
    std::erase_if(_bodies, isBody);
    std::erase_if(_bodiesToAdd, isBody);
  }

 private:
  HuxConfig _config;
  std::vector<std::unique_ptr<HuxBody>> _bodies;
  std::vector<std::unique_ptr<HuxBody>> _bodiesToAdd;
};

}  // namespace nimbrel::hux
