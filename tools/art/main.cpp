// Draws the pictures and models of the game into data/. Run it from the root of the project after changing
// something here: build/release/vexmoor-art, or only a part, such as build/release/vexmoor-art clothes fox
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "tools/art/Animals.h"
#include "tools/art/Clothes.h"
#include "tools/art/Glb.h"
#include "tools/art/Mappers.h"
#include "tools/art/Sketch.h"
#include "tools/art/Weapons.h"
#include "tools/art/Work.h"

namespace {
using namespace nimbrel::art;

void Save(const std::string& name, const Picture& picture, const std::string& notes = "") {
  const std::filesystem::path path = "data/Images/" + name;
  std::filesystem::create_directories(path.parent_path());
  picture.SavePng(path.string() + ".png");
  if (!notes.empty()) std::ofstream(path.string() + ".json") << notes << "\n";
}

// Keeps the corners when it is stretched.
std::string Border(int left, int bottom, int right, int top) {
  const auto list = [](int a, int b) { return "[" + std::to_string(a) + ", " + std::to_string(b) + "]"; };
  return "{ \"BorderMin\": " + list(left, bottom) + ", \"BorderMax\": " + list(right, top) + " }";
}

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
  sketch.Fill(RoundBox({8, 10}, {w - 8, h - 8}, r - 4), Hex(paint.Deep));
  const Shape face = RoundBox({8, 22}, {w - 8, h - 8}, r - 4);
  sketch.Fill(face, Hex(paint.Main), Hex(paint.Light), 34, h - 14);
  // Light from above catches the upper rim.
  sketch.Fill(Without(Grow(face, -3), Move(Grow(face, -3), {0, -5})), Color(1, 1, 1, 0.55f));
  Save(std::string("ui/button-") + paint.Name, sketch.Done(), Border(42, 50, 42, 44));
}

void DrawPanels() {
  {
    Sketch sketch(128, 128);
    sketch.Fill(RoundBox({8, 4}, {120, 112}, 34), Hex("#20124066"), 7);
    sketch.Fill(RoundBox({6, 10}, {122, 124}, 36), Hex("#D9C3A0"));
    sketch.Fill(RoundBox({6, 16}, {122, 124}, 36), Hex("#FFFFFF"));
    sketch.Fill(RoundBox({13, 23}, {115, 117}, 29), Hex("#FFF3DC"), Hex("#FFFAEE"), 24, 116);
    Save("ui/panel", sketch.Done(), Border(52, 56, 52, 52));
  }
  {
    Sketch sketch(64, 64);
    sketch.Fill(RoundBox({0, 0}, {64, 64}, 24), Color(1));
    Save("ui/round", sketch.Done(), Border(30, 30, 30, 30));
  }
  {
    // A hollow for bars and fields.
    Sketch sketch(64, 64);
    sketch.Fill(RoundBox({0, 0}, {64, 64}, 26), Hex("#2A1A57"));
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
    sketch.Fill(Polygon({{6, 14}, {44, 14}, {44, 62}, {6, 62}, {20, 38}}, 3), Hex("#6F2CB8"));
    sketch.Fill(Polygon({{186, 14}, {148, 14}, {148, 62}, {186, 62}, {172, 38}}, 3), Hex("#6F2CB8"));
    sketch.Fill(RoundBox({26, 18}, {166, 90}, 16), Hex("#5A2299"));
    sketch.Fill(RoundBox({26, 25}, {166, 90}, 16), Hex("#9A4BEA"), Hex("#C27BFF"), 25, 90);
    sketch.Fill(RoundBox({34, 80}, {158, 84}, 2), Color(1, 1, 1, 0.4f));
    Save("ui/ribbon", sketch.Done(), Border(62, 44, 62, 40));
  }
}

// Around a shape, as thick as the letters of titles have it.
void Icon(const std::string& name, int size, const Shape& shape, const char* low, const char* high,
          const char* edge, const std::function<void(Sketch&)>& details) {
  Sketch sketch(size, size);
  const auto s = static_cast<float>(size);
  sketch.Fill(Grow(shape, s * 0.045f), Hex(edge));
  sketch.Fill(shape, Hex(low), Hex(high), s * 0.15f, s * 0.85f);
  details(sketch);
  Save("ui/" + name, sketch.Done());
}

void DrawIcons() {
  constexpr float s = 128;
  const Vector2 middle(s / 2);
  Icon("coin", int(s), Circle(middle, 54), "#F79A1B", "#FFD447", "#8A4A0F", [&](Sketch& sketch) {
    sketch.Fill(Circle(middle, 42), Hex("#FFE27A"), Hex("#FFC02E"), 24, 104);
    sketch.Fill(Star(middle + Vector2(0, -3), 5, 24, 13, 5), Hex("#E07C10"));
    sketch.Fill(Star(middle, 5, 24, 13, 5), Hex("#FFF3B8"));
    sketch.Fill(Overlap(Without(Circle(middle, 50), Circle(middle + Vector2(5, -6), 50)), Circle(middle, 50)),
                Color(1, 1, 1, 0.75f));
  });
  Icon("gem", int(s), Polygon({{30, 100}, {98, 100}, {114, 74}, {64, 20}, {14, 74}}, 6), "#12A7A0", "#3CF2D5",
       "#0B5566", [&](Sketch& sketch) {
         sketch.Fill(Polygon({{44, 74}, {84, 74}, {64, 24}}, 0), Hex("#7BFFE9"));
         sketch.Fill(Polygon({{32, 98}, {96, 98}, {84, 76}, {44, 76}}, 1), Hex("#C9FFF6"));
         sketch.Fill(Polygon({{28, 96}, {40, 76}, {16, 76}}, 0), Hex("#5BF5DD"));
       });
  Icon("star", int(s), Star({64, 60}, 5, 46, 26, 9), "#FF9F1C", "#FFE14D", "#8A4A0F", [&](Sketch& sketch) {
    sketch.Fill(Stroke({52, 82}, {62, 96}, 8), Color(1, 1, 1, 0.8f));
  });
  Icon("heart", int(s), Heart({64, 62}, 104), "#E8274F", "#FF7A7F", "#7D1240", [&](Sketch& sketch) {
    sketch.Fill(Stroke({34, 78}, {42, 90}, 10), Color(1, 1, 1, 0.8f));
  });
  const Shape paw =
      Both(Both(Melt(Circle({64, 44}, 25), Both(Circle({48, 36}, 14), Circle({80, 36}, 14)), 14),
                Both(Circle({30, 66}, 12), Circle({98, 66}, 12))),
           Both(Circle({50, 88}, 13), Circle({78, 88}, 13)));
  Icon("paw", int(s), paw, "#F0E7FF", "#FFFFFF", "#47248F", [](Sketch&) {});
  const Shape cross = Both(Stroke({40, 40}, {88, 88}, 22), Stroke({40, 88}, {88, 40}, 22));
  Icon("close", int(s), cross, "#FFE9E9", "#FFFFFF", "#8C1C47", [](Sketch&) {});
  const Shape check = Both(Stroke({32, 64}, {54, 42}, 22), Stroke({54, 42}, {98, 88}, 22));
  Icon("check", int(s), check, "#E9FFE0", "#FFFFFF", "#1C6B36", [](Sketch&) {});
}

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
  Sketch rays(512, 512);
  rays.Fill(
      [](Vector2 at) {
        const Vector2 from = at - Vector2(256);
        const float turn = std::atan2(from.y, from.x) / 6.2831853f * 12;
        return (std::abs(turn - std::floor(turn) - 0.5f) - 0.25f) * glm::length(from) / 2;
      },
      Color(1));
  Picture faded = rays.Done();
  for (int y = 0; y < 512; ++y) {
    for (int x = 0; x < 512; ++x) {
      const float away = glm::length(Vector2(x, y) + 0.5f - Vector2(256)) / 256;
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

}  // namespace

int main(int count, char** arguments) {
  if (!std::filesystem::exists("data")) {
    std::fputs("Run this from the root of the project.\n", stderr);
    return 1;
  }
  const auto wants = [&](const char* group) {
    if (count < 2) return true;
    for (int i = 1; i < count; ++i) {
      if (std::string(arguments[i]) == group) return true;
    }
    return false;
  };
  if (wants("interface")) {
    for (const Paint& paint : paints) DrawButton(paint);
    DrawPanels();
    DrawIcons();
    DrawEffects();
  }
  if (wants("moves")) {
    Glb file({joints, joints + JointCount});
    for (const Clip& clip : AnimalClips()) file.AddClip(clip);
    file.Save("data/Models/Animal.glb");
  }
  if (wants("weapons")) {
    for (const Held& held : Weapons())
      SaveHeld(held, "data/Models/weapons/" + std::to_string(held.Id) + ".glb");
    for (const Held& held : Gear()) SaveHeld(held, "data/Models/gear/" + std::to_string(held.Id) + ".glb");
    for (const auto& list : {Weapons(), Gear()}) {
      for (const Held& held : list)
        Save("items/" + std::to_string(held.Id),
             Portrait(held.Look + held.More, {.Size = 128, .Turn = held.Turn}));
    }
  }
  if (wants("clothes")) {
    for (const Garment& garment : Clothes()) {
      const std::string id = std::to_string(garment.Id);
      SaveGarment(garment, "data/Models/" + FolderOf(garment.Id) + "/" + id + ".glb");
      Save("clothes/" + id, IconOf(garment, 192));
    }
  }
  for (std::size_t i = 0; i < std::size(animalNames); ++i) {
    if (wants("animals") || (count > 1 && wants(animalNames[i])))
      SaveAnimal(Animal(i), std::string("data/Models/animals/") + animalNames[i] + ".glb");
  }
  SaveMappers();
}
