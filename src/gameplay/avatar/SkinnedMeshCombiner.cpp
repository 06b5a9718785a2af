/*
 * Joins several skinned parts into one mesh with one list of bones, so that they can be drawn
 * together. ConstructCharacter empties the target and calls Append for each visible part; Append
 * asks SlotOf for a texture slot and JoinBone for the bones' new places, then copies the vertices
 * and shifts the indices. The slot travels in the third texture coordinate.
 */
#include "gameplay/avatar/SkinnedMeshCombiner.h"

#include <algorithm>
#include <array>

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

const Property armorTexture("_ArmorTex"), base("_Layered0"), overlay("_Layered1");
const std::array<Property, 6> slots{Property("_Texture0"), Property("_Texture1"), Property("_Texture2"),
                                    Property("_Texture3"), Property("_Texture4"), Property("_Texture5")};
constexpr int layeredSlot = 6;

// Parts with the same texture share a slot: ears that use the body's texture get 0 as the body
// did, and a hat gets 1. A part with armor takes the layered pair, number 6, instead. There is one
// such pair, so only one part of a character may have armor.
int SlotOf(const PropertyBlock& part, PropertyBlock& combined) {
  auto texture = part.GetTexture(Property::MainTexture);
  if (!texture) return 0;
  if (part.Has(armorTexture)) {
    combined.SetTexture(base, std::move(texture));
    combined.SetTexture(overlay, part.GetTexture(armorTexture));
    return layeredSlot;
  }
  for (std::size_t i = 0; i < slots.size(); ++i) {
    const auto taken = combined.GetTexture(slots[i]);
    if (taken && taken != texture) continue;
    if (!taken) combined.SetTexture(slots[i], std::move(texture));
    return static_cast<int>(i);
  }
  core::Loggers::Game.Error("A character has more than {0} textures", slots.size());
  return 0;
}

// The place of a bone in the combined list. Parts mostly have the same ones.
std::uint16_t JoinBone(SkinnedMeshRenderer& combined, const Handle<Node>& bone, const Matrix& bindPose) {
  // Bones and BindPoses grow in step, since one index serves both. A bone whose bind pose differs
  // between parts gets a second entry.
  const std::size_t count = combined.Bones.size();
  for (std::size_t i = 0; i < count; ++i) {
    if (combined.Bones[i] == bone && combined.Mesh->BindPoses[i] == bindPose) return std::uint16_t(i);
  }
  combined.Bones.push_back(bone);
  combined.Mesh->BindPoses.push_back(bindPose);
  return std::uint16_t(count);
}

void Append(const SkinnedMeshRenderer& part, SkinnedMeshRenderer& combined) {
  const platform::Mesh& from = *part.Mesh;
  platform::Mesh& to = *combined.Mesh;
  // Taken before the vertices are added: with 100 already there, the part's corner 2 becomes 102.
  const auto offset = static_cast<std::uint32_t>(to.Vertices.size());
  const auto slot = static_cast<float>(SlotOf(part.Values, combined.Values));
  std::array<std::uint16_t, platform::Mesh::MaxBones> places{};
  // Bones beyond the shortest of the three lists keep place 0, the first bone of the combined
  // list.
  const std::size_t bones = std::min({part.Bones.size(), from.BindPoses.size(), places.size()});
  for (std::size_t i = 0; i < bones; ++i) places[i] = JoinBone(combined, part.Bones[i], from.BindPoses[i]);

  to.Vertices.insert(to.Vertices.end(), from.Vertices.begin(), from.Vertices.end());
  const std::size_t count = to.Vertices.size();
  to.Normals.insert(to.Normals.end(), from.Normals.begin(), from.Normals.end());
  // Each list is brought to the number of vertices, or the next part's entries would belong to the
  // wrong ones.
  to.Normals.resize(count, Vector3(0, 0, 1));
  for (const Vector3& at : from.TextureCoordinates) to.TextureCoordinates.emplace_back(at.x, at.y, slot);
  to.TextureCoordinates.resize(count, Vector3(0, 0, slot));
  // Taken by value, because the part's mesh is shared with its template and must keep its own
  // indices.
  for (BoneWeight weight : from.BoneWeights) {
    for (auto& bone : weight.Bones) bone = places[std::min<std::size_t>(bone, places.size() - 1)];
    to.BoneWeights.push_back(weight);
  }
  to.BoneWeights.resize(count);
  for (const std::uint32_t corner : from.Triangles) to.Triangles.push_back(corner + offset);
}

}  // namespace

void ConstructCharacter(std::span<SkinnedMeshRenderer* const> parts, SkinnedMeshRenderer& combined) {
  // Its lists are used again, since characters are often built anew; but not those that a copy has as well.
  if (combined.Mesh.use_count() != 1) combined.Mesh = std::make_shared<platform::Mesh>();
  const auto& mesh = combined.Mesh;
  mesh->Vertices.clear();
  mesh->Normals.clear();
  mesh->TextureCoordinates.clear();
  mesh->BoneWeights.clear();
  mesh->Triangles.clear();
  mesh->BindPoses.clear();
  combined.Bones.clear();
  // Textures left from the last build would count as taken slots in SlotOf.
  combined.Values.Clear();
  for (const SkinnedMeshRenderer* part : parts) {
    if (part->IsEnabled() && part->Owner().IsActiveSelf() && part->Mesh) Append(*part, combined);
  }
  // Without a mesh the renderer is passed over by PlayerMesh::CollectDrawn.
  if (mesh->Vertices.empty()) {
    combined.Mesh = nullptr;
    return;
  }
  mesh->RecalculateBounds();
  mesh->Changed();
}

}  // namespace nimbrel::vexmoor::gameplay
