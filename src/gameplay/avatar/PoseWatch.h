#pragma once
#include <cstdint>
#include <span>

#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// Notices whether what lies below an object has moved there. The object's own place doesn't count: a picture
// of a model moves along with the model.
class PoseWatch {
 public:
  // Since the last call. Whatever else would change the picture joins in as numbers.
  bool HasMoved(const Node& top, std::span<const float> also);

 private:
  std::uint64_t _last = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
