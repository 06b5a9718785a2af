/*
 * Builds the parts of an input that don't come straight from held buttons: stick values from a
 * drag, the limits of the countdown, and requests that are made once. Requests gather in _waiting
 * until MoveInto puts them into the next input and empties it.
 */
#include "netplay/match/InputRequests.h"

#include <cmath>

namespace nimbrel::netplay {

using vexmoorcore::VornInput;

namespace {
constexpr float DegreesPerRadian = 57.29578f;
}  // namespace

void SetInputJoystick(VornInput& input, float x, float y, bool attack, int maxStrength) {
  std::uint8_t strength = 0, rotation = 0;
  if (x != 0 || y != 0) {
    // The fraction is cut off, so a very short drag can have strength 0 and still a rotation.
    strength = static_cast<std::uint8_t>(std::sqrt(x * x + y * y) * static_cast<float>(maxStrength));
    float angle = std::atan2(y, x) * DegreesPerRadian;
    // atan2 gives -180 to 180 degrees; straight down is -90 and becomes 270, three quarters of
    // MaxRotationNumber.
    if (angle < 0) angle += 360;
    // A hair below a full turn comes out as one, which travels as 0: both sides have to use the same.
    rotation = static_cast<std::uint8_t>(static_cast<int>(angle / 360 * VornInput::MaxRotationNumber) %
                                         VornInput::MaxRotationNumber);
  }
  (attack ? input.AttackJoystickStrength : input.JoystickStrength) = strength;
  (attack ? input.AttackJoystickRotation : input.JoystickRotation) = rotation;
}

void LimitToCountdown(VornInput& input) {
  input.ResetJoysticks();
  input.PrimaryAttackButton = input.SecondaryAttackButton = input.AbilityButton = false;
  input.SwapPrimaryWeapon = input.SwapSecondaryWeapon = input.LootPickupButton = false;
}

bool InputRequests::SetChatToSubmitNextFrame(int chatId, int parameter, int currentFrame) {
  // A refused chat leaves the waiting one untouched. As the last frame starts at 0, chats in the
  // first second of frames are refused too.
  if (currentFrame - _lastSubmittedChat < vexmoorcore::FramesPerSecond) return false;
  _lastSubmittedChat = currentFrame;
  _waiting.Chat = static_cast<std::uint8_t>(chatId);
  _waiting.ChatParameter = parameter;
  return true;
}

// A second ping before the next input replaces the first.
void InputRequests::LocalPing(int worldX, int worldY) {
  _waiting.HasPing = true;
  _waiting.PingX = static_cast<std::int16_t>(worldX);
  _waiting.PingY = static_cast<std::int16_t>(worldY);
}

// Copies field by field, so that the frame, sticks and buttons already in the input survive. The
// fields named here are overwritten even when nothing waits.
void InputRequests::MoveInto(VornInput& input) {
  input.Chat = _waiting.Chat;
  input.ChatParameter = _waiting.ChatParameter;
  input.HasPing = _waiting.HasPing;
  input.PingX = _waiting.PingX;
  input.PingY = _waiting.PingY;
  input.RemovePing = _waiting.RemovePing;
  input.SpectateButton = _waiting.SpectateButton;
  _waiting = {};
}

}  // namespace nimbrel::netplay
