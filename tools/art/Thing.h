#pragma once
#include <string>
#include <vector>

#include "tools/art/Figure.h"

// Things made of several pieces. Their icons are pictures of the same solids that their models are made of.
namespace nimbrel::art {

struct Bit {
  Solid Body;
  Coat Paint;
  // 0 is cloth, 1 polished metal or glass.
  float Gloss = 0.15f;
  float Step = 0.02f;
  bool IsEven = true;
};
using Thing = std::vector<Bit>;

struct PortraitView {
  int Size = 128;
  // Degrees, first about the line of sight, then from above, then around.
  Vector3 Turn{0};
  // The dark line around it, and the room that is left to the edge, as shares of the size.
  float Line = 0.028f, Margin = 0.02f;
  Color Edge = Hex("#2A1650");
  // Units that the picture shows from edge to edge, and where its middle is; 0 fits the thing.
  float Side = 0;
  Vector2 Middle{0};
};
platform::Picture Portrait(const Thing& thing, const PortraitView& view);

Coat Plain(const char* color);
// From one colour to another, along the height.
Coat Fade(const char* low, const char* high, float fromY, float toY);
// Light in the middle and at the edge, as polished steel is; `x` is half its width.
Coat Steel(const char* color, const char* light, float x);
// All pieces but one, and what else may hide it.
Solid Others(const Thing& thing, const Bit& but, const Solid& more = nullptr);
Thing operator+(Thing a, const Thing& b);
Thing Put(const Thing& thing, Vector3 at, Vector3 degrees = Vector3(0), float scale = 1);

}  // namespace nimbrel::art
