#include "tools/art/Interface.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <string>

#include "tools/art/Pictures.h"
#include "tools/art/Sketch.h"
#include "tools/art/Thing.h"
#include "tools/art/Weapons.h"

namespace nimbrel::art {

namespace {

// A drop that has burst on the ground: a round body with arms that end in balls.
Shape Splat(float radius, int arms, float first) {
  return [=](Vector2 at) {
    const Vector2 from = at - Vector2(64);
    float all = glm::length(from) - radius;
    for (int i = 0; i < arms; ++i) {
      const float turn = first + 6.2832f * float(i) / float(arms) + 0.3f * std::sin(float(i) * 2.7f);
      const float far = radius * (1.25f + 0.35f * std::sin(float(i) * 4.1f + first));
      const Vector2 way(std::cos(turn), std::sin(turn));
      const float ball = glm::distance(from, way * far) - radius * (0.2f + 0.07f * std::sin(float(i) * 1.9f));
      const float neck = Stroke({0, 0}, way * far, radius * 0.2f)(from);
      all = Melt<Vector2>([=](Vector2) { return all; }, [=](Vector2) { return std::min(ball, neck); },
                          radius * 0.35f)(at);
    }
    return all;
  };
}

Thing Bone(float length) {
  const Solid end = Mirror(Ball({0.09f, length, 0}, Vector3(0.115f)), 0.03f);
  const Solid all =
      Melt(Can({0, -length, 0}, {0, length, 0}, 0.08f, 0.08f, 0.03f), Both(end, Solid([=](Vector3 at) {
                                                                             return end({at.x, -at.y, at.z});
                                                                           })),
           0.06f);
  return {{all, Plain("#FFF6E8"), 0.3f}};
}

Thing Skull() {
  const Solid head = Melt(Ball({0, 0.1f, 0}, {0.36f, 0.33f, 0.34f}),
                          Box({0, -0.18f, 0.05f}, {0.18f, 0.15f, 0.18f}, 0.07f), 0.08f);
  const Coat bone = [](Vector3 at) {
    const Vector2 side(std::abs(at.x), at.y);
    if (at.z > 0 && glm::length((side - Vector2(0.15f, 0.06f)) / Vector2(0.09f, 0.11f)) < 1)
      return Hex("#4A3B6E");
    if (at.z > 0 && side.x < 0.035f && std::abs(at.y + 0.08f) < 0.035f) return Hex("#4A3B6E");
    if (at.z > 0 && at.y < -0.2f && std::abs(std::fmod(side.x + 0.045f, 0.09f) - 0.045f) < 0.012f)
      return Hex("#4A3B6E");
    return Hex("#FFF6E8");
  };
  return {{head, bone, 0.3f}};
}

// What flies when somebody bursts, and where it comes to rest.
void DrawGibs() {
  const auto save = [](const std::string& name, const Thing& thing, Vector3 turn, int size) {
    Save("fx/" + name, Portrait(thing, {.Size = size, .Turn = turn, .Line = 0.05f}));
  };
  save("bone-1", Bone(0.3f), {0, 0, 40}, 48);
  save("bone-2", Bone(0.16f), {0, 0, -25}, 48);
  save("bone-3", Skull(), {0, 16, 0}, 64);
  const auto fluff = [](int seed) {
    Solid all;
    for (int i = 0; i < 6; ++i) {
      const float turn = float(i) * 1.05f + float(seed);
      const Solid ball = Ball({0.2f * std::cos(turn), 0.2f * std::sin(turn), 0},
                              Vector3(0.17f + 0.05f * std::sin(float(i * seed))));
      all = all ? Melt(all, ball, 0.05f) : ball;
    }
    return Thing{{all, Plain("#FFFFFF"), 0}};
  };
  for (int i = 1; i <= 3; ++i) save("fluff-" + std::to_string(i), fluff(i), Vector3(0), 48);
  // Of a slime: in the air it is a drop, on the ground a puddle.
  for (int i = 1; i <= 3; ++i) {
    const float size = 0.2f + 0.05f * float(i);
    const Solid drop =
        Melt(Ball({0, 0, 0}, Vector3(size)),
             Ball({0.02f * float(i), size * 0.9f, 0}, {size * 0.5f, size * 0.6f, size * 0.5f}), 0.12f);
    save("jelly-" + std::to_string(i), {{drop, Fade("#D1308C", "#FF86C8", -0.2f, 0.2f), 1}},
         {0, 0, -20.0f * float(i)}, 48);
    Sketch puddle(128, 128);
    const Shape splat = Splat(26, 5 + i, float(i));
    puddle.Fill(Grow(splat, 4), Hex("#7C1458"));
    puddle.Fill(splat, Hex("#D1308C"), Hex("#FF86C8"), 30, 100);
    puddle.Fill(Circle({54, 76}, 6), Color(1, 1, 1, 0.7f));
    Save("fx/jelly-" + std::to_string(i) + "-ground", Reduced(puddle.Done(), 2));
  }
  // White, to be tinted.
  for (const auto& [name, radius, arms] :
       {std::tuple("small", 15.0f, 5), std::tuple("medium", 25.0f, 7), std::tuple("large", 34.0f, 9)})
    Save(std::string("fx/splat-") + name,
         Sketch(128, 128).Fill(Splat(radius, arms, radius), Color(1)).Done());
}

void DrawMarks() {
  const auto ring = [](float radius, float width) -> Shape {
    return [=](Vector2 at) { return std::abs(glm::distance(at, Vector2(64)) - radius) - width / 2; };
  };
  Save("fx/ring",
       Sketch(128, 128).Fill(Circle({64, 64}, 58), Color(1, 1, 1, 0.22f)).Fill(ring(57, 8), Color(1)).Done());
  // With four gaps, so that it is told apart without its colour.
  const Shape gaps = Both(Stroke({-10, 64}, {138, 64}, 22), Stroke({64, -10}, {64, 138}, 22));
  Save("fx/ring-enemy", Sketch(128, 128)
                            .Fill(Circle({64, 64}, 54), Color(1, 1, 1, 0.16f))
                            .Fill(Without(ring(56, 11), gaps), Color(1))
                            .Done());
  // How rare something on the ground is, for eyes that don't tell its colour; buttons have the same dots.
  for (int rarity = 1; rarity <= 4; ++rarity) {
    Sketch row(128, 40);
    for (int i = 0; i < rarity; ++i) {
      const float x = 64 + 26 * (float(i) - float(rarity - 1) / 2);
      row.Fill(Circle({x, 20}, 13.5f), Hex("#2A1650")).Fill(Circle({x, 20}, 9), Color(1));
    }
    Save("fx/rarity-" + std::to_string(rarity), row.Done());
  }
  // On the map: who is where, and what somebody points at. Tinted by the team's colours.
  const auto mark = [](const char* name, const Shape& shape, const Shape& inside) {
    Sketch sketch(64, 64);
    sketch.Fill(Grow(shape, 4), Hex("#2A1650")).Fill(shape, Color(1));
    if (inside) sketch.Fill(inside, Hex("#2A1650"));
    Save(std::string("ui/map/") + name, sketch.Done());
  };
  mark("player", Polygon({{32, 56}, {52, 12}, {32, 22}, {12, 12}}, 2), nullptr);
  mark("mate", Circle({32, 32}, 19), nullptr);
  const Shape pin = Both(Circle({32, 39}, 18), Polygon({{17, 31}, {47, 31}, {32, 6}}, 1));
  mark("pin-player", pin, Star({32, 39}, 5, 9, 5, 1));
  mark("pin-mate", pin, Circle({32, 39}, 7));
  const Shape dash = Stroke({14, 15}, {14, 29}, 10);
  Save("ui/map/dash", Sketch(28, 44).Fill(Grow(dash, 4), Hex("#2A1650")).Fill(dash, Color(1)).Done(),
       R"({ "TexelsPerUnit": 200 })");
  mark("shrine", Polygon({{12, 14}, {52, 14}, {56, 46}, {43, 33}, {32, 54}, {21, 33}, {8, 46}}, 2), nullptr);
  // Caught in syrup.
  Sketch syrup(128, 128);
  const Shape blob = [splat = Splat(38, 8, 0.4f)](Vector2 at) {
    return splat({at.x, 64 + (at.y - 64) * 1.5f});
  };
  syrup.Fill(Grow(blob, 4), Hex("#7A3A0E"));
  syrup.Fill(blob, Hex("#D9781B"), Hex("#FFC24A"), 34, 92);
  syrup.Fill(Stroke({44, 78}, {60, 84}, 7), Color(1, 1, 1, 0.75f));
  Save("fx/syrup", syrup.Done());
  Save("fx/footprint",
       Sketch(32, 48)
           .Fill(Both(RoundBox({8, 4}, {24, 26}, 8),
                      Both(Circle({8, 34}, 4), Both(Circle({16, 39}, 4.5f), Circle({24, 34}, 4)))),
                 Color(0, 0, 0, 0.5f))
           .Done());
  Sketch leaf(48, 48);
  const Shape blade = Overlap(Circle({14, 24}, 22), Circle({34, 24}, 22));
  leaf.Fill(blade, Hex("#3C9A44"), Hex("#8BE35A"), 6, 42)
      .Fill(Stroke({24, 4}, {24, 38}, 2), Hex("#D9FFB0AA"));
  Save("fx/leaf", leaf.Done());
  Sketch smoke(64, 64);
  smoke.Fill(Melt(Melt(Circle({24, 28}, 15), Circle({40, 26}, 14), 8), Circle({33, 40}, 14), 8), Color(1), 3);
  Save("fx/smoke", smoke.Done());
  Save("fx/bolt",
       Sketch(64, 128)
           .Fill(Polygon({{36, 126}, {10, 60}, {28, 60}, {20, 2}, {54, 74}, {35, 74}, {50, 126}}, 1),
                 Color(1), 2)
           .Done());
  Save("fx/drop", Sketch(32, 48)
                      .Fill(Both(Circle({16, 16}, 12), Polygon({{6, 22}, {26, 22}, {16, 44}}, 1)), Color(1))
                      .Done());
  // A crest on the water.
  Save("fx/wave",
       Sketch(96, 48).Fill(Without(Circle({48, 0}, 43), Circle({48, -9}, 46)), Color(1), 1.5f).Done());
  // The path of a blade through the air, thin where it began.
  Sketch swing(128, 128);
  const Shape moon = Without(Circle({64, 40}, 60), Circle({64, 26}, 60));
  swing.Fill(moon, Color(1, 1, 1, 0.35f), Color(1), 40, 100);
  Save("fx/swing", swing.Done());
  for (const Flying& flying : Thrown())
    Save(std::string("fx/") + flying.Name,
         Portrait(flying.Look, {.Size = 96, .Turn = flying.Turn, .Line = 0.03f}));
  const Shape plank =
      Polygon({{-0.1f, -0.42f}, {0.08f, -0.42f}, {0.11f, 0.3f}, {0.0f, 0.42f}, {-0.12f, 0.32f}}, 0.01f);
  Save("fx/splinter",
       Portrait({{Plate(plank, 0, 0.05f, 0.015f), Fade("#A8693A", "#D79A5B", -0.3f, 0.3f), 0.1f}},
                {.Size = 48, .Turn = {0, 20, 0}, .Line = 0.05f}));
  const Shape chip =
      Polygon({{-0.3f, -0.2f}, {0.05f, -0.32f}, {0.34f, -0.05f}, {0.12f, 0.3f}, {-0.24f, 0.2f}}, 0.02f);
  Save("fx/chip", Portrait({{Plate(chip, 0, 0.12f, 0.04f), Fade("#8D8698", "#C9C3D1", -0.3f, 0.3f), 0.1f}},
                           {.Size = 48, .Turn = {0, 20, 0}, .Line = 0.05f}));
  // Four corners that close in on a target.
  Sketch lock(128, 128);
  const Shape frame = RoundBox({14, 14}, {114, 114}, 26);
  const Shape cross = Both(RoundBox({42, 0}, {86, 128}, 4), RoundBox({0, 42}, {128, 86}, 4));
  const Shape corners = Without(Without(frame, Grow(frame, -13)), cross);
  lock.Fill(Grow(corners, 4), Hex("#2A1650")).Fill(corners, Color(1));
  Save("fx/lock", lock.Done());
  // Clouds of the storm: white above, to be tinted, with a soft edge.
  for (int i = 1; i <= 3; ++i) {
    const int size = 64 * i;
    const float unit = float(size) / 64;
    Shape cloud = Circle(Vector2(32) * unit, 12 * unit);
    for (int k = 0; k < 6; ++k) {
      const float turn = float(k) * 1.0472f + float(i) * 0.4f;
      const Shape ball = Circle(Vector2(32 + 14 * std::cos(turn), 32 + 10 * std::sin(turn)) * unit,
                                (8.5f + 2 * std::sin(turn * 2.3f)) * unit);
      cloud = Melt(cloud, ball, 1 * unit);
    }
    Sketch sketch(size, size);
    sketch.Fill(cloud, Color(0.62f, 0.55f, 0.74f, 1), Color(1), 16 * unit, 46 * unit);
    const Picture soft = Sketch(size, size).Fill(Grow(cloud, -1 * unit), Color(1), 2 * unit).Done();
    Picture done = sketch.Done();
    for (std::size_t k = 0; k < done.Texels.size(); ++k) done.Texels[k].A = soft.Texels[k].A;
    Save("fx/cloud-" + std::to_string(i), done);
  }
}

}  // namespace

void DrawEffects() {
  DrawGibs();
  DrawMarks();
  Save("fx/soft", Sketch(64, 64).Fill(Circle({32, 32}, 14), Color(1), 16).Done());
  Save("fx/star", Sketch(64, 64).Fill(Star({32, 31}, 5, 24, 12, 5), Color(1)).Done());
  Save("fx/spark", Sketch(64, 64).Fill(Star({32, 32}, 4, 28, 5, 2), Color(1), 2).Done());
  Save("fx/confetti", Sketch(24, 40).Fill(RoundBox({2, 2}, {22, 38}, 4), Color(1)).Done());
  Save("fx/shadow",
       Sketch(128, 64)
           .Fill([](Vector2 at) { return (glm::length((at - Vector2(64, 32)) * Vector2(0.5f, 1)) - 16); },
                 Color(0, 0, 0, 1), 14)
           .Done());
  // How far a blow reaches, and where a shot goes; the player stands below the middle of the lower edge.
  const auto aim = [](const char* name, const Shape& shape) {
    Sketch sketch(96, 96);
    sketch.Fill(shape, Hex("#FFFFFF33"), Hex("#FFFFFF99"), 0, 96);
    sketch.Fill(Without(shape, Grow(shape, -4)), Hex("#FFFFFFE6"));
    Save(name, sketch.Done(), "{ \"Pivot\": [0.5, 0] }");
  };
  aim("fx/aim-blow", [](Vector2 at) {
    const Vector2 from = at - Vector2(48, -40);
    const float far = glm::length(from), side = std::abs(std::atan2(from.x, from.y));
    return std::max({far - 132, 44 - far, (side - 0.35f) * far});
  });
  aim("fx/aim-shot", Both(RoundBox({28, 4}, {68, 62}, 6), Polygon({{12, 58}, {84, 58}, {48, 90}}, 3)));
  // Rays around a middle, for a prize.
  Sketch rays(256, 256);
  rays.Fill(
      [](Vector2 at) {
        const Vector2 from = at - Vector2(128);
        const float turn = std::atan2(from.y, from.x) / 6.2831853f * 12;
        return (std::abs(turn - std::floor(turn) - 0.5f) - 0.25f) * glm::length(from) / 2;
      },
      Color(1));
  Picture faded = rays.Done();
  for (int y = 0; y < 256; ++y) {
    for (int x = 0; x < 256; ++x) {
      const float away = glm::length(Vector2(x, y) + 0.5f - Vector2(128)) / 128;
      faded.At(x, y).A =
          static_cast<std::uint8_t>(float(faded.At(x, y).A) * glm::smoothstep(1.0f, 0.25f, away));
    }
  }
  Save("fx/rays", faded);
  // Paws all over, to be repeated behind menus.
  Sketch pattern(256, 256);
  for (const auto& [at, turn] : {std::pair(Vector2(70, 70), 0.4f), std::pair(Vector2(198, 198), -0.5f)}) {
    const auto toe = [&at = at, &turn = turn](float x, float y, float r) {
      return Circle(
          at + Vector2(x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn)), r);
    };
    pattern.Fill(Both(Both(toe(0, -8, 18), Both(toe(-24, 12, 8), toe(24, 12, 8))),
                      Both(toe(-9, 26, 9), toe(9, 26, 9))),
                 Color(1));
  }
  Save("ui/pattern", pattern.Done(), "{ \"Repeats\": true }");
  Save("ui/sky",
       Sketch(8, 256).Fill(RoundBox({-9, -9}, {99, 999}, 0), Hex("#8A5CF6"), Hex("#3FC8FF"), 0, 250).Done());
}

}  // namespace nimbrel::art
