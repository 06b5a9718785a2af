#pragma once
#include "platform/objects/Node.h"

// The client stands on the engine layer and uses its names as its own.
namespace nimbrel::vexmoor {
using namespace platform;

namespace utils {}
namespace ui {
using namespace utils;
}
namespace gameplay {
using namespace utils;
}
}  // namespace nimbrel::vexmoor
