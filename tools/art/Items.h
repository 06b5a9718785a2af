#pragma once
#include "tools/art/Thing.h"

namespace nimbrel::art {

// What lies on the ground or on a button and isn't held as a model: by its id in the rules of the match.
struct Item {
  int Id;
  Thing Look;
  Vector3 Turn{0};
};
std::vector<Item> Items();

// Money, boxes and prizes, by the names of their pictures.
struct Prize {
  const char* Name;
  Thing Look;
  Vector3 Turn{0};
};
std::vector<Prize> Prizes();

// A round token with a raised sign.
Thing Token(const char* rim, const char* face, const char* sign, const Shape& shape);

}  // namespace nimbrel::art
