#pragma once
#include <initializer_list>
#include <string_view>

#include "services/Analytics.h"

namespace nimbrel::vexmoor::gameplay {

// How a new player gets on in the first match: first and some third times are sent at once, everything in one
// summary at the end. Other matches count as well, but nothing of theirs is sent.
class OnboardingAnalytics {
 public:
  explicit OnboardingAnalytics(bool isOnboardingGame) : _isSent(isOnboardingGame) {}

  void OnMoved();
  void OnPrimaryAttack();
  void OnHeavyAttack();
  void OnUsePowerUp();
  void OnAimPowerUp();
  void OnPickupWeapon();
  void OnPickupPowerUp();
  void OnSmashedLootContainer();
  void OnAttackedEnemy();
  // By the player; solo: no team mate is on the screen.
  void OnKillingBlow(bool isSolo);
  void OnKill() { ++_killCount; }  // by the team
  void OnDeath(bool isSolo) { ++(isSolo ? _deathsWhenSolo : _deathsWithTeam); }
  void OnEnemyOnScreen(float seconds) { _enemyOnScreenTime += seconds; }
  void OnSpectating(float seconds) { _spectateTime += seconds; }
  void OnRespawnBlocked(float seconds) { _unableToRespawnTime += seconds; }
  void OnStormStep(int step) { _stormSteps = step; }
  void OnLeftGame(bool whileSpectating);
  void SetGameDuration(int seconds) { _gameDuration = seconds; }
  void UpdateFps(float average, float minimum, float maximum);

  void Submit_GameOver() { Submit("game_over", true); }
  void Submit_Disconnected() { Submit("disconnected", false); }
  void Submit_OnPaused() { Submit("paused", false); }

 private:
  struct Milestone {
    int Count;
    std::string_view Event;
  };
  void Count(int& counter, std::initializer_list<Milestone> milestones) const;
  void SubmitFirstSessionEvent(std::string_view name) const;
  void Submit(std::string_view name, bool didComplete);
  services::EventParameters GetSummary() const;

  const bool _isSent;
  int _moves = 0;
  int _primaryAttackCount = 0, _heavyAttackCount = 0, _weaponsPickedUp = 0, _usePowerUpCount = 0,
      _aimPowerUpCount = 0, _powerUpsPickedUp = 0, _lootCratesSmashed = 0, _enemiesAttacked = 0;
  int _killingBlowsWhenSolo = 0, _killingBlowsWithTeam = 0, _killCount = 0;
  int _deathsWhenSolo = 0, _deathsWithTeam = 0;
  float _enemyOnScreenTime = 0, _spectateTime = 0, _unableToRespawnTime = 0;  // seconds
  bool _didComplete = false, _leftGameWhileSpectating = false, _leftGameWhileAlive = false;
  int _gameDuration = 0;  // seconds
  int _stormSteps = 0;
  int _averageFps = 0, _maximumFps = 0, _minimumFps = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
