/*
 * Pins down how the game states travel: each is written in full and as a delta, compared with a
 * literal of bit count and hex, and read back. ExpectBits drives ExpectRoundTrip for both forms,
 * so size prediction, writer, reader and StateEquals are checked against each other. Places are
 * raw fixed point with 65536 to the unit, so 98304 is 1.5. Further tests cover what a delta may
 * leave out, lists longer than the stream takes, and the console lines of the debug checks.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "describe/Hash.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/state/GearStates.h"
#include "engine/vexmoorcore/state/MobStates.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"
#include "engine/vexmoorcore/state/WorldStates.h"
#include "support/ConsoleLines.h"
#include "vexmoorcore/Bits.h"

namespace nimbrel::vexmoorcore {
namespace {

// Takes the state by value, so the caller's stays as it was and can serve as the other side of a
// comparison.
template <class S, class Change>
S With(S state, Change change) {
  change(state);
  return state;
}

// Gives a comparison that does not rest on StateEquals, so that ExpectBits can hold one against
// the other.
template <class S>
std::uint64_t Hash(const S& state) {
  describe::Hasher hasher;
  describe::AddToHash(hasher, state);
  return hasher.Value();
}

// Writes the state, expects these bits and reads it back. Cut anywhere, they leave the reader as it was.
template <class S, class Write, class Read>
void ExpectRoundTrip(const S& state, const std::string& bits, int counted, Write write, Read read) {
  HuxBitStream stream;
  write(stream);
  EXPECT_EQ(Bits(stream), bits);
  // The count is the state's own prediction, so a field added to the writer but not to the
  // prediction fails here.
  EXPECT_EQ(stream.GetBitIndex(), counted);
  S copy;
  // Reading goes on from the current index, which writing has left at the end.
  stream.ResetBitIndex();
  read(copy, stream);
  EXPECT_EQ(Hash(copy), Hash(state));
  EXPECT_TRUE(copy.StateEquals(state, true));

  const std::vector<std::uint8_t> bytes = stream.ToByteArray();
  // Begins with an empty stream and ends one byte short, so each read has to run out and throw.
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    HuxBitStream cut({bytes.data(), size});
    EXPECT_THROW(read(copy, cut), StreamError);
    EXPECT_EQ(Hash(copy), Hash(state));
  }
}

// The state's bits in full, and against the reference.
template <class S>
void ExpectBits(const S& state, const std::string& full, const S& reference, const std::string& delta) {
  SCOPED_TRACE(full);
  ExpectRoundTrip(
      state, full, state.EncodeBitRequired(), [&](auto& stream) { state.Encode(stream); },
      [](S& copy, auto& stream) { copy.Decode(stream); });
  // The reader gets the same reference as the writer, since a delta means nothing without it.
  ExpectRoundTrip(
      state, delta, state.EncodeDeltaBitsRequired(reference),
      [&](auto& stream) { state.EncodeDelta(stream, reference); },
      [&](S& copy, auto& stream) { copy.DecodeDelta(stream, reference); });
  // Works both ways: equal hashes demand equal states, as for the fresh player against itself, and
  // unequal ones a difference.
  EXPECT_EQ(state.StateEquals(reference), Hash(state) == Hash(reference));
}

TEST(States, TravelBitForBit) {
  {
    LootState loot(Raw(98304, -131072), VornLootType::Sword, 1);
    loot.SpawnTime = 4;
    ExpectBits(loot, "123 008001000000feff00000000fb85d801", With(loot, [](auto& s) { s.SpawnTime = 3; }),
               "11 2006");
  }
  // Against an unbroken reference the delta takes 13 bits and the full form 11, so a delta is not
  // bound to be shorter.
  ExpectBits(With(BreakableState{}, [](auto& s) { s.BrokenAtFrame = 120; }), "11 fe00", BreakableState{},
             "13 f903");
  // Doors 0 and 3 set the bits 1 and 8, which makes 09. Door 8 has no bit in the single byte and
  // must leave the others alone.
  ExpectBits(With(HouseState{},
                  [](auto& s) {
                    s.SetDoorOpen(0);
                    s.SetDoorOpen(3);
                    s.SetDoorOpen(8);
                  }),
             "8 09", HouseState{}, "8 09");
  ExpectBits(With(ShrineState{}, [](auto& s) { s.ActivatedAtFrame = 3000; }), "16 d31d",
             With(ShrineState{}, [](auto& s) { s.ActivatedAtFrame = 2700; }), "15 651a");
  {
    auto mob = VornSmallMobState::CreateMobStartState(57, Raw(-655360, 131072), Raw(-600000, 0), 3,
                                                      VornMobType::Small);
    mob.Position.Y = 70000;
    mob.Velocity.Y = -1000;
    mob.Rotation = 12;
    mob.ActiveState = VornSmallMobState::StateAttack;
    mob.ChangeStateFrame = 4000;
    mob.StunnedToFrame = 3990;
    ExpectBits(mob, "229 4b01004801002c493e20467400555f306abe8046683e0d3bbd24f90008",
               With(mob,
                    [](auto& s) {
                      s.Position.Y = 0;
                      s.Rotation = 10;
                      s.ActiveState = 0;
                      s.ChangeStateFrame = 3800;
                      s.StunnedToFrame = 0;
                      s.Target = 300;
                    }),
               "98 2846742048554ca0f9b4896700");
  }
  {
    VornSawBowState saw;
    saw.Position = Raw(98304, -229376);
    saw.Rotation = 5;
    saw.Velocity = Raw(262080, -7);
    saw.OwnerId = 2;
    saw.TeamId = 1;
    saw.FramesRemaining = 30;
    // Copied before any hit is added, so the reference has an empty hit list in both comparisons
    // below.
    VornSawBowState before = saw;
    before.Position.X = 65536;
    before.FramesRemaining = 31;
    // Named as its base, the saw travels without its hit list: 152 bits here and 172 below, 45 and
    // 65 as deltas, so the list takes 20 either way.
    ExpectBits<VornBowState>(saw, "152 008001000080fcff5ce0ff0180fcffff7fc57d", before, "45 010001008019");
    for (const int player : {4, 4, 9}) saw.AttackPlayerHits.Add(player);
    ExpectBits(saw, "172 008001000080fcff5ce0ff0180fcffff7fc57d991009", before, "65 010001008039132201");
  }
  {
    VornThrownProjectileState bomb;
    bomb.Start = Raw(0, -65536);
    bomb.End = Raw(112103, 112101);
    bomb.OwnerId = 3;
    bomb.TeamId = 1;
    bomb.FramesRemaining = 34;
    ExpectBits(bomb, "146 000000000000ffffe7b50100e5b501009a1701",
               With(bomb, [](auto& s) { s.FramesRemaining = 50; }), "16 c00d");
  }
  {
    VornBearTrapState trap;
    trap.Position = Raw(65536, -1);
    trap.OwnerId = 30;
    trap.TeamId = 13;
    trap.FramesRemaining = 269;
    trap.HitPlayer = true;
    ExpectBits(trap, "93 00000100ffffffff7dd90c1b", With(trap, [](auto& s) { s.FramesRemaining = 270; }),
               "12 300e");
  }
  {
    VornHealingTotemState totem;
    totem.Position = Raw(65536, -1);
    totem.OwnerId = 30;
    totem.TeamId = 13;
    totem.FramesRemaining = 60;
    totem.RepeatsLeft = 4;
    // The frames rise from 1 to 60 while the repeats fall from 5 to 4, so one delta carries
    // changes in both directions.
    ExpectBits(totem, "91 00000100ffffffff7dd93d01",
               With(totem,
                    [](auto& s) {
                      s.FramesRemaining = 1;
                      s.RepeatsLeft = 5;
                    }),
               "20 d0ee09");
  }
}

// The players range from untouched defaults to one with nearly all fields set. Going from busy to
// down and back checks that values can both appear and vanish in a delta.
TEST(PlayerState, TravelsBitForBit) {
  const VornPlayerState fresh;
  VornPlayerState armed;
  armed.Health = 6;
  armed.InvulnerableTimer = 240;
  armed.PrimaryWeapon = VornLootType::Sword;
  armed.Rotation = 48;
  VornPlayerState running = armed;
  running.Position.X = 7862;
  running.Velocity.X = 262080;
  running.Rotation = 0;
  running.Health = 5;
  running.InvulnerableTimer = 0;
  running.RegenerateTimer = 400;

  VornPlayerState busy;
  busy.Position = Raw(-655360, 98304);
  // The highest rotation that fits into its 6 bits.
  busy.Rotation = 63;
  busy.Team = 9;
  busy.Health = 4;
  busy.Shield = 2;
  busy.InvulnerableTimer = 910;
  busy.RegenerateTimer = 1100;
  busy.RespawnedNumberOfTimes = 3;
  busy.StormTimer = 960;
  busy.WaterDamageTimer = 77;
  busy.Velocity = Raw(-131072, 5000);
  busy.SprintCounter = 800;
  busy.KnockbackCounter = 12;
  busy.KnockbackFromSpeedTile = busy.KnockbackCancelledAttack = true;
  busy.JumpStartTimer = 905;
  busy.JumpStartX = busy.JumpTargetX = -20;
  busy.JumpStartY = 31;
  busy.JumpTargetTimer = 925;
  busy.JumpTargetY = 29;
  busy.PrimaryWeapon = VornLootType::Mace;
  busy.SecondaryWeapon = VornLootType::Bomb;
  busy.SecondaryWeaponAmmo = 4;
  busy.EventKeys = 2;
  busy.AttackCounter = 940;
  busy.AttackAutoAim = true;
  busy.ComboIndex = 2;
  busy.SecondaryAttackCounter = 1000;
  busy.SecondaryAttackCounterIsOnlyCooldown = true;
  busy.SecondaryComboIndex = 1;
  busy.AbilityAttackCounter = 1200;
  busy.AbilityComboIndex = 3;
  busy.TargetLockCounter = 10;
  busy.HitSomethingDuringAttack = true;
  busy.AttackPlayerHits.Add(3);
  busy.AttackPlayerHits.Add(17);
  busy.AddActiveGear(5, VornLootType::Stun, 45);
  busy.AddActiveGear(0, VornLootType::SpeedAbility2, 300);

  // Starts from busy, so what is not named below, such as the place and the ability counters, is
  // equal in both.
  VornPlayerState down = busy;
  down.Health = down.KnockbackCounter = down.StormTimer = down.WaterDamageTimer = 0;
  down.KnockbackFromSpeedTile = down.KnockbackCancelledAttack = false;
  down.RespawnTimer = 1500;
  down.SpectatingPlayerId = 6;
  down.RespawnedNumberOfTimes = 4;
  down.JumpStartTimer = down.JumpStartX = down.JumpStartY = 0;
  down.JumpTargetTimer = down.JumpTargetX = down.JumpTargetY = 0;
  down.Team = 3;
  down.Eliminated = true;
  down.SecondaryWeapon = down.SecondaryWeaponAmmo = down.AttackCounter = 0;
  down.EventKeys = 1;
  down.AttackPlayerHits.clear();
  down.ActiveGear.clear();

  // Kept once, because the full form must come out the same whatever reference stands beside it.
  const std::string busyBits =
      "451 "
      "4b0100880300fec4a1eab88e0c62500f4c0100b039a226c8b88eac85fe3ab7167ac9ee17bf98b2aeb1bed86990a79c09c7a4e0"
      "a"
      "c053f338d02";
  ExpectBits(fresh, "175 20100010420801402010222008421014210482004420", fresh, "12 0000");
  ExpectBits(running, "226 ec6b0301808b504e400090f4ff00081110042108ba5f08211004200201", armed,
             "93 b2afcd8663272750e9ff0100");
  // Nothing differs, and yet 85 bits go out, against 12 for the fresh player: parts of a busy
  // state are sent whatever the reference holds.
  ExpectBits(busy, busyBits, busy, "85 008084635270d6829f9906");
  ExpectBits(busy, busyBits, down,
             "302 637431650ec718077777520f902d63a48e5c4bfa53e7ae25bd53d728b909c7a4e0ac053f330d");
  ExpectBits(down, "312 4b01008803007e8ea83aae23d3dd1186a60000d81c51131010042108ba5f1c21eb8b9d06798ac2", busy,
             "122 677d31e58ecc38077577d8cfe02bb900");
}

// What a delta leaves out, the reader makes up in a fixed way.
TEST(PlayerState, DeltaLeavesOutWhatOthersTell) {
  struct Case {
    void (*Change)(VornPlayerState& state);
    int ExpectedSpectating, ExpectedJumpX;
    // The answer expected of ChangeTellsAll. True is no promise that all fields arrive: in the
    // second row the spectated player 9 is read as 0.
    bool TellsAll;
  };
  // The values are not zero, so that a field kept from the reference (4 and 7) can be told from
  // one that was reset (0).
  VornPlayerState reference;
  reference.Health = 5;
  reference.SpectatingPlayerId = 4;
  reference.JumpStartTimer = 100;
  reference.JumpStartX = 7;
  // The spectated player is sent along with a respawn timer. If the health changes without one,
  // the reader sets it to 0; if neither changes, it keeps the 4. A jump timer of 0 clears the
  // jump's place, although the sender still holds 7.
  const Case cases[] = {
      {[](auto& s) { s.SpectatingPlayerId = 9; }, 4, 7, false},
      {[](auto& s) { s.SpectatingPlayerId = 9, s.Health = 4; }, 0, 7, true},
      {[](auto& s) { s.SpectatingPlayerId = 9, s.RespawnTimer = 300; }, 9, 7, true},
      {[](auto& s) { s.KnockbackCancelledAttack = true; }, 4, 7, false},
      {[](auto& s) { s.JumpStartTimer = 0; }, 4, 0, true},
  };
  for (const Case& row : cases) {
    HuxBitStream stream;
    With(reference, row.Change).EncodeDelta(stream, reference);
    stream.ResetBitIndex();
    VornPlayerState read;
    // Reads into a fresh player, so a 4 or 7 can have come from nothing but the reference.
    read.DecodeDelta(stream, reference);
    EXPECT_EQ(read.SpectatingPlayerId, row.ExpectedSpectating);
    EXPECT_EQ(read.JumpStartX, row.ExpectedJumpX);
    EXPECT_EQ(With(reference, row.Change).ChangeTellsAll(reference), row.TellsAll);
  }
}

// More than fits must not garble what follows in the same update.
TEST(PlayerState, SendsWhatFitsOfLongLists) {
  VornPlayerState state;
  // Twenty go into each list, and the newest get through: 8 gears and 15 hits. Gear i has 100 + i
  // frames, so the first to arrive is number 12 with 112, and the first hit is player 5.
  for (int i = 0; i < 20; ++i) {
    state.AddActiveGear(1, VornLootType::Stun, 100 + i);
    state.AttackPlayerHits.Add(i);
  }
  state.EventKeys = 5;
  HuxBitStream stream;
  state.Encode(stream);
  stream.ResetBitIndex();
  VornPlayerState read;
  read.Decode(stream);
  // Comes out wrong if the count that is written and the entries that follow it disagree.
  EXPECT_EQ(read.EventKeys, 5);
  // Ends the test on a wrong size, as the indexing below would run past the end.
  ASSERT_EQ(read.ActiveGear.size(), 8);
  EXPECT_EQ(read.ActiveGear[0].FramesToLive, 112);
  EXPECT_EQ(read.ActiveGear[7].FramesToLive, 119);
  ASSERT_EQ(read.AttackPlayerHits.size(), 15);
  EXPECT_EQ(read.AttackPlayerHits[0], 5);
  EXPECT_EQ(read.AttackPlayerHits[14], 19);
}

// A saw blade adds its victims in every frame that they touch it, for as long as it flies.
TEST(HitList, NobodyIsForgottenHoweverLongTheContact) {
  HitList hits;
  for (int frame = 0; frame < 100; ++frame) {
    // Makes 180 hits in all, far more than the 15 that are sent. Both players must be found in the
    // list itself and in what was read.
    hits.Add(4);
    if (frame >= 20) hits.Add(9);
  }
  HuxBitStream stream;
  PlayerHits::Write(stream, hits);
  stream.ResetBitIndex();
  HitList read;
  PlayerHits::Read(stream, read);
  for (const HitList* list : {&hits, &read}) {
    EXPECT_TRUE(list->Contains(4));
    EXPECT_TRUE(list->Contains(9));
    // Nobody hit player 0; an empty entry taken for a player would show here.
    EXPECT_FALSE(list->Contains(0));
  }

  hits.clear();
  for (const int player : {4, 9, 4}) hits.Add(player);
  // Undoes the latest Add of 4. Had the first one been taken, 9 and 4 would be left, in that
  // order.
  hits.Remove(4);
  EXPECT_THAT(hits, testing::ElementsAre(4, 9));
}

TEST(PlayerState, FindsActiveGear) {
  VornPlayerState state;
  for (const int gear : {VornLootType::Stun, VornLootType::Speed, VornLootType::Stun}) {
    state.AddActiveGear(1, gear, 10);
  }
  // Of two equal gears the newest is found, not the one at index 0.
  EXPECT_EQ(state.GetActiveGearIndexForType(VornLootType::Stun), 2);
  // Takes out both, so Speed moves from index 1 to 0.
  state.RemoveActiveGearOfType(VornLootType::Stun);
  EXPECT_FALSE(state.HasActiveGear(VornLootType::Stun));
  EXPECT_EQ(state.GetActiveGearIndexForType(VornLootType::Speed), 0);
}

TEST(PlayerState, HardDesyncBeginsBeyondTwoTiles) {
  VornPlayerState state, other;
  // Exactly two units apart is still tolerated and one raw step more is not, whichever sign the
  // distance has.
  other.Position.Y = -131072;
  EXPECT_FALSE(state.IsHardDesync(other));
  other.Position.Y -= 1;
  EXPECT_TRUE(state.IsHardDesync(other));
}

TEST(States, NameWhatIsTooLargeForItsField) {
  tests::ConsoleLines lines;
  VornPlayerState player;
  player.Position.X = -(Fixed{1} << 30);
  player.DebugCheckStateSizes();
  EXPECT_EQ(lines, std::vector<std::string>());
  // The first number that needs 16 bits. A header of 4 bits counts up to 15, so 32767 is the
  // highest that fits. Rotation ends at 63 in the same way.
  player.Health = 32768;
  player.Rotation = 64;
  player.DebugCheckStateSizes();
  VornSmallMobState mob;
  mob.ChangeStateFrame = 40000;
  mob.DebugCheckStateSizes();
  // Rotation comes before Health although it was set later: the lines follow the order of the
  // checks.
  EXPECT_THAT(lines,
              testing::ElementsAre(
                  "WARNING! Fixed bits reserved 6, number 64 requires bits 7 for field PlayerState Rotation",
                  "WARNING! Set header size 4, number 32768 requires header size 5 for field PlayerState "
                  "Health",
                  "WARNING! Set header size 4, number 40000 requires header size 5 for field SmallMobState "
                  "ChangeStateFrame"));
}

TEST(States, FirstDifferenceIsPrinted) {
  tests::ConsoleLines lines;
  VornSmallMobState mob, other;
  other.ActiveState = VornSmallMobState::StateWander;
  EXPECT_TRUE(mob.StateEquals(other, true)) << "what a mob is up to is no difference";
  other.Health = 3;
  // Health differs too, but printing stops at the first difference, and the place is compared
  // before the health.
  other.Position.X = 98304;
  EXPECT_FALSE(mob.StateEquals(other, true));
  // Gives the same answer without printing; a second line would upset the list below.
  EXPECT_FALSE(mob.StateEquals(other));
  VornStormState storm;
  HuxBitStream stream;
  storm.Encode(stream);
  EXPECT_EQ(stream.GetBitIndex(), 0);
  EXPECT_THAT(lines, testing::ElementsAre("Position Not the same (0,0) vs (1.5,0)",
                                          testing::StartsWith("Encoding Storm!")));
}

}  // namespace
}  // namespace nimbrel::vexmoorcore
