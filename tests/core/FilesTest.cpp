/*
 * Checks that reading a missing file or a directory throws an error whose text starts with the
 * path.
 */
#include "core/Files.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

TEST(Files, WhatCannotBeReadIsNamed) {
  for (const std::string& path :
       {std::string("/no/such/file"), std::filesystem::temp_directory_path().string()}) {
    try {
      nimbrel::core::ReadFile(path);
      ADD_FAILURE() << path;
    } catch (const std::runtime_error& error) {
      EXPECT_EQ(error.what(), path + " can't be read.");
    }
  }
}

}  // namespace
