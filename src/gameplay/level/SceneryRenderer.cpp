/*
 * Collects textured quads in world coordinates and hands them to the painter with one material.
 * Adding a quad also widens the box that WorldBox reports.
 */
#include "gameplay/level/SceneryRenderer.h"

#include <algorithm>

#include "platform/draw/Painter.h"

namespace nimbrel::vexmoor::gameplay {

void SceneryRenderer::Add(Quad quad) {
  for (const Vector2 corner : quad.Corners) {
    // The box starts inside out, so the first corner sets both ends.
    _box.Min = glm::min(_box.Min, Vector3(corner, 0));
    _box.Max = glm::max(_box.Max, Vector3(corner, 0));
  }
  _quads.push_back(std::move(quad));
}

void SceneryRenderer::AddSprite(const platform::Sprite& sprite, Vector2 at, Vector2 scale, Color tint) {
  const Vector2 size = sprite.WorldSize() * scale;
  // The pivot lands on the given point: size 2 by 4 with pivot (0.5, 0) at (10, 5) covers (9, 5)
  // to (11, 9).
  const Vector2 min = at - size * sprite.Pivot, max = min + size;
  const Vector2 from = sprite.UvMin(), to = sprite.UvMax();
  Add({{min, Vector2(max.x, min.y), max, Vector2(min.x, max.y)},
       {from, Vector2(to.x, from.y), to, Vector2(from.x, to.y)},
       {tint, tint, tint, tint},
       sprite.Texture});
}

void SceneryRenderer::Sort() {
  // Stable, so quads with the same texture keep their order.
  std::ranges::stable_sort(_quads, {}, [](const Quad& quad) { return quad.Picture.get(); });
}

void SceneryRenderer::DrawWith(Painter& painter,
                               const std::shared_ptr<const platform::Material>& material) const {
  painter.Use(material, &Values);
  for (const Quad& quad : _quads) {
    std::array<Painter::Vertex, 4> corners;
    for (std::size_t i = 0; i < 4; ++i) {
      // Corners 1 and 2 are right, 2 and 3 upper; 65535 marks the far edge.
      const bool isRight = i == 1 || i == 2, isUpper = i >= 2;
      corners[i] = {Vector3(quad.Corners[i], 0),
                    quad.Uvs[i],
                    painter.Pack(quad.Tints[i]),
                    static_cast<std::uint16_t>(isRight ? 65535 : 0),
                    static_cast<std::uint16_t>(isUpper ? 65535 : 0),
                    0,
                    0};
    }
    painter.Quad(corners, quad.Picture);
  }
}

}  // namespace nimbrel::vexmoor::gameplay
