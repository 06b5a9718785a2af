#pragma once
#include <string>

namespace nimbrel::describe {

// What a file or a peer may have put there, of whatever kind: kept as its JSON text, and given back as it
// was.
struct AnyValue {
  std::string Json = "null";
};

}  // namespace nimbrel::describe
