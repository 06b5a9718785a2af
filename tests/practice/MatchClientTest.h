#pragma once
#include "model/Storage.h"
#include "platform/device/Device.h"
#include "platform/objects/Time.h"
#include "scenes/GameStart.h"
#include "support/ClientTest.h"
#include "tests/practice/GameProcess.h"

namespace nimbrel::tests {

// The whole game but for its servers, on its own clock and without drawing.
class MatchClientTest : public ClientTest {
 protected:
  MatchClientTest() {
    using namespace platform;
    BeginProcess();
    Device::UtcClock = [] {
      return Device::Moment(std::chrono::seconds(1'766'491'200)) +
             std::chrono::duration_cast<Device::Moment::duration>(
                 std::chrono::duration<double>(Time::RealSinceStart()));
    };
    vexmoor::scenes::StartGame([] {});
    vexmoor::model::Storage::Instance().PlayerAccount->SetIdentity("me", "token");
    // Nobody new: the menu waits for a tap.
    vexmoor::model::Storage::Instance().PlayerAccount->GamesPlayed.Set(
        vexmoor::model::OnboardingState::GamesOfOnboarding);
  }

  template <class Done>
  static bool PlayUntil(int seconds, const Done& isDone) {
    for (int i = 0; i < 30 * seconds; ++i) {
      if (isDone()) return true;
      platform::Engine::Tick(1.0 / 30);
    }
    return false;
  }
};

}  // namespace nimbrel::tests
