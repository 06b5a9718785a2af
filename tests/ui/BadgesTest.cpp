#include "ui/Badges.h"

#include "network/Screens.h"
#include "records/Friends.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::ui;

class BadgesTest : public nimbrel::tests::ModelTest {
 protected:
  Node& Button(const std::string& name) { return Box(name, Canvas); }
  static std::string NumberOn(const Node& button) {
    const RichLabel* const number = button.GetBelow<RichLabel>();
    return number ? number->Text : "";
  }

  Node& Canvas = MakeCanvas();
};

TEST_F(BadgesTest, ABadgeSwingsInOnceAndFollowsItsNumber) {
  Time::SetFixedStep(1.0f / 30);
  const auto sizes = [](const Node& badge) {
    std::vector<float> all;
    for (int i = 0; i < 4; ++i) {
      Engine::Tick(1.0 / 30);
      all.push_back(std::round(badge.Scale.x * 1000) / 1000);
    }
    return all;
  };
  Node& first = Button("first");
  NotificationManager::CreateRedNotification("t", first, 0);
  EXPECT_EQ(first.ChildCount(), 0u);
  NotificationManager::CreateRedNotification("t", first, 5);
  EXPECT_EQ(NumberOn(first), "5");
  EXPECT_THAT(sizes(first.Child(0)), testing::ElementsAre(0.86f, 1.226f, 1.159f, 0.969f));
  TickFor(1);
  NotificationManager::CreateRedNotification("t", first, 7);
  EXPECT_EQ(NumberOn(first), "7");
  EXPECT_THAT(sizes(first.Child(0)), testing::Each(1.0f));

  // It goes with its screen; on the next one it is there at once.
  first.Destroy();
  TickFor(0.1);
  Node& second = Button("second");
  NotificationManager::CreateRedNotification("t", second, 7);
  EXPECT_THAT(sizes(second.Child(0)), testing::Each(1.0f));
  NotificationManager::CreateRedNotification("t", second, 0);
  TickFor(0.1);
  EXPECT_EQ(second.ChildCount(), 0u);
}

TEST_F(BadgesTest, CountsWhatWaitsAndWhatIsCountedWithIt) {
  Node& inbox = Button("inbox");
  Node& social = Button("social");
  for (const auto& [button, type] :
       {std::pair(&inbox, NotificationType::Inbox), {&social, NotificationType::Social}}) {
    auto& shown = button->Add<DisplayNotification>();
    shown.notificationType = type;
    shown.toAttachTo = button;
  }
  TickFor(0.1);
  EXPECT_EQ(NumberOn(inbox), "");

  model::FriendsState& friends = *Data().FriendsState;
  friends.SetFriends({}, std::vector<nimbrel::vexmoor::records::Friend>(1));
  Data().DirectMessagesState->Set(std::vector<nimbrel::vexmoor::records::DirectMessage>(2));
  network::Screens::OnInboxChanged();
  EXPECT_EQ(NumberOn(inbox), "3");
  EXPECT_EQ(NumberOn(social), "3");
}

TEST_F(BadgesTest, NewPlayerIconsAreMarkedOnceWithoutANumber) {
  NotificationIcon::PlayerIconIndexList({2, 5, 2});
  EXPECT_THAT(std::exchange(NotificationIcon::PlayerIconIndex, {}), testing::ElementsAre(2, 5));
  NotificationIcon::PlayerIconIndex = {3};
  for (const int place : {2, 3}) {
    Node& cell = Button("cell");
    cell.Add<NotificationIcon>().ApplyPlayerIconIndexNotification(place);
    EXPECT_EQ(cell.ChildCount(), place == 3);
    EXPECT_EQ(NumberOn(cell), "");
  }
  NotificationIcon::PlayerIconIndex.clear();
}

}  // namespace
