#pragma once
#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// The frame that a player has from their league, wherever they are shown: around the plate with their name
// (template "Progress/LeagueFrame"), or around their picture ("Progress/LeagueRing"). On its own image.
class LeagueFrame : public Component {
 public:
  std::shared_ptr<const gameplay::VornSpriteMapper> spriteMapper;
  bool IsRound = false;

  // All crowns of the player. Below 0 nobody knows them, and there is no frame.
  void Show(int crowns);

  static constexpr auto Fields() {
    return describe::List(describe::Field("spriteMapper", &LeagueFrame::spriteMapper),
                          describe::Field("IsRound", &LeagueFrame::IsRound));
  }
};

}  // namespace nimbrel::vexmoor::scenes
