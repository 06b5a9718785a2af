#include <fmt/format.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <memory>
#include <thread>

#include "core/Files.h"
#include "platform/audio/Audio.h"
#include "support/Paths.h"
#include "support/Process.h"

namespace nimbrel::vexmoor {
namespace {

using platform::AudioClip;
using tests::Process;
using Steady = std::chrono::steady_clock;

// The program as players have it. It is touched on its screen and heard from its loudspeaker; nothing else
// leads to it.
class ProgramTest : public testing::Test {
 protected:
  static constexpr int Rate = 44100;

  ProgramTest() {
    std::filesystem::remove_all(_folder);
    std::filesystem::create_directories(_folder);
    std::ofstream(_folder + "/sound.conf")
        << "[general]\nfrequency=" << Rate << "\nchannels=stereo\nsample-type=int16\n[wave]\nfile=" << _folder
        << "/sound.wav\n";
    // The window's library keeps something until the process ends.
    std::ofstream(_folder + "/leaks.conf") << "leak:libdbus\n";
  }
  ~ProgramTest() override { std::filesystem::remove_all(_folder); }

  std::string Read(const std::string& file) const {
    return std::filesystem::exists(_folder + "/" + file) ? core::ReadFile(_folder + "/" + file) : "";
  }
  bool HasSaid(const std::string& text) const { return Read("game.txt").find(text) != std::string::npos; }

  // Real seconds, of which a busy machine needs many. `act` comes about once a second.
  template <class Done, class Act>
  static bool WaitUntil(int seconds, const Done& isDone, const Act& act) {
    for (const auto end = Steady::now() + std::chrono::seconds(seconds); Steady::now() < end;) {
      if (isDone()) return true;
      act();
      std::this_thread::sleep_for(std::chrono::seconds(1));
    }
    return isDone();
  }
  void Do(const std::string& actions) const {
    EXPECT_EQ(std::system(("DISPLAY=" + _display + " xdotool " + actions).c_str()), 0);
  }
  // In the middle of the screen, where the buttons are that lead on.
  void Tap(int y) const { Do(fmt::format("mousemove 640 {} mousedown 1 sleep 0.1 mouseup 1", y)); }

  // Every eighth sample is enough to know a sound again.
  static constexpr std::size_t Step = 8;
  template <class At>
  static std::vector<float> Thin(std::size_t count, const At& at) {
    std::vector<float> thinned(count / Step);
    for (std::size_t i = 0; i < thinned.size() * Step; ++i) thinned[i / Step] += at(i);
    return thinned;
  }
  // Whether the last seconds hold that sound, whatever else is heard.
  bool Hears(const std::string& name, int seconds) const {
    const auto clip = AudioClip::Decode(tests::SourceText("data/Sounds/" + name + ".ogg"));
    const std::string file = Read("sound.wav");
    const std::size_t header = file.find("data") + 8;
    if (!clip || file.size() <= header) return false;
    const auto* const samples = reinterpret_cast<const std::int16_t*>(file.data() + header);
    const std::size_t all = (file.size() - header) / 4;
    const std::size_t begin = all - std::min<std::size_t>(all, seconds * Rate);
    const auto heard = Thin(
        all - begin, [&](std::size_t i) { return samples[2 * (begin + i)] + samples[2 * (begin + i) + 1]; });
    const std::vector<std::int16_t> sound = clip->ReadSamples();
    const auto wanted = Thin(sound.size(), [&](std::size_t i) { return sound[i]; });
    float best = 0;
    for (std::size_t from = 0; from + wanted.size() <= heard.size(); ++from) {
      float both = 0, mine = 0, others = 1;
      for (std::size_t i = 0; i < wanted.size(); ++i) {
        both += heard[from + i] * wanted[i];
        mine += wanted[i] * wanted[i];
        others += heard[from + i] * heard[from + i];
      }
      best = std::max(best, both / std::sqrt(mine * others));
    }
    return best > 0.4f;
  }

  const std::string _folder = testing::TempDir() + "vexmoor-program-" + std::to_string(getpid());
  const std::string _program =
      std::filesystem::read_symlink("/proc/self/exe").parent_path().string() + "/vexmoor-play";
  std::string _display;
};

// Elsewhere it would start servers of its own and trust nobody else's; and nobody finds those at 0.0.0.0.
TEST_F(ProgramTest, SaysWhatIsMissingForAnAddress) {
  for (const auto& [address, said] :
       {std::pair<std::string, std::string>("192.0.2.1",
                                            "put the certificate.pem of its servers into " + _folder),
        {"0.0.0.0", "hostname -I"}}) {
    Process game({"env", "-C", _folder, "XDG_DATA_HOME=" + _folder, _program, "--address", address},
                 _folder + "/game.txt");
    ASSERT_TRUE(WaitUntil(
        60, [&] { return game.HasEnded(); }, [] {}));
    EXPECT_FALSE(game.IsContent());
    EXPECT_TRUE(HasSaid(said)) << Read("game.txt");
  }
}

// Other servers are there first, and end before the game needs them. The crowns fill a bar after the match,
// which only remote values bring. In the end the key "Back" closes the game, and only in the menu.
TEST_F(ProgramTest, LeadsFromTheFirstStartThroughAMatchToTheMenu) {
  Process screen({"sh", "-c", "exec Xvfb -displayfd 1 -screen 0 1280x720x24 -nolisten tcp 2>/dev/null"},
                 _folder + "/display.txt");
  ASSERT_TRUE(WaitUntil(
      60, [&] { return Read("display.txt").ends_with('\n'); }, [] {}));
  _display = ":" + std::to_string(std::atoi(Read("display.txt").c_str()));

  const int id = getpid();
  std::filesystem::create_directory_symlink(tests::SourcePath("data"), _folder + "/data");
  const std::string address = fmt::format("127.{}.{}.{}", 90 + id / 65536 % 60, id / 256 % 256, id % 254 + 1);
  auto others =
      std::make_unique<Process>(std::vector<std::string>{"env", "-C", _folder, "XDG_DATA_HOME=" + _folder,
                                                         _program, "--serve", "--address", address},
                                _folder + "/others.txt");
  ASSERT_TRUE(WaitUntil(
      60, [&] { return Read("others.txt").starts_with("Serving"); }, [] {}))
      << Read("others.txt");
  Process game(
      {"env", "-C", _folder, "DISPLAY=" + _display, "SDL_VIDEODRIVER=x11", "XDG_DATA_HOME=" + _folder,
       "ALSOFT_DRIVERS=wave", "ALSOFT_CONF=" + _folder + "/sound.conf", "no_proxy=*",
       "LSAN_OPTIONS=suppressions=" + _folder + "/leaks.conf", _program, "--seed", "0", "--address", address},
      _folder + "/game.txt");
  ASSERT_TRUE(WaitUntil(
      60, [&] { return !Read("sound.wav").empty(); }, [] {}))
      << Read("game.txt");
  others.reset();
  const auto await = [&](const char* said, int seconds, const auto& act) {
    return WaitUntil(
               seconds, [&] { return HasSaid(said) || game.HasEnded(); }, act) &&
           HasSaid(said);
  };
  ASSERT_TRUE(await(" is new", 120, [&] { Tap(532); })) << Read("game.txt");
  ASSERT_TRUE(await("phase 3", 120, [] {})) << Read("game.txt");
  // The left thumb leads into the sea, or the storm comes.
  int steps = 0;
  ASSERT_TRUE(await("Game over for us!", 500, [&] {
    Do(fmt::format("mouseup 1 mousemove 200 500 mousedown 1 mousemove {} 640",
                   ++steps % 40 < 20 ? 200 : 300));
  })) << Read("game.txt");
  Do("mouseup 1");
  const auto hearsCrowns = [&] { return Hears("Menu/bar-fill-1", 12) || Hears("Menu/bar-fill-2", 12); };
  EXPECT_FALSE(hearsCrowns());
  EXPECT_TRUE(WaitUntil(60, hearsCrowns, [&] { Tap(640); }));
  EXPECT_TRUE(WaitUntil(
      60, [&] { return game.HasEnded(); }, [&] { Do("key Escape"); }));
  EXPECT_TRUE(game.IsContent()) << Read("game.txt");
}

}  // namespace
}  // namespace nimbrel::vexmoor
