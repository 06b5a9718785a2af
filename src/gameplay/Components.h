#pragma once

namespace nimbrel::vexmoor::gameplay {

// Makes the mappers known, so that scenes can name them.
void RegisterMappers();
// Characters, and how they come into pictures of the interface and of the match.
void RegisterAvatar();
// Everything of a match on the screen.
void RegisterMatch();

}  // namespace nimbrel::vexmoor::gameplay
