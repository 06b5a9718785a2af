/*
 * Draws the flat pictures that menus and the match's buttons are made of, and saves each under a
 * name that starts with "ui/". A picture is built from back to front: shapes are filled on a
 * Sketch, later fills cover earlier ones, and Done hands the result to Save. Heights grow upwards,
 * so shadows and lips lie at low y. Two tables of shades feed the drawing functions, and
 * DrawInterface walks through them. Apart from these constant tables the functions share nothing,
 * so the order of its calls is free.
 */
#include "tools/art/Interface.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <string>

#include "tools/art/Pictures.h"
#include "tools/art/Sketch.h"

namespace nimbrel::art {
namespace {

// One colour in four shades. Name is more than a label: it ends the saved names of buttons and
// bars, and DrawBars and DrawRoundButton compare it to decide what to draw.
struct Paint {
  const char* Name;
  const char *Light, *Main, *Deep, *Edge;
};

// The colours of everything that can be pressed or filled.
constexpr Paint paints[] = {{"green", "#A6F063", "#5FD33F", "#2F9E3C", "#1C6B36"},
                            {"yellow", "#FFE566", "#FFC22E", "#E88A12", "#A6530B"},
                            {"red", "#FF9A8C", "#FF5D62", "#CE2F55", "#8C1C47"},
                            {"blue", "#86E0FF", "#38AFFA", "#1D74D8", "#174A9C"},
                            {"purple", "#D3A5FF", "#A36BF5", "#6F3ECC", "#47248F"},
                            {"grey", "#E4E7F2", "#BFC5D9", "#8C93AD", "#5C6280"}};

// A thick key that stands on its own edge: it can be pushed down.
void DrawButton(const Paint& paint) {
  constexpr float w = 96, h = 112, r = 30;
  Sketch sketch{int(w), int(h)};
  sketch.Fill(RoundBox({4, 2}, {w - 4, h - 14}, r), Hex("#20124055"), 5);
  sketch.Fill(RoundBox({4, 6}, {w - 4, h - 4}, r), Hex(paint.Edge));
  // This box starts at y 10 and the face at y 22, while both end at y 104, so a strip 12 high
  // stays visible below the face as the side of the key.
  sketch.Fill(RoundBox({8, 10}, {w - 8, h - 8}, r - 4), Hex(paint.Deep));
  const Shape face = RoundBox({8, 22}, {w - 8, h - 8}, r - 4);
  sketch.Fill(face, Hex(paint.Main), Hex(paint.Light), 34, h - 14);
  // Light from above catches the upper rim.
  sketch.Fill(Without(Grow(face, -3), Move(Grow(face, -3), {0, -5})), Color(1, 1, 1, 0.55f));
  // The borders take 42 + 42 of the width 96 and 50 + 44 of the height 112, which leaves a middle
  // of 12 by 18 clear of the rounded corners. They have to follow any change of w, h or r.
  Save(std::string("ui/button-") + paint.Name, sketch.Done(), Border(42, 50, 42, 44));
}

void DrawPanels() {
  {
    Sketch sketch(128, 128);
    sketch.Fill(RoundBox({8, 4}, {120, 112}, 34), Hex("#20124066"), 7);
    // Its bottom lies 6 below that of the white box drawn over it, and the other sides match, so
    // it shows only as a lip underneath.
    sketch.Fill(RoundBox({6, 10}, {122, 124}, 36), Hex("#D9C3A0"));
    sketch.Fill(RoundBox({6, 16}, {122, 124}, 36), Hex("#FFFFFF"));
    // Inset by 7 on each side, with the radius reduced by the same 7 from 36 to 29, so the white
    // frame keeps its width round the corners.
    sketch.Fill(RoundBox({13, 23}, {115, 117}, 29), Hex("#FFF3DC"), Hex("#FFFAEE"), 24, 116);
    Save("ui/panel", sketch.Done(), Border(52, 56, 52, 52));
  }
  {
    Sketch sketch(64, 64);
    sketch.Fill(RoundBox({0, 0}, {64, 64}, 24), Color(1));
    Save("ui/round", sketch.Done(), Border(30, 30, 30, 30));
    // Round whatever its size: pads, and what covers a round button.
    Save("ui/disc", Sketch(256, 256).Fill(Circle({128, 128}, 126), Color(1)).Done());
  }
  {
    // A hollow for bars and fields.
    Sketch sketch(64, 64);
    sketch.Fill(RoundBox({0, 0}, {64, 64}, 26), Hex("#2A1A57"));
    // Leaves 6 of the dark box above but 4 below and at the sides; the heavier upper rim makes the
    // hollow look sunk.
    sketch.Fill(RoundBox({4, 4}, {60, 58}, 22), Hex("#3D2A78"));
    Save("ui/groove", sketch.Done(), Border(30, 30, 30, 30));
  }
  {
    Sketch sketch(64, 64);
    sketch.Fill(RoundBox({0, 0}, {64, 64}, 22), Hex("#EBD9B7"));
    sketch.Fill(RoundBox({0, 4}, {64, 64}, 22), Hex("#FFFFFF"));
    Save("ui/row", sketch.Done(), Border(28, 30, 28, 28));
  }
  {
    // The name of a panel, on a band that hangs over its upper edge.
    Sketch sketch(192, 96);
    // The tails come before the band, which starts at x 26 and hides their inner ends up to x 44.
    // The second tail mirrors the first about x 96: 6 becomes 186, and the notch at 20 becomes
    // 172.
    sketch.Fill(Polygon({{6, 14}, {44, 14}, {44, 62}, {6, 62}, {20, 38}}, 3), Hex("#6F2CB8"));
    sketch.Fill(Polygon({{186, 14}, {148, 14}, {148, 62}, {186, 62}, {172, 38}}, 3), Hex("#6F2CB8"));
    sketch.Fill(RoundBox({26, 18}, {166, 90}, 16), Hex("#5A2299"));
    sketch.Fill(RoundBox({26, 25}, {166, 90}, 16), Hex("#9A4BEA"), Hex("#C27BFF"), 25, 90);
    sketch.Fill(RoundBox({34, 80}, {158, 84}, 2), Color(1, 1, 1, 0.4f));
    Save("ui/ribbon", sketch.Done(), Border(62, 44, 62, 40));
  }
}

// The colours of rarities, from common to legendary. Neighbours differ in lightness as well, for eyes that
// don't tell red from green.
constexpr Paint rarities[] = {{"0", "#F4F6FC", "#D3D8E6", "#989FBA", "#545A78"},
                              {"1", "#7BDB62", "#3FA83A", "#24803A", "#14552B"},
                              {"2", "#B0EAFF", "#5CC3FF", "#2A8AE0", "#174A9C"},
                              {"3", "#B98AFF", "#8B4BE6", "#6330BD", "#3B1C7C"},
                              {"4", "#FFF3A0", "#FFCB3D", "#EC8C14", "#A6530B"}};

// The match's buttons: round keys, a thumb wide, with a pearl for each step above common.
void DrawRoundButton(const Paint& paint, bool isPressed, int pearls = 0) {
  constexpr float s = 160;
  // With the offset added for the face below, its centre is at y 86 when raised and y 78 when
  // pressed: it sinks by 8 while the edge under it stays put.
  const Vector2 middle(s / 2, isPressed ? s / 2 - 4 : s / 2 + 2);
  Sketch sketch{int(s), int(s)};
  sketch.Fill(Circle({s / 2, s / 2 - 4}, 74), Hex("#20124055"), 4);
  sketch.Fill(Circle({s / 2, s / 2 - 3}, 74), Hex(paint.Edge));
  if (!isPressed) sketch.Fill(Circle({s / 2, s / 2 - 1}, 70), Hex(paint.Deep));
  const Shape face = Circle(middle + Vector2(0, isPressed ? 2 : 4), 68);
  sketch.Fill(face, Hex(isPressed ? paint.Deep : paint.Main), Hex(isPressed ? paint.Main : paint.Light), 12,
              s - 10);
  // A dish for the icon.
  sketch.Fill(Grow(face, -11), Hex(paint.Edge));
  sketch.Fill(Grow(face, -13), Hex(isPressed ? paint.Edge : paint.Deep),
              Hex(isPressed ? paint.Deep : paint.Main), 20, s - 20);
  sketch.Fill(
      Overlap(Without(Grow(face, -3), Move(Grow(face, -3), {0, -5})), RoundBox({0, s / 2}, {s, s}, 0)),
      Color(1, 1, 1, isPressed ? 0.25f : 0.6f));
  for (int i = 0; i < pearls; ++i) {
    // Pearls sit 14 degrees apart, centred on the lowest point of the rim: four of them get -21,
    // -7, 7 and 21 degrees. The distance 62 lies between the dish's 57 and the face's 68.
    const float angle = glm::radians(14 * (static_cast<float>(i) - static_cast<float>(pearls - 1) / 2));
    const Vector2 at =
        middle + Vector2(0, isPressed ? 2 : 4) + Vector2(std::sin(angle), -std::cos(angle)) * 62.0f;
    sketch.Fill(Circle(at, 7.5f), Hex(paint.Edge));
    sketch.Fill(Circle(at, 5.5f), Color(1));
  }
  // The string_view makes this compare the text; two bare pointers would compare addresses.
  if (paint.Name == std::string_view("locked")) {
    const Shape shackle = Without(Circle({80, 94}, 23), Circle({80, 94}, 12));
    sketch.Fill(Both(RoundBox({53, 50}, {107, 92}, 9), shackle), Hex("#E4E7F2"));
    sketch.Fill(Both(Circle({80, 76}, 6), Stroke({80, 66}, {80, 76}, 6)), Hex(paint.Edge));
  }
  Save(std::string("ui/button-rarity-") + paint.Name + (isPressed ? "-pressed" : ""), sketch.Done());
}

// A card of the shop, and the light that lies on it.
void DrawCard(const Paint& paint, int number) {
  constexpr float w = 160, h = 192;
  Sketch card{int(w), int(h)};
  card.Fill(RoundBox({6, 2}, {w - 6, h - 12}, 24), Hex("#20124055"), 5);
  card.Fill(RoundBox({4, 6}, {w - 4, h - 4}, 24), Hex(paint.Edge));
  card.Fill(RoundBox({9, 12}, {w - 9, h - 9}, 20), Hex(paint.Deep), Hex(paint.Light), 6, h - 20);
  card.Fill(RoundBox({16, 20}, {w - 16, h - 16}, 15), Hex(paint.Main), Hex(paint.Light), 20, h + 10);
  Save("ui/card-" + std::to_string(number), card.Done(), Border(34, 40, 34, 36));
  Sketch shine{int(w), int(h)};
  // Has to match the inner field of the card above, or the light would spill over its frame.
  const Shape inside = RoundBox({16, 20}, {w - 16, h - 16}, 15);
  const auto band = [&](float from, float to) {
    return Overlap(inside, [=](Vector2 at) {
      // Equal values of this sum form slanted lines. The sum grows about 1.22 times as fast as
      // true distance, and 0.8 brings it back to roughly pixels.
      const float across = at.x + at.y * 0.7f;
      return std::max(from - across, across - to) * 0.8f;
    });
  };
  // Runs from 0.15 on card 1 to 0.35 on card 5.
  const float strength = 0.1f + 0.05f * float(number);
  shine.Fill(band(96, 132), Color(1, 1, 1, strength));
  shine.Fill(band(142, 152), Color(1, 1, 1, strength));
  if (number >= 4) {
    for (const Vector2 at : {Vector2(34, 158), Vector2(128, 44), Vector2(132, 150)})
      shine.Fill(Star(at, 4, number == 5 ? 13.0f : 9.0f, 2.5f, 1), Color(1, 1, 1, 0.9f));
  }
  Save("ui/card-shine-" + std::to_string(number), shine.Done());
}

void DrawBars() {
  for (const Paint& paint : paints) {
    // Nothing is filled with these.
    if (std::string_view(paint.Name) == "grey" || std::string_view(paint.Name) == "red") continue;
    Sketch sketch(64, 48);
    const Shape bar = RoundBox({2, 2}, {62, 46}, 18);
    sketch.Fill(bar, Hex(paint.Edge));
    sketch.Fill(Grow(bar, -3), Hex(paint.Deep), Hex(paint.Main), 0, 40);
    sketch.Fill(RoundBox({9, 27}, {55, 38}, 5), Color(1, 1, 1, 0.5f));
    Save(std::string("ui/bar-") + paint.Name, sketch.Done(), Border(24, 22, 24, 22));
  }
}

}  // namespace

void DrawInterface() {
  for (const Paint& paint : paints) DrawButton(paint);
  DrawPanels();
  DrawBars();
  // The index serves as both the rarity and the count of pearls, so the order of the table
  // matters, and a new rarity also needs a higher limit in both loops.
  for (int i = 0; i < 5; ++i) {
    DrawRoundButton(rarities[i], false, i);
    DrawRoundButton(rarities[i], true, i);
  }
  DrawRoundButton({"locked", "#9AA0BC", "#7A80A0", "#5C6285", "#3B3F60"}, false);
  // Cards count from 1 and buttons from 0: rarity "0" has the button ending in 0 but card-1.
  for (int i = 0; i < 5; ++i) DrawCard(rarities[i], i + 1);
}

}  // namespace nimbrel::art
