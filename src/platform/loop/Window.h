#pragma once
#include <string>

#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// The window that shows the game and hears the player. A hidden one draws without a screen, too.
class Window {
 public:
  struct Options {
    std::string Title = "Vexmoor";
    // In pixels; a phone's window fills the screen.
    int Width = 1280, Height = 720;
    // Draws without showing anything.
    bool IsHidden = false;
  };
  // False, with an error line, when there is nothing to draw with.
  static bool Open(const Options& options);
  static bool IsOpen();
  static void Close();

  // Runs frames until the app quits.
  static void Run();
  // One frame: hands over what the player did, advances the engine and shows the picture if it has changed.
  static void Frame(double seconds);
};

}  // namespace nimbrel::platform
