#pragma once
#include <string>

namespace nimbrel::art {

// Writes the animals as glTF files: the meshes Body, Head, Ears and EyeLids on one skeleton, and the clips
// Idle, Run, Jump, Wave and Cheer. Their faces go into the folder for pictures.
void SaveAnimals(const std::string& models, const std::string& pictures);

}  // namespace nimbrel::art
