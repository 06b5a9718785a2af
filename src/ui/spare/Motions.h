#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/objects/Event.h"
#include "platform/picture/Sprite.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// Trembles around its place, ever less, and ends exactly there.
class Shake : public Component {
 public:
  float _shakeAmount = 0.7f, _decreaseFactor = 1;

  void DoShake(float duration, float amount, float decreaseFactor);
  void OnFrame() override;
  static constexpr auto Fields() {
    return describe::List(describe::Field("_shakeAmount", &Shake::_shakeAmount),
                          describe::Field("_decreaseFactor", &Shake::_decreaseFactor));
  }

 private:
  float _duration = 0;
  Vector3 _place{0};
};

// Gives the shader of the renderer beside it the value "_Speed".
class ScrollSprite : public Component {
 public:
  void SetSpeed(Vector2 speed);
  void OnStart() override { SetSpeed(_speed); }
  static constexpr auto Fields() { return describe::List(describe::Field("_speed", &ScrollSprite::_speed)); }

 private:
  Vector2 _speed{0, 1};
};

// Switches a keyword of the material of the renderer or graphic beside it, for this one alone.
class SetMaterialShaderKeyword : public Component {
 public:
  bool active = true;
  std::string keyword;

  void Set(bool isActive);
  void OnEnable() override { Set(active); }
  static constexpr auto Fields() {
    return describe::List(describe::Field("active", &SetMaterialShaderKeyword::active),
                          describe::Field("keyword", &SetMaterialShaderKeyword::keyword));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Set", &SetMaterialShaderKeyword::Set)); }
};

// For the events of animations: shows and hides the image beside it.
class HideAnimatorImageOnEnd : public Component {
 public:
  void Show() { SetShown(true); }
  void Hide() { SetShown(false); }
  static constexpr auto Operations() {
    return std::tuple(Operation("Show", &HideAnimatorImageOnEnd::Show),
                      Operation("Hide", &HideAnimatorImageOnEnd::Hide));
  }

 private:
  void SetShown(bool isShown);
};

// Shows one picture after the other, each for so many seconds.
class AnimateSimple : public Component {
 public:
  std::vector<std::shared_ptr<Sprite>> Animation;
  float AnimationSpeed = 1;

  void OnFrame() override;
  static constexpr auto Fields() {
    return describe::List(describe::Field("Animation", &AnimateSimple::Animation),
                          describe::Field("AnimationSpeed", &AnimateSimple::AnimationSpeed));
  }

 private:
  float _timer = 0;
  std::size_t _index = 0;
};

// Its object goes when it is tapped.
class DestroyOnClick : public Component {
 public:
  void OnClick() { Owner().Destroy(); }
  static constexpr auto Operations() { return std::tuple(Operation("OnClick", &DestroyOnClick::OnClick)); }
};

// A hint on the ground: the first model below it shows once the watched object has come as far to the right.
class OnboardingTextHint : public Component {
 public:
  Handle<Node> PlayerTransform;
  Event<> Trigger;  // that once

  void OnWake() override;
  void OnFrame() override;
  static constexpr auto Fields() {
    return describe::List(describe::Field("PlayerTransform", &OnboardingTextHint::PlayerTransform),
                          describe::Field("Trigger", &OnboardingTextHint::Trigger));
  }
};

// Makes particles as large as the rectangle that they belong to: at referenceHeight they are as authored.
class UiParticleScaler : public Component {
 public:
  // Those below the object; otherwise its own.
  bool scaleChildren = true;
  float referenceHeight = 100;

  void OnStart() override;
  static constexpr auto Fields() {
    return describe::List(describe::Field("scaleChildren", &UiParticleScaler::scaleChildren),
                          describe::Field("referenceHeight", &UiParticleScaler::referenceHeight));
  }
};

}  // namespace nimbrel::vexmoor::ui
