/*
 * Gives a house a short label with its id, such as House[7].
 */
#include "engine/vexmoorcore/entity/VornHouse.h"

#include <fmt/format.h>

namespace nimbrel::vexmoorcore {

std::string VornHouse::ToString() const {
  return fmt::format("House[{0}]", GetId());
}

}  // namespace nimbrel::vexmoorcore
