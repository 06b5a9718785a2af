/*
 * Gives a bot its picture of the surroundings and decides from it whether to run. DoHeavyBotLogic
 * looks around once in a number of calls and stores the nearest enemy, friend, knocked-out
 * players, loot and crate, along with the summed strength of both sides. ShouldFlee and
 * ShouldAvoidFight work from these stored results, so who is near and how strong they are can be
 * some calls old, while the positions are read afresh. FleeFromEnemy turns a decision to run into
 * a joystick direction.
 */
#include <algorithm>

#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/Nearest.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int LookAroundEveryFrames = 45;
// Measured from the bot to either side, so the view is a box 36 tiles wide and 22 high.
constexpr Fixed SeeOtherPlayersRangeX = 18 * FixedMath::One;
constexpr Fixed SeeOtherPlayersRangeY = 11 * FixedMath::One;
constexpr Fixed SeeLootRange = 15 * FixedMath::One;

// Each axis is tested alone and the edge still counts. From (0, 0) a thing at (17, 10) is seen,
// while one at (5, 12) is not, although it is nearer.
bool IsOnScreen(const Vector2D& from, const Vector2D& position) {
  return !FixedMath::AbsMoreThan(from.X - position.X, SeeOtherPlayersRangeX) &&
         !FixedMath::AbsMoreThan(from.Y - position.Y, SeeOtherPlayersRangeY);
}

bool IsInvisible(const VornPlayerState& state) {
  return state.HasActiveGear(VornLootType::Stealth) || state.HasActiveGear(VornLootType::TeamStealth) ||
         state.HasActiveGear(VornLootType::StealthAbility1);
}

// Keeps what was found before, while it is still there and within range, or finds the nearest thing of that
// type that is there and wanted. Nothing in the storm counts.
template <class T, class IsThere, class IsWanted>
T* KeepOrFindNearest(const VornPlayer& player, int entityType, T* found, Fixed lookRange, IsThere isThere,
                     IsWanted isWanted) {
  const VornStormState& storm = player.GetSession().GetStorm()->GetCurrentState();
  const Vector2D& position = player.GetCurrentState().Position;
  const auto canBeHad = [&](const T& thing) {
    return isThere(thing) && !VornEyeOfTheStorm::InStorm(thing.GetSpatialPosition(0), storm);
  };
  // What is kept has to be within range but is not asked again whether it is wanted. The true
  // distance is needed here because lookRange is not squared; the search below only ranks, so
  // squared distances do.
  if (found && canBeHad(*found) && position.Distance(found->GetSpatialPosition(0)) <= lookRange) return found;
  Nearest<T> nearest;
  for (VornEntity* entity : player.GetCloseEntities()) {
    if (entity->GetEntityType() != entityType) continue;
    // The cast holds only if entityType is the kind that T stands for, which the caller must see
    // to.
    T* thing = static_cast<T*>(entity);
    if (canBeHad(*thing) && isWanted(*thing)) {
      nearest.Offer(thing, position.SqrDistance(thing->GetSpatialPosition(0)));
    }
  }
  return nearest.Found;
}

}  // namespace

void VornBot::DoHeavyBotLogic() {
  // After a look the counter is 45, so the next 44 calls return here and the 45th looks again.
  if (--_otherPlayerStateRefresher > 0) return;
  CheckForOtherPlayerState();
  // Passing null as the earlier find makes both searches start afresh, so a nearer thing replaces
  // the old one at each look.
  _closestLootContainer = CheckForCloseLootContainers(_player, nullptr, SeeLootRange);
  _closestLoot = CheckForCloseLoot(_player, nullptr, SeeLootRange);
  _otherPlayerStateRefresher = LookAroundEveryFrames;
}

void VornBot::CheckForOtherPlayerState() {
  const VornPlayerState& state = State();
  const HuxTileContainer& tiles = _session.GetLevelConfig().LevelTiles;
  // Cover is gathered in a pass of its own, since InHiddenTileGroup in the second pass needs the
  // houses and bushes of all close team mates, whatever their place in the list.
  _friendlyTileGroups.clear();
  const auto shareCover = [&](const Vector2D& position) {
    for (const HuxTileGroup* group :
         {static_cast<const HuxTileGroup*>(tiles.GetHouseAtWorld(position.X, position.Y)),
          tiles.GetBushAtWorld(position.X, position.Y)}) {
      if (group) _friendlyTileGroups.push_back(group);
    }
  };
  shareCover(state.Position);
  for (VornEntity* entity : _player.GetCloseEntities()) {
    VornPlayer* mate = AsPlayer(entity);
    if (!mate || mate->GetCurrentState().Team != state.Team) continue;
    shareCover(mate->GetCurrentState().Position);
    // A slot is filled only while empty, so the first two different team mates met keep their
    // places in later looks.
    if (!_friend1) {
      _friend1 = mate;
    } else if (!_friend2 && mate != _friend1) {
      _friend2 = mate;
    }
  }

  // The bot's own shield counts, but of the others only health. With 50 health, 30 shield and a
  // mate of 60 the team has 140; enemies of 80 and 70 make 150, and ShouldAvoidFight sees the team
  // as weaker.
  _teamStrength = state.Health + state.Shield;
  _enemyStrength = 0;
  Nearest<VornEntity> enemy, knockedOutEnemy;
  Nearest<VornPlayer> mate, knockedOutMate;
  for (VornEntity* entity : _player.GetCloseEntities()) {
    const Vector2D position = entity->GetSpatialPosition(0);
    const Fixed distance = state.Position.SqrDistance(position);
    if (VornPlayer* other = AsPlayer(entity)) {
      const VornPlayerState& otherState = other->GetCurrentState();
      if (VornPlayer::IsRespawning(otherState)) continue;
      if (otherState.Team == state.Team) {
        // Those respawning are already skipped, so whoever is not alive here is knocked out and
        // adds no strength.
        if (!VornPlayer::IsAlive(otherState)) {
          knockedOutMate.Offer(other, distance);
          continue;
        }
        _teamStrength += otherState.Health;
        const VornBot* bot = other->GetBotController();
        // Bots are followed only if their level is higher. The strict comparison keeps two bots
        // from choosing each other as the one to follow.
        if (!bot || bot->GetSkillLevel() > GetSkillLevel()) mate.Offer(other, distance);
      } else if (!IsInvisible(otherState) && IsOnScreen(state.Position, position)) {
        // Strength is added before the cover test, so an enemy in a bush still weighs in the
        // balance but can't become the target.
        if (VornPlayer::IsAlive(otherState)) _enemyStrength += otherState.Health;
        if (InHiddenTileGroup(position)) continue;
        (VornPlayer::IsAlive(otherState) ? enemy : knockedOutEnemy).Offer(other, distance);
      }
    } else if (const VornMob* mob = _personality.WillAttackMobs ? AsMob(entity) : nullptr) {
      // Mobs compete with players for the nearest enemy, and cover does not hide them.
      if (mob->GetCurrentState().Dead || !IsOnScreen(state.Position, position)) continue;
      _enemyStrength += mob->GetCurrentState().Health;
      enemy.Offer(entity, distance);
    }
  }
  _closestEnemy = enemy.Found;
  _closestFriend = mate.Found;
  _closestKOFriend = knockedOutMate.Found;
  _closestKOEnemy = knockedOutEnemy.Found;
  if (_hasLookedAround) _lastClosestEnemySeen = _closestEnemy;
  _hasLookedAround = true;
}

// In a house or bush where neither the bot nor a team mate is.
bool VornBot::InHiddenTileGroup(const Vector2D& position) const {
  const HuxTileContainer& tiles = _session.GetLevelConfig().LevelTiles;
  const HuxTileGroup* house = tiles.GetHouseAtWorld(position.X, position.Y);
  const HuxTileGroup* bush = tiles.GetBushAtWorld(position.X, position.Y);
  const auto shared = [&](const HuxTileGroup* group) {
    return std::find(_friendlyTileGroups.begin(), _friendlyTileGroups.end(), group) !=
           _friendlyTileGroups.end();
  };
  // The list holds no null, so a missing house or bush is never shared. One shared group is enough
  // to see someone: an enemy in a bush within the bot's own house is not hidden.
  return (house || bush) && !shared(house) && !shared(bush);
}

VornLootContainer* VornBot::CheckForCloseLootContainers(const VornPlayer& player, VornLootContainer* found,
                                                        Fixed lookRange) {
  const auto isWhole = [](const VornLootContainer& crate) { return !crate.IsBroken(0); };
  return KeepOrFindNearest(player, VornEntityType::EntityTypeLootContainer, found, lookRange, isWhole,
                           [](const VornLootContainer&) { return true; });
}

VornLoot* VornBot::CheckForCloseLoot(const VornPlayer& player, VornLoot* found, Fixed lookRange) {
  const VornSession& session = player.GetSession();
  const VornConfig& config = session.GetConfig();
  const VornPlayerState& state = player.GetCurrentState();
  const auto isBetterThan = [&](int item, int old) {
    // Equal rarity is not better, so the bot doesn't swap an item for one of the same rank.
    return GetRarity(old, session) < GetRarity(item, session);
  };
  const auto isUseful = [&](const VornLoot& loot) {
    const int item = loot.GetCurrentState().LootType;
    if (VornConfig::IsWeapon(item)) {
      return state.PrimaryWeapon == VornLootType::Fists || isBetterThan(item, state.PrimaryWeapon);
    }
    // Gear that has run out is replaced by any other, even of lower rarity.
    if (VornConfig::IsGear(item))
      return state.SecondaryWeaponAmmo <= 0 || isBetterThan(item, state.SecondaryWeapon);
    if (VornConfig::IsHealingPotion(item)) return state.Health != config.GetMaxHealth(player);
    if (VornConfig::IsShieldPotion(item)) return state.Shield != config.GetMaxShield(player);
    if (item == VornLootType::EventKey) return player.GetTeamKeys(0) < session.GetGameModeConfig().MaxTickets;
    return true;
  };
  return KeepOrFindNearest(
      player, VornEntityType::EntityTypeLoot, found, lookRange,
      [](const VornLoot& loot) { return loot.GetCurrentState().Count > 0; }, isUseful);
}

// -1 for no item, which is worse than any.
int VornBot::GetRarity(int itemId, const VornSession& session) {
  const LootConfig* item = itemId == 0 ? nullptr : session.GetConfig().GetLootConfig(itemId);
  return item ? item->GetGlobalStat(ItemStateType::Rarity) : -1;
}

int VornBot::GetTenthsOfHealth() const {
  // At least 1, so the division below can't be by zero.
  const int most = std::max(_session.GetConfig().GetMaxHealth(_player), 1);
  // Rounds up, so only zero health gives 0. Of 100, 11 health gives (110 + 99) / 100 = 2, and both
  // 10 and 1 give 1, the limit at which ShouldFlee sees danger.
  return (10 * State().Health + most - 1) / most;
}

Fixed VornBot::GetEnemyDistance() const {
  // Squared, with -1 for no enemy.
  return _closestEnemy ? Position().SqrDistance(_closestEnemy->GetSpatialPosition(0)) : -1;
}

bool VornBot::ShouldFlee() {
  const auto stand = [&] {
    // Clears the path and state only if the bot was running away, so other actions go on
    // undisturbed.
    if (_currentAction == RunningAwayFromEnemy) ResetWaypointsAndStates();
    return false;
  };
  if (!_closestEnemy) return stand();
  // A chase that has gone on for too long ends with a while of running away.
  if (TakeABreakFromChasingTarget()) return true;
  // Getting out of the storm or deep water goes before fleeing. The counter is put one past
  // MostFleeCalls, and the current action is left as it is.
  if (InsideStorm(Position()) || InDeepWater(Position())) {
    _fleeActionRefresher = MostFleeCalls + 1;
    return false;
  }
  const Fixed distance = GetEnemyDistance();
  // An enemy on the very same spot has distance 0 and doesn't count, as there would be no
  // direction to run in.
  const bool inDanger = distance > 0 && distance < FightRange && GetTenthsOfHealth() <= 1;
  // MayStillFlee is asked only while in danger; in the other cases stand() ends the flight and
  // gives false.
  return (inDanger && MayStillFlee()) || stand();
}

bool VornBot::ShouldAvoidFight() {
  // Equal strength is no reason to avoid a fight.
  if (!_closestEnemy || _enemyStrength <= _teamStrength) return false;
  if (InsideStorm(Position())) {
    _fleeActionRefresher = MostFleeCalls + 1;
    return false;
  }
  return MayStillFlee();
}

void VornBot::FleeFromEnemy(const Vector2D& enemyPosition, int newState) {
  constexpr int MostStuckCalls = 30;
  // Straight away from the enemy at length 1: from (3, 4) with the enemy at (0, 0) this is (0.6,
  // 0.8). No path is searched, so walls can hold the bot up, which is why CountStuck is asked
  // below.
  _joystick = Position() - enemyPosition;
  _joystick.Normalize();
  _currentAction = newState;
  _waypoints.reset();
  if (CountStuck() > MostStuckCalls) _lastFailedAction = newState;
}

}  // namespace nimbrel::vexmoorcore
