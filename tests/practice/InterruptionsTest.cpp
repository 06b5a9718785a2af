#include "config/Config.h"
#include "core/log/Logger.h"
#include "gameplay/GameController.h"
#include "gameplay/hud/MatchEnd.h"
#include "model/GameStateData.h"
#include "model/Notifications.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "platform/objects/Scene.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/Ports.h"
#include "records/servers/ShopMessages.h"
#include "scenes/common/Wardrobe.h"
#include "tests/practice/Mate.h"
#include "tests/practice/OnlineRoad.h"
#include "ui/FloatingText.h"
#include "ui/ModalDialogue.h"

namespace nimbrel::vexmoor {
namespace {

using gameplay::GameController;
using model::Storage;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using network::FindingBase;
using network::PartyModule;
using network::SocialServer;
using tests::Mate;

enum class Moment { Menu, Purchase, Reward, Search, Vote, Running, KnockedOut, Out, Result, Party, Choice };
constexpr const char* Moments[] = {"menu",        "purchase", "reward", "search", "vote",  "running",
                                   "knocked out", "out",      "result", "party",  "choice"};
enum class Interruption {
  Short,
  Long,
  Hours,
  NoNetwork,
  OtherNetwork,
  DeadLine,
  DeadWhileAway,
  ServersRestart,
  Killed
};
constexpr const char* Interruptions[] = {"3 s away",
                                         "17 s away",
                                         "hours away",
                                         "20 s without network",
                                         "another network",
                                         "a dead connection",
                                         "connections die in the pocket",
                                         "servers restart",
                                         "killed"};

// Whatever a player is doing, phone, line and servers may fail: nobody gets stuck, loses anything or is told
// what isn't so. One whole game for each moment and interruption. ./check plays a few of them;
// VEXMOOR_INTERRUPTIONS=all plays all, and "purchase" or "17 s away" those.
class Interrupted : public tests::OnlineRoad {
 protected:
  static constexpr int Icon = 2, Hat = 2001, AnimalLevel = 6;

  Interrupted() { ShortenWaits(); }

  // Somebody who has been here for long, on a phone of their own.
  void Begin() {
    Others = nullptr;
    _mate.reset();
    MatesSockets.clear();
    Engine::Reset();
    std::filesystem::remove_all(DataFolder);
    Wire(tests::Wires::Whole);
    IsSilent = false;
    Start();
    std::tie(_id, _token) = MakeAccount([](records::AuthenticationResponse& shown) {
      shown.HardCurrency = 100;
      shown.SoftCurrency = 1000;
      shown.ItemsOwned.push_back(Hat);
    });
    model::PlayerAccount::SetGDPRConsent(true);
    Storage::Instance().PlayerAccount->SetIdentity(_id, _token);
    Storage::Instance().VexOnboardingState->HasSatNameOnce.Set(true);
    ASSERT_TRUE(PlayUntil(60, SceneIsLoaded::MainMenu)) << Place();
    ASSERT_TRUE(PlayUntil(60, [] { return SocialServer::Instance().IsAuthenticated(); }));
  }
  void Start() {
    std::string settings = tests::SourceText("data/settings.json");
    for (std::size_t at; (at = settings.find("localhost")) != std::string::npos;)
      settings.replace(at, 9, Settings.Address);
    Provide("settings.json", settings);
    StartGame();
    Said.clear();
    _open = 0;
    _nextTap = 0;
  }
  records::AuthenticationResponse Kept() { return House->GetAccounts().Get(_id).Shown; }

  // --- what a player does

  void TapIfThere(const char* path) {
    const Node* const node = Node::FindByName(path);
    if (!node || !node->IsActive() || Time::RealSinceStart() < _nextTap) return;
    Tap(*node);
    _nextTap = Time::RealSinceStart() + 0.3;
  }
  static bool IsPlaying() {
    const GameController* const match = GameController::Get();
    return match && match->IsSetUp() && match->GetCurrentFrame() > 5 &&
           network::GameServerModule::Get() != nullptr;
  }
  // Reads what is said, and taps what leads on.
  void GoOn(bool wantsToPlay) {
    const auto dialogues = Node::FindComponents<ui::ModalDialogue>();
    if (dialogues.size() > _open) Said.push_back(dialogues.back()->BodyText->Owner().Get<Localize>()->Term());
    _open = dialogues.size();
    for (const auto* const text : Node::FindComponents<ui::FloatingText>()) {
      const std::string term = text->Text->Owner().Get<Localize>()->Term();
      if (Said.empty() || Said.back() != term) Said.push_back(term);
    }
    for (const char* path : {"Box/Checkmark", "ItemReward/Backdrop", "Podium/Next", "PostGame/Next",
                             "Safe/Back", "Popup/Close", "Spectate/Leave"})
      TapIfThere(path);
    if (!wantsToPlay || !SceneIsLoaded::MainMenu()) return;
    const Node* const solo = Node::FindByName("Box/Solo");
    TapIfThere(solo && solo->IsActive() ? "Box/Solo" : "Safe/Play");
  }

  bool Reach(Moment moment) {
    switch (moment) {
      case Moment::Menu:
        return true;
      case Moment::Choice:
        scenes::Wardrobe::WearItem(Hat);
        SocialServer::Instance().SendChoice(records::SetPlayerIconRequest(Icon));
        Storage::Instance().PlayerAccount->Icon = Icon;
        return true;
      case Moment::Purchase: {
        ChangeScene::LoadScene(ChangeScene::Shop, false);
        if (!PlayUntil(20, [] { return Node::FindByName("Cells/Coins1") != nullptr; })) return false;
        PlayUntil(1, [] { return false; });
        Tap(*Node::FindByName("Cells/Coins1"));
        PlayUntil(1, [] { return false; });
        Tap(*Node::FindByName("Box/Buy"));
        return true;
      }
      case Moment::Reward:
        SocialServer::Instance().SendRequest(records::BuyDailyGachaRequest("free"));
        return PlayUntil(20, [] { return Node::FindByName("ItemReward/Backdrop") != nullptr; });
      case Moment::Party: {
        std::tie(_mateId, _mateToken) = MakeAccount();
        ComeByAnotherNetwork(
            [&]() -> Mate& { return _mate.emplace(_mateId, _mateToken, Settings.Address, Data); });
        _mate->SignIn();
        if (!PlayUntil(20, [&] { return _mate->IsSignedIn(); })) return false;
        House->GetAccounts().MakeFriends(_id, _mateId);
        PartyModule::Instance().InviteFriend(_mateId);
        if (!PlayUntil(20, [] { return PartyModule::Instance().InParty(); })) return false;
        _mate->Join(PartyModule::Instance().GetParty()->partyId);
        if (!PlayUntil(20, [] { return PartyModule::Instance().GetParty()->Count() == 2; })) return false;
        Others = [this] { _mate->Update(true); };
        return true;
      }
      default:
        return PlayUntil(900, [&] {
          if (IsAt(moment)) return true;
          if (SceneIsLoaded::MainMenu()) GoOn(true);
          if (moment == Moment::Result) IsPlaying() ? GameController::Get()->ClickedExitButton() : void();
          return false;
        });
    }
  }
  static bool IsAt(Moment moment) {
    const GameController* const match = GameController::Get();
    const auto isOut = [&] {
      return IsPlaying() && match->GetLocalMainPlayer()->GetCurrentState().Health <= 0;
    };
    switch (moment) {
      case Moment::Search:
        return SceneIsLoaded::FindingGame() &&
               FindingBase::Instance().GetState() == FindingBase::FindingGameState::WaitingForLobbyState;
      case Moment::Vote:
        return SceneIsLoaded::IsLoaded("maptips");
      case Moment::Running:
        return IsPlaying();
      case Moment::KnockedOut:
        return isOut();
      case Moment::Out:
        return isOut() && Node::FindByName("Podium/Next") && Node::FindByName("Podium/Next")->IsActive();
      case Moment::Result:
        return SceneIsLoaded::PostGame();
      default:
        return false;
    }
  }

  void Happen(Interruption what) {
    using namespace std::chrono_literals;
    using tests::Wires;
    switch (what) {
      case Interruption::Short:
        return Sleep(3s);
      case Interruption::Long:
        return Sleep(17s);
      case Interruption::Hours:
        return Sleep(3h);
      case Interruption::NoNetwork:
        Wire(Wires::AllDead);
        PlayUntil(20, [&] {
          GoOn(false);
          return false;
        });
        return Wire(Wires::Whole);
      case Interruption::OtherNetwork:
        return Wire(Wires::OpenOnesCut);
      case Interruption::DeadLine:
        return Wire(Wires::OpenOnesDead);
      case Interruption::DeadWhileAway:
        Wire(Wires::OpenOnesDead);
        return Sleep(60s);
      case Interruption::ServersRestart:
        House.reset();
        PlayUntil(2, [] { return false; });
        return StartServers();
      case Interruption::Killed: {
        const std::string kept = DataFolder + "-kept";
        std::filesystem::copy(DataFolder, kept, std::filesystem::copy_options::recursive);
        Engine::Reset();
        std::filesystem::remove_all(DataFolder);
        std::filesystem::rename(kept, DataFolder);
        Start();
      }
    }
  }

  void Play(Moment moment, Interruption what) {
    SCOPED_TRACE(fmt::format("{}: {}", Moments[int(moment)], Interruptions[int(what)]));
    Begin();
    if (HasFatalFailure()) return;
    ASSERT_TRUE(Reach(moment)) << Place();
    Said.clear();
    Happen(what);
    if (const network::PlayerLobbyState* const own = PartyModule::Instance().GetLocalPlayer()) {
      // Nobody has noticed yet that the line may be dead.
      network::PlayerLobbyState changed = *own;
      changed.avatarLevel = AnimalLevel;
      PartyModule::Instance().SendUpdatePlayerLobbyState(changed);
    }
    // Back to the menu, if this isn't still the match, and everybody agrees.
    const auto isSettled = [&] {
      GoOn(false);
      return SocialServer::Instance().IsAuthenticated() && SceneIsLoaded::MainMenu() &&
             Scene::Loaded().size() == 1 && !ui::ModalDialogue::DialogueExists();
    };
    const bool stays = moment == Moment::Running || moment == Moment::Search || moment == Moment::Vote;
    EXPECT_TRUE(PlayUntil(120, [&] { return (stays && IsPlaying()) || isSettled(); })) << Place();
    if (moment == Moment::Party) {
      EXPECT_EQ(PartyModule::Instance().InParty(), !EndsParties(what));
    }
    if (moment == Moment::Party && PartyModule::Instance().InParty()) {
      // Whoever hears no answer asks again. What is said goes at once, the player's state with the next
      // frame.
      const auto isHeard = [&] {
        return _mate->LastLine == "Still there?" && _mate->LastSeen.avatarLevel == AnimalLevel;
      };
      for (int times = 0; times < 3 && !isHeard(); ++times) {
        PartyModule::Instance().SendChatMessage("Still there?");
        PlayUntil(10, isHeard);
      }
      EXPECT_TRUE(isHeard()) << _mate->LastLine << ", " << _mate->LastSeen.avatarLevel;
      PartyModule::Instance().LeaveParty();
    }
    if (!IsPlaying()) {
      PlayUntil(10, [&] {
        GoOn(false);
        return false;
      });
      ExpectAgreement(moment);
    }
    // And can play on.
    EXPECT_TRUE(PlayUntil(120, [&] {
      GoOn(true);
      return IsPlaying();
    })) << Place();
    for (const std::string& term : Said) EXPECT_TRUE(IsTrue(term, moment, what)) << term;
    for (const std::string& error : TakeErrors()) EXPECT_TRUE(IsExpected(error)) << error;
  }
  void ExpectAgreement(Moment moment) {
    const records::AuthenticationResponse kept = Kept();
    model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
    EXPECT_EQ(account.SoftCurrency, kept.SoftCurrency);
    EXPECT_EQ(account.HardCurrency, kept.HardCurrency);
    EXPECT_EQ(account.ItemsOwned, std::set(kept.ItemsOwned.begin(), kept.ItemsOwned.end()));
    EXPECT_EQ(account.Icon, kept.ActiveIcon);
    EXPECT_EQ(account.GetSelectedOutfit().AvatarComponentList, kept.Outfits.at(0).AvatarComponentList);
    EXPECT_EQ(account.GetTotalProgressionRating(), House->GetAccounts().Get(_id).GetCrowns());
    if (moment != Moment::Choice) return;
    EXPECT_EQ(kept.ActiveIcon, Icon);
    EXPECT_EQ(kept.Outfits.at(0).Hat(), Hat);
  }
  static bool EndsParties(Interruption what) {
    return what == Interruption::Hours || what >= Interruption::ServersRestart;
  }
  static bool IsTrue(const std::string& term, Moment moment, Interruption what) {
    const bool wasInMatch = moment >= Moment::Search && moment <= Moment::Running;
    const bool hadNoLine = what >= Interruption::NoNetwork;
    if (term == "MISC/LOST_MATCH") return wasInMatch;
    if (term == "PARTY/LOST_PARTY") return moment == Moment::Party && EndsParties(what);
    if (term == "SETTINGS/CANNOT_REACH_SERVERS_BODY" || term == "MISC/DISCONNECTED_LABEL") return hadNoLine;
    if (term == "MAIN_MENU/TIMEOUT_FIND_GAME_BODY") return moment == Moment::Search && hadNoLine;
    return false;
  }
  static bool IsExpected(const std::string& line) {
    for (const char* part :
         {"Connection refused", "Connection closed", "Network error:", "Read timeout", "Connection timeout",
          "at unexpected time", "Finding game timed out", "UDP socket: Destination address required"}) {
      if (line.find(part) != std::string::npos) return true;
    }
    return false;
  }
  static std::string Place() {
    std::string place;
    for (const auto& scene : Scene::Loaded()) place += scene->Name + " ";
    for (const auto* label : Node::FindComponents<Label>()) {
      if (label->Owner().IsActive() && !label->Text.empty()) place += "| " + label->Text;
    }
    return place;
  }

  std::string _id, _token, _mateId, _mateToken;
  std::optional<Mate> _mate;
  std::size_t _open = 0;
  double _nextTap = 0;
};

TEST_F(Interrupted, PlayersGoOnAndAreToldTheTruth) {
  const char* const chosen = std::getenv("VEXMOOR_INTERRUPTIONS");
  for (int moment = 0; moment < int(std::size(Moments)); ++moment) {
    for (int what = 0; what < int(std::size(Interruptions)); ++what) {
      const std::string_view names[] = {"all", Moments[moment], Interruptions[what]};
      const bool isChosen = chosen ? std::ranges::find(names, chosen) != std::end(names)
                                   // Each of both at least once.
                                   : what == (moment * 8 + 4) % int(std::size(Interruptions));
      if (isChosen) Play(static_cast<Moment>(moment), static_cast<Interruption>(what));
    }
  }
}

TEST_F(Interrupted, ATappedInviteCountsOnceTheMatchIsLost) {
  Begin();
  ASSERT_TRUE(Reach(Moment::Running)) << Place();
  for (const int seconds : {3, 17}) {
    Sleep(std::chrono::seconds(seconds));
    model::Notifications::ReceiveMessage(
        {true, {{"custom", R"({"m": 18, "p": "ann", "a": "server", "i": "party"})"}}});
    EXPECT_EQ(Storage::Instance().ClickedNotification.has_value(), seconds > 15) << seconds;
  }
}

TEST_F(Interrupted, WhoDropsOutOfATeamMatchComesBackToTheMates) {
  const auto isGathered = [] { return FindingBase::Instance().PlayersFound == 2; };
  const auto hasBegun = [] {
    const auto* const server = network::GameServerModule::Get();
    return server && server->HasGottenStartMessage();
  };
  const auto play = [this](const std::function<bool()>& isThere) {
    return PlayUntil(60, [&] {
      TapIfThere("Safe/Play");
      return isThere();
    });
  };
  const auto getSeed = [] { return Storage::Instance().GameStateData->SessionSeed; };
  // A match in which nobody finds the team at once: two of it stand still.
  constexpr int Seed = 3;
  const auto sleep = [this] { Sleep(std::chrono::seconds(17)); };
  const auto changeNetwork = [this] { Wire(tests::Wires::OpenOnesDead); };
  using Action = std::function<void()>;
  const std::pair<std::function<bool()>, Action> cases[] = {
      {isGathered, sleep}, {isGathered, changeNetwork}, {hasBegun, sleep}, {IsPlaying, sleep}};
  for (const auto& [isThere, dropOut] : cases) {
    Settings.Seed = Seed;
    House.reset();
    StartServers();
    Begin();
    ASSERT_TRUE(Reach(Moment::Party));
    _mate->GetReady(PartyModule::Instance().GetParty()->players.back());
    ASSERT_TRUE(PlayUntil(20, [] { return PartyModule::Instance().GetParty()->players.back().readyToPlay; }));
    ASSERT_TRUE(play(isThere)) << Place();
    dropOut();
    ASSERT_TRUE(PlayUntil(30, [&] {
      GoOn(false);
      return SceneIsLoaded::MainMenu() && Node::FindByName("Safe/Play") != nullptr;
    })) << Place();
    EXPECT_THAT(Said, testing::Each("MISC/LOST_MATCH"));
    EXPECT_EQ(PartyModule::Instance().GetParty()->Count(), 2);
    EXPECT_TRUE(play(IsPlaying)) << Place();
    EXPECT_EQ(getSeed(), Seed);
  }

  // The match is over for the team: "Play" asks for the next one again.
  GameController::Get()->OnServerLost();
  House.reset();
  Settings.Seed = 100;
  StartServers();
  // Who lies knocked out by then sees the result first.
  ASSERT_TRUE(PlayUntil(60, [&] {
    GoOn(false);
    return SceneIsLoaded::MainMenu();
  })) << Place();
  EXPECT_TRUE(PlayUntil(60, [&] {
    GoOn(true);
    return IsPlaying();
  })) << Place();
  EXPECT_NE(getSeed(), Seed);
  TakeErrors();
}

TEST_F(Interrupted, WhoeverPlaysOnAnotherDeviceLeavesThisOneAtOnce) {
  Begin();
  ASSERT_TRUE(Reach(Moment::Running)) << Place();
  servers::UdpHeadlessClient tablet(network::SocialServerModule::Io(), Clock, Data,
                                    servers::HeadlessClient::Settings{.PlayerId = _id, .AuthToken = _token},
                                    core::Endpoint::FromText(Settings.Address, records::Ports::Match));
  Others = [&] { tablet->Update(); };
  EXPECT_TRUE(PlayUntil(5, SceneIsLoaded::MainMenu)) << Place();
  Others = nullptr;
  TakeErrors();
}

}  // namespace
}  // namespace nimbrel::vexmoor
