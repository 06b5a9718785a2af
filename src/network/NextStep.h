#pragma once
#include <optional>
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "describe/Enums.h"
#include "model/Party.h"
#include "netplay/party/PartyServerMessage.h"

// How friends come together and stay so, whatever their phones and lines do.
//
// One record holds what the player wants, another what the servers have shown. Taps, messages, pauses and
// sign-ins only change these two. NextStep compares them in each frame and says the one thing that is
// missing, so nothing is missed because a screen was closed, a line was being renewed or the phone was
// asleep.
namespace nimbrel::vexmoor::network {

using netplay::partyserver::PlayerLobbyState;

// The search for a match, from the play button until its players are together.
enum class FindingGameState : int {
  Idle,
  WaitingForServerAddress,
  ConnectingToGameServer,
  WaitingForPartyMembers,
  WaitingForLobbyState
};

struct Wanted {
  struct Invitation {
    std::string FriendId;
    core::Time Until{};
    int SentAt = 0;  // sign-in
    bool IsAnswered = false;
  };

  // To be in this one. Without an id, whoever has invited somebody wants a new one.
  std::string PartyAddress, PartyId;
  std::string Host;  // who has invited the player there
  std::vector<Invitation> Invited;
  // How the mates shall see the player: ready or not, in these clothes.
  std::optional<PlayerLobbyState> Self;
  // Goes on without the player, who may want to come back.
  std::optional<model::GameServerTarget> LostMatch;
  core::Time LostAt{};
};

// The line to the party's server.
struct PartyLine {
  enum class Stage { None, Asked, ShowsParty, GivenUp };  // the last one until the next sign-in

  Stage Is = Stage::None;
  int OpenedAt = 0;  // sign-in
  core::Time AskedAt{};
  bool IsNetworkAlive = false;  // the social server has said something since
  bool HasBroken = false, HasSaidGoodbye = false;
};

struct MatchSearch {
  FindingGameState State = FindingGameState::Idle;
  int AskedAt = 0, CalledAt = 0;  // sign-ins
  core::Time LastHeard{};
  bool HasLostServer = false;
  bool WasAway = false;  // for too long
};

struct Known {
  // Counts the sign-ins at the social server; 0 while nobody is signed in. What was asked before the present
  // one may never have arrived, and a line that is older may be dead without a word.
  int SignIn = 0;

  PartyLine Line;
  std::optional<model::Party<PlayerLobbyState>> Party;
  std::optional<PlayerLobbyState> Self;  // the player, as the party's server knows it
  core::Time LastCompany{};              // when somebody else was in the party, or invited

  std::optional<model::GameServerTarget> Call;  // to the match that the party's leader has found
  MatchSearch Search;

  bool IsMenuOpen = false, IsDialogueOpen = false;

  bool IsLeader(const std::string& playerId) const {
    return Party && Party->Count() > 0 && Party->players.front().playerId == playerId;
  }
};

enum class Step {
  Nothing,
  // into a party, and out of it
  AskForParty,
  ConnectToParty,
  SignInAnew,
  GiveUpParty,
  LeaveParty,
  // among its members
  ShowSelf,
  Invite,
  BeginSearch,
  CallMates,
  // into a match
  AskForMatch,
  FollowLeader,
  LeaveSearch,
  FailSearch
};

Step NextStep(const Wanted& wanted, const Known& known, core::Time now);

// Mates may still be fighting in the match that the player has lost. Once all of them are back in the menu or
// look at their result, it is worth no way back.
bool LeadsBackToMatch(const Wanted& wanted, const Known& known);

}  // namespace nimbrel::vexmoor::network

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::network::FindingGameState> {
  using E = vexmoor::network::FindingGameState;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"Idle", E::Idle},
      {"WaitingForServerAddress", E::WaitingForServerAddress},
      {"ConnectingToGameServer", E::ConnectingToGameServer},
      {"WaitingForPartyMembers", E::WaitingForPartyMembers},
      {"WaitingForLobbyState", E::WaitingForLobbyState}};
};
