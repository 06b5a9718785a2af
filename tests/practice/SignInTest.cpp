/*
 * Plays the client from its consent scene against servers, through registration, the shop, a first
 * match, outages, refusals and maintenance. Each test moves the game on with PlayUntil, which is
 * given a limit and a condition, or TapUntil, which names a button to press, and then looks at the
 * loaded scene, the stored account or the social connection. House holds the servers: resetting it
 * takes them away and StartServers brings them back. What a test changes in their accounts reaches
 * the client through a soft restart.
 */
#include "core/net/TcpServer.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/match/ShownMatch.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/VexRequestMaps.h"
#include "records/servers/Ports.h"
#include "records/servers/ShopMessages.h"
#include "services/GameService.h"
#include "tests/practice/OnlineRoad.h"
#include "ui/ModalDialogue.h"
#include "ui/ads/AdInterface.h"

namespace nimbrel::vexmoor {
namespace {

using model::Storage;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using network::SocialServer;
using tests::OnlineRoad;

TEST_F(OnlineRoad, ANewPlayerSignsInShopsAndGetsIntoAMatch) {
  ASSERT_TRUE(PlayUntil(50, [] { return SceneIsLoaded::IsLoaded("gdpr"); }));
  TickFor(0.5);
  EXPECT_TRUE(Storage::Instance().PlayerAccount->GetPlayerId().empty());
  Tap(*Node::FindByName("Box/Accept"));
  ASSERT_TRUE(PlayUntil(150, [] { return SceneIsLoaded::MainMenu(); }));
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  EXPECT_FALSE(account.GetPlayerId().empty());
  EXPECT_TRUE(SocialServer::Instance().IsAuthenticated());
  EXPECT_TRUE(PlayUntil(50, [] { return ui::AdInterface::Instance().IsVideoReady(); }));

  // The day's free offer.
  int rewards = 0;
  const int listener = network::Screens::OnItemReward.Add([&](const auto&, int) { ++rewards; });
  SocialServer::Instance().SendRequest(records::BuyDailyGachaRequest("free"));
  // An ASSERT would leave the test here, with the listener still holding a reference to the dead
  // counter.
  EXPECT_TRUE(PlayUntil(50, [&] { return rewards == 1; }));
  network::Screens::OnItemReward.Remove(listener);

  // The first match begins without a tap, and what was bought waits until it is over.
  ASSERT_TRUE(PlayUntil(200, [] { return SceneIsLoaded::InGame(); }));
  // Match() is asked only once Get() has found a match, and 30 frames more give a waiting reward
  // time to show itself wrongly.
  ASSERT_TRUE(PlayUntil(100, [] {
    return gameplay::ShownMatch::Get() && gameplay::Match().IsSetUp() &&
           gameplay::Match().GetCurrentFrame() > 30;
  }));
  EXPECT_EQ(Node::FindByName("ItemReward/Backdrop"), nullptr);
}

TEST_F(OnlineRoad, ServersThatAreAwayForAMomentKeepNoNewcomerOut) {
  ASSERT_TRUE(PlayUntil(50, [] { return SceneIsLoaded::IsLoaded("gdpr"); }));
  House.reset();
  ASSERT_TRUE(TapUntil("Box/Accept", [] { return !SceneIsLoaded::IsLoaded("gdpr"); }));
  // The condition never holds, so this just lets the whole outage pass.
  PlayUntil(10, [] { return false; });
  StartServers();
  EXPECT_TRUE(PlayUntil(20, [] { return SceneIsLoaded::MainMenu(); }));
  TakeErrors();
}

// It may have made a player already.
TEST_F(OnlineRoad, ARegistrationThatMayHaveArrivedIsNotSentAgain) {
  ASSERT_TRUE(PlayUntil(50, [] { return SceneIsLoaded::IsLoaded("gdpr"); }));
  IsSilent = true;
  Tap(*Node::FindByName("Box/Accept"));
  PlayUntil(2, [] { return false; });
  // The old servers go while the silence still lasts, so that no late answer of theirs can bring
  // an id.
  House.reset();
  StartServers();
  IsSilent = false;
  // An id within this time would mean a second registration, since the new servers do answer.
  EXPECT_FALSE(PlayUntil(10, [] { return !Storage::Instance().PlayerAccount->GetPlayerId().empty(); }));
  TakeErrors();
}

TEST_F(OnlineRoad, CrownsLeadToCoinsAndANewLevel) {
  // Asks Storage anew at each call, so that no reference is kept across the soft restart.
  const auto account = []() -> model::PlayerAccount& { return *Storage::Instance().PlayerAccount; };
  ASSERT_TRUE(TapUntil("Box/Accept", [] { return SceneIsLoaded::MainMenu(); }));
  House->GetAccounts().Change(account().GetPlayerId(), [](servers::Account& one) {
    one.Shown.gamesPlayed = 20;
    one.Shown.progressionPerAnimal[1000] = 8;
  });
  ChangeScene::LoadScene(ChangeScene::softRestart, false);
  ASSERT_TRUE(TapUntil("Safe/Crowns", [] { return SceneIsLoaded::IsLoaded("progression"); }));
  // Copies, because the claim changes the account itself: 50 coins at level 3 must become 150 at
  // level 4.
  const int coins = account().SoftCurrency, level = account().GetLevel();
  ASSERT_TRUE(TapUntil("CanClaim/Claim", [] { return SceneIsLoaded::IsLoaded("levelup"); }));
  EXPECT_EQ(account().SoftCurrency, coins + 100);
  EXPECT_EQ(account().GetLevel(), level + 1);
}

TEST_F(OnlineRoad, AfterHoursAwayTheGameBeginsAnewWithTheSameAccount) {
  ASSERT_TRUE(TapUntil("Box/Accept", [] { return SceneIsLoaded::MainMenu(); }));
  const std::string id = Storage::Instance().PlayerAccount->GetPlayerId();
  // Nobody new: the menu waits.
  House->GetAccounts().Change(id, [](servers::Account& one) { one.Shown.gamesPlayed = 20; });
  ChangeScene::LoadScene(ChangeScene::softRestart, false);
  // The old menu has to go first, or the next wait would be content with it.
  ASSERT_TRUE(PlayUntil(100, [] { return !SceneIsLoaded::MainMenu() && !SceneIsLoaded::FindingGame(); }));
  ASSERT_TRUE(PlayUntil(100, SceneIsLoaded::MainMenu));
  // Gives the long absence something to end; without a party the check for none would prove
  // nothing.
  network::PartyModule::Instance().InviteFriend("nobody");
  ASSERT_TRUE(PlayUntil(100, [] { return network::PartyModule::Instance().InParty(); }));

  Sleep(std::chrono::hours(3));
  EXPECT_TRUE(PlayUntil(100, [] { return !SceneIsLoaded::MainMenu(); }));
  ASSERT_TRUE(PlayUntil(150, SceneIsLoaded::MainMenu));
  TakeErrors();
  EXPECT_TRUE(SocialServer::Instance().IsAuthenticated());
  EXPECT_FALSE(network::PartyModule::Instance().InParty());
  EXPECT_EQ(Storage::Instance().PlayerAccount->GetPlayerId(), id);
}

TEST_F(OnlineRoad, WhoeverIsRefusedBeginsAnew) {
  // Consent and a stored identity make this look like a returning player, but the servers have no
  // account of that id.
  model::PlayerAccount::SetGDPRConsent(true);
  Storage::Instance().PlayerAccount->SetIdentity("gone", "token");
  // Nothing is known of anybody then, so consent is asked for again.
  EXPECT_TRUE(TapUntil("Box/Checkmark", [] { return SceneIsLoaded::IsLoaded("gdpr"); }));
  EXPECT_TRUE(TapUntil("Box/Accept", SceneIsLoaded::MainMenu));
  // The refused id began with g, so this one was newly made.
  EXPECT_THAT(Storage::Instance().PlayerAccount->GetPlayerId(), testing::StartsWith("p"));
}

// Other servers may answer with what nobody knows, or refuse without saying for how long.
TEST_F(OnlineRoad, WhoeverIsKeptOutHearsIt) {
  // The port must be free before the other server can listen on it.
  House.reset();
  core::TcpServer others(network::SocialServerModule::Io(), core::Loggers::NetworkSocial,
                         core::Endpoint::FromText(Settings.Address, records::Ports::Social));
  // The first pair names its type, from which that of the list is deduced; the second can then be
  // bare braces.
  for (const auto& [reply, said] :
       {std::pair<std::string, std::string>(R"({"m":999,"r":0})", "SETTINGS/CANNOT_REACH_SERVERS_BODY"),
        {R"({"m":1,"r":72})", "DELETION/REFUSED"}}) {
    SCOPED_TRACE(reply);
    // Each reply gets a game of its own, or the dialogue of the first would satisfy the wait of
    // the second.
    Engine::Reset();
    StartGame();
    model::PlayerAccount::SetGDPRConsent(true);
    Storage::Instance().PlayerAccount->SetIdentity("ann", "token");
    EXPECT_TRUE(PlayUntil(60, [&, text = reply] {
      // The condition also plays the server: at each check it empties the queue and gives every
      // message the same reply, whatever was asked. Events without a message are only removed.
      while (const auto event = others.RemoveNextEvent()) {
        if (event->Message)
          others.Send(event->Client, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
      }
      return ui::ModalDialogue::DialogueExists();
    }));
    const auto* const dialogue = Node::FindComponent<ui::ModalDialogue>();
    ASSERT_TRUE(dialogue);
    // Compares the key of the text, which is the same in every language.
    EXPECT_EQ(dialogue->BodyText->Owner().Get<Localize>()->Term(), said);
    TakeErrors();
  }
}

TEST_F(OnlineRoad, AfterMaintenanceTheGameComesBackByItself) {
  ASSERT_TRUE(TapUntil("Box/Accept", [] { return SceneIsLoaded::MainMenu(); }));
  // Hands the client a message as if a server had sent it. Doubled braces come out single, so 10
  // gives {"m":63,"r":0,"a":"","b":10}.
  const auto announce = [](int seconds) {
    network::VexRequestMaps::Normal()
        .Parse(fmt::format(R"({{"m":63,"r":0,"a":"","b":{}}})", seconds))
        ->Execute();
  };
  const auto isThere = [] { return SceneIsLoaded::IsLoaded("maintenance"); };
  announce(10);
  ASSERT_TRUE(PlayUntil(5, isThere));
  // It takes longer.
  announce(40);
  // If the first 10 seconds still counted, the scene would leave within these 35. The next wait
  // covers the 5 that remain and the way back, which for a new player may lead straight to a
  // match.
  EXPECT_FALSE(PlayUntil(35, [&] { return !isThere(); }));
  EXPECT_TRUE(PlayUntil(20, [] { return SceneIsLoaded::MainMenu() || SceneIsLoaded::FindingGame(); }));
}

// Neither when it is asked who is there, nor when it shall prove it.
TEST_F(OnlineRoad, APhoneThatNeverAnswersKeepsNobodyOut) {
  // An unknown player leaves SignIn without an answer; a known one gets past it and then waits for
  // credentials that never come.
  struct Phone : services::GamePlatform {
    bool KnowsPlayer = false;
    void SignIn(std::function<void(bool)> done) override {
      if (KnowsPlayer) done(true);
    }
    std::optional<Player> GetLocalPlayer() const override { return Player{"ann", "ann"}; }
    void RequestCredentials(std::function<void(const Credentials&)>) override {}
  };
  struct Silent : services::DependencyCheck {
    void Start(std::function<void(bool)>) override {}
  };
  services::DependencyCheck::Provide(std::make_unique<Silent>());
  model::PlayerAccount::SetGDPRConsent(true);
  for (const bool knowsPlayer : {false, true}) {
    SCOPED_TRACE(knowsPlayer);
    auto phone = std::make_unique<Phone>();
    phone->KnowsPlayer = knowsPlayer;
    services::GamePlatform::Provide(std::move(phone));
    EXPECT_TRUE(TapUntil("Box/No", SceneIsLoaded::MainMenu));
    TakeErrors();
    // Without this the second round would return with the account of the first and might never ask
    // the phone.
    Storage::Instance().PlayerAccount->SetIdentity("", "");
    ChangeScene::LoadScene(ChangeScene::softRestart, false);
    // The next round's wait for the menu must not be met by the one still shown.
    EXPECT_TRUE(PlayUntil(20, [] { return !SceneIsLoaded::MainMenu(); }));
  }
  // Both services were handed over for the whole program, so they are taken back before another
  // test meets their silence.
  services::GamePlatform::Provide(nullptr);
  services::DependencyCheck::Provide(nullptr);
}

}  // namespace
}  // namespace nimbrel::vexmoor
