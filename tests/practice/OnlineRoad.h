#pragma once
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "model/Storage.h"
#include "netplay/GameData.h"
#include "network/SocialServerModule.h"
#include "platform/device/Device.h"
#include "scenes/GameStart.h"
#include "servers/Servers.h"
#include "support/ClientTest.h"
#include "tests/practice/GameProcess.h"

namespace nimbrel::tests {

// The game against the real servers, over this machine's network. All clocks run faster.
class OnlineRoad : public ClientTest {
 protected:
#ifdef __SANITIZE_ADDRESS__
  // Building a match takes seconds then, and the servers wait for nobody longer than 15 of theirs.
  static constexpr int Speed = 3;
#else
  static constexpr int Speed = 10;
#endif

  OnlineRoad() {
    using namespace platform;
    setenv("no_proxy", "*", 1);
    const int id = getpid();
    Settings.Address = fmt::format("127.{0}.{1}.{2}", 30 + id / 65536 % 60, id / 256 % 256, id % 254 + 1);
    Settings.Folder = testing::TempDir() + "vexmoor-road-" + std::to_string(id);
    Settings.Data = SourcePath("data");
    Settings.Speed = Speed;
    if (_others) {
      Settings.Address = _others;
    } else {
      const auto read = [](const char* path) { return Resources::ReadText(path).value(); };
      Data = {netplay::LoadVornConfig(read("config/vornGameConfig.json"), true),
              netplay::LoadQuestConfig(read("config/questConfig.json"))};
      StartServers();
    }
    StartGame();
  }
  // After House.reset() they come back with the accounts that they had.
  void StartServers() {
    House.emplace(Data, Settings);
  }

  // As a new process does it; Engine::Reset ends the one before. The loading screen comes with the next
  // frame, so there is time to say who plays.
  void StartGame() {
    using namespace platform;
    BeginProcess();
    Device::UtcClock = [begin = std::chrono::system_clock::now(), speed = Settings.Speed] {
      return begin + (std::chrono::system_clock::now() - begin) * speed;
    };
    vexmoor::network::SocialServerModule::OverrideAddress = Settings.Address;
    vexmoor::network::SocialServerModule::TrustedCertificate =
        _others ? std::getenv("VEXMOOR_TEST_CERTIFICATE") : Settings.Folder + "/certificate.pem";
    vexmoor::scenes::StartGame();
  }
  ~OnlineRoad() override {
    platform::Engine::Reset();
    vexmoor::model::Storage::ClearStorage();
    House.reset();
    std::filesystem::remove_all(Settings.Folder);
  }

  // Real seconds.
  template <class Done>
  bool PlayUntil(double seconds, const Done& isDone) {
    using Steady = std::chrono::steady_clock;
    auto last = Steady::now();
    for (const auto end = last + std::chrono::duration<double>(seconds); last < end;) {
      if (isDone()) return true;
      if (House && !IsSilent) House->Update();
      const auto now = Steady::now();
      if (now - last >= std::chrono::milliseconds(3)) {
        platform::Engine::Tick(std::chrono::duration<double>(now - last).count() * Settings.Speed);
        last = now;
      }
      usleep(300);
    }
    return isDone();
  }
  // Touches it whenever it is there.
  template <class Done>
  bool TapUntil(const char* name, const Done& isDone) {
    return PlayUntil(15, [&] {
      if (isDone()) return true;
      if (const platform::Node* const node = platform::Node::FindByName(name)) Tap(*node);
      return false;
    });
  }

  servers::Servers::Settings Settings;
  servers::GameData Data;
  std::optional<servers::Servers> House;  // unless another process has them
  bool IsSilent = false;                  // the servers hear nothing and say nothing

 private:
  const char* const _others = std::getenv("VEXMOOR_TEST_SERVERS");
};

}  // namespace nimbrel::tests
