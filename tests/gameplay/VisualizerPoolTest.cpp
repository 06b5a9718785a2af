/*
 * Checks how a pool hands out visuals by key, takes them back and shows them after a simulation
 * step. A small visual counts the calls it gets, and its pool notes whether it was active while
 * being refreshed. The tests compare pointers to tell a visual that is used again from one that is
 * newly made.
 */
#include "gameplay/effects/VisualizerPool.h"

#include "platform/loading/RegisterComponent.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using gameplay::VisualizerKey;
using nimbrel::tests::ClientTest;

struct Puff : gameplay::Visualizer {
  int Reused = 0, Refreshed = 0, Shown = 0;
  bool Done = false, WasActiveAtRefresh = false;
  void OnReuse() override { ++Reused; }
  void PostSimulationUpdate() override { ++Shown; }
  bool ShouldRecycle() const override { return Done; }
};

struct PuffPool : gameplay::VisualizerPool<Puff, int> {
  void RefreshVisualizer(Puff& puff, int*) override {
    ++puff.Refreshed;
    puff.WasActiveAtRefresh = puff.Owner().IsActive();
  }
};

class VisualizerPoolTest : public ClientTest {
 protected:
  VisualizerPoolTest() : _template(&Node::Make("Puff")), Pool(Node::Make("Pool").Add<PuffPool>()) {
    RegisterComponent<Puff>("Puff");
    // The template is switched off before it gets its component, and the pool gets template and
    // size before the first tick, in which it can fill itself with two copies.
    _template->SetActive(false);
    _template->Add<Puff>();
    Pool.VisualizerTemplate = _template;
    Pool.StartPoolSize = 2;
    Engine::Tick(0.01);
  }
  Node* _template;
  PuffPool& Pool;
  // Their addresses serve as keys; the values do not matter.
  int one = 0, two = 0, three = 0, four = 0;
};

TEST_F(VisualizerPoolTest, HandsOutTheLongestFreeVisualAndKeepsItBound) {
  Puff* first = Pool.GetVisualizer(&one);
  Puff* second = Pool.GetVisualizer(&two);
  EXPECT_NE(first, second);
  EXPECT_EQ(Pool.GetVisualizer(&one), first);
  // Asking again with a bound key refreshes the visual but does not count as another reuse.
  EXPECT_EQ(first->Refreshed, 2);
  EXPECT_EQ(first->Reused, 1);
  EXPECT_FALSE(second->WasActiveAtRefresh) << "it must be right before it can be seen";
  EXPECT_TRUE(second->Owner().IsActive());

  Pool.Recycle(*first);
  Pool.Recycle(*first);  // once too often
  EXPECT_FALSE(first->Owner().IsActive());
  EXPECT_FALSE(Pool.IsVisualizerWithKeyActive(VisualizerKey(&one)));
  // Had the second Recycle put it in the queue twice, the key after this one would get the same
  // visual. Instead the pool has run out and makes a new one, which has not been reused yet.
  EXPECT_EQ(Pool.GetVisualizer(&three), first);
  Puff* made = Pool.GetVisualizer(&four);
  EXPECT_NE(made, first);
  EXPECT_EQ(made->Reused, 0);
  EXPECT_NE(Pool.GetVisualizer(), Pool.GetVisualizer()) << "without a key each call gives another";
}

TEST_F(VisualizerPoolTest, TakesBackWhatIsDoneAfterTheFrameThatIsShown) {
  Puff* stays = Pool.GetVisualizer(&one);
  Puff* goes = Pool.GetVisualizer(&two);
  goes->Done = true;
  gameplay::ShownMatch::PostSimulationUpdate();
  EXPECT_EQ(stays->Shown, 1);
  // A visual that is done is taken back without another update.
  EXPECT_EQ(goes->Shown, 0);
  EXPECT_THAT(Pool.GetAllActiveVisualizers(), testing::ElementsAre(stays));
}

}  // namespace
