#include "core/net/IoThread.h"

#include <future>
#include <mutex>

#include "core/net/Asio.h"

namespace nimbrel::core {

// Outlives the I/O thread for look-ups that come back too late.
struct IoThread::LookUps {
  std::mutex Lock;
  IoThread* Thread;
};

IoThread::IoThread()
    : _context(std::make_unique<asio::io_context>(1)), _lookUps(std::make_shared<LookUps>()) {
  _lookUps->Thread = this;
  _thread = std::thread([this] {
    const auto work = asio::make_work_guard(*_context);
    _context->run();
  });
}

IoThread::~IoThread() {
  {
    const std::lock_guard lock(_lookUps->Lock);
    _lookUps->Thread = nullptr;
  }
  _context->stop();
  _thread.join();
}

void IoThread::Post(std::function<void()> task) {
  asio::post(*_context, std::move(task));
}

void IoThread::Run(const std::function<void()>& task) {
  if (std::this_thread::get_id() == _thread.get_id()) return task();
  std::packaged_task<void()> run(task);
  asio::post(*_context, [&run] { run(); });
  run.get_future().get();
}

bool IoThread::CatchUp() {
  std::size_t count = 0;
  Run([&] { count = _context->poll(); });
  return count > 0;
}

void IoThread::LookUp(const std::string& host, std::uint16_t port, LookUpDone done) {
  asio::error_code noNumber;
  const auto number = asio::ip::make_address(host, noNumber);
  if (!noNumber) {
    Post([endpoint = FromAsio(number, port), done = std::move(done)] { done(&endpoint, {}); });
    return;
  }
  std::thread([lookUps = _lookUps, host, port, done = std::move(done)]() mutable {
    asio::io_context context;
    asio::ip::udp::resolver resolver(context);
    asio::error_code error;
    const auto results = resolver.resolve(host, "", error);
    auto report = [done = std::move(done), error,
                   endpoint =
                       results.empty() ? Endpoint() : FromAsio(results.begin()->endpoint().address(), port)] {
      done(error ? nullptr : &endpoint, error.message());
    };
    const std::lock_guard lock(lookUps->Lock);
    if (lookUps->Thread) lookUps->Thread->Post(std::move(report));
  }).detach();
}

}  // namespace nimbrel::core
