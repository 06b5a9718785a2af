#include "tools/art/Clothes.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "tools/art/Glb.h"

namespace nimbrel::art {
namespace {

// Hats are measured from the neck, so a change of neckY moves them along with the head; x and z
// pass through as they are.
Vector3 H(float x, float y, float z) {
  return {x, neckY + y, z};
}
// An alpha of 0 marks places that a garment leaves bare. Shirt returns it and IconOf looks for it.
const Color none(0);

// The skull, grown by this much, above a plane that is higher in front.
Solid Cap(float thick, float front, float back) {
  const Solid skull = Grow(SkullSolid(), thick);
  return [=](Vector3 at) {
    // The cut slopes only between z -0.5 and 0.5 and is level beyond. With 0.72 in front and 0.52
    // at the back it lies 0.62 above the neck at z 0.
    const float edge = neckY + glm::mix(back, front, glm::smoothstep(-0.5f, 0.5f, at.z));
    return std::max(skull(at), edge - at.y);
  };
}
// A band around the skull at that height.
Solid Band(float thick, float front, float back, float high) {
  const Solid skull = Grow(SkullSolid(), thick);
  return [=](Vector3 at) {
    // This slopes just as in Cap, so a band with similar heights follows the cap's edge. `high` is
    // the full height, half of it on each side of the middle.
    const float middle = neckY + glm::mix(back, front, glm::smoothstep(-0.5f, 0.5f, at.z));
    return SoftOverlap(
        skull, [=](Vector3 place) { return std::abs(place.y - middle) - high / 2; }, 0.04f)(at);
  };
}
// Round the head as it is there: wider than deep. It is higher in front, to leave the face free.
Solid Brim(float y, float radius, float thick, float droop) {
  return [=](Vector3 at) {
    // Stretching z by 1.14 makes the outline an oval: a radius of 0.83 reaches 0.83 to the sides
    // but only about 0.73 to the front and back.
    const float far = glm::length(Vector2(at.x, at.z * 1.14f));
    const float rise = y + neckY - droop * far * far + 0.17f * at.z;
    // Taking `thick` off the radius first and off the length afterwards rounds the rim without
    // making it wider. The sheet is bent, so the raw value grows faster than true distance; 0.8
    // tones that down and leaves the surface where it is.
    const Vector2 away(far - radius + thick, std::abs(at.y - rise));
    return (glm::length(Vector2(std::max(away.x, 0.0f), away.y)) - thick) * 0.8f;
  };
}

// ---------------------------------------------------------------- hats

Thing StrawHat() {
  const Coat straw = [](Vector3 at) {
    // Rings lie 1/9 apart going outwards, and the darker straw takes 0.3 of each. The part with y
    // carries the pattern on up the crown, where the distance from the middle changes little.
    const float ring = glm::length(Vector2(at.x, at.z * 1.14f)) * 9 + (at.y - neckY) * 4;
    return ring - std::floor(ring) < 0.3f ? Hex("#E0A93F") : Hex("#FFD773");
  };
  const Solid crown = Cap(0.05f, 0.72f, 0.52f);
  return {{crown, straw, 0.1f, 0.04f},
          {Brim(0.78f, 0.83f, 0.034f, 0.3f), straw, 0.1f, 0.025f},
          {Band(0.075f, 0.81f, 0.66f, 0.09f), Plain("#E8436A"), 0.1f, 0.02f}};
}

Thing WoolCap() {
  const Coat knit = [](Vector3 at) {
    const float y = at.y - neckY;
    // The angle is 0 in front and grows towards positive x. Each rib takes 1/9 of a radian, and
    // the first 22 percent of it is the darker groove.
    const float turn = std::atan2(at.x, at.z) * 9;
    const bool isStripe = y > 0.74f && y < 0.8f;
    const Color color = isStripe ? Hex("#FFF3DC") : Hex("#3F8CF0");
    return Color(Vector3(color) * (turn - std::floor(turn) < 0.22f ? 0.84f : 1.0f), 1);
  };
  const Coat fold = [](Vector3 at) {
    // The added 0.5 moves these ribs by half a rib against those of the cap above.
    const float turn = std::atan2(at.x, at.z) * 9 + 0.5f;
    return Color(Vector3(Hex("#FFF3DC")) * (turn - std::floor(turn) < 0.25f ? 0.86f : 1.0f), 1);
  };
  const Solid fluff = [](Vector3 at) {
    // A ball of radius 0.16 with bumps of up to 0.018. Waves this tight are steep, since 0.018 *
    // 55 is about 1, so the result is scaled by 0.7 to keep it from overstating the distance.
    const Vector3 from = at - H(0, 1.0f, -0.02f);
    return (glm::length(from) - 0.16f -
            0.018f * std::sin(from.x * 55) * std::sin(from.y * 55) * std::sin(from.z * 55)) *
           0.7f;
  };
  return {{Melt(Cap(0.055f, 0.56f, 0.36f), Ball(H(0, 0.76f, -0.02f), {0.3f, 0.18f, 0.27f}), 0.1f), knit, 0,
           0.04f},
          {Band(0.1f, 0.59f, 0.42f, 0.17f), fold, 0, 0.035f},
          {fluff, Plain("#FFF8EC"), 0, 0.03f}};
}

Thing FlowerCrown() {
  const Coat leaves = [](Vector3 at) {
    // The second part of `row` runs from 1 down to 0 and back within each leaf, which bends the
    // level rows into zigzags one row high.
    const float turn = std::atan2(at.x, at.z) * 4,
                row = (at.y - neckY) * 14 + std::abs(turn - std::floor(turn) - 0.5f) * 2;
    return row - std::floor(row) < 0.3f ? Hex("#3C9A44") : Hex("#63C74C");
  };
  Thing thing = {{Cap(0.045f, 0.58f, 0.46f), leaves, 0.1f, 0.04f}};
  constexpr const char* petals[] = {"#FF8FB4", "#FFFFFF", "#FFC83D", "#C99BFF"};
  for (int i = 0; i < 10; ++i) {
    // 0.6283 is a tenth of a full turn, so the ten flowers close the ring evenly. If the count
    // changes, this has to change too.
    const float turn = 0.2f + float(i) * 0.6283f;
    // The cosine is 1 in front and -1 at the back, so flowers sit at 0.62 in front and 0.5 behind,
    // much like the sloping edge of the leaves.
    const float y = glm::mix(0.5f, 0.62f, 0.5f + 0.5f * std::cos(turn));
    // Around the skull at that height.
    const float wide = std::sqrt(std::max(1 - std::pow((y - 0.37f) / 0.47f, 2.0f), 0.0f));
    const Vector3 way(std::sin(turn), 0.25f, std::cos(turn));
    // `wide` is the skull's share of its full width at this height: at 0.62 it is about 0.85,
    // which puts the front flowers about 0.45 forward. The `std::max` above keeps the root from
    // getting a negative number.
    const Vector3 at = H(std::sin(turn) * 0.61f * wide, y + 0.01f, std::cos(turn) * 0.53f * wide);
    const Vector3 out = glm::normalize(way);
    // Splits the way from the flower's middle into a part along `out` and a flat rest, so the
    // flower can be drawn as a disc facing outwards. `out` is never upright, so the cross product
    // has a length and can be normalized.
    const Solid flower = [=](Vector3 place) {
      const Vector3 from = place - at;
      const float deep = glm::dot(from, out);
      const Vector3 flat = from - out * deep;
      const Vector3 side = glm::normalize(glm::cross(Vector3(0, 1, 0), out)), up = glm::cross(out, side);
      const float angle = std::atan2(glm::dot(flat, up), glm::dot(flat, side));
      // Five waves around the middle make five petals, with an edge between 0.097 and 0.153.
      const float edge = 0.125f + 0.028f * std::cos(5 * angle);
      return (std::max(glm::length(flat) - edge, std::abs(deep) - 0.04f)) * 0.75f;
    };
    thing.push_back({flower, Plain(petals[i % 4]), 0.1f, 0.026f, false});
    // The third colour of petals is yellow, so its middle is red; a yellow one would hardly show.
    thing.push_back({Ball(at + out * 0.04f, Vector3(0.048f)), Plain(i % 4 == 2 ? "#E8436A" : "#FFB92E"), 0.2f,
                     0.022f, false});
  }
  return thing;
}

Thing PirateHat() {
  // A brim that is turned up on all sides, highest in front and at the back.
  const auto top = [](float angle) {
    // Gives 1.02 at the front and back and 0.73 at the sides, measured from the neck.
    return 0.86f + 0.16f * std::pow(std::abs(std::cos(angle)), 2.0f) - 0.13f * std::abs(std::sin(angle));
  };
  const auto wall = [](float angle, float y) {
    // The wall leans outwards by 0.4 for each unit of height. At its foot, 0.56 up, it stands 0.59
    // from the middle in front and 0.72 at the sides.
    return 0.59f + 0.13f * std::abs(std::sin(angle)) + (y - 0.56f) * 0.4f;
  };
  const Solid turned = [=](Vector3 at) {
    const float angle = std::atan2(at.x, at.z), far = glm::length(Vector2(at.x, at.z * 1.14f)),
                y = at.y - neckY;
    // A thin shell along the wall, cut off at its foot and at the wavy top. It is hollow, so it
    // needs the floor below to join it to the hat.
    return std::max({std::abs(far - wall(angle, y)) - 0.03f, 0.56f - y, y - top(angle)}) * 0.65f;
  };
  const Solid trim = [=](Vector3 at) {
    const float angle = std::atan2(at.x, at.z), far = glm::length(Vector2(at.x, at.z * 1.14f));
    const float high = top(angle);
    // A tube of radius 0.043 that asks the same `top` and `wall` as the brim, so it stays on the
    // edge when either is changed.
    return (glm::length(Vector2(far - wall(angle, high), at.y - neckY - high)) - 0.043f) * 0.75f;
  };
  const Solid floor = Overlap(
      [](Vector3 at) {
        return std::max(glm::length(Vector2(at.x, at.z * 1.14f)) - 0.64f,
                        std::abs(at.y - neckY - 0.58f) - 0.03f);
      },
      [](Vector3 at) { return neckY + 0.54f - at.y; });
  // A paw in the place of a skull.
  const Shape paw =
      Both(Both(Circle({0, neckY + 0.71f}, 0.07f), Circle({-0.085f, neckY + 0.79f}, 0.032f)),
           Both(Circle({0.085f, neckY + 0.79f}, 0.032f),
                Both(Circle({-0.032f, neckY + 0.84f}, 0.032f), Circle({0.032f, neckY + 0.84f}, 0.032f))));
  const Solid badge = [=](Vector3 at) {
    // Finds the outer face of the brim at x 0. The wall measures z stretched by 1.14, so this
    // divides by it: at 0.78 above the neck, (0.678 + 0.03) / 1.14 is about 0.62. The thin slab
    // around that face also keeps the paw from coming out at the back.
    const float front = (wall(0, at.y - neckY) + 0.03f) / 1.14f;
    return std::max(paw(Vector2(at)), std::abs(at.z - front) - 0.022f) * 0.8f;
  };
  return {{Overlap(Grow(SkullSolid(), 0.05f), [](Vector3 at) { return neckY + 0.55f - at.y; }),
           Plain("#3B2E5C"), 0.1f, 0.04f},
          {Both(turned, floor), Plain("#4A3B6E"), 0.15f, 0.022f},
          {trim, Plain("#FFC83D"), 0.6f, 0.022f},
          {badge, Plain("#FFFFFF"), 0.1f, 0.016f}};
}

Thing WizardHat() {
  // The points drift sideways and backwards as they climb while their last number shrinks, so the
  // tip hangs over instead of standing straight.
  const Solid cone = Rope({{0, neckY + 0.6f, -0.02f, 0.47f},
                           {0, neckY + 0.86f, -0.05f, 0.3f},
                           {0.02f, neckY + 1.14f, -0.12f, 0.19f},
                           {0.1f, neckY + 1.36f, -0.26f, 0.11f},
                           {0.2f, neckY + 1.42f, -0.4f, 0.045f}},
                          0.1f);
  const Coat stars = [](Vector3 at) {
    // Lays out seven stars to a turn, in rows 0.2 apart that start 0.56 above the neck.
    const float turn = std::atan2(at.x, at.z) / 6.2832f * 7, row = (at.y - neckY - 0.56f) / 0.2f;
    // Odd rows move by half a star, so stars sit between those of the next row.
    const Vector2 place(turn + (std::lround(row) % 2 ? 0.5f : 0.0f), row);
    // Takes the way to the nearest star's middle and scales it from cells back to lengths. Without
    // this the stars would come out stretched.
    const Vector2 from = (place - glm::round(place)) * Vector2(0.36f, 0.2f);
    return Star({0, 0}, 5, 0.05f, 0.022f, 0.004f)(from) < 0 ? Hex("#FFE27A") : Hex("#6A45D9");
  };
  // The cut rises by 0.17 for each unit of z, the same slope as in Brim, so the cone ends along
  // the brim.
  return {{Overlap(cone, [](Vector3 at) { return neckY + 0.62f + 0.17f * at.z - at.y; }), stars, 0.15f,
           0.035f, false},
          {Brim(0.68f, 0.8f, 0.034f, 0.12f), Plain("#5734B8"), 0.15f, 0.025f},
          {Band(0.085f, 0.78f, 0.6f, 0.13f), Plain("#FFB92E"), 0.5f, 0.035f},
          {Box(H(0, 0.78f, 0.47f), {0.085f, 0.07f, 0.03f}, 0.02f), Plain("#FFF0B0"), 0.7f, 0.02f}};
}

Thing GoldenCrown() {
  const Solid points = [](Vector3 at) {
    const float angle = std::atan2(at.x, at.z), far = glm::length(Vector2(at.x, at.z * 1.14f)),
                y = at.y - neckY;
    const float wave = angle / 6.2832f * 8;
    // Each wave is highest where it begins and ends, at 1.02, and falls to 0.78 halfway. One of
    // the eight points therefore stands exactly in front.
    const float top = 0.78f + 0.24f * std::pow(std::abs(1 - 2 * (wave - std::floor(wave))), 1.2f);
    const float wall = 0.52f + (y - 0.56f) * 0.2f;
    return std::max({std::abs(far - wall) - 0.032f, 0.56f - y, y - top}) * 0.6f;
  };
  const Coat gold = [](Vector3 at) { return at.y < neckY + 0.74f ? Hex("#FFB31F") : Hex("#FFD24A"); };
  const Coat ermine = [](Vector3 at) {
    const float turn = std::atan2(at.x, at.z) * 3.5f;
    // Measures to the middle of the nearest spot. The height uses the same 0.52 and 0.6 as the
    // band that wears this coat, so the spots follow its middle; change both together.
    const float far = glm::length(
        Vector2((turn - std::floor(turn) - 0.5f) * 0.16f,
                (at.y - neckY - glm::mix(0.52f, 0.6f, glm::smoothstep(-0.5f, 0.5f, at.z))) * 0.7f));
    return far < 0.022f ? Hex("#3B2E5C") : Hex("#FFFFFF");
  };
  Thing thing = {{Melt(Cap(0.03f, 0.58f, 0.5f), Ball(H(0, 0.76f, 0), {0.4f, 0.2f, 0.35f}), 0.06f),
                  Plain("#C9284F"), 0.1f, 0.04f},
                 {points, gold, 0.8f, 0.02f},
                 {Band(0.11f, 0.6f, 0.52f, 0.13f), ermine, 0, 0.034f}};
  for (int i = 0; i < 8; ++i) {
    // An eighth of a turn, which sets one ball on each of the points made above. Their height of
    // 1.02 is also that of the points.
    const float turn = float(i) * 0.7854f;
    const Vector3 at = H(std::sin(turn) * 0.61f, 1.02f, std::cos(turn) * 0.54f);
    thing.push_back({Ball(at, Vector3(0.045f)), Plain(i % 2 ? "#FFF0C2" : "#FF4F7B"), 0.9f, 0.022f, false});
  }
  return thing;
}

// ---------------------------------------------------------------- glasses

// A shape on the front of the face, so far in front of it and so thick.
Solid OnFace(Shape shape, float away, float thick) {
  // The skull with cheeks melted on. Glasses keep their distance from this face, and Temples and
  // the straps build the same one, so they must agree or the parts no longer meet.
  const Solid face = Melt(SkullSolid(), Mirror(Ball(H(0.3f, 0.2f, 0.1f), {0.28f, 0.2f, 0.27f})), 0.12f);
  return [=](Vector3 at) {
    // Both distances are raised by 0.012 and the final result is lowered by it, which rounds the
    // edges while the flat sides stay put. With 0.055 and 0.045, a frame lies between 0.0325 and
    // 0.0775 off the face.
    const Vector2 deep(shape(Vector2(at.x, at.y - eyeY)) + 0.012f,
                       std::abs(face(at) - away) - thick / 2 + 0.012f);
    const float edge =
        glm::length(glm::max(deep, Vector2(0))) + std::min(std::max(deep.x, deep.y), 0.0f) - 0.012f;
    // The outline is a flat shape that would reach right through the head, so everything behind z
    // 0 is cut away.
    return std::max(edge, -at.z);
  };
}
Solid Temples(float y) {
  return [=, face = Melt(SkullSolid(), Mirror(Ball(H(0.3f, 0.2f, 0.1f), {0.28f, 0.2f, 0.27f})), 0.12f)](
             Vector3 at) {
    // Thin bars 0.012 to 0.048 off the face, from z -0.1 to 0.36. The last limit drops whatever is
    // closer to the middle than 0.2, so no bar crosses the face.
    return std::max({std::abs(at.y - eyeY - y) - 0.022f, std::abs(face(at) - 0.03f) - 0.018f, at.z - 0.36f,
                     -0.1f - at.z, 0.2f - std::abs(at.x)});
  };
}

// Heights in the flat shapes count from eyeY, which OnFace takes off; this one is the middle of
// the lenses.
constexpr float lensY = 0.01f;

Thing RoundGlasses() {
  const Shape lens = [](Vector2 at) {
    // Folding x at the middle makes one circle serve both eyes.
    return glm::distance(Vector2(std::abs(at.x), at.y), {eyeX, lensY}) - 0.165f;
  };
  const Shape frame = [=](Vector2 at) {
    const float ring = std::abs(lens(at)) - 0.021f;
    // An arched bridge: its middle is at 0.045 for x 0 and sinks by 3 * 0.08 * 0.08, about 0.02,
    // towards its ends.
    const float bridge = std::max(std::abs(at.x) - 0.08f, std::abs(at.y - 0.045f + 3 * at.x * at.x) - 0.02f);
    return std::min(ring, bridge);
  };
  return {{OnFace(frame, 0.055f, 0.045f), Plain("#FFB92E"), 0.7f, 0.018f},
          {Temples(lensY), Plain("#E08A1C"), 0.6f, 0.012f}};
}

Thing SunGlasses() {
  const Shape lens = [](Vector2 at) {
    const Vector2 side(std::abs(at.x) - eyeX, at.y - lensY);
    // Adding a part of x to y tilts each lens, so its outer corner hangs lower than the one near
    // the nose. The fold keeps both sides alike.
    return RoundBox({-0.18f, -0.12f}, {0.185f, 0.12f}, 0.07f)(side + Vector2(0, 0.12f * side.x));
  };
  const Shape all = [=](Vector2 at) {
    return std::min(lens(at), std::max(std::abs(at.x) - 0.1f, std::abs(at.y - 0.07f) - 0.024f));
  };
  const Coat glass = [=](Vector3 at) {
    const Vector2 flat(at.x, at.y - eyeY);
    // Values just below 0 are the rim inside the outline, and values above it the bridge, so both
    // get the frame's colour.
    if (lens(flat) > -0.026f) return Hex("#2B1838");
    // Light that falls across.
    const float across = flat.x + flat.y * 0.8f + (flat.x > 0 ? -0.2f : 0.27f);
    // The offsets differ by side so that each lens has its own streak: the bright one covers x +
    // 0.8 * y from 0.18 to 0.25 on the positive side and from -0.29 to -0.22 on the other.
    return across > -0.02f && across < 0.05f  ? Hex("#A9E4FF")
           : across > 0.07f && across < 0.09f ? Hex("#7FB8E8")
                                              : Hex("#3E3A6E");
  };
  return {{OnFace(all, 0.05f, 0.05f), glass, 0.6f, 0.018f, false},
          {Temples(0.05f), Plain("#2B1838"), 0.4f, 0.012f}};
}

Thing HeartGlasses() {
  const Shape lens = [](Vector2 at) { return Heart({eyeX, lensY + 0.012f}, 0.37f)({std::abs(at.x), at.y}); };
  const Shape all = [=](Vector2 at) {
    // Lowering the value by 0.008 widens the hearts a little. The coat still measures from the
    // unwidened heart, so the rim is 0.038 wide in all.
    return std::min(lens(at) - 0.008f, std::max(std::abs(at.x) - 0.09f, std::abs(at.y - 0.05f) - 0.022f));
  };
  const Coat glass = [=](Vector3 at) {
    const Vector2 flat(at.x, at.y - eyeY);
    if (lens(flat) > -0.03f) return Hex("#FF4F7B");
    const float across = flat.x + flat.y * 0.8f + (flat.x > 0 ? -0.2f : 0.27f);
    return across > 0 && across < 0.05f ? Hex("#FFE3EC") : Hex("#FF9DBB");
  };
  return {{OnFace(all, 0.05f, 0.05f), glass, 0.6f, 0.018f, false},
          {Temples(0.05f), Plain("#FF4F7B"), 0.4f, 0.012f}};
}

Thing EyePatch() {
  const Shape patch = [](Vector2 at) {
    // A circle of radius 0.165 with a flat top 0.1 above its middle. x is not folded here, so only
    // the eye on the positive side is covered.
    return std::max(glm::length((at - Vector2(eyeX, lensY)) / Vector2(0.165f, 0.165f)) * 0.165f - 0.165f,
                    at.y - lensY - 0.1f);
  };
  // The strap runs around the head, aslant.
  const Solid skull = Melt(SkullSolid(), Mirror(Ball(H(0.3f, 0.2f, 0.1f), {0.28f, 0.2f, 0.27f})), 0.12f);
  const Solid strap = [=](Vector3 at) {
    // The strap passes the covered eye 0.1 above eyeY, close to the patch's flat top, and sinks by
    // 0.34 for each unit of x, so it is higher over the bare eye.
    const float y = eyeY + 0.1f - 0.34f * (at.x - eyeX) * (at.z > -0.2f ? 1.0f : 1.0f);
    return std::max(std::abs(at.y - y) - 0.026f, std::abs(skull(at) - 0.012f) - 0.018f) * 0.9f;
  };
  const Coat leather = [=](Vector3 at) {
    const float edge = patch(Vector2(at.x, at.y - eyeY));
    // A seam 0.015 wide, running 0.02 inside the patch's edge.
    return edge > -0.035f && edge < -0.02f ? Hex("#7C6BA0") : Hex("#3B2E5C");
  };
  return {{OnFace(patch, 0.035f, 0.045f), leather, 0.3f, 0.02f, false},
          {strap, Plain("#2B1838"), 0.2f, 0.013f, false}};
}

Thing DivingMask() {
  const Shape lens = RoundBox({-0.43f, -0.165f}, {0.43f, 0.175f}, 0.13f);
  // Only the solid gets the bulge for the nose. The coat measures from the plain pane, so the
  // bulge that reaches below it takes the frame's colour.
  const Shape nose = [=](Vector2 at) { return Melt<Vector2>(lens, Circle({0, -0.1f}, 0.13f), 0.05f)(at); };
  const Coat glass = [=](Vector3 at) {
    const Vector2 flat(at.x, at.y - eyeY);
    if (lens(flat) > -0.05f) return Hex("#FF8A2B");
    const float across = flat.x * 0.9f + flat.y * 0.9f;
    return (across > 0.12f && across < 0.19f) || (across > 0.215f && across < 0.235f) ? Hex("#E6FBFF")
                                                                                      : Hex("#4CC3E8");
  };
  const Solid skull = Melt(SkullSolid(), Mirror(Ball(H(0.3f, 0.2f, 0.1f), {0.28f, 0.2f, 0.27f})), 0.12f);
  const Solid strap = [=](Vector3 at) {
    // Hugs the head and stops at z 0.33, which leaves the front to the mask.
    return std::max(
        {std::abs(at.y - eyeY - 0.01f) - 0.045f, std::abs(skull(at) - 0.014f) - 0.02f, at.z - 0.33f});
  };
  // Not mirrored, so the pipe stands on the negative side only.
  const Solid pipe = Rope({{-0.55f, eyeY - 0.16f, 0.16f, 0.045f},
                           {-0.66f, eyeY - 0.02f, 0.05f, 0.045f},
                           {-0.69f, eyeY + 0.3f, 0, 0.045f},
                           {-0.66f, eyeY + 0.56f, -0.02f, 0.045f}},
                          0.03f);
  const Coat bands = [](Vector3 at) { return at.y > eyeY + 0.44f ? Hex("#FF8A2B") : Hex("#FFD24A"); };
  return {{OnFace(nose, 0.07f, 0.09f), glass, 0.7f, 0.022f, false},
          {strap, Plain("#3A5BA0"), 0.2f, 0.014f},
          {pipe, bands, 0.4f, 0.025f, false}};
}

// ---------------------------------------------------------------- feet

Solid Below(Solid solid, float y) {
  // Keeps what is lower than `y`, with a slightly rounded rim where the cut is.
  return SoftOverlap(
      std::move(solid), [=](Vector3 at) { return at.y - y; }, 0.02f);
}
// The ground is no place for soles.
Solid Grounded(Solid solid) {
  // Growing a foot also pushes its underside down; this cuts it level at 0.012 below zero.
  return Overlap(std::move(solid), [](Vector3 at) { return -0.012f - at.y; });
}
// One shoe for each foot.
Solid Apart(Solid solid) {
  // Takes out a gap 0.016 wide in the middle, since feet that have been grown could otherwise run
  // into each other.
  return SoftOverlap(
      std::move(solid), [](Vector3 at) { return 0.008f - std::abs(at.x); }, 0.03f);
}
Solid Sole(float grow, float high) {
  return Grounded(Apart(Below(Grow(FootSolid(), grow), high)));
}

Thing Sandals() {
  const Solid foot = Grow(FootSolid(), 0.024f);
  const Solid straps = [=](Vector3 at) {
    // The front strap leans forward by 0.1 for each unit of height. Joining both bands first and
    // cutting with the foot afterwards leaves two strips that follow its surface.
    const float first = std::abs(at.z - 0.15f - 0.1f * (at.y - 0.1f)) - 0.032f,
                second = std::abs(at.z + 0.02f) - 0.028f;
    return std::max(foot(at), std::min(first, second));
  };
  return {{Sole(0.028f, 0.035f), Plain("#A8693A"), 0.1f, 0.022f}, {straps, Plain("#E8843A"), 0.2f, 0.012f}};
}

Thing Sneakers() {
  const Coat cloth = [](Vector3 at) {
    // Distance from the middle of either foot. Laces are bars across this strip, 1/26 apart, with
    // white on 45 percent of each.
    const float x = std::abs(at.x) - 0.195f;
    if (std::abs(x) < 0.055f && at.z > 0.08f && at.y > 0.1f) {
      const float lace = at.z * 26;
      return lace - std::floor(lace) < 0.45f ? Hex("#FFFFFF") : Hex("#C92B4B");
    }
    return at.z > 0.2f ? Hex("#FFFFFF") : Hex("#F0434F");
  };
  return {{Grounded(Below(Grow(LegSolid(), 0.03f), 0.175f)), cloth, 0.2f, 0.024f},
          {Sole(0.045f, 0.045f), Plain("#FFFFFF"), 0.2f, 0.022f}};
}

Thing RainBoots() {
  const Coat rubber = [](Vector3 at) { return at.y > 0.2f ? Hex("#FFF0A8") : Hex("#FFC62B"); };
  // The sole is grown by 0.05 and the shaft by 0.035, so the sole sticks out by 0.015 all round.
  return {{Grounded(Below(Grow(LegSolid(), 0.035f), 0.235f)), rubber, 0.9f, 0.026f},
          {Sole(0.05f, 0.035f), Plain("#E08A1C"), 0.4f, 0.022f}};
}

Thing CowboyBoots() {
  const Solid toe = Mirror(Limb({0.195f, 0.075f, 0.16f}, {0.2f, 0.06f, 0.33f}, 0.09f, 0.045f), 0.01f);
  const Coat leather = [](Vector3 at) {
    const float x = std::abs(std::abs(at.x) - 0.19f);
    // The seam's height rises by 0.9 for each unit away from the foot's middle, which draws a V
    // with its point at 0.16.
    const float stitch = std::abs(at.y - 0.16f - x * 0.9f);
    return at.y > 0.215f ? Hex("#FFD98A") : stitch < 0.01f && at.y > 0.13f ? Hex("#FFD98A") : Hex("#9C4F2E");
  };
  return {{Grounded(Below(Melt(Grow(LegSolid(), 0.032f), toe, 0.05f), 0.24f)), leather, 0.4f, 0.024f},
          {Mirror(Box({0.19f, 0.012f, -0.05f}, {0.08f, 0.028f, 0.06f}, 0.015f), 0.01f), Plain("#5B2E2A"),
           0.2f, 0.022f},
          {Mirror(Put(Plate(Star({0, 0}, 6, 0.055f, 0.03f, 0.004f), 0, 0.012f, 0.005f),
                      {0.19f, 0.1f, -0.165f}, {0, 90, 0}),
                  0.001f),
           Plain("#FFD24A"), 0.8f, 0.014f}};
}

Thing MoonBoots() {
  const Solid puffy = [body = Grow(LegSolid(), 0.042f)](Vector3 at) {
    // Padding in rings about 0.1 high, as 6.28 / 62 is 0.101, that swell and sink by 0.016. Such
    // waves are nearly as steep as the body itself, hence the factor.
    return (body(at) - 0.016f * std::cos((at.y - 0.11f) * 62)) * 0.8f;
  };
  const Coat foil = [](Vector3 at) {
    return at.y > 0.205f                            ? Hex("#FF8A2B")
           : std::cos((at.y - 0.11f) * 62) < -0.75f ? Hex("#A9B6D6")
                                                    : Hex("#F1F5FF");
  };
  return {{Grounded(Apart(Below(puffy, 0.24f))), foil, 0.7f, 0.024f},
          {Sole(0.066f, 0.055f), Plain("#5E6C92"), 0.3f, 0.024f}};
}

// ---------------------------------------------------------------- chests

// What lies on the trunk, so thick, between two heights.
Solid Strip(float thick, float low, float high) {
  // Turns two heights into a middle and a half height: 0.83 and 0.9 become 0.865 and 0.035.
  return SoftOverlap(
      Grow(TorsoSolid(), thick),
      [=](Vector3 at) { return std::abs(at.y - (low + high) / 2) - (high - low) / 2; }, 0.03f);
}

// Covers the trunk between two heights, and the arms down to some way.
Coat Shirt(const Coat& paint, float low, float high, float sleeve) {
  return [=](Vector3 at) {
    const float along = AlongArm(at);
    // On the arm only the length of the sleeve counts; elsewhere only the heights do. A sleeve
    // below 0 leaves the whole arm bare, as any place on it is already past the end.
    if (along > 0 ? along > sleeve : at.y < low || at.y > high) return none;
    return paint(at);
  };
}
Solid ShirtSolid(float low, float high, float sleeve) {
  const Solid trunk = SoftOverlap(
      TorsoSolid(), [=](Vector3 at) { return std::max(low - at.y, at.y - high); }, 0.02f);
  // Without sleeves the trunk is enough, which matches what Shirt paints for the same number.
  if (sleeve <= 0) return trunk;
  const Solid end = [=](Vector3 at) {
    return glm::dot(Vector3(std::abs(at.x), at.y, at.z) - Vector3(0.24f, 0.78f, 0),
                    glm::normalize(Vector3(0.23f, -0.27f, 0.045f))) -
           sleeve;
  };
  return Melt(trunk,
              SoftOverlap(
                  ArmSolid(), [=](Vector3 at) { return AlongArm(at) - sleeve; }, 0.02f),
              0.05f);
}

Garment StripedShirt() {
  const Coat stripes = [](Vector3 at) {
    // A pair of stripes takes 1 / 11.5 of height, about 0.087, half of it white.
    const float row = at.y * 11.5f - 0.1f;
    return row - std::floor(row) < 0.5f ? Hex("#FFFFFF") : Hex("#3F6FD8");
  };
  const Solid body = TorsoSolid();
  const Solid collar = Strip(0.026f, 0.83f, 0.9f);
  return {4001,
          {{collar, Plain("#3F6FD8"), 0.1f, 0.018f}},
          BodyWeight,
          Shirt(stripes, 0.3f, 0.9f, 0.2f),
          ShirtSolid(0.3f, 0.88f, 0.2f)};
}

Garment Scarf() {
  const Coat wool = [](Vector3 at) {
    // The hanging end lies in front of z 0.3, so its stripes go by height, while those around the
    // neck go by angle.
    const float turn = at.z > 0.3f ? at.y * 9 : std::atan2(at.x, at.z) * 2.2f;
    return turn - std::floor(turn) < 0.4f ? Hex("#FFF3DC") : Hex("#E8433F");
  };
  const Solid around = [](Vector3 at) {
    const Vector3 from = at - Vector3(0, 0.865f, 0.01f);
    // A ring of radius 0.25. The factors on z and y make it shallower from front to back and its
    // roll taller than it is wide, about 0.104 up and down against 0.088.
    return glm::length(Vector2(glm::length(Vector2(from.x, from.z * 1.1f)) - 0.25f, from.y * 0.85f)) - 0.088f;
  };
  const Solid end = Rope(
      {{0.13f, 0.84f, 0.27f, 0.075f}, {0.17f, 0.68f, 0.335f, 0.07f}, {0.18f, 0.53f, 0.36f, 0.078f}}, 0.03f);
  const Solid flat = [=](Vector3 at) {
    // Flattens the round rope to a cloth. The sheet moves forward by 0.2 for each unit it falls,
    // so at 0.53 its middle is at about 0.362, right where the rope ends.
    return std::max(end(at), std::abs(at.z - 0.3f - (0.84f - at.y) * 0.2f) - 0.045f);
  };
  return {4002, {{around, wool, 0, 0.03f}, {flat, wool, 0, 0.025f, false}}, BodyWeight};
}

Garment LeatherVest() {
  const Coat leather = [](Vector3 at) {
    const float x = std::abs(at.x);
    // Open in front, with a shirt below.
    const float open = 0.05f + 0.16f * glm::smoothstep(0.5f, 0.88f, at.y);
    // The opening is 0.05 to each side up to a height of 0.5 and widens to 0.21 at 0.88. The
    // raised rim repeats this formula, so change both together.
    if (at.z > 0 && x < open) return Hex("#FFF0D2");
    if (at.z > 0 && x < open + 0.03f) return Hex("#7A4328");
    return at.y < 0.36f ? Hex("#7A4328") : Hex("#B56A38");
  };
  const Solid body = TorsoSolid();
  const Solid rim = [=](Vector3 at) {
    const float x = std::abs(at.x), open = 0.05f + 0.16f * glm::smoothstep(0.5f, 0.88f, at.y);
    // The border starts just inside the painted opening and is 0.09 wide. It stands 0.026 off the
    // trunk, and the cut at z 0 keeps it off the back.
    return std::max(
               {body(at) - 0.026f, std::abs(x - open - 0.04f) - 0.045f, -at.z, 0.32f - at.y, at.y - 0.86f}) *
           0.9f;
  };
  const Solid buttons = Mirror(
      Both(Ball({0.11f, 0.56f, 0.325f}, Vector3(0.024f)), Ball({0.105f, 0.45f, 0.335f}, Vector3(0.024f))),
      0.001f);
  return {4003,
          {{rim, Plain("#9C5730"), 0.35f, 0.013f}, {buttons, Plain("#FFD24A"), 0.8f, 0.014f}},
          BodyWeight,
          Shirt(leather, 0.32f, 0.9f, -0.01f),
          ShirtSolid(0.32f, 0.88f, -0.01f)};
}

Garment ExplorerJacket() {
  const Coat cloth = [](Vector3 at) {
    const float x = std::abs(at.x);
    if (at.z > 0 && x < 0.018f) return Hex("#8C7A3E");
    if (at.y > 0.395f && at.y < 0.45f && x < 0.4f) return Hex("#7A4328");
    return Hex("#D8C27A");
  };
  const Solid body = TorsoSolid();
  const Solid collar = [=](Vector3 at) {
    const float x = std::abs(at.x);
    // Sits 0.05 higher behind than in front. In front a gap of 0.035 to each side stays open;
    // behind, the -1 makes that limit play no part.
    return std::max({body(at) - 0.045f, std::abs(at.y - 0.835f - 0.05f * (at.z < 0 ? 1.0f : 0.0f)) - 0.05f,
                     at.z > 0 ? 0.035f - x : -1.0f}) *
           0.9f;
  };
  const Solid hem = Strip(0.034f, 0.28f, 0.39f);
  const Solid pockets = [=](Vector3 at) {
    // Folding x twice gives a pocket on each side, from 0.105 to 0.235 off the middle.
    return std::max({body(at) - 0.045f, std::abs(std::abs(at.x) - 0.17f) - 0.065f,
                     std::abs(at.y - 0.64f) - 0.055f, -at.z});
  };
  // Lies over the painted belt, which runs from 0.395 to 0.45.
  const Solid buckle = Box({0, 0.42f, 0.335f}, {0.05f, 0.04f, 0.018f}, 0.012f);
  // A rolled blanket on the back, above the tail.
  const Solid roll = Can({-0.25f, 0.72f, -0.33f}, {0.25f, 0.72f, -0.33f}, 0.1f, 0.1f, 0.03f);
  const Coat blanket = [](Vector3 at) {
    return std::abs(std::abs(at.x) - 0.14f) < 0.025f ? Hex("#7A4328") : Hex("#5FA8A0");
  };
  return {4004,
          {{collar, Plain("#B99F55"), 0.1f, 0.013f},
           {hem, Plain("#D8C27A"), 0.1f, 0.02f},
           {pockets, Plain("#B99F55"), 0.1f, 0.013f},
           {buckle, Plain("#FFD24A"), 0.8f, 0.014f},
           {roll, blanket, 0.1f, 0.03f}},
          BodyWeight,
          Shirt(cloth, 0.3f, 0.9f, 0.27f),
          ShirtSolid(0.3f, 0.88f, 0.27f)};
}

Garment KnightsArmour() {
  const Coat mail = [](Vector3 at) {
    // Rings of mail sit 1/26 apart, and each second row moves by half a ring.
    const Vector2 place(at.x * 26 + (std::lround(std::floor(at.y * 26)) % 2 ? 0.5f : 0.0f), at.y * 26);
    return glm::length(place - glm::floor(place) - 0.5f) < 0.34f ? Hex("#7886AB") : Hex("#A3B1D2");
  };
  const Solid body = TorsoSolid();
  // A breastplate with a round neck and a point below; how far a place lies inside of its edge.
  const auto inside = [](Vector3 at) {
    const float x = std::abs(at.x), low = 0.42f + 0.35f * x * x + 0.12f * x;
    const float neck = glm::length(Vector2(at.x * 0.9f, at.y - 0.93f)) - (at.z > 0 ? 0.16f : 0.1f);
    // The nearest of the four edges decides, and the value is positive inside, opposite to a
    // solid. The lower edge is at 0.42 in the middle and about 0.46 at x 0.2, which makes the
    // point.
    return std::min({0.265f - x, at.y - low, neck, 0.86f - at.y});
  };
  const Solid plate = SoftOverlap(
      Grow(body, 0.052f), [=](Vector3 at) { return -inside(at); }, 0.02f);
  const Shape paw = Both(Both(Circle({0, 0.6f}, 0.052f), Circle({-0.066f, 0.655f}, 0.025f)),
                         Both(Circle({0.066f, 0.655f}, 0.025f),
                              Both(Circle({-0.025f, 0.695f}, 0.025f), Circle({0.025f, 0.695f}, 0.025f))));
  const Coat steel = [=](Vector3 at) {
    // The gold edge comes first, then the paw on the front, so neither is covered by the two
    // shades of steel.
    if (inside(at) < 0.034f) return Hex("#FFC83D");
    if (at.z > 0 && paw(Vector2(at)) < 0) return Hex("#FFC83D");
    // Light falls on one side of the ridge.
    return at.x < 0 ? Hex("#D6E0F2") : Hex("#B9C7E2");
  };
  const Solid shoulders =
      Mirror(Overlap(Ball({0.33f, 0.74f, 0}, {0.165f, 0.155f, 0.165f}),
                     [](Vector3 at) { return 0.68f - at.y + 0.35f * (at.x - 0.33f) * -1.0f; }),
             0.001f);
  const Coat rim = [](Vector3 at) {
    // The same slope as the cut of the shoulder pieces but 0.04 higher, which leaves an even gold
    // rim above the cut. x is folded because the pieces are mirrored.
    return 0.72f - at.y + 0.35f * (0.33f - std::abs(at.x)) > 0 ? Hex("#FFC83D") : Hex("#C3D0E8");
  };
  const Solid skirt = Strip(0.042f, 0.3f, 0.42f);
  const Coat leather = [](Vector3 at) {
    const float turn = std::atan2(at.x, at.z) * 3.2f;
    return turn - std::floor(turn) < 0.14f ? Hex("#7C1F3E") : Hex("#C9284F");
  };
  return {
      4005,
      {{plate, steel, 0.8f, 0.016f, false}, {shoulders, rim, 0.8f, 0.026f}, {skirt, leather, 0.2f, 0.02f}},
      BodyWeight,
      Shirt(mail, 0.3f, 0.92f, 0.24f),
      ShirtSolid(0.3f, 0.88f, 0.24f)};
}

Garment RoyalCape() {
  const Coat tunic = [](Vector3 at) {
    const float x = std::abs(at.x);
    return at.z > 0 && (std::abs(x - 0.07f) < 0.016f) ? Hex("#FFC83D")
           : at.y < 0.36f                             ? Hex("#FFC83D")
                                                      : Hex("#6A2FB5");
  };
  const Solid body = TorsoSolid();
  // Falls from the shoulders, wider below, and ends above the tail.
  const Solid cape = [=](Vector3 at) {
    const float down = glm::clamp((0.86f - at.y) / 0.5f, 0.0f, 1.3f);
    const float wide = 0.3f + 0.14f * down, deep = 0.22f + 0.3f * down;
    // Folds start at nothing on the shoulders and deepen on the way down. Turning z round puts the
    // jump of the angle in front, where the cape is cut away.
    const float fold = 0.018f * down * std::cos(std::atan2(at.x, -at.z) * 9);
    // Scales the oval's value by its smaller half width, so that it is roughly a length and the
    // thickness of 0.026 means something.
    const float wall = (glm::length(Vector2(at.x / wide, at.z / deep)) - 1) * std::min(wide, deep);
    return std::max(
               {std::abs(wall - fold) - 0.026f, at.z + 0.02f + 0.1f * down, 0.44f - at.y, at.y - 0.88f}) *
           0.7f;
  };
  const Coat velvet = [](Vector3 at) { return at.y < 0.5f ? Hex("#FFFFFF") : Hex("#D12B52"); };
  const Solid collar = [=](Vector3 at) {
    const Vector3 from = at - Vector3(0, 0.845f, -0.01f);
    return glm::length(Vector2(glm::length(Vector2(from.x * 0.86f, from.z)) - 0.25f, from.y)) - 0.085f;
  };
  const Coat ermine = [](Vector3 at) {
    // Spots above 0.86 move by half a step, so the rows do not stand in line.
    const float turn = std::atan2(at.x, at.z) * 2.4f + (at.y > 0.86f ? 0.5f : 0.0f);
    return glm::length(Vector2((turn - std::floor(turn) - 0.5f) * 0.16f, std::fmod(at.y, 0.05f) - 0.025f)) <
                   0.016f
               ? Hex("#3B2E5C")
               : Hex("#FFFFFF");
  };
  const Solid clasp = Ball({0, 0.83f, 0.33f}, {0.055f, 0.055f, 0.035f});
  return {4006,
          {{cape, velvet, 0.1f, 0.02f}, {collar, ermine, 0, 0.03f}, {clasp, Plain("#4BE3F2"), 1, 0.018f}},
          [](Vector3 at) {
            // The hem swings with what hangs behind.
            const float loose = at.z < -0.15f ? glm::smoothstep(0.8f, 0.4f, at.y) * 0.35f : 0;
            // The tail's share grows from 0 at a height of 0.8 to 0.35 at 0.4: at 0.6 it is 0.175,
            // with 0.825 left for the chest. The two add up to 1, so the cloth is not stretched or
            // shrunk by its weights.
            return loose > 0 ? platform::BoneWeight{{Chest, Tail}, {1 - loose, loose}} : BodyWeight(at);
          },
          Shirt(tunic, 0.3f, 0.92f, 0.22f),
          ShirtSolid(0.3f, 0.88f, 0.22f),
          {10, 150, 0}};
}

}  // namespace

// The thousands in a number sort the clothes: 2 for hats, 3 for glasses, 4 for chests and 5 for
// feet. FolderOf and SaveGarment go by these ranges, so a new piece needs a number in the right
// one.
std::vector<Garment> Clothes() {
  // Hats and glasses follow the head alone, while shoes take the body's own weights and bend with
  // it.
  const Weights head = Rigid(Head);
  const Vector3 front(5, -20, 0);
  // Glasses pass null for the paint and its solid, so SaveGarment writes no paint for them and
  // IconOf adds no cloth.
  return {{2001, StrawHat(), head},
          {2002, WoolCap(), head},
          {2003, FlowerCrown(), head},
          {2004, PirateHat(), head},
          {2005, WizardHat(), head},
          {2006, GoldenCrown(), head},
          {3001, RoundGlasses(), head, nullptr, nullptr, front},
          {3002, SunGlasses(), head, nullptr, nullptr, front},
          {3003, HeartGlasses(), head, nullptr, nullptr, front},
          {3004, EyePatch(), head, nullptr, nullptr, front},
          {3005, DivingMask(), head, nullptr, nullptr, front},
          StripedShirt(),
          Scarf(),
          LeatherVest(),
          ExplorerJacket(),
          KnightsArmour(),
          RoyalCape(),
          {5001, Sandals(), BodyWeight},
          {5002, Sneakers(), BodyWeight},
          {5003, RainBoots(), BodyWeight},
          {5004, CowboyBoots(), BodyWeight},
          {5005, MoonBoots(), BodyWeight}};
}

std::string FolderOf(int id) {
  // Tested from the lowest limit up, so 2999 is still a hat and 3000 the first of the glasses.
  return id < 3000 ? "hats" : id < 4000 ? "glasses" : id < 5000 ? "chest" : "feet";
}

// Look and Paint are handled apart: a scarf has only bits, a striped shirt has both, and each part
// is left out when it is empty.
void SaveGarment(const Garment& garment, const std::string& path) {
  Glb file({joints, joints + JointCount});
  if (!garment.Look.empty()) {
    Sculpture sculpture(garment.Id < 3000 ? 256 : 128, 128);
    std::vector<int> bits;
    Solid all = BodySolid();
    // What is worn on the head is set against the skull alone, the rest against the whole body.
    const Solid wearer = garment.Id < 4000 ? SkullSolid() : BodySolid();
    for (const Bit& bit : garment.Look) {
      bits.push_back(sculpture.Add(Piece{bit.Body, bit.Paint, garment.Weight, bit.Step, 0.0013f, bit.IsEven,
                                         1, Others(garment.Look, bit, wearer)}));
      // Gathers the bits and the body into one solid, from which the texture is made once the loop
      // has finished.
      all = Both(all, bit.Body);
    }
    // Arranged only after all bits are added, and before surfaces and texture are taken, so both
    // use the same layout. The numbers kept in `bits` fetch each surface.
    sculpture.Arrange({0, 0}, {1, 1});
    Surface surface;
    for (const int bit : bits) surface.Add(sculpture.SurfaceOf(bit));
    file.SetTexture(sculpture.Texture(all));
    file.AddMesh("Mesh", surface);
  }
  if (garment.Paint) {
    // Made like an animal's texture, of which it covers the body's part.
    Sculpture sculpture(skinWidth, skinHeight);
    // Step, error and share have to be those of the animals' own skins. Other values could lay the
    // body out differently, and the paint would land in the wrong places.
    sculpture.Add(Piece{BodySolid(), garment.Paint, BodyWeight, bodyStep, bodyError});
    sculpture.Arrange({0, 0}, {bodyShare, 1});
    const platform::Picture whole = sculpture.Texture(BodySolid(), true);
    // Copies only the columns on the left that Arrange gave to the body; the rest of the wide
    // picture holds nothing for this garment.
    platform::Picture part(int(skinWidth * bodyShare), skinHeight);
    for (int y = 0; y < part.Height; ++y) {
      for (int x = 0; x < part.Width; ++x) part.At(x, y) = whole.At(x, y);
    }
    file.AddPicture("Paint", part);
  }
  file.Save(path);
}

platform::Picture IconOf(const Garment& garment, int size) {
  Thing look = garment.Look;
  // The coat calls Paint, so a garment with Painted must have Paint as well.
  if (garment.Painted) {
    const Coat paint = [coat = garment.Paint](Vector3 at) {
      const Color color = coat(at);
      // Bare places get a plain pale colour, since the icon shows a solid without an animal's skin
      // below.
      return color.a > 0 ? color : Color(0.9f, 0.85f, 0.8f, 1);
    };
    look.push_back({garment.Painted, paint, 0.1f});
  }
  return Portrait(look, {.Size = size, .Turn = garment.Turn});
}

}  // namespace nimbrel::art
