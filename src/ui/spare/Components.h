#pragma once

namespace nimbrel::vexmoor::ui {

// Widgets that scene files may use and none does so far. Whoever gives one to a scene moves it up to the
// others.
void RegisterSpareWidgets();

}  // namespace nimbrel::vexmoor::ui
