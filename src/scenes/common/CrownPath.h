#pragma once
#include <string>
#include <vector>

#include "records/ProgressionPath.h"

// What screens show of the crown path: the leagues that a player climbs with all crowns together, and what
// waits in each.
namespace nimbrel::vexmoor::scenes {

enum class PathReward { None, Coins, Avatar, Accessory, Map, Quests, Chest };
PathReward GetPathReward(const records::ProgressionPathStep& step);

// Waiting: the server hasn't said yet.
enum class PathCellState { Waiting, Claimable, Claimed, NotYetUnlocked };
PathCellState GetPathCellState(const records::ProgressionPathStep& step, int rating, bool isClaimed,
                               bool isWaiting);

// The share of the way from a league to the next one that these crowns are, 0..1.
float GetPathShare(const records::ProgressionPathContainer& path, int league, int rating);
// Where the row of leagues is scrolled to, 0..1, to show the one that the player is in.
float GetPathScroll(const records::ProgressionPathContainer& path, int rating);

// New crowns run up the bar that leads to the league after the player's own and, when they reach it, the bar
// of the one after that.
struct PathMove {
  bool IsOnNext;
  float From, To;  // of the bar, 0..1
  int RatingFrom, RatingTo;
  float Delay, Seconds;
};
// In order. Nothing when there are no new crowns.
std::vector<PathMove> GetPathMoves(const records::ProgressionPathContainer& path, int league, int rating,
                                   int gained, float seconds);

// Crowns for the end of a match, for knock-outs and for the place.
struct CrownGains {
  int Completion = 0, Kills = 0, Placement = 0;
  int Total() const { return Completion + Kills + Placement; }
  bool operator==(const CrownGains&) const = default;
  // "+3", and "0".
  static std::string Text(int crowns) { return (crowns > 0 ? "+" : "") + std::to_string(crowns); }
  // An animal can have only so many: what is too much is taken from the place first. Returns how much that
  // is.
  int Clamp(int rating, int most);
};

}  // namespace nimbrel::vexmoor::scenes
