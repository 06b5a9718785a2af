#include "scenes/rewards/WonAnimal.h"

#include "gameplay/avatar/MeshToImage.h"

namespace nimbrel::vexmoor::scenes {

void ShowWonAnimal(platform::Image& picture, const gameplay::MeshToImage& animalTemplate, int id) {
  picture.SetEnabled(false);
  auto& animal = *animalTemplate.Owner().Copy(&picture.Owner()).Get<gameplay::MeshToImage>();
  animal.SetupRenderImage(gameplay::CharacterParts(id));
  animal.PlayAnimation("MenuIdle");
}

}  // namespace nimbrel::vexmoor::scenes
