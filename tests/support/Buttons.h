#pragma once
#include <vector>

#include "platform/objects/Node.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

// What tests of screens ask of buttons. Compiled once: a test that includes no more than this stays as it is
// when VornButton.h changes.
namespace nimbrel::tests {

using vexmoor::ui::VornButton;

// All of the open scenes, also those that can't be seen.
std::vector<VornButton*> FindButtons();
// Null when the object isn't one.
VornButton* ButtonOf(const platform::Node& node);
platform::Node& ObjectOf(const VornButton& button);

// As if it were let go after a tap, whatever lies above it.
void Press(const VornButton& button);
bool IsInteractable(const VornButton& button);
bool IsSwitchOn(const VornButton& button);

}  // namespace nimbrel::tests
