#pragma once
#include <deque>
#include <optional>

#include "platform/draw/Canvas.h"
#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::ui {

class VornButton;

// One step of an explanation.
struct OverlayParameters {
  // Only this one can be tapped; without it a tap anywhere goes on.
  Handle<VornButton> ButtonToAllowPressesOn = nullptr;
  std::function<void()> OnPressCallback = nullptr;
  std::string HelperText = {};  // a term, for the guide's bubble
  ParamValues LocalizationParameters = {};
  std::optional<int> OverrideTextXPosition = {}, OverrideTextYPosition = {};  // of the bubble
  float AvatarOffset = 0;                                                     // of the guide, to the right
  // The overlay stays for the next step, and only the hint goes.
  bool KeepAlive = false;
  bool HideBackground = false;         // nothing is dimmed, and all can be tapped
  bool TransparentBackground = false;  // nothing is dimmed, and nothing else can be tapped
  // The button itself is tapped where it is, not a copy of it above the dimming.
  bool DoNotCopyButton = false;
  // The hand that points at the button; zeros leave it as it is.
  Vector3 HelperClickPosition{0}, HelperClickScale{0};
  float HelperClickRotation = 0;  // degrees
};

// Dims the screen and lets the player tap one button, at which a hand points. There is one at a time: what is
// asked for while it is open takes its place, and the actions run one with each tap.
class ForceClickOverlay : public Component {
 public:
  Handle<Image> Background;
  Handle<Node> CopyContainer, Guide, Bubble;
  Handle<Localize> HelperLabel;

  // Null when the template is missing.
  static ForceClickOverlay* CreateOverlay(OverlayParameters parameters);
  // Runs none of the actions that wait.
  static void ForceCloseOverlay();
  // The back key does nothing while there is one.
  static bool LockDown() { return _alive > 0; }

  void MoveLeft(float delta);
  VornButton* GetClonedButton() const { return _copy.Get(); }
  void ClickedOnFadedArea();

  void OnWake() override { ++_alive; }
  void OnDestroy() override { --_alive; }
  void OnFrame() override;

  static constexpr auto Fields() {
    using O = ForceClickOverlay;
    using describe::Field;
    return describe::List(Field("Background", &O::Background), Field("CopyContainer", &O::CopyContainer),
                          Field("Guide", &O::Guide), Field("Bubble", &O::Bubble),
                          Field("HelperLabel", &O::HelperLabel));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ClickedOnFadedArea", &ForceClickOverlay::ClickedOnFadedArea));
  }

 private:
  // What has no way out of its own closes by itself.
  static constexpr float SecondsWithoutWayOut = 5;

  void HookButton();
  void UnhookButton();
  void PlaceHand(Node& parent);
  void ShowHint();
  void Close();

  static inline Handle<ForceClickOverlay> _lastInstantiatedOverlay;
  static inline std::deque<std::function<void()>> _actionList;
  static inline int _alive = 0;

  OverlayParameters _step;
  Handle<VornButton> _copy;
  Handle<Node> _hand;
  Handle<CanvasGroup> _hidden;  // what hides the button below its copy
  int _listener = 0;            // on the button itself
  std::optional<Vector3> _bubbleStart;
  float _forcedCloseIn = 0;
};

}  // namespace nimbrel::vexmoor::ui
