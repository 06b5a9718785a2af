#pragma once
#include <memory>

namespace nimbrel::vexmoor::services {

// What a phone and its maker offer to the game, one object for each kind:
//
//   CrashReports::Current().Log("Pause app");
//
// A kind's own class does nothing and answers at once, so the game never waits for a service that isn't
// there. The code for a phone puts a class derived from it in its place, and so do tests. Answers may come on
// any thread: bring them over with MainThread::Post.
template <class T>
class Service {
 public:
  virtual ~Service() = default;

  static T& Current() {
    if (!_current) _current = std::make_unique<T>();
    return *_current;
  }
  // Null puts the kind's own class back.
  static void Provide(std::unique_ptr<T> service) { _current = std::move(service); }

 private:
  static inline std::unique_ptr<T> _current;
};

}  // namespace nimbrel::vexmoor::services
