#pragma once
#include <string>

#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

// Takes the calls by which a field is written, and writes a console line with the field's name for each value
// that is too large.
class SizeCheck {
 public:
  explicit SizeCheck(std::string field) : _field(std::move(field)) {}

  void WriteBit(bool) {}
  void WriteIntFixedBits(int value, int width, bool isSigned);
  void WriteIntFixedBitsWithZeroHeader(int value, int width, bool isSigned) {
    WriteIntFixedBits(value, width, isSigned);
  }
  void WriteInt(int value, int headerBits, bool isSigned);

 private:
  std::string _field;
};

}  // namespace nimbrel::vexmoorcore
