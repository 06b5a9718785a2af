#pragma once
#include <string>

namespace nimbrel::tests {

// A file of this checkout, named from its root: SourcePath("data/config/questConfig.json").
std::string SourcePath(const std::string& relative);
// What it holds.
std::string SourceText(const std::string& relative);
// The start of a command that runs this program again, whichever part of its tests this one has.
std::string ThisProgram();

}  // namespace nimbrel::tests
