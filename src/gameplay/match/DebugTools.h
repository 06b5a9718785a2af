#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "utils/Common.h"

// Aids for developers, put on any object of a running match. They take no part in it.
namespace nimbrel::vexmoor::gameplay {

// Counts which fields of a player's state change from frame to frame, and what that costs on the wire.
class VornStateChangeMetric : public Component {
 public:
  struct Cost {
    std::string_view Field;
    int Changes = 0, Bits = 0;
  };

  // The local player unless somebody else is set.
  const vexmoorcore::VornPlayer* ToTrack = nullptr;
  int StateChanges = 0;  // frames in which anything changed
  std::int64_t TotalBits = 0;

  // In the order in which the state lists its fields.
  const std::vector<Cost>& GetCosts() const { return _costs; }
  void OnFrame() override;
  static constexpr auto Fields() { return describe::List(); }

  // The names of the fields that differ, a line each.
  static std::string GetStateDeltaString(const vexmoorcore::VornPlayerState* newState,
                                         const vexmoorcore::VornPlayerState* oldState);

 private:
  void Compare(const vexmoorcore::VornPlayerState& now);

  std::vector<Cost> _costs;
  vexmoorcore::VornPlayerState _lastState;
  int _lastFrame = -1;
};

// Searches a long way over the level at the press of J, and says in the log how long that took.
class TestPathfinding : public Component {
 public:
  void OnFrame() override;
  void TestPathfindingNow() const;
  static constexpr auto Fields() { return describe::List(); }
};

}  // namespace nimbrel::vexmoor::gameplay
