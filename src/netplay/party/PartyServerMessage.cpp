#include "netplay/party/PartyServerMessage.h"

namespace nimbrel::netplay::partyserver {

core::Bytes PartySerializer::Serialize(const PartyServerMessage& message) {
  return core::WriteProto(message);
}

PartyServerMessage PartySerializer::Deserialize(core::ByteView bytes) {
  return core::ReadProto<PartyServerMessage>(bytes);
}

}  // namespace nimbrel::netplay::partyserver
