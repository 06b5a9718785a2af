#pragma once
#include <memory>
#include <vector>

#include "engine/hux/math/Vector2D.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/quest/Quest.h"

namespace nimbrel::vexmoorcore {

class VornPlayer;
class VornSession;
struct VornPlayerState;

// What can happen in a match that a quest may count. Ids are entity ids, teams are team numbers.
class MatchHappenings {
 public:
  virtual ~MatchHappenings() = default;
  virtual void OnElimination(int /*killerId*/, int /*victimId*/, const Vector2D& /*victimPosition*/) {}
  virtual void OnKnockdown(int /*attackerId*/, int /*attackedBy*/, int /*victimId*/) {}
  virtual void OnGameOver(int /*playerId*/, int /*teamPosition*/) {}
  virtual void OnDamage(int /*attackerId*/, int /*attackerTeam*/, int /*victimId*/, int /*victimTeam*/,
                        int /*damageId*/, int /*amount*/) {}
  virtual void OnRevive(int /*reviverId*/) {}
  virtual void OnHealing(int /*healerId*/, int /*targetId*/, int /*healingType*/, int /*amount*/) {}
  virtual void OnHit(int /*attackerId*/, int /*attackerTeam*/, int /*victimId*/, int /*victimTeam*/,
                     int /*hitId*/) {}
  virtual void OnPickup(int /*playerId*/, int /*pickupType*/, int /*count*/) {}
  virtual void OnBreakLootBox(int /*playerId*/, int /*boxId*/) {}
  virtual void OnUseShrine(int /*playerId*/, int /*shrineId*/, int /*teamId*/, bool /*keyShrine*/) {}
  virtual void OnMovement(int /*playerId*/, const VornPlayerState& /*state*/) {}
};

// Advances one goal of one player's quest, and tells that player of its progress.
class Tracker;

// Hands everything that happens on to the goals being tracked, from the last to the first. Only a server
// tracks any: on a client, reports cost nothing and change nothing.
class QuestTracker final : public MatchHappenings {
 public:
  QuestTracker();
  ~QuestTracker() override;
  // Tracks the player's daily quest, if there is one and it can still advance.
  void AddTrackersForPlayer(VornPlayer& player, VornSession& session);
  // The same for any quest of the player. It must stay where it is until the match is over.
  void AddTrackersForQuest(Quest& quest, VornPlayer& player, VornSession& session);
  // After the match: completes the daily quest whose goals are all done, or counts the match towards it.
  static void PostGameHandling(VornPlayer& player);
  static void PostGameHandling(Quest& quest);
  // For crowns that come without the end of the match.
  static void CountCrowns(Quest& quest, int crowns);

  void OnElimination(int killerId, int victimId, const Vector2D& victimPosition) override;
  void OnKnockdown(int attackerId, int attackedBy, int victimId) override;
  void OnGameOver(int playerId, int teamPosition) override;
  void OnDamage(int attackerId, int attackerTeam, int victimId, int victimTeam, int damageId,
                int amount) override;
  void OnRevive(int reviverId) override;
  void OnHealing(int healerId, int targetId, int healingType, int amount) override;
  void OnHit(int attackerId, int attackerTeam, int victimId, int victimTeam, int hitId) override;
  void OnPickup(int playerId, int pickupType, int count) override;
  void OnBreakLootBox(int playerId, int boxId) override;
  void OnUseShrine(int playerId, int shrineId, int teamId, bool keyShrine) override;
  void OnMovement(int playerId, const VornPlayerState& state) override;

 private:
  template <class... Parameters, class... Arguments>
  void Tell(void (MatchHappenings::*operation)(Parameters...), const Arguments&... arguments);

  std::vector<std::unique_ptr<Tracker>> _trackers;
};

}  // namespace nimbrel::vexmoorcore
