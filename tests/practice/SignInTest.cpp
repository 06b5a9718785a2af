#include <unistd.h>

#include <filesystem>

#include "gameplay/hud/MatchControls.h"
#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "netplay/GameData.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "platform/describe/SceneFiles.h"
#include "platform/device/Device.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "records/servers/ShopMessages.h"
#include "scenes/Components.h"
#include "servers/Servers.h"
#include "support/ClientTest.h"
#include "utils/ChangeScene.h"

namespace nimbrel::vexmoor {
namespace {

using model::Storage;
using network::SocialServer;
using utils::ChangeScene;
using utils::SceneIsLoaded;

// The game against the real servers, over this machine's network. All clocks run faster.
class OnlineRoad : public tests::ClientTest {
 protected:
  static constexpr int Speed = 10;

  OnlineRoad() {
    Storage::ClearStorage();
    setenv("no_proxy", "*", 1);
    const int id = getpid();
    _settings.Address = fmt::format("127.{0}.{1}.{2}", 30 + id / 65536 % 60, id / 256 % 256, id % 254 + 1);
    _settings.Folder = testing::TempDir() + "vexmoor-road-" + std::to_string(id);
    _settings.Data = tests::SourcePath("data");
    _settings.Speed = Speed;
    const auto read = [](const char* path) { return Resources::ReadText(path).value(); };
    const servers::GameData data{netplay::LoadVornConfig(read("config/vornGameConfig.json"), true),
                                 netplay::LoadQuestConfig(read("config/questConfig.json"))};
    _servers.emplace(data, _settings);

    scenes::RegisterClient();
    Engine::Draw = [] { Drawing::Next().Clear(); };
    Device::UtcClock = [begin = std::chrono::system_clock::now()] {
      return begin + (std::chrono::system_clock::now() - begin) * Speed;
    };
    SceneFiles::Template("Match/Camera")->Copy().KeepAlive();
    network::SocialServerModule::OverrideAddress = _settings.Address;
    network::SocialServerModule::TrustedCertificate = _servers->GetCertificateFile();
  }
  ~OnlineRoad() override {
    Engine::Reset();
    _servers.reset();
    std::filesystem::remove_all(_settings.Folder);
  }

  // Real seconds.
  template <class Done>
  bool PlayUntil(double seconds, const Done& isDone) {
    using Steady = std::chrono::steady_clock;
    auto last = Steady::now();
    for (const auto end = last + std::chrono::duration<double>(seconds); last < end;) {
      if (isDone()) return true;
      _servers->Update();
      const auto now = Steady::now();
      if (now - last >= std::chrono::milliseconds(3)) {
        Engine::Tick(std::chrono::duration<double>(now - last).count() * Speed);
        last = now;
      }
      usleep(300);
    }
    return isDone();
  }

  servers::Servers::Settings _settings;
  std::optional<servers::Servers> _servers;
};

TEST_F(OnlineRoad, ANewPlayerSignsInShopsAndGetsIntoAMatch) {
  ChangeScene::LoadScene(ChangeScene::loadingAssets, false);
  ASSERT_TRUE(PlayUntil(5, [] { return SceneIsLoaded::IsLoaded("gdpr"); }));
  TickFor(0.5);
  EXPECT_TRUE(Storage::Instance().PlayerAccount->GetPlayerId().empty());
  Tap(*Node::FindByName("Box/Accept"));
  ASSERT_TRUE(PlayUntil(15, [] { return SceneIsLoaded::MainMenu(); }));
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  EXPECT_FALSE(account.GetPlayerId().empty());
  EXPECT_TRUE(SocialServer::Instance().IsAuthenticated());

  // The day's free offer.
  int rewards = 0;
  const int listener = network::Screens::OnItemReward.Add([&](const auto&, int) { ++rewards; });
  SocialServer::Instance().SendRequest(records::BuyDailyGachaRequest("free"));
  EXPECT_TRUE(PlayUntil(5, [&] { return rewards == 1; }));
  network::Screens::OnItemReward.Remove(listener);
  // It is revealed over the menu, and tapped away.
  ASSERT_TRUE(PlayUntil(5, [] { return Node::FindByName("ItemReward/Backdrop") != nullptr; }));
  EXPECT_TRUE(PlayUntil(15, [] {
    const Node* const reward = Node::FindByName("ItemReward/Backdrop");
    if (reward) Tap(*reward);
    return !reward;
  }));

  // The first match begins without a tap.
  ASSERT_TRUE(PlayUntil(20, [] { return SceneIsLoaded::InGame(); }));
  ASSERT_TRUE(PlayUntil(10, [] {
    return gameplay::GameController::Get() && gameplay::GameController::Get()->IsSetUp() &&
           gameplay::GameController::Get()->GetCurrentFrame() > 30;
  }));
}

}  // namespace
}  // namespace nimbrel::vexmoor
