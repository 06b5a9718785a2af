#pragma once
#include <string>

#include "platform/draw/DrawList.h"

namespace nimbrel::platform {

// The only part that talks to the graphics processor, in OpenGL ES 3. It works on the main thread, with the
// context that a window has made.
class Gpu {
 public:
  static bool IsOn();
  // With a new context. False, with an error line, when it can't do what is needed.
  static bool Start();
  // Before the context goes.
  static void Stop();

  // Targets whose picture would come out as it is are left alone. True when the screen was drawn.
  static bool Draw(const DrawList& list);
  // The screen is drawn again with the next list, whatever it holds.
  static void ForgetScreen();
  // What is in a target; the screen for null, and only before it is shown.
  static Picture Read(const RenderTexture* target);

 private:
  friend struct GpuNames;
  class Work;
  static Work& Own();
};

}  // namespace nimbrel::platform
