#include "network/NextStep.h"

#include <gtest/gtest.h>

#include <functional>

namespace nimbrel::vexmoor::network {
namespace {

using namespace std::chrono_literals;
using Stage = PartyLine::Stage;
using State = FindingGameState;

// Two friends in a party, in the menu and signed in for the third time. "me" leads.
struct Friends {
  Wanted Wants;
  Known Knows;
  core::Time Now{100s};

  Friends() {
    const PlayerLobbyState me{.playerId = "me"}, ann{.playerId = "ann"};
    Wants.PartyId = "party";
    Wants.Self = Knows.Self = me;
    Knows.SignIn = 3;
    Knows.Line = {.Is = Stage::ShowsParty, .OpenedAt = 3};
    Knows.Party.emplace("server", "party", std::vector{me, ann});
    Knows.LastCompany = Now;
    Knows.IsMenuOpen = true;
  }
  void GetReady(bool me, bool ann) {
    Knows.Party->players = {{.playerId = "me", .readyToPlay = me}, {.playerId = "ann", .readyToPlay = ann}};
    Wants.Self = Knows.Self = Knows.Party->players[0];
  }
  void Search(State state) { Knows.Search = {.State = state, .AskedAt = 3, .CalledAt = 3, .LastHeard = Now}; }
  void BeAlone() {
    Wants = {};
    Knows = {.SignIn = 3};
  }
};

TEST(Together, OneThingIsMissingAtATime) {
  struct Case {
    const char* What;
    std::function<void(Friends& f)> Change;
    Step Next;
  };
  const Case cases[] = {
      {"nothing happens", [](Friends&) {}, Step::Nothing},

      // Into a party.
      {"a friend is invited", [](Friends& f) { f.BeAlone(), f.Wants.Invited = {{"ann"}}; },
       Step::AskForParty},
      {"not signed in yet", [](Friends& f) { f.BeAlone(), f.Wants.Invited = {{"ann"}}, f.Knows.SignIn = 0; },
       Step::Nothing},
      {"an invitation is accepted", [](Friends& f) { f.BeAlone(), f.Wants.PartyId = "hers"; },
       Step::ConnectToParty},
      {"the party is there: the friend hears of it", [](Friends& f) { f.Wants.Invited = {{"bob"}}; },
       Step::Invite},
      {"the friend has been asked",
       [](Friends& f) {
         f.Wants.Invited = {{"bob", {}, 3}};
       },
       Step::Nothing},
      {"the player looked at another app, and the friend has forgotten it",
       [](Friends& f) {
         f.Wants.Invited = {{"bob", {}, 2}};
       },
       Step::Invite},

      // Lines.
      {"signed in anew", [](Friends& f) { f.Knows.SignIn = 4; }, Step::ConnectToParty},
      {"and the party was not shown again yet",
       [](Friends& f) {
         f.GetReady(true, true), f.Knows.Line = {Stage::Asked, 3, f.Now - 4s};
       },
       Step::Nothing},
      {"the line breaks", [](Friends& f) { f.Knows.Line.HasBroken = true; }, Step::SignInAnew},
      {"so does the other one", [](Friends& f) { f.Knows.Line.HasBroken = true, f.Knows.SignIn = 0; },
       Step::Nothing},
      {"nobody answers",
       [](Friends& f) {
         f.Knows.Line = {Stage::Asked, 3, f.Now - 6s};
       },
       Step::SignInAnew},
      {"only the party's server is silent",
       [](Friends& f) {
         f.Knows.Line = {Stage::Asked, 3, f.Now - 6s, true};
       },
       Step::GiveUpParty},
      {"it says goodbye", [](Friends& f) { f.Knows.Line.HasSaidGoodbye = true, f.Knows.SignIn = 0; },
       Step::GiveUpParty},
      {"alone for long", [](Friends& f) { f.Knows.LastCompany = f.Now - 3min; }, Step::LeaveParty},

      // Ready.
      {"a new name, or ready", [](Friends& f) { f.Wants.Self->username = "Me"; }, Step::ShowSelf},
      {"one is ready", [](Friends& f) { f.GetReady(true, false); }, Step::Nothing},
      {"all are", [](Friends& f) { f.GetReady(true, true); }, Step::BeginSearch},
      {"but the other has left while the leader had no line",
       [](Friends& f) { f.GetReady(true, true), f.Knows.Party->players.pop_back(); }, Step::Nothing},
      {"while the leader is in the shop",
       [](Friends& f) { f.GetReady(true, true), f.Knows.IsMenuOpen = false; }, Step::Nothing},
      {"who doesn't lead waits",
       [](Friends& f) {
         f.GetReady(true, true), std::swap(f.Knows.Party->players[0], f.Knows.Party->players[1]);
       },
       Step::Nothing},
      {"the search is on",
       [](Friends& f) { f.GetReady(true, true), f.Search(State::ConnectingToGameServer); }, Step::Nothing},

      // Into the match.
      {"a match is wanted",
       [](Friends& f) { f.Search(State::WaitingForServerAddress), f.Knows.Search.AskedAt = 0; },
       Step::AskForMatch},
      {"the answer got lost",
       [](Friends& f) { f.Search(State::WaitingForServerAddress), f.Knows.Search.AskedAt = 2; },
       Step::AskForMatch},
      {"the leader is let in",
       [](Friends& f) { f.Search(State::WaitingForPartyMembers), f.Knows.Search.CalledAt = 0; },
       Step::CallMates},
      {"but the mates can't hear it yet",
       [](Friends& f) {
         f.Search(State::WaitingForPartyMembers), f.Knows.Search.CalledAt = 2, f.Knows.Line.Is = Stage::Asked,
                                                  f.Knows.Line.AskedAt = f.Now;
       },
       Step::Nothing},
      {"the leader calls", [](Friends& f) { f.Knows.Call.emplace(); }, Step::FollowLeader},
      {"also somebody who was away when no search was on",
       [](Friends& f) { f.Knows.Call.emplace(), f.Knows.Search.WasAway = true; }, Step::FollowLeader},
      {"away during the search",
       [](Friends& f) { f.Search(State::WaitingForLobbyState), f.Knows.Search.WasAway = true; },
       Step::LeaveSearch},
      {"the match's server is silent",
       [](Friends& f) { f.Search(State::WaitingForLobbyState), f.Knows.Search.LastHeard = f.Now - 17s; },
       Step::FailSearch},
      {"it ends the line",
       [](Friends& f) { f.Search(State::WaitingForLobbyState), f.Knows.Search.HasLostServer = true; },
       Step::FailSearch},
  };
  for (const Case& one : cases) {
    Friends friends;
    one.Change(friends);
    EXPECT_EQ(NextStep(friends.Wants, friends.Knows, friends.Now), one.Next) << one.What;
  }
}

TEST(Together, PlayLeadsBackToMatesWhoStillFight) {
  Friends friends;
  EXPECT_FALSE(LeadsBackToMatch(friends.Wants, friends.Knows));
  friends.Wants.LostMatch.emplace().PartyRequest.emplace().partyId = "party";
  EXPECT_FALSE(LeadsBackToMatch(friends.Wants, friends.Knows)) << "she is in the menu, too";
  friends.Knows.Party->players.back().state = netplay::partyserver::PlayerState::IN_GAME;
  EXPECT_TRUE(LeadsBackToMatch(friends.Wants, friends.Knows));
  friends.Knows.Party->partyId = "another";
  EXPECT_FALSE(LeadsBackToMatch(friends.Wants, friends.Knows));
}

}  // namespace
}  // namespace nimbrel::vexmoor::network
