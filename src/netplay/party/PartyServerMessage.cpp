/*
 * Converts party messages to protobuf bytes and back, and flattens text to a single line.
 */
#include "netplay/party/PartyServerMessage.h"

#include <algorithm>

#include "describe/Utf8.h"

namespace nimbrel::netplay::partyserver {

std::string ToOneLine(std::string_view text) {
  // Works on characters because 0x80 to 0x9F also occur inside UTF-8 sequences: U+00C0 is C3 80,
  // and replacing single bytes would destroy it.
  std::u32string line = describe::ToCharacters(text);
  const auto breaks = [](char32_t c) {
    // Covers the control characters below the space, DEL with the range up to 0x9F, and the
    // Unicode line and paragraph separators. Each is replaced one for one, so a CR LF pair leaves
    // two spaces.
    return c < U' ' || (c >= 0x7F && c < 0xA0) || c == 0x2028 || c == 0x2029;
  };
  std::ranges::replace_if(line, breaks, U' ');
  return describe::ToUtf8(line);
}

core::Bytes PartySerializer::Serialize(const PartyServerMessage& message) {
  return core::WriteProto(message);
}

PartyServerMessage PartySerializer::Deserialize(core::ByteView bytes) {
  return core::ReadProto<PartyServerMessage>(bytes);
}

}  // namespace nimbrel::netplay::partyserver
