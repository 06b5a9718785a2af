#pragma once
#include <cstdint>

namespace nimbrel::platform {

// The clocks of the frame loop, in seconds. They stand still between frames.
class Time {
 public:
  // The length of the frame, scaled; inside a fixed step the length of the step.
  static float Frame() { return _inFixedStep ? _fixedStep : _frame; }
  // The real length of the last rendered frame, also inside a fixed step. Never 0.
  static float RenderedFrame() { return _renderedFrame; }

  static float FixedStep() { return _fixedStep; }
  static void SetFixedStep(float seconds);
  static float Scale() { return _scale; }
  static void SetScale(float scale);

  // Scaled, since the engine started and since the last replacing load of a scene.
  static double SinceStart() { return _now; }
  static double SinceLevelLoad() { return _now - _levelLoadedAt; }
  // Real, since the engine started.
  static double RealSinceStart() { return _realNow; }
  static std::int64_t FrameCount() { return _frameCount; }

 private:
  friend class Engine;
  friend class Scenes;
  static inline float _frame = 0, _renderedFrame = 1e-6f, _fixedStep = 0.02f, _scale = 1;
  static inline double _now = 0, _realNow = 0, _levelLoadedAt = 0, _toFixedStep = 0;
  static inline std::int64_t _frameCount = 0;
  static inline bool _inFixedStep = false;
};

}  // namespace nimbrel::platform
