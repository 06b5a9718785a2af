#include "navigation/ChangeScene.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "platform/audio/Audio.h"
#include "platform/input/Input.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loading/Scenes.h"
#include "records/servers/AccountMessages.h"
#include "scenes/Components.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/matchflow/RateTheGameOverlay.h"
#include "scenes/menu/AndroidBackButton.h"
#include "scenes/menu/LinkDevice.h"
#include "scenes/menu/SettingsGeneral.h"
#include "services/GameService.h"
#include "support/Buttons.h"
#include "support/ModelTest.h"
#include "ui/ChangeSceneButton.h"
#include "ui/ForceClickOverlay.h"
#include "ui/ModalDialogue.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using navigation::ChangeScene;
using platform::Device;
using platform::Engine;
using platform::Localisation;
using platform::Node;
using platform::Scenes;
using scenes::LinkDevice;
using scenes::SettingsGeneral;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class SettingsTest : public tests::ModelTest {
 protected:
  SettingsTest() {
    scenes::RegisterClient();
    Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
    Device::LinkOpener = [this](const std::string& address) { Said.push_back("open " + address); };
    network::Screens::ShowDialogue = nullptr;
    Scenes::Load("mainmenu", platform::LoadMode::Single);
    TickFor(0.1);
    // The menu keeps a way to the servers, and there are none that could refuse.
    network::SocialServer::Instance().SetHTTPComponentReference(nullptr);
  }
  ~SettingsTest() override {
    Engine::Reset();
    // Screens ask the server, and there is none.
    std::erase_if(Errors, [](const std::string& line) {
      return line.starts_with("NetworkSocial:") || line.starts_with("GameServices:");
    });
  }

  static SettingsGeneral& OpenSettings() {
    ChangeScene::LoadScene(ChangeScene::Settings, true, true);
    TickFor(0.1);
    return *Node::FindComponent<SettingsGeneral>();
  }
  static void Press(const std::string& button) { tests::Press(*tests::ButtonOf(*Node::FindByName(button))); }
  // Nobody is there to hear requests, so they stand in the log.
  std::vector<std::string> TakeRequests() {
    std::vector<std::string> requests;
    for (const std::string& line : TakeErrors())
      if (const auto at = line.find('{'); at != line.npos) requests.push_back(line.substr(at));
    return requests;
  }
  // The term of the dialogue that is open, which is closed.
  static std::string TakeDialogue() {
    auto* const dialogue = Node::FindComponent<ui::ModalDialogue>();
    if (!dialogue) return "";
    const std::string term = dialogue->BodyText->Owner().Get<platform::Localize>()->Term();
    ui::ModalDialogue::DestroyDialogueInstance();
    TickFor(0.1);
    return term;
  }
};

TEST_F(SettingsTest, SwitchesCountAtOnceAndStayAndTheServerHearsOfSomeWhenThePageCloses) {
  const struct {
    const char* Button;
    std::string Request;
  } cases[] = {{"Rows/Quests", ""},
               {"Rows/Chat", ""},
               {"Rows/FriendRequests", R"("sa":1,"sb":0,"sc":1,"sd":1)"},
               {"Rows/GameInvites", R"("sa":0,"sb":0,"sc":1,"sd":1)"},
               {"Rows/Sound", ""}};
  for (const auto& [button, request] : cases) {
    SCOPED_TRACE(button);
    OpenSettings();
    TakeErrors();
    Press(button);
    EXPECT_FALSE(tests::IsSwitchOn(*tests::ButtonOf(*Node::FindByName(button))));
    ChangeScene::UnloadScene(ChangeScene::Settings);
    TickFor(0.1);
    const auto requests = TakeRequests();
    EXPECT_EQ(requests.size(), request.empty() ? 0u : 1u);
    for (const std::string& one : requests) EXPECT_THAT(one, HasSubstr(request));
  }
  EXPECT_EQ(platform::Audio::Volume, 0);
  platform::Audio::Volume = 1;
  Restart();
  const SettingsGeneral& page = OpenSettings();
  EXPECT_EQ(platform::Audio::Volume, 0);
  for (const auto& one : {page.soundAndMusic, page.FriendRequest, page.GameInvite, page.Quests, page.Chat})
    EXPECT_FALSE(tests::IsSwitchOn(*one));

  // The second page has some of them too.
  Press("Rows/MoreNotices");
  Press("Rows/Requests");
  const auto& reminders = *tests::ButtonOf(*Node::FindByName("Rows/Timers"));
  Press("Rows/General");
  EXPECT_FALSE(tests::IsSwitchOn(reminders)) << "they are among the news";
  Press("Rows/Timers");
  EXPECT_TRUE(tests::IsSwitchOn(reminders) &&
              tests::IsSwitchOn(*tests::ButtonOf(*Node::FindByName("Rows/General"))));
  Press("Notices/Box/Close");
  EXPECT_TRUE(tests::IsSwitchOn(*page.FriendRequest));
}

TEST_F(SettingsTest, LanguagesGoAroundAndStay) {
  OpenSettings();
  TakeErrors();
  const auto& title = *Node::FindByName("Box/Header")->Get<platform::Label>();
  const std::string english = title.Text;
  Press("Language/Next");
  EXPECT_EQ(Localisation::CurrentLanguage(), "Arabic");
  EXPECT_NE(title.Text, english);
  Press("Language/Next");
  EXPECT_EQ(title.Text, english);
  Press("Language/Previous");
  ChangeScene::UnloadScene(ChangeScene::Settings);
  TickFor(0.1);
  EXPECT_THAT(TakeRequests(), ElementsAre(HasSubstr("Arabic")));
  Engine::Reset();
  platform::Resources::SetFolder(tests::SourcePath("data"));
  EXPECT_EQ(Localisation::CurrentLanguage(), "Arabic");
}

TEST_F(SettingsTest, ADeletionThatNobodyHearsOfStaysOpen) {
  SettingsGeneral& page = OpenSettings();
  page.BUTTON_DeleteAccount();
  for (const bool isConnected : {false, true}) {
    TakeErrors();
    if (isConnected) network::SocialServer::Instance().SetAuthenticated();
    page.ConfirmDeleteAccount();
    EXPECT_EQ(page.confirmDeleteAccountBubble->IsActive(), !isConnected);
    EXPECT_EQ(TakeRequests().size(), isConnected ? 1u : 0u);
  }
  network::SocialServer::Instance().Reset();
}

TEST_F(SettingsTest, ANameCanBeChangedOnce) {
  Account().HaveFreeNameChange = true;
  SettingsGeneral& page = OpenSettings();
  page.ChangeName();
  EXPECT_TRUE(page.ChangeNamePopup->UsernernameInputField->Interactable);
  EXPECT_EQ(page.ChangeNamePopup->InfoText->Term(), "NAME/ONCE") << "before it is too late";
  Account().SetUsername("Bramble");
  navigation::BaseScene::Tell(records::ChangeUsernameResponse());
  EXPECT_FALSE(page.ChangeNamePopup->Owner().IsActive());
  EXPECT_EQ(page.PlayerName->Text, "Bramble");
  page.ChangeName();
  EXPECT_FALSE(page.ChangeNamePopup->UsernernameInputField->Interactable);
}

TEST_F(SettingsTest, TheBackKeyTakesAwayWhatLiesOnTopAndThenLeadsOut) {
  Node& globals = Node::Make("Globals");
  globals.KeepAlive();
  globals.Add<scenes::AndroidBackButton>();
  const auto press = [] {
    platform::Input::Press(platform::Key::Escape);
    platform::Input::Release(platform::Key::Escape);
    TickFor(0.1);
  };
  OpenSettings();
  ui::ModalDialogue::Create("A", "B", nullptr, nullptr, Say("cancelled"));
  ui::ForceClickOverlay::CreateOverlay({});
  press();
  EXPECT_TRUE(ui::ModalDialogue::DialogueExists());
  ui::ForceClickOverlay::ForceCloseOverlay();
  TickFor(0.1);
  press();
  EXPECT_THAT(TakeSaid(), Contains("cancelled"));
  EXPECT_TRUE(Scenes::IsLoaded("settings"));
  press();
  EXPECT_FALSE(Scenes::IsLoaded("settings"));

  // What lies over an overlay goes first.
  using navigation::ChangeScene;
  ChangeScene::LoadScene(ChangeScene::Social, true, true);
  TickFor(0.1);
  ChangeScene::LoadScene(ChangeScene::Report, true);
  TickFor(0.1);
  for (const bool isSocialThere : {true, false}) {
    press();
    EXPECT_FALSE(Scenes::IsLoaded("report"));
    EXPECT_EQ(Scenes::IsLoaded("social"), isSocialThere);
  }
  ChangeScene::LoadScene(ChangeScene::ChooseName, true);
  TickFor(0.1);
  press();
  EXPECT_FALSE(Engine::IsQuitting()) << "a window that can't be closed yet";
  TickFor(3);
  press();
  EXPECT_FALSE(Scenes::IsLoaded("choosename"));

  // It can be opened again, after whatever has happened to it.
  OpenSettings();
  Scenes::Load("mainmenu", platform::LoadMode::Single);
  TickFor(0.1);
  OpenSettings();
  press();
  EXPECT_FALSE(Scenes::IsLoaded("settings"));

  Provide("scenes/ingame.json", R"({"Objects": []})");
  for (const char* scene : {"ingame", "findinggame", "quests", "shop", "postgame"}) {
    Scenes::Load(scene, platform::LoadMode::Single);
    TickFor(0.1);
    press();
    EXPECT_EQ(Scenes::IsLoaded("mainmenu"), std::string(scene) != "ingame") << scene;
  }
  Node& video = platform::SceneFiles::Template("Prefab/UI/AdOverlay")->Copy();
  TickFor(0.1);
  press();
  EXPECT_FALSE(Engine::IsQuitting()) << "a video is on its way";
  video.Destroy();
  press();
  EXPECT_TRUE(Engine::IsQuitting());
}

TEST_F(SettingsTest, OnlyAnAccountOfOnePhonesServiceCanMoveToAnother) {
  using platform::Platform;
  const struct {
    Platform Kind;
    bool IsGoogle, IsApple;
    const char* Refusal;
  } cases[] = {{Platform::Android, true, false, ""},
               {Platform::IPhone, false, true, ""},
               {Platform::Android, false, true, "SETTINGS/SIGN_IN_WITH_SERVICE_FIRST_BODY"},
               {Platform::Android, true, true, "SETTINGS/ALREADY_LINKED_BODY"},
               {Platform::Other, true, false, services::GameService::OnlyOnPhones}};
  for (const auto& [kind, isGoogle, isApple, refusal] : cases) {
    Device::Kind = kind;
    Account().SetBackEndGoogleId = isGoogle;
    Account().SetBackEndAppleId = isApple;
    OpenSettings().OpenLinkDevice();
    TickFor(0.1);
    LinkDevice* const page = Node::FindComponent<LinkDevice>();
    EXPECT_EQ(page != nullptr, *refusal == 0);
    EXPECT_EQ(TakeDialogue(), refusal);
    if (page) page->Close();
    TickFor(0.1);
  }
  Device::Kind = Device::OwnKind;
}

TEST_F(SettingsTest, TheCodeForAnotherPhoneRunsOut) {
  Device::Kind = platform::Platform::Android;
  Account().SetBackEndGoogleId = true;
  OpenSettings().OpenLinkDevice();
  TickFor(0.1);
  LinkDevice& page = *Node::FindComponent<LinkDevice>();
  page.ThisIsTheOldDevice();
  EXPECT_TRUE(page.LinkApple->IsActive());
  page.GetCode();
  auto& server = network::SocialServer::Instance();
  server.FireTestResponse(R"({"m":33,"r":0,"a":"short","b":120})");
  EXPECT_EQ(page.CodeLabel->Text, "");
  server.FireTestResponse(R"({"m":33,"r":0,"a":"0123456789ab","b":120})");
  EXPECT_EQ(page.CodeLabel->Text, "0123 4567 89ab");
  const auto& time = *page.TimeRemaining;
  EXPECT_EQ(*time.GetParameterValue("MINUTES") + ":" + *time.GetParameterValue("SECONDS"), "2:0");
  TickFor(60.5);
  EXPECT_EQ(*time.GetParameterValue("MINUTES") + ":" + *time.GetParameterValue("SECONDS"), "0:59");
  TickFor(60);
  EXPECT_EQ(Node::FindComponent<LinkDevice>(), nullptr);
  EXPECT_EQ(TakeDialogue(), "SETTINGS/TIMES_UP_TRY_AGAIN_BODY");
  EXPECT_TRUE(Scenes::IsLoaded("settings"));
  Device::Kind = Device::OwnKind;
}

// A phone whose player signs in, is refused, or is somebody else.
struct Phone : services::GamePlatform {
  static inline bool CanSignIn;
  static inline std::string Player;
  void SignIn(std::function<void(bool)> done) override { done(CanSignIn); }
  std::optional<GamePlatform::Player> GetLocalPlayer() const override {
    return GamePlatform::Player{Player, Player};
  }
  void RequestCredentials(std::function<void(const Credentials&)> done) override { done({"code", {}}); }
  void ShowAchievements() override { ++TimesShown; }
  int TimesShown = 0;
};

TEST_F(SettingsTest, TheGameServiceSignsInAndOut) {
  Device::Kind = platform::Platform::Android;
  auto provided = std::make_unique<Phone>();
  const Phone& phone = *provided;
  services::GamePlatform::Provide(std::move(provided));
  services::GameService& service = services::GameService::Instance();
  SettingsGeneral& page = OpenSettings();
  const auto press = [&](bool canSignIn, const char* player) {
    Phone::CanSignIn = canSignIn;
    Phone::Player = player;
    page.ConnectGameCenter();
    TickFor(0.2);
    return page.GamecenterButtonText->Term();
  };
  EXPECT_EQ(press(false, "ann"), "SETTINGS/DISCONNECTED_LABEL");
  EXPECT_EQ(TakeDialogue(), "SETTINGS/GOOGLE_PLAY_GAMES_ERROR_BODY");
  EXPECT_EQ(press(true, "ann"), "SETTINGS/CONNECTED_LABEL");
  EXPECT_TRUE(Account().SetBackEndGoogleId);
  EXPECT_EQ(press(true, "ann"), "SETTINGS/DISCONNECTED_LABEL");
  // Somebody else has signed in on the phone: whoever presses the button wants to be linked.
  service.SetStoredBackEndPlayerId("ann");
  service.Authenticate(nullptr, nullptr);
  EXPECT_EQ(press(true, "bob"), "SETTINGS/CONNECTED_LABEL");
  // Whoever wants to see the achievements signs in first.
  service.SetStoredBackEndPlayerId("bob");
  Phone::CanSignIn = false;
  service.Authenticate(nullptr, nullptr);
  auto& achievements = Node::Make("Achievements").Add<ui::ChangeSceneButton>();
  for (const bool canSignIn : {false, true}) {
    TickFor(0.2);
    Phone::CanSignIn = canSignIn;
    achievements.OpenNativeAchievementsOverlay();
  }
  TickFor(0.2);
  EXPECT_EQ(TakeDialogue(), "SETTINGS/GOOGLE_PLAY_GAMES_ERROR_BODY");
  EXPECT_EQ(phone.TimesShown, 1);
  EXPECT_TRUE(Account().UserTemporaryPaused()) << "connections stay while the phone's list is open";
  service.Logout();
  services::GamePlatform::Provide(nullptr);
  Device::Kind = Device::OwnKind;
}

TEST_F(SettingsTest, RatingIsAskedForAgainOnlyAfterLater) {
  const struct {
    void (scenes::RateTheGameOverlay::*Answer)();
    const char* Event;
    const char* Request;
    bool AsksAgain;
  } cases[] = {{&scenes::RateTheGameOverlay::RateLater, "rate_app didPressYes=0", "", true},
               {&scenes::RateTheGameOverlay::RateNever, "rate_app didPressYes=0", R"("a":2)", false},
               {&scenes::RateTheGameOverlay::RateNow, "rate_app didPressYes=1", R"("a":1)", false}};
  for (const auto& [answer, event, request, asksAgain] : cases) {
    Account().PromptRateApp = true;
    scenes::RateTheGameOverlay::ShowRateAppPrompt();
    TickFor(0.1);
    TakeErrors();
    TakeSaid();
    (Node::FindComponent<scenes::RateTheGameOverlay>()->*answer)();
    EXPECT_THAT(TakeSaid(), Contains(event));
    const auto requests = TakeRequests();
    if (*request) {
      EXPECT_THAT(requests, ElementsAre(HasSubstr(request)));
    } else {
      EXPECT_THAT(requests, IsEmpty());
    }
    TickFor(0.1);
    EXPECT_FALSE(Scenes::IsLoaded("ratetheapp"));
    EXPECT_FALSE(Account().ShowRateApp());
    Clock.Advance(std::chrono::hours(49));
    EXPECT_EQ(Account().ShowRateApp(), asksAgain);
  }
}

}  // namespace
