#pragma once
#include "engine/vexmoorcore/events/EventReceiver.h"

namespace nimbrel::vexmoorcore {

class VornPlayer;

// A player of a match as a receiver of its events: EncodeAllEvents(stream, events, PlayerReceiver(player),
// ...).
class PlayerReceiver final : public EventReceiver {
 public:
  explicit PlayerReceiver(const VornPlayer& player) : _player(player) {}

  int GetId() const override;
  int GetTeam() const override;
  const Vector2D* GetPositionOf(int playerId) const override;
  Result GetResult(int teamPlacement) const override;

 private:
  const VornPlayer& _player;
};

}  // namespace nimbrel::vexmoorcore
