/*
 * Checks how a logger filters by level and fills its format, and how a transfer meter closes its
 * seconds and shortens its counts.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/log/Logger.h"
#include "core/net/DataTransferMeter.h"

namespace {
using namespace nimbrel::core;
using testing::ElementsAre;
using testing::Pair;

TEST(Logger, WritesFromItsLevelOnUnderItsName) {
  std::vector<std::pair<LogSeverity, std::string>> lines;
  SetLogOutput([&](LogSeverity severity, std::string_view line) { lines.emplace_back(severity, line); });
  Logger logger("Game");
  // Info lets connect and error through, Warn the error alone, Trace all three.
  for (const LogLevel level : {LogLevel::Info, LogLevel::Warn, LogLevel::Trace}) {
    logger.Level = level;
    logger.Trace("t");
    logger.Info("Connect to {0} at {1}", logger, 9991);
    logger.Error("{{}}");
    // An empty pair marks the end of a pass, so a line that is missing or too many shows up in its
    // own pass.
    lines.emplace_back();
  }
  // The output refers to the local lines, so it has to go before they do.
  SetLogOutput({});
  const auto connect = Pair(LogSeverity::Information, "Game:Connect to Game at 9991");
  const auto error = Pair(LogSeverity::Error, "Game:{}");
  const auto end = Pair(LogSeverity::Information, "");
  EXPECT_THAT(lines, ElementsAre(connect, error, end, error, end, Pair(LogSeverity::Information, "Game:t"),
                                 connect, error, end));
}

TEST(DataTransferMeter, CountsBySecondsAndShowsThemShort) {
  DataTransferMeter meter;
  meter.AddBytes(600);
  meter.Update(0.5f);
  EXPECT_EQ(meter.GetBytesThroughLastSecond(), 0);
  meter.Update(2.5f);
  EXPECT_EQ(meter.GetBytesThroughLastSecond(), 600);
  EXPECT_EQ(meter.GetBytesSoFarThisSecond(), 0);
  EXPECT_EQ(meter.GetTotalBytes(), 600);

  // 1023 / 1024 is 0.999 and rounds up to 1.0. 256 / 1024 is 0.25 and has to round up too, to 0.3.
  EXPECT_EQ(DataTransferMeter::CreateBytesString(1023), "1.0 kb");
  EXPECT_EQ(DataTransferMeter::CreateBytesString(256), "0.3 kb");
  EXPECT_EQ(DataTransferMeter::CreateBytesString(1048576), "1.00 mb");
  EXPECT_EQ(DataTransferMeter::CreateBitsPerSecString(0), "0.0 kbit/s");
}

}  // namespace
