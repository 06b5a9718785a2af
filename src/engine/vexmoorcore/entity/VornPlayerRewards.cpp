/*
 * Works out the crowns a player earns in a match and finds the closest living player. The reward
 * is the sum of three parts, for completion, team kills and placement, each scaled by the animal
 * on its own. The tables are indexed directly by kills or by a placement that starts at 0.
 */
#include <algorithm>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

// Crowns for the kills of a team, and for its placement, before the animal scales them.
constexpr int SoloKillCrowns[] = {0, 0, 1, 1, 2, 2, 3, 3, 3};
// Must be as long as the solo table, because the entry is clamped by the length of that one.
constexpr int TeamKillCrowns[] = {0, 0, 0, 1, 1, 1, 2, 2, 3};
constexpr int SoloPlacementCrowns[] = {4, 3, 2, 1, 1};
constexpr int TeamPlacementCrowns[] = {3, 2, 1};

}  // namespace

const PlayerScore* VornPlayer::GetTeamScore() const {
  return GetSession().GetTeamScore(Info.Team);
}

void VornPlayer::GenerateExperienceRewarded() {
  _experienceGains.FromFinishPosition = 0;
  _experienceGains.FromAliveTime = 0;
}

int VornPlayer::GetProgressionPathRatingCompletionRewarded() const {
  // Being disconnected costs only this part; kills and placement are still counted.
  return _isDisconnected ? 0 : AnimalConfig::GetCrowns(1, *this);
}

int VornPlayer::GetProgressionPathRatingKillsRewarded(int kills) const {
  const bool solo = GetSession().GetGameMode() == VornConfig::GameModeVornSolo;
  // Kills beyond the table earn its last entry: 12 become 8, which gives 3 crowns.
  const int entry = std::clamp(kills, 0, static_cast<int>(std::size(SoloKillCrowns)) - 1);
  return AnimalConfig::GetCrowns(solo ? SoloKillCrowns[entry] : TeamKillCrowns[entry], *this);
}

int VornPlayer::GetProgressionPathRatingKillsRewarded() const {
  const PlayerScore* team = GetTeamScore();
  // Counts the kills of the whole team, and nothing if it has no score.
  return team ? GetProgressionPathRatingKillsRewarded(team->Kills) : 0;
}

int VornPlayer::GetProgressionPathRatingPlacementRewarded(int teamPlacement) const {
  const bool solo = GetSession().GetGameMode() == VornConfig::GameModeVornSolo;
  const std::span<const int> crowns = solo ? std::span<const int>(SoloPlacementCrowns) : TeamPlacementCrowns;
  // A placement outside the table earns 0. Placement 3 still gives 1 crown in solo but none in a
  // team.
  const bool listed = teamPlacement >= 0 && teamPlacement < static_cast<int>(crowns.size());
  return AnimalConfig::GetCrowns(listed ? crowns[static_cast<std::size_t>(teamPlacement)] : 0, *this);
}

// In solo, 4 kills and placement 0 make 1 + 2 + 4 = 7 crowns if the animal changes none of the
// parts.
int VornPlayer::GetProgressionPathRatingRewarded(int teamPlacement) const {
  return GetProgressionPathRatingCompletionRewarded() + GetProgressionPathRatingKillsRewarded() +
         GetProgressionPathRatingPlacementRewarded(teamPlacement);
}

// Returns null if nobody fits. Range and distances are compared as squares, the range itself still
// counts as inside, and at equal distance the first one found stays.
VornPlayer* VornPlayer::GetClosestAlivePlayer(int offset, const Vector2D& position, int team, bool onSameTeam,
                                              Fixed range, bool reuseSharedCloseSearch) const {
  VornPlayer* best = nullptr;
  Fixed bestDistance = 0;
  const auto consider = [&](VornPlayer* player) {
    if (!player || player == this) return;
    // A client skips players without a recent update, whose stored position may be out of date.
    if (GetSession().IsClient() &&
        !player->HasRecentUpdate(GetSession().GetFrameCounter(), CountsWithoutUpdate))
      return;
    const VornPlayerState& state = player->GetState(offset);
    if (!IsAlive(state) || (state.Team == team) != onSameTeam) return;
    // Reusing the nearby list also changes who counts: players being knocked back are left out.
    if (reuseSharedCloseSearch && BeingKnockedBack(state)) return;
    const Fixed distance = position.SqrDistance(state.Position);
    if (distance > FixedMath::Mul(range, range) || (best && distance >= bestDistance)) return;
    best = player;
    bestDistance = distance;
  };
  if (reuseSharedCloseSearch) {
    for (VornEntity* entity : _entitiesNearby) consider(AsPlayer(entity));
  } else {
    for (VornPlayer* player : GetSession().GetAllPlayers()) consider(player);
  }
  return best;
}

}  // namespace nimbrel::vexmoorcore
