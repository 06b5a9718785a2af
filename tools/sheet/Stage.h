#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/objects/Node.h"
#include "platform/picture/Picture.h"

namespace nimbrel::art {

// How a figure is looked at.
struct View {
  std::string Clip = "MenuIdle";
  float Time = 0;
  // Degrees: 0 faces the onlooker.
  float Turn = 0;
  // How far from above.
  float Tilt = 0;
  int Size = 256;
  // Units from the lower to the upper edge, and where the lower edge is.
  float High = 2.8f, Low = -0.15f;
  // How wide the line around it is, in texels.
  float Line = 2;
};

// Shows the animals as the game does: their parts on one skeleton, drawn into a texture with a line around.
class Stage {
 public:
  // The parts are models such as "animals/fox", "hats/2004" and "weapons/8002"; a face "HeadHurt" replaces
  // the head.
  static platform::Picture Show(const std::vector<std::string>& parts, const View& view);
  // A model on its own, with its own clips.
  static platform::Picture ShowModel(const std::string& path, const View& view);
};

}  // namespace nimbrel::art
