#pragma once
#include "tools/art/Thing.h"

namespace nimbrel::art {

// Something to wear, made on the body that all animals have.
struct Garment {
  int Id;
  Thing Look;
  // How it moves.
  Weights Weight;
  // What is painted on the body itself; clear where it isn't covered.
  Coat Paint = nullptr;
  // What is shown of the painted part on its icon.
  Solid Painted = nullptr;
  Vector3 Turn{14, 24, 0};
};
std::vector<Garment> Clothes();

// Its folder by its number: "hats", "glasses", "chest" or "feet".
std::string FolderOf(int id);
void SaveGarment(const Garment& garment, const std::string& path);
platform::Picture IconOf(const Garment& garment, int size);

}  // namespace nimbrel::art
