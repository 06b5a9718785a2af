#include <cstdlib>

#include "core/json/JsonForm.h"
#include "core/net/TcpServer.h"
#include "model/GameStateData.h"
#include "model/Notifications.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/GameServerModule.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SignIn.h"
#include "network/SocialServer.h"
#include "platform/device/Device.h"
#include "platform/loading/SceneFiles.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "records/servers/Ports.h"
#include "scenes/menu/LinkDevice.h"
#include "scenes/menu/SettingsGeneral.h"
#include "support/TestRules.h"
#include "tests/practice/Mate.h"
#include "tests/practice/OnlineRoad.h"

namespace nimbrel::vexmoor {
namespace {

using model::Storage;
using navigation::ChangeScene;
using network::FindingBase;
using network::PartyModule;
using network::SocialServer;
using network::SocialServerModule;
using testing::HasSubstr;
using tests::Mate;
using Normal = records::VexRequestTypes::Normal;

// The game's connections against the real servers, without a screen.
class OnlineTest : public tests::OnlineRoad {
 protected:
  OnlineTest() {
    if (House) {
      House.reset();
      Data.Rules = tests::TestRules([](vexmoorcore::VornConfig& rules) {
        for (auto& level : rules.Levels) level.GameMode = vexmoorcore::VornConfig::GameModeVornTeam;
        rules.MatchmakingTime = rules.VotingTime = rules.ResolveVotingTime = 2000;
      });
      StartServers();
    }
    Engine::Reset();
    StartGame([] {});
    network::Screens::ShowDialogue = [this](const network::Dialogue& one) { Said.push_back(one.BodyTerm); };
    for (const char* scene : {"mainmenu", "findinggame"})
      Provide("scenes/" + std::string(scene) + ".json", R"({"Objects": []})");
  }

  template <class Done>
  bool PlayUntil(const Done& isDone, double seconds = 100) {
    if (!_isAsleep) return OnlineRoad::PlayUntil(seconds, isDone);
    for (const double frame = std::chrono::duration<double>(Frame).count(); seconds > 0; seconds -= frame) {
      if (isDone()) return true;
      Serve(Frame);
    }
    return false;
  }
  // As a phone does it: no frame comes while the app is away.
  void Sleep(bool isAsleep) {
    _isAsleep = isAsleep;
    Engine::Pause(isAsleep);
  }
  bool SignIn() {
    network::SignIn signIn;
    signIn.Start();
    return PlayUntil([&] { return signIn.Update(std::chrono::duration<float>(Frame).count()); });
  }
  static bool IsSignedIn() { return SocialServer::Instance().IsAuthenticated(); }

  // Somebody else is here, too.
  Mate& Meet() {
    const auto [id, token] = MakeAccount();
    Mate& mate = _mate.emplace(id, token, Settings.Address, Data);
    mate.SignIn();
    Await(Normal::Autentication);
    return mate;
  }
  // Into a party that the mate makes for it.
  void BeInvited() {
    _mate->Ask(core::Request(Normal::RequestPartyServer));
    Await(Normal::RequestPartyServer);
    _mate->Join("");
    ASSERT_TRUE(PlayUntil([&] {
      _mate->Update(false);
      return !_mate->PartyId.empty();
    }));
    _mate->Ask(records::InviteFriendToPartyRequest(Storage::Instance().PlayerAccount->GetPlayerId(),
                                                   Settings.Address, _mate->PartyId));
    Await(Normal::InviteFriendToParty);
  }
  // What the mate hears from the server.
  std::string Await(Normal type) {
    std::string text;
    EXPECT_TRUE(PlayUntil([&] { return !(text = _mate->Hear(type)).empty(); })) << static_cast<int>(type);
    return text;
  }

 private:
  std::optional<Mate> _mate;
  bool _isAsleep = false;
};

TEST_F(OnlineTest, FriendsFormAPartyAndItsLeaderIsLetIntoAMatch) {
  ASSERT_TRUE(SignIn());
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  EXPECT_EQ(account.GetQuests().size(), 5u);

  Mate& bob = Meet();
  bob.Ask(records::FriendRequest(account.GetPlayerId()));
  const auto& friends = *Storage::Instance().FriendsState;
  ASSERT_TRUE(PlayUntil([&] { return !friends.FriendRequestsFromAuthentication.empty(); }));
  EXPECT_EQ(friends.FriendRequestsFromAuthentication[0]->State, records::PlayerState::Online);
  SocialServer::Instance().SendRequest(records::AcceptFriendInviteRequest(bob.GetId()));
  Await(Normal::ReceiveAcceptedFriend);
  ASSERT_TRUE(SocialServer::Instance().IsConnected());

  PartyModule& party = PartyModule::Instance();
  party.InviteFriend(bob.GetId());
  EXPECT_TRUE(party.HasPlayerPendingInvite(bob.GetId()));
  records::PartyInvite invite;
  describe::ReadJson(describe::ParseJson(Await(Normal::ReceivePartyInvite)), invite);
  EXPECT_TRUE(party.IsPartyLeader());
  EXPECT_EQ(invite.partyId, party.GetParty()->partyId);
  // Both had the same idea. Accepted now, his would end the party that they share.
  Storage::Instance().FriendsState->AddPartyInvite({bob.GetId(), "Bob", Settings.Address, "his"});
  bob.Join(invite.partyId);
  ASSERT_TRUE(PlayUntil([&] { return party.GetParty()->Count() == 2; }));
  EXPECT_FALSE(party.HasPlayerPendingInvite(bob.GetId()));
  EXPECT_FALSE(friends.HasGameInviteFrom(bob.GetId()));

  // What matches and quests bring, mates see.
  account.SetLevel(9, false);
  account.SetProgressionRating(1001, 70);
  account.Icon = 3;
  EXPECT_TRUE(PlayUntil([&] {
    bob.Update(false);
    const network::PlayerLobbyState& seen = bob.LastSeen;
    return seen.level == 9 && seen.progressionRating == 70 && seen.icon == 3;
  }));

  // Both are ready: the leader's game finds a server and tells the others.
  const auto getReady = [&] {
    navigation::ChangeScene::LoadMainMenu();
    PlayUntil([] { return navigation::SceneIsLoaded::MainMenu(); });
    party.GetReady();
  };
  getReady();
  bob.GetReady(party.GetParty()->players.back());
  const auto isTold = [&] {
    bob.Update(false);
    return std::exchange(bob.IsCalled, false);
  };
  ASSERT_TRUE(PlayUntil(isTold));
  EXPECT_EQ(FindingBase::Instance().GetState(), FindingBase::FindingGameState::WaitingForPartyMembers);
  EXPECT_TRUE(party.GetLocalPlayer()->readyToPlay)
      << "the menu would offer \"Ready!\" until the screen changes";
  EXPECT_TRUE(PlayUntil([] { return FindingBase::Instance().PlayersFound == 1; }));
  EXPECT_EQ(FindingBase::Instance().PlayersWanted, 12) << "of a team match";

  // Bob never comes.
  ASSERT_TRUE(PlayUntil([&] { return !Said.empty(); }));
  EXPECT_EQ(TakeSaid(), std::vector<std::string>{"PARTY/SOMEONE_FAILED_CONNECT_BODY"});
  EXPECT_EQ(FindingBase::Instance().GetState(), FindingBase::FindingGameState::Idle);

  // He still says that he is ready. Once the player is so too, both try again.
  EXPECT_FALSE(party.GetLocalPlayer()->readyToPlay);
  getReady();
  // Nobody waits for a friend who comes just then and isn't called.
  using State = FindingBase::FindingGameState;
  ASSERT_TRUE(PlayUntil([] { return FindingBase::Instance().GetState() == State::WaitingForServerAddress; }));
  network::PartyServerMessage joined;
  joined.playerJoinedMessage = {.state = network::PlayerLobbyState{.playerId = "eve"}};
  party.FireTestMessage(joined);
  EXPECT_TRUE(PlayUntil(isTold));
  EXPECT_EQ(Storage::Instance().GameStateData->GameServerTarget->PartyRequest->partySize, 2);

  // Bob gives up while the player looks away. The match's server knows the player, so nobody waited in vain.
  Clock.Advance(std::chrono::seconds(6));
  network::PartyServerMessage cancelled;
  cancelled.setPregameStateMessage = {.pregameState = Mate::PregameState::CANCEL};
  party.FireTestMessage(cancelled);
  EXPECT_EQ(TakeSaid(), std::vector<std::string>{"PARTY/SOMEONE_CANCELLED_BODY"});
  // Called to a server that never answers, they had.
  network::PartyServerMessage called;
  called.gameServerAddress = {.address = "127.0.0.9", .port = 1, .partyId = party.GetParty()->partyId};
  party.FireTestMessage(called);
  ASSERT_TRUE(PlayUntil([] { return FindingBase::Instance().GetState() == State::ConnectingToGameServer; }));
  Clock.Advance(std::chrono::seconds(6));
  party.FireTestMessage(cancelled);
  EXPECT_EQ(TakeSaid(), std::vector<std::string>{"PARTY/WAITED_FOR_YOU_BODY"});
  Errors.clear();  // nobody is there
  // Who plays alone then needs nobody's word.
  FindingBase::Instance().StartConnectToGameServer(records::GetGameServerRequest(0));
  network::PartyServerMessage notReady;
  notReady.updatePlayerLobbyState = {.lobbyState = network::PlayerLobbyState{.playerId = bob.GetId()}};
  party.FireTestMessage(notReady);
  EXPECT_EQ(FindingBase::Instance().GetState(), State::WaitingForServerAddress);
  FindingBase::Instance().Cancel();
  // Nobody waits for him once he is out of the party.
  network::PartyServerMessage removed;
  removed.playerLeftMessage = {.playerId = "eve", .wasKicked = true};
  party.FireTestMessage(removed);
  getReady();
  bob.GetReady(party.GetParty()->players.back());
  ASSERT_TRUE(PlayUntil(isTold));
  EXPECT_TRUE(bob.Searches.contains(Mate::PregameState::FIND_SERVER)) << "the server notes who is ready";
  bob.Searches.clear();
  removed.playerLeftMessage->playerId = bob.GetId();
  party.FireTestMessage(removed);
  EXPECT_EQ(TakeSaid(), std::vector<std::string>{"PARTY/SOMEONE_CANCELLED_BODY"});
  EXPECT_TRUE(PlayUntil([&] {
    bob.Update(false);
    return bob.Searches.contains(Mate::PregameState::CANCEL);
  })) << "the others don't wait, either";
}

TEST_F(OnlineTest, ServersThatComeBackFindEverybodySignedInAgain) {
  ASSERT_TRUE(SignIn());
  const std::string id = Storage::Instance().PlayerAccount->GetPlayerId();
  const int coins = Storage::Instance().PlayerAccount->SoftCurrency;
  PartyModule::Instance().InviteFriend("nobody");
  ASSERT_TRUE(PlayUntil([] { return PartyModule::Instance().InParty(); }));
  for (int i = 0; i < 2; ++i) {
    House.reset();
    ASSERT_TRUE(PlayUntil([] { return !IsSignedIn() && !PartyModule::Instance().InParty(); }));
    // Dropped, not kept for later.
    SocialServer::Instance().SendRequest(records::ChangeUsernameRequest("Lost"));
    StartServers();
    ASSERT_TRUE(PlayUntil(IsSignedIn));
  }
  EXPECT_EQ(Storage::Instance().PlayerAccount->GetPlayerId(), id);
  EXPECT_EQ(Storage::Instance().PlayerAccount->SoftCurrency, coins);
  EXPECT_NE(Storage::Instance().PlayerAccount->GetUsername(), "Lost");
  Errors.clear();  // of connections that were refused
}

TEST_F(OnlineTest, NeitherAShortPauseNorAnotherDeviceEndsAParty) {
  ASSERT_TRUE(SignIn());
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  std::optional<Mate> tablet;
  tablet.emplace(account.GetPlayerId(), account.GetAuthToken(), Settings.Address, Data);
  tablet->SignIn();
  Mate& bob = Meet();
  House->GetAccounts().MakeFriends(account.GetPlayerId(), bob.GetId());
  PartyModule& party = PartyModule::Instance();
  party.InviteFriend(bob.GetId());
  ASSERT_TRUE(PlayUntil([&] { return party.InParty(); }));
  Await(Normal::SetPlayerState);
  bob.Join(party.GetParty()->partyId);
  ASSERT_TRUE(PlayUntil([&] { return party.GetParty()->Count() == 2; }));

  // The account is shown anew, as after a match that has ended without the player.
  tablet->Ask(core::Request(Normal::ClaimDailyGachaQuest));
  PlayUntil([] { return false; }, 3);
  ASSERT_TRUE(party.InParty());
  tablet.reset();
  EXPECT_THAT(Await(Normal::SetPlayerState), HasSubstr(R"("s":4)"));

  Sleep(true);
  EXPECT_THAT(Await(Normal::SetPlayerState), HasSubstr(R"("s":3)")) << "offline";
  bob.Say("Are you there?");
  PlayUntil([] { return false; }, 1);
  Sleep(false);
  ASSERT_TRUE(PlayUntil(IsSignedIn));
  EXPECT_THAT(Await(Normal::SetPlayerState), HasSubstr(R"("s":1)"));
  EXPECT_THAT(Await(Normal::SetPlayerState), HasSubstr(R"("s":4)")) << "in a party";
  EXPECT_TRUE(PlayUntil([&] { return party.GetUnreadChatMessagesCount() == 1; }));
  EXPECT_EQ(party.GetParty()->Count(), 2);

  // Both may be on the way back to a match that they have lost. One gives up; the other goes on.
  using Request = netplay::gameserver::PartyRequest;
  network::Together::Instance().Wants.LostMatch = {
      Settings.Address, records::Ports::Match, 1,
      Request{.partyId = party.GetParty()->partyId, .partyRequestType = Request::PartyRequestType::JOIN}};
  FindingBase::Instance().ReturnToMatch();
  FindingBase::Instance().Cancel();
  party.SendChatMessage("Later");
  EXPECT_TRUE(PlayUntil([&] {
    bob.Update(false);
    return bob.LastLine == "Later";
  }));
  EXPECT_FALSE(bob.Searches.contains(Mate::PregameState::CANCEL));
}

// What the social server says is read before what the party's does.
TEST_F(OnlineTest, WhoWasSentAwayUnheardIsInvitedAgain) {
  ASSERT_TRUE(SignIn());
  const std::string id = Storage::Instance().PlayerAccount->GetPlayerId();
  const auto& friends = *Storage::Instance().FriendsState;
  Mate& bob = Meet();
  House->GetAccounts().MakeFriends(id, bob.GetId());
  BeInvited();
  PartyModule& party = PartyModule::Instance();
  party.JoinParty({bob.GetId(), "Bob", Settings.Address, bob.PartyId});
  ASSERT_TRUE(PlayUntil([&] { return party.HasMates(); }));
  EXPECT_FALSE(friends.HasGameInviteFrom(bob.GetId()));
  using Request = netplay::gameserver::PartyRequest;
  network::Wanted& wanted = network::Together::Instance().Wants;
  wanted.LostMatch = {Settings.Address, records::Ports::Match, 1, Request{.partyId = bob.PartyId}};
  wanted.LostAt = services::Clock::Steady().Now();
  const auto mayReturn = [] { return FindingBase::Instance().CanReturnToMatch(); };
  bob.GetReady({.playerId = bob.GetId(), .state = netplay::partyserver::PlayerState::IN_GAME}, false);
  ASSERT_TRUE(PlayUntil(mayReturn));

  // Nothing is read meanwhile.
  const auto wait = [&] {
    for (int i = 0; i < 30; ++i) Serve(Frame);
  };
  bob.SendAway(id);
  wait();
  bob.Ask(records::InviteFriendToPartyRequest(id, Settings.Address, bob.PartyId));
  wait();
  EXPECT_TRUE(PlayUntil([&] { return friends.HasGameInviteFrom(bob.GetId()); }, 10));
  EXPECT_FALSE(party.InParty());
  party.JoinParty({bob.GetId(), "Bob", Settings.Address, bob.PartyId});
  ASSERT_TRUE(PlayUntil([&] { return party.HasMates(); }));
  EXPECT_FALSE(mayReturn()) << "Bob is in another match by now";
}

// They arrive when a tunnel ends, and the player has a new line by then.
TEST_F(OnlineTest, FriendsDontBelieveTheLastWordsOfAnOldLine) {
  ASSERT_TRUE(SignIn());
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  std::optional<Mate> old;
  old.emplace(account.GetPlayerId(), account.GetAuthToken(), Settings.Address, Data);
  old->SignIn();
  Mate& bob = Meet();
  House->GetAccounts().MakeFriends(account.GetPlayerId(), bob.GetId());
  SocialServer::Instance().Disconnect();
  ASSERT_TRUE(PlayUntil([] { return !IsSignedIn(); }));
  ASSERT_TRUE(PlayUntil(IsSignedIn));
  const auto readsBob = [&](const char* state) {
    return PlayUntil([&] { return bob.Hear(Normal::SetPlayerState).find(state) != std::string::npos; });
  };
  old->Ask(records::SetPlayerStateRequest(records::PlayerState::Shop));
  EXPECT_TRUE(readsBob(R"("s":6)"));
  old.reset();
  EXPECT_TRUE(readsBob(R"("s":1)"));
}

TEST_F(OnlineTest, ADeclinedInviteComesBackOnlyWhenTheFriendAsksAgain) {
  ASSERT_TRUE(SignIn());
  const std::string id = Storage::Instance().PlayerAccount->GetPlayerId();
  auto& friends = *Storage::Instance().FriendsState;
  Mate& bob = Meet();
  House->GetAccounts().MakeFriends(id, bob.GetId());
  BeInvited();
  const auto isInvited = [&] { return friends.HasGameInviteFrom(bob.GetId()); };
  ASSERT_TRUE(PlayUntil(isInvited));
  friends.DeclineGameInvitesFrom(bob.GetId());

  SocialServer::Instance().Disconnect();
  ASSERT_TRUE(PlayUntil([] { return !IsSignedIn(); }));
  ASSERT_TRUE(PlayUntil(IsSignedIn));
  EXPECT_FALSE(PlayUntil(isInvited, 2)) << "the server repeats it";
  const records::InviteFriendToPartyRequest invite(id, Settings.Address, bob.PartyId);
  bob.SignInAnew();
  bob.Ask(invite);
  EXPECT_FALSE(PlayUntil(isInvited, 2)) << "his game repeats it";
  bob.Ask(invite);
  EXPECT_TRUE(PlayUntil(isInvited, 2));
}

// The first one also asks for a party.
TEST_F(OnlineTest, AnInviteArrivesThoughTheLineIsDead) {
  ASSERT_TRUE(SignIn());
  Mate& bob = ComeByAnotherNetwork([&]() -> Mate& { return Meet(); });
  House->GetAccounts().MakeFriends(Storage::Instance().PlayerAccount->GetPlayerId(), bob.GetId());
  for (const bool isInParty : {false, true}) {
    EXPECT_EQ(PartyModule::Instance().InParty(), isInParty);
    Wire(tests::Wires::OpenOnesDead);
    PartyModule::Instance().InviteFriend(bob.GetId());
    Await(Normal::ReceivePartyInvite);
  }
}

TEST_F(OnlineTest, WhoCannotReachAPartyIsToldAndGetsThereOnceTheNetworkIsBack) {
  network::Screens::ShowFloatingText = [this](const std::string& term, float) { Said.push_back(term); };
  const auto isTold = [this] {
    return PlayUntil([&] { return !Said.empty(); }, 6) &&
           TakeSaid() == std::vector<std::string>{"SETTINGS/CANNOT_REACH_SERVERS_BODY"};
  };
  ASSERT_TRUE(SignIn());
  const std::string id = Storage::Instance().PlayerAccount->GetPlayerId();
  Mate& bob = ComeByAnotherNetwork([&]() -> Mate& { return Meet(); });
  House->GetAccounts().MakeFriends(id, bob.GetId());
  PartyModule& party = PartyModule::Instance();

  // Only the party's server is silent: nothing is left to wait for.
  const std::string silent = std::string(Settings.Address).replace(4, 2, "99");
  const core::TcpServer server(SocialServerModule::Io(), core::Loggers::NetworkParty,
                               core::Endpoint::FromText(silent, records::Ports::Party));
  party.InviteFriend(bob.GetId());
  party.CreateParty(silent);
  EXPECT_TRUE(isTold());
  EXPECT_FALSE(party.HasPlayerPendingInvite(bob.GetId()));
  EXPECT_TRUE(IsSignedIn());

  Wire(tests::Wires::AllDead);
  party.InviteFriend(bob.GetId());
  party.CreateParty(Settings.Address);
  EXPECT_TRUE(isTold());
  Wire(tests::Wires::Whole);
  Await(Normal::ReceivePartyInvite);
  party.LeaveParty();

  BeInvited();
  Wire(tests::Wires::AllDead);
  party.JoinParty({bob.GetId(), "Bob", Settings.Address, bob.PartyId});
  EXPECT_TRUE(isTold());
  Wire(tests::Wires::Whole);
  ASSERT_TRUE(PlayUntil([&] { return party.InParty(); }));
  EXPECT_EQ(party.GetParty()->partyId, bob.PartyId);
  TakeErrors();
}

TEST_F(OnlineTest, WhoIsNotLetIntoAPartyStaysInTheOneBefore) {
  ASSERT_TRUE(SignIn());
  PartyModule& party = PartyModule::Instance();
  Mate& bob = Meet();
  const auto [catsId, catsToken] = MakeAccount();
  Mate cat(catsId, catsToken, Settings.Address, Data);
  cat.SignIn();
  ASSERT_TRUE(PlayUntil([&] { return cat.IsSignedIn(); }));
  for (const std::string& id : {bob.GetId(), cat.GetId()})
    House->GetAccounts().MakeFriends(Storage::Instance().PlayerAccount->GetPlayerId(), id);
  party.InviteFriend(cat.GetId());
  ASSERT_TRUE(PlayUntil([&] { return party.InParty(); }));
  BeInvited();
  party.JoinParty({bob.GetId(), "Bob", Settings.Address, bob.PartyId});
  const auto isWithBob = [&] {
    return party.InParty() && party.GetParty()->partyId == bob.PartyId && party.GetParty()->Count() == 2;
  };
  ASSERT_TRUE(PlayUntil(isWithBob));
  // Whoever was asked before is asked into this one.
  EXPECT_TRUE(
      PlayUntil([&] { return cat.Hear(Normal::ReceivePartyInvite).find(bob.PartyId) != std::string::npos; }));

  party.JoinParty({"ann", "Ann", Settings.Address, "over"});
  ASSERT_TRUE(PlayUntil([&] { return !Said.empty(); }));
  EXPECT_EQ(TakeSaid(), std::vector<std::string>{"PARTY/PARTY_DISBANDED_BODY"});
  // Both had accepted the other's invitation, and he was faster.
  party.JoinParty({bob.GetId(), "Bob", Settings.Address, "his, before"});
  PlayUntil([] { return false; }, 3);
  EXPECT_TRUE(Said.empty());
  ASSERT_TRUE(isWithBob());
  party.SendChatMessage("Still here");
  EXPECT_TRUE(PlayUntil([&] {
    bob.Update(false);
    return bob.LastLine == "Still here";
  }));

  // Nobody can fight behind a dialogue.
  Provide("scenes/ingame.json", R"({"Objects": []})");
  platform::Scenes::Load("ingame", platform::LoadMode::Single);
  ASSERT_TRUE(PlayUntil(navigation::SceneIsLoaded::InGame));
  std::vector<std::string> beside;
  network::Screens::ShowFloatingText = [&](const std::string& term, float) { beside.push_back(term); };
  network::PartyServerMessage kicked;
  kicked.playerLeftMessage = {.playerId = Storage::Instance().PlayerAccount->GetPlayerId()};
  party.FireTestMessage(kicked);
  network::Screens::ShowFloatingText = nullptr;
  EXPECT_EQ(beside, std::vector<std::string>{"PARTY/YOU_WERE_KICKED_BODY"});
  EXPECT_TRUE(Said.empty());
}

// The menu opens before anybody is signed in again.
TEST_F(OnlineTest, AnInviteThatIsTappedOnTheLockedPhoneIsFollowed) {
  ASSERT_TRUE(SignIn());
  PartyModule& party = PartyModule::Instance();
  const std::string id = Storage::Instance().PlayerAccount->GetPlayerId();
  Mate& bob = Meet();
  House->GetAccounts().MakeFriends(id, bob.GetId());
  BeInvited();

  // A match that the player was away from for too long is no reason to stay.
  Node::Make("Match").Add<network::GameServerModule>().Connect(
      {}, {}, std::make_unique<network::LocalGameServerLink>(Clock, id, [](core::ByteView) {}));
  Sleep(true);
  PlayUntil([] { return false; }, 20);
  Sleep(false);
  model::Notifications::ReceiveMessage(
      {true,
       {{"custom", fmt::format(R"({{"m":18,"p":"{}","a":"{}","i":"{}"}})", bob.GetId(), Settings.Address,
                               bob.PartyId)}}});
  model::Notifications::CheckClickedNotification();
  // Servers answer before the next frame.
  for (int i = 0; i < 2; ++i) Serve(Frame);
  EXPECT_TRUE(PlayUntil([&] { return party.InParty(); }, 10));
  EXPECT_TRUE(TakeSaid().empty());
}

TEST_F(OnlineTest, AServerThatIsSilentOrTalksNonsenseIsTriedAgain) {
  ASSERT_TRUE(SignIn());
  House.reset();
  ASSERT_TRUE(PlayUntil([] { return !IsSignedIn(); }));
  TakeErrors();
  {
    // One that has no place ends each connection at once. All games together must not keep it busy.
    core::TcpServer full(SocialServerModule::Io(), core::Loggers::NetworkSocial,
                         core::Endpoint::FromText(Settings.Address, records::Ports::Social));
    int calls = 0;
    PlayUntil(
        [&] {
          while (const auto event = full.RemoveNextEvent()) {
            if (!event->Message) continue;
            ++calls;
            full.Close(event->Client);
          }
          return false;
        },
        10);
    EXPECT_THAT(calls, testing::AllOf(testing::Ge(2), testing::Le(5)));
  }
  {
    core::TcpServer bad(SocialServerModule::Io(), core::Loggers::NetworkSocial,
                        core::Endpoint::FromText(Settings.Address, records::Ports::Social));
    int connections = 0;
    bool hasToldOfFriends = false;
    auto& friendsChanged = model::FriendsState::OnFriendStatesChanged;
    const int listener = friendsChanged.Add([&] { hasToldOfFriends = true; });
    const auto answer = [&] {
      while (const auto event = bad.RemoveNextEvent()) {
        if (!event->Message) continue;
        const std::string text(event->Message->begin(), event->Message->end());
        EXPECT_TRUE(text.starts_with(R"({"m":1,)")) << "nothing goes before the sign-in: " << text;
        // The first one never hears anything, and gives up.
        if (++connections == 1) continue;
        for (const std::string reply :
             {R"({"m":44,"f":[{"p":"ann","s":1}]})", "{", R"({"m":1,"r":0,"d":"much"})", R"({"m":1,"r":1})"})
          bad.Send(event->Client, {reinterpret_cast<const std::uint8_t*>(reply.data()), reply.size()});
        bad.Close(event->Client);
      }
      return connections == 4;
    };
    EXPECT_TRUE(PlayUntil(answer));
    friendsChanged.Remove(listener);
    EXPECT_FALSE(IsSignedIn());
    EXPECT_FALSE(hasToldOfFriends) << "what they do waits for who they are";
  }
  StartServers();
  EXPECT_TRUE(PlayUntil(IsSignedIn));
  EXPECT_THAT(TakeErrors(), testing::Contains("NetworkSocial:Parse error: MessageType: 1"));
}

TEST_F(OnlineTest, NameAndLanguageBelongToTheAccount) {
  ASSERT_TRUE(SignIn());
  ASSERT_TRUE(PlayUntil(IsSignedIn));
  ChangeScene::LoadScene(ChangeScene::MainMenu, false);
  ChangeScene::LoadScene(ChangeScene::Settings, true);
  Engine::Tick(0.01);
  Engine::Tick(0.01);
  auto& page = *Node::FindComponent<scenes::SettingsGeneral>();
  page.ChangeName();
  page.ChangeNamePopup->UsernernameInputField->SetText("Bramble");
  page.ChangeNamePopup->OnChangeNameButtonPress();
  EXPECT_TRUE(PlayUntil([&] { return page.PlayerName->Text == "Bramble"; }));
  page.NextLanguage();
  ChangeScene::UnloadScene(ChangeScene::Settings);
  Engine::Tick(0.01);

  // Another device would have its own language until it hears of the account's.
  Localisation::SetLanguage("English");
  SocialServer::Instance().Disconnect();
  EXPECT_TRUE(PlayUntil([] { return Localisation::CurrentLanguage() == "Arabic"; }));
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  EXPECT_EQ(account.GetUsername(), "Bramble");

  // What that one chooses holds, though this one chose before and sent it again with its new connection.
  PlayUntil([] { return false; }, 3);
  House->GetAccounts().Change(account.GetPlayerId(),
                              [](servers::Account& changed) { changed.Shown.LanguageCode = "English"; });
  SocialServer::Instance().Disconnect();
  EXPECT_TRUE(PlayUntil([] { return Localisation::CurrentLanguage() == "English"; }));
  // What is chosen without a connection is never taken back.
  SocialServer::Instance().Disconnect();
  account.Icon = 2;
  SocialServer::Instance().SendChoice(records::SetPlayerIconRequest(2));
  bool isTakenBack = false;
  EXPECT_TRUE(PlayUntil([&] {
    isTakenBack |= account.Icon != 2;
    return House->GetAccounts().Get(account.GetPlayerId()).Shown.ActiveIcon == 2;
  }));
  EXPECT_FALSE(isTakenBack);
}

TEST_F(OnlineTest, AnAccountMovesToAnotherPhone) {
  using scenes::LinkDevice;
  network::Screens::ShowDialogue = [this](const network::Dialogue& one) { Said.push_back(one.BodyTerm); };
  Device::Kind = Platform::Android;
  ASSERT_TRUE(SignIn());
  ASSERT_TRUE(PlayUntil(IsSignedIn));
  Storage::Instance().PlayerAccount->SetBackEndGoogleId = true;
  Node& canvas = MakeCanvas();
  LinkDevice& page = *SceneFiles::Template("Menu/LinkDevice")->Copy(&canvas).Get<LinkDevice>();
  Engine::Tick(0.01);

  // The old phone's code works on another one only.
  page.GetCode();
  ASSERT_TRUE(PlayUntil([&] { return !page.CodeLabel->Text.empty(); }));
  std::string own = page.CodeLabel->Text;
  std::erase(own, ' ');
  const auto enter = [&](const std::string& code) {
    page.ThisIsTheNewDevice();
    page.CodeInput->SetText(code);
    page.EnteredCode();
    return PlayUntil([&] { return !Said.empty(); }) ? TakeSaid().front() : "";
  };
  EXPECT_EQ(enter(own), "SETTINGS/LINK_FAIL_PLAYER_MISMATCH_BODY");
  EXPECT_TRUE(page.CodeInput->Interactable);
  EXPECT_EQ(TakeErrors().size(), 1u);
  const auto [id, token] = MakeAccount();
  core::TarnixHttpSocket tablet(House->GetCertificateFile());
  records::StartLinkDeviceResponse code;
  tablet.Post(fmt::format("https://{0}:{1}", Settings.Address, records::Ports::Secure),
              core::Serialize(records::StartLinkDeviceRequest(id, token)),
              [&](const std::string& text) { describe::ReadJson(describe::ParseJson(text), code); }, {});
  EXPECT_TRUE(PlayUntil([&] {
    tablet.Update();
    return !code.TokenToDisplay.empty();
  }));
  EXPECT_EQ(enter(code.TokenToDisplay), "SETTINGS/LINKED_SUCCESS_BODY");

  // As the app starts the next time.
  Engine::Reset();
  Device::Kind = Device::OwnKind;
}

TEST_F(OnlineTest, NoReplyStopsTheOnesBehindIt) {
  ASSERT_TRUE(SignIn());
  SocialServer& server = SocialServer::Instance();
  for (const char* text : {"", "[]", "{", R"({"m":37,"a":7})", R"({"m":37,"r":"x"})", R"({"m":999})"}) {
    server.FireTestResponse(text);
    EXPECT_EQ(TakeErrors().size(), std::string(text).find("999") == std::string::npos ? 1u : 2u) << text;
  }
  server.FireTestResponse(R"({"m":37,"a":"code"})");
  EXPECT_EQ(Storage::Instance().PlayerAccount->GetSupportCode(), "code");

  // A second answer for the same account is no change of accounts; another account is.
  const std::string id = Storage::Instance().PlayerAccount->GetPlayerId();
  server.FireTestResponse(R"({"m":26,"p":")" + id + R"(","a":"new"})");
  EXPECT_EQ(Storage::Instance().PlayerAccount->GetAuthToken(), "new");
  EXPECT_EQ(Storage::Instance().PlayerAccount->GetSupportCode(), "code");
  EXPECT_TRUE(TakeSaid().empty());
  server.FireTestResponse(R"({"m":26,"p":"other","a":"new"})");
  EXPECT_EQ(Storage::Instance().PlayerAccount->GetPlayerId(), "other");
  EXPECT_EQ(TakeSaid(), std::vector<std::string>{"SETTINGS/LOGIN_EXISTING_ACCOUNT_BODY"});
}

}  // namespace
}  // namespace nimbrel::vexmoor
