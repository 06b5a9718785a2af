#pragma once
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::gameplay {
class MeshToImage;
}

namespace nimbrel::vexmoor::scenes {

// Puts the animal itself where its picture would be. The template is "Rewards/Animal".
void ShowWonAnimal(platform::Image& picture, const gameplay::MeshToImage& animalTemplate, int id);

}  // namespace nimbrel::vexmoor::scenes
