/*
 * Checks how the configuration is put together from the app's own files and downloaded ones, and
 * what the game then reads from it: products, quests, icons, checksums, countries and texts. Most
 * tests put files in place, load them with Reload or ReloadOrFallBack and look at
 * Config::Instance(). Reload throws on a broken file, while ReloadOrFallBack logs the reason and
 * goes on with the app's own files. Expected error lines must be fetched with TakeErrors, since
 * leftover ones fail the test.
 */
#include "config/Config.h"

#include "config/AppSettings.h"
#include "config/CountryConfiguration.h"
#include "config/PlayerIcons.h"
#include "config/Texts.h"
#include "describe/Json.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "platform/ui/Localisation.h"
#include "records/Quests.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::config;
using nimbrel::core::Loggers;
using nimbrel::core::LogLevel;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ConfigTest : public nimbrel::tests::ClientTest {
 protected:
  // The application's settings outlive a test, and the checksum test leaves some behind, so each
  // test begins without them.
  ConfigTest() { ApplicationConfig::Instance().ServerConfigChecksums.reset(); }

  static std::string BuiltIn(const std::string& name) {
    return Config::GetText(ConfigFileLocation::Local, name);
  }
  // A failed ASSERT leaves only this helper: the test is marked as failed but runs on.
  static void Download(const std::string& name, const std::string& text) {
    ASSERT_TRUE(nimbrel::platform::Files::Write(Config::GetWritePath(name + ".json"), text));
  }
};

TEST_F(ConfigTest, ShippedFilesLoadWithoutALine) {
  Config::ReloadOrFallBack();
  EXPECT_THAT(Infos, IsEmpty());  // errors and warnings fail the test by themselves
  EXPECT_TRUE(Config::ConfigReadComplete);
  EXPECT_FALSE(Config::CorruptConfigFiles);
  const auto config = Config::Instance();
  EXPECT_EQ(config->CurrentVersion, "1.7.4");
  EXPECT_EQ(config->StoreConfiguration->GetProduct(1003)->GetPriceString(), "1000 coins ");
  // Without a reload in between, the same object is handed out again.
  EXPECT_EQ(Config::Instance(), config);
}

TEST_F(ConfigTest, AUselessDownloadEndsInOneLineAndTheAppsOwnFiles) {
  // Half of a JSON object lacks its closing brace, which makes a parse error certain.
  const auto cut = [](const std::string& text) { return text.substr(0, text.size() / 2); };
  // Each case names the downloaded file, its text and the start of the reason expected in the log.
  // The texts range from unreadable ones through the wrong kind of value to missing or doubled
  // entries.
  const std::tuple<const char*, std::string, const char*> cases[] = {
      {"storeConfig", cut(BuiltIn("storeConfig")), "storeConfig.json: parse error at line"},
      {"storeConfig", "null", "storeConfig.json: expected an object"},
      {"storeConfig", R"({"avatars": {}, "hats": {}})", "storeConfig.json: glasses is missing"},
      {"awards", cut(BuiltIn("awards")), "awards.json: parse error at line"},
      {"awards", R"({"dailyChallenges": {}})", "awards.json: xpValues is missing"},
      {"awards", R"({"dailyChallenges": {}, "xpValues": "none"})", "awards.json: xpValues: expected a list"},
      {"playerIconConfig", "[]", "playerIconConfig.json: expected an object"},
      {"playerIconConfig", R"({"icons": {}})", "playerIconConfig.json: playerIcons is missing"},
      {"playerIconConfig", R"({"playerIcons": {"1": {}, "2": {}, "1": {}}})",
       "playerIconConfig.json: playerIcons.1: stands there twice"},
      {"questConfig", "{}", "questConfig.json: questConfig is missing"},
      {"questConfig", R"({"questConfig": {"dailyQuests": []}})",
       "questConfig.json: questConfig.onboardingQuests is missing"},
      {"vornGameConfig", cut(BuiltIn("vornGameConfig")), "vornGameConfig.json: parse error at line"},
      {"vornGameConfig", "{}", "vornGameConfig.json: GameConfig is missing"},
      {"downloadedVersion", "57", "downloadedVersion.json: expected an object"},
  };
  for (const auto& [name, text, reason] : cases) {
    Download(name, text);
    Config::ReloadOrFallBack();
    // One matcher in ElementsAre demands exactly one line, so a fallback that complained twice
    // would fail.
    EXPECT_THAT(TakeErrors(),
                ElementsAre(HasSubstr(std::string("Try to use local files instead: ") + reason)));
    // The folder of downloads must be gone, which also lets the next case start without the file
    // of this one.
    EXPECT_FALSE(nimbrel::platform::Files::Exists("config")) << reason;
    EXPECT_TRUE(Config::ConfigReadComplete && !Config::CorruptConfigFiles) << reason;
    EXPECT_TRUE(Config::Instance()->StoreConfiguration->GetProduct(1000)) << reason;
  }
}

TEST_F(ConfigTest, AUselessDownloadThatCantBeDeletedIsLeftOut) {
  Config::Reload();
  for (const char* name : {"storeConfig", "awards", "playerIconConfig", "questConfig", "vornGameConfig"})
    Provide(std::string("config/") + name + ".json", BuiltIn(name));
  Download("awards", "{");
  const std::filesystem::path folder = DataFolder + "/config";
  // Deleting a file needs the right to write to its folder, so taking that right away makes the
  // deletion fail.
  permissions(folder, std::filesystem::perms(0555));
  // Everything can be deleted by root, as which tests may run.
  const uid_t self = geteuid();
  if (self == 0) {
    ASSERT_EQ(seteuid(65534), 0);
  }
  Config::ReloadOrFallBack();
  // The user comes back before the permissions do, because only a folder's owner or root may
  // change them. Both are restored ahead of the checks, so that a failure there can't leave them
  // changed.
  if (self == 0) {
    ASSERT_EQ(seteuid(0), 0);
  }
  permissions(folder, std::filesystem::perms(0755));
  EXPECT_TRUE(Config::ConfigReadComplete);
  // The broken awards file still lies in the folder, so a level above 0 shows that it was passed
  // over.
  EXPECT_GT(Config::Instance()->AwardConfig->MaxLevel, 0);
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("awards.json"), HasSubstr("Failed to delete")));
}

TEST_F(ConfigTest, ABrokenFileRaisesAndAnIncompleteOneOnlyMarks) {
  Config::Reload();
  const auto before = Config::Instance();
  Download("awards", "{");
  EXPECT_THROW(Config::Reload(), std::runtime_error);
  EXPECT_FALSE(Config::ConfigReadComplete);
  // A load that throws leaves the former configuration in use; only ConfigReadComplete tells of
  // the failure.
  EXPECT_EQ(Config::Instance(), before);

  Download("awards", R"({"dailyChallenges": {}})");
  Config::Reload();
  // A file that parses but lacks an entry doesn't throw. Reading counts as complete, and the
  // second flag is what tells callers of the damage.
  EXPECT_TRUE(Config::ConfigReadComplete && Config::CorruptConfigFiles);
  EXPECT_EQ(Config::Instance()->CurrentVersion, "");
  EXPECT_TRUE(Config::Instance()->StoreConfiguration->All.IsEmpty());
  // The incomplete load made a new, empty store. The configuration held from before keeps its
  // products, so whoever still holds it is not affected.
  EXPECT_FALSE(before->StoreConfiguration->All.IsEmpty());
}

TEST_F(ConfigTest, DownloadedFilesWinOneByOne) {
  // The three bytes in front are a UTF-8 byte order mark, which must not upset the parser.
  Download("awards",
           "\xEF\xBB\xBF"
           R"({"dailyChallenges": {}, "xpValues": [7], "maxLevel": 1})");
  // The lines about where files come from are wanted here. The level is put back after the load,
  // since the logger is shared with other tests.
  Loggers::Config.Level = LogLevel::Debug;
  Config::Reload();
  Loggers::Config.Level = LogLevel::Info;
  EXPECT_THAT(Infos, testing::IsSupersetOf({"Config:Config Awards.Init with Downloaded files",
                                            "Config:Config Quest.Init with Local files"}));
  const auto config = Config::Instance();
  // 7 is the single value of the downloaded list, so the awards can't have come from the app's own
  // file.
  EXPECT_EQ(config->AwardConfig->GetXpNeededToLevelUp(0), 7);
  for (const auto& [type, location] : {std::pair{ConfigType::Store, ConfigFileLocation::Local},
                                       {ConfigType::Awards, ConfigFileLocation::Downloaded},
                                       {ConfigType::Game, ConfigFileLocation::Local}}) {
    EXPECT_EQ(config->GetLocationForFile(type), location);
  }
  // Downloaded awards alone don't change the version; it becomes 57 only once
  // downloadedVersion.json is written and loaded.
  EXPECT_EQ(config->CurrentVersion, "1.7.4");
  EXPECT_EQ(Config::WriteJson({"57"}, Config::GetWritePath("downloadedVersion.json")),
            "{\n  \"downloadedVersion\": \"57\"\n}");
  Config::Reload();
  EXPECT_EQ(Config::Instance()->CurrentVersion, "57");
}

TEST_F(ConfigTest, QuestsOutliveAReloadAndUnknownOnesAreLeftOut) {
  using Progression = nimbrel::vexmoorcore::Quest::Progression;
  Config::Reload();
  const std::vector<Progression> progressions = {{1, 0, 1}, {99, 0, 1}, {500, 0, 1}};
  const auto quests = records::CreateQuests(Config::Instance()->QuestConfig, progressions);
  // The quests were made from the configuration that this reload replaces. Their steps and
  // definitions are read afterwards to show that they don't depend on its staying current.
  Config::Reload();
  // Of the three progressions, 99 has no quest in the file and costs one error line; 1 and 500
  // remain, in their order.
  ASSERT_EQ(quests.size(), 2u);
  EXPECT_EQ(quests[0].CurrentStep()->goals.size(), 1u);
  EXPECT_EQ(quests[1].definition->questId, 500);
  EXPECT_THAT(TakeErrors(), ElementsAre("Player:Left out quest 99, which isn't in the quest file"));
}

TEST_F(ConfigTest, ChecksumsLookPastSpaces) {
  const std::string text = "{ \"a\" : \"b c\",\r\n\t\"n\":\u00A01 }";
  // With no checksums set, no text counts as valid.
  EXPECT_FALSE(Config::HasValidChecksum(text, ConfigType::Awards));
  ApplicationConfig::Instance().ServerConfigChecksums = {
      {ConfigType::Awards, "b70d401e6810b45a578817c464296749dfdf1a7b"}};
  EXPECT_TRUE(Config::HasValidChecksum(text, ConfigType::Awards));
  // Other Unicode spaces and line separators stand in other places here, even inside the string,
  // and the checksum is still the same.
  EXPECT_TRUE(
      Config::HasValidChecksum("\u1680{\u2003\"a\":\"b\u3000c\",\u2028\"n\":1}\u0085", ConfigType::Awards));
  // The zero-width space U+200B doesn't count as a space, so it stays in the text and changes the
  // checksum.
  EXPECT_FALSE(Config::HasValidChecksum("{\"a\":\"bc\",\"n\":1\u200B}", ConfigType::Awards));
  // A type without a checksum of its own fails, even with a text that is valid for another.
  EXPECT_FALSE(Config::HasValidChecksum(text, ConfigType::PlayerIcon));
  Config::Reload();
  EXPECT_FALSE(Config::Instance()->HasValidChecksums());
}

TEST_F(ConfigTest, AnOlderServerHidesWhatItDoesNotKnow) {
  Provide("config/playerIconConfig.json", R"({"playerIcons": {"1": {}, "2": {"minBuild": 165}}})");
  ApplicationConfig& application = ApplicationConfig::Instance();
  // The application's settings are shared, so this copy is put back at the end.
  const ApplicationConfig before = application;
  EXPECT_EQ(application.GetMinBuild(), 172);
  Config::Reload();
  const auto config = Config::Instance();
  // A newer server, 175 against the app's 172, leaves the configuration as it is. An older one,
  // 160, lowers the minimum build and makes a new configuration.
  application.SetServerVersion(175);
  EXPECT_EQ(Config::Instance(), config);
  application.SetServerVersion(160);
  EXPECT_EQ(application.GetMinBuild(), 160);
  EXPECT_NE(Config::Instance(), config);
  // Icon 2 asks for build 165, more than 160, and leaves -1 in its place.
  EXPECT_THAT(PlayerIcons::GetPlayerIconList({}, false, false), ElementsAre(1, -1));
  application = before;
}

TEST_F(ConfigTest, OnlyIconsThatCameSinceTheLastLookAreNew) {
  Provide("config/playerIconConfig.json",
          R"({"playerIcons": {"1": {}, "2": {"lvlReq": 1}, "3": {}, "4": {"lvlReq": 2}}})");
  Config::Reload();
  std::vector<std::vector<int>> marked;
  PlayerIcons::OnNewIcons = [&](const std::vector<int>& positions) { marked.push_back(positions); };
  const auto look = [](int level, bool onlyVisible) {
    return PlayerIcons::GetPlayerIconList({level, 0, {}, {}}, true, onlyVisible);
  };
  // With onlyVisible false, an icon out of reach keeps its place as -1; with true it is left out.
  // This first look reports nothing as new, it only sets what later ones compare with.
  EXPECT_THAT(look(0, false), ElementsAre(1, -1, 3, -1));
  EXPECT_THAT(look(1, true), ElementsAre(1, 2, 3));
  EXPECT_THAT(look(2, true), ElementsAre(1, 2, 3, 4));
  // Positions count from 0: level 1 brings icon 2 at position 1, level 2 brings icon 4 at position
  // 3.
  EXPECT_THAT(marked, ElementsAre(ElementsAre(1), ElementsAre(3)));
  Config::Reload();
  look(2, true);
  // What has been seen outlives a reload, so the same icons aren't reported again.
  EXPECT_EQ(marked.size(), 2u);

  // Nothing to choose from is as good as no look at all.
  Provide("config/playerIconConfig.json", R"({"playerIcons": {"1": {"lvlReq": 1}}})");
  Config::Reload();
  EXPECT_THAT(look(0, true), IsEmpty());
  EXPECT_THAT(look(1, true), ElementsAre(1));
  EXPECT_EQ(marked.size(), 2u);
  // The callback refers to the local `marked` and must be gone before that is.
  PlayerIcons::OnNewIcons = nullptr;
}

TEST_F(ConfigTest, CountriesAndSettings) {
  EXPECT_EQ(CountryConfiguration::GetCountry(578).ToString(), "Norway:578");
  // An unknown code falls back to the country with code 840.
  EXPECT_EQ(CountryConfiguration::GetCountry(9999).NumericCode, 840);
  EXPECT_EQ(AppSettings::Instance()->EntrypointAddress, "localhost");
}

TEST_F(ConfigTest, IconsLieInTheAtlasOfTheirKind) {
  // 10000 and 10001 stand on either side of a border between atlases. The empty path of 11201
  // means that no sprite is provided and none may be found.
  const std::pair<int, std::string> cases[] = {
      {1003, "storeIconAvatarAtlas/1003"}, {2042, "storeIconHatAtlas/2042"},
      {901, "storeIconOtherAtlas/901"},    {10000, "storeIconOtherAtlas/10000"},
      {10001, "powerupiconsAtlas/10001"},  {11201, ""}};
  for (const auto& [id, path] : cases) {
    const auto sprite = path.empty() ? nullptr : Fake<nimbrel::platform::Sprite>();
    if (sprite) nimbrel::platform::Resources::Provide("Images/ui/store/" + path, sprite);
    // Asking with a product and asking with the bare number must lead to the same sprite.
    EXPECT_EQ(GetIcon(records::ShopProduct::CreateNewShopProduct(id, 1)), sprite) << id;
    EXPECT_EQ(GetIcon({}, id), sprite) << id;
  }
}

TEST_F(ConfigTest, TextsFollowTheLanguage) {
  Config::Reload();
  const auto config = Config::Instance();
  ASSERT_TRUE(nimbrel::platform::Localisation::SetLanguage("Arabic"));
  Config::OnLanguageChange();
  // The configuration held from before keeps its English title; the language change makes a new
  // one with Arabic texts.
  EXPECT_EQ(config->AwardConfig->GetDailyChallengeData(6)->title, "Last One Standing");
  EXPECT_EQ(Config::Instance()->AwardConfig->GetDailyChallengeData(6)->title, "آخر الصامدين");
  EXPECT_EQ(GetNameTerm(*config->StoreConfiguration->GetProduct(1000)), "PRODUCTS/1000");
  EXPECT_EQ(GetNameTerm(*config->StoreConfiguration->GetProduct(10000)), std::nullopt);
  EXPECT_EQ(GetLocalizedTitle(1000, "-"), "الثعلب");
  // Where no text is found, the second argument comes back. For a challenge name this also logs an
  // error, for a plain text it doesn't.
  EXPECT_EQ(GetLocalizedText(77, "-"), "-");
  EXPECT_EQ(GetLocalizedChallengeName(77, "Old"), "Old");
  EXPECT_THAT(TakeErrors(), ElementsAre("Localizaed challenge name not found 77  defaulting to Old"));
}

}  // namespace
