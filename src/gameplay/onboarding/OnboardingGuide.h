#pragma once
#include <memory>
#include <optional>
#include <unordered_map>

#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "engine/vexmoorcore/entity/VornLoot.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoor::gameplay {

// Where a beginner should go next: to things worth having, to crates, or to the door behind which there are
// some; in the first match, once half of the health is gone, to what heals before anything else. It searches
// the ways to crates by itself, since a client's match has nobody who does.
class OnboardingGuide {
 public:
  struct Wishes {
    bool Loot = true, Crates = true;
  };
  // Both must outlive it.
  OnboardingGuide(vexmoorcore::VornSession& session, const vexmoorcore::VornPlayer& player);
  ~OnboardingGuide();

  // Looks around anew: takes too long for every frame.
  std::optional<hux::Vector2D> FindTarget(const Wishes& wishes);
  // The crate that was nearest when it last looked. Null without one.
  const vexmoorcore::VornLootContainer* GetClosestCrate() const;

 private:
  // Nothing when the player can go straight there; else the door of the house around the target.
  std::optional<hux::Vector2D> FindDoorTo(const hux::Vector2D& target) const;
  bool IsInAnotherHouse(const hux::Vector2D& target) const;
  const vexmoorcore::VornLoot* FindHealing() const;
  bool CanReach(const vexmoorcore::VornLootContainer& crate);

  vexmoorcore::VornSession& _session;
  const vexmoorcore::VornPlayer& _player;
  const std::unique_ptr<const hux::Pathfinder> _pathfinder;
  std::optional<int> _closestCrate;
  std::unordered_map<int, bool> _reachable;  // crates, each searched for once
};

}  // namespace nimbrel::vexmoor::gameplay
