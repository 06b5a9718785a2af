#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

namespace nimbrel::tests {

// Stereo samples, full scale at 1, as a file that any player opens.
inline void SaveWave(const std::string& path, const std::vector<float>& samples, int rate) {
  std::ofstream file(path, std::ios::binary);
  const auto write = [&](auto number) { file.write(reinterpret_cast<const char*>(&number), sizeof(number)); };
  const auto size = static_cast<std::uint32_t>(samples.size() * 2);
  file << "RIFF";
  write(size + 36);
  file << "WAVEfmt ";
  write(std::uint32_t{16});
  write(std::uint16_t{1});
  write(std::uint16_t{2});
  write(static_cast<std::uint32_t>(rate));
  write(static_cast<std::uint32_t>(rate * 4));
  write(std::uint16_t{4});
  write(std::uint16_t{16});
  file << "data";
  write(size);
  for (const float sample : samples)
    write(static_cast<std::int16_t>(std::lround(std::clamp(sample, -1.0f, 1.0f) * 32767)));
}

}  // namespace nimbrel::tests
