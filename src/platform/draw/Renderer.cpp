#include "platform/draw/Renderer.h"

#include <cmath>

#include "platform/draw/Drawing.h"
#include "platform/draw/Painter.h"

namespace nimbrel::platform {

Material* Renderer::OwnMaterial() {
  if (Material && !std::exchange(_ownsMaterial, true)) Material = Material->Copy();
  return Material.get();
}

// ---------------------------------------------------------------- sprites

Box SpriteRenderer::WorldBox() const {
  const Vector2 size = DrawnSize(), from = -size * (Sprite ? Sprite->Pivot : Vector2(0.5f));
  return Box{Vector3(from, 0), Vector3(from + size, 0)}.Turned(Owner().WorldMatrix());
}

void SpriteRenderer::DrawWith(Painter& painter,
                              const std::shared_ptr<const platform::Material>& material) const {
  const Vector2 size = DrawnSize();
  Vector2 min = -size * (Sprite ? Sprite->Pivot : Vector2(0.5f)), max = min + size;
  if (FlipX) std::swap(min.x, max.x);
  if (FlipY) std::swap(min.y, max.y);
  painter.Use(material, &Values);
  const auto texture = Values.GetTexture(Property::MainTexture);
  if (texture && !(Sprite && Sprite->Texture == texture)) {
    painter.Rectangle(min, max, texture, Vector2(0), Vector2(1), Tint);
  } else if (Sprite && Sprite->Texture) {
    painter.Picture(min, max, *Sprite, Tint);
  } else if (material) {
    painter.Rectangle(min, max, material->MainTexture(), Vector2(0), Vector2(1), Tint);
  }
}

// ---------------------------------------------------------------- lines

// Of lines without a picture: white, with soft edges.
static const std::shared_ptr<const Texture>& LineTexture() {
  static const std::shared_ptr<const Texture>& texture = *new std::shared_ptr<const Texture>([] {
    Picture picture(1, 16, {255, 255, 255, 255});
    picture.At(0, 0) = picture.At(0, 15) = {255, 255, 255, 0};
    return std::make_shared<Texture>(std::move(picture));
  }());
  return texture;
}

Box LineRenderer::WorldBox() const {
  if (Points.empty()) return {Owner().Position(), Owner().Position()};
  Box box{Points[0], Points[0]};
  for (const Vector3& point : Points) {
    box.Min = glm::min(box.Min, point);
    box.Max = glm::max(box.Max, point);
  }
  const Vector3 half(std::max(StartWidth, EndWidth) / 2);
  box = {box.Min - half, box.Max + half};
  return UsesWorld ? box : box.Turned(Owner().WorldMatrix());
}

void LineRenderer::DrawWith(Painter& painter,
                            const std::shared_ptr<const platform::Material>& material) const {
  const std::size_t count = Points.size();
  if (count < 2) return;
  const std::size_t pieces = IsLoop && count > 2 ? count : count - 1;
  painter.Use(material, &Values);
  const auto texture = material ? material->MainTexture() : nullptr;
  const Matrix& toWorld = painter.ToWorld();
  const float unit = UsesWorld ? 1 : glm::length(Vector3(toWorld[0]));
  const auto at = [&](std::size_t i) {
    const Vector3& point = Points[i % count];
    return UsesWorld ? point : Vector3(toWorld * Color(point, 1));
  };
  const auto across = [&](std::size_t from, std::size_t to) {
    const Vector2 along(at(to) - at(from));
    const float length = glm::length(along);
    return length > 0 ? Vector2(-along.y, along.x) / length : Vector2(0, 1);
  };

  // Neighbouring pieces share the corners where they meet.
  const auto corners = [&](std::size_t i, Painter::Vertex& low, Painter::Vertex& high) {
    const bool hasBefore = IsLoop || i > 0, hasAfter = IsLoop || i < count - 1;
    const Vector2 before = across(hasBefore ? (i + count - 1) % count : i, hasBefore ? i % count : i + 1);
    const Vector2 after = hasAfter ? across(i % count, (i + 1) % count) : before;
    Vector2 joint = before + after;
    const float length = glm::length(joint);
    joint = length > 0.3f ? joint * (2 / (length * length)) : after;
    const float share = static_cast<float>(i) / static_cast<float>(pieces);
    const Vector3 half(joint * glm::mix(StartWidth, EndWidth, share) * unit * 0.5f, 0);
    const std::uint32_t color = painter.Pack(glm::mix(StartColor, EndColor, share));
    const auto along = static_cast<std::uint16_t>(share * 65535);
    low = {at(i) - half, {share, 0}, color, along, 0, 0, 0};
    high = {at(i) + half, {share, 1}, color, along, 65535, 0, 0};
  };
  std::array<Painter::Vertex, 4> quad;
  corners(0, quad[0], quad[3]);
  for (std::size_t i = 1; i <= pieces; ++i) {
    corners(i, quad[1], quad[2]);
    painter.Quad(quad, texture ? texture : LineTexture());
    quad[0] = quad[1];
    quad[3] = quad[2];
  }
}

// ---------------------------------------------------------------- models

Box MeshRenderer::WorldBox() const {
  return Mesh ? Mesh->Bounds.Turned(Owner().WorldMatrix()) : Box{Owner().Position(), Owner().Position()};
}

void MeshRenderer::OnDraw(Painter& painter) {
  if (!painter.IsInterface()) DrawWith(painter, Material);
}

void MeshRenderer::DrawWith(Painter& painter,
                            const std::shared_ptr<const platform::Material>& material) const {
  if (!Mesh) return;
  painter.Use(material, &Values);
  painter.Model(Mesh, Owner().WorldMatrix(), {});
}

Box SkinnedMeshRenderer::WorldBox() const {
  const Node* first = Bones.empty() ? nullptr : Bones[0].Get();
  if (!Mesh || !first || Mesh->BindPoses.empty()) return MeshRenderer::WorldBox();
  // Limbs may reach further than they did when the mesh was made.
  const Vector3 room = (Mesh->Bounds.Max - Mesh->Bounds.Min) * 0.25f;
  return Box{Mesh->Bounds.Min - room, Mesh->Bounds.Max + room}.Turned(first->WorldMatrix() *
                                                                      Mesh->BindPoses[0]);
}

void SkinnedMeshRenderer::DrawWith(Painter& painter,
                                   const std::shared_ptr<const platform::Material>& material) const {
  if (!Mesh) return;
  static std::vector<Matrix>& places = *new std::vector<Matrix>;
  places.clear();
  for (std::size_t i = 0; i < Bones.size() && i < Mesh->BindPoses.size(); ++i) {
    const Node* bone = Bones[i].Get();
    places.push_back(bone ? bone->WorldMatrix() * Mesh->BindPoses[i] : Owner().WorldMatrix());
  }
  painter.Use(material, &Values);
  painter.Model(Mesh, Owner().WorldMatrix(), places);
}

}  // namespace nimbrel::platform
