#pragma once
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// Asks whether the player would rate the game in the phone's store: now, in some days, or never.
class RateTheGameOverlay : public Component {
 public:
  static void ShowRateAppPrompt();

  void RateNow();
  void RateLater();
  void RateNever();

  static constexpr auto Operations() {
    using R = RateTheGameOverlay;
    return std::tuple(Operation("RateNow", &R::RateNow), Operation("RateLater", &R::RateLater),
                      Operation("RateNever", &R::RateNever));
  }

 private:
  void RemoveSelf();
};

}  // namespace nimbrel::vexmoor::scenes
