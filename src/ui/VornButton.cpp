/*
 * Turns touches on menu buttons into callbacks, sequences and looks, and makes a tapped toggle
 * deselect the others of its group. A press is noted when the finger goes down, given up when it
 * drags or slides away, and counted as a click when it lifts. Toggles enter a table by scene build
 * index and group when they initialise, and a release goes back through that table to restyle the
 * group. Looks are swapped between captured defaults and overrides, so the defaults have to be
 * captured before the first swap.
 */
#include "ui/VornButton.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "platform/input/Input.h"
#include "platform/loading/Scenes.h"
#include "platform/objects/Time.h"
#include "platform/ui/Layout.h"
#include "ui/ButtonFields.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::ui {
namespace {

// Stores what the targets show at this moment. Run after an override was applied, it would keep
// that override as the default.
void CaptureDefaults(ImageOverrides& images, TextOverrides& texts) {
  for (ToggleImageOverride& look : images) {
    if (!look.Target) continue;
    look.DefaultSprite = look.Target->Sprite;
    look.DefaultMaterial = look.Target->Material;
  }
  for (ToggleTextOverride& look : texts) {
    if (look.Target) look.DefaultMaterial = look.Target->Material;
  }
}

void PlayIfPresent(const Handle<Sequencer>& sequencer) {
  if (sequencer) sequencer->Play();
}

}  // namespace

// ---------------------------------------------------------------- the button

void VornButton::Initialize() {
  // Both waking and each change of look lead here. A second run would register a toggle twice and
  // capture overridden looks as defaults.
  if (_initialized) return;
  _initialized = true;
  scrollViewButton = Owner().GetInParents<ScrollView>() || Owner().Get<RotatePlayerMesh>();
  const auto sequencers = Owner().GetAll<Sequencer>();
  // The position in the list decides the role, and a fourth or later sequencer is left out.
  if (sequencers.size() >= 3) {
    _onHold = sequencers[0];
    _onRelease = sequencers[1];
    _onExit = sequencers[2];
  }
  CaptureDefaults(disabledImageOverrides, disabledTextOverrides);
  // Switch looks need no captured default, because SetSwitch goes from one override to the other
  // and never reverts.
  if (buttonType != VornButtonType::Toggle) return;
  if (ToggleButtonGroup* groups = ToggleButtonGroup::Instance.Get()) {
    groups->AddToggleButtonToScene(*this, Owner().InScene(), group);
  } else {
    core::Loggers::System.Error("{0} is a toggle, but there is no ToggleButtonGroup", Owner().Name);
  }
  CaptureDefaults(toggleImageOverrides, toggleTextOverrides);
}

void VornButton::OnDestroy() {
  ToggleButtonGroup* groups = ToggleButtonGroup::Instance.Get();
  if (buttonType == VornButtonType::Toggle && groups) {
    groups->RemoveToggleButtonFromScene(*this, Owner().InScene(), group);
  }
}

void VornButton::SetIsInteractable(bool interactable) {
  _interactable = interactable;
  SetImageAndTextOverrides(disabledImageOverrides, disabledTextOverrides, interactable);
}

// Calls Initialize first, since a look may be set before the button has woken. An override sprite
// or material that is null is written as null, not skipped.
void VornButton::SetImageAndTextOverrides(ImageOverrides& images, TextOverrides& texts, bool revert) {
  Initialize();
  for (ToggleImageOverride& look : images) {
    if (!look.Target) continue;
    look.Target->Sprite = revert ? look.DefaultSprite : look.ToggledSprite;
    look.Target->Material = revert ? look.DefaultMaterial : look.ToggledMaterial;
  }
  for (ToggleTextOverride& look : texts) {
    if (look.Target) look.Target->Material = revert ? look.DefaultMaterial : look.ToggledMaterial;
  }
}

// Changes this button only. To have the others deselected as well, go through ToggleButtonGroup.
void VornButton::SetToggled(bool toggled) {
  _toggled = toggled;
  SetImageAndTextOverrides(toggleImageOverrides, toggleTextOverrides, !toggled);
}

void VornButton::SetSwitch(bool newSwitch) {
  _switchOn = newSwitch;
  SetImageAndTextOverrides(newSwitch ? switchOnImageOverrides : switchOffImageOverrides,
                           newSwitch ? switchOnTextOverrides : switchOffTextOverrides, false);
}

void VornButton::OnPointerDown(const Touch& touch) {
  // A selected toggle ignores presses, so tapping it again neither calls back nor deselects it.
  if (!_interactable || _toggled) return;
  _inputDownTime = Time::SinceLevelLoad();
  _pressed = true;
  _exited = false;
  _pressCoordinate = touch.Position;
  onPointerDownCallback();
  PlayIfPresent(_onHold);
}

void VornButton::OnPointerUp(const Touch& touch) {
  if (_exited || !_interactable || _toggled) return;
  // Compares only where the finger went down and where it lifted. With a threshold of 10, a
  // distance of 10 ends in Exit and 9.9 is a click.
  if (scrollViewButton && glm::distance(touch.Position, _pressCoordinate) >= Input::DragThreshold()) {
    Exit();
    return;
  }
  _pressed = false;
  // Runs before the group is told, so the callback still sees this toggle as not selected.
  onPointerUpCallback();
  PlayIfPresent(_onRelease);
  ToggleButtonGroup* groups = ToggleButtonGroup::Instance.Get();
  if (buttonType == VornButtonType::Toggle && groups) {
    groups->OnToggleButtonSelected(*this, Owner().InScene(), group);
  }
}

// A finger that slides off in the first moment still clicks when it is lifted.
void VornButton::OnPointerExit(const Touch&) {
  if (_exited || Time::SinceLevelLoad() - _inputDownTime <= 0.1) return;
  _exited = true;
  // After a completed click _pressed is false, so a later exit sets the flag but calls nothing.
  if (_pressed) Exit();
}

void VornButton::Exit() {
  _exited = true;
  _pressed = false;
  onPointerExitCallback();
  PlayIfPresent(_onExit);
}

// ---------------------------------------------------------------- groups

void ToggleButtonGroup::OnWake() {
  if (Instance) core::Loggers::System.Error("Already set ToggleButtonGroup static Instance");
  Instance = this;
}

void ToggleButtonGroup::OnEnable() {
  // The listener holds a plain this, so OnDisable has to remove it before the component goes.
  _listener = Scenes::OnUnloaded().Add([this](const Scene& scene) { RemoveSceneButtons(scene.BuildIndex); });
}

void ToggleButtonGroup::OnDisable() {
  Scenes::OnUnloaded().Remove(_listener);
}

void ToggleButtonGroup::OnDestroy() {
  // Another one may have taken its place.
  if (Instance == this) Instance = nullptr;
}

void ToggleButtonGroup::AddToggleButtonToScene(VornButton& button, const Scene& scene,
                                               ToggleGroupName group) {
  // Creates the scene and group entries on first use. The list keeps the order of registration,
  // which SetToggleButtonSelectedByIndex may count by.
  _buttonDictionary[scene.BuildIndex][group].emplace_back(&button);
}

void ToggleButtonGroup::RemoveToggleButtonFromScene(VornButton& button, const Scene& scene,
                                                    ToggleGroupName group) {
  // Looks up without creating, so a button destroyed after its scene's entry was dropped doesn't
  // bring that entry back.
  const auto groups = _buttonDictionary.find(scene.BuildIndex);
  if (groups == _buttonDictionary.end()) return;
  const auto buttons = groups->second.find(group);
  if (buttons != groups->second.end()) std::erase(buttons->second, &button);
}

ToggleButtonGroup::Buttons* ToggleButtonGroup::Find(const Scene& scene, ToggleGroupName group) {
  const auto groups = _buttonDictionary.find(scene.BuildIndex);
  if (groups == _buttonDictionary.end()) {
    core::Loggers::System.Error("Missing scene in dictionary {0}", scene.Name);
    return nullptr;
  }
  const auto buttons = groups->second.find(group);
  if (buttons == groups->second.end()) {
    core::Loggers::System.Error("Missing buttons for group {0} in scene {1}", describe::EnumName(group),
                                scene.Name);
    return nullptr;
  }
  // Points into the map itself, and holds until RemoveSceneButtons erases the scene.
  return &buttons->second;
}

void ToggleButtonGroup::OnToggleButtonSelected(VornButton& button, const Scene& scene,
                                               ToggleGroupName group) {
  Buttons* buttons = Find(scene, group);
  if (!buttons) return;
  // The loop below dereferences each entry, so null ones have to go first.
  std::erase(*buttons, nullptr);
  // With three buttons this visits 2, 1, 0, and with none it doesn't run. The chosen one is set
  // last, so its look wins on a target it shares with another.
  for (std::size_t i = buttons->size(); i-- > 0;) {
    if (!((*buttons)[i] == &button)) (*buttons)[i]->SetToggled(false);
  }
  button.SetToggled(true);
}

void ToggleButtonGroup::SetToggleButtonSelectedByIndex(const Scene& scene, ToggleGroupName group, int index,
                                                       bool sortByChildIndex) {
  Buttons* buttons = Find(scene, group);
  if (!buttons) return;
  if (buttons->empty()) {
    core::Loggers::System.Error("No buttons for group {0} in scene {1}", describe::EnumName(group),
                                scene.Name);
    return;
  }
  std::erase(*buttons, nullptr);
  // Sorting a copy leaves the registration order in the table for calls that want it.
  Buttons ordered = *buttons;
  if (sortByChildIndex) {
    // Buttons under different parents can have equal sibling indices; a stable sort keeps those in
    // registration order.
    std::stable_sort(ordered.begin(), ordered.end(), [](const auto& a, const auto& b) {
      return a->Owner().SiblingIndex() < b->Owner().SiblingIndex();
    });
  }
  // The index is signed because it ends at -1, also when the list is empty. Three toggles and
  // index 1 give false, true, false.
  for (int i = static_cast<int>(ordered.size()) - 1; i >= 0; --i) ordered[i]->SetToggled(i == index);
}

void RotatePlayerMesh::OnDrag(const Touch& touch) {
  if (!toRotate) return;
  // A finger going from x 100 to 130 turns the node by 100 - 130 = -30. Storing the position
  // afterwards makes the next step count from there.
  toRotate->Rotation = toRotate->Rotation * FromEuler(Vector3(0, _lastDrag.x - touch.Position.x, 0));
  _lastDrag = touch.Position;
}

// ---------------------------------------------------------------- in scene files

void RegisterButtons() {
  RegisterComponent<VornButton>("VornButton");
  RegisterComponent<ToggleButtonGroup>("ToggleButtonGroup");
  RegisterComponent<BackKeyButton>("BackKeyButton");
  RegisterComponent<RotatePlayerMesh>("RotatePlayerMesh");
}

}  // namespace nimbrel::vexmoor::ui

namespace nimbrel {
// Instantiates both templates for button handles here, so that code which only sees their
// declarations can link.
template struct describe::JsonForm<platform::Handle<vexmoor::ui::VornButton>>;
template void platform::detail::Redirect(platform::Handle<vexmoor::ui::VornButton>&, const platform::Copies&);
}  // namespace nimbrel
