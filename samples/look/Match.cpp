#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "model/Storage.h"
#include "platform/describe/SceneFiles.h"
#include "platform/device/Device.h"
#include "platform/scene/Camera.h"
#include "platform/scene/Engine.h"
#include "platform/scene/Time.h"
#include "practice/PracticeMatch.h"
#include "samples/look/Example.h"

namespace nimbrel::vexmoor::look {
namespace {

using namespace platform;

// A bot plays; the match has begun when the scene is loaded.
void BeginMatch(const char* level, int mode, std::int64_t seed) {
  Device::UtcClock = [] {
    return Device::Moment(std::chrono::seconds(1'766'491'200)) +
           std::chrono::duration_cast<Device::Moment::duration>(
               std::chrono::duration<double>(Time::RealSinceStart()));
  };
  Camera::Main()->Owner().Destroy();
  SceneFiles::Template("Match/Camera")->Copy().KeepAlive();
  model::Storage::Instance().PlayerAccount->SetIdentity("00000000-0000-0000-0000-000000000001", "token");
  auto& match =
      practice::PracticeMatch::Begin({.Level = level, .GameMode = mode, .Seed = seed, .IsWatched = true});
  for (int i = 0; i < 4000 && !match.IsReady(); ++i) Engine::Tick(1.0 / 32);
}

const Example solo("ingame", [] { BeginMatch("Farm_solo", vexmoorcore::VornConfig::GameModeVornSolo, 3); });
const Example desert("ingame/desert",
                     [] { BeginMatch("Canyon_team", vexmoorcore::VornConfig::GameModeVornTeam, 5); });

}  // namespace
}  // namespace nimbrel::vexmoor::look
