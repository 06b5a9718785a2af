#pragma once
#include <optional>

#include "core/time/Clock.h"
#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::ui {

// A short confirmation that rises and fades over whatever screen is open, and outlives it.
class FloatingText : public Component {
 public:
  // The backdrop, which moves; the text lies on it.
  Handle<Image> Shadow;
  Handle<Label> Text;

  // The one before goes straight to its fading out.
  static void CreateFloatingText(std::string_view term, float lifeTime, const ParamValues& headerParams = {});

  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Shadow", &FloatingText::Shadow),
                          describe::Field("Text", &FloatingText::Text),
                          describe::Field("fadeInTime", &FloatingText::_fadeInTime),
                          describe::Field("fadeOutTime", &FloatingText::_fadeOutTime));
  }

 private:
  static inline Handle<FloatingText> _instance;
  float _shadowInitialAlpha = 1;
  float _timer = 0, _lifeTime = 2, _fadeInTime = 0.15f, _fadeOutTime = 0.15f;
};

// A text at a place on the screen that shows itself for four seconds.
class PopupText : public Component {
 public:
  Handle<Label> TextLabel;
  Handle<Outline> OutlineEffect;

  static void LoadPopupTextResources();
  static PopupText* CreateTextPopupInScreenSpace(Node& anchor, Vector3 screenPosition,
                                                 const std::string& text);
  static PopupText* CreateTextPopupInScreenSpace(Node& anchor, Vector3 screenPosition,
                                                 const std::string& text, Color textColour,
                                                 Color outlineColour);
  void DelayAnimation(float seconds);
  // Moves on the way, in the world or relative to the anchor.
  void SetDeltaPosition(Vector3 delta);
  void SetLocalDeltaPosition(Vector3 offset, Vector3 delta);

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("TextLabel", &PopupText::TextLabel),
                          describe::Field("Outline", &PopupText::OutlineEffect));
  }

 private:
  void Show(bool shown);

  std::optional<core::Time> _createdAtTimestamp;
  float _secondsToLive = 4;
  bool _animatePosition = false, _animatePositionLocal = false;
  Vector3 _startPosition{0}, _targetPosition{0};
};

}  // namespace nimbrel::vexmoor::ui
