/*
 * Checks that what is stored on the device outlasts a restart, and that sounds are as loud, and on
 * the side, as their place demands. The storage tests write through Preferences, ProtectedStore,
 * Files or Device, call Restart and read the values back, so these have to come from the data
 * folder. The sound tests load a beep of half a second and either step the engine's time or look
 * at the samples that Audio::Mix returns. Errors expected on the way are collected with
 * TakeErrors.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <cstdlib>
#include <fstream>

#include "platform/audio/Audio.h"
#include "platform/device/Device.h"
#include "platform/device/Preferences.h"
#include "platform/draw/Camera.h"
#include "support/EngineTest.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::platform;
using testing::ElementsAre;
using testing::HasSubstr;

class DeviceTest : public nimbrel::tests::EngineTest {
 protected:
  // Everything that lies in the data folder.
  std::string AllBytes() {
    std::string all;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(DataFolder)) {
      std::ifstream file(entry.path(), std::ios::binary);
      all.append(std::istreambuf_iterator<char>(file), {});
    }
    return all;
  }
  static void Restart() { Engine::Reset(); }
};

TEST_F(DeviceTest, PreferencesStay) {
  Preferences::SetInt("games", 7);
  Preferences::SetInt("zero", 0);
  Preferences::SetString("name", "M\u00E9");
  // A value stored as a string isn't turned into a number: the given default comes back.
  EXPECT_EQ(Preferences::GetInt("name", 5), 5);
  // Save isn't called before this restart, unlike further down: the values must outlast it after a
  // pause alone.
  Engine::Pause(true);
  Restart();
  EXPECT_EQ(Preferences::GetInt("games"), 7);
  EXPECT_TRUE(Preferences::Has("zero"));
  EXPECT_EQ(Preferences::GetString("name"), "M\u00E9");
  Preferences::Delete("games");
  Preferences::Save();
  Restart();
  EXPECT_FALSE(Preferences::Has("games"));
  // JSON cut off in the middle. The defaults must hold again, with a single error to tell of it.
  Files::Write("preferences.json", "{\"name\":");
  Restart();
  EXPECT_EQ(Preferences::GetString("name", "none"), "none");
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("start anew")));
}

TEST_F(DeviceTest, SecretsAreReadableHereOnly) {
  const std::string token = "a-token-nobody-may-see";
  ProtectedStore::Set("authToken", token);
  ProtectedStore::Set("empty", "");
  // Written too, so that the search through the folder's bytes below also covers the file of the
  // preferences.
  Preferences::SetString("name", "Me");
  Preferences::Save();
  Restart();
  EXPECT_EQ(ProtectedStore::Get("authToken"), token);
  EXPECT_EQ(ProtectedStore::Get("other"), "");
  EXPECT_THAT(AllBytes(), testing::Not(HasSubstr("authToken")));
  EXPECT_THAT(AllBytes(), testing::Not(HasSubstr(token)));
  for (const char* name : {"/protected", "/protected.key"}) {
    // The word struct is needed, since a function is named stat as well.
    struct stat file {};
    ASSERT_EQ(stat((DataFolder + name).c_str(), &file), 0);
    // The mask drops the bits for the kind of file; what is left must allow reading and writing to
    // the owner alone.
    EXPECT_EQ(file.st_mode & 0777, 0600u);
  }

  // Changed, cut and replaced files are refused as a whole.
  const std::string good = *Files::Read("protected");
  std::string changed = good;
  // Flips one bit and keeps the length, so the size of the file can't give the change away.
  changed.back() ^= 1;
  for (const std::string& bad : {changed, good.substr(0, 20), std::string()}) {
    Files::Write("protected", bad, true);
    Restart();
    EXPECT_EQ(ProtectedStore::Get("authToken"), "");
    EXPECT_EQ(TakeErrors().size(), 1u);
  }
  // The good file has to be back first. Otherwise the token would be missing after the restart
  // even if DeleteAll did nothing.
  Files::Write("protected", good, true);
  Restart();
  ProtectedStore::DeleteAll();
  Restart();
  EXPECT_EQ(ProtectedStore::Get("authToken"), "");
}

TEST_F(DeviceTest, FilesStayInTheirFolder) {
  EXPECT_TRUE(Files::Write("config/a.json", "{}"));
  EXPECT_EQ(Files::Read("config/../config/a.json"), "{}");
  // The third path goes into a, back out and then one folder too far. The last two name the data
  // folder itself, which must be neither written nor deleted.
  for (const char* path : {"../out", "/tmp/out", "a/../../out", "", "."}) {
    EXPECT_FALSE(Files::Write(path, "x")) << path;
    EXPECT_FALSE(Files::Delete(path)) << path;
  }
  TakeErrors();
  EXPECT_TRUE(Files::Delete("config"));
  EXPECT_FALSE(Files::Exists("config/a.json"));
}

TEST_F(DeviceTest, AFolderInAFilesPlaceIsNoFile) {
  // Folders take the names under which the stores keep their files. Reading one gives nullopt, and
  // the values set below must still be there after the restart.
  for (const char* name : {"preferences.json", "protected", "protected.key", "device-id"}) {
    std::filesystem::create_directories(DataFolder + "/" + name);
    EXPECT_EQ(Files::Read(name), std::nullopt);
  }
  const std::string id = Device::Id();
  Preferences::SetInt("games", 7);
  Preferences::Save();
  ProtectedStore::Set("authToken", "secret");
  Restart();
  EXPECT_EQ(Device::Id(), id);
  EXPECT_EQ(Preferences::GetInt("games"), 7);
  EXPECT_EQ(ProtectedStore::Get("authToken"), "secret");
}

TEST_F(DeviceTest, KnowsItself) {
  const std::string id = Device::Id();
  EXPECT_EQ(id.size(), 32u);
  Restart();
  EXPECT_EQ(Device::Id(), id);
  // Three characters are no whole id, so one of the full 32 must come back instead.
  Files::Write("device-id", id.substr(0, 3));
  EXPECT_EQ(Device::Id().size(), 32u);
  std::vector<std::string> opened;
  // Collects the addresses in place of opening them. Of the three, the web address gets here and
  // the other two leave an error each.
  Device::LinkOpener = [&](const std::string& address) { opened.push_back(address); };
  for (const char* address : {"https://example.org", "file:///etc/passwd", "javascript:alert(1)"})
    Device::OpenLink(address);
  EXPECT_THAT(opened, ElementsAre("https://example.org"));
  EXPECT_EQ(TakeErrors().size(), 2u);
}

// The beep lies with the tests' data, so the resource folder is changed for each test and put back
// afterwards for the suites that follow.
class AudioTest : public nimbrel::tests::EngineTest {
 protected:
  AudioTest() { Resources::SetFolder(nimbrel::tests::SourcePath("tests/data")); }
  ~AudioTest() override { Resources::SetFolder("data"); }
};

// The same with the device's own player at work, whose output goes nowhere here.
TEST_F(AudioTest, SoundsRunWithAndWithoutADevice) {
  // OpenAL Soft reads this when it starts, so it must be set before Audio::Open.
  setenv("ALSOFT_DRIVERS", "null", 1);
  for (const bool withDevice : {false, true}) {
    // In the first round the left side is false and Open isn't called at all; in the second Open
    // has to succeed.
    ASSERT_EQ(withDevice && Audio::Open(), withDevice);
    auto& source = Node::Make("source").Add<AudioSource>();
    source.Play();
    EXPECT_FALSE(source.IsPlaying());
    source.Clip = Resources::Load<AudioClip>("beep");
    ASSERT_TRUE(source.Clip);
    EXPECT_NEAR(source.Clip->Length(), 0.5, 0.01);
    source.Play();
    source.PlayOneShot(source.Clip, 0.5f);
    TickFor(0.4, 0.1);
    EXPECT_TRUE(source.IsPlaying());
    // Four ticks of 0.1 give 0.3 seconds of play. Three more bring it to 0.6, past the clip's 0.5,
    // and it has ended.
    EXPECT_NEAR(source.PlayTime(), 0.3, 0.01);
    TickFor(0.3, 0.1);
    EXPECT_FALSE(source.IsPlaying());
    source.Loop = true;
    source.Play();
    TickFor(0.8, 0.1);
    EXPECT_TRUE(source.IsPlaying());
    source.SetEnabled(false);
    EXPECT_EQ(Audio::Count(), 0u);
    source.Play();
    EXPECT_FALSE(source.IsPlaying());
  }
  Audio::Close();
  EXPECT_EQ(AudioClip::Decode("OggS, not quite"), nullptr);
  EXPECT_EQ(Resources::Load<AudioClip>("none"), nullptr);
}

TEST_F(AudioTest, DistanceCountsInThePlane) {
  Node& eye = Node::Make("eye");
  eye.Tag = "MainCamera";
  eye.Add<Camera>();
  // The 100 units along z must not count: with them even the source at distance 5 would be beyond
  // MaxDistance and silent.
  eye.SetPosition(Vector3(0, 0, -100));
  auto& source = Node::Make("source").Add<AudioSource>();
  source.MinDistance = 5;
  source.MaxDistance = 25;
  source.Volume = 0.5f;
  // Blend, distance and expected loudness. At 15 the source is halfway from 5 to 25, so half of
  // the volume 0.5 is left. At 30 nothing is left, but a blend of a half keeps half of the flat
  // 0.5.
  const std::tuple<float, float, float> cases[] = {
      {0, 100, 0.5f}, {1, 5, 0.5f}, {1, 15, 0.25f}, {1, 30, 0}, {0.5f, 30, 0.25f}};
  for (const auto& [blend, distance, loudness] : cases) {
    source.SpatialBlend = blend;
    source.Owner().SetPosition(Vector3(distance, 0, 0));
    EXPECT_FLOAT_EQ(Audio::Loudness(source), loudness);
  }
}

TEST_F(AudioTest, SoundsAreHeardOnTheSideWhereTheyAre) {
  Node& eye = Node::Make("eye");
  eye.Tag = "MainCamera";
  eye.Add<Camera>();
  ASSERT_TRUE(Audio::OpenForMixing());
  auto& source = Node::Make("source").Add<AudioSource>();
  source.SpatialBlend = 1;
  const auto hear = [&](float x) {
    source.Owner().SetPosition(Vector3(x, 0, 0));
    source.PlayOneShot(Resources::Load<AudioClip>("beep"));
    float left = 0, right = 0;
    const std::vector<float> samples = Audio::Mix(0.2);
    // Left and right samples take turns, hence the steps of two.
    for (std::size_t i = 0; i < samples.size(); i += 2) {
      left = std::max(left, std::abs(samples[i]));
      right = std::max(right, std::abs(samples[i + 1]));
    }
    // Without this the beep, of which 0.2 seconds were mixed, would go on sounding in the next
    // call.
    source.Stop();
    return std::pair(left, right);
  };
  const auto [left, right] = hear(4);
  EXPECT_GT(right, 2 * left);
  const auto [both, same] = hear(0);
  EXPECT_GT(both, 0.01f);
  EXPECT_FLOAT_EQ(both, same);
  Audio::Close();
}

// It is told only what has changed.
TEST_F(AudioTest, TheDeviceHearsOfEachChange) {
  ASSERT_TRUE(Audio::OpenForMixing());
  auto& source = Node::Make("source").Add<AudioSource>();
  source.Clip = Resources::Load<AudioClip>("beep");  // half a second long
  source.Loop = true;
  source.Play();
  // Tells whether anything sounds after a tick. The first 0.1 seconds are thrown away, so what
  // lingers from before a change doesn't count. With the 0.4 listened to, a call uses up one whole
  // beep, and the second call can hear something only if the clip loops.
  const auto isHeard = [] {
    Engine::Tick(0.02);
    Audio::Mix(0.1);
    const std::vector<float> samples = Audio::Mix(0.4);
    return std::ranges::any_of(samples, [](float sample) { return std::abs(sample) > 0.001f; });
  };
  EXPECT_TRUE(isHeard());
  EXPECT_TRUE(isHeard()) << "the second time";
  source.Volume = 0;
  EXPECT_FALSE(isHeard());
  source.Volume = 1;
  EXPECT_TRUE(isHeard());
  source.Loop = false;
  // Lets the round that is under way run out; its result doesn't matter.
  isHeard();
  EXPECT_FALSE(isHeard()) << "after the last time";
  Audio::Close();
}

}  // namespace
