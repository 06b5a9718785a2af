#pragma once
#include <functional>
#include <string>

#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// Sends a picture of the screen to whomever the player chooses. Objects with the tag "ShareButton" aren't on
// it.
class ShareButton : public Component {
 public:
  using Action = std::function<void()>;

  void ShareScreenshot() { ShareScreenshot(nullptr, nullptr); }
  // With the screen prepared for the picture, and brought back afterwards.
  static void ShareScreenshot(Action setupForScreenshot, Action revertAfterScreenshot);
  static void ShareText(const std::string& text);

  static constexpr auto Operations() {
    return std::tuple(
        Operation("ShareScreenshot", static_cast<void (ShareButton::*)()>(&ShareButton::ShareScreenshot)));
  }
};

}  // namespace nimbrel::vexmoor::ui
