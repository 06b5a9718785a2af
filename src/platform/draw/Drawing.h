#pragma once
#include <cstddef>

#include "platform/picture/Texture.h"

namespace nimbrel::platform {

struct DrawList;

// Makes the picture of each frame. Without a window only the question which renderers a camera sees is
// answered.
//
// Cameras with a target draw first, then those of the screen, each by its Depth; canvases without a camera
// lie over everything. The first that draws into a target in a frame clears it to its background.
class Drawing {
 public:
  // Called by the frame loop, and by whoever needs the picture of a scene that has just changed.
  static void Frame();
  // True when the last frame changed the screen: a picture that comes out the same isn't drawn again.
  static bool HasChanged();

  // The screen as it is now, drawn anew; empty without a window.
  static Picture Capture();
  static Picture Capture(const RenderTexture& target);

  // What the last frame was made of.
  struct Counts {
    std::size_t Passes = 0, Draws = 0, Quads = 0;
  };
  static Counts LastFrame();
  // Makes the picture also when nobody shows it, for measuring.
  static inline bool AlwaysPaints = false;

  // False while nobody would see what is painted.
  static bool IsPainting();
  // What is drawn next, for command buffers.
  static DrawList& Next();
  // What the last frame drew, for measuring.
  static const DrawList& Last();

 private:
  friend class Engine;
  static void Reset();
  class Work;
  static Work& Own();
};

}  // namespace nimbrel::platform
