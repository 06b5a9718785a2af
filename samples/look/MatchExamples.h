#pragma once
#include "engine/vexmoorcore/io/VornInput.h"
#include "gameplay/match/ShownMatch.h"

// A match of bots that examples look at.
namespace nimbrel::vexmoor::look {

// Before its scene is loaded.
void BeginTeamMatch();
void BeginDesertMatch();
// Nine seconds later.
gameplay::ShownMatch& BegunMatch();
// It stands still from then on: nothing changes what is shown.
void HaltMatch();
// Without drawing.
void PassFrame();
void Wait(int frames);

// What the host has of the match, which counts.
vexmoorcore::VornSession& Host();
vexmoorcore::VornPlayer& Self();
// The local player does this from now on, in place of the bot.
void Hold(const vexmoorcore::VornInput& held, int frames);
// When the start is over, where there is room around; the local player does nothing there.
void StandOnOpenGround();

}  // namespace nimbrel::vexmoor::look
