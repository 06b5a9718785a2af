/*
 * Hashes bytes through OpenSSL and spells the digest out in hexadecimal.
 */
#include "core/Sha1.h"

#include <openssl/evp.h>

#include <array>
#include <stdexcept>

namespace nimbrel::core {

std::string Sha1(std::string_view bytes) {
  std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
  unsigned int size = 0;
  if (!EVP_Digest(bytes.data(), bytes.size(), digest.data(), &size, EVP_sha1(), nullptr)) {
    throw std::runtime_error("SHA-1 is not available");
  }
  std::string text;
  for (unsigned int i = 0; i < size; ++i) {
    // The high half comes first: 63 gives 3 and then 15, so "3f".
    text += "0123456789abcdef"[digest[i] >> 4];
    text += "0123456789abcdef"[digest[i] & 15];
  }
  return text;
}

}  // namespace nimbrel::core
