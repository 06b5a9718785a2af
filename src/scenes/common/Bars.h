#pragma once
#include <functional>

#include "platform/motion/Tween.h"
#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// Bars whose fill lies in its parent's rectangle and takes a share of its width.
struct Bars {
  // Pictures of a bar on its way and of a full one. Either may be missing: the fill then keeps what it has.
  struct Look {
    std::shared_ptr<Sprite> InProgress, Filled;
  };
  struct Way {
    float From, To;  // 0..1
    float Delay, Seconds;
    platform::Ease Ease;
  };

  static void SetImageBarRectSize(Image& fill, float share, const Look& look = {});
  // Stands at the beginning until the delay is over. Tells when the bar gets full on the way.
  static Tween SetImageBarRectSizeOverTime(Image& fill, const Way& way, const Look& look = {},
                                           std::function<void()> onFull = {});
};

}  // namespace nimbrel::vexmoor::scenes
