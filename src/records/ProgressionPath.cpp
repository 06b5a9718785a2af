/*
 * Places a crown count in a league by walking the steps, and answers the rest from that league:
 * whether a new rating moved the player up, which reward is still open, and how far the next
 * league is. A league's number, less one, is the index of its step, so the steps must be rising
 * and without gaps.
 */
#include "records/ProgressionPath.h"

#include <algorithm>

namespace nimbrel::vexmoor::records {

ProgressionPathLeague ProgressionPathContainer::GetLeagueForProgressionRating(int rating) const {
  ProgressionPathLeague league = ProgressionPathLeague::Wood3;
  // Stops at the first step out of reach, so a step out of order would hide those behind it. An
  // empty path gives Wood3.
  for (const ProgressionPathStep& step : Steps) {
    if (step.RatingRequired > rating) break;
    league = step.Id;
  }
  return league;
}

bool ProgressionPathContainer::LeaguedUp(int oldRating, int newRating) const {
  return newRating > oldRating &&
         GetLeagueForProgressionRating(newRating) > GetLeagueForProgressionRating(oldRating);
}

int ProgressionPathContainer::GetClaimableLeague(int rating, const std::vector<int>& claimedLeagues) const {
  const int reached =
      std::min(static_cast<int>(GetLeagueForProgressionRating(rating)), static_cast<int>(Steps.size()));
  for (int league = 1; league <= reached; ++league) {
    const bool isClaimed =
        std::find(claimedLeagues.begin(), claimedLeagues.end(), league) != claimedLeagues.end();
    if (!Steps[static_cast<std::size_t>(league - 1)].AutoUnlocked && !isClaimed) return league;
  }
  return -1;
}

float ProgressionPathContainer::GetNormalizedProgressionIntoNextLeague(
    int rating, std::optional<ProgressionPathLeague> clampLeague) const {
  const ProgressionPathLeague league = GetLeagueForProgressionRating(rating);
  if (league == ProgressionPathLeague::Elite || (clampLeague && *clampLeague < league)) return 1;
  // Wood3 has no step, so the next league's step sits at this league's own number. With steps at
  // 100 and 300, a rating of 150 is in Wood2: (150 - 100) / (300 - 100) = 0.25.
  const auto next = static_cast<std::size_t>(league);
  // A path may end early, and a downloaded one may name leagues that it has no steps for.
  if (next >= Steps.size()) return 1;
  const int from = next == 0 ? 0 : Steps[next - 1].RatingRequired;
  const int to = Steps[next].RatingRequired;
  return to > from ? static_cast<float>(rating - from) / static_cast<float>(to - from) : 1;
}

}  // namespace nimbrel::vexmoor::records
