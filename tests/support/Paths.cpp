/*
 * Builds paths from the source directory fixed at compile time, and a command line that starts the
 * running executable again without the sharding variables of GoogleTest.
 */
#include "support/Paths.h"

#include <filesystem>
#include <fstream>
#include <iterator>

namespace nimbrel::tests {

std::string SourcePath(const std::string& relative) {
  return std::string(VEXMOOR_SOURCE_DIR "/") + relative;
}

std::string SourceText(const std::string& relative) {
  std::ifstream file(SourcePath(relative), std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::string ThisProgram() {
  return "env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX " +
         std::filesystem::read_symlink("/proc/self/exe").string();
}

}  // namespace nimbrel::tests
