#pragma once
#include <string>

namespace nimbrel::core {

// All that a file holds. Throws std::runtime_error, with the path, when it can't be read.
std::string ReadFile(const std::string& path);

}  // namespace nimbrel::core
