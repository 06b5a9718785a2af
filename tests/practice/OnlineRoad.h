#pragma once
#include <unistd.h>

#include <cstdlib>
#include <set>

#include "core/net/TarnixHttpSocket.h"
#include "model/Storage.h"
#include "network/SocialServerModule.h"
#include "platform/device/Device.h"
#include "scenes/GameStart.h"
#include "support/ClientTest.h"
#include "support/Wires.h"
#include "tests/practice/GameProcess.h"
#include "tests/practice/TestServers.h"

namespace nimbrel::tests {

// The game against the real servers, in their time.
class OnlineRoad : public ClientTest, public TestServers {
 protected:
  OnlineRoad() : TestServers(MakeAddress()) {
    setenv("no_proxy", "*", 1);
    StartServers();
    StartGame();
  }

  // As a new process does it; Engine::Reset ends the one before. The loading screen comes with the next
  // frame, so there is time to say who plays. With `first` that comes in its place.
  void StartGame(std::function<void()> first = nullptr) {
    using namespace platform;
    BeginProcess();
    Device::UtcClock = [this] { return Device::Moment(Clock.Now() - core::UnixEpoch); };
    vexmoor::network::SocialServerModule::OverrideAddress = Settings.Address;
    vexmoor::network::SocialServerModule::TrustedCertificate = Settings.Folder + "/certificate.pem";
    vexmoor::scenes::StartGame(std::move(first));
  }
  ~OnlineRoad() override {
    platform::Engine::Reset();
    vexmoor::model::Storage::ClearStorage();
  }

  // One frame of the game, and what its servers do meanwhile.
  void PlayFrame() {
    Serve(Frame);
    platform::Engine::Tick(std::chrono::duration<double>(Frame).count());
    CatchUp();
  }
  // The servers go on by themselves.
  void Serve(core::Ticks time) {
    LetTimePass(time);
    CatchUp();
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
    // Matches are over by then, and nothing else needs small steps. Nor does a sleeping game need each answer
    // at once, for which threads would wait for each other.
    constexpr core::Ticks matchTime = std::chrono::minutes(15);
    int steps = 0;
    for (core::Ticks passed{}; passed < std::min<core::Ticks>(time, matchTime); passed += Frame)
      ++steps % 16 == 0 ? Serve(Frame) : LetTimePass(Frame);
    Serve(std::max<core::Ticks>(time - matchTime, Frame));
    platform::Engine::Pause(false);
  }
  void Wire(Wires wires) {
    _wires = wires;
    SetWires(Settings.Address, wires, MatesSockets);
    // The system sends again what was lost, in its own time: nobody's goes on meanwhile.
    if (wires == Wires::Whole) AwaitLost(Settings.Address);
  }
  // Connects somebody whose phone has a network of its own, and returns them.
  template <class Connect>
  auto& ComeByAnotherNetwork(const Connect& connect) {
    const std::set<int> own = FindSockets(Settings.Address);
    auto& mate = connect();
    // To the accounts and to the party; the servers' ends come later.
    EXPECT_TRUE(PlayUntil(20, [&] {
      MatesSockets = FindSockets(Settings.Address);
      for (const int socket : own) MatesSockets.erase(socket);
      return MatesSockets.size() >= 4;
    }));
    return mate;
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

  std::function<void()> Others;  // what other players do meanwhile
  std::set<int> MatesSockets;    // on phones of their own, whose network is another one
  bool IsSilent = false;         // the servers hear nothing and say nothing

 private:
  static std::string MakeAddress() {
    const int id = getpid();
    return fmt::format("127.{0}.{1}.{2}", 30 + id / 65536 % 60, id / 256 % 256, id % 254 + 1);
  }
  static core::Ticks ToTicks(double seconds) {
    return std::chrono::duration_cast<core::Ticks>(std::chrono::duration<double>(seconds));
  }
  void LetTimePass(core::Ticks time) {
    Clock.Advance(time);
    if (House && !IsSilent) House->Update();
    if (Others) Others();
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
};

}  // namespace nimbrel::tests
