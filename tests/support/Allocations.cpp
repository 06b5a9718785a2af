#include "support/Allocations.h"

#include <cstdlib>
#include <new>

static std::size_t allocations = 0;

// The sanitizers still see every block, through malloc. In a file of its own, so that compilers don't look
// into it where it is used.
void* operator new(std::size_t size) {
  ++allocations;
  if (void* block = std::malloc(size ? size : 1)) return block;
  throw std::bad_alloc();
}
void operator delete(void* block) noexcept {
  std::free(block);
}
void operator delete(void* block, std::size_t) noexcept {
  std::free(block);
}

std::size_t nimbrel::tests::Allocations() {
  return allocations;
}
