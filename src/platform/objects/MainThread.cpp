#include "platform/objects/MainThread.h"

#include <mutex>
#include <utility>
#include <vector>

#include "platform/objects/Lifecycle.h"

namespace nimbrel::platform {
namespace {

// Never destroyed: other threads may still post while the program ends.
struct Waiting {
  std::mutex Lock;
  std::vector<std::function<void()>> Calls;
};
Waiting& waiting = *new Waiting;

std::vector<std::function<void()>> Take() {
  const std::lock_guard lock(waiting.Lock);
  return std::exchange(waiting.Calls, {});
}

}  // namespace

void MainThread::Post(std::function<void()> call) {
  const std::lock_guard lock(waiting.Lock);
  waiting.Calls.push_back(std::move(call));
}

void MainThread::RunCalls() {
  for (const auto& call : Take()) {
    try {
      call();
    } catch (...) {
      Lifecycle::ReportException("a call from another thread");
    }
  }
}

void MainThread::Forget() {
  Take();
}

}  // namespace nimbrel::platform
