/*
 * Compares the digests of an empty text and a short JSON text with known values.
 */
#include "core/Sha1.h"

#include <gtest/gtest.h>

namespace {

TEST(Sha1, IsFortyHexadecimalDigits) {
  EXPECT_EQ(nimbrel::core::Sha1(""), "da39a3ee5e6b4b0d3255bfef95601890afd80709");
  EXPECT_EQ(nimbrel::core::Sha1(R"({"a":"bc","n":1})"), "b70d401e6810b45a578817c464296749dfdf1a7b");
}

}  // namespace
