#pragma once
#include "tools/art/Thing.h"

namespace nimbrel::art {

// What is held in a hand. It stands upright around its grip, with its edge towards x.
struct Held {
  int Id;
  Thing Look;
  // Daggers are in both hands, and bows in the left one.
  enum { Right, Left, Pair } Hand = Right;
  // How its icon is turned.
  Vector3 Turn{0, 0, -42};
  // Models are larger than life, to be seen from afar.
  float Size = 1.25f;
  // Lies with it on its icon.
  Thing More = {};
};
std::vector<Held> Weapons();
std::vector<Held> Gear();

// What flies through the air or lies in wait. Arrows and shots fly upwards.
struct Flying {
  const char* Name;
  Thing Look;
  Vector3 Turn{0};
};
std::vector<Flying> Thrown();

void SaveHeld(const Held& held, const std::string& path);

}  // namespace nimbrel::art
