/*
 * Holds a player's profile for a match and turns it into a bit stream and back. Encode and Decode
 * both go through AllFields, so writing and reading follow one description, the list in Fields.
 */
#pragma once
#include <string>

#include "engine/vexmoorcore/state/Wire.h"

namespace nimbrel::vexmoorcore {

// What a player brings into a match and keeps until its end.
struct VornPlayerInfo {
  std::string Name;
  int Avatar = 0;  // the animal's id
  int AccessoryHead = 0;
  int AccessoryBody = 0;
  int AccessoryGlasses = 0;
  int AccessoryShoes = 0;
  int Team = 0;
  int PartyHash = 0;  // positive when the player came with a party
  Vector2D SpawnPosition;
  bool IsHuman = false;
  int ProgressionPathRatingAtStart = 0;
  int Level = 0;  // of the animal

  // Replays keep profiles in this form.
  void Encode(HuxBitStream& stream) const {
    // Nothing but the values goes in here, so a reader must know the same list to make sense of
    // them.
    WireWriter writer(stream);
    AllFields(writer, *this);
  }
  static VornPlayerInfo Decode(HuxBitStream& stream) {
    // Starts from the defaults above, which a member missing from the list would keep.
    VornPlayerInfo info;
    WireReader reader(stream);
    AllFields(reader, info);
    return info;
  }

  // A new member has to be entered here as well, or it is lost on the way. Order and type of the
  // entries make up the format, so changing either makes replays recorded before unreadable. Team
  // gets 5 bits, enough for 32 different values.
  static constexpr auto Fields() {
    using S = VornPlayerInfo;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("Name",                         &S::Name,                         Text{}),
        Field("Avatar",                       &S::Avatar,                       Int32{}),
        Field("AccessoryHead",                &S::AccessoryHead,                Int32{}),
        Field("AccessoryBody",                &S::AccessoryBody,                Int32{}),
        Field("AccessoryGlasses",             &S::AccessoryGlasses,             Int32{}),
        Field("AccessoryShoes",               &S::AccessoryShoes,               Int32{}),
        Field("Team",                         &S::Team,                         FixedBits<5>{}),
        Field("PartyHash",                    &S::PartyHash,                    Int32{}),
        Field("SpawnPosition",                &S::SpawnPosition,                Int32{}),
        Field("IsHuman",                      &S::IsHuman,                      Flag{}),
        Field("ProgressionPathRatingAtStart", &S::ProgressionPathRatingAtStart, Int32{}),
        Field("Level",                        &S::Level,                        Int32{}));
    // clang-format on
  }
};

}  // namespace nimbrel::vexmoorcore
