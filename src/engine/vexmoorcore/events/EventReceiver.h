#pragma once
#include "engine/hux/math/Vector2D.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/io/PlayerScore.h"

namespace nimbrel::vexmoorcore {

// The player for whom a block of events is written, as far as events need to know it.
class EventReceiver {
 public:
  virtual ~EventReceiver() = default;

  virtual int GetId() const = 0;
  virtual int GetTeam() const = 0;
  // Where a player of the match is now, null when there is none of this id.
  virtual const Vector2D* GetPositionOf(int playerId) const = 0;

  // What the match brought the receiver, once its team has ended at this placement.
  struct Result {
    PlayerScore Score;
    PlayerScore TeamScore;
    PlayerExperienceGains ExperienceGains;
    int RatingAtStart = 0;
    int RatingForCompletion = 0;
    int RatingForKills = 0;
    int RatingForPlacement = 0;
  };
  virtual Result GetResult(int teamPlacement) const = 0;
};

}  // namespace nimbrel::vexmoorcore
