/*
 * Holds what is known of a player in one frame, and the rules by which it becomes bits. Fields
 * gives each member its full form, which VornState uses to encode, decode and compare. Changes is
 * the delta against a reference that both sides hold; one body serves writer and reader, so the
 * order of its steps is the order on the wire. HasNewHealth opens the health group there, and
 * ChangeTellsAll uses it to find out whether a delta would leave something out.
 */
#pragma once
#include "engine/vexmoorcore/state/HitList.h"
#include "engine/vexmoorcore/state/VornState.h"

namespace nimbrel::vexmoorcore {

// Gear that acts on a player: a buff, a stun, a net.
struct ActiveGearEffect {
  int OwnerId = 0;
  int GearType = 0;
  int FramesToLive = 0;

  bool operator==(const ActiveGearEffect&) const = default;
  static constexpr auto Fields() {
    // Five bits have room for owners 0 to 31. GearType travels as its distance from 9000: 9005
    // goes as 5, and 9511 is the last that fits.
    return describe::List(describe::Field("OwnerId", &ActiveGearEffect::OwnerId, FixedBits<5>{}),
                          describe::Field("GearType", &ActiveGearEffect::GearType, GearId{}),
                          describe::Field("FramesToLive", &ActiveGearEffect::FramesToLive, Int<4>{}));
  }
};

// The newest 8 effects fit.
struct ActiveGearEffects {
  static constexpr int MostSent = 8;

  template <class Out, class List>
  static void Write(Out& out, const List& effects) {
    out.WriteBit(!effects.empty());
    if (effects.empty()) return;
    const int count = std::min(effects.size(), MostSent);
    // The bit before has told that the list is not empty, so count - 1 is enough: 8 effects go as
    // 7, which fits in three bits. The reader's loop therefore includes 0.
    out.WriteIntFixedBits(count - 1, 3, false);
    WireWriter writer(out);
    // The oldest effects are at the front and are skipped: of 10 effects, those at 2 to 9 are
    // sent.
    for (int i = effects.size() - count; i < effects.size(); ++i) AllFields(writer, effects[i]);
  }
  template <class List>
  static void Read(HuxBitStream& in, List& effects) {
    // In a delta the list begins as a copy of the reference's, whose effects would otherwise stay
    // in front of the new ones.
    effects.clear();
    if (!in.ReadBit()) return;
    WireReader reader(in);
    for (int left = in.ReadIntFixedBits(3, false); left >= 0; --left) {
      ActiveGearEffect effect;
      AllFields(reader, effect);
      effects.push_back(effect);
    }
  }
};

// A player in one frame. Timers hold the match's frame at which something ends or begins, 0 while off;
// counters count frames.
struct VornPlayerState : VornState<VornPlayerState> {
  static constexpr std::string_view Name = "PlayerState";

  Vector2D Position;
  int Rotation = 0;  // where the player looks, in 64 steps of a turn
  int Team = 0;
  bool Eliminated = false;  // out of the match for good

  int Health = 0;
  int Shield = 0;
  int InvulnerableTimer = 0;
  int RegenerateTimer = 0;
  int RespawnTimer = 0;
  int RespawnedNumberOfTimes = 0;
  int SpectatingPlayerId = 0;  // whom the player watches while waiting to respawn
  int StormTimer = 0;
  int WaterDamageTimer = 0;  // a counter: frames towards the next damage by drowning

  Vector2D Velocity;
  int SprintCounter = 0;  // a timer: sprints from this frame on
  int KnockbackCounter = 0;
  bool KnockbackFromBlock = false;
  bool KnockbackFromSpeedTile = false;
  bool KnockbackCancelledAttack = false;

  int JumpStartTimer = 0;
  int JumpStartX = 0;  // the tile of the cliff
  int JumpStartY = 0;
  int JumpTargetTimer = 0;  // runs while the player is in the air
  int JumpTargetX = 0;
  int JumpTargetY = 0;

  int PrimaryWeapon = 0;
  int SecondaryWeapon = 0;
  int SecondaryWeaponAmmo = 0;
  int EventKeys = 0;

  // The counters of the three attack slots are timers: the frame at which the attack ends, cooldown
  // included.
  int AttackCounter = 0;
  bool AttackCounterIsOnlyCooldown = false;
  int ComboIndex = 0;
  bool AttackAutoAim = false;
  int SecondaryAttackCounter = 0;
  bool SecondaryAttackCounterIsOnlyCooldown = false;
  int SecondaryComboIndex = 0;
  int AbilityAttackCounter = 0;
  bool AbilityAttackCounterIsOnlyCooldown = false;
  int AbilityComboIndex = 0;
  int TargetLockCounter = 0;
  bool HitSomethingDuringAttack = false;

  // Ordered by age, the newest last; AddActiveGear, the lookup by type and the wire form rely on
  // it. Twice as many fit here as are sent, so a receiver may hold fewer effects than the sender.
  FixedList<ActiveGearEffect, 16> ActiveGear;
  HitList AttackPlayerHits;

  // When there are too many at once, the oldest effect ends.
  void AddActiveGear(int ownerId, int gearType, int framesToLive);
  void RemoveActiveGearOfType(int gearType);
  int GetActiveGearIndexForType(int gearType) const;  // the newest one, or -1
  bool HasActiveGear(int gearType) const { return GetActiveGearIndexForType(gearType) >= 0; }

  // Whether a change against `reference` tells all that is new. Whom a player watches and what knocked it
  // back travel only along with other news of its health.
  bool ChangeTellsAll(const VornPlayerState& reference) const {
    // When the health group is sent, these four go with it or are set to 0 by the reader. When it
    // is not, the reader keeps the reference's values, so they must be equal: a player who turns
    // from watching 3 to watching 5, with no other news of health, gives false.
    return HasNewHealth(reference) || (SpectatingPlayerId == reference.SpectatingPlayerId &&
                                       KnockbackFromBlock == reference.KnockbackFromBlock &&
                                       KnockbackFromSpeedTile == reference.KnockbackFromSpeedTile &&
                                       KnockbackCancelledAttack == reference.KnockbackCancelledAttack);
  }

  // Whether the client's prediction was so far off that the player sees it.
  bool IsHardDesync(const VornPlayerState& other) const;

  // The full form. Writer and reader walk this list in order, so moving a line changes the wire
  // format. A member left out would be neither sent in full nor compared by StateEquals. Timers go
  // as plain frame numbers here, as there is no reference to subtract.
  static constexpr auto Fields() {
    using S = VornPlayerState;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("Position", &S::Position, SignedInt<5>{}),
        Field("Rotation", &S::Rotation, FixedBits<6>{}),
        Field("Team", &S::Team, FixedBits<4>{}),
        Field("Eliminated", &S::Eliminated, Flag{}),
        Field("Health", &S::Health, Int<4>{}),
        Field("Shield", &S::Shield, Int<4>{}),
        Field("InvulnerableTimer", &S::InvulnerableTimer, Int<4>{}),
        Field("RegenerateTimer", &S::RegenerateTimer, Int<4>{}),
        Field("RespawnTimer", &S::RespawnTimer, Int<4>{}),
        Field("RespawnedNumberOfTimes", &S::RespawnedNumberOfTimes, FixedBits<4>{}),
        Field("SpectatingPlayerId", &S::SpectatingPlayerId, FixedBits<5>{}),
        Field("StormTimer", &S::StormTimer, Int<4>{}),
        Field("Velocity", &S::Velocity, SignedInt<5>{}),
        Field("SprintCounter", &S::SprintCounter, Int<4>{}),
        Field("KnockbackCounter", &S::KnockbackCounter, Int<3>{}),
        Field("KnockbackFromBlock", &S::KnockbackFromBlock, Flag{}),
        Field("KnockbackFromSpeedTile", &S::KnockbackFromSpeedTile, Flag{}),
        Field("KnockbackCancelledAttack", &S::KnockbackCancelledAttack, Flag{}),
        Field("JumpStartTimer", &S::JumpStartTimer, Int<4>{}),
        Field("JumpStartX", &S::JumpStartX, SignedInt<4>{}),
        Field("JumpStartY", &S::JumpStartY, SignedInt<4>{}),
        Field("JumpTargetTimer", &S::JumpTargetTimer, Int<4>{}),
        Field("JumpTargetX", &S::JumpTargetX, SignedInt<4>{}),
        Field("JumpTargetY", &S::JumpTargetY, SignedInt<4>{}),
        Field("WaterDamageTimer", &S::WaterDamageTimer, FixedBitsOrZero<8>{}),
        Field("PrimaryWeapon", &S::PrimaryWeapon, Int<4>{}),
        Field("SecondaryWeapon", &S::SecondaryWeapon, Int<4>{}),
        Field("AttackCounter", &S::AttackCounter, Int<4>{}),
        Field("AttackCounterIsOnlyCooldown", &S::AttackCounterIsOnlyCooldown, Flag{}),
        Field("AttackAutoAim", &S::AttackAutoAim, Flag{}),
        Field("SecondaryAttackCounter", &S::SecondaryAttackCounter, Int<4>{}),
        Field("SecondaryAttackCounterIsOnlyCooldown", &S::SecondaryAttackCounterIsOnlyCooldown, Flag{}),
        Field("AbilityAttackCounter", &S::AbilityAttackCounter, Int<4>{}),
        Field("AbilityAttackCounterIsOnlyCooldown", &S::AbilityAttackCounterIsOnlyCooldown, Flag{}),
        Field("ComboIndex", &S::ComboIndex, FixedBits<2>{}),
        Field("SecondaryComboIndex", &S::SecondaryComboIndex, FixedBits<2>{}),
        Field("AbilityComboIndex", &S::AbilityComboIndex, FixedBits<2>{}),
        Field("TargetLockCounter", &S::TargetLockCounter, Int<3>{}),
        Field("SecondaryWeaponAmmo", &S::SecondaryWeaponAmmo, Int<3>{}),
        Field("HitSomethingDuringAttack", &S::HitSomethingDuringAttack, Flag{}),
        Field("AttackPlayerHits", &S::AttackPlayerHits, PlayerHits{}),
        Field("ActiveGear", &S::ActiveGear, ActiveGearEffects{}),
        Field("EventKeys", &S::EventKeys, Int<3>{}));
    // clang-format on
  }

  // Three groups of fields stay behind one bit each while nothing in them changes.
  template <class Archive, class State>
  static void Changes(Archive& archive, State& state, const VornPlayerState& reference) {
    using S = VornPlayerState;
    // On the reader's side the state is still a copy of the reference, so this gives false there;
    // Bit ignores it and returns what it reads.
    const auto differs = [&](auto... member) { return ((state.*member != reference.*member) || ...); };
    const auto change = [&](auto form, auto member) { archive(form, state.*member, reference.*member); };

    // The members named here have to match those sent in the block: one that is missing would not
    // be sent when it changes alone.
    if (archive.Bit(differs(&S::Team, &S::Eliminated, &S::PrimaryWeapon, &S::SecondaryWeapon,
                            &S::SecondaryWeaponAmmo, &S::EventKeys, &S::RespawnedNumberOfTimes))) {
      // Teams of 0 to 15 differ by -15 to 15, so the difference gets one bit more than the full
      // form.
      change(SignedFixedBits<5>{}, &S::Team);
      archive(Flag{}, state.Eliminated);
      change(Int<4>{}, &S::PrimaryWeapon);
      change(Int<4>{}, &S::SecondaryWeapon);
      change(Int<3>{}, &S::SecondaryWeaponAmmo);
      archive(FixedBits<4>{}, state.RespawnedNumberOfTimes);
      change(Int<3>{}, &S::EventKeys);
    }

    change(SignedInt<5>{}, &S::Position);
    // The difference is not taken the short way round: a turn from 63 to 1 goes as -62, which is
    // why 7 signed bits are needed for 64 steps.
    change(SignedFixedBits<7>{}, &S::Rotation);

    if (archive.Bit(state.HasNewHealth(reference))) {
      change(Int<4>{}, &S::Health);
      change(Int<4>{}, &S::Shield);
      // A timer that stops costs two bits and no difference. One that moves from 1200 to 1230
      // costs two bits as well, and then the 30.
      change(Timer<4>{}, &S::InvulnerableTimer);
      change(Timer<4>{}, &S::RegenerateTimer);
      change(Int<4>{}, &S::RespawnTimer);
      // Both sides branch on the timer itself, without a bit for the choice, so it has to be read
      // before this test. At 0 the writer sends no id, and the reader clears the one that it
      // copied from the reference.
      if (state.RespawnTimer != 0) {
        archive(FixedBits<5>{}, state.SpectatingPlayerId);
      } else {
        archive.Zero(state.SpectatingPlayerId);
      }
      change(Timer<4>{}, &S::StormTimer);
      archive(FixedBitsOrZero<8>{}, state.WaterDamageTimer);
      change(Int<3>{}, &S::KnockbackCounter);
      // The counter decides in the same way: at 0 the reader ends up with three false flags, even
      // if the sender still holds a true one.
      if (state.KnockbackCounter != 0) {
        archive(Flag{}, state.KnockbackFromBlock);
        archive(Flag{}, state.KnockbackFromSpeedTile);
        archive(Flag{}, state.KnockbackCancelledAttack);
      } else {
        archive.Zero(state.KnockbackFromBlock, state.KnockbackFromSpeedTile, state.KnockbackCancelledAttack);
      }
    }

    change(SignedInt<5>{}, &S::Velocity);
    change(Timer<4>{}, &S::SprintCounter);

    change(Timer<4>{}, &S::JumpStartTimer);
    // JumpStartTimer stands for the whole jump. While it stays 0, the six fields cost a single
    // bit, and the reader clears the other five whatever the sender holds in them.
    if (state.JumpStartTimer != 0) {
      change(SignedInt<4>{}, &S::JumpStartX);
      change(SignedInt<4>{}, &S::JumpStartY);
      change(Timer<4>{}, &S::JumpTargetTimer);
      change(SignedInt<4>{}, &S::JumpTargetX);
      change(SignedInt<4>{}, &S::JumpTargetY);
    } else {
      archive.Zero(state.JumpStartX, state.JumpStartY, state.JumpTargetTimer, state.JumpTargetX,
                   state.JumpTargetY);
    }

    // An attack counter names the frame of the end and not the frames left, so a running attack
    // does not open this group in every frame by itself.
    if (archive.Bit(differs(&S::AttackCounter, &S::AttackCounterIsOnlyCooldown, &S::AttackAutoAim,
                            &S::SecondaryAttackCounter, &S::SecondaryAttackCounterIsOnlyCooldown,
                            &S::AbilityAttackCounter, &S::AbilityAttackCounterIsOnlyCooldown, &S::ComboIndex,
                            &S::SecondaryComboIndex, &S::AbilityComboIndex, &S::TargetLockCounter,
                            &S::HitSomethingDuringAttack))) {
      change(Timer<4>{}, &S::AttackCounter);
      archive(Flag{}, state.AttackCounterIsOnlyCooldown);
      archive(Flag{}, state.AttackAutoAim);
      change(Timer<4>{}, &S::SecondaryAttackCounter);
      archive(Flag{}, state.SecondaryAttackCounterIsOnlyCooldown);
      change(Timer<4>{}, &S::AbilityAttackCounter);
      archive(Flag{}, state.AbilityAttackCounterIsOnlyCooldown);
      // The combo indices go whole, in two bits each, which hold 0 to 3.
      archive(FixedBits<2>{}, state.ComboIndex);
      archive(FixedBits<2>{}, state.SecondaryComboIndex);
      archive(FixedBits<2>{}, state.AbilityComboIndex);
      change(Int<3>{}, &S::TargetLockCounter);
      archive(Flag{}, state.HitSomethingDuringAttack);
    }

    // Neither list has a form for differences, so both are written in every delta, changed or not,
    // at one bit each while empty.
    archive(PlayerHits{}, state.AttackPlayerHits);
    archive(ActiveGearEffects{}, state.ActiveGear);
  }

 private:
  // Has to name each value of the health group that must be sent when it changes alone. The
  // watched player and the three knockback flags are left out, so ChangeTellsAll compares them
  // itself.
  bool HasNewHealth(const VornPlayerState& reference) const {
    return Health != reference.Health || Shield != reference.Shield ||
           InvulnerableTimer != reference.InvulnerableTimer || RegenerateTimer != reference.RegenerateTimer ||
           RespawnTimer != reference.RespawnTimer || StormTimer != reference.StormTimer ||
           WaterDamageTimer != reference.WaterDamageTimer || KnockbackCounter != reference.KnockbackCounter;
  }
};

}  // namespace nimbrel::vexmoorcore
