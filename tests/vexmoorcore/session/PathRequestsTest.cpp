/*
 * Checks the queue of path searches: a request gets an id, Answer works some off, and the result
 * can be fetched once. The tests cover the order of answers, obstacles added at run time, and
 * answering by worker threads.
 */
#include "engine/vexmoorcore/session/PathRequests.h"

#include <gtest/gtest.h>

#include "support/TestRules.h"

namespace {

using namespace nimbrel::vexmoorcore;

struct PathRequestsTest : ::testing::Test {
  VornConfig Rules = nimbrel::tests::RawTestRules();
  // The order of the fields matters. Init has to run before Requests takes the level's pathfinder,
  // and the comma expression sees to that.
  const LevelConfig& Level = (Rules.Init(true), Rules.Levels[0]);
  PathRequests Requests{Level.LevelTiles, Level.LevelPathfinder.get()};
  const Vector2D From = Vector2D::FromDoubles(-2.5, 0.5), To = Vector2D::FromDoubles(2.5, 0.5);
};

TEST_F(PathRequestsTest, AreAnsweredNewestFirstAndTakenOnce) {
  for (int id = 0; id < 3; ++id) EXPECT_EQ(Requests.Search(From, To), id);
  // One answer goes to id 2, the newest. Once 1 is cancelled, only 0 is left, so asking for five
  // answers yields one.
  EXPECT_EQ(Requests.Answer(1), 1);
  EXPECT_FALSE(Requests.IsDone(0));
  EXPECT_TRUE(Requests.IsDone(2));
  Requests.Cancel(1);
  Requests.Cancel(2);  // too late
  EXPECT_EQ(Requests.Answer(5), 1);
  EXPECT_FALSE(Requests.IsDone(1));
  EXPECT_TRUE(Requests.TakeResult(2)->PathCalculated);
  EXPECT_FALSE(Requests.TakeResult(2));
}

TEST_F(PathRequestsTest, GoAroundWhatStandsInTheWay) {
  const auto passes = [&](int x, int y) {
    const int id = Requests.Search(From, To);
    Requests.Answer(1);
    const auto result = Requests.TakeResult(id);
    const auto& path = *result->PathCalculated;
    return std::any_of(path.begin(), path.end(), [&](const Vector2D& point) {
      return FixedMath::ToInt(point.X) == x && FixedMath::ToInt(point.Y) == y;
    });
  };
  EXPECT_TRUE(passes(0, 0));
  // The tile is blocked twice and released twice, and must be passable again afterwards.
  Requests.AddCollisionNode(0, 0);
  Requests.AddCollisionNode(0, 0);
  EXPECT_FALSE(passes(0, 0));
  Requests.RemoveCollisionNode(0, 0);
  Requests.RemoveCollisionNode(0, 0);
  EXPECT_TRUE(passes(0, 0));
  Requests.AddPenaltyNode(0, 0, 5 * FixedMath::One);
  EXPECT_FALSE(passes(0, 0)) << "a detour costs less";
}

TEST_F(PathRequestsTest, MayBeAnsweredByThreads) {
  const PathWorkers workers(Requests, 3);
  for (int id = 0; id < 20; ++id) {
    Requests.Search(From, To);
    // Obstacles change while the workers search. They stand at Y 3, off the straight way, so a
    // path is still found.
    Requests.AddCollisionNode(id % 4, 3);
  }
  for (int id = 0; id < 20; ++id) {
    while (!Requests.IsDone(id)) std::this_thread::yield();
    EXPECT_TRUE(Requests.TakeResult(id)->PathCalculated);
  }
}

}  // namespace
