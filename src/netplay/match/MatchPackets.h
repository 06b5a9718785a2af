#pragma once
#include <optional>
#include <vector>

#include "engine/hux/util/HuxBitStream.h"
#include "engine/vexmoorcore/io/VornInput.h"
#include "engine/vexmoorcore/state/FixedList.h"

// What the packed fields of a running match's messages hold, beyond what the simulation packs itself. Reading
// throws hux::StreamError for a packet that is cut or holds something else.
namespace nimbrel::netplay {

// controlData: what a client's player does, once per frame. The inputs before the newest one go along in case
// their own packets were lost.
struct InputPacket {
  static constexpr int MaxInputs = 4;

  // The newest first, each for the frame before. Their Frame says when they act.
  vexmoorcore::FixedList<vexmoorcore::VornInput, MaxInputs> Inputs;

  // With at least one input, whose frame this is.
  void Write(hux::HuxBitStream& stream, int frame) const;
  static InputPacket Read(hux::HuxBitStream& stream);
};

// confirmedStates: up to which frame a client has heard of each entity. Later states are written as changes
// against those.
struct ConfirmedStates {
  static constexpr int MaxEntities = 64;

  struct Entity {
    int Id = 0;
    bool IsPlayer = false;
    // Of a player, either may have nothing new. Everything else has a state frame and no inputs.
    std::optional<int> StateFrame{};
    std::optional<int> InputFrame{};
  };
  std::vector<Entity> Entities;

  void Write(hux::HuxBitStream& stream) const;
  // The reader has to know which ids are players'.
  template <class IsPlayer>
  static ConfirmedStates Read(hux::HuxBitStream& stream, IsPlayer isPlayer) {
    ConfirmedStates confirmed;
    const int count = ReadCount(stream);
    for (int i = 0; i < count; ++i) {
      const int id = stream.ReadUInt16();
      confirmed.Entities.push_back(ReadEntity(stream, id, isPlayer(id)));
    }
    return confirmed;
  }

 private:
  static int ReadCount(hux::HuxBitStream& stream);
  static Entity ReadEntity(hux::HuxBitStream& stream, int id, bool isPlayer);
};

// stateData begins with this; the session's state section follows.
struct StateHeader {
  static constexpr int MaxInputLead = 63;

  int Frame = 0;  // 16 bits
  // How many tenths of a frame the client's inputs come in before they are due. Not in every packet.
  std::optional<int> InputLead{};

  void Write(hux::HuxBitStream& stream) const;
  static StateHeader Read(hux::HuxBitStream& stream);
};

}  // namespace nimbrel::netplay
