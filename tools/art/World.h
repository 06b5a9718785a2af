#pragma once

namespace nimbrel::art {

// The ground of all levels as one sheet, and everything that stands on it, into data/Images/world.
void DrawGround();
void DrawScenery();

}  // namespace nimbrel::art
