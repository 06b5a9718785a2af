#include "ui/SafeArea.h"

#include <algorithm>

#include "platform/device/Screen.h"
#include "platform/draw/Canvas.h"

namespace nimbrel::vexmoor::ui {

void SafeArea::UpdateSafeArea() {
  Node& node = Owner();
  const Camera* camera = Camera::Main();
  if (!node.Rect || !node.IsActive() || !node.GetInParents<Canvas>() || !node.Parent() || !camera) return;
  _safeMin = Screen::SafeMin;
  _safeMax = Screen::SafeMax;
  const float pixels = camera->PixelSize().x;
  // The notch may be on one side only.
  const float covered = std::max({_safeMin.x, pixels - _safeMax.x, 0.0f});
  const float inset = node.Parent()->Size().x * covered / pixels;
  node.SetOffsets(Vector2(inset, 0), Vector2(-inset, 0));
}

void SafeArea::OnFrame() {
  if (_safeMin != Screen::SafeMin || _safeMax != Screen::SafeMax) UpdateSafeArea();
}

}  // namespace nimbrel::vexmoor::ui
