#pragma once
#include "engine/vexmoorcore/state/FixedList.h"
#include "engine/vexmoorcore/state/VornState.h"

// The neutral objects of the world.
namespace nimbrel::vexmoorcore {

// An item that lies in the world.
struct LootState : VornState<LootState> {
  Vector2D Position;
  int LootContainer = 0;  // the entity that it came from: a broken container, or the player who dropped it
  int LootType = 0;
  int Count = 0;
  int SpawnTime = 0;  // frames since it appeared, up to 30; it can be picked up from then on

  LootState() = default;
  LootState(const Vector2D& position, int type, int count)
      : Position(position), LootType(type), Count(count) {}

  static constexpr auto Fields() {
    // clang-format off
    return describe::List(
        describe::Field("Position",      &LootState::Position,      Int32{}),
        describe::Field("LootContainer", &LootState::LootContainer, Int32{}),
        describe::Field("LootType",      &LootState::LootType,      Int<4>{}),
        describe::Field("Count",         &LootState::Count,         Int<3>{}),
        describe::Field("SpawnTime",     &LootState::SpawnTime,     Int<3>{}));
    // clang-format on
  }
};

// What a player or a mob leaves behind when it dies: weapons, keys and potions.
using DeathLoot = FixedList<LootState, 4>;

// A loot container, or an obstacle that can be broken.
struct BreakableState : VornState<BreakableState> {
  int BrokenAtFrame = 0;  // 0 while whole

  static constexpr auto Fields() {
    return describe::List(describe::Field("BrokenAtFrame", &BreakableState::BrokenAtFrame, Int<4>{}));
  }
};

struct HouseState : VornState<HouseState> {
  std::uint8_t DoorsOpen = 0;  // a bit for each of the doors 0 to 7

  bool IsDoorOpen(int doorIndex) const { return DoorsOpen >> (doorIndex & 31) & 1; }
  void SetDoorOpen(int doorIndex) {
    DoorsOpen = static_cast<std::uint8_t>(DoorsOpen | 1u << (doorIndex & 31));
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("DoorsOpen", &HouseState::DoorsOpen, Byte{}));
  }
};

struct ShrineState : VornState<ShrineState> {
  int ActivatedAtFrame = 0;  // when the charge completes; 0 while the shrine waits for players on all pads

  static constexpr auto Fields() {
    return describe::List(describe::Field("ActivatedAtFrame", &ShrineState::ActivatedAtFrame, Int<4>{}));
  }
};

struct NotSent {
  template <class Out>
  static void Write(Out&, std::int32_t) {}
};

// The storm never travels, since every side computes it from the match's seed and the rules. Whoever tries
// is told on the console.
struct VornStormState : VornState<VornStormState> {
  Fixed CenterX = 0;
  Fixed CenterY = 0;
  Fixed Radius = 0;  // of the safe circle
  int FrameCounter = 0;
  int CurrentPhase = 0;
  int CurrentStep = 0;

  void Encode(HuxBitStream& stream) const;
  void EncodeDelta(HuxBitStream& stream, const VornStormState& reference) const;
  void Decode(HuxBitStream& stream);
  void DecodeDelta(HuxBitStream& stream, const VornStormState& reference);

  static constexpr auto Fields() {
    // clang-format off
    return describe::List(
        describe::Field("CenterX",      &VornStormState::CenterX,      NotSent{}),
        describe::Field("CenterY",      &VornStormState::CenterY,      NotSent{}),
        describe::Field("Radius",       &VornStormState::Radius,       NotSent{}),
        describe::Field("FrameCounter", &VornStormState::FrameCounter, NotSent{}),
        describe::Field("CurrentPhase", &VornStormState::CurrentPhase, NotSent{}),
        describe::Field("CurrentStep",  &VornStormState::CurrentStep,  NotSent{}));
    // clang-format on
  }
};

}  // namespace nimbrel::vexmoorcore
