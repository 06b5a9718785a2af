#pragma once
#include <cstdlib>

#include "core/log/Logger.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/loop/Engine.h"
#include "scenes/startup/ConfigUpdate.h"
#include "scenes/startup/LoadingScene.h"

namespace nimbrel::tests {

// The process in which scenes::StartGame is called next, as if it were a new one: nothing is left of the game
// before. Nobody sees or hears it.
inline void BeginProcess() {
  using namespace vexmoor;
  setenv("ALSOFT_DRIVERS", "null", 0);
  platform::Engine::Draw = [] { platform::Drawing::Next().Clear(); };
  core::SetLogOutput(nullptr);
  model::Storage::ClearStorage();
  model::BaseAnalyticCall::Run = {};
  model::VexAnalytics::Counters = {};
  model::VexAnalytics::ServiceDependencyStatus = false;
  model::VexRemoteConfig::Forget();
  scenes::LoadingScene::HasConsent = false;
  scenes::ConfigUpdate::TriedVersion.clear();
}

}  // namespace nimbrel::tests
