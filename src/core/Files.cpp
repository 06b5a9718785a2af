#include "core/Files.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace nimbrel::core {

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  // A folder can be opened, too; only reading from it fails.
  if (!file || std::filesystem::is_directory(path)) throw std::runtime_error(path + " can't be read.");
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace nimbrel::core
