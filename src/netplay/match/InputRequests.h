#pragma once
#include <cstdint>

#include "engine/vexmoorcore/io/VornInput.h"

namespace nimbrel::netplay {

// Sets a stick of an input from a drag: its length at most 1, 0 degrees along +x, counter-clockwise.
// `maxStrength` is MaxStrengthNumber for the move stick, MaxAttackStrengthNumber for the attack stick.
void SetInputJoystick(vexmoorcore::VornInput& input, float x, float y, bool attack, int maxStrength);

// Before the match begins nobody moves or acts; the map, chats and pings work. Both sides see to it.
void LimitToCountdown(vexmoorcore::VornInput& input);

// What a player asks for once, such as a quick chat: it waits for the next input, and travels in that one
// only.
class InputRequests {
 public:
  // False when the last one is less than a second old.
  bool SetChatToSubmitNextFrame(int chatId, int parameter, int currentFrame);
  // Whole tiles.
  void LocalPing(int worldX, int worldY);
  void LocalRemovePing() { _waiting.RemovePing = true; }
  void LocalNextSpectate() { _waiting.SpectateButton = true; }

  void MoveInto(vexmoorcore::VornInput& input);

 private:
  vexmoorcore::VornInput _waiting;  // only what is asked for
  int _lastSubmittedChat = 0;
};

}  // namespace nimbrel::netplay
