#include "model/Storage.h"
#include "network/GameServerModule.h"
#include "platform/draw/Drawing.h"
#include "platform/loop/Window.h"
#include "services/Sharing.h"
#include "support/ClientTest.h"
#include "support/TestClock.h"
#include "ui/ShareButton.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using testing::ElementsAre;

class ShareButtonTest : public tests::ClientTest {};

TEST_F(ShareButtonTest, SharesThePictureWithoutTheButton) {
  struct Phone : services::ShareSocialMedia {
    std::string File;
    bool Fails = false;
    void ShareImage(const std::string& file, const std::string&, const std::string&,
                    const std::string&) override {
      if (Fails) throw std::runtime_error("nobody to share with");
      File = file;
    }
  };
  auto phone = std::make_unique<Phone>();
  Phone& shared = *phone;
  services::ShareSocialMedia::Provide(std::move(phone));
  tests::TestClock clock;
  ASSERT_TRUE(platform::Window::Open({"", 64, 64, true}));
  Node& button = Box("Button", MakeCanvas(), {0, 0}, {5000, 5000});
  button.Tag = "ShareButton";
  button.Add<ui::ShareButton>().ShareScreenshot();
  ui::ShareButton::ShareScreenshot(Say("prepared"), Say("back"));
  for (int i = 0; i < 3; ++i) Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("prepared", "back"));
  EXPECT_TRUE(button.IsActive());

  const auto file = platform::Files::Read(shared.File);
  ASSERT_TRUE(file) << shared.File;
  const auto picture = platform::Picture::Decode(*file);
  ASSERT_TRUE(picture);
  EXPECT_LT(picture->At(32, 32).R, 255);

  // Whoever looks for somebody to send it to isn't thrown out of the match.
  auto& match = Node::Make("Match").Add<network::GameServerModule>();
  match.OnAwayTooLong.Add(match, Say("away too long"));
  bool& isSharing = model::Storage::Instance().PlayerAccount->CurrentlySharingSocialMedia;
  for (const bool isAway : {false, true}) {
    Engine::Pause(true);
    clock.Advance(std::chrono::seconds(20));
    Engine::Pause(false);
    EXPECT_EQ(TakeSaid().empty(), !isAway) << "the first time it shares";
    isSharing = false;
  }
  ui::ShareButton::ShareText("Play with me!");
  EXPECT_TRUE(std::exchange(isSharing, false)) << "the same for a text";

  shared.Fails = true;
  ui::ShareButton::ShareScreenshot(nullptr, Say("back"));
  for (int i = 0; i < 3; ++i) Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("back"));
  EXPECT_TRUE(button.IsActive());
  EXPECT_FALSE(isSharing);
  EXPECT_THAT(TakeErrors(), testing::Contains(testing::HasSubstr("nobody to share with")));
  platform::Window::Close();
  platform::Screen::Resize({1920, 1080});
  services::ShareSocialMedia::Provide(nullptr);
}

}  // namespace
