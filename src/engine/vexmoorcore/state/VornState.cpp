/*
 * Prints to the console what the checks on states find: a number too large for its field, or the
 * two values in which states differ. It only reports; nothing is cut or stopped.
 */
#include "engine/vexmoorcore/state/VornState.h"

#include "engine/hux/util/Console.h"

namespace nimbrel::vexmoorcore {

void SizeCheck::WriteIntFixedBits(int value, int width, bool /*isSigned*/) {
  const int needed = HuxBitStream::BitsRequiredForNumber(value);
  if (needed <= width) return;
  Console::Line("WARNING! Fixed bits reserved {0}, number {1} requires bits {2} for field {3}", width, value,
                needed, _field);
}

void SizeCheck::WriteInt(int value, int headerBits, bool /*isSigned*/) {
  // The header holds the length of the number: 127 takes 7 bits, and 7 fits a header of 3.
  const int needed = HuxBitStream::BitsRequiredForNumber(HuxBitStream::BitsRequiredForNumber(value));
  if (needed <= headerBits) return;
  Console::Line("WARNING! Set header size {0}, number {1} requires header size {2} for field {3}", headerBits,
                value, needed, _field);
}

void detail::PrintDifference(std::string_view field, const std::string& value, const std::string& other) {
  Console::Line("{0} Not the same {1} vs {2}", field, value, other);
}

}  // namespace nimbrel::vexmoorcore
