#pragma once
#include <array>
#include <memory>
#include <vector>

#include "platform/draw/Renderer.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// Many quads of a level that are drawn together: a row of trees and walls. They never change.
class SceneryRenderer : public platform::Renderer {
 public:
  // Corners from the lower left one, counter-clockwise, in the world.
  struct Quad {
    std::array<Vector2, 4> Corners, Uvs;
    std::array<Color, 4> Tints;
    std::shared_ptr<const Texture> Picture;
  };

  void Add(Quad quad);
  // Upright, with the whole sprite.
  void AddSprite(const platform::Sprite& sprite, Vector2 at, Vector2 scale = Vector2(1),
                 Color tint = Color(1));
  // By texture, so that few of them follow each other: only for quads that don't cover one another.
  void Sort();
  bool IsEmpty() const { return _quads.empty(); }

  Box WorldBox() const override { return _box; }
  void DrawWith(Painter& painter, const std::shared_ptr<const platform::Material>& material) const override;

 private:
  std::vector<Quad> _quads;
  Box _box{Vector3(1e9f, 1e9f, 0), Vector3(-1e9f, -1e9f, 0)};
};

}  // namespace nimbrel::vexmoor::gameplay
