#pragma once
#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

namespace nimbrel::art {

// Calls work(0) to work(count - 1) on several cores. What a call writes belongs to its number alone, so that
// the result doesn't depend on their order.
template <class Work>
void Parallel(int count, const Work& work) {
  std::atomic<int> next = 0;
  std::vector<std::thread> threads;
  const unsigned cores = std::clamp(std::thread::hardware_concurrency(), 1u, 6u);
  for (unsigned i = 0; i < cores; ++i) {
    threads.emplace_back([&] {
      for (int number = next++; number < count; number = next++) work(number);
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace nimbrel::art
