#include "support/Paths.h"

namespace nimbrel::tests {

std::string SourcePath(const std::string& relative) {
  return std::string(VEXMOOR_SOURCE_DIR "/") + relative;
}

}  // namespace nimbrel::tests
