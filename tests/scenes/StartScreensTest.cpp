#include "gameplay/avatar/MeshToImage.h"
#include "model/GameStateData.h"
#include "navigation/Singularity.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "platform/device/WebView.h"
#include "platform/input/Input.h"
#include "platform/loading/Scenes.h"
#include "records/servers/AccountMessages.h"
#include "scenes/Components.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/menu/MainMenu.h"
#include "scenes/menu/NewsfeedScene.h"
#include "scenes/menu/SupportScene.h"
#include "scenes/social/ReportScene.h"
#include "scenes/startup/ChooseNameScene.h"
#include "scenes/startup/LoadingScene.h"
#include "scenes/startup/SystemScreens.h"
#include "support/Buttons.h"
#include "support/ModelTest.h"
#include "ui/MusicHandler.h"
#include "ui/TextInput.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using navigation::BaseScene;
using platform::Device;
using platform::Engine;
using platform::InputField;
using platform::Node;
using platform::Scenes;
using scenes::ChangeName;
using scenes::NewsfeedScene;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class StartScreensTest : public tests::ModelTest {
 protected:
  StartScreensTest() {
    scenes::RegisterClient();
    Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
    Device::LinkOpener = [this](const std::string& address) { Said.push_back("open " + address); };
  }
  ~StartScreensTest() override {
    platform::WebView::Maker = nullptr;
    // Screens ask the server, and there is none.
    std::erase_if(Errors, [](const std::string& line) { return line.starts_with("NetworkSocial:"); });
  }

  static void Open(const std::string& scene) {
    Scenes::Load("mainmenu", platform::LoadMode::Single);
    Scenes::Load(scene, platform::LoadMode::Additive);
    Engine::Tick(0.01);
    Engine::Tick(0.01);
  }
  template <class Reply>
  static Reply Answer(int error = 0) {
    Reply reply;
    reply.ErrorCode = error;
    return reply;
  }
};

TEST_F(StartScreensTest, AnOldAppLeadsToItsStore) {
  for (const auto kind : {platform::Platform::Android, platform::Platform::IPhone}) {
    Device::Kind = kind;
    scenes::UpdateApp::OpenAppStores();
    EXPECT_THAT(TakeSaid(), ElementsAre(testing::StartsWith("open ")));
  }
}

TEST_F(StartScreensTest, NamesAreJudgedByTheFirstFaultFound) {
  EXPECT_EQ(ChangeName::FindFault("Al", "Ann", true), "NAME/WAIT");
  EXPECT_EQ(ChangeName::FindFault("Al", "Ann", false), "NAME/TOO_SHORT");
  EXPECT_EQ(ChangeName::FindFault(std::string(15, 'a'), "Ann", false), "");
  EXPECT_EQ(ChangeName::FindFault(std::string(16, 'a'), "Ann", false), "NAME/TOO_LONG");
  EXPECT_EQ(ChangeName::FindFault("Ann", "Ann", false), "NAME/SAME");
}

TEST_F(StartScreensTest, TheNameScreenCantBeLeftForThreeSecondsAndClosesWithANewName) {
  Account().HaveFreeNameChange = true;
  Open("choosename");
  auto& screen = *Node::FindComponent<scenes::ChooseNameScene>();
  EXPECT_FALSE(screen.QuitButton->IsActive());
  Engine::Tick(2.5);
  EXPECT_FALSE(screen.Backgroun->CatchesTaps);
  EXPECT_EQ(platform::Input::HitAt({10, 10})->InScene().Name, "choosename") << "not the menu below";
  Engine::Tick(0.6);
  EXPECT_TRUE(screen.QuitButton->IsActive());
  EXPECT_TRUE(screen.Backgroun->CatchesTaps);

  screen.ChangeNameScript->UsernernameInputField->SetText("A b!");
  EXPECT_EQ(screen.ChangeNameScript->UsernernameInputField->Text(), "Ab");
  screen.ChangeNameScript->OnChangeNameButtonPress();
  EXPECT_EQ(screen.ChangeNameScript->ErrorText->Term(), "NAME/TOO_SHORT");
  EXPECT_EQ(screen.ChangeNameScript->InfoText->Owner().Get<platform::Label>()->Text, "");
  screen.ChangeNameScript->UsernernameInputField->SetText("Abel");
  screen.ChangeNameScript->OnChangeNameButtonPress();
  EXPECT_EQ(screen.ChangeNameScript->ErrorText->Term(), "MISC/DISCONNECTED_LABEL");
  BaseScene::Tell(
      Answer<records::ChangeUsernameResponse>(records::SocialServerErrorCodes::ChangeUsernameBanned));
  EXPECT_EQ(screen.ChangeNameScript->ErrorText->Term(), "NAME/INVALID");

  BaseScene::Tell(Answer<records::ChangeUsernameResponse>());
  Engine::Tick(0.01);
  EXPECT_FALSE(Scenes::IsLoaded("choosename"));
  EXPECT_TRUE(Data().VexOnboardingState->HasSatNameOnce.Get());
  EXPECT_THAT(Said, Contains("set_username"));
}

TEST_F(StartScreensTest, WhoeverTypesALetterThatNoNameHasIsTold) {
  Account().HaveFreeNameChange = true;
  for (const auto kind : {platform::Platform::Other, platform::Platform::Android}) {
    Device::Kind = kind;
    Open("choosename");
    Node::Make("keyboard").Add<ui::MobileKeyboardController>();
    ChangeName& window = *Node::FindComponent<scenes::ChooseNameScene>()->ChangeNameScript;
    window.PressedMobileKeyboardInputField();
    const auto type = [&](const std::string& text) {
      if (kind == platform::Platform::Other) {
        window.UsernernameInputField->SetText(text);
      } else {
        platform::ScreenKeyboard::Current()->Text = text;
        Engine::Tick(0.01);
      }
      return window.UsernernameInputField->Text() + " " + window.ErrorText->Term();
    };
    EXPECT_EQ(type("Bj"), "Bj ");
    EXPECT_EQ(type("Bj\u00F6"), "Bj NAME/LETTERS");
    EXPECT_EQ(type("Bjrn"), "Bjrn NAME/LETTERS") << "also for those who look at the keys";
    EXPECT_EQ(type("Bjrn\u00E9"), "Bjrn NAME/LETTERS");
    EXPECT_EQ(type("Bjr"), "Bjr NAME/LETTERS") << "the first one is still lost";
    EXPECT_EQ(type("Bj"), "Bj ");
    EXPECT_EQ(type("Bjorn"), "Bjorn ");
  }
}

TEST_F(StartScreensTest, SupportAsksForACodeOnlyWhenThereIsNone) {
  Open("support");
  auto* screen = Node::FindComponent<scenes::SupportScene>();
  EXPECT_FALSE(tests::IsInteractable(*screen->copyCode));
  auto reply = Answer<records::GetSupportCodeResponse>();
  reply.supportCode = "NEW";
  BaseScene::Tell(reply);
  EXPECT_EQ(screen->supportCodeText->Text, "NEW");
  EXPECT_TRUE(tests::IsInteractable(*screen->copyCode));

  Account().SetSupportCode("KEPT");
  Open("support");
  screen = Node::FindComponent<scenes::SupportScene>();
  EXPECT_TRUE(tests::IsInteractable(*screen->copyCode));
  screen->supportCodeText->Text = "what stands on the screen";
  screen->BUTTON_CopySupportCode();
  EXPECT_EQ(Device::Clipboard(), "KEPT");
}

TEST_F(StartScreensTest, AReportCanBeSentWhileThereAreSomeLeft) {
  scenes::ReportScene::TargetUsername = "Rudi";
  Open("report");
  auto& screen = *Node::FindComponent<scenes::ReportScene>();
  for (const int left : {0, 2}) {
    auto reply = Answer<records::RequestRemainingReportsResponse>();
    reply.CurrentReportStatus.RemainingReports = left;
    BaseScene::Tell(reply);
    EXPECT_EQ(tests::IsInteractable(*screen.AcceptButton), left > 0);
    EXPECT_EQ(screen.WaitForMoreReports->IsActive(), left == 0);
  }
  scenes::ReportScene::TargetPlayerId = "rude";
  EXPECT_THAT(screen.About->Owner().Get<platform::Label>()->Text, HasSubstr("Rudi"));
  tests::Press(*screen.dropdownChoice[1]);
  EXPECT_TRUE(tests::IsSwitchOn(*screen.dropdownChoice[1]));
  EXPECT_FALSE(tests::IsSwitchOn(*screen.dropdownChoice[0]));
  screen.SendReport();
  // Nobody is there to hear it, so the request stands in the log.
  EXPECT_THAT(Errors, Contains(HasSubstr(R"("t":"rude","g":1,"r":101,"a":0)")));
  Engine::Tick(0.01);
  EXPECT_FALSE(Scenes::IsLoaded("report"));
}

TEST_F(StartScreensTest, TheMenuBeginsTheFirstMatchAndAsksForANameAfterIt) {
  Account().HaveFreeNameChange = true;
  for (const int played : {0, 1, model::OnboardingState::GamesOfOnboarding}) {
    SCOPED_TRACE(played);
    int requests = 0;
    scenes::FindingGame::Request = [&](int) { ++requests; };
    Account().GamesPlayed.Set(played);
    Clock.Advance(std::chrono::seconds(5));
    Scenes::Load("mainmenu", platform::LoadMode::Single);
    Engine::Tick(0.01);
    EXPECT_EQ(Node::FindComponent<scenes::MainMenu>()->Content->Alpha, played == 0 ? 0 : 1) << "flashes up";
    TickFor(0.1);
    EXPECT_EQ(requests, played == 0);
    EXPECT_EQ(Scenes::IsLoaded("findinggame"), played == 0);
    EXPECT_EQ(Scenes::IsLoaded("choosename"), played == 1);
  }
  scenes::FindingGame::Request = nullptr;
}

TEST_F(StartScreensTest, WhoeverComesIntoAPartyHasNoModeToChoose) {
  scenes::FindingGame::Request = [](int) {};
  Open("mainmenu");
  auto& menu = *Node::FindComponent<scenes::MainMenu>();
  menu.OnPlayButtonPressed();
  EXPECT_TRUE(menu.ForcedGameModeChoiceContainer->IsActive());
  network::PartyModule::Instance().OnPartyChanged();
  EXPECT_FALSE(menu.ForcedGameModeChoiceContainer->IsActive());
  scenes::FindingGame::Request = nullptr;
}

// And come to rest again, like an animal that is greeted.
TEST_F(StartScreensTest, TheTeamJumpsOnceWhenNearlyAllPlayersHaveCome) {
  Scenes::Load("findinggame", platform::LoadMode::Single);
  network::FindingBase& search = network::FindingBase::Instance();
  search.PlayersWanted = 10;
  TickFor(0.1);
  const platform::Animator& animal =
      *Node::FindByName("Me/Animal")->Get<gameplay::MeshToImage>()->GetAnimator();
  for (const auto& [found, state] : {std::pair(7, "MenuIdle"), {8, "MenuJump"}, {9, "MenuIdle"}}) {
    search.PlayersFound = found;
    TickFor(0.5);
    EXPECT_EQ(animal.StateOf(), state) << found;
    TickFor(1.5);
    EXPECT_EQ(animal.StateOf(), "MenuIdle") << found;
  }
}

// The vote runs already, so it is quick; and neither a newcomer nor who comes back to a match waits at all.
TEST_F(StartScreensTest, TheTeamJumpsOffBehindTheHillBeforeTheVoteOpens) {
  using State = netplay::gameserver::GameStateUpdate::GameState;
  for (const char* scene : {"scenes/maptips.json", "scenes/ingame.json"})
    Provide(scene, R"({"Objects": [{"Name": "Next"}]})");
  const auto find = [](State state, bool isFirstGame) {
    Scenes::Load("findinggame", platform::LoadMode::Single);
    TickFor(0.1);
    netplay::gameserver::LobbyState lobby;
    lobby.isOnboardingGame = isFirstGame;
    lobby.players.push_back({.playerId = "x", .username = "Hazel", .avatar = 1004});
    lobby.players.back().team = network::GameServerModule::Team;
    model::Storage::Instance().GameStateData->LobbyState = lobby;
    network::GameServerMessage message{.type = netplay::gameserver::MessageType::GAME_STATE_CHANGE};
    message.gameStateUpdate = {.state = state};
    Node::FindComponent<scenes::FindingGame>()->GameServerCallback(message);
  };
  find(State::VOTING, false);
  TickFor(1.1);
  const Node* const behind = Node::FindByName("FindingGame/BehindHill");
  ASSERT_NE(behind, nullptr);
  EXPECT_EQ(behind->ChildCount(), 2u) << "the player, and a mate who has only now come";
  TickFor(0.8);
  EXPECT_TRUE(Scenes::IsLoaded("maptips"));
  for (const auto& [state, isFirstGame, scene] :
       {std::tuple(State::VOTING, true, "maptips"), {State::START, false, "ingame"}}) {
    find(state, isFirstGame);
    TickFor(0.1);
    EXPECT_TRUE(Scenes::IsLoaded(scene));
  }
}

TEST_F(StartScreensTest, ATapOnTheNewsComesToNothingWhereThereAreNone) {
  network::Screens::NewsFeedUrl.clear();
  Node::Make("News").Add<scenes::NewsButton>().Open();
  EXPECT_THAT(TakeErrors(), testing::IsEmpty());
  EXPECT_THAT(TakeSaid(), testing::IsEmpty());
}

TEST_F(StartScreensTest, AMatchCanBeginAfterTheDevicesTimeWasSetBack) {
  int requests = 0;
  scenes::FindingGame::Request = [&](int) { ++requests; };
  for (const auto change : {std::chrono::hours(0), std::chrono::hours(-24)}) {
    Clock.Advance(std::chrono::seconds(2));
    Clock.SetDevice(change);
    Scenes::Load("mainmenu", platform::LoadMode::Single);
    TickFor(0.1);
    for (int tap = 0; tap < 2; ++tap) Node::FindComponent<scenes::MainMenu>()->TryConnectGameServerSolo();
  }
  EXPECT_EQ(requests, 2);
  scenes::FindingGame::Request = nullptr;
}

TEST_F(StartScreensTest, ASoftRestartForgetsThePlayerAndLoadsAnew) {
  Provide("scenes/loadingassets.json", R"({"Objects": [{"Name": "Loading"}]})");
  Open("mainmenu");
  Account().SoftCurrency = 7;
  navigation::Singularity::ShutdownRestart();
  TickFor(0.5);
  EXPECT_TRUE(Scenes::IsLoaded("loadingassets"));
  EXPECT_EQ(Account().SoftCurrency, 0);
  EXPECT_EQ(ui::MusicHandler::Get(), nullptr);
  EXPECT_THAT(Said, Contains("softrestart"));
}

// Whoever had their account deleted isn't registered again unasked.
TEST_F(StartScreensTest, AWipedDeviceAsksForConsentAnew) {
  scenes::LoadingScene::HasConsent = true;
  model::Storage::WipeAtNextStart();
  Scenes::Load("loadingassets", platform::LoadMode::Single);
  TickFor(0.2);
  EXPECT_TRUE(Scenes::IsLoaded("gdpr"));
}

TEST_F(StartScreensTest, MaintenanceSaysWhatTheServerSaysOrItsOwn) {
  for (const std::string text : {"", "Until <b>six"}) {
    network::Screens::MaintenanceText = text;
    Open("maintenance");
    const auto& info = *Node::FindComponent<scenes::MaintenanceScene>()->InfoText;
    EXPECT_EQ(info.Text, text.empty() ? platform::Localisation::Translate("MAINTENANCE/BODY") : text);
  }
  network::Screens::MaintenanceText.clear();
}

TEST_F(StartScreensTest, MusicPlaysInMenusAndFallsSilentForMatchesAndVideos) {
  Provide("scenes/ingame.json", R"({"Objects": [{"Name": "Match"}]})");
  Open("mainmenu");
  const auto& source = *ui::MusicHandler::Get()->audioSource;
  const float full = source.Volume;
  EXPECT_FALSE(source.Mute);
  Scenes::Load("ingame", platform::LoadMode::Single);
  TickFor(0.25);
  EXPECT_GT(source.Volume, 0);
  EXPECT_LT(source.Volume, full);
  TickFor(0.5);
  EXPECT_TRUE(source.Mute);
  Open("mainmenu");
  TickFor(1.1);
  EXPECT_FALSE(source.Mute);
  EXPECT_EQ(source.Volume, full);
  ui::MusicHandler::OnStartVideoAd();
  TickFor(0.6);
  EXPECT_TRUE(source.Mute);
  ui::MusicHandler::OnFinishedVideoAd();
  EXPECT_FALSE(source.Mute);
}

TEST_F(StartScreensTest, NewsStayInTheGameAndOtherPagesOpenOutside) {
  config::AppSettings settings;
  settings.NewsHost = "game.example/news";
  settings.MobileSitePrefix = "https://m.";
  settings.DesktopSitePrefix = "https://www.";
  for (const char* address :
       {"https://game.example/news", "http://game.example/news/1", "https://game.example/news?a=1"})
    EXPECT_TRUE(NewsfeedScene::IsOnNewsSite(address, settings)) << address;
  for (const char* address :
       {"https://game.example/newsletter", "https://game.example.evil/news", "game.example/news", ""})
    EXPECT_FALSE(NewsfeedScene::IsOnNewsSite(address, settings)) << address;
  EXPECT_EQ(NewsfeedScene::ToDesktopSite("https://m.videos.example/1", settings),
            "https://www.videos.example/1");
  EXPECT_EQ(NewsfeedScene::ToDesktopSite("https://videos.example/1", settings), "https://videos.example/1");
  EXPECT_EQ(NewsfeedScene::GetMargins(667), (NewsfeedScene::Margins{113, 56, 113, 18}));

  struct Page : platform::WebView {
    std::vector<std::string>& Said;
    explicit Page(std::vector<std::string>& said) : Said(said) {}
    void Load(const std::string& address) override { Said.push_back("load " + address); }
    void SetMargins(int, int, int, int) override {}
    void SetVisible(bool) override { Said.push_back("visible"); }
    bool CanGoBack() const override { return true; }
    void GoBack() override { Said.push_back("back"); }
  };
  platform::WebView::Listeners browser;
  platform::WebView::Maker = [&](platform::WebView::Listeners listeners) {
    browser = std::move(listeners);
    return std::make_unique<Page>(Said);
  };
  network::Screens::NewsFeedUrl = "https://vexmoor.example/news/to day";
  Open("news");
  TakeSaid();
  browser.OnLoaded("https://vexmoor.example/news");
  browser.OnLoaded("https://m.videos.example/1");
  browser.OnLoaded("https://m.videos.example/2");  // on the way back
  browser.OnMessage("https://vexmoor.example/news/2");
  browser.OnMessage("https://friends.example");
  EXPECT_THAT(TakeSaid(), ElementsAre("visible", "back", "open https://www.videos.example/1",
                                      "open https://friends.example"));
}

}  // namespace
