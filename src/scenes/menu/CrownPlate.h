#pragma once
#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// The menu's way to the crown path: how many crowns the player has, and whether a reward waits there.
class CrownPlate : public Component {
 public:
  Handle<Label> Crowns;
  Handle<Node> Claimable;

  void GoToCrownPath();
  void OnStart() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Crowns", &CrownPlate::Crowns),
                          describe::Field("Claimable", &CrownPlate::Claimable));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("GoToCrownPath", &CrownPlate::GoToCrownPath));
  }
};

}  // namespace nimbrel::vexmoor::scenes
