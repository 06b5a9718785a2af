#include "model/GemVideos.h"

#include "support/ModelTest.h"

namespace {
using nimbrel::vexmoor::model::GemVideos;

class GemVideosTest : public nimbrel::tests::ModelTest {
 protected:
  // Watches until there are no more, of five that are paid, and says how many brought nothing.
  static int Watch(const std::string& day, int paidElsewhere = 0) {
    int wasted = 0;
    for (int i = paidElsewhere; GemVideos::Of(day).HasMore(); ++i) {
      if (i < 5) {
        GemVideos::Of(day).OnPaid();
      } else {
        GemVideos::Of(day).OnRefused();
        ++wasted;
      }
    }
    return wasted;
  }
};

TEST_F(GemVideosTest, OneRefusalShowsHowManyThereAreForAWeek) {
  EXPECT_EQ(Watch("0"), 1);
  Restart();
  EXPECT_FALSE(GemVideos::Of("0").HasMore());
  for (const char* day : {"1", "2", "3", "4", "5", "6", "7"}) EXPECT_EQ(Watch(day), 0) << day;
  EXPECT_EQ(GemVideos::Of("7").Paid, 5);
  // With three on another device it seems to be two, but not for ever.
  EXPECT_EQ(Watch("8", 3), 1);
  EXPECT_EQ(Watch("9"), 0);
  EXPECT_EQ(GemVideos::Of("9").Paid, 2);
  for (const char* day : {"10", "11", "12", "13", "14", "15"}) Watch(day);
  EXPECT_EQ(Watch("16"), 1);
  EXPECT_EQ(GemVideos::Of("16").Paid, 5);
}

}  // namespace
