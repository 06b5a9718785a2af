#include "support/Allocations.h"

#include <atomic>
#include <cstdlib>
#include <new>

// Threads of the sound device allocate as well.
static std::atomic<std::size_t> allocations = 0, frees = 0;

// The sanitizers still see every block, through malloc. In a file of its own, so that compilers don't look
// into it where it is used.
void* operator new(std::size_t size) {
  ++allocations;
  if (void* block = std::malloc(size ? size : 1)) return block;
  throw std::bad_alloc();
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  ++allocations;
  return std::malloc(size ? size : 1);
}
// Memory resources ask in this way.
void* operator new(std::size_t size, std::align_val_t alignment) {
  ++allocations;
  const auto step = static_cast<std::size_t>(alignment);
  if (void* block = std::aligned_alloc(step, (size + step - 1) / step * step)) return block;
  throw std::bad_alloc();
}
void operator delete(void* block) noexcept {
  if (block) ++frees;
  std::free(block);
}
void operator delete(void* block, std::size_t) noexcept {
  operator delete(block);
}
void operator delete(void* block, std::align_val_t) noexcept {
  operator delete(block);
}
void operator delete(void* block, std::size_t, std::align_val_t) noexcept {
  operator delete(block);
}

std::size_t nimbrel::tests::Allocations() {
  return allocations;
}
std::size_t nimbrel::tests::LiveBlocks() {
  return allocations - frees;
}
