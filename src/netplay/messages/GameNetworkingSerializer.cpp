/*
 * Turns protocol messages into bytes and back through core's proto functions, either a whole
 * GameServerMessage or a single KnownType. For a key known only at run time, a table holds one
 * reader for each alternative of the variant. An enumeration has no fields of its own, so it is
 * wrapped in a small message for writing and taken out again after reading.
 */
#include "netplay/messages/GameNetworkingSerializer.h"

namespace nimbrel::netplay::gameserver {
namespace {

template <class Enum>
struct Alone {
  Enum value{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("value", &Alone::value, Proto<1, core::Written::Always>{}));
  }
};

template <class T>
KnownType Read(core::ByteView bytes) {
  if constexpr (std::is_enum_v<T>) {
    return core::ReadProto<Alone<T>>(bytes).value;
  } else {
    return core::ReadProto<T>(bytes);
  }
}

template <std::size_t... Key>
std::optional<KnownType> ReadByKey(int key, core::ByteView bytes, std::index_sequence<Key...>) {
  using Reader = KnownType (*)(core::ByteView);
  // The index is the type's place in KnownType: key 0 reads an AckMessage, key 1 a
  // ConnectionRequest. Reordering the variant therefore changes the keys.
  static constexpr Reader readers[] = {Read<std::variant_alternative_t<Key, KnownType>>...};
  // An unknown key gives an empty result; it doesn't throw.
  if (key < 0 || key >= static_cast<int>(sizeof...(Key))) return std::nullopt;
  return readers[key](bytes);
}

}  // namespace

core::Bytes GameNetworkingSerializer::Serialize(const GameServerMessage& message) {
  return core::WriteProto(message);
}

void GameNetworkingSerializer::Serialize(const GameServerMessage& message, core::Bytes& out) {
  core::WriteProto(message, out);
}

GameServerMessage GameNetworkingSerializer::Deserialize(core::ByteView bytes) {
  return core::ReadProto<GameServerMessage>(bytes);
}

core::Bytes GameNetworkingSerializer::Serialize(const KnownType& object) {
  return std::visit(
      []<class T>(const T& known) {
        if constexpr (std::is_enum_v<T>) {
          return core::WriteProto(Alone<T>{known});
        } else {
          return core::WriteProto(known);
        }
      },
      object);
}

std::optional<KnownType> GameNetworkingSerializer::Deserialize(int key, core::ByteView bytes) {
  return ReadByKey(key, bytes, std::make_index_sequence<std::variant_size_v<KnownType>>());
}

}  // namespace nimbrel::netplay::gameserver
