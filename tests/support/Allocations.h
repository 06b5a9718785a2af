#pragma once
#include <cstddef>

namespace nimbrel::tests {

// How often this program has asked for memory so far.
std::size_t Allocations();
// How many blocks it holds now.
std::size_t LiveBlocks();

}  // namespace nimbrel::tests
