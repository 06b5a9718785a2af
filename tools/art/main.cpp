// Draws the pictures and models of the game into data/. Run it from the root of the project after changing
// something here: build/release/vexmoor-art, or only a part, such as build/release/vexmoor-art clothes fox
#include <cstdio>
#include <filesystem>
#include <string>

#include "tools/art/Animals.h"
#include "tools/art/Clothes.h"
#include "tools/art/Glb.h"
#include "tools/art/Icons.h"
#include "tools/art/Interface.h"
#include "tools/art/Mappers.h"
#include "tools/art/Slime.h"
#include "tools/art/Weapons.h"
#include "tools/art/World.h"

// Without arguments it draws every group; otherwise it draws only the groups named by some
// argument, compared letter for letter. The mappers at the end are saved on each run, whatever was
// asked for.
int main(int count, char** arguments) {
  using namespace nimbrel::art;
  // Paths below are relative to the working directory, so this check comes before anything is
  // drawn.
  if (!std::filesystem::exists("data")) {
    std::fputs("Run this from the root of the project.\n", stderr);
    return 1;
  }
  const auto wants = [&](const char* group) {
    // The count includes the program's own name, so below 2 means that no group was given.
    if (count < 2) return true;
    for (int i = 1; i < count; ++i) {
      if (std::string(arguments[i]) == group) return true;
    }
    return false;
  };
  if (wants("interface")) {
    DrawInterface();
    DrawSigns();
    DrawEffects();
  }
  if (wants("moves")) {
    // The file takes all joints first, then the clips that move them.
    Glb file({joints, joints + JointCount});
    for (const Clip& clip : AnimalClips()) file.AddClip(clip);
    file.Save("data/Models/Animal.glb");
  }
  if (wants("weapons")) {
    for (const Held& held : Weapons())
      SaveHeld(held, "data/Models/weapons/" + std::to_string(held.Id) + ".glb");
    for (const Held& held : Gear()) SaveHeld(held, "data/Models/gear/" + std::to_string(held.Id) + ".glb");
  }
  if (wants("slime")) SaveSlime("data/Models/slime.glb");
  if (wants("items")) DrawItems();
  if (wants("prizes")) DrawPrizes();
  if (wants("products")) DrawProducts();
  if (wants("badges")) DrawBadges();
  if (wants("ground")) DrawGround();
  if (wants("scenery")) DrawScenery();
  if (wants("clothes")) {
    for (const Garment& garment : Clothes())
      SaveGarment(garment, "data/Models/" + FolderOf(garment.Id) + "/" + std::to_string(garment.Id) + ".glb");
  }
  // The index becomes the Animal, so animalNames must keep the order of that type. An animal is
  // saved with the whole group or by its own name alone.
  for (std::size_t i = 0; i < std::size(animalNames); ++i) {
    if (wants("animals") || (count > 1 && wants(animalNames[i])))
      SaveAnimal(Animal(i), std::string("data/Models/animals/") + animalNames[i] + ".glb");
  }
  SaveMappers();
}
