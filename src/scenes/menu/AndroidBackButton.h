#pragma once
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// What the back key of a phone does, anywhere in the game: it takes away what lies on top, then leads out of
// a search, the results or another screen into the menu, and from there out of the game. In a match it does
// nothing.
class AndroidBackButton : public Component {
 public:
  // The overlay that was opened for it, ChangeScene::OverlayToRemove, is still there.
  static bool HaveOverlayToClose();

  void OnFrame() override;
};

// Beside a button that leads out of its screen, or closes a popup: the back key presses it. Of several, the
// one in front counts; without a button it keeps the key from what lies below.
class BackKeyButton : public Component {};

}  // namespace nimbrel::vexmoor::scenes
