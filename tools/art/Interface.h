#pragma once

namespace nimbrel::art {

// What menus are made of: buttons, panels, bars and cards.
void DrawInterface();
// White signs with a dark edge, for buttons.
void DrawSigns();
// Soft dots, rays, splats and other small things that fly about or lie below others.
void DrawEffects();

}  // namespace nimbrel::art
