#pragma once
#include <functional>

namespace nimbrel::platform {

// The frame loop. It needs no window: whoever has one reads what there is to draw and play, and reports
// touches and keys (Input).
//
// One frame, in this order: calls from other threads (MainThread); requested scenes; touches and keys;
// OnStart of what woke since; due fixed steps (OnFixedStep, then routines that wait for it); OnFrame;
// routines; tweens; OnStart of what these have made, so that nobody sees it unprepared; OnAnimate;
// OnLateFrame; layout and drawing; routines that wait for the end of the frame; destruction.
class Engine {
 public:
  static void Tick(double seconds);

  // Makes the picture, after the layout: Drawing::Frame, unless a test puts something else in its place.
  static inline std::function<void()> Draw;

  // The app goes to the background, comes back, or ends: tells all live components.
  static void Pause(bool paused);
  static void Quit();
  static bool IsQuitting();

  // Ends everything, hooks included, and returns to the state before the first frame.
  static void Reset();
};

}  // namespace nimbrel::platform
