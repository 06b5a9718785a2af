// Lays out pictures of the animals and things, to be looked at:
//
//   build/release/vexmoor-sheet /tmp/fox.png 300 4 animals/fox,hats/2004@SwordRun:0.2:30:20 ...
//
// are cells of 300 texels, 4 in a row; each names its parts, a clip, the time in it, and how far the figure
// is turned and seen from above.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/device/Log.h"
#include "platform/loading/Components.h"
#include "platform/loop/Engine.h"
#include "platform/loop/Window.h"
#include "tools/sheet/Stage.h"

namespace {
using namespace nimbrel::art;
using namespace nimbrel::platform;

// Empty pieces in the middle are kept, but none follows a separator at the end: "a::b" gives "a",
// "" and "b", while "a:" gives just "a". An empty text gives no pieces at all, so callers check
// the size before they index.
std::vector<std::string> Split(const std::string& text, char at) {
  std::vector<std::string> parts;
  std::istringstream rest(text);
  for (std::string part; std::getline(rest, part, at);) parts.push_back(part);
  return parts;
}

// Blends the cell over the sheet by the cell's alpha, so a texel with alpha 0.25 keeps three
// quarters of what was below; the result is opaque. Nothing is clipped here: the caller must
// choose a place where the whole cell fits.
void Lay(Picture& sheet, const Picture& cell, int left, int bottom) {
  for (int y = 0; y < cell.Height; ++y) {
    for (int x = 0; x < cell.Width; ++x) {
      const Color above = cell.At(x, y).ToColor(), below = sheet.At(left + x, bottom + y).ToColor();
      sheet.At(left + x, bottom + y) = Texel::Of(Color(glm::mix(Vector3(below), Vector3(above), above.a), 1));
    }
  }
}

// The path is relative, so the tool must run from the folder that holds data; a missing folder
// throws. Subfolders and .json files are skipped.
std::vector<std::string> FilesIn(const std::string& folder) {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator("data/" + folder)) {
    if (entry.is_regular_file() && entry.path().extension() != ".json")
      names.push_back(entry.path().stem().string());
  }
  // A directory is listed in no fixed order; sorting keeps each picture in the same place from run
  // to run. Names compare as text, so "10" comes before "9".
  std::sort(names.begin(), names.end());
  return names;
}

// All animals in all clothes, a row for each animal.
void SaveAnimals(const std::string& path) {
  std::vector<std::string> clothes;
  for (const std::string folder : {"hats", "glasses", "chest", "feet"}) {
    for (const std::string& id : FilesIn("Models/" + folder)) clothes.push_back(folder + "/" + id);
  }
  constexpr int cell = 88;
  const auto animals = FilesIn("Models/animals");
  Picture sheet(cell * int(clothes.size()), cell * int(animals.size()), {116, 178, 96, 255});
  for (std::size_t row = 0; row < animals.size(); ++row) {
    for (std::size_t column = 0; column < clothes.size(); ++column) {
      View view;
      view.Size = cell;
      // Neighbours are turned to opposite sides, so that a row shows the clothes from both.
      view.Turn = column % 2 ? 28 : -28;
      view.Tilt = 12;
      view.Low = -0.2f;
      view.High = 2.65f;
      view.Line = 1;
      // Picture rows count from the bottom, so the first animal gets the highest place: with 3
      // animals, row 0 starts at 2 * 88 = 176.
      Lay(sheet, Stage::Show({"animals/" + animals[row], clothes[column]}, view), int(column) * cell,
          int(animals.size() - 1 - row) * cell);
    }
  }
  sheet.SavePng(path);
}

// All pictures of some folders, half as large as they are.
void SavePictures(const std::string& path, const std::vector<std::string>& folders) {
  std::vector<std::string> files;
  for (const std::string& folder : folders) {
    for (const std::string& name : FilesIn("Images/" + folder))
      files.push_back("data/Images/" + folder + "/" + name + ".png");
  }
  constexpr int cell = 66, columns = 26;
  // Rounded up, so that a last row that is only partly filled has room: 27 files need 2 rows.
  const int rows = (int(files.size()) + columns - 1) / columns;
  Picture sheet(cell * columns, cell * rows, {116, 178, 96, 255});
  for (std::size_t i = 0; i < files.size(); ++i) {
    std::ostringstream bytes;
    bytes << std::ifstream(files[i], std::ios::binary).rdbuf();
    const auto picture = Picture::Decode(bytes.str());
    // The place of a picture that can't be decoded stays empty, as the places go by the index in
    // the list.
    if (!picture) continue;
    // The longer side divided by 64, rounded up, is how many texels become one: 300 gives 5 and a
    // side of 60, while 64 or less stays as it is. So a picture always fits its cell of 66 with a
    // margin. Texels left over by the division are dropped at the far edges.
    const int by = std::max((std::max(picture->Width, picture->Height) + 63) / 64, 1);
    Picture small(picture->Width / by, picture->Height / by);
    for (int y = 0; y < small.Height; ++y) {
      for (int x = 0; x < small.Width; ++x) {
        Color sum(0);
        for (int k = 0; k < by * by; ++k) {
          const Color one = picture->At(x * by + k % by, y * by + k / by).ToColor();
          sum += Color(Vector3(one) * one.a, one.a);
        }
        if (sum.a > 0) small.At(x, y) = Texel::Of(Color(Vector3(sum) / sum.a, sum.a / float(by * by)));
      }
    }
    // Half of the space left over goes to each side: a width of 60 starts 3 texels into the cell.
    Lay(sheet, small, int(i) % columns * cell + (cell - small.Width) / 2,
        (rows - 1 - int(i) / columns) * cell + (cell - small.Height) / 2);
  }
  sheet.SavePng(path);
}

}  // namespace

int main(int count, char** arguments) {
  // No arguments means the two standard sheets; otherwise at least one cell must follow the file,
  // the size and the columns.
  if (count != 1 && count < 5) {
    std::fputs("vexmoor-sheet [FILE.png CELL COLUMNS PARTS@CLIP:TIME:TURN:TILT ...]\n", stderr);
    return 1;
  }
  // The text is a view and need not end in a zero, so its length is passed along.
  Log::Sink = [](Log::Level, std::string_view text) { std::printf("%.*s\n", int(text.size()), text.data()); };
  RegisterPlatformComponents();
  // The window's size doesn't limit the pictures, as the figures are drawn into textures of their
  // own.
  if (!Window::Open({"Sheet", 64, 64, true})) return 1;
  if (count == 1) {
    const std::string folder = "tools/art/sheets";
    std::filesystem::create_directories(folder);
    SaveAnimals(folder + "/animals.png");
    SavePictures(folder + "/items.png",
                 {"items", "ui/store/storeIconAvatarAtlas", "ui/store/storeIconHatAtlas",
                  "ui/store/storeIconGlassesAtlas", "ui/store/storeIconChestAtlas",
                  "ui/store/storeIconFeetAtlas", "ui/store/storeIconOtherAtlas", "ui/store/powerupiconsAtlas",
                  "ui/playerinfo/playericons", "ui/crownpath", "ui/league", "ui/map", "ui", "fx"});
    Engine::Reset();
    Window::Close();
    return 0;
  }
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
      // Fields may be left out from the end, and an empty clip keeps the default: "@:0.5" is
      // MenuIdle at 0.5. An empty number reads as 0.
      if (!how.empty() && !how[0].empty()) view.Clip = how[0];
      if (how.size() > 1) view.Time = std::strtof(how[1].c_str(), nullptr);
      if (how.size() > 2) view.Turn = std::strtof(how[2].c_str(), nullptr);
      if (how.size() > 3) view.Tilt = std::strtof(how[3].c_str(), nullptr);
    }
    // The line grows with the cell to look equally wide: about 2.3 texels at 300, but never below
    // 1.
    view.Line = std::max(float(size) / 130, 1.0f);
    // A slash tells parts from a whole model, so a model shown alone must lie directly in Models.
    const bool isAlone = halves[0].find('/') == std::string::npos;
    const Picture cell =
        isAlone ? Stage::ShowModel(halves[0], view) : Stage::Show(Split(halves[0], ','), view);
    // With 6 cells of 300 in 4 columns, the last one, i = 5, lands at left 300 and bottom 0.
    Lay(sheet, cell, i % columns * size, (rows - 1 - i / columns) * size);
  }
  sheet.SavePng(arguments[1]);
  Engine::Reset();
  Window::Close();
}
