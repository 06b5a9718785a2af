#pragma once
#include "core/time/Clock.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::navigation {

// Starts the game anew, softly, when the player comes back after hours: connections and countdowns are stale
// by then. The loading scene makes it by asking for it; it lives on through all scenes.
class Singularity : public Component {
 public:
  static Singularity& Instance();
  // Also for whoever needs a fresh start: the account is gone, or the player wants it.
  static void ShutdownRestart();

  void OnStart() override;
  void OnPause(bool paused) override;

 private:
  static inline Handle<Singularity> _instance;
  core::Time _pauseTime{};  // as a clock on the wall shows it
};

}  // namespace nimbrel::vexmoor::navigation
