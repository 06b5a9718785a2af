#include "scenes/common/Bars.h"

#include <algorithm>

namespace nimbrel::vexmoor::scenes {

static void SetWidth(Image& fill, float share) {
  if (!fill.Owner().Rect) return;
  RectLayout& rect = *fill.Owner().Rect;
  rect.AnchorMin.x = 0;
  rect.AnchorMax.x = std::clamp(share, 0.0f, 1.0f);
  // The round ends of an empty one would stand out of its groove.
  fill.SetEnabled(rect.AnchorMax.x > 0);
}

static void SetLook(Image& fill, float share, const Bars::Look& look) {
  if (const auto& sprite = share >= 1 ? look.Filled : look.InProgress) fill.Sprite = sprite;
}

void Bars::SetImageBarRectSize(Image& fill, float share, const Look& look) {
  SetWidth(fill, share);
  SetLook(fill, share, look);
}

Tween Bars::SetImageBarRectSizeOverTime(Image& fill, const Way& way, const Look& look,
                                        std::function<void()> onFull) {
  SetImageBarRectSize(fill, way.From, look);
  Image* const bar = &fill;
  return Tween::Value(fill.Owner(), way.From, way.To, way.Seconds, [bar](float now) { SetWidth(*bar, now); })
      .SetEase(way.Ease)
      .SetDelay(way.Delay)
      .OnComplete([bar, way, look, tell = std::move(onFull)] {
        SetImageBarRectSize(*bar, way.To, look);
        if (tell && way.From < 1 && way.To >= 1) tell();
      });
}

}  // namespace nimbrel::vexmoor::scenes
