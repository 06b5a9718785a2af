#pragma once
#include <memory>
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "platform/draw/Camera.h"
#include "platform/draw/Material.h"
#include "platform/draw/Mesh.h"
#include "platform/objects/Event.h"
#include "platform/picture/Sprite.h"

namespace nimbrel::platform {

// Something in the world that cameras draw. What is on a later sorting layer lies in front; within a layer
// the higher order does, and then what is nearer to the camera.
class Renderer : public Component {
 public:
  // May be shared with others; none draws plainly.
  std::shared_ptr<platform::Material> Material;
  // Values of this renderer alone, which beat the material's.
  PropertyBlock Values;
  platform::SortingLayer SortingLayer = platform::SortingLayer::Default;
  int SortingOrder = 0;
  // Neither its place nor its size changes while it is enabled, as with most of a landscape. Then it costs
  // nothing while no camera is near.
  bool StandsStill = false;
  // Called for each camera that is about to draw it.
  Event<Camera&> OnWillBeDrawn;

  // A copy of the material for this renderer, made at the first call; null without a material.
  platform::Material* OwnMaterial();
  // Some camera saw it when the last frame was drawn.
  bool IsVisible() const { return _seenIn == _lastFrame && IsActive(); }
  virtual Box WorldBox() const = 0;
  // Draws it with another material than its own.
  virtual void DrawWith(Painter& painter,
                        const std::shared_ptr<const platform::Material>& material) const = 0;

  void OnEnable() override;
  void OnDisable() override;
  void OnDraw(Painter& painter) override { DrawWith(painter, Material); }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Material", &Renderer::Material),
                          describe::Field("SortingLayer", &Renderer::SortingLayer),
                          describe::Field("SortingOrder", &Renderer::SortingOrder));
  }

 private:
  friend class Drawing;
  struct Group;
  Group* _group = nullptr;                     // those that are measured, and looked at, together
  std::size_t _place = 0;                      // in the group
  std::uint64_t _joined = 0;                   // of two that lie alike, the later one covers the other
  static inline std::uint64_t _lastFrame = 1;  // that was drawn
  std::uint64_t _seenIn = 0;                   // the last one in which a camera saw it
  bool _ownsMaterial = false;
};

class SpriteRenderer : public Renderer {
 public:
  std::shared_ptr<platform::Sprite> Sprite;
  Color Tint{1};
  // In units of the world; 0 takes the sprite's own size.
  Vector2 Size{0};
  bool FlipX = false, FlipY = false;

  Vector2 DrawnSize() const { return Size == Vector2(0) && Sprite ? Sprite->WorldSize() : Size; }
  float Alpha() const { return Tint.a; }
  void SetAlpha(float alpha) { Tint.a = alpha; }

  Box WorldBox() const override;
  void DrawWith(Painter& painter, const std::shared_ptr<const platform::Material>& material) const override;

  static constexpr auto Fields() {
    return describe::Extend<Renderer>(
        describe::Field("Sprite", &SpriteRenderer::Sprite), describe::Field("Color", &SpriteRenderer::Tint),
        describe::Field("Size", &SpriteRenderer::Size), describe::Field("FlipX", &SpriteRenderer::FlipX),
        describe::Field("FlipY", &SpriteRenderer::FlipY));
  }
};

// A line through points.
class LineRenderer : public Renderer {
 public:
  std::vector<Vector3> Points;
  bool IsLoop = false;
  // Points are places in the world, not on the object.
  bool UsesWorld = true;
  // In the units of the points.
  float StartWidth = 0.1f, EndWidth = 0.1f;
  Color StartColor{1}, EndColor{1};

  Box WorldBox() const override;
  void DrawWith(Painter& painter, const std::shared_ptr<const platform::Material>& material) const override;

  static constexpr auto Fields() {
    return describe::Extend<Renderer>(describe::Field("Points", &LineRenderer::Points),
                                      describe::Field("Loop", &LineRenderer::IsLoop),
                                      describe::Field("UsesWorld", &LineRenderer::UsesWorld),
                                      describe::Field("StartWidth", &LineRenderer::StartWidth),
                                      describe::Field("EndWidth", &LineRenderer::EndWidth),
                                      describe::Field("StartColor", &LineRenderer::StartColor),
                                      describe::Field("EndColor", &LineRenderer::EndColor));
  }
};

// A model. Below a canvas it isn't drawn by itself, only by command buffers.
class MeshRenderer : public Renderer {
 public:
  std::shared_ptr<platform::Mesh> Mesh;

  Box WorldBox() const override;
  void DrawWith(Painter& painter, const std::shared_ptr<const platform::Material>& material) const override;
  void OnDraw(Painter& painter) override;

  static constexpr auto Fields() {
    return describe::Extend<Renderer>(describe::Field("Mesh", &MeshRenderer::Mesh));
  }
};

// A model that follows the objects of a skeleton.
class SkinnedMeshRenderer : public MeshRenderer {
 public:
  // In the order of the mesh's bind poses.
  std::vector<Handle<Node>> Bones;
  Handle<Node> RootBone;
  // Its animation goes on while no camera sees it.
  bool UpdateWhenOffscreen = false;

  Box WorldBox() const override;
  void DrawWith(Painter& painter, const std::shared_ptr<const platform::Material>& material) const override;

  static constexpr auto Fields() {
    return describe::Extend<MeshRenderer>(
        describe::Field("Bones", &SkinnedMeshRenderer::Bones),
        describe::Field("RootBone", &SkinnedMeshRenderer::RootBone),
        describe::Field("UpdateWhenOffscreen", &SkinnedMeshRenderer::UpdateWhenOffscreen));
  }
};

}  // namespace nimbrel::platform
