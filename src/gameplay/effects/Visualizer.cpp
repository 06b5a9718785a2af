/*
 * Ends a visual's tweens and hides its object before it is pooled.
 */
#include "gameplay/effects/Visualizer.h"

#include "platform/motion/Tween.h"

namespace nimbrel::vexmoor::gameplay {

void Visualizer::OnRecycle() {
  Tween::KillAllOf(Owner());
  Owner().SetActive(false);
}

}  // namespace nimbrel::vexmoor::gameplay
