/*
 * Keeps one component alive through scene changes that notes when the app is paused, and loads the
 * soft restart once a pause has lasted more than two hours.
 */
#include "navigation/Singularity.h"

#include "navigation/ChangeScene.h"
#include "services/BaseAnalyticCall.h"
#include "services/Clock.h"
#include "services/GameService.h"

namespace nimbrel::vexmoor::navigation {

using services::BaseAnalyticCall;
using services::Clock;

Singularity& Singularity::Instance() {
  if (!_instance) _instance = &Node::Make("_SINGULARITY").Add<Singularity>();
  return *_instance;
}

void Singularity::ShutdownRestart() {
  navigation::ChangeScene::LoadScene(navigation::ChangeScene::softRestart, false);
}

void Singularity::OnStart() {
  // An unpause without a pause before it then counts from here, not from Time{}, which would look
  // like hours.
  _pauseTime = Clock::Now();
  Owner().KeepAlive();
}

void Singularity::OnPause(bool paused) {
  BaseAnalyticCall::LogBreadcrumb(paused ? "Pause app" : "Unpause app");
  if (paused) {
    _pauseTime = Clock::Now();
    return;
  }
  services::GameService::Instance().OnResumed();
  if (Clock::Now() - _pauseTime > std::chrono::hours(2)) ShutdownRestart();
}

}  // namespace nimbrel::vexmoor::navigation
