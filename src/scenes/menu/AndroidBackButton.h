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

}  // namespace nimbrel::vexmoor::scenes
