#include "network/NextStep.h"

#include <algorithm>

namespace nimbrel::vexmoor::network {

using namespace std::chrono_literals;

namespace {

constexpr auto LongestAnswer = 5s, LongestSearch = 16s;
// So long a member whose line has ended may come back.
constexpr auto WaitForMates = 2min;

}  // namespace

Step NextStep(const Wanted& wanted, const Known& known, core::Time now) {
  using enum PartyLine::Stage;
  const MatchSearch& search = known.Search;
  const PartyLine& line = known.Line;
  const bool isSignedIn = known.SignIn != 0;

  // --- Into the match

  if (search.State != FindingGameState::Idle) {
    if (search.WasAway) return Step::LeaveSearch;
    if (search.State == FindingGameState::WaitingForServerAddress && isSignedIn &&
        search.AskedAt != known.SignIn)
      return Step::AskForMatch;
    const bool hasFailed = search.HasLostServer || now - search.LastHeard > LongestSearch;
    if (hasFailed && !known.IsDialogueOpen) return Step::FailSearch;
  } else if (known.Call) {
    return Step::FollowLeader;
  }

  // --- Into the party

  if (line.Is == ShowsParty && line.HasSaidGoodbye) return Step::GiveUpParty;
  const bool wantsParty = !wanted.PartyId.empty() || !wanted.Invited.empty();
  if (!wantsParty || !isSignedIn) return Step::Nothing;
  if (line.OpenedAt != known.SignIn) return wanted.PartyId.empty() ? Step::AskForParty : Step::ConnectToParty;
  if (line.Is == ShowsParty && line.HasBroken) return Step::SignInAnew;
  if (line.Is == Asked && now - line.AskedAt > LongestAnswer)
    return line.IsNetworkAlive ? Step::GiveUpParty : Step::SignInAnew;
  if (line.Is != ShowsParty || !known.Party || !wanted.Self) return Step::Nothing;

  // --- Among friends

  if (now - known.LastCompany > WaitForMates) return Step::LeaveParty;
  if (wanted.Self != known.Self) return Step::ShowSelf;
  if (std::ranges::any_of(wanted.Invited, [&](const auto& one) { return one.SentAt != known.SignIn; }))
    return Step::Invite;
  if (search.State == FindingGameState::WaitingForPartyMembers && search.CalledAt != known.SignIn)
    return Step::CallMates;
  if (known.IsLeader(wanted.Self->playerId) && known.Party->Count() > 1 && known.IsMenuOpen &&
      search.State == FindingGameState::Idle &&
      std::ranges::all_of(known.Party->players, &PlayerLobbyState::readyToPlay))
    return Step::BeginSearch;
  return Step::Nothing;
}

bool LeadsBackToMatch(const Wanted& wanted, const Known& known) {
  if (!wanted.LostMatch || !wanted.LostMatch->PartyRequest || !known.Party || !wanted.Self ||
      known.Party->partyId != wanted.LostMatch->PartyRequest->partyId)
    return false;
  return std::ranges::any_of(known.Party->players, [&](const PlayerLobbyState& member) {
    return member.playerId != wanted.Self->playerId && !member.readyToPlay &&
           member.state == netplay::partyserver::PlayerState::IN_GAME;
  });
}

}  // namespace nimbrel::vexmoor::network
