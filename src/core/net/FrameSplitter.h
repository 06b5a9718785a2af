#pragma once
#include <functional>
#include <stdexcept>

#include "core/Bytes.h"

// Messages on a stream: each is preceded by its length, four bytes, most significant first.
namespace nimbrel::core {

class FrameError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

Bytes FrameMessage(ByteView message);

// Cuts what arrives on a stream into messages again.
class FrameSplitter {
 public:
  // Far beyond any message of our servers. Whoever announces more has lost the thread, or wants our memory.
  static constexpr std::size_t MaxLength = 16 << 20;

  explicit FrameSplitter(std::size_t maxLength = MaxLength) : _maxLength(maxLength) {}
  void SetMaxLength(std::size_t maxLength) { _maxLength = maxLength; }

  // Takes the next bytes and hands over each message that is complete with them; it is valid during the call.
  // Throws a FrameError at an impossible length: the stream is of no use from there on.
  void Add(ByteView bytes, const std::function<void(ByteView message)>& onMessage);

 private:
  std::size_t _maxLength;
  Bytes _rest;
};

}  // namespace nimbrel::core
