#include "engine/vexmoorcore/state/VornState.h"

#include "engine/hux/util/Console.h"

namespace nimbrel::vexmoorcore::detail {

void PrintDifference(std::string_view field, std::int64_t value, std::int64_t other) {
  Console::Line("{0} Not the same {1} vs {2}", field, value, other);
}

void PrintDifference(std::string_view field, const Vector2D& value, const Vector2D& other) {
  Console::Line("{0} Not the same {1} vs {2}", field, value.ToString(), other.ToString());
}

void PrintDifference(std::string_view field) {
  Console::Line("{0} Not the same", field);
}

}  // namespace nimbrel::vexmoorcore::detail
