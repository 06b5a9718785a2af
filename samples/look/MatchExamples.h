#pragma once
#include "gameplay/match/GameController.h"

// A match of bots that examples look at.
namespace nimbrel::vexmoor::look {

// Before its scene is loaded.
void BeginTeamMatch();
void BeginDesertMatch();
// Nine seconds later.
gameplay::GameController& BegunMatch();
// Without drawing.
void PassFrame();

}  // namespace nimbrel::vexmoor::look
