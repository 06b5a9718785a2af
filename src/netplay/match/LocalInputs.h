#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "engine/vexmoorcore/io/VornInput.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "netplay/match/MatchPackets.h"
#include "netplay/messages/GameServerMessage.h"

namespace nimbrel::netplay {

// What the player of this device does, frame by frame: into the local simulation at once, and to the server,
// which has it in time because it acts a few frames later on both sides.
class LocalInputs {
 public:
  // Fills an input from the controls. Its frame is set already.
  using ReadControls = std::function<void(vexmoorcore::VornInput& input)>;

  explicit LocalInputs(vexmoorcore::VornSession& session) : _session(session) {}

  // Once per frame that is simulated, before it: takes the input for `delay` frames from now, and makes the
  // message that carries it. Null when that frame has its input already; the controls are left alone then.
  const gameserver::GameServerMessage* SubmitInput(int delay, const ReadControls& readControls);

  // In place of the above for a player who is out and looks on: the server has to know what has come in, or
  // its updates would refer to older and older states, and both sides would have to keep all since. Null in
  // most frames.
  const gameserver::GameServerMessage* ConfirmStates();

  // Of how many entities the last confirmation told.
  std::size_t GetEntitiesConfirmed() const { return _entitiesConfirmed; }

  // The input that was made for that frame, for as long as somebody may still ask.
  const vexmoorcore::VornInput* GetSubmittedLocalPlayerInput(int frame) const;

 private:
  static constexpr int MaxExtraInputPackets = 3;
  static constexpr int ConfirmEveryFrames = 15;
  static constexpr int KeptInputs = 64;

  struct Submitted {
    int Frame = 0;  // none acts at frame 0
    vexmoorcore::VornInput Input;
  };

  void WriteInputs(int frame);
  void AddConfirmedFrames();

  vexmoorcore::VornSession& _session;
  std::array<Submitted, KeptInputs> _submitted;
  hux::HuxBitStream _stream;
  gameserver::GameServerMessage _message;
  std::size_t _entitiesConfirmed = 0;
  // Kept from one confirmation to the next for their memory.
  std::vector<vexmoorcore::VornEntity*> _toConfirm;
  ConfirmedStates _confirmed;
  core::Bytes _spare;
};

}  // namespace nimbrel::netplay
