/*
 * Builds the models of items and prizes and hands them out in two lists, Items by id and Prizes by
 * name, with the turn to show them at where one is needed. Flat outlines and solid bodies are
 * functions from a point to a distance, negative inside, so max cuts, min joins and abs mirrors.
 * Plate gives an outline depth, a coat colours a body by position, and a Thing is a list of such
 * coated bodies that Put moves, turns and scales and + joins. The functions run after their
 * builders have returned, so they hold copies of what they use. Models stand around the origin, y
 * up, their fronts at high z.
 */
#include "tools/art/Items.h"

#include <cmath>
#include <glm/geometric.hpp>

namespace nimbrel::art {
namespace {

// The corners follow the outline in order. They and the rounding scale with size, so the sign
// keeps its look: Bolt(0.56f) is about 0.56 tall.
Shape Bolt(float size) {
  return Polygon({{0.08f * size, 0.5f * size},
                  {-0.28f * size, -0.06f * size},
                  {-0.02f * size, -0.06f * size},
                  {-0.1f * size, -0.5f * size},
                  {0.28f * size, 0.1f * size},
                  {0.03f * size, 0.1f * size},
                  {0.2f * size, 0.5f * size}},
                 0.015f * size);
}
Shape Cross(float size) {
  return Both(RoundBox({-0.16f * size, -0.45f * size}, {0.16f * size, 0.45f * size}, 0.05f * size),
              RoundBox({-0.45f * size, -0.16f * size}, {0.45f * size, 0.16f * size}, 0.05f * size));
}
Shape Turned(const Shape& shape, float degrees) {
  // The point is turned backwards, which turns the shape forwards, counter-clockwise with y up. At
  // 90 degrees the point (0, 1) is looked up at (1, 0), so what lay on the right now lies on top.
  const float c = std::cos(glm::radians(-degrees)), s = std::sin(glm::radians(-degrees));
  return [=](Vector2 at) { return shape({c * at.x - s * at.y, s * at.x + c * at.y}); };
}
Shape Leaf(float size) {
  // The lens shared by two discs, upright and pointed at both ends: 0.6 - 0.36 gives a half width
  // of 0.24, and the discs cross at a height of about 0.48, both times size.
  return Overlap(Circle({-0.36f * size, 0}, 0.6f * size), Circle({0.36f * size, 0}, 0.6f * size));
}
Shape Swirl(float size) {
  return [=](Vector2 at) {
    const float far = glm::length(at) / size, turn = std::atan2(at.y, at.x) / 6.2832f;
    // Distance from the middle of a coil, repeating 4.2 times per size outwards. Adding 4 keeps
    // the argument of fmod positive, as turn reaches 0.5 at most. Where atan2 jumps, turn changes
    // by a whole 1, so the coils join without a seam.
    const float arm = std::abs(std::fmod(far * 4.2f - turn + 4, 1.0f) - 0.5f);
    // The first part is negative while arm is below about 0.26, which fills roughly half of each
    // coil. The factor 0.24 is close to 1 / 4.2 and turns coils back into lengths. The second part
    // trims the sign to a disc.
    return std::max((0.22f - (0.5f - arm) * 0.9f) * size * 0.24f, glm::length(at) - 0.5f * size);
  };
}
Shape Chevrons(float size) {
  Shape all;
  for (int i = 0; i < 3; ++i) {
    const float y = (-0.34f + 0.26f * float(i)) * size, w = 0.3f * size;
    // Two strokes meet at a tip 0.26 of size above their outer ends, so the sign points up.
    const Shape one = Both(Stroke({-w, y - 0.1f * size}, {0, y + 0.16f * size}, 0.13f * size),
                           Stroke({w, y - 0.1f * size}, {0, y + 0.16f * size}, 0.13f * size));
    // An empty Shape can't be called, so the first stroke is taken as it is and only later ones
    // are joined to it.
    all = all ? Both(all, one) : one;
  }
  return all;
}
Shape Wing(float size) {
  Shape all;
  for (int i = 0; i < 4; ++i) {
    // Feathers go from top to bottom and get shorter: the tips lie at 0.46, 0.33, 0.2 and 0.07 of
    // size, while the roots share x -0.3.
    const float y = (0.3f - 0.2f * float(i)) * size, x = (0.46f - 0.13f * float(i)) * size;
    const Shape one =
        Stroke({-0.3f * size, y - 0.12f * size}, {x, y + 0.08f * size}, (0.2f - 0.015f * float(i)) * size);
    all = all ? Both(all, one) : one;
  }
  return all;
}

// ---------------------------------------------------------------- gear

Thing Glove() {
  // Melting the second ball into the first makes the knuckles swell out of the fist without a
  // crease. The thumb below is a body of its own, so its edge stays visible.
  const Solid fist = Melt(Ball({0, 0.12f, 0}, {0.3f, 0.27f, 0.24f}),
                          Ball({0.02f, 0.2f, 0.1f}, {0.26f, 0.16f, 0.18f}), 0.08f);
  return {{fist, Plain("#F0434F"), 0.6f},
          {Limb({-0.2f, 0.02f, 0.14f}, {0.0f, 0.1f, 0.26f}, 0.1f, 0.085f), Plain("#F0434F"), 0.6f},
          {Can({0, -0.34f, 0}, {0, -0.1f, 0}, 0.2f, 0.19f, 0.05f), Plain("#FFF3DC"), 0.2f},
          {Can({0, -0.26f, 0}, {0, -0.2f, 0}, 0.215f, 0.215f, 0.02f), Plain("#C92B4B"), 0.3f}};
}

Thing Boot(const char* color, const char* trim, bool hasWing) {
  const Solid shaft = Can({-0.1f, 0.02f, 0}, {-0.1f, 0.36f, 0}, 0.14f, 0.16f, 0.04f);
  const Solid foot = Ball({0.04f, -0.04f, 0}, {0.3f, 0.14f, 0.15f});
  // The cut keeps what lies above y -0.13 and gives the foot a flat bottom. The sole reaches up to
  // y -0.115 and hides the cut, so the two heights have to move together.
  Thing thing = {
      {Overlap(Melt(shaft, foot, 0.12f), [](Vector3 at) { return -0.13f - at.y; }), Plain(color), 0.5f},
      {Box({0.05f, -0.155f, 0}, {0.31f, 0.04f, 0.16f}, 0.035f), Plain("#FFF3DC"), 0.2f},
      {Can({-0.1f, 0.3f, 0}, {-0.1f, 0.39f, 0}, 0.175f, 0.18f, 0.03f), Plain(trim), 0.3f}};
  if (hasWing) {
    // The half turn about y makes the feathers point to low x, away from the toe, and z 0.18 puts
    // the wing on the near side of the shaft.
    const Solid wing = Put(Plate(Wing(0.46f), 0, 0.03f, 0.02f), {-0.24f, 0.16f, 0.18f}, {0, 180, -24});
    thing.push_back({wing, Plain("#FFFFFF"), 0.2f});
  }
  return thing;
}

Thing Horn() {
  // The fourth number of each point is the pipe's radius there, growing from 0.045 at the
  // mouthpiece to 0.19 at the bell.
  const Solid pipe = Rope({{-0.36f, 0.2f, 0, 0.045f},
                           {-0.2f, 0.02f, 0, 0.06f},
                           {0.02f, -0.06f, 0, 0.09f},
                           {0.22f, 0.06f, 0, 0.14f},
                           {0.3f, 0.22f, 0, 0.19f}},
                          0.05f);
  // The two stripes are chosen by x alone, around -0.1 and 0.12. They belong to no body, so they
  // don't follow if the pipe is moved.
  const Coat gold = [](Vector3 at) {
    return std::abs(at.x + 0.1f) < 0.035f || std::abs(at.x - 0.12f) < 0.03f ? Hex("#E8436A") : Hex("#FFC83D");
  };
  return {{pipe, gold, 0.8f},
          {Put(Can({0, 0, 0}, {0, 0.05f, 0}, 0.15f, 0.16f, 0.02f), {0.34f, 0.34f, 0.0f}, {0, 0, -28}),
           Plain("#8C4A12"), 0.2f},
          {Put(Plate(Wing(0.3f), 0, 0.025f, 0.015f), {-0.08f, 0.24f, 0.06f}, {0, 0, 30}), Plain("#FFFFFF"),
           0.2f}};
}

Thing Mask(const char* color, const char* shade) {
  // One ellipse serves both eyes through abs. Dividing by its half axes gives 1 on its edge; the
  // factor 0.07, near the size of those axes, turns that into an approximate length, 0 on the edge
  // and -0.07 in the middle.
  const Shape eyes = [](Vector2 at) {
    return glm::length((Vector2(std::abs(at.x), at.y) - Vector2(0.17f, 0.02f)) / Vector2(0.095f, 0.062f)) *
               0.07f -
           0.07f;
  };
  const Shape outline = [=](Vector2 at) {
    const Vector2 side(std::abs(at.x), at.y);
    return Melt<Vector2>(Circle({0.19f, 0.02f}, 0.19f), Stroke({0.2f, 0.08f}, {0.43f, 0.19f}, 0.12f),
                         0.1f)(side);
  };
  // Sampling at z + 0.8 * x * x bends the plate backwards towards the sides: at x 0.43 it lies
  // about 0.15 further back. Bending steepens the distance, which the outer 0.8 makes up for. The
  // plate is built once in the capture, not for each point.
  const Solid bent = [=, plate = Plate(Without(outline, eyes), 0, 0.035f, 0.025f)](Vector3 at) {
    return plate({at.x, at.y, at.z + at.x * at.x * 0.8f}) * 0.8f;
  };
  // The same outline without holes, 0.05 further back, shows dark through the eyes. It needs the
  // same bend as the front, or it would come through at the sides.
  const Solid dark = [=, plate = Plate(outline, -0.05f, 0.02f, 0.015f)](Vector3 at) {
    return plate({at.x, at.y, at.z + at.x * at.x * 0.8f}) * 0.8f;
  };
  return {{bent, Fade(shade, color, -0.15f, 0.15f), 0.5f}, {dark, Plain("#2B1838"), 0.1f}};
}

Thing Puff(Vector3 at, float size, const char* color) {
  // Two pairs of balls are melted first and then melted together, so all the joints are soft. The
  // whole is modelled around the origin, and Put then brings it to its place and size.
  const Solid cloud =
      Melt(Melt(Ball({-0.2f, 0, 0}, Vector3(0.2f)), Ball({0.06f, 0.1f, 0.02f}, Vector3(0.26f)), 0.05f),
           Melt(Ball({0.3f, -0.02f, 0}, Vector3(0.17f)), Ball({0.05f, -0.08f, 0.06f}, {0.32f, 0.14f, 0.2f}),
                0.05f),
           0.05f);
  return Put(Thing{{cloud, Plain(color), 0.1f}}, at, Vector3(0), size);
}

Thing Spyglass() {
  // Modelled upright, with tubes that widen towards the lens; the slant comes from the turn in
  // Items. The rings are wider than the tubes they clasp, 0.135 against 0.115, so they stand out.
  // The last number of each part is higher for gold and lens than for the plain tubes.
  return {{Can({0, -0.42f, 0}, {0, -0.1f, 0}, 0.09f, 0.09f, 0.02f), Plain("#8C4A3A"), 0.3f},
          {Can({0, -0.12f, 0}, {0, 0.16f, 0}, 0.115f, 0.115f, 0.02f), Plain("#B56A38"), 0.3f},
          {Can({0, 0.14f, 0}, {0, 0.38f, 0}, 0.14f, 0.155f, 0.02f), Plain("#FFC83D"), 0.8f},
          {Can({0, -0.14f, 0}, {0, -0.08f, 0}, 0.135f, 0.135f, 0.02f), Plain("#FFC83D"), 0.8f},
          {Can({0, -0.46f, 0}, {0, -0.4f, 0}, 0.12f, 0.12f, 0.02f), Plain("#FFC83D"), 0.8f},
          {Ball({0, 0.375f, 0}, {0.125f, 0.05f, 0.125f}), Plain("#7FE8FF"), 1}};
}

Thing Crystal(const char* low, const char* high) {
  const Solid stone = [](Vector3 at) {
    float far = -1e9f;
    for (int i = 0; i < 6; ++i) {
      const float turn = float(i) * 1.0472f + 0.3f;
      const float side = at.x * std::cos(turn) + at.z * std::sin(turn);
      // A slanted and an upright plane for each of six sides; the largest value wins, which leaves
      // the space inside all of them. They meet at |y| of about 0.12, so the stone is straight
      // between these heights and tapers beyond.
      far = std::max(far, std::max(side * 0.94f + std::abs(at.y) * 0.34f - 0.23f, side - 0.2f));
    }
    // Cuts the tips at 0.46, where the stone is still about 0.08 from axis to side; uncut they
    // would run on to about 0.68.
    return std::max(far, std::abs(at.y) - 0.46f);
  };
  return {{stone, Fade(low, high, -0.35f, 0.35f), 0.9f}};
}

Thing PulseHeart() {
  // The ring lies flat around the foot of the heart. The cross is centred on z 0.12, where the
  // front of the heart is, so half of its depth stands out.
  return {{Ring({0, -0.1f, 0}, 0.42f, 0.035f), Plain("#7CF08F"), 0.7f},
          {Plate(Heart({0, 0.08f}, 0.62f), 0, 0.12f, 0.08f), Fade("#23B463", "#7CF08F", -0.2f, 0.3f), 0.7f},
          {Plate(Move(Cross(0.28f), {0, 0.1f}), 0.12f, 0.03f, 0.015f), Plain("#FFFFFF"), 0.3f}};
}

Thing DizzyStars() {
  Thing thing = {{Ring({0, -0.02f, 0}, 0.36f, 0.028f), Plain("#C99BFF"), 0.6f}};
  for (int i = 0; i < 3; ++i) {
    const float turn = 0.9f + float(i) * 2.0944f;
    // Stars nearer the front are larger: the first, with a sine of 0.78, gets 0.24, and the last,
    // with -0.93, gets 0.15. Position is set by the move in x and the plate's z, so they all keep
    // facing forwards.
    const float size = 0.2f + 0.05f * std::sin(turn);
    thing.push_back({Plate(Move(Star({0, 0}, 5, size, size * 0.52f, 0.02f), {0.37f * std::cos(turn), 0.04f}),
                           0.37f * std::sin(turn), 0.05f, 0.03f),
                     Fade("#FF9F1C", "#FFE14D", -0.15f, 0.2f), 0.7f});
  }
  return thing;
}

// ---------------------------------------------------------------- potions and the rest

Thing Potion(const char* low, const char* high, const char* light, const Shape& sign, bool isSuper) {
  const float r = isSuper ? 0.36f : 0.28f;
  // Everything above the belly is placed from r, so neck, collar and cork rise with the larger
  // super bottle.
  const Solid glass = Melt(Ball({0, -0.08f, 0}, {r, r * 0.96f, r}),
                           Can({0, 0.1f, 0}, {0, r + 0.12f, 0}, 0.1f, 0.1f, 0.02f), 0.09f);
  const Coat drink = [=, a = Hex(low), b = Hex(high), c = Hex(light)](Vector3 at) {
    // The drink is only paint on the glass: a wavy line near y 0.1, a light band 0.035 high above
    // it, then the colour of empty glass. The level doesn't depend on r, so both sizes are filled
    // to the same height.
    const float level = 0.1f + 0.02f * std::sin(at.x * 14);
    if (at.y > level) return at.y < level + 0.035f ? c : Hex("#EAF6FF");
    return glm::mix(a, b, glm::smoothstep(-0.35f, 0.1f, at.y));
  };
  // The sign sits at 0.94 of the radius, slightly sunk into the curved glass: in the small bottle
  // its front reaches z 0.31 while the belly ends at 0.28.
  Thing thing = {{glass, drink, 1},
                 {Can({0, r + 0.07f, 0}, {0, r + 0.13f, 0}, 0.135f, 0.135f, 0.02f),
                  Plain(isSuper ? "#FFC83D" : "#EAF6FF"), 0.7f},
                 {Can({0, r + 0.12f, 0}, {0, r + 0.23f, 0}, 0.085f, 0.095f, 0.02f), Plain("#B57845"), 0.1f},
                 {Plate(Move(sign, {0, -0.1f}), r * 0.94f, 0.05f, 0.03f), Plain("#FFFFFF"), 0.5f}};
  if (isSuper) thing.push_back({Ring({0, 0.17f, 0}, 0.215f, 0.03f), Plain("#FFC83D"), 0.8f});
  return thing;
}

Thing Key() {
  const Shape crown = Polygon(
      {{-0.2f, 0.1f}, {0.2f, 0.1f}, {0.26f, 0.4f}, {0.1f, 0.27f}, {0, 0.44f}, {-0.1f, 0.27f}, {-0.26f, 0.4f}},
      0.03f);
  // The shaft reaches y 0.12 and the crown starts at y 0.1, so they overlap and become one piece
  // in a single plate, with two teeth of different length.
  const Shape bit =
      Both(RoundBox({-0.04f, -0.5f}, {0.05f, 0.12f}, 0.02f),
           Both(RoundBox({0, -0.48f}, {0.2f, -0.38f}, 0.02f), RoundBox({0, -0.3f}, {0.16f, -0.21f}, 0.02f)));
  return {{Plate(Both(crown, bit), 0, 0.055f, 0.03f), Fade("#F79A1B", "#FFDA5A", -0.4f, 0.4f), 0.9f},
          {Ball({0, 0.2f, 0.06f}, Vector3(0.055f)), Plain("#E8436A"), 1}};
}

Thing Rune(const char* glow, const Shape& sign) {
  const Shape tablet = Polygon({{-0.28f, -0.38f},
                                {0.24f, -0.4f},
                                {0.32f, -0.1f},
                                {0.27f, 0.34f},
                                {0, 0.44f},
                                {-0.3f, 0.32f},
                                {-0.33f, -0.06f}},
                               0.05f);
  // The tablet is 0.1 deep to its front, and the sign is centred there, so it stands out as a thin
  // relief. Signs have to be drawn around the origin and fit the tablet, about 0.3 to each side.
  return {{Plate(tablet, 0, 0.1f, 0.06f), Fade("#4B4668", "#7E79A3", -0.4f, 0.4f), 0.2f},
          {Plate(sign, 0.1f, 0.025f, 0.015f), Plain(glow), 1}};
}

Thing Spikes() {
  Thing thing = {{Box({0, -0.28f, 0}, {0.44f, 0.07f, 0.3f}, 0.04f), Plain("#6B5A8C"), 0.2f}};
  for (int i = 0; i < 5; ++i) {
    // Odd spikes stand behind and are 0.14 taller, so their tips show between those of the front
    // row. All start at y -0.22, just inside the base, whose top is at -0.21.
    const float x = -0.32f + 0.16f * float(i), z = i % 2 ? -0.1f : 0.12f;
    thing.push_back({Limb({x, -0.22f, z}, {x, 0.2f + (i % 2 ? 0.14f : 0.0f), z}, 0.09f, 0.008f),
                     Fade("#8FA3C4", "#F1F5FF", -0.2f, 0.3f), 0.7f});
  }
  return thing;
}

Thing Wave() {
  const Shape crest = [](Vector2 at) {
    // The water: a wavy top around y -0.12, cut straight at both sides and at the bottom.
    const float body = std::max(at.y - (-0.12f + 0.05f * std::sin(at.x * 11)),
                                std::max(std::abs(at.x) - 0.46f, -0.38f - at.y));
    // A disc less a smaller one set to the right. The bite reaches x 0.39, past the disc's own
    // 0.34, so the crescent is thick on the left and open on the right, like a breaking crest.
    const float curl = Without(Circle({-0.02f, -0.02f}, 0.36f), Circle({0.14f, 0.04f}, 0.25f))(at);
    return std::min(body, std::max(curl, -0.3f - at.y));
  };
  return {{Plate(crest, 0, 0.1f, 0.05f), Fade("#1D74D8", "#6FD6FF", -0.3f, 0.3f), 0.9f},
          {Ball({0.3f, 0.24f, 0.05f}, Vector3(0.06f)), Plain("#C9F2FF"), 1},
          {Ball({0.18f, 0.36f, 0}, Vector3(0.04f)), Plain("#C9F2FF"), 1}};
}

Thing StormCloud() {
  return Puff({0, 0.12f, 0}, 1.1f, "#8672B8") +
         Thing{{Plate(Move(Bolt(0.56f), {0.02f, -0.28f}), 0.1f, 0.05f, 0.025f), Plain("#FFD83D"), 0.8f}};
}

Thing SlimeFace() {
  // The wide low ball spreads the foot of the drop, and the cut at y -0.34 gives it a flat base to
  // stand on.
  const Solid drop = Overlap(
      Melt(Ball({0, -0.08f, 0}, {0.42f, 0.34f, 0.38f}), Ball({0, -0.24f, 0}, {0.48f, 0.14f, 0.42f}), 0.1f),
      [](Vector3 at) { return -0.34f - at.y; });
  return {{drop, Fade("#D1308C", "#FF86C8", -0.3f, 0.25f), 0.9f},
          {Mirror(Ball({0.14f, 0.0f, 0.34f}, {0.055f, 0.085f, 0.04f}), 0.001f), Plain("#3A1040"), 0.8f},
          {Mirror(Ball({0.125f, 0.035f, 0.375f}, Vector3(0.02f)), 0.001f), Plain("#FFFFFF"), 0.8f}};
}

// ---------------------------------------------------------------- money and boxes

Thing Coin() {
  // A coin faces forwards, along z. Each layer ends a little further forward than the one before,
  // at 0.05, 0.062 and 0.095, so none is buried by the one below it. Users that want it lying down
  // turn it about x.
  return {{Can({0, 0, -0.05f}, {0, 0, 0.05f}, 0.4f, 0.4f, 0.03f), Plain("#FFC02E"), 0.8f},
          {Can({0, 0, 0.03f}, {0, 0, 0.062f}, 0.31f, 0.31f, 0.01f), Plain("#F39A1B"), 0.6f},
          {Plate(Star({0, -0.01f}, 5, 0.2f, 0.11f, 0.03f), 0.065f, 0.03f, 0.02f), Plain("#FFE98A"), 0.8f}};
}

Thing Coins(int count) {
  Thing thing;
  for (int i = 0; i < count; ++i) {
    // A heap: wide below, one on top.
    const int layer = i < count / 2 ? 0 : i < count * 4 / 5 ? 1 : 2;
    // Steps of 2.4 radians, about 137.5 degrees, keep coins from lining up in rows. The root
    // varies the distance between 0.59 and 1 of the layer's radius. Nothing is random, so a count
    // gives the same heap again; 16 coins fall into layers of 8, 4 and 4.
    const float turn = float(i) * 2.4f, far = (layer == 0   ? 0.62f
                                               : layer == 1 ? 0.34f
                                                            : 0.06f) *
                                              std::sqrt(0.35f + 0.65f * float(i % 5) / 4);
    // The turn of about -78 degrees lays the coins nearly flat, with a sway of up to 16 so that
    // they don't look stacked by machine. Depth is squeezed to 0.7 of the width.
    thing =
        thing + Put(Coin(), {far * std::cos(turn), -0.3f + 0.16f * float(layer), far * 0.7f * std::sin(turn)},
                    {-78 + 16 * std::sin(turn * 3), 0, 20 * std::cos(turn * 2)}, 0.62f);
  }
  return thing;
}

Thing Gem(const char* low, const char* high) {
  const Solid cut = [](Vector3 at) {
    // The flat top and the blunted lower tip; the loop cuts the sides.
    float far = std::max(at.y - 0.2f, -0.44f - at.y);
    for (int i = 0; i < 8; ++i) {
      const float turn = float(i) * 0.7854f + 0.2f;
      const float side = at.x * std::cos(turn) + at.z * std::sin(turn);
      // Each of eight sides has a plane slanting in downwards and one slanting in upwards. They
      // meet at y 0.06, where the stone is widest, about 0.41 from the axis, and narrow to about
      // 0.3 at the flat top.
      far = std::max({far, side * 0.8f - at.y * 0.6f - 0.29f, side * 0.78f + at.y * 0.62f - 0.36f});
    }
    return far;
  };
  const Coat light = [=, a = Hex(low), b = Hex(high)](Vector3 at) {
    const float turn = std::atan2(at.z, at.x) / 0.7854f;
    // Alternate eighths of the circle are lighter, so facets stand apart even under even light.
    // Eight is even, so the pattern closes without two equal neighbours.
    const bool isLit = (static_cast<int>(std::floor(turn + 8.5f)) % 2) == 0;
    return glm::mix(
        a, b, at.y > 0.19f ? 1.0f : (isLit ? 0.65f : 0.25f) + 0.3f * glm::smoothstep(-0.4f, 0.2f, at.y));
  };
  return {{cut, light, 0.9f}};
}

Thing Gems() {
  return Put(Gem("#12A7A0", "#9CFFEC"), {0, 0.08f, 0.1f}, {8, 10, -8}) +
         Put(Gem("#12A7A0", "#9CFFEC"), {0.46f, -0.16f, -0.12f}, {10, 40, -20}, 0.72f) +
         Put(Gem("#12A7A0", "#9CFFEC"), {-0.45f, -0.18f, -0.05f}, {6, 70, 18}, 0.66f);
}

Thing Crown() {
  const Solid points = [](Vector3 at) {
    const float angle = std::atan2(at.x, at.z), far = glm::length(Vector2(at.x, at.z));
    // Five periods fit into one turn. At the back, where the angle jumps between its ends, wave is
    // a whole number on both sides, so the rim has no seam there.
    const float wave = angle / 6.2832f * 5 + 0.5f;
    const float top = 0.04f + 0.34f * std::pow(std::abs(1 - 2 * (wave - std::floor(wave))), 1.1f);
    // The wall is 0.04 to either side of a radius that widens with height, from about 0.32 at the
    // bottom. The slopes of the rim make the distance change faster than it should, which the
    // factor 0.65 makes up for.
    return std::max({std::abs(far - 0.36f - 0.14f * at.y) - 0.04f, -0.28f - at.y, at.y - top}) * 0.65f;
  };
  Thing thing = {{points, Fade("#F39A1B", "#FFDD5E", -0.25f, 0.3f), 0.8f},
                 {Ring({0, -0.24f, 0}, 0.335f, 0.06f), Plain("#FFB31F"), 0.8f},
                 {Can({0, -0.22f, 0}, {0, 0.0f, 0}, 0.3f, 0.3f, 0.05f), Plain("#C9284F"), 0.1f}};
  for (int i = 0; i < 5; ++i) {
    const float turn = float(i) * 1.2566f;
    thing.push_back({Ball({0.425f * std::sin(turn), 0.39f, 0.425f * std::cos(turn)}, Vector3(0.062f)),
                     Plain("#FFF3C2"), 0.9f});
    thing.push_back({Ball({0.39f * std::sin(turn), -0.24f, 0.39f * std::cos(turn)}, Vector3(0.05f)),
                     Plain(i % 2 ? "#4BE3F2" : "#FF4F7B"), 1});
  }
  return thing;
}

// A chest, its lid turned back by these degrees.
Thing TreasureChest(const char* wood, const char* dark, const char* metal, float open, bool hasCrown) {
  const Coat planks = [=, a = Hex(wood), b = Hex(dark)](Vector3 at) {
    const float row = at.y * 7 + 20;
    return row - std::floor(row) < 0.12f ? b : a;
  };
  const Solid box = Box({0, -0.18f, 0}, {0.46f, 0.24f, 0.32f}, 0.05f);
  // Reaches from y -0.14 to above the box's upper edge at 0.06, so subtracting it leaves a floor
  // and walls 0.06 thick and opens the top. It is used only when the lid is open; a closed chest
  // stays solid.
  const Solid inside = Box({0, 0.06f, 0}, {0.4f, 0.2f, 0.26f}, 0.03f);
  const Solid lid = [](Vector3 at) {
    const Vector2 from(at.z, at.y);
    // A round-edged cylinder along x: distance past the curved side and past the ends, both first
    // drawn in by the rounding of 0.04, which is then given back.
    const Vector2 away(glm::length(from) - 0.32f + 0.04f, std::abs(at.x) - 0.46f + 0.04f);
    const float body =
        glm::length(glm::max(away, Vector2(0))) + std::min(std::max(away.x, away.y), 0.0f) - 0.04f;
    // Keeps the upper half. The lid is modelled around its own axis with the flat side at y 0, not
    // at its place on the box.
    return std::max(body, -at.y);
  };
  const Solid hollow = [](Vector3 at) {
    return std::max(glm::length(Vector2(at.z, at.y)) - 0.26f, std::abs(at.x) - 0.4f);
  };
  const auto bands = [](const Solid& solid) {
    // Swells a body by 0.022 and keeps only two strips around x -0.33 and 0.33, so the metal
    // follows the form of whatever it wraps. The result is made a Solid where it is used, so that
    // both branches there have one type.
    return [=](Vector3 at) { return std::max(solid(at) - 0.022f, std::abs(std::abs(at.x) - 0.33f) - 0.05f); };
  };
  Thing base = {{open > 0 ? Without(box, inside) : box, planks, 0.3f},
                {open > 0 ? Without(Solid(bands(box)), inside) : Solid(bands(box)), Plain(metal), 0.8f}};
  Thing top = {{open > 0 ? Without(lid, hollow) : lid, planks, 0.3f},
               {open > 0 ? Without(Solid(bands(lid)), hollow) : Solid(bands(lid)), Plain(metal), 0.8f}};
  const Solid lock = Plate(Both(Circle({0, 0.02f}, 0.1f), RoundBox({-0.08f, -0.12f}, {0.08f, 0.02f}, 0.03f)),
                           0.33f, 0.045f, 0.025f);
  // Lock, keyhole and crown join the lid's parts before the lid is turned, so they swing with it.
  top.push_back({lock, Plain("#FFE27A"), 0.8f});
  top.push_back(
      {Plate(Both(Circle({0, 0.01f}, 0.028f), Stroke({0, 0}, {0, -0.055f}, 0.026f)), 0.375f, 0.015f, 0.005f),
       Plain("#5B2E12"), 0.1f});
  // Scaled by 0.42, the crown's lower edge comes to y 0.31, just inside the lid's top at 0.32.
  if (hasCrown) top = top + Put(Crown(), {0, 0.43f, 0}, Vector3(0), 0.42f);
  // Around the hinge at the back.
  const Vector3 hinge(0, 0.06f, -0.32f);
  const Rotation back(glm::radians(Vector3(-open, 0, 0)));
  // Put turns the lid about its own axis, so the way from the hinge to that axis has to be turned
  // by the same angle. At 0 the lid lands at (0, 0.06, 0), on the box; at 62 degrees it lands near
  // (0, 0.34, -0.17). Put takes degrees here, while Rotation takes radians.
  Thing thing = base + Put(top, hinge + back * Vector3(0, 0, 0.32f), {-open, 0, 0});
  if (open > 0) {
    // A bright slab fills the hollow up to y 0.05, so seven small coins on top are enough to make
    // it look full.
    thing.push_back({Box({0, 0.0f, 0}, {0.39f, 0.05f, 0.25f}, 0.03f), Plain("#FFF3A8"), 1});
    for (int i = 0; i < 7; ++i) {
      const float x = -0.3f + 0.1f * float(i);
      thing = thing + Put(Coin(),
                          {x, 0.07f + 0.03f * std::sin(float(i) * 2.3f), 0.1f * std::cos(float(i) * 1.9f)},
                          {-60 + 20 * std::sin(float(i)), 20 * float(i), 0}, 0.3f);
    }
  }
  return thing;
}

Thing Bag() {
  // The can widens towards the top, so melting it into the ball gives a neck with a flared mouth.
  // The cord lies round the narrow part.
  const Solid sack = Melt(Ball({0, -0.12f, 0}, {0.4f, 0.34f, 0.34f}),
                          Can({0, 0.12f, 0}, {0, 0.34f, 0}, 0.12f, 0.2f, 0.04f), 0.12f);
  return Thing{{sack, Fade("#A8693A", "#D79A5B", -0.3f, 0.3f), 0.1f},
               {Ring({0, 0.2f, 0}, 0.14f, 0.04f), Plain("#E8436A"), 0.2f},
               {Plate(Star({0, -0.1f}, 5, 0.15f, 0.08f, 0.02f), 0.335f, 0.03f, 0.02f), Plain("#FFD24A"),
                0.8f}} +
         Put(Coins(6), {0.2f, -0.2f, 0.32f}, Vector3(0), 0.46f);
}

Thing Cart() {
  const Coat wood = [](Vector3 at) {
    // Boards run upright because the pattern follows x: six to a unit, each with a dark joint over
    // 0.12 of its width.
    const float row = at.x * 6 + 20;
    return row - std::floor(row) < 0.12f ? Hex("#7A4328") : Hex("#C77F43");
  };
  const auto wheel = [](float x) {
    const Shape spokes = [=](Vector2 at) {
      const Vector2 from = at - Vector2(x, -0.36f);
      const float ring = std::abs(glm::length(from) - 0.16f) - 0.035f;
      // Angle counted in sixths of a turn, so whole numbers are the six spokes. The gap to the
      // nearest one, times the distance from the hub, gives a length, which keeps the spokes
      // equally wide from hub to rim.
      const float turn = std::atan2(from.y, from.x) / 1.0472f;
      return std::min({ring,
                       std::max(glm::length(from) - 0.16f,
                                std::abs(turn - std::round(turn)) * 1.0472f * glm::length(from) - 0.02f),
                       glm::length(from) - 0.05f});
    };
    // Both wheels stand at z 0.32, in front of the box, whose side is at 0.28.
    return Bit{Plate(spokes, 0.32f, 0.04f, 0.015f), Plain("#8C4A3A"), 0.2f};
  };
  return Thing{{Box({0, -0.12f, 0}, {0.52f, 0.16f, 0.28f}, 0.04f), wood, 0.2f}, wheel(-0.28f), wheel(0.28f)} +
         Put(Coins(18), {0, 0.22f, 0}, Vector3(0), 0.68f);
}

Thing Trophy() {
  const Shape cup = [](Vector2 at) {
    // Half the profile, with x as the distance from the axis. The cup is 0.3 wide from y 0.3 up
    // and narrows to 0.1 at y -0.12. The clamp is needed above y 0.3: a negative base with the
    // power 2.2 would give no number.
    const float wide = 0.3f - 0.2f * std::pow(glm::clamp((0.3f - at.y) / 0.42f, 0.0f, 1.0f), 2.2f);
    return std::max(at.x - wide, std::max(at.y - 0.34f, -0.12f - at.y)) * 0.8f;
  };
  return {{Lathe(cup), Fade("#F39A1B", "#FFDD5E", -0.1f, 0.3f), 0.9f},
          {Can({0, -0.28f, 0}, {0, -0.08f, 0}, 0.06f, 0.06f, 0.02f), Plain("#FFB31F"), 0.8f},
          {Can({0, -0.4f, 0}, {0, -0.27f, 0}, 0.22f, 0.16f, 0.03f), Plain("#8C4A3A"), 0.3f},
          {Mirror(Rope({{0.26f, 0.24f, 0, 0.035f},
                        {0.42f, 0.2f, 0, 0.035f},
                        {0.38f, 0.02f, 0, 0.035f},
                        {0.2f, -0.02f, 0, 0.03f}},
                       0.02f),
                  0.001f),
           Plain("#FFC83D"), 0.8f},
          {Plate(Star({0, 0.14f}, 5, 0.12f, 0.065f, 0.015f), 0.27f, 0.03f, 0.02f), Plain("#FFF6C9"), 0.7f}};
}

Thing Gift() {
  // The ribbon boxes below reach further out than both the box and its lid, 0.425 against 0.36 and
  // 0.41, so they show on all the outer faces without being fitted to them.
  return {{Box({0, -0.14f, 0}, {0.36f, 0.26f, 0.36f}, 0.04f), Plain("#A36BF5"), 0.3f},
          {Box({0, 0.15f, 0}, {0.41f, 0.08f, 0.41f}, 0.04f), Plain("#BE8FFF"), 0.3f},
          {Both(Box({0, -0.06f, 0}, {0.075f, 0.36f, 0.425f}, 0.03f),
                Overlap(Box({0, -0.06f, 0}, {0.425f, 0.36f, 0.075f}, 0.03f),
                        [](Vector3 at) { return at.y - 0.3f; })),
           Plain("#FFD24A"), 0.4f},
          {Mirror(Rope({{0.02f, 0.28f, 0, 0.045f},
                        {0.2f, 0.44f, 0, 0.06f},
                        {0.3f, 0.34f, 0, 0.06f},
                        {0.05f, 0.27f, 0, 0.045f}},
                       0.02f),
                  0.001f),
           Plain("#FFD24A"), 0.4f}};
}

Thing ShieldSign(const char* low, const char* high, const char* rim) {
  const Shape outline = [](Vector2 at) {
    const Vector2 side(std::abs(at.x), at.y);
    // The disc, centred left of the middle, gives the right flank, and abs repeats it on the left.
    // Both flanks meet in a tip at about y -0.43, and the box cuts the top flat at 0.36.
    return std::max(Overlap(Circle({-0.3f, 0.16f}, 0.66f), RoundBox({-1, -1}, {0.36f, 0.36f}, 0.08f))(side),
                    -1.0f);
  };
  return {{Plate(outline, 0, 0.07f, 0.04f), Plain(rim), 0.8f},
          {Plate(Grow(outline, -0.07f), 0.05f, 0.05f, 0.03f), Fade(low, high, -0.3f, 0.3f), 0.8f}};
}

Thing Clock() {
  return {{Can({0, 0, -0.05f}, {0, 0, 0.05f}, 0.4f, 0.4f, 0.04f), Plain("#A36BF5"), 0.6f},
          {Can({0, 0, 0.03f}, {0, 0, 0.065f}, 0.31f, 0.31f, 0.015f), Plain("#FFFFFF"), 0.4f},
          {Plate(Both(Stroke({0, 0}, {0, 0.2f}, 0.055f), Stroke({0, 0}, {0.13f, -0.06f}, 0.055f)), 0.075f,
                 0.02f, 0.01f),
           Plain("#47248F"), 0.2f}};
}

}  // namespace

Thing Token(const char* rim, const char* face, const char* sign, const Shape& shape) {
  // The face ends only 0.015 in front of the rim, and the sign is centred just beyond it, so it
  // stands out in relief. Signs have to stay within the face's radius of 0.365.
  return {{Can({0, 0, -0.06f}, {0, 0, 0.06f}, 0.44f, 0.44f, 0.04f), Plain(rim), 0.5f},
          {Can({0, 0, 0.04f}, {0, 0, 0.075f}, 0.365f, 0.365f, 0.015f), Plain(face), 0.3f},
          {Plate(shape, 0.085f, 0.04f, 0.025f), Plain(sign), 0.5f}};
}

std::vector<Item> Items() {
  const Shape heart = Heart({0, 0}, 0.26f);
  const Shape shield = [](Vector2 at) {
    // Built like ShieldSign's outline but smaller, with its tip at about y -0.13, to fit the belly
    // of a small potion.
    return Overlap(Circle({-0.09f, 0.06f}, 0.21f),
                   RoundBox({-1, -1}, {0.115f, 0.115f}, 0.02f))({std::abs(at.x), at.y});
  };
  // An entry without a third value relies on the default turn. The super shield divides the point
  // by 1.3 and multiplies the result by 1.3: the first enlarges the sign, its flank going from
  // 0.115 to about 0.15, and the second keeps distances true to scale.
  return {{8000, Glove(), {6, -24, -14}},
          {9005, Boot("#FF9F1C", "#FFD24A", true), {6, -14, 0}},
          {9006, Horn(), {0, 0, 0}},
          {9007, Mask("#A36BF5", "#6F3ECC"), {8, -14, -8}},
          {9008, Puff({0.1f, -0.14f, -0.3f}, 1.25f, "#CDBBF2") + Mask("#A36BF5", "#6F3ECC"), {0, 0, 0}},
          {9011, PulseHeart(), {12, 0, 0}},
          {9012, Spyglass(), {24, 20, -42}},
          {9013, Crystal("#1D74D8", "#8FE8FF"), {8, 0, -16}},
          {9014, DizzyStars(), {24, 0, 0}},
          {9015, Boot("#5FD33F", "#FFF3DC", false), {6, -14, 0}},
          {9500, Token("#FFB31F", "#C8651A", "#FFFFFF", Wing(0.46f))},
          {9501, Token("#63C740", "#2F7D3C", "#D9FFB0", Turned(Leaf(0.56f), -30))},
          {9502, Token("#38AFFA", "#174A9C", "#C9F2FF", Swirl(0.6f))},
          {9503, Token("#FF7A8F", "#A3234A", "#FFFFFF", Cross(0.48f))},
          {9504, Token("#A36BF5", "#47248F", "#FFE27A", Chevrons(0.52f))},
          {9505, Token("#3CE0C4", "#0E6B64", "#FFFFFF", Turned(Bolt(0.56f), -8))},
          {10000, Potion("#CE2F55", "#FF6F7F", "#FFC2C9", heart, false)},
          {10001, Potion("#CE2F55", "#FF6F7F", "#FFC2C9", Heart({0, 0}, 0.34f), true)},
          {10002, Potion("#1D74D8", "#5CC8FF", "#C9F2FF", shield, false)},
          {10003,
           Potion(
               "#1D74D8", "#5CC8FF", "#C9F2FF", [=](Vector2 at) { return shield(at / 1.3f) * 1.3f; }, true)},
          {10004, Key(), {0, 0, -35}},
          {11000, Rune("#FFE14D", Bolt(0.46f)), {4, -12, 4}},
          {11001,
           Rune("#FF8A2B",
                [](Vector2 at) {
                  // A flame
                  const Vector2 side(std::abs(at.x) * 1.15f, at.y);
                  // The polygon's tip sits just right of the middle, and abs mirrors it.
                  // Stretching x by 1.15 beforehand makes the flame narrower.
                  return Both(Circle({0, -0.08f}, 0.15f),
                              Polygon({{-0.14f, -0.04f}, {0.14f, -0.04f}, {0.02f, 0.26f}}, 0.02f))(side);
                }),
           {4, -12, 4}},
          {11002, Rune("#FF5D7A", Heart({0, 0}, 0.4f)), {4, -12, 4}},
          {12000, StormCloud()},
          {12001, Spikes(), {14, -14, 0}},
          {12002, Wave(), {4, -14, 0}},
          {12003, SlimeFace(), {8, -14, 0}}};
}

std::vector<Prize> Prizes() {
  // The open and closed chests of a kind differ only in the lid's angle, 62 or 0, and share their
  // turn, so one picture can take the place of the other without the box seeming to move.
  return {
      {"coin", Coin(), {0, 18, 8}},
      {"coins", Coins(16), {18, 0, 0}},
      {"gem", Gem("#12A7A0", "#9CFFEC"), {24, 8, 0}},
      {"gems", Gems(), {18, 0, 0}},
      {"star",
       {{Plate(Star({0, 0}, 5, 0.4f, 0.22f, 0.07f), 0, 0.11f, 0.09f),
         Fade("#FF9F1C", "#FFE14D", -0.35f, 0.35f), 0.7f}},
       {0, 14, 6}},
      {"heart",
       {{Plate(Heart({0, 0}, 0.84f), 0, 0.16f, 0.13f), Fade("#E8274F", "#FF7A8F", -0.35f, 0.35f), 0.8f}},
       {0, 10, 0}},
      {"crown", Crown(), {16, 0, -6}},
      {"xp", Token("#A36BF5", "#6F3ECC", "#FFE27A", Star({0, -0.01f}, 4, 0.28f, 0.1f, 0.02f)), {0, 14, 0}},
      {"trophy", Trophy(), {10, 0, 0}},
      {"gift", Gift(), {20, 28, 0}},
      {"key", Key(), {0, 0, -35}},
      {"shield", ShieldSign("#1D74D8", "#5CC8FF", "#C9D5EC"), {0, 16, 0}},
      {"clock", Clock(), {0, 14, 0}},
      {"bag", Bag(), {12, -10, 0}},
      {"cart", Cart(), {16, -22, 0}},
      {"6001_Full_Closed", TreasureChest("#C77F43", "#8C4A28", "#FFC83D", 0, true), {18, -28, 0}},
      {"6001_Full_Open", TreasureChest("#C77F43", "#8C4A28", "#FFC83D", 62, true), {18, -28, 0}},
      {"6002_Full_Closed", TreasureChest("#5F8FD0", "#3A5BA0", "#E6EEFA", 0, false), {18, -28, 0}},
      {"6002_Full_Open", TreasureChest("#5F8FD0", "#3A5BA0", "#E6EEFA", 62, false), {18, -28, 0}},
      {"6003_Full_Closed", TreasureChest("#8E4BD6", "#5A2299", "#FFC83D", 0, true), {18, -28, 0}},
      {"6003_Full_Open", TreasureChest("#8E4BD6", "#5A2299", "#FFC83D", 62, true), {18, -28, 0}}};
}

}  // namespace nimbrel::art
