#include "records/servers/Ports.h"
#include "servers/Servers.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <cctype>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <set>

#include "core/Files.h"
#include "core/json/JsonForm.h"
#include "core/net/Certificate.h"
#include "core/net/TarnixHttpSocket.h"
#include "core/net/TcpStream.h"
#include "core/time/Dates.h"
#include "netplay/GameData.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "records/servers/ShopMessages.h"
#include "servers/match/UdpPeers.h"
#include "servers/party/PartyServer.h"
#include "servers/social/SocialServer.h"
#include "support/Network.h"
#include "support/Paths.h"
#include "support/TestRules.h"
#include "support/Wires.h"

namespace {

using namespace nimbrel;
using namespace nimbrel::servers;
using namespace nimbrel::vexmoor::records;
using core::TcpStream;
using netplay::partyserver::MessageType;
using netplay::partyserver::PartySerializer;
using netplay::partyserver::PartyServerMessage;
using testing::ElementsAre;
using testing::HasSubstr;
using Normal = VexRequestTypes::Normal;

// The servers at an address of this test's own, and players who speak to them as the game does.
class ServersTest : public testing::Test {
 protected:
  ServersTest() {
    setenv("no_proxy", "*", 1);
    const int id = getpid();
    _settings.Address = fmt::format("127.{0}.{1}.{2}", 100 + id / 65536 % 100, id / 256 % 256, id % 254 + 1);
    _settings.Folder = testing::TempDir() + "vexmoor-servers-" + std::to_string(id);
    _settings.Data = tests::SourcePath("data");
    _settings.Clock = &Time;
    Start();
  }
  ~ServersTest() override {
    House.reset();
    std::filesystem::remove_all(_settings.Folder);
  }

  void Start() {
    House.reset();
    House = std::make_unique<Servers>(Data, _settings);
  }

  // Time passes with the work that is done, so that a busy machine loses nobody.
  template <class Condition>
  bool Until(Condition condition) {
    return tests::WaitFor([&] {
      Time.Advance(std::chrono::milliseconds(12));
      House->Update();
      return condition();
    });
  }

  // One connection; the bytes of each message are a text.
  struct Line {
    Line(ServersTest& test, std::uint16_t port)
        : Test(test),
          Stream(test._io, test.Time, core::Loggers::NetworkParty, test._settings.Address, port,
                 TcpStream::UpWith::Connection) {
      Stream.Connect({});
      Test.Until([&] { return Stream.IsConnected(); });
    }
    void Send(const std::string& text) {
      Stream.SendData({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    }
    // "gone" when the server has ended the connection.
    std::string Next() {
      Test.Until([&] { return Stream.HasMessageInQueue() || Stream.IsDisconnected(); });
      const auto message = Stream.RemoveNextMessageInQueue();
      return message ? std::string(message->Bytes.begin(), message->Bytes.end()) : "gone";
    }
    ServersTest& Test;
    TcpStream Stream;
  };

  struct Player {
    std::string Id, Token;
    std::unique_ptr<Line> Social;

    // The answer; what the server says by itself meanwhile is kept.
    std::string Ask(const std::string& request) {
      Social->Send(request);
      const std::string type = request.substr(0, request.find_first_of(",}"));
      while (true) {
        std::string reply = Social->Next();
        if (reply == "gone" || reply.starts_with(type + ",")) return reply;
        Told.push_back(std::move(reply));
      }
    }
    template <describe::Described Request>
    std::string Ask(const Request& request) {
      return Ask(core::Serialize(request));
    }
    std::vector<std::string> Told;
    std::string DeviceId = {};
    int EngineVersion = vexmoorcore::EngineVersion;
  };

  std::string Post(const std::string& body) {
    std::string answer;
    core::TarnixHttpSocket http(House->GetCertificateFile());
    http.Post(
        fmt::format("https://{0}:{1}", _settings.Address, Ports::Secure), body,
        [&](const std::string& text) { answer = text; },
        [&](const core::HttpReply& reply) { answer = "failed: " + reply.Error; });
    Until([&] {
      http.Update();
      return !answer.empty();
    });
    return answer;
  }

  Player Register(const std::string& name) {
    RegisterRequest request;
    request.Username = name;
    request.DeviceId = "device of " + name;
    RegisterResponse reply;
    describe::ReadJson(describe::ParseJson(Post(core::Serialize(request))), reply);
    EXPECT_EQ(reply.username, name);
    Player player{reply.playerId, reply.authToken, {}, {}};
    EXPECT_THAT(SignIn(player), HasSubstr(R"("u":")" + name));
    return player;
  }
  static constexpr int NewestBuild = 1000;
  std::string SignIn(Player& player) {
    player.Social = std::make_unique<Line>(*this, Ports::Social);
    AuthenticationRequest request;
    request.PlayerId = player.Id;
    request.AuthToken = player.Token;
    request.DeviceId = player.DeviceId;
    request.BuildNumber = NewestBuild;
    request.EngineVersion = player.EngineVersion;
    std::string reply = player.Ask(request);
    EXPECT_THAT(player.Social->Next(), HasSubstr(R"({"m":44)"));
    return reply;
  }

  std::unique_ptr<UdpHeadlessClient> Play(const Player& player,
                                          std::optional<netplay::gameserver::PartyRequest> party) {
    return std::make_unique<UdpHeadlessClient>(
        _io, Time, Data,
        HeadlessClient::Settings{
            .PlayerId = player.Id, .AuthToken = player.Token, .PartyRequest = std::move(party)},
        core::Endpoint::FromText(_settings.Address, Ports::Match));
  }

  core::ManualClock Time;
  // On the small map, where a storm that leaves no room makes each match short.
  const GameData Data{
      tests::TestRules([](vexmoorcore::VornConfig& rules) {
        for (auto& level : rules.Levels) level.GameMode = vexmoorcore::VornConfig::GameModeVornTeam;
        rules.EyeOfTheStormSteps = {{60, 30, 24, 60}, {60, 300, 0, 60}};
        rules.MatchmakingTime = rules.VotingTime = rules.ResolveVotingTime = 2000;
      }),
      netplay::LoadQuestConfig(core::ReadFile(tests::SourcePath("data/config/questConfig.json")))};
  std::unique_ptr<Servers> House;

  Servers::Settings _settings;

 private:
  core::IoThread _io;
};

TEST_F(ServersTest, FriendsFindEachOther) {
  Player ann = Register("Ann"), bob = Register("Bob");
  EXPECT_THAT(ann.Ask(PlayerSearchRequest("bob")), HasSubstr(R"("p":")" + bob.Id));
  // Strangers don't learn when somebody was there last.
  const auto lastOnline = [&] { return House->GetAccounts().Get(bob.Id).LastOnline; };
  const auto before = lastOnline();
  bob.Social.reset();
  EXPECT_TRUE(Until([&] { return lastOnline() > before; }));
  Time.Advance(std::chrono::hours(1));
  EXPECT_THAT(ann.Ask(PlayerSearchRequest("bob")), HasSubstr(R"("l":0)"));
  SignIn(bob);
  EXPECT_EQ(ann.Ask(FriendRequest(bob.Id)), R"({"m":22,"r":0})");
  EXPECT_THAT(bob.Social->Next(), HasSubstr(R"({"m":32,"r":0,"f":{"p":")" + ann.Id));
  EXPECT_EQ(bob.Ask(AcceptFriendInviteRequest(ann.Id)), R"({"m":17,"r":0})");
  EXPECT_EQ(bob.Ask(AcceptFriendInviteRequest(ann.Id)), R"({"m":17,"r":38})");
  EXPECT_THAT(ann.Social->Next(), HasSubstr(R"({"m":33,"r":0,"f":{"p":")" + bob.Id));
  EXPECT_EQ(ann.Social->Next(), R"({"m":45,"r":0,"f":{"p":")" + bob.Id + R"(","s":1}})");

  // What one does, the other sees, until the end.
  bob.Ask(SetPlayerStateRequest(PlayerState::Shop));
  EXPECT_EQ(ann.Social->Next(), R"({"m":45,"r":0,"f":{"p":")" + bob.Id + R"(","s":6}})");
  bob.Social.reset();
  EXPECT_EQ(ann.Social->Next(), R"({"m":45,"r":0,"f":{"p":")" + bob.Id + R"(","s":3}})");
  Time.Advance(std::chrono::hours(1));
  EXPECT_THAT(ann.Ask(PlayerSearchRequest("bob")), HasSubstr(R"("l":60)"));

  EXPECT_TRUE(Until([&] { return std::filesystem::exists(_settings.Folder + "/accounts.db.copy"); }))
      << "made anew each hour";

  // Everything outlives the servers.
  Start();
  EXPECT_THAT(SignIn(bob), HasSubstr(R"("f":[{"p":")" + ann.Id));
  EXPECT_EQ(bob.Ask(RemoveFriendRequest(ann.Id)), R"({"m":18,"r":0})");
  EXPECT_THAT(SignIn(ann), HasSubstr(R"("f":[],"q":[])"));
}

TEST_F(ServersTest, OnlyWhoHasTheTokenComesInAndNoRequestBreaksAnything) {
  Player ann = Register("Ann"), thief = Register("Thief");
  Line line(*this, Ports::Social);
  line.Send(R"({"m":1,"p":")" + ann.Id + R"(","a":")" + thief.Token + R"("})");
  EXPECT_EQ(line.Next(), R"({"m":1,"r":43})");
  line.Send(R"({"m":137,"a":"Hacked"})");
  EXPECT_EQ(line.Next(), "gone");

  EXPECT_EQ(ann.Ask(R"({"m":137,"a":7})"), R"({"m":137,"r":1})");
  EXPECT_EQ(ann.Ask(R"({"m":999})"), R"({"m":999,"r":48})");
  EXPECT_EQ(ann.Ask(R"({"m":130,"i":-1,"o":{"a":[1000]}})"), R"({"m":130,"r":1})");
  EXPECT_EQ(ann.Ask(R"({"m":6,"a":1009})"), R"({"m":6,"r":61})");
  EXPECT_EQ(ann.Ask(R"({"m":189,"a":15})"), R"({"m":189,"r":44})");
  EXPECT_EQ(ann.Ask(R"({"m":137,"a":"Anna"})").substr(0, 24), R"({"m":137,"r":0,"a":"Anna)");
  EXPECT_EQ(ann.Ask(R"({"m":137,"a":"Annabel"})"), R"({"m":137,"r":16})") << "free once";
  for (const char* const reply :
       {R"({"m":75,"r":0})", R"({"m":75,"r":0})", R"({"m":75,"r":0})", R"({"m":75,"r":1})"}) {
    EXPECT_EQ(ann.Ask(ReportPlayerRequest("nobody")), R"({"m":75,"r":37})") << "counts for nothing";
    EXPECT_EQ(ann.Ask(ReportPlayerRequest(thief.Id)), reply);
  }
  const std::string language = R"({"m":173,"a":")" + std::string(5000, 'x') + R"("})";
  EXPECT_EQ(ann.Ask(language), R"({"m":173,"r":1})");
  ann.Social->Send("[]");
  EXPECT_EQ(ann.Social->Next(), R"({"m":0,"r":1})");
  EXPECT_THAT(Post("{"), HasSubstr("failed"));
  EXPECT_EQ(Post(R"({"m":37,"p":")" + ann.Id + R"(","a":"wrong"})"), R"({"m":37,"r":43})");
}

TEST_F(ServersTest, NeitherSpoiltKeysNorAHeldFileOfAccountsKeepThemAway) {
  const std::string certificate = House->GetCertificateFile();
  const std::filesystem::path folder = std::filesystem::path(certificate).parent_path();
  const std::string key = folder / "key.pem";
  const auto answers = [&] { return Post(core::Serialize(RegisterRequest())).starts_with("{"); };
  for (const auto& spoil :
       {std::function([&] { std::filesystem::resize_file(key, 60); }),
        std::function([&] { std::filesystem::resize_file(certificate, 60); }),
        std::function([&] { core::MakeCertificate(folder / "other.pem", key, {"DNS:localhost"}); })}) {
    spoil();
    Start();
    EXPECT_TRUE(answers());
  }
  Start();
  Player ann = Register("Ann");
  AccountStore held(folder / "accounts.db");
  held.Together([&] {
    EXPECT_NO_THROW(House->Update());
    // Whoever wants to sign in hears nothing, and so tries again. An answer would leave them outside.
    ann.Social = std::make_unique<Line>(*this, Ports::Social);
    ann.Social->Send(R"({"m":1,"p":")" + ann.Id + R"(","a":")" + ann.Token + R"("})");
    std::atomic<bool> hasFailed = false;
    core::SetLogOutput([&](core::LogSeverity, std::string_view line) {
      if (line.find("request of type 1 has failed") != std::string_view::npos) hasFailed = true;
    });
    EXPECT_TRUE(Until([&] { return hasFailed.load(); }));
    core::SetLogOutput(nullptr);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_FALSE(ann.Social->Stream.HasMessageInQueue());
  });
  EXPECT_TRUE(answers());
  SignIn(ann);
}

TEST_F(ServersTest, AFriendWhoseAccountIsSpoiltKeepsNobodyOut) {
  Player ann = Register("Ann");
  const Player bob = Register("Bob");
  House->GetAccounts().MakeFriends(ann.Id, bob.Id);
  House.reset();
  const std::string file = _settings.Folder + "/accounts.db";
  std::string bytes = core::ReadFile(file);
  bytes.at(bytes.find(R"({"id":")" + bob.Id)) = 'x';
  std::ofstream(file, std::ios::binary) << bytes;
  Start();
  EXPECT_THAT(SignIn(ann), HasSubstr(R"("u":"Ann)"));
}

// A change reaches the file after its request was carried out, with all others of the same moment.
TEST_F(ServersTest, NothingIsConfirmedThatAFullDiskDoesNotTake) {
  Player ann = Register("Ann");
  rlimit before{};
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &before), 0);
  const auto ignore = std::signal(SIGXFSZ, SIG_IGN);
  for (const auto& [size, reply] :
       {std::pair(rlim_t{0}, R"({"m":137,"r":1})"), {before.rlim_cur, R"({"m":137,"r":0,"a":"Annabel)"}}) {
    const rlimit limit{size, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
    const std::string answer = ann.Ask(R"({"m":137,"a":"Annabel"})");
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_THAT(answer, testing::StartsWith(reply));
  }
  std::signal(SIGXFSZ, ignore);
}

// A disk that keeps the accounts waiting is nothing to the matches.
TEST_F(ServersTest, MatchesStepOnTimeWhateverTheAccountsDo) {
  Player ann = Register("Ann");
  ann.Social = std::make_unique<Line>(*this, Ports::Social);
  AccountStore held(_settings.Folder + "/accounts.db");
  using Clock = std::chrono::steady_clock;
  Clock::duration longest{};
  held.Together([&] {
    ann.Social->Send(R"({"m":1,"p":")" + ann.Id + R"(","a":")" + ann.Token + R"("})");
    const auto begin = Clock::now();
    House->Run([&, last = begin]() mutable {
      longest = std::max(longest, Clock::now() - std::exchange(last, Clock::now()));
      return last > begin + std::chrono::seconds(1);
    });
  });
  EXPECT_LT(longest, std::chrono::milliseconds(1500));
}

TEST_F(ServersTest, WhoeverRunsThemCanTellEverybodySomething) {
  // The data, with notices of its own.
  const std::filesystem::path data = _settings.Folder + "/data", real = std::exchange(_settings.Data, data);
  std::filesystem::create_directory(data);
  for (const char* name : {"config", "ApplicationConfig.json"})
    std::filesystem::create_symlink(std::filesystem::absolute(real / name), data / name);
  const std::string offers = core::ReadFile(real / "servers.json");
  const auto announce = [&](const std::string& news, int lowestBuild, const std::string& maintenance) {
    auto json = describe::ParseJson(offers);
    json["news"] = describe::ParseJson(news);
    json["lowestBuild"] = lowestBuild;
    json["maintenance"]["text"] = maintenance;
    json["maintenance"]["until"] = core::FormatTime(Time.Now() + std::chrono::hours(1));
    std::ofstream(data / "servers.json") << json;
    // The clock of files may be a coarse one.
    static int written = 0;
    std::filesystem::last_write_time(data / "servers.json", std::filesystem::file_time_type::clock::now() +
                                                                std::chrono::seconds(++written));
    Time.Advance(std::chrono::seconds(6));
  };
  announce(R"({"address": "", "items": 3})", 0, "");
  Start();
  Player ann = Register("Ann");
  EXPECT_THAT(SignIn(ann), HasSubstr(R"("ik":0,"il":true)"));
  announce(R"({"address": "https://news", "items": 5})", 0, "");
  EXPECT_THAT(SignIn(ann), HasSubstr(R"("ik":2,"il":false,"im":"https://news")"));
  ann.Ask(core::Request(Normal::SetNewsTimestamp));
  EXPECT_THAT(SignIn(ann), HasSubstr(R"("ik":0,"il":false)"));

  const auto tryToEnter = [&](int build) {
    ann.Social = std::make_unique<Line>(*this, Ports::Social);
    AuthenticationRequest request;
    request.PlayerId = ann.Id;
    request.AuthToken = ann.Token;
    request.BuildNumber = build;
    ann.Social->Send(core::Serialize(request));
    return ann.Social->Next();
  };
  announce("{}", 200, "");
  EXPECT_THAT(tryToEnter(199), HasSubstr(R"("hf":200)"));
  ann.Social->Send(R"({"m":37})");
  EXPECT_EQ(ann.Social->Next(), "gone");
  tryToEnter(200);
  EXPECT_THAT(ann.Ask(core::Request(Normal::Heartbeat)), HasSubstr(R"("r":0)"));

  ann.Told.clear();
  announce("{}", 0, "Back soon");
  const std::string closed = R"({"m":63,"r":0,"a":"Back soon","b":35)";
  EXPECT_THAT(ann.Social->Next(), testing::StartsWith(closed));
  EXPECT_EQ(ann.Social->Next(), "gone");
  EXPECT_THAT(tryToEnter(200), testing::StartsWith(closed));
  announce(R"({"adress": ""})", 0, "");
  EXPECT_THAT(tryToEnter(200), testing::StartsWith(closed)) << "a misspelled name changes nothing";
  announce("{}", 0, "");
  EXPECT_THAT(tryToEnter(200), HasSubstr(R"({"m":1,"r":0)"));
}

TEST_F(ServersTest, WhoPlaysAsTheyStopKeepsTheMatchAndKnowsAtOnce) {
  Player ann = Register("Ann");
  const auto client = Play(ann, {});
  const auto isIn = [&](HeadlessClient::State state) {
    return Until([&] {
      (*client)->Update();
      return (*client)->GetState() == state;
    });
  };
  ASSERT_TRUE(isIn(HeadlessClient::State::Playing));
  House->Run([] { return true; });
  EXPECT_GT(House->GetAccounts().Get(ann.Id).GetCrowns(), 0);
  const core::Time before = Time.Now();
  EXPECT_TRUE(isIn(HeadlessClient::State::Disconnected));
  EXPECT_LT(Time.Now() - before, std::chrono::seconds(10)) << "by itself it would wait longer";
}

// Friends would need a new one.
TEST_F(ServersTest, AMistypedAddressLeavesTheCertificateAsItIs) {
  const std::string file = House->GetCertificateFile(), before = core::ReadFile(file);
  House.reset();
  _settings.Address = "203.0.113.9";
  EXPECT_THROW(Start(), std::runtime_error);
  EXPECT_EQ(core::ReadFile(file), before);
}

// Its game is too old, or it waits for its deletion. Each connection gets its answer before it has to go.
TEST_F(ServersTest, AnAccountThatDoesNotGetInHasFewPlaces) {
  Player ann = Register("Ann");
  for (const bool isLeaving : {false, true}) {
    if (isLeaving) {
      SignIn(ann);
      ann.Ask(core::Request(Normal::ScheduleDeletion));
    }
    const char* const answer = isLeaving ? R"({"m":177,)" : R"({"m":1,"r":0)";
    std::vector<std::unique_ptr<Line>> lines;
    for (int i = 0; i < 8; ++i) {
      lines.push_back(std::make_unique<Line>(*this, Ports::Social));
      lines.back()->Send(R"({"m":1,"p":")" + ann.Id + R"(","a":")" + ann.Token + R"("})");
      EXPECT_THAT(lines.back()->Next(), HasSubstr(answer));
    }
    const auto countOpen = [&] {
      return std::ranges::count_if(lines, [](const auto& line) { return !line->Stream.IsDisconnected(); });
    };
    EXPECT_TRUE(Until([&] { return countOpen() == 5; }));
  }
}

// Neither drives the other out: both would come back again and again.
TEST_F(ServersTest, AnAccountCanBeOpenOnTwoDevices) {
  Player phone = Register("Ann"), bob = Register("Bob");
  bob.Ask(FriendRequest(phone.Id));
  phone.Ask(AcceptFriendInviteRequest(bob.Id));
  Player tablet{phone.Id, phone.Token, {}, {}};
  SignIn(tablet);
  phone.Told.clear();
  for (Player* device : {&phone, &tablet}) {
    EXPECT_EQ(device->Ask(core::Request(Normal::Heartbeat)), R"({"m":37,"r":0})");
  }
  bob.Ask(SetPlayerStateRequest(PlayerState::Shop));
  for (Player* device : {&phone, &tablet}) {
    EXPECT_EQ(device->Social->Next(), R"({"m":45,"r":0,"f":{"p":")" + bob.Id + R"(","s":6}})");
  }
  // Nor does one that comes back again and again, though its old lines still look open.
  tablet.DeviceId = "tablet";
  std::vector<std::unique_ptr<Line>> lost;
  for (int i = 0; i < 6; ++i) {
    lost.push_back(std::move(tablet.Social));
    SignIn(tablet);
  }
  ASSERT_EQ(phone.Ask(core::Request(Normal::Heartbeat)), R"({"m":37,"r":0})") << "it drove the phone out";
  // Friends see the player until the last one is gone.
  bob.Ask(core::Request(Normal::Heartbeat));
  bob.Told.clear();
  lost.clear();
  tablet.Social.reset();
  std::string told = bob.Social->Next();
  EXPECT_THAT(told, HasSubstr(R"("s":1)"));
  phone.Social.reset();
  while (told.find(R"("s":1)") != std::string::npos) told = bob.Social->Next();
  EXPECT_THAT(told, HasSubstr(R"("s":3)"));
}

// Else the one would show money that the other has spent, and buy today's offers at the prices of
// yesterday's.
TEST_F(ServersTest, BothDevicesKnowWhatIsLeftAndWhatIsOnOffer) {
  using namespace std::chrono_literals;
  const auto untilMidnight = [&] { return 24h - Time.Now().time_since_epoch() % 24h; };
  // Time passes while this waits for answers, the more so the busier the machine is.
  Time.Advance(untilMidnight() - 10min);
  Player phone = Register("Ann"), tablet{phone.Id, phone.Token, {}, {}}, bob = Register("Bob");
  House->GetAccounts().MakeFriends(phone.Id, bob.Id);
  SignIn(tablet);
  const auto getNews = [&] {
    phone.Told.clear();
    phone.Ask(core::Request(Normal::Heartbeat));
    AuthenticationResponse news;
    for (const std::string& told : phone.Told) {
      if (told.starts_with(R"({"m":1,)")) describe::ReadJson(describe::ParseJson(told), news);
    }
    // With a new account the game has forgotten what friends are doing.
    if (!phone.Told.empty()) {
      EXPECT_THAT(phone.Told.back(), HasSubstr(R"({"m":44,"r":0,"f":[{"p":")" + bob.Id));
    }
    return news.GachaDailyOffers;
  };
  EXPECT_TRUE(getNews().dailyKey.empty());
  EXPECT_THAT(tablet.Ask(BuyDailyGachaRequest("free")), HasSubstr(R"("r":0)"));
  const GachaDailyOffers before = getNews();
  ASSERT_TRUE(before.offerState.Find("free"));
  EXPECT_TRUE(before.offerState.Find("free")->purchased);
  Time.Advance(untilMidnight());
  SignIn(tablet);
  EXPECT_NE(getNews().dailyKey, before.dailyKey);
}

TEST_F(ServersTest, ADeletionIsCountedDownAndCanBeTakenBackUntilItHappens) {
  Player ann = Register("Ann");
  EXPECT_EQ(ann.Ask(core::Request(Normal::ScheduleDeletion)), R"({"m":176,"r":0})");
  const auto comeBack = [&] {
    ann.Social = std::make_unique<Line>(*this, Ports::Social);
    ann.Social->Send(R"({"m":1,"p":")" + ann.Id + R"(","a":")" + ann.Token + R"("})");
    return ann.Social->Next();
  };
  const auto secondsLeft = [&] {
    ScheduledDeletionResponse deletion;
    describe::ReadJson(describe::ParseJson(comeBack()), deletion);
    return deletion.secondsRemaining;
  };
  constexpr std::int64_t Day = 86'400;
  EXPECT_NEAR(secondsLeft(), 30 * Day, 100);
  Time.Advance(std::chrono::hours(29 * 24));
  EXPECT_NEAR(secondsLeft(), Day, 100);
  EXPECT_EQ(Post(R"({"m":36,"p":")" + ann.Id + R"(","a":")" + ann.Token + R"("})"), R"({"m":36,"r":0})");
  EXPECT_THAT(comeBack(), HasSubstr(R"({"m":1,"r":0)"));

  SignIn(ann);
  ann.Ask(core::Request(Normal::ScheduleDeletion));
  Time.Advance(std::chrono::hours(31 * 24));
  EXPECT_TRUE(Until([&] { return !House->GetAccounts().Find(ann.Id); }));
}

TEST_F(ServersTest, ALinkedDeviceGetsTheOthersAccountOnce) {
  Player phone = Register("Phone"), tablet = Register("Tablet");
  StartLinkDeviceResponse code;
  describe::ReadJson(
      describe::ParseJson(Post(core::Serialize(StartLinkDeviceRequest(phone.Id, phone.Token)))), code);
  CompleteLinkDeviceRequest link(tablet.Id, tablet.Token);
  link.Token = "guess";
  EXPECT_EQ(Post(core::Serialize(link)), R"({"m":34,"r":2})");
  link.Token = code.TokenToDisplay;
  std::ranges::transform(link.Token, link.Token.begin(), [](char letter) { return std::toupper(letter); });
  // The device is the one that signed in last.
  AuthenticationRequest request;
  request.PlayerId = tablet.Id;
  request.AuthToken = tablet.Token;
  request.DeviceId = "tablet";
  request.BuildNumber = NewestBuild;
  tablet.Ask(request);
  EXPECT_EQ(Post(core::Serialize(link)), R"({"m":34,"r":0})");
  const std::string again = R"({"m":1,"u":"Tablet","d":"tablet"})";
  EXPECT_THAT(Post(again), HasSubstr(R"("p":")" + phone.Id));
  EXPECT_THAT(Post(again), testing::Not(HasSubstr(phone.Id)));
}

TEST_F(ServersTest, NobodyFillsTheDiskWithNewAccounts) {
  const core::Time begin = Time.Now();
  int registered = 0;
  while (registered < 100 && Post(core::Serialize(RegisterRequest())).starts_with("{")) {
    ++registered;
    Time.Set(begin);
  }
  EXPECT_EQ(registered, 60);
  Time.Advance(std::chrono::seconds(11));
  Register("Ann");
}

// VEXMOOR_SOAK=SECONDS plays that long, one match after the other.
TEST_F(ServersTest, TwelveFriendsPlayAndEveryMatchEndsOnTheirAccounts) {
  using Type = netplay::gameserver::PartyRequest::PartyRequestType;
  constexpr std::size_t Count = 12, PartySize = 3;
  const char* const soak = std::getenv("VEXMOOR_SOAK");
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(soak ? std::atoi(soak) : 0);
  std::vector<Player> players;
  for (std::size_t i = 0; i < Count; ++i) players.push_back(Register("Player" + std::to_string(i)));
  for (std::size_t i = 0; i < Count; ++i) {
    Player& other = players[(i + 1) % Count];
    EXPECT_EQ(players[i].Ask(FriendRequest(other.Id)), R"({"m":22,"r":0})");
    EXPECT_EQ(other.Ask(AcceptFriendInviteRequest(players[i].Id)), R"({"m":17,"r":0})");
  }

  std::size_t memory = 0;
  for (int match = 1; match == 1 || std::chrono::steady_clock::now() < end; ++match) {
    // Whatever one does, both friends hear it once.
    for (Player& player : players) {
      player.Ask(core::Request(Normal::Heartbeat));
      player.Told.clear();
    }
    for (Player& player : players) player.Ask(SetPlayerStateRequest(PlayerState::Playing));
    const std::size_t away = static_cast<std::size_t>(match) % Count;
    const std::size_t friends[] = {(away + 1) % Count, (away + Count - 1) % Count};
    players[away].Social.reset();
    for (const std::size_t i : friends) {
      while (players[i].Told.empty() || players[i].Told.back().find(R"("s":3)") == std::string::npos) {
        players[i].Told.push_back(players[i].Social->Next());
      }
    }
    SignIn(players[away]);
    for (std::size_t i = 0; i < Count; ++i) {
      players[i].Ask(core::Request(Normal::Heartbeat));
      const bool isFriend = std::ranges::find(friends, i) != std::end(friends);
      EXPECT_EQ(players[i].Told.size(), i == away ? 0u : isFriend ? 4u : 2u) << i;
    }

    std::vector<std::unique_ptr<UdpHeadlessClient>> clients;
    const auto all = [&](auto condition) {
      return Until([&] {
        for (const auto& client : clients) (*client)->Update();
        return std::ranges::all_of(clients, [&](const auto& client) { return condition(**client); });
      });
    };
    const auto isInLobby = [](HeadlessClient& client) {
      return client.GetState() == HeadlessClient::State::InLobby;
    };
    for (const bool leads : {true, false}) {
      for (std::size_t i = 0; i < Count; ++i) {
        if ((i % PartySize == 0) != leads) continue;
        clients.push_back(Play(players[i], {{.partyId = "party" + std::to_string(i / PartySize),
                                             .partyRequestType = leads ? Type::CREATE : Type::JOIN,
                                             .partySize = PartySize}}));
      }
      if (leads) {
        ASSERT_TRUE(all(isInLobby));
      }
    }
    ASSERT_TRUE(all([](HeadlessClient& client) {
      return client.GetMatch() &&
             std::ranges::all_of(client.GetPlacements(), [](int place) { return place >= 0; });
    }));
    for (const Player& player : players) {
      const Account account = House->GetAccounts().Get(player.Id);
      EXPECT_EQ(account.Shown.teamGamesPlayed, match);
      const auto& quests = *account.Shown.QuestProgressions;
      const auto played = std::ranges::find(quests, 1004, &Quest::Progression::questId);
      EXPECT_EQ(played->goalProgress.at(0).progress, std::min(match, 10));
      EXPECT_GT(account.GetCrowns(), 0);
    }
    // Whose device shows the match hears of it there.
    const std::string news = fmt::format(R"({{"m":{},)", static_cast<int>(Normal::Autentication));
    for (std::size_t i = 0; i < Count; ++i) {
      players[i].Ask(core::Request(Normal::Heartbeat));
      const auto isNews = [&](const std::string& text) { return text.starts_with(news); };
      EXPECT_EQ(std::ranges::any_of(players[i].Told, isNews), i == away) << i;
    }

    std::size_t pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    if (match == 10) memory = resident;
    if (match > 10) {
      EXPECT_LT(resident, memory + memory / 10);
    }
    if (soak) fmt::print("Match {0}: {1} MB\n", match, resident / 256);
  }
}

class PartyTest : public ServersTest {
 protected:
  PartyTest() {
    Ann.Ask(FriendRequest(Bob.Id));
    Bob.Ask(AcceptFriendInviteRequest(Ann.Id));
  }
  // Without an id: a party of one's own.
  std::unique_ptr<Line> Connect(const Player& player, const std::string& partyId = "") {
    auto line = std::make_unique<Line>(*this, Ports::Party);
    using Type = netplay::partyserver::ConnectionRequest::PartyRequestType;
    PartyServerMessage message{.type = MessageType::CONNECT};
    message.connectionRequest = {.playerId = player.Id,
                                 .requestType = partyId.empty() ? Type::CREATE : Type::JOIN,
                                 .partyId = partyId,
                                 .authToken = player.Token};
    Say(*line, message);
    return line;
  }
  static void Say(Line& line, const PartyServerMessage& message) {
    line.Stream.SendData(PartySerializer::Serialize(message));
  }
  static PartyServerMessage Next(Line& line) {
    const std::string text = line.Next();
    return PartySerializer::Deserialize({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  }
  static bool IsRefused(Line& line) { return Next(line).connectionRequest && line.Next() == "gone"; }
  void Invite() {
    EXPECT_EQ(Ann.Ask(InviteFriendToPartyRequest(Bob.Id, "anywhere", Party)), R"({"m":139,"r":0})");
  }
  // Ann's party, with Bob in it.
  void Gather() {
    EXPECT_EQ(Ann.Ask(core::Request(Normal::RequestPartyServer)).substr(0, 14), R"({"m":138,"r":0)");
    A = Connect(Ann);
    Party = Next(*A).partyState.value().partyId;
    Invite();
    B = Connect(Bob, Party);
    EXPECT_EQ(Next(*B).partyState.value().players.size(), 2u);
    const auto joined = Next(*A).playerJoinedMessage.value().state.value();
    EXPECT_EQ(joined.playerId, Bob.Id);
    EXPECT_EQ(joined.engineVersion, Bob.EngineVersion);
  }

  Player Ann = Register("Ann"), Bob = Register("Bob");
  std::unique_ptr<Line> A, B;
  std::string Party;
};

TEST_F(PartyTest, GathersTalksAndIsSentToAMatch) {
  Player eve = Register("Eve");
  Gather();
  EXPECT_THAT(Ann.Ask(InviteFriendToPartyRequest(eve.Id, "anywhere", Party)), HasSubstr(R"("r":37)"));
  ReceivePartyInviteResponse invite;
  std::string told;
  while (!told.starts_with(R"({"m":140)")) told = Bob.Social->Next();
  describe::ReadJson(describe::ParseJson(told), invite);
  EXPECT_EQ(invite.partyId, Party);

  // Nobody hears himself, or can speak for others.
  PartyServerMessage chat{.type = MessageType::CHAT};
  chat.chatMessage = {.playerId = Ann.Id, .messageText = "hel\nlo\xE2\x80\xA8!"};
  chat.partyState = {.partyId = "another"};
  Say(*B, chat);
  const PartyServerMessage heard = Next(*A);
  EXPECT_EQ(heard.chatMessage.value().playerId, Bob.Id);
  EXPECT_EQ(heard.chatMessage->messageText, "hel lo !");
  EXPECT_FALSE(heard.partyState);
  PartyServerMessage kick{.type = MessageType::PLAYER_LEFT};
  kick.playerLeftMessage = {.playerId = Ann.Id, .wasKicked = true};
  Say(*B, kick);
  // Wherever the leader sends them, their tokens stay here.
  PartyServerMessage address{.type = MessageType::GAME_SERVER_ADDRESS};
  address.gameServerAddress = {.address = "192.0.2.1", .port = 1, .partyId = Party};
  Say(*A, address);
  const auto sent = Next(*B).gameServerAddress.value();
  EXPECT_EQ(fmt::format("{0}:{1} {2}", sent.address, sent.port, sent.partyId),
            fmt::format("{0}:{1} {2}", _settings.Address, Ports::Match, Party));

  // Who is kicked hears it like everybody else, and needs to be asked again.
  kick.playerLeftMessage->playerId = Bob.Id;
  Say(*A, kick);
  for (Line* line : {A.get(), B.get()}) EXPECT_EQ(Next(*line).playerLeftMessage.value().playerId, Bob.Id);
  EXPECT_TRUE(IsRefused(*Connect(Bob, Party)));
  // Nor do matches take him for one of them, though he comes first.
  using Type = netplay::gameserver::PartyRequest::PartyRequestType;
  const netplay::gameserver::PartyRequest party{
      .partyId = Party, .partyRequestType = Type::CREATE, .partySize = 1};
  for (const auto& [player, expected] : {std::pair(&Bob, HeadlessClient::State::Disconnected),
                                         std::pair(&Ann, HeadlessClient::State::InLobby)}) {
    const auto client = Play(*player, party);
    EXPECT_TRUE(Until([&, &expected = expected] {
      (*client)->Update();
      return (*client)->GetState() == expected;
    }));
  }
}

// A friend who comes just then would take the place of somebody who is ready.
TEST_F(PartyTest, OnlyWhoIsReadyIsCalledIntoTheMatch) {
  Player eve = Register("Eve");
  Ann.Ask(FriendRequest(eve.Id));
  eve.Ask(AcceptFriendInviteRequest(Ann.Id));
  Gather();
  Bob.Ask(ChangeUsernameRequest("Robert"));
  PartyServerMessage ready{.type = MessageType::UPDATE_PLAYER_LOBBY_STATE};
  ready.updatePlayerLobbyState = {
      .lobbyState = netplay::partyserver::PlayerLobbyState{.username = "Ann", .readyToPlay = true}};
  Say(*B, ready);
  EXPECT_EQ(Next(*A).updatePlayerLobbyState.value().lobbyState.value().username, "Robert");
  PartyServerMessage search{.type = MessageType::SET_PREGAME_STATE};
  search.setPregameStateMessage = {
      .pregameState = netplay::partyserver::SetPregameStateMessage::PregameState::FIND_SERVER};
  Say(*A, search);
  EXPECT_TRUE(Next(*B).setPregameStateMessage);

  Ann.Ask(InviteFriendToPartyRequest(eve.Id, "anywhere", Party));
  const auto e = Connect(eve, Party);
  EXPECT_EQ(Next(*e).partyState.value().players.size(), 3u);
  EXPECT_TRUE(Next(*B).playerJoinedMessage);
  PartyServerMessage address{.type = MessageType::GAME_SERVER_ADDRESS};
  address.gameServerAddress = {.partyId = Party};
  Say(*A, address);
  EXPECT_TRUE(Next(*B).gameServerAddress);
  PartyServerMessage chat{.type = MessageType::CHAT};
  chat.chatMessage = {.messageText = "We are off"};
  Say(*A, chat);
  EXPECT_TRUE(Next(*e).chatMessage) << "and hears nothing before it";

  // Matches have no place for who comes all the same, or leads the others elsewhere.
  using Type = netplay::gameserver::PartyRequest::PartyRequestType;
  using State = HeadlessClient::State;
  const std::tuple<const Player*, Type, State> all[] = {{&Bob, Type::CREATE, State::Disconnected},
                                                        {&Ann, Type::CREATE, State::InLobby},
                                                        {&eve, Type::JOIN, State::Disconnected},
                                                        {&Bob, Type::JOIN, State::InLobby}};
  std::vector<std::unique_ptr<UdpHeadlessClient>> clients;
  for (const auto& [player, type, expected] : all) {
    clients.push_back(Play(*player, {{.partyId = Party, .partyRequestType = type, .partySize = 2}}));
    EXPECT_TRUE(Until([&, &expected = expected] {
      for (const auto& client : clients) (*client)->Update();
      return (*clients.back())->GetState() == expected;
    }));
  }

  // For the next match she is ready, too.
  EXPECT_TRUE(Next(*A).playerJoinedMessage);
  Say(*e, ready);
  EXPECT_TRUE(Next(*A).updatePlayerLobbyState);
  Say(*A, search);
  Say(*A, address);
  EXPECT_TRUE(Next(*e).setPregameStateMessage);
  EXPECT_TRUE(Next(*e).gameServerAddress);
}

// The others are told whose game is too old, and alone it finds no match, either.
TEST_F(PartyTest, AnotherSimulationShowsAndPlaysNowhere) {
  GetGameServerRequest request;
  Bob.EngineVersion = request.EngineVersion = vexmoorcore::EngineVersion - 1;
  SignIn(Bob);
  Gather();
  EXPECT_THAT(Bob.Ask(request), HasSubstr(R"("r":53)"));
}

// Everybody here has the same address, as in a school.
TEST_F(PartyTest, WhoWasKickedNeedsAMembersInvitation) {
  Gather();
  PartyServerMessage kick{.type = MessageType::PLAYER_LEFT};
  kick.playerLeftMessage = {.playerId = Bob.Id};
  Say(*A, kick);
  EXPECT_TRUE(Next(*B).playerLeftMessage);
  Player cat = Register("Cat");
  cat.Ask(FriendRequest(Bob.Id));
  Bob.Ask(AcceptFriendInviteRequest(cat.Id));
  cat.Ask(InviteFriendToPartyRequest(Bob.Id, "anywhere", Party));
  EXPECT_TRUE(IsRefused(*Connect(Bob, Party)));
  Invite();
  EXPECT_TRUE(Next(*Connect(Bob, Party)).partyState);
}

TEST_F(PartyTest, NobodyEntersInAnothersName) {
  Gather();
  Ann.Ask(InviteFriendToPartyRequest(Bob.Id, "anywhere", ""));
  for (const std::string& party : {std::string(), Party, std::string("unknown")}) {
    EXPECT_TRUE(IsRefused(*Connect(Bob, party))) << party;
    EXPECT_TRUE(IsRefused(*Connect(Ann, party))) << party;
  }
  Line stranger(*this, Ports::Party);
  stranger.Send("nonsense");
  EXPECT_EQ(stranger.Next(), "gone");
  // Both are still there: neither has heard anything.
  PartyServerMessage chat{.type = MessageType::CHAT};
  chat.chatMessage = {.messageText = "hello"};
  Say(*B, chat);
  EXPECT_TRUE(Next(*A).chatMessage);

  // Whose line broke comes back; so does who has signed in anew, though the old line still seems to be there.
  B.reset();
  EXPECT_TRUE(Next(*A).playerLeftMessage);
  B = Connect(Bob, Party);
  EXPECT_TRUE(Next(*B).partyState);
  EXPECT_TRUE(Next(*A).playerJoinedMessage);
  SignIn(Bob);
  const auto again = Connect(Bob, Party);
  EXPECT_TRUE(Next(*again).partyState);
  EXPECT_EQ(Next(*B).type, MessageType::HEARTBEAT);
  EXPECT_EQ(B->Next(), "gone");
  // The others hear nothing of that. An invitation outlives a connection, but not long.
  again->Stream.Disconnect();
  EXPECT_TRUE(Next(*A).playerLeftMessage);
  Time.Advance(std::chrono::minutes(3));
  EXPECT_TRUE(IsRefused(*Connect(Bob, Party)));
  Invite();
  SignIn(Bob);
  // A player's id is no secret.
  const std::string token = std::exchange(Bob.Token, Ann.Token);
  EXPECT_TRUE(IsRefused(*Connect(Bob, Party)));
  Bob.Token = token;
  B = Connect(Bob, Party);
  EXPECT_TRUE(Next(*B).partyState);
  // And whoever isn't signed in here can't come at all.
  B->Stream.Disconnect();
  Invite();
  Bob.Social.reset();
  while (Ann.Social->Next().find(R"("s":3)") == std::string::npos) {
  }
  EXPECT_TRUE(IsRefused(*Connect(Bob, Party)));
}

// Bob's line was dead, and nobody knew it.
TEST_F(PartyTest, AnInvitationIsRepeatedAsLongAsItLeadsSomewhere) {
  const auto makeParty = [this] {
    Ann.Ask(core::Request(Normal::RequestPartyServer));
    A = Connect(Ann);
    Party = Next(*A).partyState.value().partyId;
  };
  const auto hears = [this] {
    Bob.Told.clear();
    SignIn(Bob);
    return std::ranges::any_of(Bob.Told, [](const auto& text) { return text.starts_with(R"({"m":140)"); });
  };
  makeParty();
  Invite();
  EXPECT_TRUE(hears());
  Time.Advance(std::chrono::seconds(61));
  EXPECT_FALSE(hears()) << "phones show it for a minute";
  Invite();
  makeParty();
  EXPECT_FALSE(hears()) << "Ann isn't there any more";
}

// Bob has left over a dead line. Ann has only opened the game on another device.
TEST_F(PartyTest, WhoSignsInAnewMustStillBeThere) {
  Gather();
  SignIn(Ann);
  EXPECT_EQ(Next(*A).type, MessageType::HEARTBEAT);
  SignIn(Bob);
  const std::set<int> others = tests::FindSockets(_settings.Address);
  const auto dead = Connect(Bob, Party);
  EXPECT_TRUE(Next(*dead).partyState);
  tests::SetWires(_settings.Address, tests::Wires::OpenOnesDead, others);
  SignIn(Bob);
  EXPECT_EQ(Next(*A).playerLeftMessage.value().playerId, Bob.Id);
}

TEST_F(PartyTest, WhoFloodsItHasToGoAlone) {
  Gather();
  PartyServerMessage state{.type = MessageType::UPDATE_STATE};
  state.playerStateUpdate = {.playerState = netplay::partyserver::PlayerState::CHATTING};
  for (int i = 0; i < 1000; ++i) Say(*B, state);
  int heard = 0;
  PartyServerMessage last;
  while (!(last = Next(*A)).playerLeftMessage) ++heard;
  EXPECT_LE(heard, 100);
  EXPECT_EQ(last.playerLeftMessage->playerId, Bob.Id);
  Say(*A, state);
  EXPECT_TRUE(A->Stream.IsConnected());
}

TEST_F(PartyTest, WhoFloodsFriendsHasToGo) {
  Ann.Ask(core::Request(Normal::Heartbeat));
  Ann.Told.clear();
  EXPECT_THAT(Bob.Ask(InviteFriendToPartyRequest(Ann.Id, "anywhere", std::string(1000, 'x'))),
              HasSubstr(R"("r":1)"));
  for (int i = 0; i < 2000; ++i) Bob.Social->Send(core::Serialize(SetPlayerStateRequest(PlayerState::Shop)));
  int heard = 0;
  while (Ann.Social->Next().find(R"("s":3)") == std::string::npos) ++heard;
  EXPECT_LE(heard, 300);
  // A new connection doesn't help, but time does.
  Line again(*this, Ports::Social);
  again.Send(R"({"m":1,"p":")" + Bob.Id + R"(","a":")" + Bob.Token + R"("})");
  EXPECT_EQ(again.Next(), "gone");
  Time.Advance(std::chrono::seconds(11));
  SignIn(Bob);
}

}  // namespace
