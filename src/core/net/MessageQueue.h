#pragma once
#include <deque>
#include <mutex>
#include <optional>

#include "core/Bytes.h"
#include "core/time/Clock.h"

namespace nimbrel::core {

// One message as it came in: the payload of a stream's frame without its length, or a whole datagram.
struct MessageReceived {
  Time ReceivedAt;
  core::Bytes Bytes;
};

// Carries messages from the I/O thread to the one that plays.
class MessageQueue {
 public:
  void Add(MessageReceived message) {
    const std::lock_guard lock(_lock);
    _messages.push_back(std::move(message));
  }

  bool HasMessageInQueue() const {
    const std::lock_guard lock(_lock);
    return !_messages.empty();
  }

  // The oldest message, or none.
  std::optional<MessageReceived> RemoveNextMessageInQueue() {
    const std::lock_guard lock(_lock);
    if (_messages.empty()) return std::nullopt;
    std::optional message(std::move(_messages.front()));
    _messages.pop_front();
    return message;
  }

 private:
  mutable std::mutex _lock;
  std::deque<MessageReceived> _messages;
};

}  // namespace nimbrel::core
