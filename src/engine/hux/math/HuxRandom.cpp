/*
 * Logs a maximum above LargestMax and answers 0, with the seed left as it was.
 */
#include "engine/hux/math/HuxRandom.h"

#include "engine/hux/util/Console.h"

namespace nimbrel::hux {

std::int64_t HuxRandom::Refuse(const char* operation) {
  Console::Line("[HuxRandom {0}] Cannot have max random number larger than {1}", operation, LargestMax);
  return 0;
}

}  // namespace nimbrel::hux
