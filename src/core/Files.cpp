#include "core/Files.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

namespace nimbrel::core {

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error(path + " can't be read.");
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace nimbrel::core
