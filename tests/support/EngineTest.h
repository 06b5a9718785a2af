#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <vector>

#include "platform/device/Files.h"
#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Engine.h"
#include "platform/objects/Node.h"
#include "platform/objects/Routine.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"

namespace nimbrel::tests {

// A fresh engine for each test, without a window and with an empty data folder. Lines of the engine's log are
// kept; what a test leaves behind must be gone when the engine is reset, and errors that it doesn't take out
// of the log fail it.
class EngineTest : public testing::Test {
 protected:
  EngineTest() {
    platform::Engine::Reset();
    platform::Random::Seed(1);  // whatever tests have drawn before
    platform::Files::SetFolder(DataFolder);
    platform::Log::Sink = [this](platform::Log::Level level, std::string_view text) {
      (level == platform::Log::Level::Info ? Infos : Errors).emplace_back(text);
    };
  }
  ~EngineTest() override {
    platform::Engine::Reset();
    platform::Log::Sink = nullptr;
    std::filesystem::remove_all(DataFolder);
    EXPECT_EQ(platform::Object::Count(), 0u);
    EXPECT_EQ(platform::Routines::Count(), 0u);
    for (const std::string& error : Errors) ADD_FAILURE() << error;
  }

  static void Provide(const std::string& path, const std::string& text) {
    platform::Resources::Provide(path, text);
  }
  static void TickFor(double seconds, double frame = 1.0 / 32) {
    for (double left = seconds; left > 1e-9; left -= frame) platform::Engine::Tick(std::min(left, frame));
  }
  std::vector<std::string> TakeErrors() { return std::exchange(Errors, {}); }

  std::vector<std::string> Errors, Infos;
  const std::string DataFolder = testing::TempDir() + "vexmoor-" + std::to_string(getpid());
};

}  // namespace nimbrel::tests
