#include "scenes/matchflow/LandingVotes.h"

#include <algorithm>

namespace nimbrel::vexmoor::scenes {

using hux::FixedMath;
using hux::Vector2D;
using netplay::gameserver::LobbyState;

bool LandingVotes::Set(int identity, Vector2D spot) {
  const auto vote = std::ranges::find(_votes, identity, &Vote::Identity);
  if (vote == _votes.end()) {
    _votes.push_back({identity, spot});
    return true;
  }
  vote->Spot = spot;
  return false;
}

std::optional<Vector2D> LandingVotes::FindNear(int identity, Vector2D point, float tiles) const {
  const Vote* nearest = nullptr;
  for (const Vote& vote : _votes) {
    if (vote.Identity == identity) continue;
    if (!nearest || point.SqrDistance(vote.Spot) <= point.SqrDistance(nearest->Spot)) nearest = &vote;
  }
  if (!nearest || FixedMath::ToFloat(point.SqrDistance(nearest->Spot)) >= tiles * tiles) return std::nullopt;
  return nearest->Spot;
}

std::optional<int> LandingVotes::FindWinner(Vector2D landing) const {
  const auto winner =
      std::ranges::min_element(_votes, {}, [&](const Vote& vote) { return landing.SqrDistance(vote.Spot); });
  return winner == _votes.end() ? std::nullopt : std::optional(winner->Identity);
}

Landings Landings::Of(const LobbyState& lobby, int ownTeam) {
  Landings landings;
  Vector2D sum;
  int members = 0;
  std::vector<int> shown;
  for (auto player = lobby.players.rbegin(); player != lobby.players.rend(); ++player) {
    const Vector2D start(hux::Fixed{player->spawnPositionX}, hux::Fixed{player->spawnPositionY});
    if (player->team == ownTeam) {
      sum.Add(start);
      ++members;
    } else if (std::ranges::find(shown, player->team) == shown.end()) {
      shown.push_back(player->team);
      landings.Enemies.push_back(start);
    }
  }
  if (members > 0) landings.Own = sum / members;
  return landings;
}

std::optional<int> GetMateIndex(const LobbyState& lobby, int ownTeam, int ownIdentity, int identity) {
  if (identity == ownIdentity) return std::nullopt;
  int before = 0;
  bool isMate = false;
  for (const auto& player : lobby.players) {
    if (player.team != ownTeam || player.identity == ownIdentity) continue;
    if (player.identity == identity) isMate = true;
    if (player.identity < identity) ++before;
  }
  return isMate ? std::optional(before) : std::nullopt;
}

}  // namespace nimbrel::vexmoor::scenes
