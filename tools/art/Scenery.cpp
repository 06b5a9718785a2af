/*
 * Builds the things that stand on a level's ground out of solids and coats and saves their
 * pictures under world/. DrawScenery hands what builders such as Tree or Crate return to SaveProp,
 * which draws it from one fixed angle, cuts off the clear margin and notes where the foot lies in
 * what is left. Arrows and pads are flat and are drawn with Sketch instead. Random shapes come
 * from Dice with fixed seeds, so another order or number of draws in a builder changes its
 * pictures.
 */
#include <fmt/core.h>

#include <cmath>
#include <glm/geometric.hpp>

#include "tools/art/Carpet.h"
#include "tools/art/Pictures.h"
#include "tools/art/Thing.h"
#include "tools/art/World.h"

// What stands on the ground of a level by itself. Units are tiles; everything stands on the height 0.
namespace nimbrel::art {
namespace {

constexpr float fromAbove = 34;
constexpr float texelsPerUnit = 64;

// Stands on its pivot, with so much room below that place.
void SaveProp(const std::string& name, const Thing& thing, float width, float height, float below = 0.22f) {
  const float size = std::max(width, height) + 0.15f;
  // The height of the square's centre above the foot, chosen to leave the given room below: 2.0 /
  // 2 - 0.22 = 0.78 for a tree. The pivot further down must use the same value.
  const float middle = height / 2 - below;
  const int texels = static_cast<int>(std::lround(size * texelsPerUnit));
  // Dividing the line by the size keeps it equally thick in units on small and large props.
  const Picture whole = Portrait(thing, {.Size = texels,
                                         .Turn = {fromAbove, 0, 0},
                                         .Line = 0.035f / size,
                                         .Edge = Hex("#3A2358"),
                                         .Side = size,
                                         .Middle = {0, middle}});
  // The box starts inside out, so that the first visible texel sets its four sides. Right and high
  // lie one past the last texel, which makes the differences below a width and a height. At least
  // one texel has to be visible.
  int left = texels, right = 0, low = texels, high = 0;
  for (int y = 0; y < texels; ++y) {
    for (int x = 0; x < texels; ++x) {
      if (whole.At(x, y).A == 0) continue;
      left = std::min(left, x), right = std::max(right, x + 1), low = std::min(low, y),
      high = std::max(high, y + 1);
    }
  }
  Picture cut(right - left, high - low);
  for (int y = 0; y < cut.Height; ++y) {
    for (int x = 0; x < cut.Width; ++x) cut.At(x, y) = whole.At(left + x, low + y);
  }
  const float half = static_cast<float>(texels) / 2;
  // The foot was in the middle of the square across and middle units under its centre. Less what
  // was cut off, and divided by the new size, this is a share of the cut picture. A tree's square
  // has 138 texels, so its foot is 69 - 49.92 = 19.08 above the lower edge.
  const float footX = (half - static_cast<float>(left)) / static_cast<float>(cut.Width);
  const float footY =
      (half - middle * texelsPerUnit - static_cast<float>(low)) / static_cast<float>(cut.Height);
  Save("world/" + name, cut,
       fmt::format(R"({{ "Pivot": [{:.3f}, {:.3f}], "TexelsPerUnit": {} }})", footX, footY, texelsPerUnit));
}

// A belt on the ground that carries whoever steps on it.
void SaveArrow(const std::string& name, Vector2 way) {
  Sketch sketch(64, 64);
  sketch.Fill(RoundBox({0, 0}, {64, 64}, 4), Hex("#2E7F9C"));
  sketch.Fill(RoundBox({3, 3}, {61, 61}, 4), Hex("#5CD0E0"));
  const Vector2 across(-way.y, way.x);
  // Two chevrons behind one another, their tips 4 texels behind the centre and 20 before it: (32,
  // 28) and (32, 52) for north. The way must have length 1 for this.
  for (const float from : {-18.0f, 6.0f}) {
    const Vector2 tip = Vector2(32) + way * (from + 14);
    sketch.Fill(Both(Stroke(tip, tip - way * 14.0f + across * 15.0f, 7),
                     Stroke(tip, tip - way * 14.0f - across * 15.0f, 7)),
                Hex("#FFFFFF"));
  }
  Save("world/" + name, sketch.Done(), R"({ "Pivot": [0.5, 0.35], "TexelsPerUnit": 64 })");
}

// Where somebody has to stand.
void SavePad(const std::string& name, const char* rim, const char* face) {
  Sketch sketch(160, 96);
  sketch.Fill(RoundBox({2, 2}, {158, 94}, 30), Hex("#3A2358"));
  sketch.Fill(RoundBox({6, 8}, {154, 92}, 28), Hex(rim));
  sketch.Fill(RoundBox({18, 20}, {142, 82}, 20), Hex(face));
  for (const float x : {56.0f, 104.0f}) {
    // Scaling x by 1.5 before measuring makes an upright oval that reaches 10 texels sideways and
    // 15 up and down.
    sketch.Fill([=](Vector2 at) { return glm::length((at - Vector2(x, 50)) * Vector2(1.5f, 1)) - 15; },
                Hex(rim));
  }
  Save("world/" + name, sketch.Done(), R"({ "TexelsPerUnit": 64 })");
}

// Leaves as heaps of balls, with small ones on them.
Thing Foliage(std::uint32_t seed, Vector3 middle, float radius, const char* dark, const char* color,
              const char* light) {
  Dice dice(seed);
  std::vector<std::pair<Vector3, float>> balls = {{middle, radius * 0.85f}};
  for (int i = 0; i < 9; ++i) {
    const float turn = 6.283f * (static_cast<float>(i) + dice(-0.2f, 0.2f)) / 9;
    // Every third ball is high and close to the axis, the others are lower and further out, so the
    // heap narrows towards its top.
    const float up = i % 3 == 0 ? 0.55f : i % 3 == 1 ? 0.05f : -0.3f;
    const float out = radius * (i % 3 == 0 ? 0.4f : 0.62f);
    balls.push_back({middle + Vector3(std::cos(turn) * out, up * radius, std::sin(turn) * out),
                     radius * dice(0.42f, 0.55f)});
  }
  // Copies the balls, as the solid is used after this function has returned. The ripple makes the
  // value change faster than the distance, and the factor 0.8 takes some of that back for whoever
  // steps along by it.
  const Solid body = [=](Vector3 at) {
    float nearest = 1e9f;
    for (const auto& [place, size] : balls) nearest = std::min(nearest, glm::distance(at, place) - size);
    // Leaves that stand out a little.
    return (nearest + 0.025f * std::sin(at.x * 21) * std::sin(at.y * 19 + 1) * std::sin(at.z * 23)) * 0.8f;
  };
  const float low = middle.y - radius, high = middle.y + radius;
  // The share of the height picks one of three flat colours, and the waves make the borders
  // uneven. A tree's leaves count from 0.47 to 1.83, so the light colour starts near 1.45 and the
  // middle one near 0.99.
  const Coat coat = [=, a = Hex(dark), b = Hex(color), c = Hex(light)](Vector3 at) {
    const float up = (at.y - low) / (high - low) + 0.06f * std::sin(at.x * 13) * std::sin(at.z * 11);
    return up > 0.72f ? c : up > 0.38f ? b : a;
  };
  return {{body, coat, 0.05f, 0.03f, false}};
}

Bit Trunk(float height, float radius, const char* color = "#9A6240") {
  return {Can({0, 0, 0}, {0, height, 0}, radius * 1.35f, radius, 0.02f), Fade("#7A4A34", color, 0, height),
          0.05f};
}

Thing Tree(std::uint32_t seed) {
  return Thing{Trunk(0.7f, 0.13f)} + Foliage(seed, {0, 1.15f, 0}, 0.68f, "#3E9440", "#5DB84B", "#86D85E");
}
Thing Pine(std::uint32_t seed) {
  Thing thing = {Trunk(0.5f, 0.1f)};
  Dice dice(seed);
  for (int i = 0; i < 4; ++i) {
    // Each skirt starts 0.4 above the last but is 0.62 high, so they overlap by 0.22. Their width
    // falls from 0.62 to 0.23, and the uppermost ends at 2.17.
    const float low = 0.35f + 0.4f * static_cast<float>(i), wide = 0.62f - 0.13f * static_cast<float>(i);
    const float turn = dice(0, 6);
    // The largest of three distances cuts the cone off below and above. On the widest skirt the
    // slant alone makes the value grow 1.41 times too fast, and the factor 0.6 brings that to
    // 0.85. The number of bulges must be whole, here 7, so that they meet at the back, where atan2
    // jumps by a full turn.
    const Solid cone = [=](Vector3 at) {
      const float around = std::atan2(at.x, at.z) * 7 + turn;
      const float up = (at.y - low) / 0.62f;
      const float edge = wide * (1 - up) * (1 + 0.08f * std::sin(around));
      return std::max({std::hypot(at.x, at.z) - edge, low - at.y, at.y - low - 0.62f}) * 0.6f;
    };
    thing.push_back({cone, Fade("#1F6B52", "#4FA86A", low - 0.05f, low + 0.55f), 0.05f, 0.03f, false});
  }
  return thing;
}
Thing AppleTree(std::uint32_t seed) {
  Thing thing = Tree(seed);
  Dice dice(seed + 5);
  for (int i = 0; i < 11; ++i) {
    // The turn stays under a quarter turn (1.57) to either side of +z, so no apple is placed
    // behind the tree. They lie on a flattened ball round the leaves' middle: with up = 0.75 an
    // apple is 1.615 high and 0.49 from the axis.
    const float turn = dice(-1.5f, 1.5f), up = dice(-0.4f, 0.75f);
    const float out = 0.66f * std::sqrt(1 - up * up * 0.8f);
    thing.push_back({Ball({std::sin(turn) * out, 1.15f + up * 0.62f, std::cos(turn) * out}, Vector3(0.085f)),
                     Plain("#F2484C"), 0.6f, 0.02f, false});
  }
  return thing;
}
Thing Palm(std::uint32_t seed) {
  Thing thing = {{Rope({{0, 0, 0, 0.13f}, {0.08f, 0.7f, 0, 0.1f}, {0.02f, 1.45f, 0, 0.08f}}),
                  Fade("#A87443", "#D19A5C", 0, 1.4f), 0.05f, 0.02f, false}};
  Dice dice(seed);
  for (int i = 0; i < 8; ++i) {
    const float turn = 0.785f * static_cast<float>(i) + dice(-0.15f, 0.15f);
    const Vector3 way(std::sin(turn), 0, std::cos(turn));
    // Color serves as a plain vector of four here: a place and the rope's thickness there. A leaf
    // starts in the trunk's top at 1.45, rises to 1.6 and hangs down to 1.3 while it thins out.
    thing.push_back({Rope({{0.02f, 1.45f, 0, 0.06f},
                           Color(way * 0.42f + Vector3(0.02f, 1.6f, 0), 0.1f),
                           Color(way * 0.85f + Vector3(0.02f, 1.3f, 0), 0.02f)}),
                     Plain(i % 2 ? "#57B84E" : "#74CF5B"), 0.1f, 0.02f, false});
  }
  for (const float x : {-0.08f, 0.1f})
    thing.push_back({Ball({x, 1.4f, 0.12f}, Vector3(0.09f)), Plain("#8C5A35"), 0.2f, 0.02f, false});
  return thing;
}
Thing Cactus() {
  const Coat green = [](Vector3 at) {
    // Nine dark stripes go round the axis. The number must be whole for the pattern to close at
    // the back.
    return std::sin(std::atan2(at.x, at.z) * 9) > 0.3f ? Hex("#4FA65C") : Hex("#63BF6C");
  };
  return {{Limb({0, 0.1f, 0}, {0, 1.2f, 0}, 0.2f, 0.17f), green, 0.1f, 0.02f},
          {Rope({{0.1f, 0.55f, 0, 0.1f}, {0.42f, 0.6f, 0, 0.1f}, {0.44f, 0.95f, 0, 0.09f}}), green, 0.1f,
           0.02f, false},
          {Rope({{-0.1f, 0.4f, 0, 0.1f}, {-0.38f, 0.42f, 0, 0.09f}, {-0.4f, 0.7f, 0, 0.08f}}), green, 0.1f,
           0.02f, false},
          {Ball({0, 1.38f, 0}, Vector3(0.09f)), Plain("#FF8FB4"), 0.2f, 0.02f}};
}
Thing Boulder(std::uint32_t seed, const char* color, const char* light) {
  Dice dice(seed);
  Solid body = Box({0, 0.28f, 0}, {0.3f, 0.2f, 0.26f}, 0.16f);
  // The lumps are merged into one solid instead of being added as bits, so one Fade runs over the
  // whole stone.
  for (int i = 0; i < 3; ++i)
    body = Both(body, Box({dice(-0.25f, 0.25f), dice(0.15f, 0.4f), dice(-0.1f, 0.2f)},
                          Vector3(dice(0.14f, 0.22f)), 0.1f));
  return {{body, Fade(color, light, 0.1f, 0.6f), 0.1f, 0.03f, false}};
}
Thing Bones() {
  Thing thing;
  for (int i = 0; i < 4; ++i) {
    const float x = -0.36f + 0.24f * static_cast<float>(i), high = 0.75f - 0.1f * static_cast<float>(i);
    thing.push_back({Rope({{x, 0, 0.25f, 0.045f}, {x, high * 0.8f, 0.28f, 0.05f}, {x, high, -0.05f, 0.035f}}),
                     Plain("#FFF3DC"), 0.2f, 0.02f, false});
  }
  thing.push_back(
      {Limb({-0.5f, 0.08f, 0.2f}, {0.5f, 0.08f, 0.2f}, 0.06f, 0.05f), Plain("#F3E2C4"), 0.2f, 0.02f, false});
  return thing;
}
Thing Grave() {
  return {
      {Plate(Both(RoundBox({-0.26f, 0}, {0.26f, 0.5f}, 0.03f), Circle({0, 0.5f}, 0.26f)), 0, 0.09f, 0.03f),
       Fade("#8D8798", "#BDB7C6", 0, 0.7f), 0.1f, 0.02f},
      {Plate(Both(Stroke({0, 0.3f}, {0, 0.62f}, 0.06f), Stroke({-0.1f, 0.52f}, {0.1f, 0.52f}, 0.06f)), 0.1f,
             0.02f, 0.01f),
       Plain("#6E687C"), 0.1f, 0.01f}};
}
Thing Well() {
  // The hole is cut up to 0.6, beyond the rim at 0.42, so that no thin lid is left. The water is
  // 0.01 wider than the hole and thus leaves no gap at the wall.
  return {{Without(Can({0, 0, 0}, {0, 0.42f, 0}, 0.42f, 0.42f, 0.05f),
                   Can({0, 0.2f, 0}, {0, 0.6f, 0}, 0.3f, 0.3f, 0.01f)),
           [](Vector3 at) {
             // Rows are 0.12 high, with about 19 stones round the well, shifted by 1.6 stones from
             // row to row. The lowest 12% of a row and the first tenth of a stone are joint: a
             // height of 0.25 lies 0.083 into row 2, so it is joint.
             const float row = std::floor(at.y / 0.12f), turn = std::atan2(at.x, at.z) * 3 + row * 1.6f;
             return turn - std::floor(turn) < 0.1f || at.y / 0.12f - row < 0.12f ? Hex("#8A8494")
                                                                                 : Hex("#C6C0CF");
           },
           0.1f, 0.02f},
          {Can({0, 0.1f, 0}, {0, 0.25f, 0}, 0.31f, 0.31f, 0.01f), Plain("#49B4E0"), 0.6f, 0.02f}};
}
Thing Fence() {
  const Coat wood = Fade("#A87040", "#D79B60", 0, 0.6f);
  // The rails are 1.12 long, more than a tile, so that those of neighbours overlap.
  return {{Box({0, 0.3f, 0}, {0.075f, 0.3f, 0.07f}, 0.03f), wood, 0.05f, 0.02f},
          {Box({0, 0.42f, 0.02f}, {0.56f, 0.05f, 0.035f}, 0.02f), wood, 0.05f, 0.02f},
          {Box({0, 0.2f, 0.02f}, {0.56f, 0.05f, 0.035f}, 0.02f), wood, 0.05f, 0.02f}};
}
// Seen from its end: posts, with the rails between them leading up the screen.
Thing FenceUpwards() {
  const Coat wood = Fade("#A87040", "#D79B60", 0, 0.6f);
  // Seen at 34 degrees, depth shrinks to sin 34 = 0.56, so a rail 2 units deep goes about 1.12 up
  // the screen, as far as the rails of Fence go across.
  return {{Box({0, 0.3f, 0}, {0.1f, 0.32f, 0.08f}, 0.03f), wood, 0.05f, 0.02f},
          {Box({0, 0.42f, 0}, {0.045f, 0.05f, 1.0f}, 0.02f), wood, 0.05f, 0.02f}};
}
Thing Bale() {
  const Coat straw = [](Vector3 at) {
    // Rings round the bale's axis, 1/9 apart, show at its ends. On the round side the value is
    // 0.38 * 9 = 3.42, past the dark part of a ring, so that side is light.
    const float turn = std::hypot(at.y - 0.38f, at.z) * 9;
    return turn - std::floor(turn) < 0.3f ? Hex("#D99F33") : Hex("#F6CB58");
  };
  return {
      {Can({-0.4f, 0.38f, 0}, {0.4f, 0.38f, 0}, 0.38f, 0.38f, 0.05f), straw, 0.05f, 0.02f},
      {Can({-0.12f, 0.38f, 0}, {0.12f, 0.38f, 0}, 0.392f, 0.392f, 0.02f), Plain("#B9762C"), 0.05f, 0.02f}};
}

// A box of boards with a frame. The colour of its band says what is in it.
Thing Crate(const char* low, const char* high, const char* frame, const char* band) {
  const Coat boards = [=, a = Hex(low), b = Hex(high)](Vector3 at) {
    // Boards are 0.17 high, with a dark seam in the lowest 12% of each. The height itself is the
    // share for mixing, which needs a crate that stays between 0 and 1.
    const float board = at.y / 0.17f;
    return board - std::floor(board) < 0.12f ? Color(Vector3(a) * 0.7f, 1) : glm::mix(a, b, at.y);
  };
  Thing thing = {{Box({0, 0.37f, 0}, {0.36f, 0.35f, 0.32f}, 0.03f), boards, 0.05f, 0.02f}};
  for (const float x : {-0.35f, 0.35f}) {
    for (const float z : {-0.31f, 0.31f})
      thing.push_back(
          {Box({x, 0.37f, z}, {0.055f, 0.375f, 0.055f}, 0.02f), Plain(frame), 0.1f, 0.02f, false});
  }
  for (const float y : {0.05f, 0.7f}) {
    thing.push_back({Box({0, y, 0.32f}, {0.38f, 0.05f, 0.05f}, 0.02f), Plain(frame), 0.1f, 0.02f});
    thing.push_back({Box({0, y, -0.32f}, {0.38f, 0.05f, 0.05f}, 0.02f), Plain(frame), 0.1f, 0.02f});
  }
  // A null band leaves the strap off, as on the cargo. The strap is 0.03 deeper than the boards at
  // the front and back, so it shows before them.
  if (band) thing.push_back({Box({0, 0.38f, 0}, {0.1f, 0.37f, 0.35f}, 0.02f), Plain(band), 0.6f, 0.02f});
  return thing;
}
Thing BrokenCrate() {
  Thing thing;
  Dice dice(4);
  for (int i = 0; i < 7; ++i) {
    // Each board lies 0.02 higher than the last, so that crossing boards don't share one surface.
    thing.push_back({Put(Box(Vector3(0), {0.2f, 0.025f, 0.06f}, 0.01f),
                         {dice(-0.3f, 0.3f), 0.04f + 0.02f * static_cast<float>(i), dice(-0.25f, 0.25f)},
                         {dice(-8, 8), dice(0, 180), 0}),
                     Plain(i % 2 ? "#B5793F" : "#9A6434"), 0.05f, 0.02f, false});
  }
  return thing;
}
Thing BrokenBoulder(const char* color, const char* light) {
  Thing thing;
  Dice dice(6);
  for (int i = 0; i < 6; ++i) {
    const float size = dice(0.05f, 0.11f), x = dice(-0.36f, 0.36f), z = dice(-0.25f, 0.25f);
    // The middle lies at 0.6 of the size and the half height is 0.7 of it, so a stone is sunk into
    // the ground by a tenth of its size.
    const Solid stone = Put(Box(Vector3(0), Vector3(size, size * 0.7f, size), size * 0.4f),
                            {x, size * 0.6f, z}, {dice(-15, 15), dice(0, 90), 0});
    thing.push_back({stone, Fade(color, light, 0, 0.16f), 0.05f, 0.02f, false});
  }
  return thing;
}
Thing Barrier() {
  Thing thing = {Trunk(0.02f, 0.02f)};
  for (int i = 0; i < 3; ++i) {
    const float x = -0.3f + 0.3f * static_cast<float>(i);
    thing.push_back({Box({x, 0.4f, 0}, {0.12f, 0.4f, 0.06f}, 0.03f), Fade("#A46B3A", "#D89C5E", 0, 0.8f),
                     0.05f, 0.02f, false});
  }
  thing.push_back({Put(Box(Vector3(0), {0.48f, 0.07f, 0.05f}, 0.02f), {0, 0.4f, 0.08f}, {0, 0, 24}),
                   Plain("#8A5730"), 0.05f, 0.02f, false});
  return thing;
}
Thing Thorns(const char* stem, const char* tip) {
  Thing thing;
  // Thorns and spikes share this seed, so they differ in colour alone.
  Dice dice(9);
  for (int i = 0; i < 12; ++i) {
    const Vector3 foot(dice(-0.35f, 0.35f), 0, dice(-0.3f, 0.3f));
    thing.push_back({Limb(foot, foot + Vector3(dice(-0.15f, 0.15f), dice(0.25f, 0.42f), dice(-0.1f, 0.1f)),
                          0.06f, 0.008f),
                     Fade(stem, tip, 0.05f, 0.35f), 0.3f, 0.015f, false});
  }
  return thing;
}
Thing Stalks(std::uint32_t seed, const char* low, const char* high, const char* fruit, float height) {
  Thing thing;
  Dice dice(seed);
  for (int i = 0; i < 8; ++i) {
    const Vector3 foot(-0.45f + 0.13f * static_cast<float>(i), 0, dice(-0.25f, 0.25f));
    const float tall = height * dice(0.8f, 1.1f), lean = dice(-0.1f, 0.1f);
    thing.push_back({Limb(foot, foot + Vector3(lean, tall, 0), 0.045f, 0.025f), Fade(low, high, 0, tall),
                     0.05f, 0.015f, false});
    // The leaf leaves the stalk at 0.35 of its height, bends outwards at 0.65 and droops to 0.5,
    // to the right on odd stalks and to the left on even ones.
    thing.push_back({Rope({Color(foot + Vector3(0, tall * 0.35f, 0), 0.03f),
                           Color(foot + Vector3(i % 2 ? 0.16f : -0.16f, tall * 0.65f, 0.05f), 0.045f),
                           Color(foot + Vector3(i % 2 ? 0.3f : -0.3f, tall * 0.5f, 0.05f), 0.01f)}),
                     Plain(high), 0.05f, 0.015f, false});
    thing.push_back({Limb(foot + Vector3(lean * 0.7f, tall * 0.72f, 0.05f),
                          foot + Vector3(lean, tall * 0.98f, 0.05f), 0.06f, 0.045f),
                     Plain(fruit), 0.2f, 0.015f, false});
  }
  return thing;
}
// Of one or two leaves.
Thing Door(bool isOpen, bool isDouble) {
  const Coat wood = [](Vector3 at) {
    // The half keeps a seam off the middle of a single door: x = 0 gives 0.5, and seams begin at
    // -0.1 and 0.1.
    const float board = at.x / 0.2f + 0.5f;
    return board - std::floor(board) < 0.1f ? Hex("#6E4126") : Hex("#B4743F");
  };
  constexpr float half = 0.42f;
  // An open door is a dark panel as wide as the closed one, so both states fill the same gap.
  if (isOpen) {
    const float width = isDouble ? 2 * half : half;
    return {{Box({0, 0.5f, -0.05f}, {width, 0.5f, 0.02f}, 0.01f), Plain("#2B1838"), 0, 0.02f}};
  }
  Thing door;
  const auto addLeaf = [&](float middle, float knob) {
    door.push_back({Box({middle, 0.5f, 0}, {half, 0.5f, 0.05f}, 0.03f), wood, 0.05f, 0.02f});
    door.push_back({Ball({knob, 0.48f, 0.08f}, Vector3(0.055f)), Plain("#FFD35C"), 0.7f, 0.015f, false});
  };
  if (isDouble) {
    addLeaf(-half, -0.14f);
    addLeaf(half, 0.14f);
  } else {
    addLeaf(0, 0.27f);
  }
  return door;
}
// Where players stand to open it, there is light.
Thing Shrine(const char* stone, const char* light, const char* glow) {
  const Coat steps = Fade(stone, light, 0, 1.6f);
  // Each step starts 0.02 below the top of the one under it, which leaves no gap. The ball reaches
  // from 1.1 to 1.9 and floats just over the pillar, which ends at 1.05.
  Thing thing = {{Can({0, 0, 0}, {0, 0.22f, 0}, 1.25f, 1.2f, 0.05f), steps, 0.1f, 0.03f},
                 {Can({0, 0.2f, 0}, {0, 0.42f, 0}, 0.95f, 0.9f, 0.05f), steps, 0.1f, 0.03f},
                 {Can({0, 0.4f, 0}, {0, 1.05f, 0}, 0.42f, 0.5f, 0.05f), steps, 0.1f, 0.03f},
                 {Ball({0, 1.5f, 0}, Vector3(0.4f)), Plain(glow), 0.9f, 0.02f}};
  for (int i = 0; i < 4; ++i) {
    // Arms stand at 45 degrees and at quarter turns from there. They start inside the second step
    // and bend inwards over the ball.
    const float turn = 0.785f + 1.571f * static_cast<float>(i);
    thing.push_back({Rope({Color(std::sin(turn) * 0.7f, 0.35f, std::cos(turn) * 0.7f, 0.12f),
                           Color(std::sin(turn) * 0.78f, 1.2f, std::cos(turn) * 0.78f, 0.1f),
                           Color(std::sin(turn) * 0.42f, 1.95f, std::cos(turn) * 0.42f, 0.05f)}),
                     steps, 0.2f, 0.02f, false});
  }
  return thing;
}

}  // namespace

void DrawScenery() {
  // The bushes add 10 and 20 to the seed, so that they don't repeat the trees' balls or one
  // another's. The width and height given must hold the thing as it looks from above, since they
  // set how much the picture shows.
  for (std::uint32_t i = 1; i <= 3; ++i) {
    const std::string number = std::to_string(i);
    SaveProp("tree-" + number, Tree(i), 1.7f, 2.0f);
    SaveProp("bush-" + number, Foliage(i + 10, {0, 0.34f, 0}, 0.5f, "#3F9E57", "#62C468", "#8FE383"), 1.4f,
             1.2f);
    SaveProp("dry-bush-" + number, Foliage(i + 20, {0, 0.34f, 0}, 0.5f, "#A98234", "#D0A94A", "#EDCB6B"),
             1.4f, 1.2f);
  }
  for (std::uint32_t i = 1; i <= 2; ++i) {
    const std::string number = std::to_string(i);
    SaveProp("pine-" + number, Pine(i), 1.4f, 2.2f);
    SaveProp("boulder-" + number, Boulder(i, "#7C7588", "#BEB8C6"), 1.2f, 1.0f);
    SaveProp("palm-" + number, Palm(i), 2.1f, 2.1f);
    SaveProp("corn-" + number, Stalks(i, "#5E9E3A", "#8CCB4F", "#FFD04A", 1.05f), 1.5f, 1.5f);
    SaveProp("reeds-" + number, Stalks(i + 7, "#4E8F5E", "#8FC26F", "#8A5A35", 0.9f), 1.5f, 1.4f);
  }
  SaveProp("apple-tree", AppleTree(4), 1.7f, 2.0f);
  SaveProp("cactus", Cactus(), 1.3f, 1.6f);
  SaveProp("bones", Bones(), 1.3f, 1.1f);
  SaveProp("grave", Grave(), 0.9f, 1.0f);
  SaveProp("well", Well(), 1.1f, 1.1f);
  SaveProp("fence", Fence(), 1.3f, 0.9f);
  SaveProp("fence-upwards", FenceUpwards(), 0.6f, 2.1f);
  SaveProp("hay-bale", Bale(), 1.1f, 1.1f);
  SaveProp("cargo", Crate("#A8713C", "#D9A163", "#7E5230", nullptr), 1.0f, 1.1f);
  const struct {
    const char *Name, *Frame, *Band;
  } crates[] = {{"crate", "#FFE08A", "#FFC93C"},          {"crate-weapon", "#FFC0B0", "#FF5D62"},
                {"crate-gear", "#BFE2FF", "#38AFFA"},     {"crate-heart", "#FFD0E4", "#FF79AE"},
                {"crate-rune", "#E2CCFF", "#A36BF5"},     {"crate-weapon-epic", "#FFE27A", "#F2413F"},
                {"crate-gear-epic", "#FFE27A", "#2F7DF0"}};
  for (const auto& [name, frame, band] : crates)
    SaveProp(name, Crate("#B4783F", "#E2AC6C", frame, band), 1.0f, 1.1f);
  SaveProp("crate-broken", BrokenCrate(), 1.1f, 0.8f);
  SaveProp("barrier", Barrier(), 1.2f, 1.1f);
  SaveProp("rubble", Boulder(9, "#7A7384", "#B4ADBD"), 1.2f, 1.0f);
  SaveProp("rubble-broken", BrokenBoulder("#7A7384", "#B4ADBD"), 1.1f, 0.8f);
  SaveProp("thorns", Thorns("#4F7A3C", "#E5487A"), 1.1f, 0.8f);
  SaveProp("spikes", Thorns("#5A5468", "#E6E2F0"), 1.1f, 0.8f);
  for (const bool isDouble : {false, true}) {
    const std::string name = isDouble ? "double-door" : "door";
    // Both states get the same size here but are cut to their own outlines; the pivot is what
    // keeps them on one spot.
    SaveProp(name + "-closed", Door(false, isDouble), isDouble ? 2.0f : 1.0f, 1.2f);
    SaveProp(name + "-open", Door(true, isDouble), isDouble ? 2.0f : 1.0f, 1.2f);
  }
  for (const auto& [name, way] : {std::pair("north", Vector2(0, 1)), std::pair("south", Vector2(0, -1)),
                                  std::pair("east", Vector2(1, 0)), std::pair("west", Vector2(-1, 0))}) {
    SaveArrow(std::string("arrow-") + name, way);
  }
  // Asleep, awake, and opened.
  const struct {
    const char *Name, *Stone, *Light, *Glow;
  } shrines[] = {{"shrine-asleep", "#5E5870", "#A9A3BC", "#6F6A85"},
                 {"shrine", "#7B62B8", "#D9C8F7", "#9BF5FF"},
                 {"shrine-done", "#6A5596", "#B9A8DC", "#FFE27A"},
                 {"key-shrine-asleep", "#6E5F4A", "#B9A98C", "#857860"},
                 {"key-shrine", "#B98A3E", "#FFE08A", "#FFF0A8"},
                 {"key-shrine-done", "#8E6C38", "#D6BA78", "#9BF5FF"}};
  // The lowest step has a radius of 1.25 and so comes 1.25 * 0.56 = 0.7 below the foot on the
  // screen, more than the usual room of 0.22.
  for (const auto& [name, stone, light, glow] : shrines)
    SaveProp(name, Shrine(stone, light, glow), 2.8f, 3.6f, 0.7f);
  const struct {
    const char *Name, *Rim, *Face;
  } pads[] = {{"pad-asleep", "#6F6A85", "#8F8AA3"}, {"pad", "#5FB8FF", "#A9DCFF"},
              {"pad-held", "#5FD33F", "#B6F7A0"},   {"pad-blocked", "#E88A12", "#FFD98A"},
              {"pad-enemy", "#E8274F", "#FF9AAB"},  {"pad-done", "#8A8FA8", "#B4B8CC"}};
  for (const auto& [name, rim, face] : pads) SavePad(name, rim, face);
}

}  // namespace nimbrel::art
