#pragma once
#include <string>
#include <vector>

#include "tools/art/Thing.h"

namespace nimbrel::art {

// Whoever can be played. The first is the product 1000, and so on.
enum class Animal { Fox, Rabbit, Bear, Frog, Cat, Badger, Hedgehog, Raccoon, Deer, Owl };
inline constexpr const char* animalNames[] = {"fox",    "rabbit",   "bear",    "frog", "cat",
                                              "badger", "hedgehog", "raccoon", "deer", "owl"};

// The colour of the line around it, as text.
const char* EdgeOf(Animal animal);
// As pictures show it.
Thing HeadOf(Animal animal);
Thing FigureOf(Animal animal);
// Writes an animal's model: Body, Head, HeadFocused, HeadHurt, Ears and EyeLids.
void SaveAnimal(Animal animal, const std::string& path);

}  // namespace nimbrel::art
