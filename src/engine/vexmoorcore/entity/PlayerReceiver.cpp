/*
 * Answers the questions of the event encoder from a player and its session. It keeps no copy, so
 * each answer reflects the player at the time of the call.
 */
#include "engine/vexmoorcore/entity/PlayerReceiver.h"

#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

int PlayerReceiver::GetId() const {
  return _player.GetId();
}

int PlayerReceiver::GetTeam() const {
  return _player.Info.Team;
}

// The pointer leads into that player's current state, not to a copy; it is null when the session
// doesn't know the id.
const Vector2D* PlayerReceiver::GetPositionOf(int playerId) const {
  const VornPlayer* player = _player.GetSession().GetPlayer(playerId);
  return player ? &player->GetCurrentState().Position : nullptr;
}

// Without a team score the default PlayerScore goes out.
EventReceiver::Result PlayerReceiver::GetResult(int teamPlacement) const {
  const PlayerScore* team = _player.GetTeamScore();
  return {.Score = _player.GetScore(),
          .TeamScore = team ? *team : PlayerScore(),
          .ExperienceGains = _player.GetExperienceGains(),
          .RatingAtStart = _player.Info.ProgressionPathRatingAtStart,
          .RatingForCompletion = _player.GetProgressionPathRatingCompletionRewarded(),
          .RatingForKills = _player.GetProgressionPathRatingKillsRewarded(),
          .RatingForPlacement = _player.GetProgressionPathRatingPlacementRewarded(teamPlacement)};
}

}  // namespace nimbrel::vexmoorcore
