#pragma once
#include <functional>
#include <vector>

#include "platform/values/Vectors.h"
#include "tools/art/Sketch.h"

// Bodies that know how far a point lies from their surface: inside it is negative. Places are as in glTF
// files: y up, z towards the onlooker, x to the right, which is a figure's left.
namespace nimbrel::art {

using platform::Rotation;
using platform::Vector3;

using Solid = std::function<float(Vector3)>;

Solid Ball(Vector3 middle, Vector3 radii);
Solid Box(Vector3 middle, Vector3 half, float radius);
// A limb that is thicker at one end.
Solid Limb(Vector3 from, Vector3 to, float fromRadius, float toRadius);
// Limbs one after the other, softly joined; w is the radius.
Solid Rope(std::vector<Color> points, float reach = 0.04f);
// A round column with rounded edges.
Solid Can(Vector3 from, Vector3 to, float fromRadius, float toRadius, float edge);
// Around the y axis of its middle.
Solid Ring(Vector3 middle, float radius, float thickness);
// A shape of the x-y plane with a depth along z, with rounded edges.
Solid Plate(Shape shape, float z, float halfDepth, float edge);
// A shape turned around the y axis: its x is the distance from there.
Solid Lathe(Shape shape, Vector3 middle = Vector3(0));

// The same on the other side, joined softly.
Solid Mirror(Solid solid, float reach = 0.02f);
// As seen from the front it is a slice of this depth.
Solid Flat(Solid solid, float depth);
// Made around the origin, then turned and moved.
Solid Put(Solid solid, Vector3 at, Vector3 degrees = Vector3(0), float scale = 1);

Solid Grow(Solid solid, float by);
Solid Both(Solid a, Solid b);
Solid Overlap(Solid a, Solid b);
Solid Without(Solid solid, Solid hole);
// With a soft edge where they meet.
Solid SoftOverlap(Solid a, Solid b, float reach);

// How the distance grows along each axis.
Vector3 SlopeOf(const Solid& solid, Vector3 at, float step = 0.004f);
Vector3 NormalOf(const Solid& solid, Vector3 at, float step = 0.004f);
// How open the surface lies to its surroundings, 0..1, seen as far as `reach`.
float OpennessOf(const Solid& solid, Vector3 at, Vector3 normal, float reach);

}  // namespace nimbrel::art
