#include "platform/draw/Canvas.h"

#include <algorithm>

#include "platform/device/Screen.h"
#include "platform/draw/Painter.h"

namespace nimbrel::platform {

static std::vector<Canvas*>& all = *new std::vector<Canvas*>;

const std::vector<Canvas*>& Canvas::All() {
  return all;
}

void Canvas::OnEnable() {
  all.push_back(this);
  Fit();
}

void Canvas::OnDisable() {
  std::erase(all, this);
}

void Canvas::FitAll() {
  for (Canvas* canvas : all) canvas->Fit();
}

void Canvas::Fit() {
  if (!IsRoot()) return;
  Node& node = Owner();
  const Camera* camera = RenderCamera.Get();
  const Vector2 pixels = camera ? camera->PixelSize() : Screen::Size;
  const Vector2 fit = pixels / glm::max(ReferenceSize, Vector2(1));
  const float scale = std::min(fit.x, fit.y);
  node.Rect = RectLayout{Vector2(0), Vector2(0), Vector2(0.5f), pixels / scale};
  if (camera) {
    node.Scale = Vector3(scale * 2 * camera->OrthographicSize / pixels.y);
    node.Rotation = camera->Owner().WorldRotation();
    node.SetPosition(camera->ToWorld(Vector3(pixels / 2.0f, PlaneDistance)));
  } else {
    node.Scale = Vector3(scale);
    node.SetPosition(Vector3(pixels / 2.0f, 0));
  }
}

Vector3 Canvas::ToWorld(Vector2 screen) const {
  if (const Camera* camera = RenderCamera.Get()) return camera->ToWorld(Vector3(screen, PlaneDistance));
  return Vector3(screen, 0);
}

Vector2 Canvas::ToScreen(Vector3 world) const {
  const Camera* camera = RenderCamera.Get();
  return Vector2(camera ? camera->ToScreen(world) : world);
}

const Canvas* Canvas::RootOf(const Node& node) {
  const Canvas* canvas = node.GetInParents<Canvas>();
  while (canvas && !canvas->IsRoot()) canvas = canvas->Owner().Parent()->GetInParents<Canvas>();
  return canvas;
}

float CanvasGroup::AlphaOf(const Node& node) {
  float alpha = 1;
  for (const Node* above = &node; above; above = above->Parent()) {
    if (const CanvasGroup* group = above->Get<CanvasGroup>()) alpha *= group->Alpha;
  }
  return alpha;
}

void Canvas::OnDrawTree(Painter& painter) {
  // It has a turn of its own.
  if (OverrideSorting && !IsRoot() && !painter.BeginsAt(Owner())) painter.Skip();
}

void CanvasGroup::OnDrawTree(Painter& painter) {
  painter.Fade(Alpha);
  if (Alpha <= 0) painter.Skip();
}

Vector2 ScreenToLocal(const Node& node, Vector2 screen, const Camera* camera) {
  return Vector2(node.ToLocal(camera ? camera->ToWorld(Vector3(screen, 0)) : Vector3(screen, 0)));
}

}  // namespace nimbrel::platform
