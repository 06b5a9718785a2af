#include "netplay/match/MatchClock.h"

#include <gtest/gtest.h>

#include "netplay/ServerClock.h"

namespace {

using nimbrel::netplay::MatchClock;
using nimbrel::netplay::gameserver::ServerClock;

TEST(MatchClock, DelaysInputsOnSlowConnections) {
  for (const auto& [halfRTT, delay] : {std::pair(70, 3), {100, 3}, {101, 4}, {133, 4}, {134, 5}, {300, 9}}) {
    MatchClock clock;
    clock.AdjustInputBuffer(3, 3, halfRTT);
    EXPECT_EQ(clock.GetInputFrameDelay(), delay) << halfRTT;
  }
}

TEST(MatchClock, LeadsByTheWayToTheServerLessWhatTheDelayMakesGoodFor) {
  struct Case {
    int HalfRTT, Delay, Threshold, Lead;
  };
  for (const Case& c : {Case{20, 3, 0, 20},
                        {80, 3, 3, 80},
                        {100, 3, 3, 67},
                        {150, 5, 3, 84},
                        {150, 3, 3, 50},
                        {200, 3, 3, 100},
                        {200, 6, 3, 67}}) {
    MatchClock clock;
    clock.AdjustInputBuffer(c.Delay, c.Threshold, 0);
    EXPECT_EQ(clock.GetTargetMsAhead(c.HalfRTT), c.Lead) << c.HalfRTT << " " << c.Delay;
  }
  MatchClock clock;
  EXPECT_EQ(clock.GetTargetFrame(1000, 100), 32);
  EXPECT_EQ(clock.GetTargetFrame(0, 100), 2);
}

TEST(MatchClock, MovesUntilInputsComeInOneFrameEarly) {
  struct Case {
    int LeadInTenths, HalfRTT, Shift, Cooldown;
  };
  for (const Case& c : {Case{15, 20, -16, 123}, {4, 50, 20, 125}, {10, 100, 0, 128}, {-20, 100, 100, 128}}) {
    MatchClock clock;
    clock.OnInputLead(60);  // replaced by newer ones
    for (int i = 0; i < 2; ++i) clock.OnInputLead(c.LeadInTenths);
    clock.OnInputLead(c.LeadInTenths);
    clock.AdjustTimescaleIfNecessary(c.HalfRTT, true);
    EXPECT_EQ(clock.GetTimeShift(), c.Shift) << c.LeadInTenths;
    EXPECT_EQ(clock.GetCooldown(), c.Cooldown) << c.HalfRTT;
    // Three new reports, and the time to feel the change.
    for (int i = 0; i < 3; ++i) clock.OnInputLead(50);
    for (int i = 0; i < c.Cooldown; ++i) clock.AdjustTimescaleIfNecessary(c.HalfRTT, true);
    EXPECT_EQ(clock.GetTimeShift(), c.Shift);
    clock.AdjustTimescaleIfNecessary(c.HalfRTT, true);
    EXPECT_LT(clock.GetTimeShift(), c.Shift);
  }
  MatchClock certain;
  for (int i = 0; i < 3; ++i) certain.OnInputLead(50);
  certain.AdjustTimescaleIfNecessary(50, false);
  EXPECT_EQ(certain.GetTimeShift(), 0);
  EXPECT_EQ(certain.GetAvgInputFramesAhead(), 5);
  EXPECT_FLOAT_EQ(certain.GetLastCorrection(), -133.33333f);
}

TEST(ServerClock, IsSetByTheFastestAnswer) {
  ServerClock clock;
  EXPECT_EQ(clock.GetHalfRTT(), 70);
  const auto ping = [&](std::int64_t sentAt, std::int64_t roundTrip, std::int64_t serverTime) {
    clock.OnPingSent(sentAt);
    clock.OnPingAnswered(sentAt, sentAt + roundTrip, serverTime);
  };
  ping(1000, 80, 0);
  EXPECT_FALSE(clock.HasServerTime()) << "the server has no time yet";
  EXPECT_EQ(clock.GetHalfRTT(), 40);
  ping(2000, 60, 7030);
  EXPECT_EQ(clock.GetServerTime(2060), 7060);
  EXPECT_TRUE(clock.WantsPing());
  ping(3000, 90, 9999);
  EXPECT_FALSE(clock.WantsPing());
  EXPECT_EQ(clock.GetServerTime(3000), 8000);
  EXPECT_EQ(clock.GetHalfRTT(), 38);
  EXPECT_EQ(clock.GetMinHalfRTT(), 30);
  clock.OnPingAnswered(3000, 9000, 1);  // again, much later
  EXPECT_EQ(clock.GetHalfRTT(), 38);
  ping(4000, -5, 9000);  // the device's clock was set back
  EXPECT_EQ(clock.GetHalfRTT(), 25);
  EXPECT_EQ(clock.GetServerTime(3995), 9000);
}

}  // namespace
