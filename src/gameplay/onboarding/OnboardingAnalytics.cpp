/*
 * Tallies what a player does during one match and reports it in two ways. Handlers for single
 * deeds pass their counter to Count, which sends a milestone event at the moment its number is
 * reached, while Submit sends the collected figures as one event. Both ways out test _isSent, so
 * the counting itself needs no test. Counters are never reset, so one object stands for one match.
 */
#include "gameplay/onboarding/OnboardingAnalytics.h"

#include <string>

#include "model/VexAnalytics.h"

namespace nimbrel::vexmoor::gameplay {

using model::VexAnalytics;

namespace {
constexpr std::string_view Prefix = "onboarding_first_session_";
}

void OnboardingAnalytics::SubmitFirstSessionEvent(std::string_view name) const {
  if (_isSent) VexAnalytics::LogSimpleEvent(std::string(Prefix).append(name), true);
}

// Compares after raising the counter and only for equality, so a milestone is sent once per
// object. On the third primary attack the counter goes from 2 to 3: the entry for 1 no longer
// matches, the entry for 3 is sent.
void OnboardingAnalytics::Count(int& counter, std::initializer_list<Milestone> milestones) const {
  ++counter;
  for (const Milestone& one : milestones) {
    if (one.Count == counter) SubmitFirstSessionEvent(one.Event);
  }
}

void OnboardingAnalytics::OnMoved() {
  Count(_moves, {{1, "did_move"}});
}
void OnboardingAnalytics::OnPrimaryAttack() {
  Count(_primaryAttackCount, {{1, "primary_attack"}, {3, "primary_attack_3_times"}});
}
void OnboardingAnalytics::OnHeavyAttack() {
  Count(_heavyAttackCount, {{1, "heavy_attack"}, {3, "heavy_attack_3_times"}});
}
void OnboardingAnalytics::OnUsePowerUp() {
  Count(_usePowerUpCount, {{1, "powerup"}, {3, "powerup_3_times"}});
}
void OnboardingAnalytics::OnAimPowerUp() {
  Count(_aimPowerUpCount, {{1, "aim_powerup"}, {3, "aim_powerup_3_times"}});
}
void OnboardingAnalytics::OnPickupWeapon() {
  // Starts at 2 because the first pickup replaces nothing worth reporting: the second sends
  // swap_weapon, the third swap_weapon_more_than_once.
  Count(_weaponsPickedUp, {{2, "swap_weapon"}, {3, "swap_weapon_more_than_once"}});
}
void OnboardingAnalytics::OnPickupPowerUp() {
  Count(_powerUpsPickedUp, {{2, "swap_powerup"}, {3, "swap_powerup_more_than_once"}});
}
void OnboardingAnalytics::OnSmashedLootContainer() {
  Count(_lootCratesSmashed, {{1, "smashed_loot_crate"}});
}
void OnboardingAnalytics::OnAttackedEnemy() {
  Count(_enemiesAttacked, {{1, "attacked_enemy"}});
}
void OnboardingAnalytics::OnKillingBlow(bool isSolo) {
  isSolo ? Count(_killingBlowsWhenSolo, {{1, "fight_victory_solo"}})
         : Count(_killingBlowsWithTeam, {{1, "fight_victory_team"}});
}

// Sets both flags, so exactly one is true afterwards. Both stay false in a match that was not left
// this way.
void OnboardingAnalytics::OnLeftGame(bool whileSpectating) {
  _leftGameWhileSpectating = whileSpectating;
  _leftGameWhileAlive = !whileSpectating;
}

void OnboardingAnalytics::UpdateFps(float average, float minimum, float maximum) {
  _averageFps = static_cast<int>(average);
  _minimumFps = static_cast<int>(minimum);
  _maximumFps = static_cast<int>(maximum);
}

void OnboardingAnalytics::Submit(std::string_view name, bool didComplete) {
  // Must be stored before GetSummary reads it. Nothing here stops a second summary; whoever calls
  // decides how often one goes out.
  _didComplete = didComplete;
  if (_isSent) VexAnalytics::LogEvent(std::string(Prefix).append(name), GetSummary());
}

services::EventParameters OnboardingAnalytics::GetSummary() const {
  // Cuts the fraction off only when the summary is made: the sums stay floats, or frames of a few
  // hundredths of a second would each add 0.
  const auto seconds = [](float time) { return static_cast<int>(time); };
  return {{"didMove", _moves > 0},
          {"primaryAttackCount", _primaryAttackCount},
          {"heavyAttackCount", _heavyAttackCount},
          {"weaponsPickedUp", _weaponsPickedUp},
          {"usePowerUpCount", _usePowerUpCount},
          {"aimPowerUpCount", _aimPowerUpCount},
          {"powerUpsPickedUp", _powerUpsPickedUp},
          {"lootCratesSmashed", _lootCratesSmashed},
          {"didAttackEnemy", _enemiesAttacked > 0},
          {"enemyOnScreenTime", seconds(_enemyOnScreenTime)},
          {"killCount", _killCount},
          {"killingBlowsWhenSolo", _killingBlowsWhenSolo},
          {"killingBlowsWithTeam", _killingBlowsWithTeam},
          {"deathsWhenSolo", _deathsWhenSolo},
          {"deathsWithTeam", _deathsWithTeam},
          {"spectateTime", seconds(_spectateTime)},
          {"unableToRespawnTime", seconds(_unableToRespawnTime)},
          {"didComplete", _didComplete},
          {"gameDuration", _gameDuration},
          {"leftGameWhileSpectating", _leftGameWhileSpectating},
          {"leftGameWhileAlive", _leftGameWhileAlive},
          {"stormSteps", _stormSteps},
          {"averageFps", _averageFps},
          {"maximumFps", _maximumFps},
          {"minimumFps", _minimumFps}};
}

}  // namespace nimbrel::vexmoor::gameplay
