/*
 * Carries the match results that GameOverEvent holds for a player and a team, as plain counters,
 * each listed with the format it has on the wire.
 */
#pragma once
#include "engine/vexmoorcore/state/Wire.h"

namespace nimbrel::vexmoorcore {

// What a player, or a team together, has done in a match.
struct PlayerScore {
  int HeartsDamaged = 0;
  int Kills = 0;
  int HealingDone = 0;
  int Deaths = 0;

  // Sender and receiver must agree on this list, both on the counters in it and on their formats.
  static constexpr auto Fields() {
    // clang-format off
    return describe::List(
        describe::Field("HeartsDamaged", &PlayerScore::HeartsDamaged, Int<4>{}),
        describe::Field("Kills",         &PlayerScore::Kills,         Int<4>{}),
        describe::Field("HealingDone",   &PlayerScore::HealingDone,   Int<4>{}),
        describe::Field("Deaths",        &PlayerScore::Deaths,        Int<4>{}));
    // clang-format on
  }
};

struct PlayerExperienceGains {
  int FromFinishPosition = 0;
  int FromAliveTime = 0;
  int FromKills = 0;

  // The total doesn't travel; it is added up from the three parts when asked for: 100, 40 and 60
  // give 200.
  int GetTotalExperienceRewarded() const { return FromFinishPosition + FromAliveTime + FromKills; }

  static constexpr auto Fields() {
    using S = PlayerExperienceGains;
    return describe::List(describe::Field("FromFinishPosition", &S::FromFinishPosition, Int<4>{}),
                          describe::Field("FromAliveTime", &S::FromAliveTime, Int<4>{}),
                          describe::Field("FromKills", &S::FromKills, Int<4>{}));
  }
};

}  // namespace nimbrel::vexmoorcore
