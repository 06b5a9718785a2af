#include "ui/Motions.h"

#include <algorithm>
#include <utility>

#include "core/log/Logger.h"
#include "navigation/ChangeScene.h"
#include "platform/draw/Particles.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::ui {

void SpinTransform::OnFrame() {
  Owner().Rotation = Owner().Rotation * FromEuler(anglesToRotatePerSecond * Time::Frame());
}

void CloseSceneOnClick::OnFrame() {
  if (Delay > 0) Delay -= Time::Frame();
  if (std::exchange(_close, false)) navigation::ChangeScene::UnloadSceneOf(*this);
}

void ForceMoveParticles::OnLateFrame() {
  auto* const system = Owner().Get<ParticleSystem>();
  if (!system) {
    core::Loggers::Game.Error("Missing particle system in ForceMoveParticles");
    return Owner().Destroy();
  }
  const float before = _passed;
  _passed += Time::Frame();
  if (_passed < delay) return;
  auto& live = system->Live();
  if (live.empty() && !system->IsPlaying()) return Owner().Destroy();
  if (!Target) return;
  if (before < delay || _starts.empty()) {
    _starts.clear();
    for (const auto& particle : live) _starts.push_back(particle.Position);
    return;
  }
  const float share = secondsToComplete > 0 ? std::min((_passed - delay) / secondsToComplete, 1.0f) : 1;
  const Vector3 target = Owner().ToLocal(Target->Position());
  const std::size_t count = std::min(live.size(), _starts.size());
  for (std::size_t i = 0; i < count; ++i) {
    live[i].Position = Eased(_starts[i], _starts[i] * spreadAtEnd + target, share, easingFunction);
  }
}

}  // namespace nimbrel::vexmoor::ui
