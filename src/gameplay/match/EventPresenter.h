#pragma once
#include <vector>

#include "engine/vexmoorcore/events/VornEvent.h"
#include "gameplay/match/GameController.h"

namespace nimbrel::vexmoor::gameplay {

// Turns what the server says happened into what the player sees and hears.
class EventPresenter : public Component {
 public:
  // Shrines are about to open.
  bool GotShrineActivatedEvent = false;
  // Loot that fell out of a shrine and had no visual yet.
  std::vector<vexmoorcore::ShrineLootDropEvent> LootDropEvents;

  // By the last news of a death, a return or the end of a team.
  int GetPlayersAlive() const { return _playersAlive; }
  int GetTeamsActive() const { return _teamsActive; }
  int GetKillCount() const { return _killCount; }

  void HandleServerEvent(const vexmoorcore::VornEvent& event);

 private:
  int _playersAlive = 0, _teamsActive = 0, _killCount = 0;
  int _multiKillCount = 0, _multiKillCountStartFrame = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
