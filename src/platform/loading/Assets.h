#pragma once

namespace nimbrel::platform {

// How pictures, sprites, shaders, materials, fonts and models are read from the app's files.
void RegisterDrawnAssets();

}  // namespace nimbrel::platform
