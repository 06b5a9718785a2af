#include "tools/art/Interface.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <string>

#include "tools/art/Pictures.h"
#include "tools/art/Sketch.h"

namespace nimbrel::art {

void DrawEffects() {
  Save("fx/soft", Sketch(64, 64).Fill(Circle({32, 32}, 14), Color(1), 16).Done());
  Save("fx/dot", Sketch(32, 32).Fill(Circle({16, 16}, 14), Color(1)).Done());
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
    Save(name, sketch.Done());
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
