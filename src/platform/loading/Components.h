#pragma once

namespace nimbrel::platform {

// Makes the components and assets of the engine layer known to scene files. Every other module has such a
// list too; that of the widgets begins with this one, and so does an engine that is reset.
void RegisterPlatformComponents();

}  // namespace nimbrel::platform
