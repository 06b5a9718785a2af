/*
 * Replaces the flat picture with a live, animated copy of the template, built for the given id.
 */
#include "scenes/rewards/WonAnimal.h"

#include <algorithm>

#include "gameplay/avatar/MeshToImage.h"

namespace nimbrel::vexmoor::scenes {

void ShowWonAnimal(platform::Image& picture, const gameplay::MeshToImage& animalTemplate, int id) {
  picture.SetEnabled(false);
  auto& animal = *animalTemplate.Owner().Copy(&picture.Owner()).Get<gameplay::MeshToImage>();
  animal.SetupRenderImage(gameplay::CharacterParts(id));
  animal.PlayAnimation("MenuIdle");
  // A rabbit's ears would lie on what stands above the picture.
  constexpr float Room = 1.95f;
  // Only a mesh taller than Room shrinks: 2.6 high gives 1.95 / 2.6 = 0.75, while 1.5 high stays
  // at 1.
  const auto& mesh = animal.GetMesh()->CombinedRenderer->Mesh;
  if (mesh) animal.Owner().Scale = Vector3(std::min(1.0f, Room / mesh->Bounds.Max.y));
}

}  // namespace nimbrel::vexmoor::scenes
