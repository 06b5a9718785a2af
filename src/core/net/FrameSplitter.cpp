#include "core/net/FrameSplitter.h"

#include <fmt/format.h>

namespace nimbrel::core {
namespace {

constexpr std::size_t HeaderLength = 4;

}  // namespace

Bytes FrameMessage(ByteView message) {
  if (message.size() > FrameSplitter::MaxLength) {
    throw FrameError(fmt::format("A message of {0} bytes is too long", message.size()));
  }
  Bytes frame;
  frame.reserve(HeaderLength + message.size());
  for (const int shift : {24, 16, 8, 0}) frame.push_back(static_cast<std::uint8_t>(message.size() >> shift));
  frame.insert(frame.end(), message.begin(), message.end());
  return frame;
}

void FrameSplitter::Add(ByteView bytes, const std::function<void(ByteView message)>& onMessage) {
  // Usually nothing is left from before, and the bytes are cut where they lie.
  const bool joins = !_rest.empty();
  if (joins) _rest.insert(_rest.end(), bytes.begin(), bytes.end());
  ByteView left = joins ? ByteView(_rest) : bytes;

  while (left.size() >= HeaderLength) {
    std::uint32_t length = 0;
    for (const std::uint8_t byte : left.first(HeaderLength)) length = length << 8 | byte;
    if (length > _maxLength) throw FrameError(fmt::format("A message of {0} bytes is announced", length));
    if (left.size() - HeaderLength < length) break;
    onMessage(left.subspan(HeaderLength, length));
    left = left.subspan(HeaderLength + length);
  }

  if (joins) {
    _rest.erase(_rest.begin(), _rest.end() - static_cast<std::ptrdiff_t>(left.size()));
  } else {
    _rest.assign(left.begin(), left.end());
  }
}

}  // namespace nimbrel::core
