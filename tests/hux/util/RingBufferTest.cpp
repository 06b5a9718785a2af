/*
 * Takes one ring of three characters through an empty pop, a put too many, peeks from both ends
 * and the overflow mode, each step building on the contents the last one left.
 */
#include "engine/hux/util/RingBuffer.h"
#include "support/ConsoleLines.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace nimbrel::hux {
namespace {

TEST(RingBuffer, SlidesOverTheNewestItems) {
  tests::ConsoleLines lines;
  RingBuffer<char, 3> ring;
  EXPECT_EQ(ring.Pop(), 0);
  for (const char item : {'a', 'b', 'c', 'd'}) ring.Put(item);
  EXPECT_EQ(lines, (std::vector<std::string>{"[ERROR] Ringbuffer size is 0", "[ERROR] RingBuffer is full"}));

  EXPECT_EQ(ring.Pop(), 'a');
  ring.Put('d');
  EXPECT_EQ(ring.PeekTail(0), 'd');
  EXPECT_EQ(ring.PeekTail(2), 'b');
  EXPECT_EQ(ring.PeekHead(0), 'b');
  // Offsets wrap around the three slots: 7 % 3 is 1, the item before the newest.
  EXPECT_EQ(ring.PeekTail(7), 'c');  // further back than there are slots

  ring.SetOverflow(true);
  ring.Put('e');
  EXPECT_EQ(ring.PeekHead(0), 'c');
  EXPECT_EQ(ring.GetSize(), 3);

  // Clear empties the ring but keeps the overflow setting, so 'i' pushes out 'f' below.
  ring.Clear();
  EXPECT_EQ(ring.GetSize(), 0);
  for (const char item : {'f', 'g', 'h', 'i'}) ring.Put(item);
  EXPECT_EQ(ring.PeekHead(0), 'g') << "still drops the oldest";
}

}  // namespace
}  // namespace nimbrel::hux
