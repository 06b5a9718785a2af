/*
 * Slides an element from a given start to the place it had when CreateOverlayTransition was
 * called, while a plane's alpha rises evenly with time.
 */
#include "navigation/OverlayTransition.h"

#include <algorithm>

#include "navigation/BaseScene.h"
#include "utils/FrameStepUtils.h"

namespace nimbrel::vexmoor::navigation {

void RectTransformTransition::Lerp(float perc) {
  if (ToMove) ToMove->SetAnchoredPosition(glm::mix(StartPosition, EndPosition, std::clamp(perc, 0.0f, 1.0f)));
}

void OverlayTransition::Update(float secondsElapsed) {
  if (_slideTimeLeft <= 0) return;
  _slideTimeLeft = std::max(_slideTimeLeft - secondsElapsed, 0.0f);
  // With 0.1 of the 0.4 seconds left, done is 0.75.
  const float done = 1 - _slideTimeLeft / SlideTime;
  Lerp(utils::FrameStepUtils::EaseOut(done, 3));
  if (ClosingPlane) ClosingPlane->Alpha = done;
}

OverlayTransition BaseScene::CreateOverlayTransition(Node& toMove, Vector3 start, CanvasGroup* closingPlane) {
  OverlayTransition transition;
  transition.ToMove = &toMove;
  transition.StartPosition = start;
  // Read before the element is put at the start, or both ends would be the same.
  transition.EndPosition = toMove.AnchoredPosition();
  transition.ClosingPlane = closingPlane;
  toMove.SetAnchoredPosition(start);
  return transition;
}

}  // namespace nimbrel::vexmoor::navigation
