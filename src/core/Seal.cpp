/*
 * Makes random 32-byte keys and condenses bytes under such a key into one number with
 * HMAC-SHA-256.
 */
#include "core/Seal.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <array>
#include <stdexcept>

namespace nimbrel::core {

Bytes MakeSealKey() {
  Bytes key(32);
  if (RAND_bytes(key.data(), static_cast<int>(key.size())) != 1) throw std::runtime_error("no random bytes");
  return key;
}

std::int64_t Seal(ByteView key, ByteView bytes) {
  std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
  if (!HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), bytes.data(), bytes.size(), digest.data(),
            nullptr)) {
    throw std::runtime_error("SHA-256 is not available");
  }
  std::uint64_t seal = 0;
  // Takes the first eight digest bytes, the first one highest, on every machine alike.
  for (std::size_t i = 0; i < sizeof seal; ++i) seal = seal << 8 | digest[i];
  // Dropping the lowest bit leaves 63, so the result can't be negative.
  return static_cast<std::int64_t>(seal >> 1);
}

}  // namespace nimbrel::core
