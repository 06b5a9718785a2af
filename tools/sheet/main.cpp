// Lays out pictures of the animals and things, to be looked at:
//
//   build/release/vexmoor-sheet /tmp/fox.png 300 4 animals/fox,hats/2004@SwordRun:0.2:30:20 ...
//
// are cells of 300 texels, 4 in a row; each names its parts, a clip, the time in it, and how far the figure
// is turned and seen from above.
#include <cstdio>
#include <cstdlib>
#include <sstream>

#include "platform/draw/Window.h"
#include "platform/scene/Engine.h"
#include "platform/scene/Log.h"
#include "platform/scene/Scenes.h"
#include "tools/sheet/Stage.h"

namespace {
using namespace nimbrel::art;
using namespace nimbrel::platform;

std::vector<std::string> Split(const std::string& text, char at) {
  std::vector<std::string> parts;
  std::istringstream rest(text);
  for (std::string part; std::getline(rest, part, at);) parts.push_back(part);
  return parts;
}

void Lay(Picture& sheet, const Picture& cell, int left, int bottom) {
  for (int y = 0; y < cell.Height; ++y) {
    for (int x = 0; x < cell.Width; ++x) {
      const Color above = cell.At(x, y).ToColor(), below = sheet.At(left + x, bottom + y).ToColor();
      sheet.At(left + x, bottom + y) = Texel::Of(Color(glm::mix(Vector3(below), Vector3(above), above.a), 1));
    }
  }
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 5) {
    std::fputs("vexmoor-sheet FILE.png CELL COLUMNS PARTS@CLIP:TIME:TURN:TILT ...\n", stderr);
    return 1;
  }
  Log::Sink = [](Log::Level, std::string_view text) { std::printf("%.*s\n", int(text.size()), text.data()); };
  if (!Window::Open({"Sheet", 64, 64, true})) return 1;
  const int size = std::atoi(arguments[2]), columns = std::atoi(arguments[3]), cells = count - 4;
  const int rows = (cells + columns - 1) / columns;
  Picture sheet(size * columns, size * rows, {116, 178, 96, 255});
  for (int i = 0; i < cells; ++i) {
    const auto halves = Split(arguments[4 + i], '@');
    View view;
    view.Size = size;
    view.Low = -0.3f;
    if (halves.size() > 1) {
      const auto how = Split(halves[1], ':');
      if (!how.empty() && !how[0].empty()) view.Clip = how[0];
      if (how.size() > 1) view.Time = std::strtof(how[1].c_str(), nullptr);
      if (how.size() > 2) view.Turn = std::strtof(how[2].c_str(), nullptr);
      if (how.size() > 3) view.Tilt = std::strtof(how[3].c_str(), nullptr);
    }
    view.Line = std::max(float(size) / 130, 1.0f);
    const bool isAlone = halves[0].find('/') == std::string::npos;
    const Picture cell = isAlone ? Stage::ShowModel(halves[0], view) : Stage::Show(Split(halves[0], ','), view);
    Lay(sheet, cell, i % columns * size, (rows - 1 - i / columns) * size);
  }
  sheet.SavePng(arguments[1]);
  Engine::Reset();
  Window::Close();
}
