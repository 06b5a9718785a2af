#pragma once
#include <fmt/format.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <utility>

#include "core/time/Dates.h"
#include "netplay/GameData.h"
#include "servers/Servers.h"
#include "support/Paths.h"

namespace nimbrel::tests {

// The real servers, on this machine's network and in a time of their own: it stands still while anybody
// works, so that a slow machine changes nothing and minutes pass in moments.
class TestServers {
 public:
  static constexpr core::Ticks Frame = core::Ticks(std::chrono::seconds(1)) / 32;

  explicit TestServers(std::string address) {
    Settings.Address = std::move(address);
    Settings.Folder = std::filesystem::temp_directory_path() / ("vexmoor-road-" + std::to_string(getpid()));
    Settings.Data = SourcePath("data");
    Settings.Clock = &Clock;
    Data = {netplay::LoadVornConfig(Rules, true),
            netplay::LoadQuestConfig(SourceText("data/config/questConfig.json"))};
  }
  ~TestServers() {
    House.reset();
    std::filesystem::remove_all(Settings.Folder);
  }
  TestServers(const TestServers&) = delete;

  // After House.reset() they come back with the accounts that they had.
  void StartServers() { House.emplace(Data, Settings); }

  // For tests of many games: their matches begin soon.
  void ShortenWaits() { ChangeRules({{"MatchmakingTime", 2000}, {"VotingTime", 3000}}); }
  // Likewise, and a storm ends them within a minute.
  void ShortenMatches() {
    ChangeRules({{"MatchmakingTime", 2000},
                 {"VotingTime", 3000},
                 {"DelayFramesAfterAnnouncement", 60},
                 {"FramesToReachTargetRadius", 60},
                 {"FramesBeforeNextAnnouncement", 30}});
  }
  // Everywhere where a name ends like that.
  void ChangeRules(std::initializer_list<std::pair<const char*, int>> changes) {
    House.reset();
    for (const auto& [name, number] : changes) {
      const std::string end = fmt::format("{}\":", name);
      for (std::size_t at = 0; (at = Rules.find(end, at)) != std::string::npos;) {
        at = Rules.find_first_of("0123456789", at);
        Rules.replace(at, Rules.find_first_not_of("0123456789", at) - at, std::to_string(number));
      }
    }
    Data.Rules = netplay::LoadVornConfig(Rules, true);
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

  core::ManualClock Clock{core::ParseTime("12/23/2026 12:00:00").value()};
  servers::Servers::Settings Settings;
  std::string Rules = SourceText("data/config/vornGameConfig.json");
  servers::GameData Data;
  std::optional<servers::Servers> House;  // without it nobody answers
};

}  // namespace nimbrel::tests
