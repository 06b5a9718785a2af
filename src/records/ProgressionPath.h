#pragma once
#include <optional>
#include <string>
#include <vector>

#include "describe/Enums.h"
#include "describe/Fields.h"
#include "records/Rewards.h"

// The crown path: players earn crowns with their animals, and all crowns together place them in a league.
// Each league but the first has a step on the path, with a reward that the player claims.
namespace nimbrel::vexmoor::records {

enum class ProgressionPathLeague : int {
  Wood3,
  Wood2,
  Wood1,
  Bronze3,
  Bronze2,
  Bronze1,
  Silver3,
  Silver2,
  Silver1,
  Gold3,
  Gold2,
  Gold1,
  Diamond3,
  Diamond2,
  Diamond1,
  Elite,
};

struct ProgressionPathStep {
  ProgressionPathLeague Id = ProgressionPathLeague::Wood3;
  int RatingRequired = 0;  // crowns
  RewardContainer Reward;
  bool AutoUnlocked = false;  // needs no claim
  bool MapUnlocked = false;
  bool QuestsUnlocked = false;
  std::string GachaRewardId;  // a reward box, if any

  static constexpr auto Fields() {
    using S = ProgressionPathStep;
    using describe::Field;
    return describe::List(Field("id", &S::Id), Field("ratingRequired", &S::RatingRequired),
                          Field("reward", &S::Reward), Field("autoUnlocked", &S::AutoUnlocked),
                          Field("mapUnlocked", &S::MapUnlocked), Field("questsUnlocked", &S::QuestsUnlocked),
                          Field("gachaRewardId", &S::GachaRewardId));
  }
};

struct ProgressionPathContainer {
  std::vector<ProgressionPathStep> Steps;  // rising; Steps[n - 1] opens league n

  ProgressionPathLeague GetLeagueForProgressionRating(int rating) const;
  bool LeaguedUp(int oldRating, int newRating) const;
  // The lowest league that was reached and whose reward is still to be claimed, or -1.
  int GetClaimableLeague(int rating, const std::vector<int>& claimedLeagues) const;
  // 0 to 1; 1 for the last league, and when the clamp league is already behind.
  float GetNormalizedProgressionIntoNextLeague(int rating,
                                               std::optional<ProgressionPathLeague> clampLeague = {}) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("steps", &ProgressionPathContainer::Steps));
  }
};

}  // namespace nimbrel::vexmoor::records

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::records::ProgressionPathLeague> {
  using E = vexmoor::records::ProgressionPathLeague;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"Wood3", E::Wood3},       {"Wood2", E::Wood2},       {"Wood1", E::Wood1},
      {"Bronze3", E::Bronze3},   {"Bronze2", E::Bronze2},   {"Bronze1", E::Bronze1},
      {"Silver3", E::Silver3},   {"Silver2", E::Silver2},   {"Silver1", E::Silver1},
      {"Gold3", E::Gold3},       {"Gold2", E::Gold2},       {"Gold1", E::Gold1},
      {"Diamond3", E::Diamond3}, {"Diamond2", E::Diamond2}, {"Diamond1", E::Diamond1},
      {"Elite", E::Elite}};
};
