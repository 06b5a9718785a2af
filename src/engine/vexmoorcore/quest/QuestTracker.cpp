#include "engine/vexmoorcore/quest/QuestTracker.h"

#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

using GoalType = Quest::Definition::GoalType;

// What a tracker needs of its player's quest. Counting changes the quest's progress in place.
struct TrackedGoal {
  VornPlayer& Player;
  VornSession& Session;
  Quest::Progression& Progression;
  const Quest::Definition::Goal& Goal;
  int GoalIndex;
};

class Tracker : public MatchHappenings {
 public:
  explicit Tracker(const TrackedGoal& tracked) : _tracked(tracked) {}

 protected:
  const Quest::Definition::Goal& Goal() const { return _tracked.Goal; }
  VornPlayer& Player() const { return _tracked.Player; }
  VornSession& Session() const { return _tracked.Session; }

  bool IsMine(int playerId) const { return playerId == _tracked.Player.GetId() && !Progress().completed; }
  bool IsInMyTeam(int playerId) const {
    const VornPlayer* player = Session().GetPlayer(playerId);
    return player && player->Info.Team == Player().Info.Team;
  }
  bool CountsItem(int itemId) const { return Goal().itemId < 1 || Goal().itemId == itemId; }
  bool CountsCategory(int itemId) const {
    if (Goal().weaponCategory == WeaponCategory::None) return true;
    const LootConfig* item = Session().GetConfig().GetLootConfig(itemId);
    return item && item->Category == Goal().weaponCategory;
  }

  void Count(int increment) {
    _tracked.Progression.nimbrel = true;
    Quest::Progression::GoalProgress& goal = Progress();
    goal.progress += increment;
    if (goal.progress >= Goal().amount) {
      goal.progress = Goal().amount;
      goal.completed = true;
    } else if (goal.progress % ReportEvery() != 0) {
      return;
    }
    Session().AddVornEvent(QuestEvent{.PlayerId = _tracked.Player.GetId(),
                                      .QuestId = _tracked.Progression.questId,
                                      .StepId = _tracked.Progression.stepIndex,
                                      .GoalId = _tracked.GoalIndex,
                                      .Progression = goal.progress});
  }

 private:
  Quest::Progression::GoalProgress& Progress() const {
    return _tracked.Progression.goalProgress[static_cast<std::size_t>(_tracked.GoalIndex)];
  }
  // Long goals tell of their progress in steps.
  int ReportEvery() const {
    const int amount = Goal().amount;
    return amount >= 5000 ? 500 : amount >= 1000 ? 100 : amount >= 100 ? 10 : 1;
  }

  TrackedGoal _tracked;
};

namespace {

// Goals that are judged when the match is over for the player's team.
class MatchTracker final : public Tracker {
 public:
  using Tracker::Tracker;
  void OnKnockdown(int, int, int victimId) override { _knockedDown |= victimId == Player().GetId(); }
  void OnGameOver(int playerId, int teamPosition) override {
    if (IsMine(playerId) && Counts(teamPosition)) Count(1);
  }

 private:
  bool Counts(int teamPosition) const {
    switch (Goal().type) {
      case GoalType::TopPlacement:
        return Goal().secondaryAmount >= teamPosition + 1;
      case GoalType::FriendGames:
        return Player().Info.PartyHash > 0;
      case GoalType::TeamBattles:
        return Session().GetGameMode() == VornConfig::GameModeVornTeam;
      case GoalType::SoloBattles:
        return Session().GetGameMode() == VornConfig::GameModeVornSolo;
      case GoalType::WinWithoutDying:
        return teamPosition < 1 && !_knockedDown;
      default:
        return true;
    }
  }

  bool _knockedDown = false;
};

// Goals that count one kind of happening.
class HappeningTracker final : public Tracker {
 public:
  using Tracker::Tracker;
  void OnElimination(int killerId, int, const Vector2D&) override {
    if (Goal().type == GoalType::TeamKills && IsMine(killerId) &&
        Goal().location == Quest::Definition::MapLocation::None) {
      Count(1);
    }
  }
  void OnKnockdown(int attackerId, int attackedBy, int victimId) override {
    if (Goal().type == GoalType::Kills && IsMine(attackerId) && !IsInMyTeam(victimId) &&
        CountsItem(attackedBy) && CountsCategory(attackedBy)) {
      Count(1);
    }
  }
  void OnDamage(int attackerId, int attackerTeam, int victimId, int victimTeam, int damageId, int) override {
    if (Goal().type == GoalType::Damage && IsMine(attackerId) && attackerId != victimId &&
        attackerTeam != victimTeam && CountsItem(damageId) && CountsCategory(damageId)) {
      Count(1);
    }
  }
  void OnRevive(int reviverId) override {
    if (Goal().type == GoalType::Revive && IsMine(reviverId)) Count(1);
  }
  void OnHealing(int healerId, int, int healingType, int) override {
    if (Goal().type == GoalType::Heal && IsMine(healerId) && CountsItem(healingType)) Count(1);
  }
  void OnHit(int attackerId, int attackerTeam, int victimId, int victimTeam, int hitId) override {
    if (Goal().type == GoalType::Hit && IsMine(attackerId) && attackerId != victimId &&
        attackerTeam != victimTeam && CountsItem(hitId)) {
      Count(1);
    }
  }
  void OnPickup(int playerId, int pickupType, int count) override {
    if (Goal().type == GoalType::Pickup && IsMine(playerId) && CountsItem(pickupType)) Count(count);
  }
  void OnBreakLootBox(int playerId, int) override {
    if (Goal().type == GoalType::BreakLootBoxes && IsMine(playerId)) Count(1);
  }
  void OnUseShrine(int playerId, int, int, bool keyShrine) override {
    if (Goal().type == (keyShrine ? GoalType::OpenShop : GoalType::OpenShrine) && IsMine(playerId)) Count(1);
  }
};

// Counts whole tiles walked. A respawn begins a new way.
class WalkingTracker final : public Tracker {
 public:
  using Tracker::Tracker;
  void OnMovement(int playerId, const VornPlayerState& state) override {
    if (!IsMine(playerId)) return;
    if (state.Health < 1) {
      _firstSample = true;
      return;
    }
    if (!_firstSample) {
      const Vector2D way = state.Position - _last;
      _distance += std::max(FixedMath::Abs(way.X), FixedMath::Abs(way.Y));
      if (_distance > FixedMath::One) {
        const int tiles = FixedMath::ToInt(_distance);
        _distance -= FixedMath::Create(tiles);
        Count(tiles);
      }
    }
    _firstSample = false;
    _last = state.Position;
  }

 private:
  bool _firstSample = true;
  Vector2D _last;
  Fixed _distance = 0;
};

// Counts the crowns that the match brings: for its end, and for the team's kills as they happen.
class CrownTracker final : public Tracker {
 public:
  using Tracker::Tracker;
  void OnElimination(int killerId, int, const Vector2D&) override {
    if (!IsMine(killerId)) return;
    const int before = Player().GetProgressionPathRatingKillsRewarded(_eliminations++);
    const int after = Player().GetProgressionPathRatingKillsRewarded(_eliminations);
    if (before < after) Count(after - before);
  }
  void OnGameOver(int playerId, int teamPosition) override {
    if (!IsMine(playerId)) return;
    const int crowns = Player().GetProgressionPathRatingPlacementRewarded(teamPosition) +
                       Player().GetProgressionPathRatingCompletionRewarded();
    if (crowns > 0) Count(crowns);
  }

 private:
  int _eliminations = 0;
};

std::unique_ptr<Tracker> CreateTracker(const TrackedGoal& goal) {
  switch (goal.Goal.type) {
    case GoalType::Games:
    case GoalType::TopPlacement:
    case GoalType::FriendGames:
    case GoalType::WinWithoutDying:
    case GoalType::TeamBattles:
    case GoalType::SoloBattles:
      return std::make_unique<MatchTracker>(goal);
    case GoalType::Walk:
      return std::make_unique<WalkingTracker>(goal);
    case GoalType::Crowns:
      return std::make_unique<CrownTracker>(goal);
    default:
      return std::make_unique<HappeningTracker>(goal);
  }
}

}  // namespace

QuestTracker::QuestTracker() = default;
QuestTracker::~QuestTracker() = default;

void QuestTracker::AddTrackersForPlayer(VornPlayer& player, VornSession& session) {
  if (player.DailyGachaQuest) AddTrackersForQuest(*player.DailyGachaQuest, player, session);
}

void QuestTracker::AddTrackersForQuest(Quest& quest, VornPlayer& player, VornSession& session) {
  Quest::Progression& progression = quest.progression;
  if (progression.state == Quest::State::Completed || progression.state == Quest::State::Done) return;
  const Quest::Definition::Step* step = quest.CurrentStep();
  if (!step) return;
  // The progress comes from another server, which may know the quest with fewer goals.
  const std::size_t goals = std::min(step->goals.size(), progression.goalProgress.size());
  for (std::size_t i = 0; i < goals; ++i) {
    _trackers.push_back(CreateTracker({player, session, progression, step->goals[i], static_cast<int>(i)}));
  }
}

void QuestTracker::PostGameHandling(VornPlayer& player) {
  if (player.DailyGachaQuest) PostGameHandling(*player.DailyGachaQuest);
}

void QuestTracker::PostGameHandling(Quest& quest) {
  Quest::Progression& progression = quest.progression;
  const Quest::Definition::Step* step = quest.CurrentStep();
  if (!step || !progression.nimbrel || !progression.AllGoalsAreDone()) return;
  const Quest::Definition::MatchRules& rules = step->matchRules;
  if (rules.type != Quest::Definition::MatchRules::Type::MultipleTimes ||
      ++progression.progressionForMultipleMatches >= rules.numberOfMatches) {
    progression.state = Quest::State::Completed;
  }
}

void QuestTracker::CountCrowns(Quest& quest, int crowns) {
  Quest::Progression& progression = quest.progression;
  const Quest::Definition::Step* step = quest.CurrentStep();
  if (!step || progression.state == Quest::State::Completed || progression.state == Quest::State::Done)
    return;
  for (std::size_t i = 0; i < std::min(step->goals.size(), progression.goalProgress.size()); ++i) {
    Quest::Progression::GoalProgress& goal = progression.goalProgress[i];
    if (step->goals[i].type != GoalType::Crowns || goal.completed) continue;
    progression.nimbrel = true;
    goal.progress = std::min(goal.progress + crowns, step->goals[i].amount);
    goal.completed = goal.progress == step->goals[i].amount;
  }
}

template <class... Parameters, class... Arguments>
void QuestTracker::Tell(void (MatchHappenings::*operation)(Parameters...), const Arguments&... arguments) {
  for (auto tracker = _trackers.rbegin(); tracker != _trackers.rend(); ++tracker)
    (**tracker.*operation)(arguments...);
}

void QuestTracker::OnElimination(int killerId, int victimId, const Vector2D& victimPosition) {
  Tell(&MatchHappenings::OnElimination, killerId, victimId, victimPosition);
}
void QuestTracker::OnKnockdown(int attackerId, int attackedBy, int victimId) {
  Tell(&MatchHappenings::OnKnockdown, attackerId, attackedBy, victimId);
}
void QuestTracker::OnGameOver(int playerId, int teamPosition) {
  Tell(&MatchHappenings::OnGameOver, playerId, teamPosition);
}
void QuestTracker::OnDamage(int attackerId, int attackerTeam, int victimId, int victimTeam, int damageId,
                            int amount) {
  Tell(&MatchHappenings::OnDamage, attackerId, attackerTeam, victimId, victimTeam, damageId, amount);
}
void QuestTracker::OnRevive(int reviverId) {
  Tell(&MatchHappenings::OnRevive, reviverId);
}
void QuestTracker::OnHealing(int healerId, int targetId, int healingType, int amount) {
  Tell(&MatchHappenings::OnHealing, healerId, targetId, healingType, amount);
}
void QuestTracker::OnHit(int attackerId, int attackerTeam, int victimId, int victimTeam, int hitId) {
  Tell(&MatchHappenings::OnHit, attackerId, attackerTeam, victimId, victimTeam, hitId);
}
void QuestTracker::OnPickup(int playerId, int pickupType, int count) {
  Tell(&MatchHappenings::OnPickup, playerId, pickupType, count);
}
void QuestTracker::OnBreakLootBox(int playerId, int boxId) {
  Tell(&MatchHappenings::OnBreakLootBox, playerId, boxId);
}
void QuestTracker::OnUseShrine(int playerId, int shrineId, int teamId, bool keyShrine) {
  Tell(&MatchHappenings::OnUseShrine, playerId, shrineId, teamId, keyShrine);
}
void QuestTracker::OnMovement(int playerId, const VornPlayerState& state) {
  Tell(&MatchHappenings::OnMovement, playerId, state);
}

}  // namespace nimbrel::vexmoorcore
