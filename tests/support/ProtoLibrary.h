/*
 * Runs random records through core::WriteProto, the library's parser and serializer, and
 * core::ReadProto. ExpectExchange drives each round: AnyValue fills a record, ExpectSame compares
 * it with the parsed message, and the library's answer is read back and encoded once more.
 * AnyValue and ExpectSame both walk the described fields and call themselves for nested records,
 * so a new field is covered without a change here unless its type needs a branch of its own.
 */
#pragma once
#include <google/protobuf/message.h>
#include <gtest/gtest.h>

#include <random>
#include <string>

#include "core/proto/Proto.h"

// Holds our messages against classes that the protocol-buffers library generated from a schema.
namespace nimbrel::tests {

// Any value a field can hold, with a liking for the awkward ones.
template <class T>
T AnyValue(std::mt19937& random) {
  T value{};
  const auto coin = [&] { return random() % 2 == 0; };
  if constexpr (std::is_enum_v<T>) {
    const auto& names = describe::EnumNames<T>::Names;
    value = names[random() % std::size(names)].second;
  } else if constexpr (std::same_as<T, bool>) {
    // bool counts as arithmetic too, so it has to be caught before the next branch.
    value = coin();
  } else if constexpr (std::is_arithmetic_v<T>) {
    const std::int64_t awkward[] = {0,
                                    1,
                                    -1,
                                    127,
                                    128,
                                    -65536,
                                    std::numeric_limits<std::int32_t>::min(),
                                    std::numeric_limits<std::int64_t>::max()};
    // Narrower types keep the low bits: the largest 64-bit number becomes -1 as an int32.
    value = static_cast<T>(awkward[random() % std::size(awkward)]);
  } else if constexpr (describe::Described<T>) {
    describe::ForEachValue(value, [&]<class Member>(const auto&, Member& member) {
      // A field that loses the toss keeps its default, so defaults and absent optionals turn up
      // often.
      if (coin()) member = AnyValue<Member>(random);
    });
  } else if constexpr (requires { value.has_value(); }) {
    // An optional that gets here always receives a value; its absence comes from the toss in the
    // record around it.
    value = AnyValue<typename T::value_type>(random);
  } else {
    // The first factor is 0 in a quarter of the cases, which gives an empty value. The longest is
    // 3 * 99 = 297, past 127, where a protobuf length needs a second byte.
    value.resize(random() % 4 * (random() % 100));
    for (auto& element : value) element = AnyValue<typename T::value_type>(random);
    // Protobuf strings have to be UTF-8, which the awkward numbers cast to characters need not be.
    if constexpr (std::same_as<T, std::string>) std::fill(value.begin(), value.end(), 'a');
  }
  return value;
}

// Compares field by field: names, numbers, the members of enumerations, presence, values, and by way of
// absent fields the defaults. On the way it sets every scalar of `theirs` outright, also to its default, as
// a peer may do.
template <class Record>
void ExpectSame(const Record& ours, google::protobuf::Message& theirs) {
  using google::protobuf::FieldDescriptor;
  const google::protobuf::Reflection& access = *theirs.GetReflection();
  int count = 0;
  describe::ForEachValue(ours, [&]<class Field, class T>(const Field& field, const T& value) {
    ++count;
    const std::string name(field.Name);
    SCOPED_TRACE(name);
    const FieldDescriptor* their = theirs.GetDescriptor()->FindFieldByName(name);
    // A failed ASSERT leaves only the lambda, so the remaining fields are still compared.
    ASSERT_NE(their, nullptr);
    ASSERT_EQ(their->number(), static_cast<int>(core::detail::FormOf<Field>::Number));
    if constexpr (std::is_enum_v<T>) {
      // Together with the search by name below, equal counts show that the schema has no member
      // that we lack.
      ASSERT_EQ(their->enum_type()->value_count(),
                static_cast<int>(std::size(describe::EnumNames<T>::Names)));
      for (const auto& [member, number] : describe::EnumNames<T>::Names) {
        const auto* found = their->enum_type()->FindValueByName(std::string(member));
        ASSERT_TRUE(found && found->number() == static_cast<int>(number)) << member;
      }
      EXPECT_EQ(access.GetEnumValue(theirs, their), static_cast<int>(value));
      access.SetEnumValue(&theirs, their, static_cast<int>(value));
    } else if constexpr (std::same_as<T, bool>) {
      EXPECT_EQ(access.GetBool(theirs, their), value);
      access.SetBool(&theirs, their, value);
    } else if constexpr (std::same_as<T, std::int32_t>) {
      EXPECT_EQ(access.GetInt32(theirs, their), value);
      access.SetInt32(&theirs, their, value);
    } else if constexpr (std::same_as<T, std::int64_t>) {
      EXPECT_EQ(access.GetInt64(theirs, their), value);
      access.SetInt64(&theirs, their, value);
    } else if constexpr (std::same_as<T, float>) {
      EXPECT_EQ(access.GetFloat(theirs, their), value);
      access.SetFloat(&theirs, their, value);
    } else if constexpr (std::same_as<T, std::string>) {
      EXPECT_EQ(access.GetString(theirs, their), value);
      access.SetString(&theirs, their, value);
    } else if constexpr (requires { value.has_value(); }) {
      ASSERT_EQ(access.HasField(theirs, their), value.has_value());
      // Ends this field only; the walk goes on with the next.
      if (!value) return;
      if constexpr (describe::Described<typename T::value_type>) {
        // Needs the mutable message, because the nested call also sets scalars in it.
        ExpectSame(*value, *access.MutableMessage(&theirs, their));
      } else {
        // Every optional that is not a record is taken for a string or bytes field and compared
        // byte by byte.
        EXPECT_EQ(access.GetString(theirs, their), std::string(value->begin(), value->end()));
      }
    } else {
      // Has to hold before the loop, which indexes both sides by our size.
      ASSERT_EQ(access.FieldSize(theirs, their), static_cast<int>(value.size()));
      for (int i = 0; i < static_cast<int>(value.size()); ++i) {
        if constexpr (describe::Described<typename T::value_type>) {
          ExpectSame(value[i], *access.MutableRepeatedMessage(&theirs, their, i));
        } else {
          // Repeated plain elements must be int32 in the schema; other types would need an
          // accessor of their own.
          EXPECT_EQ(access.GetRepeatedInt32(theirs, their, i), value[i]);
        }
      }
    }
  });
  // Each of our fields is looked up by name above, so equal counts leave no field of the schema
  // without a counterpart.
  EXPECT_EQ(theirs.GetDescriptor()->field_count(), count);
}

// Sends random messages to the library and reads back what it makes of them.
template <class Record, class Theirs>
void ExpectExchange(int rounds) {
  // The fixed seed brings a failing round back on the next run.
  std::mt19937 random(1);
  // Stops after the first failing round, and does nothing if the test has already failed before.
  for (int round = 0; round < rounds && !testing::Test::HasFailure(); ++round) {
    const Record ours = AnyValue<Record>(random);
    const core::Bytes bytes = core::WriteProto(ours);
    Theirs theirs;
    ASSERT_TRUE(theirs.ParseFromArray(bytes.data(), static_cast<int>(bytes.size())));
    ExpectSame(ours, theirs);
    const std::string answer = theirs.SerializeAsString();
    const Record back =
        core::ReadProto<Record>({reinterpret_cast<const std::uint8_t*>(answer.data()), answer.size()});
    // Comparing encodings spares Record an equality operator. It also shows that defaults which
    // the library wrote out do not get into our own encoding.
    EXPECT_EQ(core::WriteProto(back), bytes);
  }
}

}  // namespace nimbrel::tests
