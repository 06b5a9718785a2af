#include "netplay/party/PartyServerMessage.h"

namespace nimbrel::netplay::partyserver {

std::string ToOneLine(std::string_view text) {
  std::string line;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto byte = [&](std::size_t at) {
      return at < text.size() ? static_cast<unsigned char>(text[at]) : 0;
    };
    if (byte(i) < ' ' || byte(i) == 0x7F) {
      line += ' ';
    } else if (byte(i) == 0xC2 && byte(i + 1) >= 0x80 && byte(i + 1) < 0xA0) {
      line += ' ';  // U+0080 to U+009F
      i += 1;
    } else if (byte(i) == 0xE2 && byte(i + 1) == 0x80 && (byte(i + 2) == 0xA8 || byte(i + 2) == 0xA9)) {
      line += ' ';  // the separators of lines and paragraphs
      i += 2;
    } else {
      line += text[i];
    }
  }
  return line;
}

core::Bytes PartySerializer::Serialize(const PartyServerMessage& message) {
  return core::WriteProto(message);
}

PartyServerMessage PartySerializer::Deserialize(core::ByteView bytes) {
  return core::ReadProto<PartyServerMessage>(bytes);
}

}  // namespace nimbrel::netplay::partyserver
