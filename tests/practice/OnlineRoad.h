#pragma once
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <set>

#include "core/net/TarnixHttpSocket.h"
#include "core/time/Dates.h"
#include "model/Storage.h"
#include "netplay/GameData.h"
#include "network/SocialServerModule.h"
#include "platform/device/Device.h"
#include "scenes/GameStart.h"
#include "servers/Servers.h"
#include "support/ClientTest.h"
#include "support/Wires.h"
#include "tests/practice/GameProcess.h"

namespace nimbrel::tests {

// The game against the real servers, over this machine's network, in a time of their own: it stands still
// while anybody works, so that a slow machine changes nothing and minutes pass in moments.
class OnlineRoad : public ClientTest {
 protected:
  // So much faster than real time it passes where several processes play together.
  static constexpr int Speed = 10;
  static constexpr core::Ticks Frame = core::Ticks(std::chrono::seconds(1)) / 32;

  OnlineRoad() {
    using namespace platform;
    setenv("no_proxy", "*", 1);
    const int id = getpid();
    Settings.Address = fmt::format("127.{0}.{1}.{2}", 30 + id / 65536 % 60, id / 256 % 256, id % 254 + 1);
    Settings.Folder = testing::TempDir() + "vexmoor-road-" + std::to_string(id);
    Settings.Data = SourcePath("data");
    Settings.Clock = &Clock;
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
  void StartServers() { House.emplace(Data, Settings); }

  // For tests of many games: their matches begin soon.
  void ShortenWaits() {
    House.reset();
    std::string rules = SourceText("data/config/vornGameConfig.json");
    for (const auto& [what, time] : {std::pair("\"MatchmakingTime\":", 2000), {"VotingTime\":", 3000}}) {
      for (std::size_t at = 0; (at = rules.find(what, at)) != std::string::npos;) {
        at = rules.find_first_of("0123456789", at);
        rules.replace(at, rules.find_first_not_of("0123456789", at) - at, std::to_string(time));
      }
    }
    Data.Rules = netplay::LoadVornConfig(rules, true);
    StartServers();
  }

  // The id and the token of somebody who has played for long.
  std::pair<std::string, std::string> MakeAccount(
      const std::function<void(vexmoor::records::AuthenticationResponse& shown)>& change = {}) {
    servers::Economy economy(Clock, servers::EconomyData::Load(Settings.Data, Data.Quests), 1);
    servers::Account account = economy.CreateAccount("English");
    account.Shown.gamesPlayed = 20;
    if (change) change(account.Shown);
    House->GetAccounts().Add(account);
    return {account.Id, House->GetAccounts().AddToken(account.Id)};
  }

  // As a new process does it; Engine::Reset ends the one before. The loading screen comes with the next
  // frame, so there is time to say who plays. With `first` that comes in its place.
  void StartGame(std::function<void()> first = nullptr) {
    using namespace platform;
    BeginProcess();
    Device::UtcClock = [this] { return Device::Moment(Clock.Now() - core::UnixEpoch); };
    vexmoor::network::SocialServerModule::OverrideAddress = Settings.Address;
    vexmoor::network::SocialServerModule::TrustedCertificate =
        _others ? std::getenv("VEXMOOR_TEST_CERTIFICATE") : Settings.Folder + "/certificate.pem";
    vexmoor::scenes::StartGame(std::move(first));
  }
  ~OnlineRoad() override {
    platform::Engine::Reset();
    vexmoor::model::Storage::ClearStorage();
    House.reset();
    std::filesystem::remove_all(Settings.Folder);
  }

  // One frame of the game, and what its servers do meanwhile.
  void PlayFrame() {
    const core::Ticks time = SharesTime ? FollowMachine() : Frame;
    Serve(time);
    platform::Engine::Tick(std::chrono::duration<double>(time).count());
    if (!SharesTime) CatchUp();
  }
  // The servers go on by themselves.
  void Serve(core::Ticks time) {
    Clock.Advance(time);
    if (House && !IsSilent) House->Update();
    if (Others) Others();
    if (!SharesTime) CatchUp();
  }
  // What has passed since the last call.
  core::Ticks FollowMachine() {
    usleep(3000);
    const auto now = std::chrono::steady_clock::now();
    return std::chrono::duration_cast<core::Ticks>(now - std::exchange(_lastStep, now)) * Speed;
  }
  // Seconds of the game.
  template <class Done>
  bool PlayUntil(double seconds, const Done& isDone) {
    for (const core::Time end = Clock.Now() + ToTicks(seconds); Clock.Now() < end; PlayFrame()) {
      if (isDone()) return true;
    }
    return isDone();
  }
  // The player does something else for so long, while the servers go on.
  void Sleep(std::chrono::seconds time) {
    platform::Engine::Pause(true);
    // Matches are over by then, and nothing else needs small steps.
    constexpr core::Ticks matchTime = std::chrono::minutes(15);
    for (core::Ticks passed{}; passed < std::min<core::Ticks>(time, matchTime); passed += Frame) Serve(Frame);
    if (time > matchTime) Serve(time - matchTime);
    platform::Engine::Pause(false);
  }
  void Wire(Wires wires) {
    _wires = wires;
    SetWires(Settings.Address, wires, MatesSockets);
  }
  // Touches it whenever it is there.
  template <class Done>
  bool TapUntil(const char* name, const Done& isDone) {
    return PlayUntil(150, [&] {
      if (isDone()) return true;
      if (const platform::Node* const node = platform::Node::FindByName(name)) Tap(*node);
      return false;
    });
  }

  core::ManualClock Clock{core::ParseTime("12/23/2026 12:00:00").value()};
  servers::Servers::Settings Settings;
  servers::GameData Data;
  std::optional<servers::Servers> House;  // unless another process has them
  std::function<void()> Others;           // what other players do meanwhile
  std::set<int> MatesSockets;             // on phones of their own, whose network is another one
  bool IsSilent = false;                  // the servers hear nothing and say nothing
  // Another process has the servers, or plays on these: the clock follows the machine's.
  bool SharesTime = std::getenv("VEXMOOR_TEST_SERVERS") != nullptr;

 private:
  static core::Ticks ToTicks(double seconds) {
    return std::chrono::duration_cast<core::Ticks>(std::chrono::duration<double>(seconds));
  }
  // Until nothing is under way any more.
  void CatchUp() {
    core::IoThread& game = vexmoor::network::SocialServerModule::Io();
    for (int quiet = 0; quiet < 2; ++quiet) {
      if (game.CatchUp() || (House && House->CatchUp())) quiet = -1;
    }
    // What is sealed takes a while, on a thread of its own.
    const auto giveUp = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!IsSilent && _wires != Wires::AllDead && core::TarnixHttpSocket::CountUnderWay() > 0 &&
           std::chrono::steady_clock::now() < giveUp) {
      if (House) House->Update();
      usleep(100);
    }
  }

  Wires _wires = Wires::Whole;
  std::chrono::steady_clock::time_point _lastStep = std::chrono::steady_clock::now();
  const char* const _others = std::getenv("VEXMOOR_TEST_SERVERS");
};

}  // namespace nimbrel::tests
