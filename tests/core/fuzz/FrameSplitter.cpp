#include "core/net/FrameSplitter.h"

#include <cstdlib>

#include "core/Bytes.h"

namespace {
using namespace nimbrel::core;

// What comes out of a stream that is read in pieces of this size; the pieces must not matter.
Bytes Split(ByteView stream, std::size_t pieceSize) {
  Bytes all;
  FrameSplitter splitter;
  try {
    while (!stream.empty()) {
      const ByteView piece = stream.first(std::min(pieceSize, stream.size()));
      splitter.Add(piece, [&](ByteView message) {
        const Bytes frame = FrameMessage(message);
        all.insert(all.end(), frame.begin(), frame.end());
      });
      stream = stream.subspan(piece.size());
    }
  } catch (const FrameError&) {
    all.push_back('!');
  }
  return all;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const Bytes whole = Split({data, size}, size);
  if (Split({data, size}, 1) != whole || Split({data, size}, 7) != whole) std::abort();
  return 0;
}
