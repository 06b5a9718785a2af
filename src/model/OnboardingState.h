#pragma once
#include "model/Preference.h"

namespace nimbrel::vexmoor::model {

// A new player's first games. What the first match teaches is remembered on the device.
class OnboardingState {
 public:
  static constexpr int GamesOfOnboarding = 20;

  Preference<bool> HasShownForcedVideoAd{"OnboardingForcedVideoAd"};
  Preference<bool> HasPressedMiniMapButton{"VexOnboardingMiniMap"};
  Preference<bool> HasPressedChatButton{"VexOnboardingChat"};
  Preference<bool> HasSatNameOnce{"VexOnboardingname"};
  Preference<int> NumberOfBoxesBroken{"VexOnboardingBreakBox"};
  // These two keys have each other's names. Devices have them stored like that.
  Preference<int> NumberOfWeaponsPickedUp{"VexOnboardingLootGear"};
  Preference<int> NumberOfGearPickedUp{"VexOnboardingLootWeapon"};

  bool FirstOnboardingGame() const;  // no match yet
  bool IsOnboardingCompleted() const;
  // Whether it is time to ask for a name.
  bool ShowChooseName() const;
};

}  // namespace nimbrel::vexmoor::model
