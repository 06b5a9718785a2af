/*
 * Pins down the bit layout of HuxBitStream and its behaviour at the edges. PlainWriter writes the
 * same layout one bit at a time, and Field carries one random value that goes to the stream, to
 * PlainWriter and to a BitCounter and is later read back. The other tests compare with bytes
 * worked out by hand. Bits fill a byte from the lowest up, but numbers come in two orders:
 * magnitudes of a chosen width start with their highest bit, whole bytes and 16 and 32 bit numbers
 * with their lowest.
 */
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "engine/hux/util/BitCounter.h"
#include "engine/hux/util/HuxBitStream.h"
#include "support/ConsoleLines.h"

namespace nimbrel::hux {
namespace {

using Bytes = std::vector<std::uint8_t>;

TEST(HuxBitStream, LaysBitsOutInBothOrders) {
  HuxBitStream stream;
  // Sign 1, length 3 as 011 and magnitude 5 as 101 give the bits 1011101. Filled in from the
  // lowest, they are 1 + 4 + 8 + 16 + 64 = 0x5D.
  stream.WriteInt(-5, 3, true);
  EXPECT_EQ(stream.GetBitIndex(), 7);
  EXPECT_EQ(stream.ToByteArray(), Bytes{0x5D});

  stream.Reset();
  // The three bits make 1 + 4, and the 5 behind them, moved up by three places, adds 40: 45 is
  // 0x2D.
  for (const bool bit : {true, false, true}) stream.WriteBit(bit);
  stream.WriteInt32(5);
  EXPECT_EQ(stream.ToByteArray(), (Bytes{0x2D, 0, 0, 0, 0}));

  stream.Reset();
  // Bits above the lowest 16 are dropped, which leaves 0x1234.
  stream.WriteUInt16(0x51234);
  stream.WriteByte(0x56);
  stream.WriteInt32(-2);
  EXPECT_EQ(stream.ToByteArray(), (Bytes{0x34, 0x12, 0x56, 0xFE, 0xFF, 0xFF, 0xFF}));
}

// The layout as it is defined, bit by bit.
class PlainWriter {
 public:
  Bytes Store;

  void WriteBit(bool bit) {
    // A zero byte is added at each multiple of eight bits, so back() has a byte to refer to from
    // the first bit on.
    if (_count % 8 == 0) Store.push_back(0);
    Store.back() |= static_cast<std::uint8_t>(bit << _count++ % 8);
  }
  void WriteIntFixedBits(int value, int width, bool isSigned) {
    if (isSigned) WriteBit(value < 0);
    // 64 bits hold the magnitude of the lowest int, 2147483648, which an int cannot.
    const std::int64_t magnitude = std::abs(std::int64_t{value});
    while (width-- > 0) WriteBit(magnitude >> width & 1);
  }
  void WriteIntFixedBitsWithZeroHeader(int value, int width, bool isSigned) {
    // A zero costs this one bit and neither sign nor digits follow.
    WriteBit(value == 0);
    if (value != 0) WriteIntFixedBits(value, width, isSigned);
  }
  void WriteInt(int value, int headerBits, bool isSigned) {
    if (isSigned) WriteBit(value < 0);
    // Zero has a bit width of 0 but is stored with length 1, so at least one digit follows the
    // header.
    const int length = std::max(
        1, static_cast<int>(std::bit_width(static_cast<std::uint64_t>(std::abs(std::int64_t{value})))));
    WriteIntFixedBits(length, headerBits, false);
    WriteIntFixedBits(value, length, false);
  }
  void WriteByte(std::uint8_t value) { WriteLowestFirst(value, 8); }
  void WriteUInt16(int value) { WriteLowestFirst(value, 16); }
  void WriteInt32(int value) { WriteLowestFirst(value, 32); }

 private:
  void WriteLowestFirst(int value, int width) {
    // Shifting a negative value to the right brings in ones, so -2 becomes a 0 followed by 31
    // ones.
    for (int i = 0; i < width; ++i) WriteBit(value >> i & 1);
  }
  int _count = 0;
};

struct Field {
  int Kind;
  int Value;
  int Width;
  bool Signed;

  // A template, because PlainWriter shares no base class with the real writers, just the names of
  // the methods.
  template <class Writer>
  void Write(Writer& writer) const {
    switch (Kind) {
      case 0:
        return writer.WriteBit(Value != 0);
      case 1:
        return writer.WriteIntFixedBits(Value, Width, Signed);
      case 2:
        return writer.WriteIntFixedBitsWithZeroHeader(Value, Width, Signed);
      case 3:
        // Six header bits count up to 63, enough for the 32 digits of the lowest int.
        return writer.WriteInt(Value, 6, Signed);
      case 4:
        return writer.WriteByte(static_cast<std::uint8_t>(Value));
      case 5:
        return writer.WriteUInt16(Value);
      default:
        return writer.WriteInt32(Value);
    }
  }
  bool ReadsBack(HuxBitStream& stream) const {
    switch (Kind) {
      case 0:
        return stream.ReadBit() == (Value != 0);
      case 1:
        return stream.ReadIntFixedBits(Width, Signed) == Value;
      case 2:
        return stream.ReadIntFixedBitsWithZeroHeader(Width, Signed) == Value;
      case 3:
        return stream.ReadInt(6, Signed) == Value;
      case 4:
        // Writing kept the low eight bits, so the expected value is cut in the same way.
        return stream.ReadByte() == (Value & 0xFF);
      case 5:
        return stream.ReadUInt16() == (Value & 0xFFFF);
      default:
        return stream.ReadInt32() == Value;
    }
  }
};

TEST(HuxBitStream, KeepsTheLayoutAtEveryPosition) {
  std::mt19937 random(5);
  HuxBitStream written, read;
  for (int round = 0; round < 300; ++round) {
    PlainWriter plain;
    BitCounter counter;
    // The stream is used again in each round, so bits left over from a longer round would show up
    // as a difference.
    written.Reset();
    std::vector<Field> fields(random() % 200);
    for (Field& field : fields) {
      field.Kind = static_cast<int>(random() % 7);
      field.Width = static_cast<int>(random() % 31) + 1;
      field.Signed = random() % 2 == 0;
      // Keeps the top Width bits of a 32 bit number, so the value fits its width: Width 3 shifts
      // by 29 and leaves 0 to 7.
      field.Value = static_cast<int>(random() >> (32 - field.Width));
      if (field.Signed && random() % 2 == 0) field.Value = -field.Value;
      // About one field in twenty becomes the lowest int. Its magnitude needs 32 bits, one more
      // than the widest width drawn above.
      if (random() % 20 == 0) field = {field.Kind, std::numeric_limits<int>::min(), 32, true};
      field.Write(written);
      field.Write(plain);
      field.Write(counter);
    }
    ASSERT_EQ(written.ToByteArray(), plain.Store);
    ASSERT_EQ(written.GetBitIndex(), counter.GetBitIndex());
    read.ResetWith(plain.Store);
    for (const Field& field : fields) ASSERT_TRUE(field.ReadsBack(read)) << field.Kind << " " << field.Value;
  }
}

TEST(HuxBitStream, WritesOverWhatIsThere) {
  HuxBitStream stream;
  for (int i = 0; i < 20; ++i) stream.WriteByte(0xFF);
  // Seek counts from the current position: 160 - 100 = 60, so the zeros cover bits 60 to 89. They
  // spare the low four bits of byte 7 and the high six of byte 11.
  stream.Seek(-100);
  stream.WriteIntFixedBits(0, 30, false);
  EXPECT_EQ(stream.GetBitIndex(), 90);
  Bytes expected(20, 0xFF);
  expected[7] = 0x0F;
  expected[8] = expected[9] = expected[10] = 0;
  expected[11] = 0xFC;
  EXPECT_EQ(stream.ToByteArray(), expected);

  // Beyond the end the gap is zero, also where an earlier, longer content lay.
  stream.Reset();
  stream.Seek(12);
  stream.WriteBit(true);
  EXPECT_EQ(stream.ToByteArray(), (Bytes{0, 0x10}));
}

TEST(HuxBitStream, PutsANumberInFront) {
  HuxBitStream stream;
  stream.WriteIntFixedBits(0x3FF, 10, false);
  // The ten bits already written move up by 32 to make room, and the index moves with them.
  stream.WriteInt32AtStart(5);
  EXPECT_EQ(stream.GetBitIndex(), 42);
  EXPECT_EQ(stream.ToByteArray(), (Bytes{5, 0, 0, 0, 0xFF, 0x03}));
}

TEST(HuxBitStream, StaysReadableAfterAValueThatDoesNotFit) {
  tests::ConsoleLines lines;
  HuxBitStream stream;
  // 128 needs eight bits and has seven. The field keeps its size and holds zero, so the values
  // after it are still found in their places.
  stream.WriteIntFixedBits(-128, 7, true);
  // Three header bits count up to 7, too few for a length of 8.
  stream.WriteInt(128, 3, false);
  stream.WriteIntFixedBits(5, 3, false);
  EXPECT_EQ(HuxBitStream::GetBitsRequiredForIntWithHeader(128, 3, false), 10);
  EXPECT_EQ(lines, (std::vector<std::string>{
                       "WARNING! number 128 requires bit size 8, it is 7",
                       "WARNING! Set header size 3, number 128 requires header size 4",
                       "Cannot write number with bits, too few! number 128 bits req 8 bits from header 0",
                       "Warning, bits required higher than capacity 8 vs 7, num 128 header size 3"}));
  stream.ResetBitIndex();
  EXPECT_EQ(stream.ReadIntFixedBits(7, true), 0);
  EXPECT_EQ(stream.ReadInt(3, false), 0);
  EXPECT_EQ(stream.ReadIntFixedBits(3, false), 5);
}

TEST(HuxBitStream, KeepsTheLowByteOfEachCharacter) {
  HuxBitStream stream;
  // U+0141 ends in 0x41, the letter A, while U+00E9 fits into one byte and comes back whole.
  stream.WriteString("a\u00E9\u0141");
  stream.ResetBitIndex();
  EXPECT_EQ(stream.ReadString(), "a\u00E9A");
}

TEST(HuxBitStream, RaisesAnErrorAtTheEndOfTheBytes) {
  const Bytes bytes{0xFF, 0xFF, 0xFF, 0x7F, 0};
  HuxBitStream stream(bytes);
  EXPECT_THROW(stream.ReadString(), StreamError);  // announces 2147483647 characters

  stream.ResetWith(Bytes{0xFF});
  // The six header bits announce 63 digits, and two bits are left.
  EXPECT_THROW(stream.ReadInt(6, false), StreamError);
  stream.ResetWith(Bytes{0xFF});
  EXPECT_EQ(stream.ReadIntFixedBits(8, false), 255);
  EXPECT_THROW(stream.ReadBit(), StreamError);
  EXPECT_THROW(stream.Seek(-9), StreamError);
  // Moving past the end is allowed, as a write may follow there. The error comes with the read.
  stream.Seek(1000000);
  EXPECT_THROW(stream.ReadBit(), StreamError);
}

}  // namespace
}  // namespace nimbrel::hux
