/*
 * Tells how far a new player has come, from the number of matches that the account has counted.
 */
#include "model/OnboardingState.h"

#include "model/Storage.h"
#include "model/VexRemoteConfig.h"

namespace nimbrel::vexmoor::model {

bool OnboardingState::FirstOnboardingGame() const {
  return Storage::Instance().PlayerAccount->GamesPlayed.Get() == 0;
}

bool OnboardingState::IsOnboardingCompleted() const {
  return Storage::Instance().PlayerAccount->GamesPlayed.Get() >= GamesOfOnboarding;
}

bool OnboardingState::ShowChooseName() const {
  const PlayerAccount& account = *Storage::Instance().PlayerAccount;
  // If the remote value is 3, the question is due from 3 to 19 games, while HasSatNameOnce is
  // unset and a free change is left.
  return !IsOnboardingCompleted() && !HasSatNameOnce.Get() && account.HaveFreeNameChange &&
         account.GamesPlayed.Get() >= VexRemoteConfig::Instance().GetValueInt("games_before_promt_username");
}

}  // namespace nimbrel::vexmoor::model
