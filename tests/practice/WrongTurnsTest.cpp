#include "config/Config.h"
#include "core/log/Logger.h"
#include "core/net/Certificate.h"
#include "gameplay/GameController.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "platform/device/Files.h"
#include "platform/input/Input.h"
#include "platform/objects/Scene.h"
#include "tests/practice/Mate.h"
#include "tests/practice/OnlineRoad.h"
#include "ui/ModalDialogue.h"

namespace nimbrel::vexmoor {
namespace {

using namespace platform;
using gameplay::GameController;
using model::Storage;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using network::FindingBase;
using network::GameServerModule;
using network::SocialServerModule;
using tests::Mate;
using ui::ModalDialogue;

// How far the player has come when something goes wrong.
enum class Step {
  Start,
  Consent,
  SignIn,
  Configuration,
  Menu,
  Wardrobe,
  Shop,
  Request,
  Search,
  Vote,
  Match,
  Result
};
enum class Event { NoNetwork, WrongCertificate, ServersGone, ShortPause, LongPause, Cancel, Back, Leave };
enum class End { Quit, Menu, Match };

struct Turn {
  Event What;
  End Where;
  std::string Said = "";  // the header of the one dialogue
};

const std::string NoInternet = "SETTINGS/NO_INTERNET_HEADER",
                  NoServers = "SETTINGS/CANNOT_REACH_SERVERS_HEADER",
                  Disconnected = "MISC/DISCONNECTED_LABEL", Timeout = "SHOP/TIMEOUT_PURCHASE_HEADER",
                  Lost = "MISC/FAILED_TO_CONNECT_HEADER";

class WrongTurnsTest : public tests::OnlineRoad {
 protected:
  static constexpr double Limit = 120;  // the longest wait takes a third

  WrongTurnsTest() {
    ShortenWaits();
    core::MakeCertificate(_otherCertificate, Settings.Folder + "/other-key.pem", {"IP:" + Settings.Address});
  }
  // The game as a new process, on a device where it was before or wasn't.
  void Begin(Step step, Event event) {
    Engine::Reset();
    std::filesystem::remove_all(DataFolder);
    IsSilent = false;
    Wire(tests::Wires::Whole);
    if (!House) StartServers();
    StartGame();
    Device::NetworkProbe = nullptr;
    if (event == Event::WrongCertificate) SocialServerModule::TrustedCertificate = _otherCertificate;
    std::string settings = tests::SourceText("data/settings.json");
    for (std::size_t at; (at = settings.find("localhost")) != std::string::npos;)
      settings.replace(at, 9, Settings.Address);
    Provide("settings.json", settings);
    if (step > Step::SignIn) {
      model::PlayerAccount::SetGDPRConsent(true);
      const auto [id, token] = MakeAccount();
      Storage::Instance().PlayerAccount->SetIdentity(id, token);
      Storage::Instance().VexOnboardingState->HasSatNameOnce.Set(true);
    }
    if (step == Step::Configuration) {
      for (const char* path : {"config/awards.json", "config/playerIconConfig.json"})
        Files::Write(path, tests::SourceText("data/" + std::string(path)));
      config::Config::WriteJson({"1"}, config::Config::GetPath(config::ConfigFileLocation::Downloaded,
                                                               config::DownloadedVersion::Path));
    }
    config::Config::ReloadOrFallBack();
    _said.clear();
    _open = 0;
    _nextTap = 0;
  }

  // Not faster than a thumb.
  void TapIfThere(const char* path) {
    const Node* const node = Node::FindByName(path);
    if (!node || !node->IsActive() || Time::RealSinceStart() < _nextTap) return;
    Tap(*node);
    _nextTap = Time::RealSinceStart() + 0.3;
  }
  // What takes a player there from any earlier step.
  void GoOn(Step to) {
    if (to > Step::Consent) TapIfThere("Box/Accept");
    if (SceneIsLoaded::MainMenu() && to > Step::Menu) {
      const Node* const solo = Node::FindByName("Box/Solo");
      TapIfThere(solo && solo->IsActive() ? "Box/Solo"
                 : to == Step::Wardrobe   ? "Safe/Wardrobe"
                 : to == Step::Shop       ? "Safe/Shop"
                                          : "Safe/Play");
    }
    if (to == Step::Result && IsPlaying()) GameController::Get()->ClickedExitButton();
  }
  static bool IsPlaying() {
    const GameController* const match = GameController::Get();
    return match && match->IsSetUp() && match->GetCurrentFrame() > 5;
  }
  bool IsAt(Step step) {
    const FindingBase::FindingGameState search = FindingBase::Instance().GetState();
    switch (step) {
      case Step::Start:
        return true;
      case Step::Consent:
        return SceneIsLoaded::IsLoaded("gdpr");
      case Step::SignIn:
        // The servers take their time.
        IsSilent = true;
        return LoadingSceneHasConsent();
      case Step::Configuration:
        return SceneIsLoaded::IsLoaded("configupdate");
      case Step::Menu:
        return SceneIsLoaded::MainMenu();
      case Step::Wardrobe:
        return SceneIsLoaded::AnyLoaded({"customize", "customizegacha"});
      case Step::Shop:
        return SceneIsLoaded::AnyLoaded({"shop", "shopgacha"});
      case Step::Request:
        IsSilent = SceneIsLoaded::MainMenu();
        return search == FindingBase::FindingGameState::WaitingForServerAddress &&
               SceneIsLoaded::FindingGame();
      case Step::Search:
        return search == FindingBase::FindingGameState::WaitingForLobbyState && SceneIsLoaded::FindingGame();
      case Step::Vote:
        return SceneIsLoaded::IsLoaded("maptips");
      case Step::Match:
        return IsPlaying();
      case Step::Result:
        return SceneIsLoaded::PostGame();
    }
    return false;
  }
  static bool LoadingSceneHasConsent() { return scenes::LoadingScene::HasConsent; }

  void Happen(Event event) {
    IsSilent = false;
    switch (event) {
      case Event::NoNetwork:
        Device::NetworkProbe = [] { return Network::None; };
        Wire(tests::Wires::AllDead);
        return;
      case Event::WrongCertificate:
        return;
      case Event::ServersGone:
        return House.reset();
      case Event::ShortPause:
        return Sleep(std::chrono::seconds(1));
      case Event::LongPause:
        return Sleep(std::chrono::hours(3));
      case Event::Cancel:
        return Tap(*Node::FindByName("Safe/Cancel"));
      case Event::Back:
        Input::Press(Key::Escape);
        return Input::Release(Key::Escape);
      case Event::Leave:
        return;
    }
  }

  void CountDialogues() {
    const auto dialogues = Node::FindComponents<ModalDialogue>();
    if (dialogues.size() > _open)
      _said += dialogues.back()->HeaderText->Owner().Get<Localize>()->Term() + " ";
    _open = dialogues.size();
  }
  // Everything is quiet there, for a second.
  bool IsInMenu() {
    const bool isThere = SceneIsLoaded::MainMenu() && Scene::Loaded().size() == 1 &&
                         !ModalDialogue::DialogueExists() && !GameServerModule::Get() &&
                         FindingBase::Instance().GetState() == FindingBase::FindingGameState::Idle;
    if (!isThere) _quietSince = Time::RealSinceStart();
    return isThere && Time::RealSinceStart() > _quietSince + 1;
  }

  void Take(Step step, const Turn& turn) {
    SCOPED_TRACE(Describe(step, turn));
    Begin(step, turn.What);
    ASSERT_TRUE(PlayUntil(Limit, [&] {
      if (IsAt(step)) return true;
      GoOn(step);
      return false;
    })) << Place();
    Happen(turn.What);
    // What has happened comes before the next touch.
    _nextTap = Time::RealSinceStart() + 0.3;
    Finish(step, turn);
  }
  // The player answers what is said, and goes on.
  void Finish(Step step, const Turn& turn) {
    const int frame = IsPlaying() ? GameController::Get()->GetCurrentFrame() : 0;
    // Whoever is in the menu wants to play, and hears why not.
    bool wantsToPlay = step == Step::Menu || turn.Where == End::Match;
    bool hasRestarted = false;
    _quietSince = Time::RealSinceStart();
    EXPECT_TRUE(PlayUntil(Limit, [&] {
      CountDialogues();
      hasRestarted = hasRestarted || SceneIsLoaded::IsLoaded("softrestart");
      if (Engine::IsQuitting()) return turn.Where == End::Quit;
      if (turn.Where == End::Match && IsPlaying() && GameController::Get()->GetCurrentFrame() > frame + 10)
        return true;
      if (turn.Where == End::Menu && !wantsToPlay && IsInMenu()) return true;
      TapIfThere("Box/Checkmark");
      TapIfThere("Safe/Back");
      TapIfThere("PostGame/Next");
      GoOn(wantsToPlay ? Step::Match : Step::Menu);
      if (!SceneIsLoaded::MainMenu() || ModalDialogue::DialogueExists())
        wantsToPlay = wantsToPlay && turn.Where == End::Match;
      return false;
    })) << Place();
    EXPECT_EQ(hasRestarted, turn.What == Event::LongPause || step == Step::Configuration);
    EXPECT_EQ(_said, turn.Said.empty() ? "" : turn.Said + " ");
    for (const std::string& error : TakeErrors()) EXPECT_TRUE(IsExpected(error)) << error;
  }
  static std::string Describe(Step step, const Turn& turn) {
    constexpr const char* steps[] = {"start", "consent", "sign-in", "configuration", "menu",  "wardrobe",
                                     "shop",  "request", "search",  "vote",          "match", "result"};
    constexpr const char* events[] = {"no network",  "wrong certificate", "servers gone",
                                      "short pause", "long pause",        "cancel",
                                      "back key",    "a mate leaves"};
    return fmt::format("{}: {}", steps[static_cast<int>(step)], events[static_cast<int>(turn.What)]);
  }
  // What tells of a server that isn't there.
  static bool IsExpected(const std::string& line) {
    for (const char* part : {"Connection refused", "Connection closed", "Network error:", "Read timeout",
                             "at unexpected time", "Finding game timed out"}) {
      if (line.find(part) != std::string::npos) return true;
    }
    return false;
  }
  static std::string Place() {
    std::string place;
    for (const auto& scene : Scene::Loaded()) place += scene->Name + " ";
    return place;
  }

  std::string _said;
  std::size_t _open = 0;
  double _quietSince = 0, _nextTap = 0;
  const std::string _otherCertificate = Settings.Folder + "/other.pem";
};

TEST_F(WrongTurnsTest, EndInTheMenuOrBeforeItWithTheGame) {
  using enum Event;
  const std::vector<Turn> newcomer = {{NoNetwork, End::Quit, NoServers},
                                      {WrongCertificate, End::Quit, NoServers},
                                      {ServersGone, End::Quit, NoServers},
                                      {ShortPause, End::Match},
                                      {LongPause, End::Match}};
  const std::vector<Turn> visitor = {
      {NoNetwork, End::Menu}, {ServersGone, End::Menu}, {ShortPause, End::Menu}, {LongPause, End::Menu}};
  const std::vector<Turn> searcher = {{NoNetwork, End::Menu, Lost}, {ServersGone, End::Menu, Lost},
                                      {ShortPause, End::Match},     {LongPause, End::Menu},
                                      {Cancel, End::Menu},          {Back, End::Menu}};
  const std::pair<Step, std::vector<Turn>> turns[] = {
      {Step::Start, {{NoNetwork, End::Quit, NoInternet}, {ServersGone, End::Quit, NoServers}}},
      {Step::Consent, newcomer},
      {Step::SignIn, newcomer},
      {Step::Configuration,
       {{NoNetwork, End::Quit, NoInternet},
        {WrongCertificate, End::Menu},
        {ServersGone, End::Quit, NoServers},
        {ShortPause, End::Menu},
        {LongPause, End::Menu}}},
      {Step::Menu,
       {{NoNetwork, End::Menu, Lost},
        {ServersGone, End::Menu, Disconnected},
        {ShortPause, End::Match},
        {LongPause, End::Match},
        {Back, End::Quit}}},
      {Step::Wardrobe, visitor},
      {Step::Shop, visitor},
      {Step::Request, searcher},
      {Step::Search, searcher},
      {Step::Vote,
       {{NoNetwork, End::Menu, Lost},
        {ServersGone, End::Menu, Lost},
        {ShortPause, End::Match},
        {LongPause, End::Menu}}},
      {Step::Match,
       {{NoNetwork, End::Menu}, {ServersGone, End::Menu}, {ShortPause, End::Match}, {LongPause, End::Menu}}},
      {Step::Result, visitor},
  };
#ifdef __SANITIZE_ADDRESS__
  constexpr std::size_t Stride = 4;  // some will do, where all would take long
#else
  constexpr std::size_t Stride = 1;
#endif
  std::size_t count = 0;
  for (const auto& [step, all] : turns) {
    for (const Turn& turn : all) {
      if (count++ % Stride == 0) Take(step, turn);
    }
  }
}

TEST_F(WrongTurnsTest, AMateWhoLeavesTakesNobodyAlong) {
  network::PartyModule& (*const party)() = network::PartyModule::Instance;
  const std::pair<Step, Turn> turns[] = {{Step::Menu, {Event::Leave, End::Match}},
                                         {Step::Search, {Event::Leave, End::Menu, Timeout}},
                                         {Step::Search, {Event::Cancel, End::Menu, "MISC/CANCEL_LABEL"}},
                                         {Step::Vote, {Event::Leave, End::Match}},
                                         {Step::Match, {Event::Leave, End::Match}},
                                         {Step::Result, {Event::Leave, End::Menu}}};
  for (const auto& one : turns) {
    const Step step = one.first;
    const Turn& turn = one.second;
    SCOPED_TRACE(Describe(step, turn));
    Begin(Step::Menu, turn.What);
    ASSERT_TRUE(PlayUntil(Limit, SceneIsLoaded::MainMenu));
    const auto [id, token] = MakeAccount();
    std::optional<Mate> mate;
    mate.emplace(id, token, Settings.Address, Data);
    mate->SignIn();
    ASSERT_TRUE(PlayUntil(Limit, [&] { return mate->IsSignedIn(); }));
    House->GetAccounts().MakeFriends(Storage::Instance().PlayerAccount->GetPlayerId(), id);
    party().InviteFriend(id);
    ASSERT_TRUE(PlayUntil(Limit, [&] { return party().InParty(); }));
    mate->Join(party().GetParty()->partyId);
    ASSERT_TRUE(PlayUntil(Limit, [&] { return party().GetParty()->Count() == 2; }));
    if (step > Step::Menu) {
      mate->GetReady(party().GetParty()->players.back());
      ASSERT_TRUE(PlayUntil(Limit, [&] { return party().GetParty()->players.back().readyToPlay; }));
      TapIfThere("Safe/Play");
    }
    ASSERT_TRUE(PlayUntil(Limit, [&] {
      mate->Update(step > Step::Search);
      if (step == Step::Result && IsPlaying()) GameController::Get()->ClickedExitButton();
      return step == Step::Search
                 ? FindingBase::Instance().GetState() == FindingBase::FindingGameState::WaitingForPartyMembers
                 : IsAt(step);
    })) << Place();
    turn.What == Event::Cancel ? mate->CancelSearch() : mate.reset();
    Finish(step, turn);
  }
}

}  // namespace
}  // namespace nimbrel::vexmoor
