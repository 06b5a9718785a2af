#pragma once
#include <fmt/format.h>

#include "config/Config.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "support/ClientTest.h"
#include "support/TestClock.h"

namespace nimbrel::tests {

// A new player on a device that has no memory, at a time that stands still. What the game reports to
// analytics is said, each event as a line: "claim_quest", "level_up level=3".
class ModelTest : public ClientTest {
 protected:
  ModelTest() {
    struct Recorder : vexmoor::services::Analytics {
      std::vector<std::string>& Said;
      explicit Recorder(std::vector<std::string>& said) : Said(said) {}
      void LogEvent(std::string_view name, const Parameters& parameters) override {
        std::string line(name);
        for (const auto& [key, value] : parameters) {
          line += std::visit([&, &key = key](const auto& v) { return fmt::format(" {}={}", key, v); }, value);
        }
        Said.push_back(std::move(line));
      }
      void EarnVirtualCurrency(std::string_view currency, int amount) override {
        Said.push_back(fmt::format("earn {} {}", amount, currency));
      }
      void SpendVirtualCurrency(std::string_view currency, int amount) override {
        Said.push_back(fmt::format("spend {} {}", amount, currency));
      }
    };
    vexmoor::services::Analytics::Provide(std::make_unique<Recorder>(Said));
    Restart();
  }
  ~ModelTest() override {
    // Nothing of this test's device stays with the next one's.
    Restart();
    vexmoor::services::Analytics::Provide(nullptr);
  }

  // The app ends and starts again.
  static void Restart() {
    vexmoor::model::BaseAnalyticCall::Run = {};
    vexmoor::model::VexAnalytics::Counters = {};
    vexmoor::model::VexAnalytics::ServiceDependencyStatus = false;
    vexmoor::model::VexRemoteConfig::Forget();
    vexmoor::model::Storage::ClearStorage();
  }
  // Remote values are there from now on, besides those built in.
  void ProvideRemoteValues(const std::string& json) {
    Provide("remoteValues.json", json);
    vexmoor::model::VexRemoteConfig::Forget();
    vexmoor::model::VexAnalytics::ServiceDependencyStatus = true;
  }

  static vexmoor::model::Storage& Data() { return vexmoor::model::Storage::Instance(); }
  static vexmoor::model::PlayerAccount& Account() { return *Data().PlayerAccount; }

  TestClock Clock;
};

}  // namespace nimbrel::tests
