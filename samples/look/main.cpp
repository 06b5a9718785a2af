// Shows any scene or template by itself, with the made-up data of the files beside this one (Example.h).
//
// With --check it opens every scene for a moment, without a screen; error lines and exceptions fail it.
#include <stb_image_write.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <glm/common.hpp>
#include <glm/exponential.hpp>
#include <glm/mat3x3.hpp>
#include <optional>
#include <string>

#include "describe/Json.h"
#include "model/Storage.h"
#include "model/VexRemoteConfig.h"
#include "platform/device/Files.h"
#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/device/Screen.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/draw/Particles.h"
#include "platform/draw/Renderer.h"
#include "platform/input/Input.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Engine.h"
#include "platform/loop/Window.h"
#include "platform/objects/Routine.h"
#include "platform/text/TextBlock.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Layout.h"
#include "platform/ui/Localisation.h"
#include "samples/look/Example.h"
#include "scenes/GameStart.h"
#include "ui/VornButton.h"

namespace {
using namespace nimbrel::platform;
using nimbrel::vexmoor::look::Example;
using nimbrel::vexmoor::ui::VornButton;

constexpr const char* usage =
    "scripts/look SCENE [WIDTHxHEIGHT] [in:LANGUAGE] [as:EYES] [with:KEY=VALUE] [PICTURE.png] [STEP ...]\n"
    "\n"
    "  SCENE    a scene of data/scenes, SCENE/EXAMPLE for special data, or a template of data/templates; a "
    "part of a name lists those that have it\n"
    "  PICTURE  (.png or .jpg) is written in the place of a window; without a size it shows 20:9, 4:3 and "
    "16:9 at half "
    "size\n"
    "  EYES     protanopia or deuteranopia: the picture as eyes see it that don't tell red from green\n"
    "  KEY      one of data/remoteValues.json: with:gacha_enabled=false\n"
    "  STEP     a number lets so many seconds pass (3 at first, 1 after a tap), tap:Play taps an object\n"
    "\n"
    "  scripts/look shop /tmp/shop.png\n"
    "  scripts/look shop/sale 2400x1080 in:Arabic /tmp/sale.png 2 tap:Offers/Buy 0.5\n"
    "  scripts/look Match/Effects/Revive 960x540 /tmp/revive.png 0.5\n";

// A power of two, so a double holds it exactly and taking it away again and again adds no error of
// its own.
constexpr double frame = 1.0 / 32;

struct Wish {
  std::string Name;
  int Width = 0, Height = 0;
  std::string Language, Eyes, PictureFile;
  std::vector<std::string> Steps;
  std::vector<std::pair<std::string, std::string>> RemoteValues;
};

// Gives nothing if the name is missing or an argument fits no form, and main then prints the
// usage. A second size, language, kind of eyes or picture replaces the first, while steps and
// remote values add up in their order.
std::optional<Wish> ReadArguments(int count, char** arguments) {
  if (count < 2) return std::nullopt;
  Wish wish;
  wish.Name = arguments[1];
  for (int i = 2; i < count; ++i) {
    const std::string one = arguments[i];
    int width = 0, height = 0, end = 0;
    double seconds = 0;
    // %n tells how many characters were read. Only an argument used up to its end is a size:
    // 2400x1080 is one, 2400x1080a isn't and ends as an unknown argument.
    if (std::sscanf(one.c_str(), "%dx%d%n", &width, &height, &end) == 2 && end == int(one.size())) {
      wish.Width = width;
      wish.Height = height;
      continue;
    }
    if (one.starts_with("in:")) {
      wish.Language = one.substr(3);
    } else if (const auto equals = one.find('='); one.starts_with("with:") && equals != one.npos) {
      // Cut at the first equals sign, so the value may have more of them. In
      // with:gacha_enabled=false the sign is at 18, and the key is the 13 characters from 5 on.
      wish.RemoteValues.emplace_back(one.substr(5, equals - 5), one.substr(equals + 1));
    } else if (one == "as:protanopia" || one == "as:deuteranopia") {
      wish.Eyes = one.substr(3);
    } else if (one.ends_with(".png") || one.ends_with(".jpg")) {
      wish.PictureFile = one;
    } else if (one.starts_with("tap:") ||
               (std::sscanf(one.c_str(), "%lf%n", &seconds, &end) == 1 && end == int(one.size()))) {
      wish.Steps.push_back(one);
    } else {
      return std::nullopt;
    }
  }
  return wish;
}

// Only the last frames are drawn: some things are made ready once they have been seen.
void RunFor(double seconds) {
  Engine::Draw = [] { Drawing::Next().Clear(); };
  // Leaves two frames for the window: 0.5 seconds are 16 frames, 14 ticked here and 2 drawn below.
  // Even 0 seconds draw two. The tiny addition keeps a rounding error from making one tick more.
  for (double left = seconds; left > 2 * frame + 1e-9; left -= frame) Engine::Tick(frame);
  Engine::Draw = nullptr;
  Window::Frame(frame);
  Window::Frame(frame);
}

// An effect is over soon.
Routine PlayAgain(std::vector<ParticleSystem*> bursts) {
  // The list is taken by value because a coroutine lives on after the call that started it, and a
  // reference to the caller's list would dangle.
  while (true) {
    co_await Seconds(2);
    for (ParticleSystem* burst : bursts) burst->Play();
  }
}

// A template has no scene: one of the interface gets a canvas, and one of the world stands before the camera.
void ShowTemplate(const std::string& path) {
  const Node* original = SceneFiles::Template(path);
  if (!original) return;
  Node* parent = nullptr;
  if (original->Rect && !original->GetBelow<Canvas>(true)) {
    parent = &Node::Make("Canvas");
    parent->Add<Canvas>();
  }
  // The template itself stays untouched; what is shown, switched on and turned is a copy.
  Node& shown = original->Copy(parent);
  shown.SetActive(true);
  if (const auto bursts = shown.GetAllBelow<ParticleSystem>(); !original->Rect && !bursts.empty()) {
    Camera::Main()->OrthographicSize = 3;
    bursts.front()->Run(PlayAgain(bursts));
  }
  // Anything with a sprite stays as it is; only models made of meshes alone are turned and get a
  // camera of their own.
  if (original->GetBelow<SpriteRenderer>(true)) return;
  // Models look along the z axis, like the camera.
  if (original->Rect || !original->GetBelow<MeshRenderer>(true)) return;
  // Half a turn about the upright axis, or the camera would see the model's back.
  shown.Rotation = FromEuler(Vector3(0, 180, 0));
  Camera::Main()->Background = Color(0.35f, 0.4f, 0.5f, 1);
  Camera::Main()->OrthographicSize = 1.6f;
  Camera::Main()->Owner().SetPosition(Vector3(0, 1.2f, -50));
}

// Tells a template whose own name has slashes, such as Match/Effects/Revive, from an example like
// shop/sale, which has no file.
bool Exists(const std::string& name) {
  return Resources::ReadText("scenes/" + name + ".json") ||
         Resources::ReadText("templates/" + name + ".json");
}

// Scenes, examples and templates whose name has this in it, in any case of letters.
std::vector<std::string> Find(const std::string& part) {
  std::vector<std::string> names;
  const auto add = [&](const std::string& name) {
    const auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    // An empty part is found in every name, so it lists them all. The letters are compared as
    // unsigned char, since tolower isn't defined for negative values.
    if (std::search(name.begin(), name.end(), part.begin(), part.end(), isSame) != name.end())
      names.push_back(name);
  };
  for (const Example& example : Example::All()) add(example.Name);
  for (const char* folder : {"scenes", "templates"}) {
    const std::filesystem::path root = std::filesystem::path(Resources::Folder()) / folder;
    for (const auto& file : std::filesystem::recursive_directory_iterator(root)) {
      if (file.is_regular_file())
        add(file.path().lexically_relative(root).replace_extension().generic_string());
    }
  }
  std::ranges::sort(names);
  // An example may have the name of its scene and would be listed twice. unique only drops
  // neighbours, so the names must be sorted first.
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

// The order matters: the game starts, the account gets its defaults, Prepare changes them, the
// scene is loaded, and Arrange works on what is then there.
void Open(const std::string& name) {
  const auto& examples = Example::All();
  const auto example = std::ranges::find(examples, name, &Example::Name);
  // An example named like a file belongs to that scene or template, and the name is used whole.
  // Otherwise the part after the last slash is the example's: maptips/first opens maptips. A name
  // without a slash stays whole, too.
  const bool isSpecial = example != examples.end() && !Exists(name);
  const std::string shown = isSpecial ? name.substr(0, name.rfind('/')) : name;
  // Screens as players have them: with the remote values that the game ships with.
  nimbrel::vexmoor::scenes::StartGame([] {});
  Engine::Tick(frame);
  // A new player's menu would go straight into the first match.
  using nimbrel::vexmoor::model::OnboardingState;
  nimbrel::vexmoor::model::Storage::Instance().PlayerAccount->GamesPlayed.Set(
      OnboardingState::GamesOfOnboarding);
  // After the defaults, so that an example can replace them, as Gather does with the number of
  // games played.
  if (example != examples.end() && example->Prepare) example->Prepare();
  if (Resources::ReadText("scenes/" + shown + ".json")) {
    Scenes::Load(shown, LoadMode::Single);
    Engine::Tick(frame);
  } else {
    ShowTemplate(shown);
  }
  if (example != examples.end() && example->Arrange) example->Arrange();
}

void Tap(const std::string& path) {
  const Node* node = Node::FindByName(path);
  // Logged as an error, which main counts, so a wrong path in a tap step makes the program end
  // with 1.
  if (!node) return Log::Error("There is no {0} to tap", path);
  const Vector3 middle = node->ToWorld(Vector3(node->RectMin() + node->Size() / 2.0f, 0));
  const Canvas* canvas = nullptr;
  for (const Node* one = node; one; one = one->Parent()) {
    // Goes on to the top, so the outermost canvas is the one that counts. Its camera turns the
    // place in the world into one on the screen; without a camera the two are taken to be the
    // same.
    if (const Canvas* found = one->Get<Canvas>()) canvas = found;
  }
  const Camera* camera = canvas ? canvas->RenderCamera.Get() : nullptr;
  Input::Tap(Vector2(camera ? camera->ToScreen(middle) : middle));
}

// A tap gets 1 second to show its effect unless a number follows it. "2 tap:Offers/Buy 0.5" runs 2
// seconds, taps and runs 0.5; "tap:A tap:B" runs 3, taps, runs 1, taps and runs 1.
void Play(const std::vector<std::string>& steps) {
  if (steps.empty() || steps.front().starts_with("tap:")) RunFor(3);
  for (std::size_t i = 0; i < steps.size(); ++i) {
    if (!steps[i].starts_with("tap:")) {
      RunFor(std::atof(steps[i].c_str()));
      continue;
    }
    Tap(steps[i].substr(4));
    if (i + 1 == steps.size() || steps[i + 1].starts_with("tap:")) RunFor(1);
  }
}

// Has to come before Open, so that the game starts with these values. An example that sets the
// same key in Prepare comes later and wins.
void UseRemoteValues(const Wish& wish) {
  for (const auto& [key, value] : wish.RemoteValues) nimbrel::vexmoor::look::SetRemoteValue(key, value);
}

std::optional<Picture> Draw(const Wish& wish, int width, int height) {
  if (!Window::Open({"Vexmoor", width, height, true})) return std::nullopt;
  UseRemoteValues(wish);
  Open(wish.Name);
  Play(wish.Steps);
  Picture picture = Drawing::Capture();
  // The picture is taken by now. The engine and window are given up so that the next size starts
  // afresh, as SavePicture draws up to three in a row.
  Engine::Reset();
  Window::Close();
  return picture;
}

// Lays a picture into another one at half its size, from its upper left corner.
void PlaceHalved(const Picture& picture, Picture& sheet, int left, int top) {
  for (int y = 0; y < picture.Height / 2; ++y) {
    for (int x = 0; x < picture.Width / 2; ++x) {
      Color sum(0);
      for (const auto& [right, up] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 1}}) {
        sum += picture.At(2 * x + right, 2 * y + up).ToColor();
      }
      // Rows count from the bottom, while top counts from the upper edge. In a sheet 1080 high, a
      // halved picture of 540 rows begins at row 540 for top 0 and at row 0 for top 540.
      sheet.At(left + x, sheet.Height - top - picture.Height / 2 + y) = Texel::Of(sum / 4.0f);
    }
  }
}

// After Machado, Oliveira and Fernandes (2009), for eyes without one kind of cones.
void SeeWith(const std::string& eyes, Picture& picture) {
  // glm takes the numbers column by column, so the red that is seen comes from the first, fourth
  // and seventh. Those add up to 1, as in the other rows, which leaves white and greys as they
  // are.
  const glm::mat3 protanopia(0.152286f, 0.114503f, -0.003882f, 1.052583f, 0.786281f, -0.048116f, -0.204868f,
                             0.099216f, 1.051998f);
  const glm::mat3 deuteranopia(0.367322f, 0.280085f, -0.011820f, 0.860646f, 0.672501f, 0.042940f, -0.227968f,
                               0.047413f, 0.968881f);
  const glm::mat3& seen = eyes == "protanopia" ? protanopia : deuteranopia;
  for (int y = 0; y < picture.Height; ++y) {
    for (int x = 0; x < picture.Width; ++x) {
      const Color color = picture.At(x, y).ToColor();
      // The matrix is meant for light, not for stored colours, so the power of 2.2 undoes their
      // curve and its inverse brings it back. The clamp comes before that: negative factors can
      // give a value below 0, which has no such root.
      const Vector3 light = seen * glm::pow(Vector3(color), Vector3(2.2f));
      picture.At(x, y) =
          Texel::Of(Color(glm::pow(glm::clamp(light, 0.0f, 1.0f), Vector3(1 / 2.2f)), color.a));
    }
  }
}

// As a photograph it takes a tenth of the room.
bool Save(const Picture& picture, const std::string& path) {
  if (path.ends_with(".png")) return picture.SavePng(path);
  std::vector<Texel> rows;
  // The JPEG writer wants the upper row first, and the picture has its lowest row first.
  for (int y = picture.Height - 1; y >= 0; --y)
    rows.insert(rows.end(), &picture.At(0, y), &picture.At(0, y) + picture.Width);
  constexpr int Quality = 85;
  return stbi_write_jpg(path.c_str(), picture.Width, picture.Height, 4, rows.data(), Quality) != 0;
}

bool SavePicture(const Wish& wish) {
  std::optional<Picture> picture;
  if (wish.Width > 0) {
    picture = Draw(wish, wish.Width, wish.Height);
  } else {
    // Without a size, the halves share one sheet: 1200x540 at the upper left, 720x540 beside it,
    // which ends at 1920, and 960x540 below. The lower right stays dark grey.
    picture = Picture(1920, 1080, {40, 40, 40, 255});
    struct Shape {
      int Width, Left, Top;
    };
    for (const Shape& shape : {Shape{2400, 0, 0}, Shape{1440, 1200, 0}, Shape{1920, 0, 540}}) {
      const auto one = Draw(wish, shape.Width, 1080);
      if (!one) return false;
      PlaceHalved(*one, *picture, shape.Left, shape.Top);
    }
  }
  // Done once on the finished sheet, whatever the number of pictures in it.
  if (picture && !wish.Eyes.empty()) SeeWith(wish.Eyes, *picture);
  return picture && Save(*picture, wish.PictureFile);
}

// Whether the letters of a text have room without becoming too small for a phone. Names of players may end in
// an ellipsis.
bool Fits(const Label& label) {
  constexpr float smallest = 28;
  const auto* const rich = dynamic_cast<const RichLabel*>(&label);
  if (label.Text.empty() || (rich && !rich->ReadsTags)) return true;
  // A text that may shrink is tried at its smallest size, but not below 28: a minimum of 20 is
  // tried at 28, one of 36 at 36. A fixed size is tried as it is, so a fixed 24 fails below,
  // however much room there is.
  const float size = label.MinFontSize > 0 ? std::max(label.MinFontSize, smallest) : label.FontSize;
  const Vector2 room = label.Owner().Size();
  TextBlock block;
  block.Lay({label.Text, rich != nullptr,
             label.Material && label.Material->Font ? label.Material->Font : Font::Default(), size,
             label.MinFontSize > 0 ? size : 0, room, label.Wraps, Vector2(0), &label.Pictures});
  const float width = label.Wraps ? block.Size().x : block.WholeWidth();
  return size >= smallest && width <= room.x && block.Size().y <= room.y;
}

// Whether a notch covers a part of the button. What reaches under both is a plane behind a window, and lists
// can be pulled.
bool IsCovered(const VornButton& button) {
  const Canvas* const canvas = Canvas::RootOf(button.Owner());
  if (!canvas || button.Owner().GetInParents<ScrollView>()) return false;
  const auto corners = button.Owner().Corners();
  // True if just one side reaches under a notch. With 240 covered at both ends of 2400, a button
  // from 200 to 500 is covered, and one from 0 to 2400 isn't.
  return (canvas->ToScreen(corners[0]).x < Screen::SafeMin.x) !=
         (canvas->ToScreen(corners[2]).x > Screen::SafeMax.x);
}

// Four processes share the scenes.
constexpr int parts = 4;

// Makes the others; gives each its number, 0 to the first.
int Split() {
  for (int part = 1; part < parts; ++part) {
    // A child leaves the loop at once, or it would make children of its own. Only the first
    // process goes on to make parts 1 to 3.
    if (fork() == 0) return part;
  }
  return 0;
}

// The first waits for the others. Whether all of them were content.
bool Join() {
  bool isDone = true;
  // Goes on after a failure, so that no child is left behind. The status is 0 only for a child
  // that ended by itself with 0, so a crash counts, too.
  for (int status = 0; wait(&status) > 0;) isDone = isDone && status == 0;
  return isDone;
}

void Check(int part) {
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(Resources::Folder() + "/scenes")) {
    if (file.path().stem() != "order") names.push_back(file.path().stem().string());
  }
  for (const Example& example : Example::All()) {
    // An example without a slash has the name of its scene, which is in the list already, and Open
    // uses the example for it.
    if (example.Name.find('/') != std::string::npos) names.push_back(example.Name);
  }
  // Each process makes this list for itself, and folders are read in no fixed order. Without the
  // same order everywhere, some scenes would be checked twice and others not at all.
  std::ranges::sort(names);
  // What notches leave of this phone is as wide as the narrower ones.
  Screen::CoveredEdges = [] { return Screen::Insets{{240, 0}, {240, 0}}; };
  Screen::Resize({2400, 1080});
  // Every fourth name from its own number on: part 1 takes 1, 5, 9 and so on.
  for (std::size_t i = part; i < names.size(); i += parts) {
    const std::string& name = names[i];
    // What lies over a match has rules of its own.
    const bool isMatch = name.starts_with("ingame");
    for (const std::string_view language : {"Arabic", "English"}) {
      if (isMatch && language == "Arabic") continue;
      std::printf("%s in %s\n", name.c_str(), language.data());
      // Written out at once, so that the name can be read even if the scene brings the process
      // down.
      std::fflush(stdout);
      Localisation::SetLanguage(language);
      Open(name);
      // One second of game time, for the layout and the first routines to settle before anything
      // is measured.
      for (int i = 0; i < 32; ++i) Engine::Tick(frame);
      for (const Label* label : Node::FindComponents<Label>()) {
        if (isMatch || !Canvas::RootOf(label->Owner()) || Fits(*label)) continue;
        Log::Error("There is no room for {0} \"{1}\"", label->Owner().Path(), label->Text);
      }
      for (const VornButton* button : Node::FindComponents<VornButton>()) {
        if (IsCovered(*button)) Log::Error("A notch covers {0}", button->Owner().Path());
      }
      Engine::Reset();
    }
  }
}

}  // namespace

// The value is read as JSON: false is a boolean, and a text needs its own quotes. Without a file
// the values start as an empty object. Forget comes last, so that the config reads the new text
// and doesn't keep what it read before.
void nimbrel::vexmoor::look::SetRemoteValue(const std::string& key, const std::string& value) {
  auto values = nimbrel::describe::ParseJson(Resources::ReadText("remoteValues.json").value_or("{}"));
  values[key] = nimbrel::describe::ParseJson(value);
  Resources::Provide("remoteValues.json", values.dump());
  model::VexRemoteConfig::Forget();
}

int main(int count, char** arguments) {
  const std::optional<Wish> wish = ReadArguments(count, arguments);
  if (!wish) {
    std::fputs(usage, stderr);
    return 1;
  }
  const bool isCheck = wish->Name == "--check";
  const std::vector<std::string> known = isCheck ? std::vector{wish->Name} : Find(wish->Name);
  // Only a whole name is opened. A part of one prints the names that have it and ends with 1.
  if (std::ranges::find(known, wish->Name) == known.end()) {
    std::printf("There is no %s.%s\n", wish->Name.c_str(), known.empty() ? "" : " There is");
    for (const std::string& name : known) std::printf("  %s\n", name.c_str());
    return 1;
  }
  // Before the folder is chosen below: its name has the process number in it, so each part stores
  // its files apart from the others.
  const int part = isCheck ? Split() : 0;
  int errors = 0;
  Log::Sink = [&](Log::Level level, std::string_view text) {
    // Screens ask the servers, and there are none here.
    const bool isRequest = text.find("while social socket is null") != text.npos ||
                           text.find("nothing to send a secure request with") != text.npos ||
                           text.find("NetworkSocial:Network error") != text.npos;
    // Warnings count as errors, too; what fails only for want of a server doesn't.
    const bool isError = level != Log::Level::Info && !isRequest;
    if (isError) ++errors;
    std::printf("%s%.*s\n", isError ? "ERROR " : "", int(text.size()), text.data());
  };
  // What the player has stored stays as it is.
  const std::filesystem::path own =
      std::filesystem::temp_directory_path() / ("vexmoor-look-" + std::to_string(getpid()));
  // A process that had the same number may have left its folder behind.
  std::filesystem::remove_all(own);
  Files::SetFolder(own.string());
  // Kept on the device, and so for all pictures.
  if (!wish->Language.empty()) Localisation::SetLanguage(wish->Language);

  // Nobody listens to a picture.
  if (isCheck || !wish->PictureFile.empty()) setenv("ALSOFT_DRIVERS", "null", 0);
  bool isDone = true;
  if (isCheck) {
    Check(part);
  } else if (!wish->PictureFile.empty()) {
    isDone = SavePicture(*wish);
  } else {
    isDone = Window::Open(
        {"Vexmoor: " + wish->Name, wish->Width ? wish->Width : 1280, wish->Height ? wish->Height : 720});
    if (isDone) {
      UseRemoteValues(*wish);
      Open(wish->Name);
      Play(wish->Steps);
      Window::Run();
    }
  }
  // While the log still counts, so that errors on the way out fail the run as well.
  Engine::Reset();
  Window::Close();
  Log::Sink = nullptr;
  std::filesystem::remove_all(own);
  // Only the first process has children to wait for. Theirs are separate error counts, which reach
  // it as exit codes.
  if (isCheck && part == 0) isDone = Join();
  return isDone && errors == 0 ? 0 : 1;
}
