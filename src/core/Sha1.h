#pragma once
#include <string>
#include <string_view>

namespace nimbrel::core {

// The SHA-1 digest of these bytes as 40 hexadecimal digits in lower case. For checksums only: it protects
// nothing from somebody who wants to deceive.
std::string Sha1(std::string_view bytes);

}  // namespace nimbrel::core
