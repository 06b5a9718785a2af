/*
 * Publishes this component as Instance, which Displays() needs set, and looks up the three
 * displays that sit beside it.
 */
#include "gameplay/hud/MatchDisplays.h"

#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchHud.h"

namespace nimbrel::vexmoor::gameplay {

void MatchDisplays::OnWake() {
  Instance = this;
  Hud = Owner().Get<MatchHud>();
  Controls = Owner().Get<MatchControls>();
  Announcer = Owner().Get<MatchAnnouncer>();
}

}  // namespace nimbrel::vexmoor::gameplay
