/*
 * Goes through doubles, which are exact for raw coordinates up to 2^53.
 */
#include "engine/hux/math/Vector2D.h"

#include <fmt/format.h>

namespace nimbrel::hux {

std::string Vector2D::ToString() const {
  return fmt::format("({},{})", FixedMath::ToDouble(X), FixedMath::ToDouble(Y));
}

}  // namespace nimbrel::hux
