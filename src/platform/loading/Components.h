#pragma once

namespace nimbrel::platform {

// Makes the components and assets of the engine layer known to scene files. Happens by itself, before the
// first file is read; every other module has such a list too, and whoever starts the app calls it.
void RegisterPlatformComponents();

}  // namespace nimbrel::platform
