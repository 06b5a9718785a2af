#pragma once
#include <sanitizer/asan_interface.h>

#include <array>
#include <bit>
#include <cstddef>
#include <memory_resource>
#include <utility>

namespace nimbrel::vexmoorcore {

// The memory of a match: its entities, their states and baselines lie here. What is given back serves the
// next request of about that size, and everything goes when the match does. The first block holds an
// ordinary match, so that its frames ask the system for nothing; only what is used of it costs memory.
// The address sanitizer knows what has been given back.
class MatchMemory final : public std::pmr::memory_resource {
 public:
  // How many bytes of the blocks are in use or have been. A match that goes on like before stays at that.
  std::size_t GetSize() const { return _size; }

 private:
  static constexpr std::size_t FirstBlock = 4 << 20;
  static constexpr std::size_t Unit = alignof(std::max_align_t);

  // There are eight sizes between a number and its double, so little is lost by rounding up.
  struct Size {
    std::size_t Bytes;
    std::size_t Index;
  };
  static Size RoundUp(std::size_t bytes) {
    const std::size_t units = (bytes + Unit - 1) / Unit;
    const int shift = units <= 16 ? 0 : std::bit_width(units - 1) - 4;
    const std::size_t steps = (units + (std::size_t{1} << shift) - 1) >> shift;
    return {(steps << shift) * Unit, static_cast<std::size_t>(shift) * 8 + steps};
  }

  struct Free {
    Free* Next;
  };

  void* do_allocate(std::size_t bytes, std::size_t /*alignment*/) override {
    const Size size = RoundUp(bytes);
    Free*& free = _free.at(size.Index);
    if (free) {
      ASAN_UNPOISON_MEMORY_REGION(free, size.Bytes);
      return std::exchange(free, free->Next);
    }
    _size += size.Bytes;
    return _blocks.allocate(size.Bytes, Unit);
  }
  void do_deallocate(void* memory, std::size_t bytes, std::size_t /*alignment*/) override {
    const Size size = RoundUp(bytes);
    Free*& free = _free[size.Index];
    free = ::new (memory) Free{free};
    ASAN_POISON_MEMORY_REGION(memory, size.Bytes);
  }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  std::pmr::monotonic_buffer_resource _blocks{FirstBlock};
  std::array<Free*, 256> _free{};
  std::size_t _size = 0;
};

}  // namespace nimbrel::vexmoorcore
