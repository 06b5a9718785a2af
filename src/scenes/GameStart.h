#pragma once
#include <functional>

namespace nimbrel::vexmoor::scenes {

// Everything that stands between a program's main and the first screen. The program has opened the window
// that shows the game and has said where things are: the player's data (Files), the servers
// (SocialServerModule). Others may lie there in a test, but it does nothing else for the game either.
//
// The first screen is the loading screen, which asks for the player's consent, signs in and leads to the
// menu. Whoever shows only a part of the game, without servers, gives `first` to be called in its place.
void StartGame(std::function<void()> first = nullptr);

}  // namespace nimbrel::vexmoor::scenes
