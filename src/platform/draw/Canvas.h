#pragma once
#include <string>

#include "describe/Fields.h"
#include "platform/draw/Camera.h"

namespace nimbrel::platform {

// The top of a part of the interface: its rectangle is the whole screen, in units of about the same size on
// all screens. It is at least ReferenceSize large, and wider or higher on a screen of another shape: 2400 x
// 1080 at 20:9, 1920 x 1440 at 4:3. What is anchored to the edges goes there, everything else keeps its room.
// A canvas below another one only gives its own part another place in the order.
class Canvas : public Component {
 public:
  // Stands in front of this camera and moves with it; without one it lies over everything, and a place in
  // the world is a place on the screen in pixels.
  Handle<Camera> RenderCamera;
  float PlaneDistance = 100;
  platform::SortingLayer SortingLayer = platform::SortingLayer::Default;
  int SortingOrder = 0;
  // For a canvas below another one: sorts by its own layer and order.
  bool OverrideSorting = false;
  // What every screen shows, in units.
  Vector2 ReferenceSize{1920, 1080};

  bool IsRoot() const { return !Owner().Parent() || !Owner().Parent()->GetInParents<Canvas>(); }
  // Fits the rectangle to the screen. Runs by itself when it wakes and in each frame; call it after
  // changing a field when you need the sizes at once.
  void Fit();
  static void FitAll();
  // The one that an object lies on, however many are between; null outside of any.
  static const Canvas* RootOf(const Node& node);
  // Screen pixels to a place in the world on the canvas, and back.
  Vector3 ToWorld(Vector2 screen) const;
  Vector2 ToScreen(Vector3 world) const;

  // The canvases that are there and active, in the order of appearance.
  static const std::vector<Canvas*>& All();

  void OnEnable() override;
  void OnDisable() override;
  void OnDrawTree(Painter& painter) override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Camera", &Canvas::RenderCamera),
                          describe::Field("PlaneDistance", &Canvas::PlaneDistance),
                          describe::Field("SortingLayer", &Canvas::SortingLayer),
                          describe::Field("SortingOrder", &Canvas::SortingOrder),
                          describe::Field("OverrideSorting", &Canvas::OverrideSorting),
                          describe::Field("ReferenceSize", &Canvas::ReferenceSize));
  }
};

// Applies to everything below it.
class CanvasGroup : public Component {
 public:
  float Alpha = 1;
  // Otherwise taps end here without effect.
  bool Interactable = true;
  // Otherwise taps go through to what lies behind.
  bool BlocksPointer = true;

  // The standard way to show and hide a panel: all three at once.
  void SetShown(bool shown) {
    Alpha = shown ? 1.0f : 0.0f;
    Interactable = BlocksPointer = shown;
  }
  // The product of all groups from this object upwards.
  static float AlphaOf(const Node& node);

  void OnDrawTree(Painter& painter) override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Alpha", &CanvasGroup::Alpha),
                          describe::Field("Interactable", &CanvasGroup::Interactable),
                          describe::Field("BlocksPointer", &CanvasGroup::BlocksPointer));
  }
};

// A point of the screen in the units of an object, measured from its pivot. The camera may be null.
Vector2 ScreenToLocal(const Node& node, Vector2 screen, const Camera* camera);

}  // namespace nimbrel::platform
