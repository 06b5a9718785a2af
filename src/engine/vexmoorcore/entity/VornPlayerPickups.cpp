/*
 * Finds loot near the player, moves it into the slots, and carries out what gear does when it is
 * used. Buttons and AutoPickup both go through GetPickUpNearby, which chooses, and CheckPickup,
 * which tests the choice and hands it to PickupWeapon, PickupGear or PickupLoot. CreateGear is the
 * entry for using gear and sends each item to one of four effects. Choosing loot and spreading
 * effects rely on _entitiesNearby as it stands at the call. The offset passed along selects which
 * stored state of a player or of loot is meant.
 */
#include <algorithm>

#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/AreaEffects.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/entity/gear/VornGear.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int AutoPickupEveryFrames = 5;

}  // namespace

// Each button acts on release, that is, when the previous input has it down and this one does not.
// Holding it therefore picks up once.
void VornPlayer::CheckPickupButtons(VornPlayerState& state, const VornInput& input, const VornInput& previous,
                                    int offset) {
  const int frame = GetSession().GetFrameCounter();
  const auto busy = [&](int slot) {
    return IsChargingAttack(state, slot, frame) || IsMidAttack(state, slot, frame);
  };
  const auto pickUp = [&](int itemSlot, bool slotInCooldown) {
    CheckPickup(itemSlot, offset, state, GetPickUpNearby(state, offset, itemSlot), slotInCooldown);
  };
  // A weapon can't be swapped while it charges or strikes, but it can during the cooldown.
  // CheckPickup then marks the counter that is still running as a cooldown only.
  if (previous.SwapPrimaryWeapon && !input.SwapPrimaryWeapon && !busy(AttackSlot::Primary)) {
    pickUp(ItemSlot::Weapon, InCooldownAttack(state, AttackSlot::Primary, frame));
  }
  if (previous.SwapSecondaryWeapon && !input.SwapSecondaryWeapon) {
    const bool used = state.SecondaryAttackCounter >= 1;
    // The secondary slot is asked about its attack only if its counter is set at all.
    if (!used || !busy(AttackSlot::Secondary)) {
      pickUp(ItemSlot::Gear, used && InCooldownAttack(state, AttackSlot::Secondary, frame));
    }
  }
  if (previous.LootPickupButton && !input.LootPickupButton) pickUp(ItemSlot::None, false);
}

void VornPlayer::AutoPickup(VornPlayerState& state, int offset) {
  VornSession& session = GetSession();
  const int frame = session.GetFrameCounter();
  // Searches only on frames divisible by the interval, such as 100 and 105, since each search
  // walks all the entities nearby.
  if (frame % AutoPickupEveryFrames != 0) return;
  // In an onboarding game only the player with id 0 gets weapons and gear this way; the others
  // still collect the loot that needs no slot.
  if (!session.IsOnboardingGame() || GetId() == 0) {
    // Fills empty hands and an empty gear slot, but replaces nothing. Swapping is left to the
    // buttons.
    if (state.PrimaryWeapon == VornLootType::Fists) {
      CheckPickup(ItemSlot::Weapon, offset, state, GetPickUpNearby(state, offset, ItemSlot::Weapon),
                  InCooldownAttack(state, AttackSlot::Primary, frame));
    }
    if (state.SecondaryWeapon == 0) {
      CheckPickup(ItemSlot::Gear, offset, state, GetPickUpNearby(state, offset, ItemSlot::Gear), false);
    }
  }
  CheckPickup(ItemSlot::None, offset, state, GetPickUpNearby(state, offset, ItemSlot::None), false);
}

// Returns the best loot in range for the slot, or null. Loot that the player has a use for beats
// loot without one, however near, and distance decides between equals. A useful item at distance 3
// wins over a useless one at 1. If there is only useless loot, the nearest of it is returned, and
// CanPickup turns it down later.
VornLoot* VornPlayer::GetPickUpNearby(const VornPlayerState& state, int offset, int itemSlot) const {
  VornLoot* best = nullptr;
  Fixed bestDistance = 0;
  bool isBestOfUse = false;
  for (auto entity = _entitiesNearby.rbegin(); entity != _entitiesNearby.rend(); ++entity) {
    VornLoot* loot = AsLoot(*entity);
    if (!loot) continue;
    const LootState& lootState = loot->GetState(offset);
    if (lootState.Count <= 0 || VornConfig::GetLootSlotForType(lootState.LootType) != itemSlot) continue;
    const Fixed distance = state.Position.Distance(lootState.Position);
    if (distance > GetConfig().PickupLootRange) continue;
    // Keys count as useless once the team holds its maximum, so they don't hide other loot. Where
    // the team's keys aren't known, they keep their rank.
    const bool isOfUse = HasUseFor(state, lootState, itemSlot) &&
                         (lootState.LootType != VornLootType::EventKey || !AreTeamKeysKnown() ||
                          GetTeamKeys(offset) < GetGameModeConfig().MaxTickets);
    // At equal use and distance the earlier find stays, which is the one further back in the list.
    if (best && (isOfUse == isBestOfUse ? distance >= bestDistance : isBestOfUse)) continue;
    best = loot;
    bestDistance = distance;
    isBestOfUse = isOfUse;
  }
  return best;
}

// The last test before loot is taken. Loot must have reached its minimum spawn time, and the
// player must be neither invulnerable nor being knocked back.
bool VornPlayer::CanPickup(const VornPlayerState& state, const LootState& loot, int itemSlot) const {
  return loot.SpawnTime >= VornLoot::SpawnTimeRequired &&
         state.InvulnerableTimer < GetSession().GetFrameCounter() && state.KnockbackCounter < 1 &&
         HasUseFor(state, loot, itemSlot);
}

bool VornPlayer::HasUseFor(const VornPlayerState& state, const LootState& loot, int itemSlot) const {
  const VornConfig& config = GetConfig();
  if (itemSlot == ItemSlot::Weapon) return loot.LootType != state.PrimaryWeapon;
  if (itemSlot == ItemSlot::Gear) {
    // The same gear is still of use while there is room for more ammo.
    return loot.LootType != state.SecondaryWeapon ||
           state.SecondaryWeaponAmmo < config.GetMaxGearAmmo(state.SecondaryWeapon);
  }
  if (itemSlot != ItemSlot::None) {
    Console::Line("Error: checking if can pickup not handled slotType {0}", itemSlot);
    return false;
  }
  if (VornConfig::IsShieldPotion(loot.LootType)) return state.Shield < config.GetMaxShield(*this);
  if (VornConfig::IsHealingPotion(loot.LootType)) return CanBeHealed(state);
  // Other loot without a slot passes here, even if PickupLoot then leaves it where it is.
  return true;
}

void VornPlayer::CheckPickup(int itemSlot, int offset, VornPlayerState& state, VornLoot* loot,
                             bool slotInCooldown) {
  // Null is fine here, so callers can pass the result of GetPickUpNearby on without a test.
  if (!loot || !CanPickup(state, loot->GetState(offset), itemSlot)) return;
  if (itemSlot == ItemSlot::None) {
    PickupLoot(state, *loot, offset);
  } else if (itemSlot == ItemSlot::Gear) {
    PickupGear(state, *loot, offset);
    // Written on each pickup, not only during a cooldown, so that no old value stays with the new
    // gear.
    state.SecondaryAttackCounterIsOnlyCooldown = slotInCooldown;
  } else {
    PickupWeapon(state, *loot, offset);
    state.AttackCounterIsOnlyCooldown = slotInCooldown;
  }
}

void VornPlayer::DropLoot(const VornPlayerState& state, int item, int count, int offset) {
  LootState dropped;
  dropped.Position = state.Position;
  dropped.LootType = item;
  dropped.Count = count;
  GetSession().CreateLoot(dropped, offset, 0, GetSession().IsServer());
}

void VornPlayer::PickupWeapon(VornPlayerState& state, VornLoot& loot, int offset) {
  // Dropped before the slot is overwritten, while the state still names the old weapon. Fists
  // stand for an empty hand and leave nothing behind.
  if (state.PrimaryWeapon != VornLootType::Fists) DropLoot(state, state.PrimaryWeapon, 1, offset);
  const LootState& lootState = loot.GetState(offset);
  state.PrimaryWeapon = lootState.LootType;
  loot.PickedUp(offset, lootState.Count, GetId());
}

void VornPlayer::PickupGear(VornPlayerState& state, VornLoot& loot, int offset) {
  const LootState& lootState = loot.GetState(offset);
  if (lootState.LootType == state.SecondaryWeapon) {
    // Takes no more than fits: with 3 of at most 5 and 4 on the ground, 2 are taken and only those
    // 2 are reported to the loot.
    const int taken = std::min(lootState.Count,
                               GetConfig().GetMaxGearAmmo(state.SecondaryWeapon) - state.SecondaryWeaponAmmo);
    state.SecondaryWeaponAmmo += taken;
    loot.PickedUp(offset, taken, GetId());
    return;
  }
  // The old gear is dropped with the ammo that is left in it. Without ammo it simply disappears.
  if (state.SecondaryWeapon != 0 && state.SecondaryWeaponAmmo > 0) {
    DropLoot(state, state.SecondaryWeapon, state.SecondaryWeaponAmmo, offset);
  }
  state.SecondaryWeapon = lootState.LootType;
  state.SecondaryWeaponAmmo = lootState.Count;
  loot.PickedUp(offset, lootState.Count, GetId());
}

// Handles loot that is used up or counted at once instead of going into a slot. Each branch
// settles how much is taken; the end then reports that number to the quests and to the loot.
void VornPlayer::PickupLoot(VornPlayerState& state, VornLoot& loot, int offset) {
  if (!IsAlive(state)) return;
  const VornConfig& config = GetConfig();
  const int item = loot.GetState(offset).LootType;
  int count = loot.GetState(offset).Count;
  if (VornConfig::IsHealingPotion(item)) {
    Heal(state, AnimalConfig::GetHealing(config.Healing, config.Stat(item, ItemStateType::Heal), *this), -1,
         0);
  } else if (VornConfig::IsShieldPotion(item)) {
    // As many as fill the shield; mates may want the others.
    const int shield = std::max(config.Stat(item, ItemStateType::Shield), 1);
    const int most = config.GetMaxShield(*this);
    // Rounds up, so that a partly used potion still fills the shield. With 40 of 100 and 25 for
    // each potion, (60 + 24) / 25 gives 3, and the sum of 115 is capped at 100.
    count = std::min(count, (most - state.Shield + shield - 1) / shield);
    state.Shield = std::min(state.Shield + count * shield, most);
    _hasEverHadArmor = true;
  } else if (item == VornLootType::EventKey) {
    // A team holds only so many; the rest stays where it lies. That enemies took some the server has to say.
    if (!AreTeamKeysKnown()) return;
    // With 3 keys of at most 5 in the team and 4 on the ground, 2 are taken.
    count = std::min(GetGameModeConfig().MaxTickets - GetTeamKeys(offset), count);
    if (count < 1) return;
    state.EventKeys += count;
  } else {
    // Leaves before the report, so unknown loot stays and no quest counts it.
    return;
  }
  GetSession().GetQuestTracker().OnPickup(GetId(), item, count);
  loot.PickedUp(offset, count, GetId());
}

// Adds up the keys of all members at this offset, whether they are alive or not.
int VornPlayer::GetTeamKeys(int offset) const {
  int keys = 0;
  for (const VornPlayer* member : GetSession().GetPlayersInTeam(Info.Team))
    keys += member->GetState(offset).EventKeys;
  return keys;
}

bool VornPlayer::AreTeamKeysKnown() const {
  const VornPlayer* me = GetSession().GetClientMainPlayer();
  // With a main player on a client, only the keys of that player's own team are known. Without
  // one, those of every team are.
  return !me || me->Info.Team == Info.Team;
}

// Empties the members one after another. Taking 5 from holdings of 3, 1 and 4 leaves 0, 0 and 3.
// If the team has fewer, all are emptied and the remainder is dropped without notice.
void VornPlayer::DeductTeamKeys(int toDeduct, int offset) {
  for (VornPlayer* member : GetSession().GetPlayersInTeam(Info.Team)) {
    if (toDeduct < 1) return;
    int& keys = member->GetState(offset).EventKeys;
    const int taken = std::min(keys, toDeduct);
    keys -= taken;
    toDeduct -= taken;
  }
}

// A new gear item needs a case here; otherwise using it only writes the log line.
void VornPlayer::CreateGear(VornPlayerState& state, const VornInput& input, int itemId, int offset) {
  switch (itemId) {
    case VornLootType::Bow:
    case VornLootType::Bomb:
    case VornLootType::Sawbow:
    case VornLootType::BearTrap:
    case VornLootType::Magnet:
    case VornLootType::SyrupGun:
    case VornLootType::HealingTotem:
      return LeaveGear(state, input, itemId, offset);
    case VornLootType::Speed:
    case VornLootType::TeamSpeed:
    case VornLootType::Stealth:
    case VornLootType::TeamStealth:
    case VornLootType::Hypervision:
    case VornLootType::BasicSpeed:
    case VornLootType::SpeedAbility1:
    case VornLootType::StealthAbility1:
    case VornLootType::SpeedAbility2:
      return SpreadEffect(state, itemId, offset);
    case VornLootType::HealingPulse:
    case VornLootType::HealingPulseAbility1:
      return HealAround(state, itemId, offset);
    case VornLootType::Blink:
    case VornLootType::BlinkAbility1:
      return BlinkAway(state, input, itemId);
    default:
      Console::Line("Missing creating entity for gear {0}", itemId);
  }
}

void VornPlayer::LeaveGear(VornPlayerState& state, const VornInput& input, int itemId, int offset) {
  std::optional<Vector2D> target;
  // Only combo index 0 aims at a target by itself. This comes before the test for the server so
  // that the player turns on a client, too.
  if (state.SecondaryComboIndex == 0) {
    target = GetTargetLockPosition(GetTargetId(state, offset), offset);
    state.Rotation = GetTargetLockRotation(state.Position, target, state.Rotation);
  }
  // A client hears of the new entity from the server.
  if (!GetSession().IsServer()) return;
  GetSession().CreateGearEntity(
      itemId, CreateGearStartState(itemId, GetId(), state, target, GetConfig(), GetLevelConfig(), input),
      offset);
}

// Speed, stealth and sight for some time: for the player, and for others around by the item's targets.
void VornPlayer::SpreadEffect(VornPlayerState& state, int itemId, int offset) {
  const VornConfig& config = GetConfig();
  const int duration = config.Stat(itemId, ItemStateType::Duration);
  const bool self = config.StatSafeDefaultZero(itemId, ItemStateType::TargetSelf) == 1;
  const bool team = config.StatSafeDefaultZero(itemId, ItemStateType::TargetTeam) == 1;
  const bool enemies = config.StatSafeDefaultZero(itemId, ItemStateType::TargetEnemies) == 1;
  if (self) state.AddActiveGear(GetId(), itemId, duration);

  // The radius is in tenths, so 25 means 2.5. Below 1 the effect stays with the player alone.
  const int tenths = config.StatSafeDefaultZero(itemId, ItemStateType::Radius);
  if (tenths < 1) return;
  const Fixed radius = tenths * FixedMath::OneTenth;
  for (VornEntity* entity : _entitiesNearby) {
    VornPlayer* other = AsPlayer(entity);
    if (!other) continue;
    VornPlayerState& otherState = other->GetState(offset);
    const bool sameTeam = otherState.Team == state.Team;
    if (!(sameTeam ? team : enemies)) continue;
    // Compares squares, 6.25 for a radius of 2.5, which saves the square root.
    if (state.Position.SqrDistance(otherState.Position) > FixedMath::Mul(radius, radius)) continue;
    // Mates only have to be alive, while enemies must also be open to damage from this player.
    if (sameTeam ? IsAlive(otherState) : CanDamageOtherPlayer(state, *other, otherState, team, self)) {
      otherState.AddActiveGear(GetId(), itemId, duration);
    }
  }
}

// The target stats work as factors on the heal: 1 passes the full amount to that group and 0 gives
// it nothing.
void VornPlayer::HealAround(VornPlayerState& state, int itemId, int offset) {
  const VornConfig& config = GetConfig();
  const int heal = AnimalConfig::GetHealing(config.Healing, config.Stat(itemId, ItemStateType::Heal), *this);
  RadiusHeal(GetSession(), config.Stat(itemId, ItemStateType::Radius), state.Position, GetId(), offset,
             heal * config.StatSafeDefaultZero(itemId, ItemStateType::TargetSelf),
             heal * config.StatSafeDefaultZero(itemId, ItemStateType::TargetTeam),
             heal * config.StatSafeDefaultZero(itemId, ItemStateType::TargetEnemies), itemId);
}

void VornPlayer::BlinkAway(VornPlayerState& state, const VornInput& input, int itemId) {
  Fixed distance = GetConfig().Stat(itemId, ItemStateType::Radius) * FixedMath::OneTenth;
  // An untouched attack stick blinks the whole distance. Otherwise the distance shrinks with the
  // stick: half strength turns 6 into 3.
  if (input.AttackJoystickStrength != 0) {
    distance = FixedMath::Mul(distance, VornInput::GetNormalizedStrength(input.AttackJoystickStrength,
                                                                         VornInput::MaxAttackStrengthNumber));
  }
  const auto target = GetLevelConfig().LevelCollider->GetBlinkTargetPosition(
      state.Position, VornInput::GetRotationVector(state.Rotation), distance, Radius);
  // If the collider finds no place to land, the player stays and no event is sent.
  if (!target) return;
  // The event must be made before the position changes, since it takes its start from there.
  if (GetSession().IsServer()) {
    GetSession().AddVornEvent(
        GearBlinkEvent{.UserId = GetId(), .BlinkType = itemId, .Start = state.Position, .End = *target});
  }
  state.Position = *target;
}

void VornPlayer::CheckActiveGear(VornPlayerState& state) {
  // Runs backwards so that erasing an entry doesn't make the loop skip another. Gear with 1 frame
  // left drops to 0 in this call and is erased in the next.
  for (int i = state.ActiveGear.size() - 1; i >= 0; --i) {
    if (state.ActiveGear[i].FramesToLive < 1) {
      state.ActiveGear.erase(i);
    } else {
      --state.ActiveGear[i].FramesToLive;
    }
  }
  // Comes after the loop, so gear that has just run out no longer stops the player.
  if (state.HasActiveGear(VornLootType::SyrupGun)) state.Velocity = {};
}

}  // namespace nimbrel::vexmoorcore
