/*
 * Checks Base64 in both directions, and that malformed text decodes to nothing instead of to a
 * part of it.
 */
#include "core/Base64.h"

#include <gtest/gtest.h>

namespace {
using namespace nimbrel::core;

TEST(Base64, EncodesAndDecodes) {
  // 0xFF is filled up to 111111 110000, which is 63 and 48: "/w", then two "=" to make four
  // characters.
  const std::pair<std::vector<std::uint8_t>, const char*> cases[] = {{{}, ""},
                                                                     {{0xFF}, "/w=="},
                                                                     {{0xFB, 0xF0}, "+/A="},
                                                                     {{0, 0, 0}, "AAAA"},
                                                                     {{'v', 'e', 'x', 0}, "dmV4AA=="}};
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(EncodeBase64(bytes), text);
    EXPECT_EQ(DecodeBase64(text), bytes) << text;
  }
  for (const char* text : {"A", "AAA", "A===", "====", "AA==AAAA", "AA\n=", " AAA", "AA?A"}) {
    EXPECT_EQ(DecodeBase64(text), std::nullopt) << text;
  }
}

}  // namespace
