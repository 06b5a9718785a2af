#pragma once
#include <string>

#include "tools/art/Sketch.h"

namespace nimbrel::art {

// As a PNG file with at most 256 colours, which nobody tells from the original.
std::string Packed(const Picture& picture);

// Writes data/Images/NAME.png, with notes beside it where it is to be used in another way than others.
void Save(const std::string& name, const Picture& picture, const std::string& notes = "");
// Gives a picture that is there another name.
void SaveSame(const std::string& name, const std::string& other);
// What a sliced picture keeps at its edges, in texels, as notes.
std::string Border(int left, int bottom, int right, int top);

// Smaller by a whole number.
Picture Reduced(const Picture& picture, int by);
// One picture on another, its lower left corner at a place.
void Lay(Picture& below, const Picture& picture, int left, int bottom);
// The shape alone, in one colour.
Picture Shadowed(const Picture& picture, const Color& color);
// The shape grown by so many texels, in white, on a picture that is larger by as much on each side.
Picture Grown(const Picture& picture, int by);

}  // namespace nimbrel::art
