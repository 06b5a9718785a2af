#pragma once

namespace nimbrel::vexmoorcore {

class VornPlayer;
class VornSession;

// Drives a player through the same inputs as a human would give.
class VornBot {
 public:
  VornBot(VornPlayer& player, VornSession& session);
  ~VornBot();

  // Decides the player's input for the frame 5 frames from now. Called at the start of its main step.
  void FixedUpdate();
  // The player has landed a cliff jump: the way it was on no longer holds.
  void OnJumped();
};

}  // namespace nimbrel::vexmoorcore
