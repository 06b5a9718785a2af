/*
 * Adds level, outfit and number of games to a ranking entry, described on top of the entry's own
 * fields.
 */
#pragma once
#include "describe/Fields.h"
#include "records/Leagues.h"
#include "records/Outfit.h"

namespace nimbrel::vexmoor::records {

// A player of a ranking, looked at closely.
struct RankedPlayerDetails : RankedPlayer {
  int MasterLevel = 0;
  Outfit ActiveOutfit;
  int NumberOfGames = 0;

  static constexpr auto Fields() {
    using S = RankedPlayerDetails;
    // The strings are the names in the data, so renaming a member must not change them. A new
    // member needs an entry here to be described.
    return describe::Extend<RankedPlayer>(describe::Field("im", &S::MasterLevel),
                                          describe::Field("fa", &S::ActiveOutfit),
                                          describe::Field("ae", &S::NumberOfGames));
  }
};

}  // namespace nimbrel::vexmoor::records
