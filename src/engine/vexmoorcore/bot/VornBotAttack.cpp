#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/Kinds.h"

namespace nimbrel::vexmoorcore {

namespace {

// Squared distances
constexpr Fixed VeryShortAttackRange = 9 * FixedMath::One;
constexpr Fixed ShortAttackRange = 16 * FixedMath::One;
constexpr Fixed MediumAttackRange = 25 * FixedMath::One;
constexpr Fixed LongAttackRange = 80 * FixedMath::One;
constexpr Fixed BreakContainerRange = 5 * FixedMath::One;
constexpr Fixed PickupRange = 3 * FixedMath::One;

}  // namespace

// A press of one frame is a tap: the player acts when the button is released.
void VornBot::SetInputValues() {
  _input.PrimaryAttackButton = IsHoldingAttackButton();
  _input.SecondaryAttackButton = IsHoldingGearButton();
  CheckAnyPickupButton();
}

// A weapon picked up in the middle of an attack leaves a target lock behind that nobody builds up any more.
// It lasts until the next attack, so it must not keep the bot from starting one.
bool VornBot::HasTargetLock() const {
  const VornPlayerState& state = State();
  const VornInput& last = _player.GetLastInput();
  return state.TargetLockCounter > 0 && (last.PrimaryAttackButton || last.SecondaryAttackButton ||
                                         state.SecondaryAttackCounter >= _session.GetFrameCounter());
}

bool VornBot::IsHoldingAttackButton() {
  const VornPlayerState& state = State();
  _input.AttackJoystickStrength = _input.AttackJoystickRotation = 0;
  if (state.AttackCounter >= _session.GetFrameCounter() || _currentAction == RunningAwayFromEnemy)
    return false;
  const bool locked = HasTargetLock();
  if (_closestLootContainer &&
      state.Position.SqrDistance(_closestLootContainer->GetPosition()) < BreakContainerRange) {
    return !locked;
  }
  const Fixed distance = GetEnemyDistance();
  if (distance <= 0) return false;

  if (distance > ShortAttackRange || locked) {
    // The reach of a held attack grows with the skill in it.
    const int skill = _personality.HeavyAttackSkill;
    if (skill <= 30 || distance >= FixedMath::Create(skill)) return false;
    const bool aimed = ++_heavyAttackAimTime >= _personality.HeavyAttackAimTimeTarget;
    if ((distance <= VeryShortAttackRange && skill > 80) ||
        (aimed && (skill <= 50 || distance <= MediumAttackRange))) {
      SetAttackStickRotation();
      return false;
    }
    _chaseTargetActionRefresher = 0;
    return true;
  }

  _chaseTargetActionRefresher = 0;
  if (_lightAttackAimTime > 0) --_lightAttackAimTime;
  if (_lightAttackAimTime > 0) return false;
  _lightAttackAimTime = _personality.DrawLightAttackWait(_session.GetBotRandom());
  return true;
}

void VornBot::SetAttackStickRotation() {
  _heavyAttackAimTime = 0;
  Vector2D direction = _closestEnemy->GetSpatialPosition(0) - Position();
  direction.Normalize();
  _input.AttackJoystickRotation = static_cast<std::uint8_t>(VornInput::GetRotation(direction));
  _input.AttackJoystickStrength = VornInput::MaxAttackStrengthNumber;
}

// Gear is used wherever the attack stick happens to point.
bool VornBot::IsHoldingGearButton() {
  const Fixed distance = GetEnemyDistance();
  if (_personality.GearAttackSkill < 30 || State().SecondaryWeaponAmmo < 1 || distance < 0 ||
      distance >= LongAttackRange || _input.SecondaryAttackButton) {
    return false;
  }
  if (_gearStateRefresher > 0) {
    --_gearStateRefresher;
    return false;
  }
  _gearStateRefresher = 300 - _personality.GearAttackSkill;
  return true;
}

void VornBot::CheckAnyPickupButton() {
  if (_input.SwapPrimaryWeapon || _input.SwapSecondaryWeapon || _input.LootPickupButton) {
    _input.SwapPrimaryWeapon = _input.SwapSecondaryWeapon = _input.LootPickupButton = false;
    return;
  }
  if (!_closestLoot) return;
  const LootState& loot = _closestLoot->GetCurrentState();
  // Where a weapon has been taken lies the one it was exchanged for, which would be taken back.
  if (loot.Count < 1 || Position().SqrDistance(loot.Position) >= PickupRange) return;
  const bool isWeapon = VornConfig::IsWeapon(loot.LootType);
  const bool isGear = VornConfig::IsGear(loot.LootType);
  if (!isWeapon && !isGear) {
    _input.LootPickupButton = true;
  } else if (!ShoutOutToHumanFriendAboutLoot(loot.LootType)) {
    (isWeapon ? _input.SwapPrimaryWeapon : _input.SwapSecondaryWeapon) = true;
  }
}

// Whether to leave a weapon or gear to a human team mate, who is told about it once. The bot waits as long as
// the human comes nearer, and a while longer.
bool VornBot::ShoutOutToHumanFriendAboutLoot(int item) {
  if (!_personality.HelpWithLootShouting || !_friend1 || !_friend2) return false;
  const VornBot* bot1 = _friend1->GetBotController();
  const VornBot* bot2 = _friend2->GetBotController();
  if (bot1 && bot2) return false;
  const VornPlayerState& human = (bot1 ? _friend2 : _friend1)->GetCurrentState();
  if (!VornPlayer::IsAlive(human)) return false;

  const VornPlayerState& state = State();
  const bool isWeapon = VornConfig::IsWeapon(item);
  const bool needsItself = isWeapon ? state.PrimaryWeapon == VornLootType::Fists : state.SecondaryWeapon == 0;
  const int humanHas = isWeapon ? human.PrimaryWeapon : human.SecondaryWeapon;
  if (needsItself || GetRarity(humanHas, _session) >= GetRarity(item, _session)) return false;

  if (item != _lastItemShoutedAbout) {
    _shoutForLootActionRefresher = 0;
    _hasShoutedForLoot = false;
  }
  _lastItemShoutedAbout = item;
  const auto startOver = [&] {
    _shoutForLootActionRefresher = 0;
    _hasShoutedForLoot = false;
    _lastDistanceWhenPlayerComingForLoot = LootShoutRange;
    return false;
  };
  const Fixed distance = state.Position.SqrDistance(human.Position);
  if (distance >= LootShoutRange) return startOver();
  // One of the team is enough.
  const VornBot* otherBot = bot1 ? bot1 : bot2;
  if (otherBot && otherBot->_lastLootIdShouted == item) return false;

  if (!_hasShoutedForLoot) {
    _input.Chat = VornChatType::PICK_UP;
    _input.ChatParameter = item;
    _hasShoutedForLoot = true;
  }
  if (distance < _lastDistanceWhenPlayerComingForLoot) {
    _lastDistanceWhenPlayerComingForLoot = distance;
    return true;
  }
  const int patience = _personality.FirstGame ? 320 : 160;
  if (++_shoutForLootActionRefresher < patience) return true;
  return _shoutForLootActionRefresher < patience + 40 ? false : startOver();
}

}  // namespace nimbrel::vexmoorcore
