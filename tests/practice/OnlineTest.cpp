#include <cstdlib>
#include <future>

#include "core/Files.h"
#include "core/json/JsonForm.h"
#include "core/net/TcpServer.h"
#include "model/Storage.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SignIn.h"
#include "network/SocialServer.h"
#include "platform/describe/SceneFiles.h"
#include "platform/device/Device.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/FriendMessages.h"
#include "scenes/menu/LinkDevice.h"
#include "scenes/menu/SettingsGeneral.h"
#include "support/TestRules.h"
#include "tests/practice/OnlineRoad.h"
#include "utils/ChangeScene.h"

namespace nimbrel::vexmoor {
namespace {

using model::Storage;
using netplay::partyserver::MessageType;
using netplay::partyserver::PartySerializer;
using network::FindingBase;
using network::PartyModule;
using network::PartyServerMessage;
using network::SocialServer;
using network::SocialServerModule;
using testing::HasSubstr;
using utils::ChangeScene;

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

  // Somebody else, by bare messages.
  struct Friend {
    Friend(OnlineTest& test, const std::string& name) : Test(test) {
      records::RegisterRequest request;
      request.Username = name;
      request.DeviceId = name;
      const auto account = Post<records::RegisterResponse>(request);
      Id = account.playerId;
      Token = account.authToken;
      Social = Open(6689);
      records::AuthenticationRequest hello;
      hello.PlayerId = Id;
      hello.AuthToken = account.authToken;
      Send(core::Serialize(hello));
      Await(R"({"m":1,"r":0)");
    }
    template <class Reply, class Request>
    Reply Post(const Request& request) {
      core::TarnixHttpSocket http(Test.House->GetCertificateFile());
      std::optional<Reply> reply;
      http.Post(
          "https://" + Test.Settings.Address + ":6389", core::Serialize(request),
          [&](const std::string& text) { describe::ReadJson(describe::ParseJson(text), reply.emplace()); },
          {});
      EXPECT_TRUE(Test.PlayUntil([&] {
        http.Update();
        return reply.has_value();
      }));
      return reply.value_or(Reply());
    }
    std::unique_ptr<core::TcpStream> Open(std::uint16_t port) {
      auto stream = std::make_unique<core::TcpStream>(SocialServerModule::Io(), Test.House->GetClock(),
                                                      core::Loggers::NetworkParty, Test.Settings.Address,
                                                      port, core::TcpStream::UpWith::Connection);
      stream->Connect({});
      Test.PlayUntil([&] { return stream->IsConnected(); });
      return stream;
    }
    void Send(const std::string& text) {
      Social->SendData({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    }
    std::string Await(const std::string& beginning) {
      std::string text;
      EXPECT_TRUE(Test.PlayUntil([&] {
        const auto message = Social->RemoveNextMessageInQueue();
        if (message) text.assign(message->Bytes.begin(), message->Bytes.end());
        return text.starts_with(beginning);
      })) << beginning;
      return text;
    }
    void Join(const std::string& partyId) {
      Party = Open(6788);
      PartyServerMessage join{.type = MessageType::CONNECT};
      join.connectionRequest = {
          .playerId = Id,
          .requestType = netplay::partyserver::ConnectionRequest::PartyRequestType::JOIN,
          .partyId = partyId};
      Party->SendData(PartySerializer::Serialize(join));
    }
    OnlineTest& Test;
    std::string Id, Token;
    std::unique_ptr<core::TcpStream> Social, Party;
  };

 private:
  bool _isAsleep = false;
};

TEST_F(OnlineTest, FriendsFormAPartyAndItsLeaderIsLetIntoAMatch) {
  ASSERT_TRUE(SignIn());
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  EXPECT_EQ(account.GetQuests().size(), 5u);

  Friend bob(*this, "Bob");
  bob.Send(core::Serialize(records::FriendRequest(account.GetPlayerId())));
  const auto& friends = *Storage::Instance().FriendsState;
  ASSERT_TRUE(PlayUntil([&] { return !friends.FriendRequestsFromAuthentication.empty(); }));
  EXPECT_EQ(friends.FriendRequestsFromAuthentication[0]->State, records::PlayerState::Online);
  SocialServer::Instance().SendRequest(records::AcceptFriendInviteRequest(bob.Id));
  bob.Await(R"({"m":33)");
  ASSERT_TRUE(SocialServer::Instance().IsConnected());

  PartyModule& party = PartyModule::Instance();
  party.InviteFriend(bob.Id);
  EXPECT_TRUE(party.HasPlayerPendingInvite(bob.Id));
  records::PartyInvite invite;
  describe::ReadJson(describe::ParseJson(bob.Await(R"({"m":140)")), invite);
  EXPECT_TRUE(party.IsPartyLeader());
  EXPECT_EQ(invite.partyId, party.GetParty()->partyId);
  bob.Join(invite.partyId);
  ASSERT_TRUE(PlayUntil([&] { return party.GetParty()->Count() == 2; }));
  EXPECT_FALSE(party.HasPlayerPendingInvite(bob.Id));

  // Both are ready: the leader's game finds a server and tells the others.
  utils::ChangeScene::LoadMainMenu();
  PlayUntil([] { return utils::SceneIsLoaded::MainMenu(); });
  network::PlayerLobbyState ready = *party.GetLocalPlayer();
  ready.readyToPlay = true;
  party.SendUpdatePlayerLobbyState(ready);
  ready = party.GetParty()->players.back();
  ready.readyToPlay = true;
  PartyServerMessage update{.type = MessageType::UPDATE_PLAYER_LOBBY_STATE};
  update.updatePlayerLobbyState = {.lobbyState = ready};
  bob.Party->SendData(PartySerializer::Serialize(update));
  const auto isTold = [&] {
    const auto received = bob.Party->RemoveNextMessageInQueue();
    return received && PartySerializer::Deserialize(received->Bytes).gameServerAddress.has_value();
  };
  ASSERT_TRUE(PlayUntil(isTold));
  EXPECT_EQ(FindingBase::Instance().GetState(), FindingBase::FindingGameState::WaitingForPartyMembers);
  EXPECT_TRUE(PlayUntil([] { return FindingBase::Instance().PlayersFound == 1; }));
  EXPECT_EQ(FindingBase::Instance().PlayersWanted, 12) << "of a team match";

  // Bob never comes.
  ASSERT_TRUE(PlayUntil([&] { return !Said.empty(); }));
  EXPECT_EQ(TakeSaid(), std::vector<std::string>{"PARTY/SOMEONE_FAILED_CONNECT_BODY"});
  EXPECT_EQ(FindingBase::Instance().GetState(), FindingBase::FindingGameState::Idle);

  // He still says that he is ready. Once the player is so too, both try again.
  EXPECT_FALSE(party.GetLocalPlayer()->readyToPlay);
  utils::ChangeScene::LoadMainMenu();
  PlayUntil([] { return utils::SceneIsLoaded::MainMenu(); });
  Storage::Instance().PlayerAccount->LastStartGameClickTime = {};
  ready = *party.GetLocalPlayer();
  ready.readyToPlay = true;
  party.SendUpdatePlayerLobbyState(ready);
  party.CheckIfEveryoneIsReady();
  EXPECT_TRUE(PlayUntil(isTold));
}

// Says that the player is ready, and waits for the match.
bool GetReadyAndPlay(const auto& playUntil) {
  utils::ChangeScene::LoadMainMenu();
  playUntil([] { return utils::SceneIsLoaded::MainMenu(); });
  network::PlayerLobbyState own = *PartyModule::Instance().GetLocalPlayer();
  own.readyToPlay = true;
  PartyModule::Instance().SendUpdatePlayerLobbyState(own);
  PartyModule::Instance().CheckIfEveryoneIsReady();
  return playUntil([] {
    const auto* const server = network::GameServerModule::Get();
    return server && server->HasGottenStartMessage();
  });
}

TEST_F(OnlineTest, TwoGamesMeetInAMatch) {
  const auto playUntil = [this](const auto& isDone) { return PlayUntil(isDone); };
  const auto& friends = *Storage::Instance().FriendsState;
  PartyModule& party = PartyModule::Instance();
  ASSERT_TRUE(SignIn());
  if (const char* const leader = std::getenv("VEXMOOR_TEST_LEADER")) {
    SocialServer::Instance().SendRequest(records::FriendRequest(leader));
    ASSERT_TRUE(PlayUntil([&] { return friends.HasGameInviteFrom(leader); }));
    const records::PartyInvite invite = Storage::Instance().FriendsState->GetPartyInvites().front();
    party.JoinParty(invite.serverAddress, invite.partyId);
    ASSERT_TRUE(PlayUntil([&] { return party.InParty(); }));
    EXPECT_TRUE(GetReadyAndPlay(playUntil));
    TakeErrors();
    return;
  }
  // The other one is this same test in a process of its own.
  SharesTime = true;
  const std::string command = fmt::format(
      "VEXMOOR_TEST_SERVERS={} VEXMOOR_TEST_CERTIFICATE={} VEXMOOR_TEST_LEADER={} {} "
      "--gtest_filter=OnlineTest.TwoGamesMeetInAMatch >{}/other.txt 2>&1",
      Settings.Address, House->GetCertificateFile(), Storage::Instance().PlayerAccount->GetPlayerId(),
      tests::ThisProgram(), Settings.Folder);
  auto other = std::async(std::launch::async, [&] { return std::system(command.c_str()); });
  ASSERT_TRUE(PlayUntil([&] { return !friends.FriendRequestsFromAuthentication.empty(); }));
  const std::string friendId = friends.FriendRequestsFromAuthentication.front()->PlayerId;
  SocialServer::Instance().SendRequest(records::AcceptFriendInviteRequest(friendId));
  party.InviteFriend(friendId);
  ASSERT_TRUE(PlayUntil([&] { return party.InParty() && party.GetParty()->Count() == 2; }));
  EXPECT_TRUE(GetReadyAndPlay(playUntil));
  EXPECT_TRUE(
      PlayUntil([&] { return other.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
  EXPECT_EQ(other.get(), 0) << core::ReadFile(Settings.Folder + "/other.txt");
  TakeErrors();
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

TEST_F(OnlineTest, AShortPauseEndsNoParty) {
  ASSERT_TRUE(SignIn());
  Friend bob(*this, "Bob");
  House->GetAccounts().MakeFriends(Storage::Instance().PlayerAccount->GetPlayerId(), bob.Id);
  PartyModule& party = PartyModule::Instance();
  party.InviteFriend(bob.Id);
  ASSERT_TRUE(PlayUntil([&] { return party.InParty(); }));
  bob.Await(R"({"m":45)");
  bob.Join(party.GetParty()->partyId);
  ASSERT_TRUE(PlayUntil([&] { return party.GetParty()->Count() == 2; }));

  Sleep(true);
  EXPECT_THAT(bob.Await(R"({"m":45)"), HasSubstr(R"("s":3)")) << "offline";
  PartyServerMessage chat{.type = MessageType::CHAT};
  chat.chatMessage = {.playerId = bob.Id, .messageText = "Are you there?"};
  bob.Party->SendData(PartySerializer::Serialize(chat));
  PlayUntil([] { return false; }, 1);
  Sleep(false);
  ASSERT_TRUE(PlayUntil(IsSignedIn));
  EXPECT_THAT(bob.Await(R"({"m":45)"), HasSubstr(R"("s":1)"));
  EXPECT_THAT(bob.Await(R"({"m":45)"), HasSubstr(R"("s":4)")) << "in a party";
  EXPECT_TRUE(PlayUntil([&] { return party.GetUnreadChatMessagesCount() == 1; }));
  EXPECT_EQ(party.GetParty()->Count(), 2);
}

TEST_F(OnlineTest, AServerThatIsSilentOrTalksNonsenseIsTriedAgain) {
  ASSERT_TRUE(SignIn());
  House.reset();
  ASSERT_TRUE(PlayUntil([] { return !IsSignedIn(); }));
  TakeErrors();
  {
    core::TcpServer bad(SocialServerModule::Io(), core::Loggers::NetworkSocial,
                        core::Endpoint::FromText(Settings.Address, 6689));
    int connections = 0;
    const auto answer = [&] {
      while (const auto event = bad.RemoveNextEvent()) {
        if (!event->Message) continue;
        const std::string text(event->Message->begin(), event->Message->end());
        EXPECT_TRUE(text.starts_with(R"({"m":1,)")) << "nothing goes before the sign-in: " << text;
        // The first one never hears anything, and gives up.
        if (++connections == 1) continue;
        for (const std::string reply : {"{", R"({"m":1,"r":0,"d":"much"})", R"({"m":1,"r":1})"})
          bad.Send(event->Client, {reinterpret_cast<const std::uint8_t*>(reply.data()), reply.size()});
        bad.Close(event->Client);
      }
      return connections == 4;
    };
    EXPECT_TRUE(PlayUntil(answer));
    EXPECT_FALSE(IsSignedIn());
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
  EXPECT_EQ(Storage::Instance().PlayerAccount->GetUsername(), "Bramble");
}

TEST_F(OnlineTest, AnAccountMovesToAnotherPhone) {
  using scenes::LinkDevice;
  network::Screens::ShowDialogue = [this](const network::Dialogue& one) { Said.push_back(one.BodyTerm); };
  Device::Kind = Platform::Android;
  ASSERT_TRUE(SignIn());
  ASSERT_TRUE(PlayUntil(IsSignedIn));
  Friend tablet(*this, "Tablet");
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
  const auto code =
      tablet.Post<records::StartLinkDeviceResponse>(records::StartLinkDeviceRequest(tablet.Id, tablet.Token));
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
