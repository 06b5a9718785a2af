#pragma once
#include <cstdint>
#include <string>

#include "engine/hux/math/Vector2D.h"
#include "engine/hux/util/HuxBitStream.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

// Quick-chat codes. 0 is silence.
struct VornChatType {
  static constexpr int FOLLOW_ME = 1;
  static constexpr int ATTACK = 2;
  static constexpr int RETREAT = 3;
  static constexpr int FIND_SOME_LOOT = 4;
  static constexpr int PICK_UP = 5;
  static constexpr int HIDE_IN_GRASS = 6;
  static constexpr int OPEN_SHRINE = 7;
  static constexpr int UNKNOWN_FROM_SHOP_1 = 8;
  static constexpr int UNKNOWN_FROM_SHOP_2 = 9;
  static constexpr int LETS_GO_HERE = 10;
  static constexpr int HELP_ME = 11;
  static constexpr int GO = 12;
  static constexpr int WAIT = 13;
  static constexpr int YES = 14;
  static constexpr int NO = 15;
  static constexpr int GROUP_UP = 16;
  static constexpr int FRIENDLY_FIRE = 17;
  static constexpr int PREPARE_FOR_SHRINE = 18;
};

// One frame of one player's controls: all that the simulation takes from a player, whether a human, a bot or
// a replay steers it.
//
// A direction is one of 64 steps of a full turn, counter-clockwise from +X: 0 east, 16 north.
struct VornInput {
  static constexpr int PingBits = 9;
  static constexpr int MaxRotationNumber = 64;
  static constexpr int MaxStrengthNumber = 7;
  static constexpr int MaxAttackStrengthNumber = 31;

  std::int16_t Frame = 0;  // when the input acts; it does not travel. Frames beyond 32767 match no input.

  std::uint8_t JoystickStrength = 0;  // 0 to 7; any but 0 moves the player
  std::uint8_t JoystickRotation = 0;
  std::uint8_t AttackJoystickStrength = 0;  // 0 to 31; how far gear is thrown
  std::uint8_t AttackJoystickRotation = 0;

  bool PrimaryAttackButton = false;
  bool SecondaryAttackButton = false;
  bool AbilityButton = false;
  bool MapButton = false;
  bool CancelButton = false;
  bool SwapPrimaryWeapon = false;
  bool SwapSecondaryWeapon = false;
  bool LootPickupButton = false;
  bool SpectateButton = false;

  std::uint8_t Chat = 0;           // VornChatType, up to 31
  std::int32_t ChatParameter = 0;  // what the chat is about, such as an item's id; only positive ones travel

  bool HasPing = false;  // a mark on the map, -511 to 511
  std::int16_t PingX = 0;
  std::int16_t PingY = 0;
  bool RemovePing = false;

  void Reset(bool resetFrame);
  void ResetJoysticks();
  void CopyTo(VornInput& target, bool copyFrame) const;

  // Whether the player does nothing at all.
  bool NoInput() const;
  // The following compare everything but the frame.
  bool IdenticalInput(const VornInput& previous) const;
  bool IdenticalJoystick(const VornInput& previous) const;
  bool IdenticalAttackJoystick(const VornInput& previous) const;
  bool IdenticalButtons(const VornInput& previous) const;

  // The frame, where the stick points, and the buttons: "{12,j:16,p:True,s:False,a:False,m:False,c:False}".
  std::string ToString() const;

  // An input travels as a change against the player's previous one, or alone when there is none. A read that
  // fails throws StreamError and leaves the input as it was.
  void EncodeInput(HuxBitStream& stream, const VornInput* previous) const;
  void DecodeInput(HuxBitStream& stream, const VornInput* previous);
  int BitsRequired(const VornInput* previous) const;

  // The step of a direction, rounded down. The arc tangent is an approximation that every device shares:
  // straight up gives 15, not 16.
  static int GetRotation(Fixed dx, Fixed dy);
  static int GetRotation(const Vector2D& direction) { return GetRotation(direction.X, direction.Y); }
  // The unit vector of a step.
  static Vector2D GetRotationVector(int rotation);
  static Fixed GetRotationVectorX(int rotation);
  static Fixed GetRotationVectorY(int rotation);
  // Into 0 to 64, not 63: a full turn stays 64.
  static int RotationWithinRange(int rotation);
  static Fixed GetNormalizedStrength(int strength, int maxStrength);
};

}  // namespace nimbrel::vexmoorcore
