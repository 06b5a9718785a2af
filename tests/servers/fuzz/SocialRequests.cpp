// A player who is signed in asks for anything, with anything: the server answers on, and nobody ends up with
// debts or things twice. The first byte of five says what is asked for, the others are two members of the
// request.
#include <cstdlib>
#include <set>

#include "core/Files.h"
#include "core/json/JsonForm.h"
#include "netplay/GameData.h"
#include "servers/social/SocialServer.h"
#include "support/Paths.h"

using namespace nimbrel;
using namespace nimbrel::servers;

namespace {

struct World {
  World() {
    core::SetLogOutput([](core::LogSeverity, std::string_view) {});
    for (const char* name : {"Ann", "Bob"}) {
      Account account = Rules.CreateAccount("English");
      account.Shown.Username = name;
      account.Shown.SoftCurrency = account.Shown.HardCurrency = 100;
      account.Shown.progressionPerAnimal[1000] = 150;
      for (auto& quest : *account.Shown.QuestProgressions) quest.state = vexmoorcore::Quest::State::Completed;
      Accounts.Add(account);
      Ids.push_back(account.Id);
      vexmoor::records::AuthenticationRequest request;
      request.PlayerId = account.Id;
      request.AuthToken = Accounts.AddToken(account.Id);
      request.BuildNumber = 1000;  // old ones get no further
      Say(Ids.size(), core::Serialize(request));
    }
  }
  void Say(std::size_t client, const std::string& text) {
    Server.Receive(
        {static_cast<core::TcpServer::ClientId>(client), {}, {}, core::Bytes(text.begin(), text.end())});
    Server.Update();
  }

  core::ManualClock Time;
  core::IoThread Io;
  AccountStore Accounts{":memory:"};
  Economy Rules{
      Time,
      EconomyData::Load(tests::SourcePath("data"), netplay::LoadQuestConfig(core::ReadFile(
                                                       tests::SourcePath("data/config/questConfig.json")))),
      1};
  PartyGuests Guests{Time};
  SocialServer Server{Io,
                      Time,
                      Accounts,
                      Rules,
                      Guests,
                      tests::SourcePath("data/servers.json"),
                      core::Endpoint::FromText("127.0.0.1", 0)};
  std::vector<std::string> Ids;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static World world;
  static constexpr int requests[] = {0,   1,   2,   6,   17,  18,  19,  22,  31,  37,  40,  45,  47,
                                     75,  76,  85,  88,  93,  130, 132, 137, 138, 139, 147, 173, 176,
                                     182, 183, 184, 185, 186, 187, 188, 189, 190, 191, 192, 193, 999};
  static constexpr char keys[] = "aaaabbcimnopst";
  const std::string values[] = {"0",
                                "1",
                                "-1",
                                "2001",
                                "1001",
                                "6001",
                                "12001",
                                "102003",
                                "1000",
                                "99999999999",
                                "true",
                                "null",
                                R"("free")",
                                R"("1")",
                                R"("first1")",
                                R"("Zoe")",
                                "[]",
                                R"({"a":[1000,2001]})",
                                R"({"a":[-1]})",
                                "\"" + world.Ids[0] + "\"",
                                "\"" + world.Ids[1] + "\""};
  for (std::size_t i = 0; i + 5 <= size; i += 5) {
    std::string text = R"({"m":)" + std::to_string(requests[data[i] % std::size(requests)]);
    for (const std::size_t member : {i + 1, i + 3}) {
      text += ",\"";
      text += keys[data[member] % (std::size(keys) - 1)];
      text += "\":" + values[data[member + 1] % std::size(values)];
    }
    world.Say(1 + i % 2, text + "}");
    world.Time.Advance(std::chrono::minutes(data[i + 1]));
  }
  // Requests may have signed somebody out or asked for an end; the accounts are there all the same.
  for (const std::string& id : world.Ids) {
    const Account account = world.Accounts.Get(id);
    const auto& owned = account.Shown.ItemsOwned;
    if (account.Shown.SoftCurrency < 0 || account.Shown.HardCurrency < 0) std::abort();
    if (std::set(owned.begin(), owned.end()).size() != owned.size()) std::abort();
    for (const auto& [animal, status] : account.Shown.GachaStatus) {
      if (status.count < 0 || status.level < 0) std::abort();
    }
  }
  return 0;
}
