#include "scenes/startup/ConfigUpdate.h"

#include <unistd.h>

#include <filesystem>

#include "core/net/Certificate.h"
#include "core/net/HttpsServer.h"
#include "core/net/IoThread.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "platform/device/Files.h"
#include "scenes/Components.h"
#include "support/ModelTest.h"
#include "support/Network.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using config::ApplicationConfig;
using config::Config;
using config::ConfigType;
using platform::Engine;
using platform::Files;
using platform::Node;
using scenes::ConfigUpdate;
using State = ConfigUpdate::ConfigFileState;

// A server of its own hands out the files that a test gives it.
class ConfigUpdateTest : public tests::ModelTest {
 protected:
  ConfigUpdateTest() {
    setenv("no_proxy", "127.0.0.1", 1);
    scenes::RegisterClient();
    core::MakeCertificate(_certificate, _certificate + ".key", {"IP:127.0.0.1"});
    _server.emplace(
        _io, core::Loggers::NetworkSocial, core::Endpoint::FromText("127.0.0.1", 0), _certificate,
        _certificate + ".key", [](const auto&...) { return ""; },
        [this](const std::string& path) -> std::optional<std::string> {
          const auto file = Served.find(path);
          return file == Served.end() ? std::nullopt : std::optional(file->second);
        });
    network::SocialServerModule::TrustedCertificate = _certificate;
    Provide("settings.json",
            R"({"ConfigurationAddress": "https://)" + _server->GetAddress().ToString() + R"(/config"})");
    Served["/config/9.1/awards.json"] = tests::SourceText("data/config/awards.json") + "\n";
    Served["/config/9.1/playerIconConfig.json"] = tests::SourceText("data/config/playerIconConfig.json");
    Config::Reload();
  }
  ~ConfigUpdateTest() override {
    Config::DeleteDownloadedFiles();
    ApplicationConfig::Instance().ServerConfigVersion.clear();
    ApplicationConfig::Instance().ServerConfigChecksums.reset();
    network::SocialServerModule::TrustedCertificate.clear();
    std::filesystem::remove(_certificate);
    std::filesystem::remove(_certificate + ".key");
  }

  // The status that is shown in the end.
  std::string Update(const std::string& version) {
    ApplicationConfig::Instance().ServerConfigVersion = version;
    platform::Scenes::Load("configupdate", platform::LoadMode::Single);
    Engine::Tick(0.01);
    const auto& screen = *Node::FindComponent<ConfigUpdate>();
    EXPECT_TRUE(tests::WaitFor([&] {
      _server->Update();
      Engine::Tick(0.01);
      return !screen.StatusText->Term().empty();
    }));
    EXPECT_EQ(screen.ProgressText->Text, "2/2");
    return screen.StatusText->Owner().Get<platform::Label>()->Text;
  }

  std::map<std::string, std::string> Served;
  const std::string _certificate = testing::TempDir() + "vexmoor-config-" + std::to_string(getpid()) + ".pem";
  core::IoThread _io;
  std::optional<core::HttpsServer> _server;
};

TEST_F(ConfigUpdateTest, NewFilesAreUsedFromTheNextStartOn) {
  EXPECT_FALSE(ConfigUpdate::IsNeeded());
  ApplicationConfig::Instance().ServerConfigVersion = "9.1";
  EXPECT_TRUE(ConfigUpdate::IsNeeded());
  Update("9.1");
  EXPECT_EQ(Files::Read("config/awards.json"), Served["/config/9.1/awards.json"]);
  Config::Reload();
  EXPECT_EQ(Config::Instance()->CurrentVersion, "9.1");
  EXPECT_FALSE(ConfigUpdate::IsNeeded());
  TickFor(2.1);
  EXPECT_TRUE(navigation::SceneIsLoaded::IsLoaded("softrestart"));
}

TEST_F(ConfigUpdateTest, ComesFromTheServersThatThePlayerHasChosen) {
  Provide("settings.json", R"({"ConfigurationAddress": "https://127.0.0.1:1/config"})");
  network::SocialServerModule::OverrideAddress = "127.0.0.1";
  network::SocialServer::Instance().TargetPOSTAddress = "https://" + _server->GetAddress().ToString();
  Update("9.1");
  network::SocialServerModule::OverrideAddress.clear();
  EXPECT_EQ(Files::Read("config/awards.json"), Served["/config/9.1/awards.json"]);
}

// Each leaves what was there before, and isn't tried again until the app is started anew.
TEST_F(ConfigUpdateTest, NothingIsKeptOfASetWithABrokenFile) {
  Update("9.1");
  const std::string whole = Served["/config/9.1/awards.json"];
  const struct {
    const char* Version;
    std::optional<std::string> Awards;
    const char* Error;
  } cases[] = {{"9.2", std::nullopt, "StatusError"},
               {"9.3", "", "ParseError"},
               {"9.4", whole.substr(0, whole.size() / 2), "ParseError"},
               {"9.5", "{}", "InvalidFile"}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.Version);
    const std::string folder = std::string("/config/") + one.Version;
    if (one.Awards) Served[folder + "/awards.json"] = *one.Awards;
    Served[folder + "/playerIconConfig.json"] = Served["/config/9.1/playerIconConfig.json"] + " ";
    EXPECT_THAT(Update(one.Version), testing::HasSubstr(one.Error));
    EXPECT_FALSE(ConfigUpdate::IsNeeded());
    EXPECT_EQ(Files::Read("config/awards.json"), whole);
    EXPECT_EQ(Files::Read("config/playerIconConfig.json"), Served["/config/9.1/playerIconConfig.json"]);
  }
  TakeErrors();
}

TEST_F(ConfigUpdateTest, AnAnswerIsCheckedAgainstTheServersChecksum) {
  const core::HttpReply reply{.ResponseCode = 200, .Error = {}, .Body = Served["/config/9.1/awards.json"]};
  EXPECT_EQ(ConfigUpdate::Check(ConfigType::Awards, reply), State::Success);
  EXPECT_EQ(ConfigUpdate::Check(ConfigType::Awards, {.ResponseCode = 0, .Error = "cut", .Body = reply.Body}),
            State::NetworkError);
  ApplicationConfig::Instance().ServerConfigChecksums = {{ConfigType::Awards, "another one"}};
  EXPECT_EQ(ConfigUpdate::Check(ConfigType::Awards, reply), State::InvalidFile);
}

}  // namespace
