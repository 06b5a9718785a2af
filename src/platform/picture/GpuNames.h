#pragma once
#include <array>
#include <atomic>
#include <cstdint>

namespace nimbrel::platform {

// What the graphics processor calls the parts of something that it holds. They mean nothing any more once
// its context is gone, which happens on phones when the app is left: everything is handed over again then.
struct GpuNames {
  enum class Kind { Texture, Target, Mesh };

  std::array<std::uint32_t, 3> Names{};
  std::uint32_t Context = 0;

  explicit GpuNames(Kind kind) : Of(kind) {}
  ~GpuNames();
  GpuNames(const GpuNames&) = delete;
  GpuNames& operator=(const GpuNames&) = delete;

  const Kind Of;
};

// A number that nothing had before, to tell one content from another.
inline std::uint64_t UniqueNumber() {
  static std::atomic<std::uint64_t> last{0};
  return ++last;
}

}  // namespace nimbrel::platform
