#pragma once
#include <functional>

namespace nimbrel::platform {

// Brings calls from other threads to the one that plays. Services of the phone answer on threads of their
// own; the game's data, its objects and the screen are touched on the main thread only:
//
//   service.Fetch([this] { MainThread::Post([this] { _isFetched = true; }); });
class MainThread {
 public:
  // Any thread. Calls run in their order at the start of the next frame, also one that is made by such a
  // call. An exception ends that call only.
  static void Post(std::function<void()> call);

 private:
  friend class Engine;
  static void RunCalls();
  static void Forget();
};

}  // namespace nimbrel::platform
