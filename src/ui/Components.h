#pragma once

namespace nimbrel::vexmoor::ui {

// Makes the widgets known to scene files. Whoever starts the client calls it first.
void RegisterWidgets();

}  // namespace nimbrel::vexmoor::ui
