// Everything that screens are made of, on one: build/release/vexmoor-gallery shows it in a window.
//
// With --check it plays through the scene without a screen and holds its pictures against those in
// samples/gallery/pictures; with --save it writes these anew. Look at them before you commit them, and at
// those of other screens: --save 2400x1080 /tmp/long.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "describe/Json.h"
#include "platform/device/Files.h"
#include "platform/device/Log.h"
#include "platform/device/Screen.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/input/Input.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Engine.h"
#include "platform/loop/Window.h"
#include "platform/values/Random.h"
#include "samples/gallery/Gallery.h"
#include "scenes/GameStart.h"
#include "utils/Sequencer.h"

namespace {
using namespace nimbrel::vexmoor;
namespace describe = nimbrel::describe;

const std::filesystem::path folder = "samples/gallery";
std::filesystem::path pictures = folder / "pictures";

std::string ReadFile(const std::filesystem::path& path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}

// Lays the gallery's own files over those of the game; texts are joined.
void ProvideFiles() {
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder / "data")) {
    if (!entry.is_regular_file()) continue;
    const std::string path = entry.path().lexically_relative(folder / "data").generic_string();
    std::string text = ReadFile(entry.path());
    const auto own = Resources::ReadText(path);
    if (own && path.starts_with("texts/") && text.starts_with('{')) {
      describe::Json joined = describe::ParseJson(*own);
      joined.merge_patch(describe::ParseJson(text));
      text = joined.dump();
    }
    Resources::Provide(path, std::move(text));
  }
}

// Only the last frame is drawn.
void RunFor(double seconds) {
  Engine::Draw = [] { Drawing::Next().Clear(); };
  for (double left = seconds; left > 1.0 / 32 + 1e-9; left -= 1.0 / 32) Engine::Tick(1.0 / 32);
  Engine::Draw = nullptr;
  Window::Frame(1.0 / 32);
}

Vector2 PlaceOf(const char* name) {
  return Vector2(Node::FindByName(name)->Position());
}

// Plays through the scene; false when a picture has changed.
bool CheckPictures(bool saves) {
  bool isGood = true;
  const auto look = [&](const std::string& name) {
    const Picture picture = Drawing::Capture();
    const std::filesystem::path path = pictures / (name + ".png");
    if (saves) {
      std::filesystem::create_directories(path.parent_path());
      picture.SavePng(path.string());
      return;
    }
    const auto known = Picture::Decode(ReadFile(path));
    const double difference = known ? picture.DifferenceFrom(*known) : 1;
    if (difference < 0.01) return;
    isGood = false;
    const std::string now = (std::filesystem::temp_directory_path() / ("gallery-" + name + ".png")).string();
    picture.SavePng(now);
    std::printf("%s: %.1f%% differs, see %s\n", path.c_str(), difference * 100, now.c_str());
  };
  Random::Seed(1);
  RunFor(3);
  look("menu");

  Input::Down(PlaceOf("Duo"));
  RunFor(0.25);
  Input::Up(PlaceOf("Duo"));
  const Vector2 list = PlaceOf("View");
  Input::Down(list, 1);
  for (int i = 1; i <= 10; ++i) {
    Input::Move(list + Vector2(0, 40 * i), 1);
    RunFor(1.0 / 32);
  }
  Input::Up(list + Vector2(0, 400), 1);
  Input::Tap(PlaceOf("Language"));
  RunFor(0.1);
  Input::Tap(PlaceOf("Play"));
  RunFor(0.5);
  look("cheer");

  Input::Tap(PlaceOf("Dialogue"));
  RunFor(3.5);
  look("dialogue");
  return isGood;
}

}  // namespace

int main(int count, char** arguments) {
  const std::string mode = count > 1 ? arguments[1] : "";
  if (!std::filesystem::exists(folder)) {
    std::fputs("Run this from the root of the project.\n", stderr);
    return 1;
  }
  int errors = 0;
  if (!mode.empty()) {
    setenv("ALSOFT_DRIVERS", "null", 0);
    Log::Sink = [&](Log::Level level, std::string_view text) {
      if (level != Log::Level::Info) ++errors;
      std::printf("%.*s\n", int(text.size()), text.data());
    };
  }
  // Pictures depend on nothing that an earlier run has chosen.
  if (!mode.empty()) {
    const auto fresh = std::filesystem::temp_directory_path() / ("gallery-" + std::to_string(getpid()));
    Files::SetFolder(fresh.string());
  }
  ProvideFiles();
  RegisterComponent<Gallery>("Gallery");
  int width = mode.empty() ? 1280 : 960, height = mode.empty() ? 720 : 540;
  if (count > 3 && std::sscanf(arguments[2], "%dx%d", &width, &height) == 2) pictures = arguments[3];
  if (!Window::Open({"Vexmoor gallery", width, height, !mode.empty()})) return 1;
  scenes::StartGame([] { Scenes::Load("gallery", LoadMode::Single); });
  bool isGood = true;
  if (mode.empty()) {
    Window::Run();
  } else {
    isGood = CheckPictures(mode == "--save");
  }
  Engine::Reset();
  Window::Close();
  if (!mode.empty()) std::filesystem::remove_all(Files::Folder());
  return isGood && errors == 0 ? 0 : 1;
}
