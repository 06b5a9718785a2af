#pragma once
#include <array>
#include <string>
#include <vector>

#include "tools/art/Figure.h"

// How figures move. Clips are written as stances: where feet and hands are and how the trunk stands at some
// moments. Limbs follow, and ears and tails swing after by themselves.
namespace nimbrel::art {

// What a glTF file takes.
struct Clip {
  enum Channel { Move, Turn, Size };
  struct Track {
    int Joint;
    Channel What;
    std::vector<float> Times;
    // Rotations as x, y, z, w.
    std::vector<Color> Values;
  };
  struct Event {
    float Time;
    std::string Operation;
  };
  std::string Name;
  bool Loops = false;
  std::vector<Track> Tracks;
  std::vector<Event> Events;
};

// Leaves out what follows from its neighbours, and joints that stay at rest.
void Thin(Clip& clip, const std::vector<JointInfo>& skeleton);

// All clips of the animals.
std::vector<Clip> AnimalClips();

}  // namespace nimbrel::art
