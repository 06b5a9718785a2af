#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::tests {

// All players of a host's match in one place: nobody falls, and who strays from the crowd is back within a
// second. To be called before each frame.
inline void KeepFighting(vexmoorcore::VornSession& session) {
  const hux::Vector2D centre = session.GetPlayer(0)->GetCurrentState().Position;
  for (vexmoorcore::VornPlayer* player : session.GetAllPlayers()) {
    player->GetCurrentState().Health = session.GetConfig().MaxHealth;
    if (session.GetFrameCounter() % 30 == 0 && player->GetId() != 0)
      player->GetCurrentState().Position =
          centre + hux::Vector2D::FromDoubles(player->GetId() % 4 - 1.5, player->GetId() / 4 - 1.0);
  }
}

}  // namespace nimbrel::tests
