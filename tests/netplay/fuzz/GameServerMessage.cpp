// Bytes from a stranger: read, write, read and write again gives the same, whatever they were. The first
// byte chooses the type.
#include <cstdlib>

#include "netplay/messages/GameNetworkingSerializer.h"

using nimbrel::netplay::gameserver::GameNetworkingSerializer;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  try {
    const int key = data[0] % 26;
    const auto object = GameNetworkingSerializer::Deserialize(key, {data + 1, size - 1});
    const auto written = GameNetworkingSerializer::Serialize(*object);
    const auto again = GameNetworkingSerializer::Deserialize(key, written);
    if (GameNetworkingSerializer::Serialize(*again) != written) std::abort();
  } catch (const nimbrel::core::ProtoError&) {
  }
  return 0;
}
