/*
 * Paints the ground sheet and the faces of blocks as square carpets and saves them under world/. A
 * painter such as Grass or Laid starts from one colour and puts darker and lighter shapes over it.
 * Shapes are functions that fall below zero inside, and the varied ones throw a Dice for their
 * size, so a pattern hangs on its seed and on the order of the throws. DrawGround sets the carpets
 * of Grounds into one sheet, then hands SaveBlock a top and a front for each block. Here y counts
 * upwards, so row 0 is the lowest.
 */
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "tools/art/Carpet.h"
#include "tools/art/Pictures.h"
#include "tools/art/World.h"

// Ground and the faces of blocks. Four tiles of the map are 256 texels.
namespace nimbrel::art {
namespace {

constexpr int side = 256;

// Three blades from nearly one foot. The outer two lean 4 texels further to either side and reach
// 0.7 of the height.
Shape Tuft(Dice& dice) {
  const float lean = dice(-2, 2), size = dice(4, 7);
  return Both(Both(Stroke({0, 0}, {lean, size}, 2), Stroke({-1, 0}, {lean - 4, size * 0.7f}, 2)),
              Stroke({1, 0}, {lean + 4, size * 0.7f}, 2));
}
Shape Dot(Dice& dice) {
  return Circle({0, 0}, dice(1.2f, 2.6f));
}
Shape Pebble(Dice& dice) {
  const float wide = dice(3, 7);
  // Squeezing y makes an ellipse: with wide at 6 it reaches 6 to the side but 4 up and down.
  return [=](Vector2 at) { return glm::length(at * Vector2(1, 1.5f)) - wide; };
}
Shape Ripple(Dice& dice) {
  const float wide = dice(8, 18);
  return [=](Vector2 at) {
    // The larger of two distances keeps what lies in both: a band of 1.1 to either side of a sine
    // wave, cut off at wide on the left and right. One wave is 6.28 / 0.28, about 22 texels long.
    return std::max(std::abs(at.y - std::sin(at.x * 0.28f) * 1.6f) - 1.1f, std::abs(at.x) - wide);
  };
}

Carpet Grass(const char* color, const char* light, const char* dark, std::uint32_t seed) {
  Carpet carpet(side, Hex(color));
  carpet.Patches(Hex(dark), 3, 0.42f, seed, 0.05f).Patches(Hex(light), 4, 0.3f, seed + 7, 0.04f);
  // The seeds differ, or the light tufts could follow the places of the dark ones.
  carpet.Strew(Tuft, 10, 34, Hex(dark), seed + 1, 24).Strew(Tuft, 10, 14, Hex(light), seed + 2, 30);
  return carpet;
}

Carpet Earth(const char* color, const char* light, const char* dark, std::uint32_t seed) {
  Carpet carpet(side, Hex(color));
  carpet.Patches(Hex(dark), 3, 0.4f, seed, 0.06f).Patches(Hex(light), 4, 0.28f, seed + 5, 0.05f);
  carpet.Strew(Pebble, 8, 12, Hex(dark), seed + 1, 40).Strew(Dot, 4, 46, Hex(light), seed + 2, 12);
  return carpet;
}

// Stones or boards in rows, with joints between them.
Carpet Laid(const char* joint, const char* color, const char* light, Vector2 size, float gap, float radius,
            float shift, std::uint32_t seed) {
  // The joints are never drawn: they are this first colour, left over where no stone lies.
  Carpet carpet(side, Hex(joint));
  Dice dice(seed);
  int row = 0;
  // Where a size doesn't divide 256, it has to be a little too large. Twelve boards of 21.34 end
  // at 256.08 and stop the loop; with 21.33 they would end at 255.96 and a thirteenth row would
  // begin.
  for (float y = 0; y < side; y += size.y, ++row) {
    for (float x = 0; x < side; x += size.x) {
      // Every second row moves by shift. With an even number of rows the change goes on where the
      // carpet is repeated upwards.
      const Vector2 middle(x + size.x / 2 + (row % 2 ? shift : 0), y + size.y / 2);
      // gap comes off on each side, so stones of 32 with a gap of 2.2 stand 4.4 apart.
      const Vector2 half = size / 2.0f - gap;
      const Color paint = glm::mix(Hex(color), Hex(light), dice());
      const Color lit(glm::min(platform::Vector3(paint) * 1.13f, platform::Vector3(1)), 1);
      // Half the diagonal and one texel more take in the corners: for a half of 13.8 that is 19.5
      // + 1 = 20.5.
      carpet.Lay(RoundBox(-half, half, radius), middle, glm::length(half) + 1, paint);
      // A stone without itself moved down by 3 leaves a strip along its upper edge.
      carpet.Lay(Without(RoundBox(-half, half, radius),
                         RoundBox(-half - Vector2(0, 3), half - Vector2(0, 3), radius)),
                 middle, glm::length(half) + 1, lit);
    }
  }
  return carpet;
}

Carpet Water(const char* color, const char* light, const char* dark, int ripples, std::uint32_t seed) {
  Carpet carpet(side, Hex(color));
  carpet.Patches(Hex(dark), 2, 0.4f, seed, 0.12f);
  return carpet.Strew(Ripple, 20, ripples, Hex(light), seed + 1, 34);
}

// Seen from above: heaps of rock with lit edges.
Carpet Rock(const char* color, const char* light, const char* dark, std::uint32_t seed) {
  Carpet carpet(side, Hex(color));
  carpet.Paint([&](Vector2 at, const Color& below) {
    // A second height, taken a little to the right and below, tells which way the rock slopes.
    const float here = Hills(at, 4, seed), beside = Hills(at + Vector2(0.012f, -0.016f), 4, seed);
    // Heights are cut into sixths, so 0.55 and 0.6 both count as 0.5 and lie on one terrace.
    const float step = std::floor(here * 6) / 6, lean = (here - beside) * 16;
    const Color base = glm::mix(Hex(dark), below, glm::clamp(0.35f + step, 0.0f, 1.0f));
    // Where the ground falls towards the second place it turns light, where it rises dark. A lean
    // of 0.3 or less changes nothing, 0.5 mixes in 0.2, and from 0.8 on it stays at half.
    return glm::mix(base, lean > 0 ? Hex(light) : Hex(dark), glm::clamp(std::abs(lean) - 0.3f, 0.0f, 0.5f));
  });
  return carpet.Strew(Pebble, 8, 10, Hex(light), seed + 2, 50);
}

Carpet Field() {
  Carpet carpet(side, Hex("#A9713F"));
  carpet.Patches(Hex("#9C6436"), 4, 0.4f, 3, 0.05f);
  for (int row = 0; row < 8; ++row) {
    // Eight rows of 32 fill the 256. In the first, the dark furrow goes from 6 to 18 and the light
    // ridge from there to 22.
    const Vector2 middle(side / 2, 32.0f * static_cast<float>(row) + 12);
    carpet.Lay(RoundBox({-side, -6}, {side, 6}, 0), middle, side / 2, Hex("#8A5530"));
    carpet.Lay(RoundBox({-side, 6}, {side, 10}, 0), middle, side / 2, Hex("#C28A52"));
  }
  return carpet.Strew(Tuft, 10, 16, Hex("#7CB84A"), 8, 40);
}

// Steps that lead up a slope.
Carpet Steps(const char* color, const char* light, const char* dark) {
  Carpet carpet(side, Hex(color));
  for (int row = 0; row < 8; ++row) {
    const Vector2 middle(side / 2, 32.0f * static_cast<float>(row) + 16);
    // From the lower end of a step there are 5 texels of dark, then 4 of light; the other 23 keep
    // the base colour.
    carpet.Lay(RoundBox({-side, -16}, {side, -11}, 0), middle, side / 2, Hex(dark));
    carpet.Lay(RoundBox({-side, -11}, {side, -7}, 0), middle, side / 2, Hex(light));
  }
  return carpet;
}

Carpet Flowers(Carpet carpet, std::uint32_t seed) {
  for (const char* color : {"#FFFFFF", "#FFE36B", "#FF9EC0"}) {
    // The seed moves on with each colour, or all three could put their flowers in the same places.
    carpet.Strew([](Dice&) { return Star({0, 0}, 5, 3.2f, 1.9f, 1.2f); }, 6, 9, Hex(color), ++seed, 34);
  }
  return carpet;
}

// In the order of the sheet, from its upper left corner; data/Match/Scenery.json names them.
std::vector<Carpet> Grounds() {
  const auto cobble = [](std::uint32_t seed) {
    return Laid("#8F8A86", "#BDB6AE", "#D6CFC4", {32, 32}, 2.2f, 10, 16, seed);
  };
  // The index is the place on the sheet, so one more goes to the end; set in between, it would
  // shift those behind it. 26 of the 32 places are taken.
  return {
      Grass("#86CF5B", "#93DA66", "#7BC353", 11),
      Flowers(Grass("#93D662", "#A2E070", "#86CB58", 21), 22),
      Grass("#6FB450", "#7CC05A", "#62A547", 31),
      Earth("#DDB57C", "#E8C690", "#CFA46B", 41),
      Field(),
      cobble(51),
      Laid("#8E5E36", "#C98F57", "#D9A36A", {128, 21.34f}, 1.2f, 3, 64, 61),
      Earth("#F6DFA4", "#FDEBBC", "#EACD8C", 71),
      Earth("#E59B62", "#EEAC75", "#D98B54", 81),
      Earth("#EFC08A", "#F7D0A0", "#E2AE76", 91),
      Laid("#B58E62", "#E3C495", "#EFD5AC", {64, 64}, 2, 6, 0, 101),
      Water("#2F8FD8", "#5FB4EE", "#2782CC", 7, 111),
      Water("#2F8FD8", "#5FB4EE", "#2782CC", 7, 121),
      Water("#5CCBE8", "#A8EEF7", "#4FBFE0", 12, 131),
      Water("#D6F3FF", "#FFFFFF", "#C2E8FA", 14, 141),
      Earth("#8D6140", "#A0734D", "#7C5336", 151),
      Earth("#4A3E52", "#5E5068", "#3D3345", 161),
      Laid("#7F4F2E", "#B97C48", "#C98C56", {128, 32}, 1.2f, 3, 64, 171),
      Laid("#84808C", "#B1ACB8", "#C2BDC8", {64, 64}, 1.8f, 8, 32, 181),
      Laid("#A98258", "#D8B483", "#E5C497", {64, 64}, 1.8f, 6, 32, 191),
      Rock("#9A93A0", "#B9B2BC", "#7E7788", 201),
      Grass("#93D662", "#A2E070", "#86CB58", 211),
      Steps("#B9A58C", "#D6C4A8", "#94816C"),
      Rock("#D07E52", "#EBA070", "#B0623F", 231),
      Earth("#EBA871", "#F3B983", "#DE9962", 241),
      Steps("#D9945F", "#EFB07B", "#B87547"),
  };
}

Picture Cut(const Picture& picture, int height) {
  Picture cut(picture.Width, height);
  for (int y = 0; y < height; ++y) {
    // Keeps the lowest rows, so height may not exceed that of the picture.
    for (int x = 0; x < picture.Width; ++x) cut.At(x, y) = picture.At(x, y);
  }
  return cut;
}

// The side of a block: darker towards the ground, with a lit edge above.
void SaveFace(const std::string& name, Carpet carpet, float height) {
  // A tile is 64 texels, so a height of 0.9 gives 57.6 and thus 58 rows.
  const int rows = static_cast<int>(std::lround(height * 64));
  Picture face = Cut(carpet.Done(), rows);
  for (int y = 0; y < rows; ++y) {
    const float up = (static_cast<float>(y) + 0.5f) / static_cast<float>(rows);
    for (int x = 0; x < face.Width; ++x) {
      platform::Texel& texel = face.At(x, y);
      const Color color = texel.ToColor();
      // Both ends are below 1, so even the upper edge is darker than the carpet was. Green loses
      // the most and blue the least, which tints the shade violet.
      const platform::Vector3 shade =
          glm::mix(platform::Vector3(0.5f, 0.4f, 0.62f), platform::Vector3(0.86f, 0.8f, 0.9f), up);
      texel = platform::Texel::Of(Color(platform::Vector3(color) * shade, 1));
    }
  }
  Save("world/" + name + "-front", face);
}

// The height is in tiles and cuts the front alone; the top is saved as the whole carpet.
void SaveBlock(const std::string& name, const Carpet& top, const Carpet& front, float height) {
  Save("world/" + name + "-top", top.Done());
  SaveFace(name, front, height);
}

Carpet Leaves(const char* color, const char* light, const char* dark, std::uint32_t seed) {
  Carpet carpet(side, Hex(color));
  const auto leaf = [](Dice& dice) {
    const float turn = dice(0, 6.28f);
    // turn is thrown once for each leaf and copied into the shape, which is asked about many
    // places. Turning the place back by it has the same effect as turning the leaf.
    return Shape([=](Vector2 at) {
      const Vector2 place(at.x * std::cos(turn) + at.y * std::sin(turn),
                          at.y * std::cos(turn) - at.x * std::sin(turn));
      // 7 along the leaf and 7 / 1.9, about 3.7, across it.
      return glm::length(place * Vector2(1, 1.9f)) - 7;
    });
  };
  return carpet.Patches(Hex(dark), 4, 0.5f, seed, 0.08f)
      .Strew(leaf, 10, 130, Hex(dark), seed + 1, 12)
      .Strew(leaf, 10, 120, Hex(light), seed + 2, 14);
}

// Roofs come in rows of tiles that overlap downwards.
Carpet Shingles(const char* color, const char* light, const char* dark, std::uint32_t seed) {
  Carpet carpet(side, Hex(dark));
  Dice dice(seed);
  // Tiles are 22 high but their rows 16 apart, so the order counts: going down, a row covers the
  // lowest 6 texels of the one above.
  for (int row = 15; row >= 0; --row) {
    for (int column = 0; column < 8; ++column) {
      const Vector2 middle(32.0f * static_cast<float>(column) + (row % 2 ? 16 : 0),
                           16.0f * static_cast<float>(row) + 10);
      carpet.Lay(RoundBox({-15, -10}, {15, 12}, 8), middle, 24, glm::mix(Hex(color), Hex(light), dice()));
      // The tile without itself moved up by 3 is a line along its lower edge.
      carpet.Lay(Without(RoundBox({-15, -10}, {15, 12}, 8), RoundBox({-15, -7}, {15, 15}, 8)), middle, 24,
                 Hex(dark));
    }
  }
  return carpet;
}

}  // namespace

void DrawGround() {
  constexpr int columns = 8, rows = 4;
  Picture sheet(columns * side, rows * side);
  int number = 0;
  for (const Carpet& ground : Grounds()) {
    // Numbers start at the top but y at the bottom: number 10 is in column 2 of row 1, so it goes
    // to x 512 and y (4 - 1 - 1) * 256 = 512.
    Lay(sheet, ground.Done(), number % columns * side, (rows - 1 - number / columns) * side);
    ++number;
  }
  Save("world/ground", sheet);

  const auto boards = [](std::uint32_t seed) {
    // As wide as the carpet, so that one board fills a row.
    return Laid("#6F4427", "#B67B46", "#C98E57", {256, 21.34f}, 1.1f, 3, 0, seed);
  };
  const auto bricks = [](const char* joint, const char* color, const char* light, std::uint32_t seed) {
    return Laid(joint, color, light, {32, 16}, 1.2f, 4, 16, seed);
  };
  SaveBlock("timber-wall", Laid("#7F4F2E", "#D9A468", "#E5B47A", {64, 64}, 1, 6, 0, 1), boards(2), 0.9f);
  SaveBlock("stone-wall", Laid("#77727F", "#C9C4D0", "#D8D4DE", {32, 32}, 1.2f, 8, 16, 3),
            bricks("#6E6978", "#B5AFBF", "#C7C2CF", 4), 0.9f);
  SaveBlock("clay-wall", Earth("#F0CB98", "#F7DAB0", "#E6BC86", 5), Earth("#EDC08B", "#F4CE9F", "#DFAF78", 6),
            0.9f);
  SaveBlock("garden-wall", Laid("#8D8791", "#D3CDD6", "#E2DDE4", {32, 32}, 1.4f, 9, 16, 7),
            bricks("#817B88", "#BFB9C6", "#D0CAD6", 8), 0.55f);
  SaveBlock("temple-wall", Laid("#A8793F", "#F0C980", "#F8D999", {64, 64}, 2, 8, 0, 9),
            bricks("#9F7038", "#E4B86C", "#EFC981", 10), 0.9f);
  SaveBlock("hedge", Leaves("#58AC45", "#7CCB5C", "#438F3A", 11), Leaves("#58AC45", "#72C055", "#438F3A", 12),
            0.6f);
  SaveBlock("straw", Earth("#F2C34E", "#FFDB70", "#DFA93A", 13),
            Laid("#B9842C", "#EDB846", "#F7CB5E", {64, 10.67f}, 0.8f, 4, 20, 14), 0.6f);
  SaveBlock("table", Laid("#7A4A2A", "#DDA468", "#E8B47A", {256, 16}, 0.8f, 2, 0, 15), boards(16), 0.4f);
  // The front has upright boxes, 24 in a row as 24 * 10.67 is 256.08, and mixes each one's colour
  // between red and blue.
  SaveBlock("shelf", Laid("#6B3F24", "#B5773F", "#C4854B", {256, 32}, 1, 2, 0, 17),
            Laid("#4C2C1A", "#E3705A", "#5FA9D8", {10.67f, 32}, 1, 2, 0, 18), 0.9f);
  SaveBlock("cliff", Rock("#A8A1AC", "#C6BFC8", "#8B8494", 19), Rock("#8F8898", "#ADA6B2", "#716A7E", 20),
            0.8f);
  SaveBlock("red-cliff", Rock("#E0936A", "#F4B38A", "#C47650", 21), Rock("#CF7C50", "#E69A6B", "#A95C3B", 22),
            0.8f);
  SaveBlock("rock", Rock("#A39CA9", "#C2BBC6", "#857E8F", 23), Rock("#8F8898", "#ADA6B2", "#716A7E", 24),
            0.9f);
  // Darker than the earth between it, or one would try to walk there.
  SaveBlock("red-rock", Rock("#A9584B", "#C4776A", "#8C4340", 25), Rock("#964A42", "#B0655A", "#763538", 26),
            0.9f);
  SaveBlock("shrine-stone", Laid("#8F6FC4", "#E2D4FA", "#F0E6FF", {64, 64}, 3, 12, 0, 27),
            bricks("#7E60B2", "#BFA5EA", "#D0B9F3", 28), 0.5f);
  SaveBlock("roof-red", Shingles("#E8644F", "#F27C62", "#B8433F", 29), boards(30), 1.3f);
  SaveBlock("roof-blue", Shingles("#5C8FE0", "#76A6EE", "#3F68B5", 31),
            bricks("#6E6978", "#B5AFBF", "#C7C2CF", 32), 1.3f);
  SaveBlock("roof-clay", Earth("#F2CF9E", "#F9DDB4", "#E6BE8A", 33),
            Earth("#E2AE78", "#EBBE8B", "#D39D68", 34), 1.3f);
}

}  // namespace nimbrel::art
