/*
 * Logs the value that Normalized gives up on and answers 0 for it.
 */
#include "engine/hux/math/FixedMath.h"

#include "engine/hux/util/Console.h"

namespace nimbrel::hux {

Fixed FixedMath::TooFarBelowZero(Fixed f) {
  Console::Line("Normalized while break: {0} (float {1})", f, ToFloat(f));
  return 0;
}

}  // namespace nimbrel::hux
