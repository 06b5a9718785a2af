// Feeds a fuzz target with seeded garbage when it is not built for libFuzzer, for some seconds at most.
// Arguments are files to replay instead, so a crash that the fuzzer found can be run under any build.
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <random>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) {
    std::ifstream file(argv[i], std::ios::binary);
    const std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
    LLVMFuzzerTestOneInput(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size());
  }
  if (argc > 1) return 0;

  using Steady = std::chrono::steady_clock;
  const auto end = Steady::now() + std::chrono::seconds(5);
  std::mt19937 random(1);
  std::vector<std::uint8_t> bytes;
  int round = 0;
  for (; round < 20000 && Steady::now() < end; ++round) {
    bytes.resize(random() % 200);
    // Sparse bytes keep length fields small, so that decoders get further than their first check.
    const unsigned sparse = random() % 4;
    for (auto& byte : bytes) byte = random() % 4 < sparse ? 0 : static_cast<std::uint8_t>(random());
    LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
  }
  std::printf("%d inputs\n", round);
  return 0;
}
