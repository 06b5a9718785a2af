#pragma once
#include <stdexcept>
#include <string>

namespace nimbrel::vexmoorcore {

// Rules that no match could be played with: where, and why.
class RulesError : public std::runtime_error {
 public:
  RulesError(const std::string& place, const std::string& reason)
      : std::runtime_error(place + ": " + reason) {}
};

}  // namespace nimbrel::vexmoorcore
