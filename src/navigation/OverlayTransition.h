#pragma once
#include "platform/draw/Canvas.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::navigation {

// An element between two anchored positions.
struct RectTransformTransition {
  Handle<Node> ToMove;
  Vector3 StartPosition{0};
  Vector3 EndPosition{0};

  // 0 is the start, 1 the end.
  void Lerp(float perc);
};

// Slides a panel in while the plane behind it fades in. The screen that owns it calls Update in each frame.
struct OverlayTransition : RectTransformTransition {
  static constexpr float SlideTime = 0.4f;

  Handle<CanvasGroup> ClosingPlane;

  void Update(float secondsElapsed);

 private:
  float _slideTimeLeft = SlideTime;
};

}  // namespace nimbrel::vexmoor::navigation
