/*
 * Moves an overlay by hand through its slide and sends replies to all open screens. Both have to
 * cope with changes underneath them: a node that is destroyed during the slide, and screens that
 * throw or open others while a reply is being passed round.
 */
#include "navigation/BaseScene.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::platform;
using navigation::BaseScene, navigation::OverlayTransition;
using testing::ElementsAre;

class BaseSceneTest : public nimbrel::tests::ClientTest {};

TEST_F(BaseSceneTest, OverlaysSlideIn) {
  struct Screen : BaseScene {
    using BaseScene::CreateOverlayTransition;
  };
  Node& panel = Node::Make("panel");
  panel.Rect.emplace();
  panel.SetAnchoredPosition(Vector3(100, 0, 0));
  auto& plane = Node::Make("plane").Add<CanvasGroup>();
  plane.Alpha = 0.3f;
  // The place where the panel is now, x = 100, becomes the end of the slide; the vector is its
  // start.
  OverlayTransition slide = Screen::CreateOverlayTransition(panel, Vector3(0), &plane);
  slide.Update(0);
  EXPECT_FLOAT_EQ(panel.AnchoredPosition().x, 0);
  slide.Update(0.2f);
  // 87.5 is 100 * (1 - 0.5^3), half the time on a curve that slows down towards the end. The alpha
  // is at a plain 0.5.
  EXPECT_FLOAT_EQ(panel.AnchoredPosition().x, 87.5f);
  EXPECT_FLOAT_EQ(plane.Alpha, 0.5f);
  // The slide still refers to the plane. It must notice that this is gone and bring the panel to
  // its end all the same, without overshooting after 5 seconds.
  plane.Owner().Destroy();
  Engine::Tick(0.1);
  slide.Update(5);
  EXPECT_EQ(panel.AnchoredPosition().x, 100);
}

TEST_F(BaseSceneTest, ScreensHearEveryReply) {
  struct Screen : BaseScene {
    void SuccessCallback(const nimbrel::core::Response&) override {
      Heard->push_back(Owner().Name + "+");
      if (Owner().Name == "a") throw std::runtime_error("no");
    }
    void ErrorCallback(const nimbrel::core::Response&) override {
      Heard->push_back(Owner().Name + "-");
      // Adds a screen while the screens are being told. It must neither upset that loop nor hear
      // the reply that created it.
      if (Owner().Name == "a") Node::Make("late").Add<Screen>().Heard = Heard;
    }
    std::vector<std::string>* Heard = nullptr;
  };
  for (const char* name : {"a", "b"}) Node::Make(name).Add<Screen>().Heard = &Said;
  nimbrel::core::Response reply;
  BaseScene::Tell(reply);
  // Screens hear nothing before their first tick.
  EXPECT_THAT(TakeSaid(), ElementsAre());
  Engine::Tick(0.1);
  BaseScene::Tell(reply);
  reply.ErrorCode = 3;
  BaseScene::Tell(reply);
  EXPECT_THAT(TakeSaid(), ElementsAre("a+", "b+", "a-", "b-"));
  // The exception of a is caught and logged with its name, and b still gets the reply.
  EXPECT_THAT(TakeErrors(), ElementsAre("a: a reply: no"));
  Node::FindByName("a")->Destroy();
  Engine::Tick(0.1);
  Engine::Tick(0.1);
  // These are b and late; a has left the list.
  EXPECT_EQ(BaseScene::Scenes.size(), 2u);
}

}  // namespace
