/*
 * Draws the signs of the interface and hands each to Save under ui/. A shape is a function that
 * gives a point's distance to its edge, negative inside, so the helpers can build shapes out of
 * other shapes before anything is filled. DrawSigns names the shapes that are long or used twice,
 * then lists the signs with outline and ink. Draw gives each a fresh sketch and fills it from back
 * to front.
 */
#include <cmath>
#include <glm/geometric.hpp>
#include <string>

#include "tools/art/Interface.h"
#include "tools/art/Pictures.h"
#include "tools/art/Sketch.h"

namespace nimbrel::art {
namespace {

// Side and middle of the square that signs are laid out in. y grows upward: the tip of `up` lies
// at 82, its ends at 48.
constexpr float s = 128, mid = 64;

// An empty Shape counts as false, so the first shape is taken as it is instead of being joined
// with nothing. An empty list gives an empty Shape.
Shape All(std::initializer_list<Shape> shapes) {
  Shape all;
  for (const Shape& shape : shapes) all = all ? Both(all, shape) : shape;
  return all;
}
// Three points make two strokes, as in the check sign. Fewer than two points give an empty Shape.
Shape Line(std::initializer_list<Vector2> points, float width) {
  Shape all;
  const Vector2* before = nullptr;
  for (const Vector2& point : points) {
    if (before) {
      const Shape part = Stroke(*before, point, width);
      all = all ? Both(all, part) : part;
    }
    before = &point;
  }
  return all;
}
// A part of a ring, between two angles, counter-clockwise from the right.
Shape Arc(Vector2 middle, float radius, float width, float from, float to) {
  return [=](Vector2 at) {
    // atan2 gives -180 to 180, which the loop lifts to `from` or more. For an arc from 180 to 360,
    // a point straight below the middle has -90, which becomes 270 and lies within. The angle is
    // only raised, so `from` must not be below -180.
    float turn = glm::degrees(std::atan2(at.y - middle.y, at.x - middle.x));
    while (turn < from) turn += 360;
    if (turn <= to) return std::abs(glm::distance(at, middle) - radius) - width / 2;
    const auto end = [&](float angle) {
      return middle + radius * Vector2(std::cos(glm::radians(angle)), std::sin(glm::radians(angle)));
    };
    // Beyond the angles the nearer end counts. This rounds the ends, which reach half the width
    // past their angles.
    return std::min(glm::distance(at, end(from)), glm::distance(at, end(to))) - width / 2;
  };
}
Shape Flip(Shape shape) {
  // Mirrored about the middle: what lay at x 98 shows at 30.
  return [=](Vector2 at) { return shape({s - at.x, at.y}); };
}
// An arrowhead: its base is centred on `at`, and its point lies `size` further along `degrees`.
Shape Tip(Vector2 at, float degrees, float size) {
  const float a = glm::radians(degrees);
  const Vector2 way(std::cos(a), std::sin(a)), side(-way.y, way.x);
  return Polygon({at + way * size, at + side * size * 0.85f, at - side * size * 0.85f}, 3);
}
Shape Person(float x, float y, float size) {
  // The shoulders are a circle cut off just below its middle. The box doesn't widen with `size`,
  // so 33 * size has to stay below 60. At size 1 the shoulders reach up to y + 11 and the head
  // down to y + 9, so they join.
  return Both(
      Circle({x, y + 26 * size}, 17 * size),
      Overlap(Circle({x, y - 22 * size}, 33 * size), RoundBox({x - 60, y - 24 * size}, {x + 60, y + 60}, 6)));
}

struct Sign {
  const char* Name;
  Shape Outline;
  // Drawn dark on it.
  Shape Ink = nullptr;
};

void Draw(const Sign& sign) {
  Sketch sketch{int(s), int(s)};
  // The dark shape goes first, as the light one on top leaves just a rim 6 wide. Outlines must
  // therefore stay 6 away from the border: the phone spans 6 to 122, so its rim just fits into 0
  // to 128.
  sketch.Fill(Grow(sign.Outline, 6), Hex("#3A2066"));
  sketch.Fill(sign.Outline, Hex("#E3D8FF"), Hex("#FFFFFF"), 20, 84);
  // Cut to the outline, so ink that is drawn too long doesn't run over the rim.
  if (sign.Ink) sketch.Fill(Overlap(sign.Outline, sign.Ink), Hex("#5B3A96"));
  Save(std::string("ui/") + sign.Name, Reduced(sketch.Done(), 1));
}

}  // namespace

void DrawSigns() {
  const Shape cross = Both(Stroke({42, 42}, {86, 86}, 21), Stroke({42, 86}, {86, 42}, 21));
  const Shape paw =
      Both(Both(Melt(Circle({64, 44}, 25), Both(Circle({48, 36}, 14), Circle({80, 36}, 14)), 14),
                Both(Circle({30, 66}, 12), Circle({98, 66}, 12))),
           Both(Circle({50, 88}, 13), Circle({78, 88}, 13)));
  const Shape smallPlus = Both(Stroke({98, 32}, {98, 64}, 13), Stroke({82, 48}, {114, 48}, 13));
  const Shape gear = [](Vector2 at) {
    const Vector2 from = at - Vector2(mid);
    // 0.7854 is an eighth of a turn in radians, so `turn` is whole in the middle of each of the
    // eight teeth. `tooth` is 0 there and 0.5 halfway to the next.
    const float turn = std::atan2(from.y, from.x) / 0.7854f, tooth = std::abs(turn - std::round(turn));
    const float far = glm::length(from);
    // Times `far`, the angle becomes a length along the circle, so teeth stay 19 wide instead of
    // spreading outward. Halfway between two at radius 40, that is 15.7 - 9.5 = 6.2, and the disc
    // gives 6: outside both.
    const float body = far - 34, teeth = std::max({far - 49, tooth * 0.7854f * far - 9.5f, 20 - far});
    return std::max(std::min(body, teeth), 15 - far);
  };
  // Shared by lock and unlock. In unlock the bow sits 10 higher and has just its left leg, so its
  // right end hangs free.
  const Shape lockBody = RoundBox({34, 24}, {94, 70}, 10),
              keyHole = Both(Circle({64, 51}, 7), Stroke({64, 48}, {64, 37}, 7));
  const Shape bubble = Both(RoundBox({20, 42}, {108, 102}, 24), Polygon({{40, 48}, {64, 46}, {36, 24}}, 4));
  const Shape leftArrow = Both(Line({{70, 100}, {34, 64}, {70, 28}}, 20), Stroke({38, 64}, {98, 64}, 20));
  const Shape up = Line({{30, 48}, {64, 82}, {98, 48}}, 20);
  const Shape shirt = Polygon(
      {{46, 102}, {82, 102}, {112, 82}, {98, 60}, {88, 66}, {88, 24}, {40, 24}, {40, 66}, {30, 60}, {16, 82}},
      5);
  const Shape skull = All({Circle({64, 72}, 35), RoundBox({46, 24}, {82, 60}, 8)});
  const Shape blade = All({Polygon({{46, 58}, {58, 46}, {100, 88}, {108, 108}, {88, 100}}, 3),
                           Line({{34, 62}, {62, 34}}, 13), Line({{26, 26}, {44, 44}}, 13)});
  const Shape film = RoundBox({18, 32}, {110, 96}, 16);
  const Shape globe = Circle({64, 64}, 44);
  const Shape letter = RoundBox({18, 34}, {110, 94}, 10);
  const Shape page = RoundBox({30, 20}, {98, 108}, 10);
  const Shape crown = Polygon({{26, 36}, {102, 36}, {112, 88}, {84, 66}, {64, 100}, {44, 66}, {16, 88}}, 5);
  const Shape finger =
      All({RoundBox({38, 12}, {98, 56}, 18), Stroke({48, 44}, {48, 108}, 20), Stroke({68, 44}, {68, 66}, 19),
           Stroke({88, 42}, {88, 60}, 18), Stroke({44, 30}, {24, 56}, 17)});
  const Shape can = Both(Polygon({{36, 80}, {92, 80}, {86, 22}, {42, 22}}, 5),
                         Both(Stroke({32, 90}, {96, 90}, 13), Stroke({54, 100}, {74, 100}, 10)));
  for (
      const Sign& sign : {
          // In friends, the ink runs just outside the front person's shoulder and parts the two
          // where their outlines meet. In refresh, the arrowhead sits past the arc's end at 350
          // degrees and points on counter-clockwise, into the gap before 60.
          Sign{"close", cross},
          Sign{"check", Line({{32, 64}, {54, 42}, {98, 88}}, 21)},
          Sign{"paw", paw},
          Sign{"settings", gear},
          Sign{"shop",
               Both(Polygon({{30, 78}, {98, 78}, {106, 24}, {22, 24}}, 7), Arc({64, 76}, 19, 10, 0, 180)),
               Arc({64, 62}, 17, 7, 180, 360)},
          Sign{"friends", Both(Person(46, 52, 0.92f), Person(88, 44, 0.78f)), Arc({46, 34}, 38, 5, 20, 75)},
          Sign{"group", All({Person(64, 46, 0.95f), Person(28, 54, 0.66f), Person(100, 54, 0.66f)})},
          Sign{"add-friend", Both(Person(50, 50, 1), smallPlus)},
          Sign{"remove-friend", Both(Person(50, 50, 1), Stroke({82, 48}, {114, 48}, 13))},
          Sign{"chat", bubble, All({Circle({44, 72}, 7), Circle({64, 72}, 7), Circle({84, 72}, 7)})},
          Sign{
              "map", Both(Circle({64, 76}, 30), Polygon({{38, 64}, {90, 64}, {64, 18}}, 3)),
              Circle({64, 77}, 12)},
          Sign{"back", leftArrow},
          Sign{"next", Flip(leftArrow)},
          Sign{"up", up},
          Sign{"down", [=](Vector2 at) { return up({at.x, s - at.y}); }},
          Sign{
              "lock",
              Both(
                  lockBody, Both(
                                Arc({64, 76}, 19, 12, 0, 180),
                                Both(Stroke({45, 66}, {45, 76}, 12), Stroke({83, 66}, {83, 76}, 12)))),
              keyHole},
          Sign{
              "unlock", Both(lockBody, Both(Arc({64, 86}, 19, 12, 0, 180), Stroke({45, 66}, {45, 86}, 12))),
              keyHole},
          Sign{"video", film, Polygon({{54, 48}, {54, 80}, {82, 64}}, 4)},
          Sign{
              "bell", All({Melt(Circle({64, 76}, 24), RoundBox({36, 40}, {92, 66}, 8), 16),
                           Stroke({30, 42}, {98, 42}, 13), Circle({64, 26}, 9), Circle({64, 104}, 7)})},
          Sign{
              "mail", letter,
              Both(
                  Line({{24, 88}, {64, 58}, {104, 88}}, 7),
                  Both(Stroke({26, 40}, {48, 62}, 5), Stroke({102, 40}, {80, 62}, 5)))},
          Sign{"search", Both(Arc({56, 72}, 27, 14, 0, 360), Stroke({78, 50}, {102, 26}, 18))},
          Sign{"play", Polygon({{42, 30}, {42, 98}, {100, 64}}, 8)},
          Sign{"info", Both(Circle({64, 96}, 13), Stroke({64, 68}, {64, 32}, 21))},
          Sign{
              "help",
              All({Arc({64, 82}, 22, 17, -60, 170), Line({{76, 64}, {64, 52}}, 17), Circle({64, 28}, 11)})},
          Sign{
              "edit", All({Line({{42, 44}, {88, 90}}, 26), Polygon({{26, 26}, {52, 34}, {34, 52}}, 2)}),
              Line({{72, 96}, {94, 74}}, 5)},
          Sign{"refresh", Both(Arc({64, 64}, 33, 14, 60, 350), Tip({94, 72}, 78, 22))},
          Sign{
              "globe", globe,
              All({Stroke({20, 64}, {108, 64}, 5), Stroke({64, 20}, {64, 108}, 5), Arc({64, 64}, 44, 0, 0, 1),
                   [](Vector2 at) {
                     // Dividing x by 0.48 turns the circle into an ellipse 44 high and about 21
                     // wide from the middle. The line narrows with it: 6 thick at the top, about
                     // 2.9 at the sides.
                     return std::abs(glm::length((at - Vector2(mid)) / Vector2(0.48f, 1)) - 44) - 3;
                   }})},
          Sign{"signal", Both(Circle({64, 32}, 12),
                              Both(Arc({64, 32}, 34, 15, 45, 135), Arc({64, 32}, 63, 15, 45, 135)))},
          Sign{"share", All({Circle({34, 64}, 14), Circle({90, 94}, 14), Circle({90, 34}, 14),
                             Line({{90, 94}, {34, 64}, {90, 34}}, 10)})},
          Sign{"trash", can, All({Stroke({54, 68}, {55, 36}, 6), Stroke({74, 68}, {73, 36}, 6)})},
          Sign{"report", Both(Stroke({38, 20}, {38, 106}, 11),
                              Polygon({{42, 98}, {100, 92}, {84, 74}, {100, 54}, {42, 58}}, 4))},
          Sign{"news", page,
               All({RoundBox({42, 72}, {86, 94}, 3), Stroke({44, 58}, {84, 58}, 6),
                    Stroke({44, 44}, {84, 44}, 6), Stroke({44, 31}, {70, 31}, 6)})},
          Sign{"quests", page,
               All({Line({{42, 82}, {49, 75}, {60, 89}}, 7), Line({{42, 50}, {49, 43}, {60, 57}}, 7),
                    Stroke({70, 80}, {86, 80}, 7), Stroke({70, 48}, {86, 48}, 7)})},
          Sign{"link", Both(Line({{46, 46}, {62, 62}}, 30), Line({{66, 66}, {82, 82}}, 30)),
               Both(Line({{46, 46}, {58, 58}}, 8), Line({{70, 70}, {82, 82}}, 8))},
          Sign{"skull", skull,
               All({Circle({50, 68}, 10), Circle({78, 68}, 10), Stroke({56, 24}, {56, 36}, 5),
                    Stroke({72, 24}, {72, 36}, 5), Polygon({{60, 50}, {68, 50}, {64, 57}}, 1)})},
          Sign{"sword", blade},
          Sign{"wardrobe", shirt, Arc({64, 108}, 15, 7, 180, 360)},
          Sign{"leader", crown, Stroke({32, 42}, {96, 42}, 6)},
          Sign{"finger", finger, All({Stroke({58, 46}, {58, 68}, 4), Stroke({78, 46}, {78, 62}, 4)})},
          Sign{"phone", Without(RoundBox({6, 30}, {122, 98}, 14), RoundBox({24, 40}, {104, 88}, 5)),
               Circle({114, 64}, 4)},
      })
    Draw(sign);
}

}  // namespace nimbrel::art
