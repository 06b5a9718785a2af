/*
 * Forwards each helper to the engine's nodes or to the button itself.
 */
#include "support/Buttons.h"

#include "ui/VornButton.h"

namespace nimbrel::tests {

std::vector<VornButton*> FindButtons() {
  return platform::Node::FindComponents<VornButton>();
}
VornButton* ButtonOf(const platform::Node& node) {
  return node.Get<VornButton>();
}
platform::Node& ObjectOf(const VornButton& button) {
  return button.Owner();
}

// Runs the release callback directly, with no touch or tick, and without asking here whether the
// button is interactable.
void Press(const VornButton& button) {
  button.onPointerUpCallback();
}
bool IsInteractable(const VornButton& button) {
  return button.IsInteractable();
}
bool IsSwitchOn(const VornButton& button) {
  return button.IsSwitchOn();
}

}  // namespace nimbrel::tests
