#pragma once
#include "model/PlayerAccount.h"

namespace nimbrel::vexmoor::model {

// The player's animals: which of them can have their next level, and which the player hasn't looked at since
// they were won. The latter is kept on the device.
struct Animals {
  // With the stars and coins that the account has now.
  static bool CanAffordUpgrade(const PlayerAccount& account, int avatarId);
  // Of those that the player owns: stars may come before their animal.
  static int GetAvailableAnimalUpgradeCount();

  static int GetUnseenAnimalCount();
  static bool IsAnimalUnseen(int avatarId);
  static bool IsAnimalSeen(int avatarId) { return !IsAnimalUnseen(avatarId); }
  static void SetAnimalSeen(int avatarId);
  static void SetAnimalUnseen(int avatarId);
  // Of all that the player owns.
  static void SetAllAnimalsSeen();
  static void SetAllAnimalsUnseen();
};

}  // namespace nimbrel::vexmoor::model
