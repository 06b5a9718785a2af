#pragma once
#include <gmock/gmock.h>

#include "platform/device/Screen.h"
#include "platform/draw/Canvas.h"
#include "platform/input/Input.h"
#include "platform/ui/Graphics.h"
#include "support/EngineTest.h"
#include "support/Paths.h"
#include "ui/Components.h"
#include "utils/ConsoleRedirector.h"

namespace nimbrel::tests {

// The engine with the game's own data, widgets and log, touched at points of the screen.
class ClientTest : public EngineTest {
 protected:
  ClientTest() {
    vexmoor::ui::RegisterWidgets();
    vexmoor::utils::ConsoleRedirector::RedirectLoggers();
    platform::Resources::SetFolder(SourcePath("data"));
  }
  ~ClientTest() override {
    platform::Engine::Reset();
    platform::Resources::SetFolder("data");
  }

  // The middle of an object of the interface, in pixels. Canvases without a camera only.
  static platform::Vector2 MiddleOf(const platform::Node& node) {
    return platform::Vector2(node.ToWorld(platform::Vector3(node.RectMin() + node.Size() / 2.0f, 0)));
  }
  // A tap that lasts as long as the frame that handles it.
  static void Tap(const platform::Node& node, double frame = 0.01) {
    platform::Input::Tap(MiddleOf(node));
    platform::Engine::Tick(frame);
  }
  // A picture of that size, from the lower left of its parent.
  static platform::Node& Box(const std::string& name, platform::Node& parent, platform::Vector2 at = {0, 0},
                             platform::Vector2 size = {100, 100}) {
    platform::Node& box = platform::Node::Make(name, &parent);
    box.Rect = platform::RectLayout{platform::Vector2(0), platform::Vector2(0), platform::Vector2(0), size};
    box.SetAnchoredPosition(platform::Vector3(at, 0));
    box.Add<platform::Image>();
    return box;
  }
  static platform::Node& MakeCanvas() {
    platform::Node& canvas = platform::Node::Make("Canvas");
    canvas.Add<platform::Canvas>();
    return canvas;
  }
  // An asset that can be told from others. Nothing looks into it.
  template <class T>
  static std::shared_ptr<T> Fake() {
    const auto byte = std::make_shared<char>();
    return std::shared_ptr<T>(byte, reinterpret_cast<T*>(byte.get()));
  }

  std::function<void()> Say(const std::string& what) {
    return [this, what] { Said.push_back(what); };
  }
  std::vector<std::string> TakeSaid() { return std::exchange(Said, {}); }
  std::vector<std::string> Said;
};

}  // namespace nimbrel::tests
