#pragma once
#include <optional>
#include <span>
#include <variant>
#include <vector>

#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/events/EventReceiver.h"
#include "engine/vexmoorcore/state/FixedList.h"
#include "engine/vexmoorcore/state/WorldStates.h"

// What happened in a frame beyond the entities' states. The simulation raises events, the server sends each
// player those that concern it, the client presents them.
//
// Each kind names its number on the wire (Type; 1 and 2 belong to the physics engine's create and destroy
// events) and its fields. Reliable ones travel in a block of their own.
namespace nimbrel::vexmoorcore {

// A player was knocked out.
struct VornPlayerKilledEvent {
  static constexpr int Type = 0;
  static constexpr bool Reliable = true;

  int VictimId = 0;
  int KillerId = 0;  // -1 when nobody gets the credit
  int PlayersLeft = 0;
  int TeamsLeft = 0;
  Vector2D DeathPosition;
  Vector2D KillerPosition;
  int KilledBy = 0;  // the item or the source of damage

  static constexpr auto Fields() {
    using S = VornPlayerKilledEvent;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("VictimId",       &S::VictimId,       FixedBits<5>{}),
        Field("KillerId",       &S::KillerId,       SignedFixedBits<5>{}),
        Field("PlayersLeft",    &S::PlayersLeft,    FixedBits<5>{}),
        Field("TeamsLeft",      &S::TeamsLeft,      FixedBits<4>{}),
        Field("DeathPosition",  &S::DeathPosition,  Int32{}),
        Field("KillerPosition", &S::KillerPosition, Int32{}),
        Field("KilledBy",       &S::KilledBy,       Int<4>{}));
    // clang-format on
  }
};

struct VornPlayerReviveEvent {
  static constexpr int Type = 3;
  static constexpr bool Reliable = true;

  int ReviverId = 0;
  int VictimId = 0;

  static constexpr auto Fields() {
    using S = VornPlayerReviveEvent;
    return describe::List(describe::Field("ReviverId", &S::ReviverId, Int<3>{}),
                          describe::Field("VictimId", &S::VictimId, Int<3>{}));
  }
};

// Lightning jumped from one entity to another.
struct ChainLightningEvent {
  static constexpr int Type = 4;

  int SourceId = 0;
  int TargetId = 0;

  static constexpr auto Fields() {
    using S = ChainLightningEvent;
    return describe::List(describe::Field("SourceId", &S::SourceId, Int<4>{}),
                          describe::Field("TargetId", &S::TargetId, Int<4>{}));
  }
};

struct PickupEvent {
  static constexpr int Type = 5;

  int PlayerId = 0;
  int PickupType = 0;  // the item
  Fixed X = 0;
  Fixed Y = 0;

  static constexpr auto Fields() {
    using S = PickupEvent;
    // clang-format off
    return describe::List(
        describe::Field("PlayerId",   &S::PlayerId,   Int<3>{}),
        describe::Field("PickupType", &S::PickupType, Int<4>{}),
        describe::Field("X",          &S::X,          Int32{}),
        describe::Field("Y",          &S::Y,          Int32{}));
    // clang-format on
  }
};

// The match is over for a team. Its members also get their results.
struct GameOverEvent {
  static constexpr int Type = 6;
  static constexpr bool Reliable = true;

  int ForTeam = 0;
  int TeamPlacement = 0;
  int WinningTeam = 0;
  int TeamsLeft = 0;
  std::optional<PlayerScore> MainPlayerScore{};
  std::optional<PlayerExperienceGains> MainPlayerExperienceGains{};
  std::optional<PlayerScore> TeamScore{};
  // All four are -1 when the receiver has no results.
  int MainPlayerProgressionPathRatingCompletionGains = -1;
  int MainPlayerProgressionPathRatingKillsGains = -1;
  int MainPlayerProgressionPathRatingPlacementGains = -1;
  int MainPlayerProgressionPathRatingTotal = -1;

  // This event as the receiver gets it: with its own results, or without any.
  GameOverEvent For(const EventReceiver& receiver) const;

  static constexpr auto Fields() {
    using S = GameOverEvent;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("ForTeam",                   &S::ForTeam,                   FixedBits<4>{}),
        Field("TeamPlacement",             &S::TeamPlacement,             FixedBits<4>{}),
        Field("WinningTeam",               &S::WinningTeam,               FixedBits<4>{}),
        Field("TeamsLeft",                 &S::TeamsLeft,                 FixedBits<4>{}),
        Field("MainPlayerScore",           &S::MainPlayerScore,           Optional{}),
        Field("MainPlayerExperienceGains", &S::MainPlayerExperienceGains, Optional{}),
        Field("TeamScore",                 &S::TeamScore,                 Optional{}));
    // clang-format on
  }
  // The ratings follow the fields.
  template <class Archive, class Event>
  static void Ratings(Archive& archive, Event& event) {
    if (!archive.Bit(event.MainPlayerProgressionPathRatingTotal >= 0)) return;
    archive(FixedBits<1>{}, event.MainPlayerProgressionPathRatingCompletionGains);
    archive(FixedBits<2>{}, event.MainPlayerProgressionPathRatingKillsGains);
    archive(FixedBits<3>{}, event.MainPlayerProgressionPathRatingPlacementGains);
    archive(FixedBits<15>{}, event.MainPlayerProgressionPathRatingTotal);
  }
};

// A player blinked from one place to another, by gear or by its animal's ability.
struct GearBlinkEvent {
  static constexpr int Type = 7;

  int UserId = 0;
  int BlinkType = VornLootType::Blink;
  Vector2D Start;
  Vector2D End;

  struct BlinkKind {
    template <class Out>
    static void Write(Out& out, int blinkType) {
      out.WriteBit(blinkType != VornLootType::Blink);
    }
    static int Read(HuxBitStream& in) {
      return in.ReadBit() ? VornLootType::BlinkAbility1 : VornLootType::Blink;
    }
  };
  static constexpr auto Fields() {
    using S = GearBlinkEvent;
    // clang-format off
    return describe::List(
        describe::Field("UserId",    &S::UserId,    Int<3>{}),
        describe::Field("BlinkType", &S::BlinkType, BlinkKind{}),
        describe::Field("Start",     &S::Start,     SignedInt<5>{}),
        describe::Field("End",       &S::End,       SignedInt<5>{}));
    // clang-format on
  }
};

struct ShrineEvent {
  static constexpr int Type = 8;

  int ShrineId = 0;
  int FrameToEnable = 0;
  std::vector<LootState> LootToDrop;

  static constexpr auto Fields() { return describe::List(); }  // only its number travels
};

struct ShrineActivatedEvent {
  static constexpr int Type = 9;

  FixedList<int, 3> PotentialShrines;

  static constexpr auto Fields() {
    return describe::List(describe::Field("PotentialShrines", &ShrineActivatedEvent::PotentialShrines,
                                          ListOf<2, FixedBits<5>>{}));
  }
};

struct VornPlayerRespawnEvent {
  static constexpr int Type = 10;
  static constexpr bool Reliable = true;

  int PlayerId = 0;
  int PlayersLeft = 0;
  int TeamsLeft = 0;
  int RespawnedAtFrame = 0;
  Vector2D Position;

  static constexpr auto Fields() {
    using S = VornPlayerRespawnEvent;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("PlayerId",         &S::PlayerId,         FixedBits<5>{}),
        Field("PlayersLeft",      &S::PlayersLeft,      FixedBits<5>{}),
        Field("TeamsLeft",        &S::TeamsLeft,        FixedBits<4>{}),
        Field("RespawnedAtFrame", &S::RespawnedAtFrame, Int<4>{}),
        Field("Position",         &S::Position,         Int32{}));
    // clang-format on
  }
};

// Only the player whose quest it is hears of it.
struct QuestEvent {
  static constexpr int Type = 11;

  int PlayerId = 0;
  int QuestId = 0;
  int StepId = 0;
  int GoalId = 0;
  int Progression = 0;

  bool ShouldEncode(const EventReceiver& receiver) const { return receiver.GetId() == PlayerId; }
  static constexpr auto Fields() {
    using S = QuestEvent;
    // clang-format off
    return describe::List(
        describe::Field("PlayerId",    &S::PlayerId,    Int<3>{}),
        describe::Field("QuestId",     &S::QuestId,     Int32{}),
        describe::Field("StepId",      &S::StepId,      Int32{}),
        describe::Field("GoalId",      &S::GoalId,      Int32{}),
        describe::Field("Progression", &S::Progression, Int32{}));
    // clang-format on
  }
};

inline constexpr int NoTarget = -1;

// Gear took effect. Only players near its user hear of it.
struct GearEvent {
  static constexpr int Type = 12;

  int UserId = 0;
  int GearType = VornLootType::Bow;
  int TargetId = NoTarget;

  bool ShouldEncode(const EventReceiver& receiver) const;
  static constexpr auto Fields() {
    return describe::List(describe::Field("UserId", &GearEvent::UserId, Int<3>{}),
                          describe::Field("GearType", &GearEvent::GearType, GearId{}),
                          describe::Field("TargetId", &GearEvent::TargetId, UnlessNone<Int<3>>{}));
  }
};

// A player regained health by itself. Only players near it hear of it.
struct RegenHealthEvent {
  static constexpr int Type = 13;

  int UserId = 0;

  bool ShouldEncode(const EventReceiver& receiver) const;
  static constexpr auto Fields() {
    return describe::List(describe::Field("UserId", &RegenHealthEvent::UserId, Int<3>{}));
  }
};

// A weapon hit something. Every client's own simulation raises these; they never travel.
struct WeaponHitEvent {
  static constexpr int Type = 14;
  static constexpr bool ClientEvent = true;

  int UserId = 0;
  int WeaponId = 0;
  int ComboIndex = 0;
  int HpDamage = 0;
  int ArmorDamage = 0;
  int TargetId = NoTarget;
  // When it hit. A client that simulates that frame again tells of it once more.
  int Frame = 0;

  bool ShouldEncode(const EventReceiver& receiver) const;
  static constexpr auto Fields() { return describe::List(); }
};

struct ShrineLootDropEvent {
  static constexpr int Type = 15;

  int ShrineId = 0;
  FixedList<int, 15> LootSpawnedIds;

  static constexpr auto Fields() {
    using S = ShrineLootDropEvent;
    return describe::List(describe::Field("ShrineId", &S::ShrineId, Int<5>{}),
                          describe::Field("LootSpawnedIds", &S::LootSpawnedIds, ListOf<4, Int<5>>{}));
  }
};

// An event of any kind. The empty kind stands for an event from the server that this side doesn't know.
using VornEvent = std::variant<std::monostate, VornPlayerKilledEvent, VornPlayerReviveEvent,
                               ChainLightningEvent, PickupEvent, GameOverEvent, GearBlinkEvent, ShrineEvent,
                               ShrineActivatedEvent, VornPlayerRespawnEvent, QuestEvent, GearEvent,
                               RegenHealthEvent, WeaponHitEvent, ShrineLootDropEvent>;

bool IsReliable(const VornEvent& event);
// Whether a client in an online match keeps the event of its own simulation; it takes all others from the
// server.
bool IsClientEvent(const VornEvent& event);

// Writes one block for one receiver: its events that are reliable, or those that are not. A block holds
// 127 events; more are left out, which the console is told. Gives the number of events in it.
int EncodeAllEvents(HuxBitStream& stream, std::span<const VornEvent> eventsToEncode,
                    const EventReceiver& receiver, bool reliable);

// Reads one block and appends its events. A cut block throws StreamError and adds nothing.
void DecodeAllEvents(HuxBitStream& stream, std::vector<VornEvent>& listToAddEventsTo);

// One event by itself, as the answer to leaving a match holds it. Reading gives the empty kind for one that
// this side doesn't know, and throws StreamError for a cut one.
void EncodeEvent(HuxBitStream& stream, const VornEvent& event, const EventReceiver& receiver);
VornEvent DecodeEvent(HuxBitStream& stream);

}  // namespace nimbrel::vexmoorcore
