/*
 * Ranks the teams of a match and answers queries about them. CheckTeamPlacement does nothing until
 * _checkPlacement is raised; then it hands newly fallen teams to PlaceTeam and ends the match once
 * at most one team is left. PlaceTeam writes _teamPlacement and _teamScores, which the getters
 * read. A placement of -1 means still playing, 0 the winner.
 */
#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

// An unknown team and an empty one both log the error and give the same shared empty list, so
// callers can loop over the result unchecked.
const std::vector<VornPlayer*>& VornSession::GetPlayersInTeam(int team) const {
  static const std::vector<VornPlayer*> nobody;
  if (team >= 0 && team < static_cast<int>(_playersPerTeam.size())) {
    const auto& players = _playersPerTeam[static_cast<std::size_t>(team)];
    if (!players.empty()) return players;
  }
  Console::Line("Error: Cannot find any players in team {0}", team);
  return nobody;
}

int VornSession::GetTeamPlacement(int team) const {
  return team >= 0 && team < static_cast<int>(_teamPlacement.size())
             ? _teamPlacement[static_cast<std::size_t>(team)]
             : -1;
}

const PlayerScore* VornSession::GetTeamScore(int team) const {
  return team >= 0 && team < static_cast<int>(_teamScores.size())
             ? &_teamScores[static_cast<std::size_t>(team)]
             : nullptr;
}

int VornSession::GetTeamsActiveCount() const {
  return static_cast<int>(std::count(_teamPlacement.begin(), _teamPlacement.end(), -1));
}

// Players waiting to respawn are left out too, so the count can rise again.
int VornSession::GetPlayersAlive() const {
  return static_cast<int>(std::count_if(_players.begin(), _players.end(), [](const VornPlayer* player) {
    const VornPlayerState& state = player->GetCurrentState();
    return !state.Eliminated && state.RespawnTimer == 0;
  }));
}

// Goes by the team in each player's current state, not by _playersPerTeam, so an unknown team
// gives 0 without an error line.
int VornSession::GetKeyCountForTeam(int team) const {
  int keys = 0;
  for (const VornPlayer* player : _players) {
    if (player->GetCurrentState().Team == team) keys += player->GetCurrentState().EventKeys;
  }
  return keys;
}

void VornSession::CheckTeamPlacement() {
  if (!_checkPlacement) return;
  _checkPlacement = false;

  int teamsLeft = 0, placed = 0, lastAlive = -1;
  for (int team = static_cast<int>(_teamPlacement.size()) - 1; team >= 0; --team) {
    const auto& players = GetPlayersInTeam(team);
    if (std::any_of(players.begin(), players.end(),
                    [](const VornPlayer* player) { return player->GetCurrentState().Health > 0; })) {
      ++teamsLeft;
      lastAlive = team;
    } else if (GetTeamPlacement(team) == -1) {
      ++placed;
      // The test for -1 keeps a fallen team from being placed and scored again on later checks.
      // _nextTeamPlacement stands still during the loop: if it is 4 and two teams fall together,
      // both get 4 and the next to fall gets 2.
      PlaceTeam(team, _nextTeamPlacement, true);
      AddVornEvent(GameOverEvent{.ForTeam = team,
                                 .TeamPlacement = _nextTeamPlacement,
                                 .WinningTeam = -1,
                                 .TeamsLeft = _nextTeamPlacement});
    }
  }
  // Teams that go in the same frame share their placement.
  _nextTeamPlacement -= placed;
  if (teamsLeft > 1) return;

  // With nobody left there is no winner, but the match still ends.
  if (teamsLeft == 1) {
    PlaceTeam(lastAlive, 0, false);
    AddVornEvent(
        GameOverEvent{.ForTeam = lastAlive, .TeamPlacement = 0, .WinningTeam = lastAlive, .TeamsLeft = 1});
    for (VornPlayer* player : GetPlayersInTeam(lastAlive)) player->GetLastInput().Reset(false);
  }
  _gameOver = true;
  _currentState = SessionState::Completed;
}

void VornSession::PlaceTeam(int team, int placement, bool eliminated) {
  _teamPlacement[static_cast<std::size_t>(team)] = placement;
  const auto& players = GetPlayersInTeam(team);
  for (auto player = players.rbegin(); player != players.rend(); ++player) {
    // The placement is already stored here, while Eliminated and the team's total are only updated
    // in the loop below. Bots count for quests but are kept from the finish handler, which may be
    // null.
    _questTracker->OnGameOver((*player)->GetId(), placement);
    if (_finishHandler && !(*player)->IsControlledByBot()) _finishHandler->OnPlayerFinish(**player);
  }
  // Scores are added to what is there, so a second call for the same team would count them twice.
  PlayerScore& total = _teamScores[static_cast<std::size_t>(team)];
  for (VornPlayer* player : players) {
    if (eliminated) player->GetCurrentState().Eliminated = true;
    player->GenerateExperienceRewarded();
    const PlayerScore& score = player->GetScore();
    total.HeartsDamaged += score.HeartsDamaged;
    total.Kills += score.Kills;
    total.HealingDone += score.HealingDone;
    total.Deaths += score.Deaths;
  }
}

}  // namespace nimbrel::vexmoorcore
