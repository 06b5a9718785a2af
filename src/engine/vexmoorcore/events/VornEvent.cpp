/*
 * Writes events into a bit stream for one receiver and reads them back. EncodeAllEvents picks the
 * events of one reliability that concern the receiver and writes their count, then a type and the
 * fields for each; DecodeAllEvents follows the same layout. Body serves both directions, which
 * keeps the order of fields alike. No length is written with an event, so a type the reader
 * doesn't know ends the block.
 */
#include "engine/vexmoorcore/events/VornEvent.h"

#include <algorithm>
#include <array>

#include "engine/hux/math/FixedMath.h"
#include "engine/hux/util/Console.h"

namespace nimbrel::vexmoorcore {
namespace {

// The part of the world that a player sees, with some room around it.
bool IsNearUser(const EventReceiver& receiver, int userId) {
  if (receiver.GetId() == userId) return true;
  const Vector2D* user = receiver.GetPositionOf(userId);
  const Vector2D* own = receiver.GetPositionOf(receiver.GetId());
  // A missing position lets the event through rather than losing it.
  if (!user || !own) return true;
  // Both limits are included: 24 across is still sent, 25 isn't.
  return FixedMath::Abs(own->X - user->X) <= 24 * FixedMath::One &&
         FixedMath::Abs(own->Y - user->Y) <= 15 * FixedMath::One;
}

template <class Archive, class Event>
void Body(Archive& archive, Event& event) {
  AllFields(archive, event);
  if constexpr (requires { event.MainPlayerProgressionPathRatingTotal; }) {
    GameOverEvent::Ratings(archive, event);
  }
}

// Encoder and decoder both use these values, so a change must reach both ends together.
constexpr int TypeHeaderBits = 3;
constexpr int CountHeaderBits = 3;
constexpr int MostInBlock = 127;

bool ShouldEncode(const VornEvent& event, const EventReceiver& receiver) {
  return std::visit(
      [&]<class Event>(const Event& kind) {
        // EncodeEvent writes nothing for an empty event, so counting one would make the block's
        // count too high.
        if constexpr (std::same_as<Event, std::monostate>) {
          return false;
        } else if constexpr (requires { kind.ShouldEncode(receiver); }) {
          return kind.ShouldEncode(receiver);
        } else {
          return true;
        }
      },
      event);
}

// Tries the kinds in turn. False for one that this side doesn't know.
template <std::size_t Kind = 1>
bool DecodeBody(HuxBitStream& stream, int type, VornEvent& event) {
  // The search starts at 1 because 0 is the empty alternative; arriving here means that no kind
  // has this type.
  if constexpr (Kind == std::variant_size_v<VornEvent>) {
    return false;
  } else {
    using Event = std::variant_alternative_t<Kind, VornEvent>;
    if (type != Event::Type) return DecodeBody<Kind + 1>(stream, type, event);
    if constexpr (describe::FieldsOf<Event>.Size > 0) {
      WireReader reader(stream);
      Body(reader, event.emplace<Kind>());
    }
    return true;
  }
}

// False when nobody can know where the next event begins.
bool Decode(HuxBitStream& stream, VornEvent& event) {
  const int type = stream.ReadInt(TypeHeaderBits, false);
  const bool known = DecodeBody(stream, type, event);
  if (std::holds_alternative<std::monostate>(event)) Console::Line("Cannot decode event {0}!", type);
  return known;
}

}  // namespace

GameOverEvent GameOverEvent::For(const EventReceiver& receiver) const {
  // Matched by the order in which the fields are declared. Receivers of other teams get just these
  // four.
  GameOverEvent event{ForTeam, TeamPlacement, WinningTeam, TeamsLeft};
  if (receiver.GetTeam() != ForTeam) return event;
  const EventReceiver::Result result = receiver.GetResult(TeamPlacement);
  event.MainPlayerScore = result.Score;
  event.MainPlayerExperienceGains = result.ExperienceGains;
  event.TeamScore = result.TeamScore;
  // Animals may scale a gain beyond its width. The total holds what was really gained.
  event.MainPlayerProgressionPathRatingCompletionGains = std::min(result.RatingForCompletion, 1);
  event.MainPlayerProgressionPathRatingKillsGains = std::min(result.RatingForKills, 3);
  event.MainPlayerProgressionPathRatingPlacementGains = std::min(result.RatingForPlacement, 7);
  // From 100 at the start with gains of 1, 5 and 9, the fields say 1, 3 and 7, but the total is
  // 115.
  event.MainPlayerProgressionPathRatingTotal =
      result.RatingAtStart + result.RatingForCompletion + result.RatingForKills + result.RatingForPlacement;
  return event;
}

bool GearEvent::ShouldEncode(const EventReceiver& receiver) const {
  return IsNearUser(receiver, UserId);
}
bool RegenHealthEvent::ShouldEncode(const EventReceiver& receiver) const {
  return IsNearUser(receiver, UserId);
}
bool WeaponHitEvent::ShouldEncode(const EventReceiver&) const {
  Console::Line("Error: checking if we should encode client-side event: WeaponHitEvent");
  // Keeps this kind out of EncodeAllEvents; EncodeEvent itself doesn't ask.
  return false;
}

bool IsReliable(const VornEvent& event) {
  return std::visit(
      []<class Event>(const Event&) {
        // Tests whether the kind declares Reliable, not its value: one declared false would count
        // too.
        return requires {
          Event::Reliable;
        };
      },
      event);
}

bool IsClientEvent(const VornEvent& event) {
  return std::visit(
      []<class Event>(const Event&) {
        // Here, too, the declaration alone decides.
        return requires {
          Event::ClientEvent;
        };
      },
      event);
}

void EncodeEvent(HuxBitStream& stream, const VornEvent& event, const EventReceiver& receiver) {
  std::visit(
      [&]<class Event>(const Event& kind) {
        if constexpr (!std::same_as<Event, std::monostate>) {
          stream.WriteInt(Event::Type, TypeHeaderBits, false);
          WireWriter writer(stream);
          if constexpr (std::same_as<Event, GameOverEvent>) {
            // The personal results go into a copy, as the same event is encoded for other
            // receivers too.
            const GameOverEvent own = kind.For(receiver);
            Body(writer, own);
          } else {
            Body(writer, kind);
          }
        }
      },
      event);
}

int EncodeAllEvents(HuxBitStream& stream, std::span<const VornEvent> eventsToEncode,
                    const EventReceiver& receiver, bool reliable) {
  // Gathered first because the count stands in front of the events. The pointers lead into the
  // caller's span.
  std::array<const VornEvent*, MostInBlock> passing;
  int count = 0;
  int leftOut = 0;
  for (const VornEvent& event : eventsToEncode) {
    if (IsReliable(event) != reliable || !ShouldEncode(event, receiver)) continue;
    // The earliest are kept: of 130 that pass, 127 are written and 3 reported as left out.
    if (count < MostInBlock) {
      passing[count++] = &event;
    } else {
      ++leftOut;
    }
  }
  if (leftOut > 0) Console::Line("Too many events for player {0}, {1} left out", receiver.GetId(), leftOut);
  stream.WriteInt(count, CountHeaderBits, false);
  for (int i = 0; i < count; ++i) EncodeEvent(stream, *passing[i], receiver);
  return count;
}

void DecodeAllEvents(HuxBitStream& stream, std::vector<VornEvent>& listToAddEventsTo) {
  const std::size_t before = listToAddEventsTo.size();
  try {
    for (int left = stream.ReadInt(CountHeaderBits, false); left > 0; --left) {
      // After an unknown type the list keeps the events read so far and, at its end, the empty one
      // just added.
      if (!Decode(stream, listToAddEventsTo.emplace_back())) return;
    }
  } catch (const StreamError&) {
    // Takes back the whole block, complete events included, but nothing the list held before.
    listToAddEventsTo.resize(before);
    throw;
  }
}

VornEvent DecodeEvent(HuxBitStream& stream) {
  VornEvent event;
  // No event follows that would need a known beginning, so the result is dropped; an unknown type
  // comes back as an empty event.
  Decode(stream, event);
  return event;
}

}  // namespace nimbrel::vexmoorcore
