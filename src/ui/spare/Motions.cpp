#include "ui/spare/Motions.h"

#include <utility>

#include "platform/device/Log.h"
#include "platform/draw/Particles.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"
#include "platform/values/Random.h"

namespace nimbrel::vexmoor::ui {

void Shake::DoShake(float duration, float amount, float decreaseFactor) {
  // During another shake the object isn't at its place.
  if (_duration <= 0) _place = Owner().LocalPosition();
  _duration = duration;
  _shakeAmount = amount;
  _decreaseFactor = decreaseFactor;
}

void Shake::OnFrame() {
  if (_duration <= 0) return;
  _duration -= Time::Frame() * _decreaseFactor;
  Owner().SetLocalPosition(_duration > 0 ? _place + Random::InUnitSphere() * _shakeAmount : _place);
}

void AnimateSimple::OnFrame() {
  if (Animation.empty()) return;
  _timer -= Time::Frame();
  if (_timer > 0) return;
  _timer = AnimationSpeed;
  _index = (_index + 1) % Animation.size();
  if (auto* const renderer = Owner().Get<SpriteRenderer>()) renderer->Sprite = Animation[_index];
}

void OnboardingTextHint::OnWake() {
  if (auto* const model = Owner().GetBelow<MeshRenderer>(true)) model->SetEnabled(false);
}

void OnboardingTextHint::OnFrame() {
  if ((PlayerTransform ? PlayerTransform->Position().x : 0) < Owner().Position().x) return;
  if (auto* const model = Owner().GetBelow<MeshRenderer>(true)) model->SetEnabled(true);
  std::exchange(Trigger, {})();
}

void ScrollSprite::SetSpeed(Vector2 speed) {
  _speed = speed;
  if (auto* const renderer = Owner().Get<Renderer>())
    renderer->Values.SetVector("_Speed", Color(speed, 0, 0));
}

void SetMaterialShaderKeyword::Set(bool isActive) {
  active = isActive;
  if (auto* const renderer = Owner().Get<Renderer>(); renderer && renderer->OwnMaterial()) {
    renderer->OwnMaterial()->SetKeyword(keyword, active);
  } else if (auto* const graphic = Owner().Get<Graphic>(); graphic && graphic->Material) {
    graphic->Material = graphic->Material->Copy();
    graphic->Material->SetKeyword(keyword, active);
  } else {
    Log::Error("{0}: Failed to get material!", Owner().Path());
  }
}

void HideAnimatorImageOnEnd::SetShown(bool isShown) {
  if (auto* const image = Owner().Get<Image>()) image->SetEnabled(isShown);
}

void UiParticleScaler::OnStart() {
  if (!Owner().Rect) return;
  const Vector3 scale(Owner().Size().y / referenceHeight);
  if (!scaleChildren) {
    Owner().Scale = scale;
    return;
  }
  for (const ParticleSystem* system : Owner().GetAllBelow<ParticleSystem>(true))
    system->Owner().Scale = scale;
}

}  // namespace nimbrel::vexmoor::ui
