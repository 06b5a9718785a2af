/*
 * Packs a player's controls into a bit stream as a change against the previous input, and unpacks
 * them again. One template, Fields, fixes the layout for EncodeInput, DecodeInput and BitsRequired
 * alike, so an edit there moves all three together. Both ends must start from the same previous
 * input, since an unchanged group isn't sent. The other methods reset, copy and compare inputs,
 * and turn directions into 64 steps and back with fixed-point math.
 */
#include "engine/vexmoorcore/io/VornInput.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/hux/math/FixedMath.h"
#include "engine/hux/math/FixedMathTrig.h"
#include "engine/vexmoorcore/state/Wire.h"

namespace nimbrel::vexmoorcore {
namespace {

// The order here is the order of the flags on the wire, and IdenticalButtons compares through the
// same table. A button left out would neither travel nor count as a change.
constexpr bool VornInput::*Buttons[] = {
    &VornInput::PrimaryAttackButton, &VornInput::SecondaryAttackButton, &VornInput::AbilityButton,
    &VornInput::MapButton,           &VornInput::CancelButton,          &VornInput::SwapPrimaryWeapon,
    &VornInput::SwapSecondaryWeapon, &VornInput::LootPickupButton,      &VornInput::SpectateButton};

// What the reader isn't given stays as in the previous input, of which its input begins as a copy.
template <class Archive, class Input>
void Fields(Archive& archive, Input& input, const VornInput* previous) {
  // When chat and ping are the same too, this one bit is the whole input.
  if (previous && archive.Bit(input.IdenticalInput(*previous))) return;
  // Without a previous input there are no change bits, and the sticks and buttons are written in
  // full.
  if (!previous || archive.Bit(!input.IdenticalJoystick(*previous))) {
    archive(FixedBits<3>{}, input.JoystickStrength);
    archive(FixedBits<6>{}, input.JoystickRotation);
  }
  if (!previous || archive.Bit(!input.IdenticalAttackJoystick(*previous))) {
    archive(FixedBits<5>{}, input.AttackJoystickStrength);
    archive(FixedBits<6>{}, input.AttackJoystickRotation);
  }
  if (!previous || archive.Bit(!input.IdenticalButtons(*previous))) {
    for (const auto button : Buttons) archive(Flag{}, input.*button);
  }

  // Chat and ping are never a change: they come whole or are none.
  bool parameter = false;
  if (archive.Bit(input.Chat != 0)) {
    archive(FixedBits<5>{}, input.Chat);
    parameter = archive.Bit(input.ChatParameter > 0);
    if (parameter) archive(Int<4>{}, input.ChatParameter);
  } else {
    // The reader's input began as a copy of the previous one, so an old chat would be repeated
    // unless cleared here.
    archive.Zero(input.Chat);
  }
  if (!parameter) archive.Zero(input.ChatParameter);
  archive(Flag{}, input.HasPing);
  if (input.HasPing) {
    archive(SignedFixedBits<VornInput::PingBits>{}, input.PingX);
    archive(SignedFixedBits<VornInput::PingBits>{}, input.PingY);
  } else {
    archive.Zero(input.PingX, input.PingY);
  }
  archive(Flag{}, input.RemovePing);
}

// The angle of a direction in 64 steps of a turn.
Fixed AngleOfRotation(int rotation) {
  return FixedMath::Mul(FixedMath::Create(rotation, VornInput::MaxRotationNumber), FixedMath::TwoPi);
}

}  // namespace

void VornInput::Reset(bool resetFrame) {
  const std::int16_t frame = resetFrame ? 0 : Frame;
  *this = VornInput{};
  Frame = frame;
}

void VornInput::ResetJoysticks() {
  JoystickStrength = JoystickRotation = AttackJoystickStrength = AttackJoystickRotation = 0;
}

void VornInput::CopyTo(VornInput& target, bool copyFrame) const {
  // Taken before the assignment below, which overwrites the target's frame too.
  const std::int16_t frame = copyFrame ? Frame : target.Frame;
  target = *this;
  target.Frame = frame;
}

// A turned stick counts as input even at strength 0, but ping coordinates or a chat parameter
// alone do not.
bool VornInput::NoInput() const {
  static constexpr VornInput Nothing;
  return IdenticalJoystick(Nothing) && IdenticalAttackJoystick(Nothing) && IdenticalButtons(Nothing) &&
         Chat == 0 && !HasPing && !RemovePing;
}

bool VornInput::IdenticalInput(const VornInput& previous) const {
  return IdenticalJoystick(previous) && IdenticalAttackJoystick(previous) && IdenticalButtons(previous) &&
         Chat == previous.Chat && ChatParameter == previous.ChatParameter && HasPing == previous.HasPing &&
         PingX == previous.PingX && PingY == previous.PingY && RemovePing == previous.RemovePing;
}
bool VornInput::IdenticalJoystick(const VornInput& previous) const {
  return JoystickStrength == previous.JoystickStrength && JoystickRotation == previous.JoystickRotation;
}
bool VornInput::IdenticalAttackJoystick(const VornInput& previous) const {
  return AttackJoystickStrength == previous.AttackJoystickStrength &&
         AttackJoystickRotation == previous.AttackJoystickRotation;
}
bool VornInput::IdenticalButtons(const VornInput& previous) const {
  return std::all_of(std::begin(Buttons), std::end(Buttons),
                     [&](auto button) { return this->*button == previous.*button; });
}

std::string VornInput::ToString() const {
  const auto text = [](bool pressed) { return pressed ? "True" : "False"; };
  return fmt::format("{{{0},j:{1},p:{2},s:{3},a:{4},m:{5},c:{6}}}", Frame, JoystickRotation,
                     text(PrimaryAttackButton), text(SecondaryAttackButton), text(AbilityButton),
                     text(MapButton), text(CancelButton));
}

void VornInput::EncodeInput(HuxBitStream& stream, const VornInput* previous) const {
  WireWriter writer(stream);
  Fields(writer, *this, previous);
}

void VornInput::DecodeInput(HuxBitStream& stream, const VornInput* previous) {
  // Decoding goes into a local copy, so a StreamError from Fields leaves this input untouched.
  VornInput whole = previous ? *previous : VornInput{};
  WireReader reader(stream);
  Fields(reader, whole, previous);
  // The frame isn't in the stream, so this input keeps its own.
  whole.CopyTo(*this, false);
}

// Runs the encoder into a counter. If only the joystick changed and there is no chat or ping, that
// is 16 bits: 9 for the stick and 7 single flags.
int VornInput::BitsRequired(const VornInput* previous) const {
  BitCounter counter;
  WireWriter writer(counter);
  Fields(writer, *this, previous);
  return counter.GetBitIndex();
}

int VornInput::GetRotation(Fixed dx, Fixed dy) {
  if (FixedMath::Abs(dx) <= FixedMath::CloseToZero) dx = 0;
  if (FixedMath::Abs(dy) <= FixedMath::CloseToZero) dy = 0;
  // No direction gives step 0, the same as east.
  if (dx == 0 && dy == 0) return 0;
  const Fixed magnitude = Vector2D::Magnitude(dx, dy);
  if (magnitude != 0 && magnitude != FixedMath::One) {
    dx = (dx << 16) / magnitude;
    dy = (dy << 16) / magnitude;
  }
  constexpr Fixed FullTurn = 360 * FixedMath::One;
  Fixed angle = FixedMathTrig::Rad2Deg(FixedMathTrig::Atan2(dy, dx));
  // The arc tangent is negative below the X axis: -90 degrees becomes 270.
  if (angle < 0) angle += FullTurn;
  // An angle of 100 degrees is 17.8 steps and gives 17.
  return FixedMath::ToInt(
      FixedMath::Mul(FixedMath::Div(angle, FullTurn), MaxRotationNumber * FixedMath::One));
}

Vector2D VornInput::GetRotationVector(int rotation) {
  return Vector2D::CreateRotation(AngleOfRotation(rotation));
}
Fixed VornInput::GetRotationVectorX(int rotation) {
  return FixedMathTrig::Cos(AngleOfRotation(rotation));
}
Fixed VornInput::GetRotationVectorY(int rotation) {
  return FixedMathTrig::Sin(AngleOfRotation(rotation));
}

// Takes whole turns off or adds them: 130 goes through 66 to 2, and -70 through -6 to 58.
int VornInput::RotationWithinRange(int rotation) {
  while (rotation > MaxRotationNumber) rotation -= MaxRotationNumber;
  while (rotation < 0) rotation += MaxRotationNumber;
  return rotation;
}

// Nothing is clamped, and maxStrength must not be 0. A strength of 3 out of 7 gives about 0.43.
Fixed VornInput::GetNormalizedStrength(int strength, int maxStrength) {
  return FixedMath::Div(strength * FixedMath::One, maxStrength * FixedMath::One);
}

}  // namespace nimbrel::vexmoorcore
