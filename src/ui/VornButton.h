#pragma once
#include <map>
#include <vector>

#include "platform/input/Input.h"
#include "platform/objects/Event.h"
#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::utils {
class Sequencer;
}

namespace nimbrel::vexmoor::ui {

enum class VornButtonType { Default = 0, Toggle = 1, Switch = 2 };
enum class ToggleGroupName { Group0 = 0, Group1 = 1, Group2 = 2, Group3 = 3 };

// How an image or label looks in a state of its button. The default look is what it has when the button
// initialises.
struct ToggleImageOverride {
  Handle<Image> Target;
  std::shared_ptr<Sprite> ToggledSprite, DefaultSprite;
  std::shared_ptr<Material> ToggledMaterial, DefaultMaterial;

  static constexpr auto Fields() {
    using O = ToggleImageOverride;
    return describe::List(describe::Field("Target", &O::Target),
                          describe::Field("ToggledSprite", &O::ToggledSprite),
                          describe::Field("ToggledMaterial", &O::ToggledMaterial));
  }
};

struct ToggleTextOverride {
  Handle<RichLabel> Target;
  std::shared_ptr<Material> ToggledMaterial, DefaultMaterial;

  static constexpr auto Fields() {
    using O = ToggleTextOverride;
    return describe::List(describe::Field("Target", &O::Target),
                          describe::Field("ToggledMaterial", &O::ToggledMaterial));
  }
};

using ImageOverrides = std::vector<ToggleImageOverride>;
using TextOverrides = std::vector<ToggleTextOverride>;

// Every control of the menus that can be tapped: a plain button, a toggle of which one in its group is
// selected, or a switch whose owner sets its state. The click is the release.
//
// Three sequencers on the same object are played on press, release and exit; with fewer, none is.
class VornButton : public Component, public PressTarget {
 public:
  VornButtonType buttonType = VornButtonType::Default;
  // A drag on it scrolls or turns something, and is no tap. Found out when the button initialises.
  bool scrollViewButton = false;
  ToggleGroupName group = ToggleGroupName::Group0;
  ImageOverrides toggleImageOverrides, switchOnImageOverrides, switchOffImageOverrides,
      disabledImageOverrides;
  TextOverrides toggleTextOverrides, switchOnTextOverrides, switchOffTextOverrides, disabledTextOverrides;
  Event<> onPointerDownCallback, onPointerUpCallback, onPointerExitCallback;

  // Runs by itself when the button wakes, or is first told how to look.
  void Initialize();
  // One that isn't takes no presses and has its disabled look.
  void SetIsInteractable(bool interactable);
  bool IsInteractable() const { return _interactable; }
  void SetImageAndTextOverrides(ImageOverrides& images, TextOverrides& texts, bool revert);
  void ToggleSelect() { SetToggled(true); }
  void ToggleDeselect() { SetToggled(false); }
  void SetToggled(bool toggled);
  bool IsToggled() const { return _toggled; }
  void SetSwitch(bool newSwitch);
  bool IsSwitchOn() const { return _switchOn; }

  void OnWake() override { Initialize(); }
  void OnDestroy() override;
  void OnPointerDown(const Touch& touch) override;
  void OnPointerUp(const Touch& touch) override;
  void OnPointerExit(const Touch& touch) override;

  static constexpr auto Fields() {
    using B = VornButton;
    using describe::Field;
    return describe::List(Field("buttonType", &B::buttonType), Field("group", &B::group),
                          Field("toggleImageOverrides", &B::toggleImageOverrides),
                          Field("toggleTextOverrides", &B::toggleTextOverrides),
                          Field("switchOnImageOverrides", &B::switchOnImageOverrides),
                          Field("switchOnTextOverrides", &B::switchOnTextOverrides),
                          Field("switchOffImageOverrides", &B::switchOffImageOverrides),
                          Field("switchOffTextOverrides", &B::switchOffTextOverrides),
                          Field("disabledImageOverrides", &B::disabledImageOverrides),
                          Field("disabledTextOverrides", &B::disabledTextOverrides),
                          Field("onPointerDownCallback", &B::onPointerDownCallback),
                          Field("onPointerUpCallback", &B::onPointerUpCallback),
                          Field("onPointerExitCallback", &B::onPointerExitCallback));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ToggleSelect", &VornButton::ToggleSelect),
                      Operation("ToggleDeselect", &VornButton::ToggleDeselect),
                      Operation("SetIsInteractable", &VornButton::SetIsInteractable));
  }

 private:
  void Exit();

  bool _pressed = false, _exited = false, _toggled = false, _switchOn = false;
  bool _initialized = false, _interactable = true;
  Vector2 _pressCoordinate{0};
  double _inputDownTime = 0;
  Handle<Sequencer> _onHold, _onRelease, _onExit;
};

// Holds the toggles of all open scenes, by the scene's build index and the group. It lives in a scene that
// stays, and wakes before the first toggle.
class ToggleButtonGroup : public Component {
 public:
  static inline Handle<ToggleButtonGroup> Instance;

  void AddToggleButtonToScene(VornButton& button, const Scene& scene, ToggleGroupName group);
  void RemoveToggleButtonFromScene(VornButton& button, const Scene& scene, ToggleGroupName group);
  void OnToggleButtonSelected(VornButton& button, const Scene& scene, ToggleGroupName group);
  // Sorted by their places under their parents, or in the order of registration. An index that fits none
  // deselects them all.
  void SetToggleButtonSelectedByIndex(const Scene& scene, ToggleGroupName group, int index,
                                      bool sortByChildIndex);
  void RemoveSceneButtons(int sceneBuildIndex) { _buttonDictionary.erase(sceneBuildIndex); }

  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  using Buttons = std::vector<Handle<VornButton>>;
  // Null, with an error line, when there are none.
  Buttons* Find(const Scene& scene, ToggleGroupName group);

  std::map<int, std::map<ToggleGroupName, Buttons>> _buttonDictionary;
  int _listener = 0;
};

// Beside a button that leads out of its screen, or closes a popup: the back key presses it. Of several, the
// one in front counts; without a button it keeps the key from what lies below.
class BackKeyButton : public Component {};

// Turns a character about its vertical axis, one degree for each pixel.
class RotatePlayerMesh : public Component, public DragTarget {
 public:
  Handle<Node> toRotate;

  void OnBeginDrag(const Touch& touch) override { _lastDrag = touch.Position; }
  void OnDrag(const Touch& touch) override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("toRotate", &RotatePlayerMesh::toRotate));
  }

 private:
  Vector2 _lastDrag{0};
};

}  // namespace nimbrel::vexmoor::ui

namespace nimbrel::describe {
template <>
struct EnumNames<vexmoor::ui::VornButtonType> {
  using T = vexmoor::ui::VornButtonType;
  static constexpr std::pair<std::string_view, T> Names[] = {
      {"Default", T::Default}, {"Toggle", T::Toggle}, {"Switch", T::Switch}};
};
template <>
struct EnumNames<vexmoor::ui::ToggleGroupName> {
  using G = vexmoor::ui::ToggleGroupName;
  static constexpr std::pair<std::string_view, G> Names[] = {
      {"Group0", G::Group0}, {"Group1", G::Group1}, {"Group2", G::Group2}, {"Group3", G::Group3}};
};
}  // namespace nimbrel::describe
