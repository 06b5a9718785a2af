#include "ui/ShareButton.h"

#include <fmt/format.h>

#include <vector>

#include "model/Storage.h"
#include "platform/device/Files.h"
#include "platform/draw/Drawing.h"
#include "platform/objects/Routine.h"
#include "services/Clock.h"
#include "services/Sharing.h"

namespace nimbrel::vexmoor::ui {
namespace {

// However long the player looks for somebody, connections stay. It ends when the app is back.
void ExpectReturn() {
  model::Storage::Instance().PlayerAccount->CurrentlySharingSocialMedia = true;
}

// On an object of its own: the button may be among those that are hidden.
class Screenshot : public Component {
 public:
  Routine Take(ShareButton::Action setup, ShareButton::Action revert) {
    co_await NextFrame();
    if (setup) setup();
    std::vector<Handle<Node>> hidden;
    while (Node* const one = Node::FindByTag("ShareButton")) {
      one->SetActive(false);
      hidden.push_back(one);
    }
    co_await EndOfFrame();
    const Picture picture = Drawing::Capture();
    // Before it is sent: whatever comes of that, the screen is as it was.
    for (const Handle<Node>& one : hidden) {
      if (one) one->SetActive(true);
    }
    if (revert) revert();
    const std::string file = fmt::format("{}.png", services::Clock::Now().time_since_epoch().count());
    if (picture.Width > 0 && Files::Write(file, picture.ToPng())) {
      services::ShareSocialMedia::Current().ShareImage(file, "", "", "");
      ExpectReturn();
    }
    Owner().Destroy();
  }
};

}  // namespace

void ShareButton::ShareScreenshot(Action setupForScreenshot, Action revertAfterScreenshot) {
  Screenshot& screenshot = Node::Make("Screenshot").Add<Screenshot>();
  screenshot.Run(screenshot.Take(std::move(setupForScreenshot), std::move(revertAfterScreenshot)));
}

void ShareButton::ShareText(const std::string& text) {
  services::ShareSocialMedia::Current().ShareText({}, {}, text);
  ExpectReturn();
}

}  // namespace nimbrel::vexmoor::ui
