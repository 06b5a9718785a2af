// Bytes from a stranger: read, write, read and write again gives the same, whatever they were.
#include "netplay/party/PartyServerMessage.h"

#include <cstdlib>

using nimbrel::netplay::partyserver::PartySerializer;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    const auto written = PartySerializer::Serialize(PartySerializer::Deserialize({data, size}));
    if (PartySerializer::Serialize(PartySerializer::Deserialize(written)) != written) std::abort();
  } catch (const nimbrel::core::ProtoError&) {
  }
  return 0;
}
