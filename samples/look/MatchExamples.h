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
void Wait(int frames);

// What the host has of the match, which counts.
vexmoorcore::VornSession& Host();
vexmoorcore::VornPlayer& Self();
// When the start is over, where there is room around.
void StandOnOpenGround();

}  // namespace nimbrel::vexmoor::look
