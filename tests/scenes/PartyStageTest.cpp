#include "scenes/menu/PartyStage.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace {
using namespace nimbrel;
using vexmoor::scenes::PartyMate;
using vexmoor::scenes::PartyStage;

// "a*!" leads and is ready; "." is an empty place.
std::string Show(const std::string& id, bool leads, bool isReady) {
  return id + (leads ? "*" : "") + (isReady ? "!" : "");
}
std::string Show(const std::optional<PartyMate>& mate) {
  return mate ? Show(mate->Info.PlayerId, mate->IsLeader, mate->IsReady) : ".";
}

TEST(PartyStage, MatesStandBesideThePlayer) {
  struct Case {
    std::string Party, Lobby;  // a letter for each player; capitals are ready, or in the other team
    std::string LeftMeRight;
    bool HasRings;
  };
  const Case cases[] = {
      {"", "", ". me .", false},
      {"m", "", ". me* .", false},
      {"mb", "", ". me* b", true},
      {"amB", "", "b! me a*", true},
      {"aMb", "", "b me! a*", true},
      {"", "xmyZ", "y me x", true},
      {"", "Xm", ". me .", true},
      // Who isn't of the party comes behind it, and nobody is ready any more.
      {"AM", "xAam", "x me a*", true},
  };
  for (const Case& one : cases) {
    const auto id = [](char letter) {
      const std::string lower(1, static_cast<char>(std::tolower(letter)));
      return lower == "m" ? std::string("me") : lower;
    };
    std::vector<vexmoor::network::PlayerLobbyState> members;
    for (const char letter : one.Party)
      members.push_back({.playerId = id(letter), .readyToPlay = std::isupper(letter) != 0});
    vexmoor::network::PartyModule::Party party("", "party", members);
    netplay::gameserver::LobbyState lobby;
    for (const char letter : one.Lobby)
      lobby.players.push_back({.playerId = id(letter), .team = std::isupper(letter) ? 1 : 0});
    const PartyStage stage =
        PartyStage::Of(one.Party.empty() ? nullptr : &party, one.Lobby.empty() ? nullptr : &lobby, "me", 0);
    EXPECT_EQ(fmt::format("{} {} {}", Show(stage.Left), Show("me", stage.IsLeader, stage.IsReady),
                          Show(stage.Right)),
              one.LeftMeRight)
        << one.Party << " " << one.Lobby;
    EXPECT_EQ(stage.HasRings, one.HasRings) << one.Party << " " << one.Lobby;
  }
}

}  // namespace
