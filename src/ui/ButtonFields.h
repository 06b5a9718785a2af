#pragma once
#include "platform/loading/RegisterComponent.h"

// For the files that list a module's components. Many of those have buttons in their fields; what scene files
// do with such a field is compiled with the buttons, so that the long lists needn't include VornButton.h and
// stay as they are when it changes.
namespace nimbrel {
namespace vexmoor::ui {
class VornButton;
void RegisterButtons();
}  // namespace vexmoor::ui

extern template struct describe::JsonForm<platform::Handle<vexmoor::ui::VornButton>>;
extern template void platform::detail::Redirect(platform::Handle<vexmoor::ui::VornButton>&,
                                                const platform::Copies&);
}  // namespace nimbrel
