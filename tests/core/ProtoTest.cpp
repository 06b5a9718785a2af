/*
 * Reads records from bytes in the protobuf wire format and writes them again, comparing the bytes
 * that come out. Leaf and Tree describe their members through Fields(), which ties a member to its
 * field number, and a member named Unknown takes the fields that no description covers. One table
 * holds accepted input with its rewritten form, the other holds input that must end in ProtoError.
 */
#include "core/proto/Proto.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/Hex.h"

// The gap at 2 is needed: the tests below use it as a value without a name, both when reading and
// when writing.
enum class Colour { Red = 1, Blue = 3 };
template <>
struct nimbrel::describe::EnumNames<Colour> {
  static constexpr std::pair<std::string_view, Colour> Names[] = {{"Red", Colour::Red},
                                                                  {"Blue", Colour::Blue}};
};

namespace {
using namespace nimbrel::core;
using nimbrel::describe::Field;
using nimbrel::tests::FromHex;
using nimbrel::tests::ToHex;

struct Leaf {
  // A default other than zero shows that fields are left out by comparison with the default. A 0
  // here has to be written, a 7 does not.
  std::int32_t Number = 7;
  std::string Name{};
  UnknownFields Unknown{};
  static constexpr auto Fields() {
    return nimbrel::describe::List(Field("Number", &Leaf::Number, Proto<1>{}),
                                   Field("Name", &Leaf::Name, Proto<2>{}));
  }
};
struct Tree {
  Colour Paint = Colour::Red;
  std::int64_t Age = 0;
  bool Alive = false;
  float Height = 0;
  std::optional<std::string> Note{};
  std::optional<Bytes> Rings{};
  std::optional<Leaf> Top{};
  std::vector<Leaf> Leaves{};
  std::vector<std::int32_t> Marks{};
  // Written even when it is 0. Its key is 200 * 8 + 0 = 1600, as a varint C0 0C, which is why
  // every expected output has C0 0C in it.
  std::int32_t Kind = 0;
  UnknownFields Unknown{};
  static constexpr auto Fields() {
    return nimbrel::describe::List(
        Field("Paint", &Tree::Paint, Proto<1>{}), Field("Age", &Tree::Age, Proto<2>{}),
        Field("Alive", &Tree::Alive, Proto<3>{}), Field("Height", &Tree::Height, Proto<4>{}),
        Field("Note", &Tree::Note, Proto<5>{}), Field("Rings", &Tree::Rings, Proto<6>{}),
        Field("Top", &Tree::Top, Proto<7>{}), Field("Leaves", &Tree::Leaves, Proto<8>{}),
        Field("Marks", &Tree::Marks, Proto<9>{}), Field("Kind", &Tree::Kind, Proto<200, Written::Always>{}));
  }
};

// What comes in, and what goes out when the record is written again.
TEST(Proto, ReadsEveryAllowedFormAndWritesItsOwn) {
  // Name, input, output. Known fields come out in the order of Fields(), unknown ones after them
  // within their own record. So the inner 18 01 08 02 20 00 turns into 08 02 18 01 20 00, while 81
  // 00, a longer form of 1, keeps both its bytes.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"nothing but what is always written", "", "C0 0C 00"},
      {"any order, the last scalar counts", "C0 0C 05 10 01 10 02 08 03", "08 03 10 02 C0 0C 05"},
      {"defaults sent outright", "08 01 10 00 18 00 25 00 00 00 00 C0 0C 00", "C0 0C 00"},
      {"present but empty", "2A 00 32 00 3A 00", "2A 00 32 00 3A 00 C0 0C 00"},
      {"a default other than zero", "3A 02 08 00 42 02 08 07", "3A 02 08 00 42 00 C0 0C 00"},
      {"bytes are joined, a text replaced", "32 01 AA 2A 01 61 32 02 BB CC 2A 01 62",
       "2A 01 62 32 03 AA BB CC C0 0C 00"},
      {"a record is merged, a list grows", "3A 02 08 01 42 02 08 01 3A 03 12 01 61 42 02 08 02",
       "3A 05 08 01 12 01 61 42 02 08 01 42 02 08 02 C0 0C 00"},
      {"packed numbers", "4A 03 01 AC 02 48 03", "48 01 48 AC 02 48 03 C0 0C 00"},
      {"negative", "10 FF FF FF FF FF FF FF FF FF 01", "10 FF FF FF FF FF FF FF FF FF 01 C0 0C 00"},
      {"unknown fields of every form, inside and out, keep their bytes",
       "50 81 00 3A 06 18 01 08 02 20 00 59 01 02 03 04 05 06 07 08 62 01 AA 6D 01 02 03 04 73 08 01 74 10 "
       "05",
       "10 05 3A 06 08 02 18 01 20 00 C0 0C 00 "
       "50 81 00 59 01 02 03 04 05 06 07 08 62 01 AA 6D 01 02 03 04 73 08 01 74"},
  };
  for (const auto& [name, in, out] : cases) {
    SCOPED_TRACE(name);
    const Tree tree = ReadProto<Tree>(FromHex(in));
    EXPECT_EQ(ToHex(WriteProto(tree)), out);
    // The size is worked out apart from the writing, so the two have to agree for every form.
    EXPECT_EQ(ProtoSize(tree), FromHex(out).size());
  }
}

TEST(Proto, RefusesBrokenBytes) {
  // Lengths must hold within the enclosing record too: in 3A 02 12 05 the record has two bytes,
  // yet the text inside claims five, although the message does go on.
  const std::pair<const char*, const char*> cases[] = {
      {"a key without value", "10"},
      {"a number cut off", "10 80"},
      {"a number of eleven bytes", "10 80 80 80 80 80 80 80 80 80 80 01"},
      {"32 bits cut off", "25 00 00 00"},
      {"a text longer than the message", "2A 05 61"},
      {"a length near 2^64", "32 FF FF FF FF FF FF FF FF FF 01"},
      {"a nested field that leaves its record", "3A 02 12 05 61 61 61 61 61"},
      {"a packed number that leaves its list", "4A 01 80 01"},
      {"no member of the enumeration", "08 02"},
      {"field number 0", "00 00"},
      {"a key of more than 32 bits", "80 80 80 80 80 01 00"},
      {"a known field in a wrong form", "12 00"},
      {"a form that does not exist", "56"},
      {"an end without its group", "54"},
      {"a group that ends as another one", "53 5C"},
      {"a group without end", "53 08 01"},
  };
  for (const auto& [name, bytes] : cases) {
    EXPECT_THROW(ReadProto<Tree>(FromHex(bytes)), ProtoError) << name;
  }
  // 0x53 opens group 10, so this nests 100,000 groups. It has to end in a ProtoError and not in an
  // exhausted stack.
  EXPECT_THROW(ReadProto<Tree>(Bytes(100'000, 0x53)), ProtoError) << "groups without end";
  EXPECT_THROW(WriteProto(Tree{.Paint = Colour{2}}), ProtoError);
}

}  // namespace
