#include "platform/loop/Engine.h"

#include <algorithm>
#include <cmath>

#include "platform/audio/Audio.h"
#include "platform/device/Device.h"
#include "platform/device/Preferences.h"
#include "platform/device/Resources.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Drawing.h"
#include "platform/input/Input.h"
#include "platform/loading/Components.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loading/Scenes.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Lifecycle.h"
#include "platform/objects/MainThread.h"
#include "platform/objects/Node.h"
#include "platform/objects/Routine.h"
#include "platform/objects/Time.h"
#include "platform/ui/Layout.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::platform {
namespace {

bool ticks = false, quits = false;

}  // namespace

void Engine::Tick(double seconds) {
  if (ticks) return;
  ticks = true;
  seconds = std::max(seconds, 0.0);
  ++Time::_frameCount;
  Time::_renderedFrame = std::max(static_cast<float>(seconds), 1e-6f);
  Time::_frame = static_cast<float>(seconds * Time::_scale);
  Time::_now += seconds * Time::_scale;
  Time::_realNow += seconds;

  MainThread::RunCalls();
  Scenes::CarryOutRequests();
  Canvas::FitAll();
  Input::Dispatch();
  LayoutRule::RunNew();
  Lifecycle::CallStarts();

  // As many steps as the picture is long, at least one, while that keeps them within 8 ms of their time: a
  // picture that is a hair short or long gets one all the same, not none or two.
  const double length = seconds * Time::_scale, slack = std::min(0.008, Time::_fixedStep / 4.0);
  Time::_toFixedStep += length;
  for (long wanted = std::max(1l, std::lround(length / Time::_fixedStep));
       Time::_toFixedStep >= Time::_fixedStep + (wanted > 0 ? -slack : slack); --wanted) {
    Time::_toFixedStep -= Time::_fixedStep;
    Time::_inFixedStep = true;
    Lifecycle::CallHooks(hooks::FixedStep);
    Routines::Resume(Routines::Round::FixedStep);
    Time::_inFixedStep = false;
  }

  Lifecycle::CallHooks(hooks::Frame);
  Routines::Resume(Routines::Round::Frame);
  Tween::AdvanceAll();
  Lifecycle::CallStarts();
  Lifecycle::CallHooks(hooks::Animate);
  Lifecycle::CallHooks(hooks::LateFrame);
  Canvas::FitAll();
  LayoutGroup::RebuildAll();
  try {
    Draw ? Draw() : Drawing::Frame();
  } catch (...) {
    Lifecycle::ReportException("drawing");
  }
  Audio::Update();
  Routines::Resume(Routines::Round::EndOfFrame);
  Lifecycle::Bury();
  ticks = false;
}

// ---------------------------------------------------------------- the app

void Engine::Pause(bool paused) {
  Audio::Pause(paused);
  if (paused) Input::LiftAll();
  for (Component* component : Node::FindComponents<Component>()) {
    Lifecycle::Guarded(component->Owner(), "OnPause", [&] { component->OnPause(paused); });
  }
  // The system may end an app in the background without a word.
  Preferences::Save();
}

void Engine::Quit() {
  if (quits) return;
  quits = true;
  for (Component* component : Node::FindComponents<Component>()) {
    Lifecycle::Guarded(component->Owner(), "OnQuit", [&] { component->OnQuit(); });
  }
  Preferences::Save();
}

bool Engine::IsQuitting() {
  return quits;
}

void Engine::Reset() {
  RegisterPlatformComponents();
  MainThread::Forget();
  Scenes::Reset();
  Drawing::Reset();
  Tween::Reset();
  SceneFiles::Reset();
  Resources::Reset();
  Localisation::Reset();
  Input::Reset();
  Preferences::Save();
  Preferences::Forget();
  ProtectedStore::Forget();
  Audio::Close();
  Device::Reset();
  Lifecycle::Reset();
  quits = false;
  Draw = nullptr;
  Time::_frame = 0;
  Time::_renderedFrame = 1e-6f;
  Time::_fixedStep = 0.02f;
  Time::_scale = 1;
  Time::_now = Time::_realNow = Time::_levelLoadedAt = Time::_toFixedStep = 0;
  Time::_frameCount = 0;
}

void Time::SetFixedStep(float seconds) {
  if (seconds > 0) _fixedStep = seconds;
}
void Time::SetScale(float scale) {
  _scale = std::max(scale, 0.0f);
}

}  // namespace nimbrel::platform
