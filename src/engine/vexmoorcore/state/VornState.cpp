#include "engine/vexmoorcore/state/VornState.h"

#include "engine/hux/util/Console.h"

namespace nimbrel::vexmoorcore::detail {

void PrintDifference(std::string_view field, const std::string& value, const std::string& other) {
  Console::Line("{0} Not the same {1} vs {2}", field, value, other);
}

}  // namespace nimbrel::vexmoorcore::detail
