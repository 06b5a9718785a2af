#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "core/net/Endpoint.h"

namespace asio {
class io_context;
}

namespace nimbrel::core {

// The thread on which everything arrives: one for the whole program. Sockets are made with it and must be
// gone before it.
class IoThread {
 public:
  IoThread();
  ~IoThread();
  IoThread(const IoThread&) = delete;
  IoThread& operator=(const IoThread&) = delete;

  // Runs the task on the thread, after whatever was given to it before.
  void Post(std::function<void()> task);
  // Likewise, and returns when it is done; at once when called from the thread itself.
  void Run(const std::function<void()>& task);

  // Carries out whatever has arrived by now; false when that was nothing. For tests whose clock waits for it.
  bool CatchUp();

  // Finds the address of a host, as a name or a number, and hands it to done on the thread; or nothing, and
  // why. A slow name server holds up neither the other look-ups nor the end of the program.
  using LookUpDone = std::function<void(const Endpoint* found, const std::string& error)>;
  void LookUp(const std::string& host, std::uint16_t port, LookUpDone done);

  asio::io_context& Context() { return *_context; }

 private:
  struct LookUps;

  std::unique_ptr<asio::io_context> _context;
  std::shared_ptr<LookUps> _lookUps;
  std::thread _thread;
};

}  // namespace nimbrel::core
