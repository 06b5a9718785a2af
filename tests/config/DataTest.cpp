/*
 * Loads the game's configuration and text files and checks that they agree with each other and
 * with the match rules. The fixture reloads the configuration for each test and keeps references
 * into it; the tests walk one table and look its entries up in another. Texts are read as strict
 * JSON from the source tree, with English as the yardstick. EXPECT lets one run list many
 * mistakes, while ASSERT stands where going on would follow a null pointer or rely on a wrong
 * count.
 */
#include <algorithm>
#include <filesystem>

#include "config/Config.h"
#include "describe/Json.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "servers/accounts/Economy.h"
#include "support/Allocations.h"
#include "support/ClientTest.h"

// What the files of data/config and data/texts owe each other, and the match rules.
namespace {
using namespace nimbrel::vexmoor;
using nimbrel::describe::Json;
using nimbrel::vexmoor::config::Config;
using Store = records::StoreConfiguration;

class DataTest : public nimbrel::tests::ClientTest {
 protected:
  // Must stay above _store and _awards, which are bound to objects reached through it. Holding the
  // shared pointer keeps the configuration alive for the whole test.
  const std::shared_ptr<const Config> _config = [] {
    Config::Reload();
    return Config::Instance();
  }();
  const Store& _store = *_config->StoreConfiguration;
  const records::AwardConfiguration& _awards = *_config->AwardConfig;

  static Json Read(const std::string& path) {
    return nimbrel::describe::ParseJsonStrictly(nimbrel::tests::SourceText(path));
  }
};

TEST_F(DataTest, TheServersTakeIt) {
  EXPECT_NO_THROW(
      nimbrel::servers::EconomyData::Load(nimbrel::tests::SourcePath("data"), _config->QuestConfig));
}

TEST_F(DataTest, EverythingHasItsTextInEachLanguage) {
  const Json english = Read("data/texts/English.json");
  for (const auto& [id, product] : _store.All) {
    if (Store::IsAvatarStars(id)) continue;
    EXPECT_EQ(english["PRODUCTS"].value(std::to_string(id), ""), product->title) << id;
  }
  for (const auto& [id, challenge] : _awards.dailyChallenges.challenges) {
    EXPECT_EQ(english["CHALLENGES"].value(std::to_string(id), ""), challenge.title) << id;
  }
  for (const Json& language : Read("data/texts/languages.json")) {
    const std::string name = language["Name"];
    const Json texts = Read("data/texts/" + name + ".json");
    // A missing group ends the check before the group is indexed.
    const auto expect = [&](const std::string& group, const std::string& term) {
      EXPECT_TRUE(texts.contains(group) && texts[group].contains(term))
          << name << ": " << group << "/" << term;
    };
    // A term 12 in English asks each language for 12 and 12DESC; a term that already ends in DESC
    // gets no second one.
    for (const char* group : {"PRODUCTS", "CHALLENGES"}) {
      for (const auto& [term, text] : english[group].items()) {
        expect(group, term);
        if (!term.ends_with("DESC")) expect(group, term + "DESC");
      }
    }
    for (const auto& item : _config->VornGameConfig->Loots) expect("ITEMS", std::to_string(item.Id));
    const auto& quests = *_config->QuestConfig;
    std::vector<const nimbrel::vexmoorcore::Quest::Definition*> all = {&quests.dailyGachaQuest};
    for (const auto* list : {&quests.dailyQuests, &quests.onboardingQuests}) {
      for (const auto& quest : *list) all.push_back(&quest);
    }
    for (const auto* quest : all) {
      // Only the goals of the first step are looked at; at() throws for a quest without steps,
      // which fails the test.
      for (const auto& goal : quest->steps.at(0).goals) {
        std::string type(nimbrel::describe::EnumName(goal.type));
        std::transform(type.begin(), type.end(), type.begin(), [](char c) { return std::toupper(c); });
        // An item or a weapon category is enough by itself: a goal type named Abc then needs
        // ABC_ITEM_DESC, and ABC_DESC otherwise.
        const bool isOfItem =
            goal.itemId > 0 || goal.weaponCategory != nimbrel::vexmoorcore::WeaponCategory::None;
        expect("QUESTS", type + (isOfItem ? "_ITEM_DESC" : "_DESC"));
      }
    }
  }
}

TEST_F(DataTest, WhatTheCodeSaysHasATextInEachLanguage) {
  const std::string root = nimbrel::tests::SourcePath("");
  for (const Json& language : Read("data/texts/languages.json")) {
    const std::string name = language["Name"];
    const Json texts = Read("data/texts/" + name + ".json");
    for (const auto& file : std::filesystem::recursive_directory_iterator(root + "src")) {
      if (file.path().extension() != ".cpp") continue;
      const std::string code = nimbrel::tests::SourceText(file.path().string().substr(root.size()));
      // Each quote is tried as an opening one, closing quotes too. With "MENU/PLAY", from moves to
      // the M, end lands on the closing quote, and the term splits into MENU and PLAY. A literal
      // with a small letter or a space stops short of its quote and is passed over.
      for (std::size_t from = 0; (from = code.find('"', from)) != std::string::npos;) {
        // "GROUP/TEXT"; one that ends in _ is put together in the code.
        const std::size_t end = code.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_/", ++from);
        if (end == std::string::npos || code[end] != '"') continue;
        const std::string term = code.substr(from, end - from);
        const std::size_t slash = term.find('/');
        if (slash == std::string::npos || slash == 0 || term.ends_with('/') || term.ends_with('_')) continue;
        const std::string group = term.substr(0, slash), text = term.substr(slash + 1);
        EXPECT_TRUE(texts.contains(group) && texts[group].contains(text)) << name << ": " << term;
      }
    }
  }
}

TEST_F(DataTest, AnimalsAreThoseOfTheMatchRules) {
  for (const auto& animal : _config->VornGameConfig->AnimalConfig.Animals) {
    // Id 0 isn't looked up in the store; it is the one extra entry that the count below allows
    // for, so 12 avatars go with 13 animals.
    if (animal.Id == 0) continue;
    const auto product = _store.GetProduct(animal.Id);
    ASSERT_TRUE(product) << animal.Id;
    EXPECT_EQ(product->GetRare(), animal.Rarity) << animal.Id;
  }
  EXPECT_EQ(_store.avatars.Size() + 1, _config->VornGameConfig->AnimalConfig.Animals.size());
}

TEST_F(DataTest, LevelsOfAnimalsAndPlayersAreAllPriced) {
  ASSERT_EQ(_store.gachaConfig.upgradeCost.size(), 5u);
  for (int row = 0; row < 5; ++row) {
    EXPECT_EQ(_store.gachaConfig.GetMaxLevel(row), 8);
    // Level 8 is the highest, so 7 is the last level with an upgrade to pay for.
    EXPECT_GT(_store.gachaConfig.GetStarCostForUpgrade(row, 7), 0);
  }
  EXPECT_EQ(static_cast<int>(_awards.XpValues.size()), _awards.MaxLevel);
}

TEST_F(DataTest, TheCrownPathCanBeWalkedToItsEnd) {
  const auto& steps = _awards.ProgressionPath.Steps;
  ASSERT_EQ(steps.size(), 15u);
  bool hasCoins = false, hasItem = false, hasStars = false, hasMap = false;
  for (std::size_t i = 0; i < steps.size(); ++i) {
    const records::ProgressionPathStep& step = steps[i];
    EXPECT_EQ(static_cast<std::size_t>(step.Id), i + 1);
    EXPECT_GT(step.RatingRequired, i == 0 ? 0 : steps[i - 1].RatingRequired);
    // The screen shows the first kind that a step has.
    const int kinds = !step.Reward.gachaRewarded.IsEmpty() + (step.Reward.SoftCurrencyReward > 0) +
                      !step.Reward.Items.empty() + step.QuestsUnlocked + step.MapUnlocked;
    // Each condition adds 0 or 1. A step with both coins and a map would give 2, and one of them
    // would go unshown.
    EXPECT_EQ(kinds, 1) << i;
    hasCoins |= step.Reward.SoftCurrencyReward > 0;
    hasStars |= !step.Reward.gachaRewarded.IsEmpty();
    hasItem |= !step.Reward.Items.empty();
    hasMap |= step.MapUnlocked;
    const bool opensMap = std::ranges::any_of(_config->VornGameConfig->Levels, [&](const auto& level) {
      return level.UnlockedInProgressionPath && level.UnlockedLeague == nimbrel::describe::EnumName(step.Id);
    });
    // Holds both ways: a step that promises a map needs a level tied to its name, and such a level
    // needs the promise.
    EXPECT_EQ(opensMap, step.MapUnlocked) << i;
    for (const int item : step.Reward.Items) EXPECT_TRUE(_store.GetProduct(item)) << item;
    for (const auto& [animal, stars] : step.Reward.gachaRewarded)
      EXPECT_TRUE(_store.avatars.Contains(animal));
  }
  EXPECT_TRUE(hasCoins && hasItem && hasStars && hasMap);
  // The last step must be within reach: 10 animals with at most 500 each would allow it to ask for
  // 5000.
  EXPECT_GE(_awards.MaxProgressionPerAnimal * static_cast<int>(_store.avatars.Size()),
            steps.back().RatingRequired);
}

TEST_F(DataTest, WhatIsNamedExists) {
  int expected = 1;
  for (const auto& [id, icon] : _config->IconConfig->PlayerIcons) {
    // Ids must run 1, 2, 3 without a gap, in the order of the table.
    EXPECT_EQ(id, expected++) << "pictures are found by their place";
    EXPECT_TRUE(!icon.ItemReq || _store.GetProduct(*icon.ItemReq)) << id;
  }
  for (const auto& [id, achievement] : _awards.Achievements) {
    for (const auto& step : achievement.Steps) {
      EXPECT_TRUE(step.PlayerIcon == 0 || _config->IconConfig->HasConfig(step.PlayerIcon)) << id;
    }
  }
  for (const auto& [id, box] : _store.lootChests) {
    ASSERT_TRUE(box.crate) << id;
    for (const int item : box.crate->contents) EXPECT_TRUE(_store.GetProduct(item)) << item;
    // A draw lists percentages, with rarity 1 at index 0: {70, 25, 5} sums to 100 and needs
    // contents of rarities 1, 2 and 3, while a 0 asks for none.
    for (const auto& draw : box.crate->rarecontents_rarity) {
      int sum = 0;
      for (std::size_t rarity = 0; rarity < draw.size(); ++rarity) {
        sum += draw[rarity];
        const auto& contents = box.crate->contents;
        const bool exists = std::any_of(contents.begin(), contents.end(), [&](int item) {
          return _store.GetProduct(item)->rare == static_cast<int>(rarity) + 1;
        });
        EXPECT_TRUE(exists || draw[rarity] == 0) << id << " has nothing of rarity " << rarity + 1;
      }
      EXPECT_EQ(sum, 100) << id;
    }
  }
}

TEST_F(DataTest, LookingUpAsksForNoMemory) {
  const std::size_t before = nimbrel::tests::Allocations();
  // The result is kept in a bool and judged after the count, so the test macros add no allocations
  // in between. As && stops at the first miss, a true result also proves that all three lookups
  // ran.
  const bool found = Config::Instance()->StoreConfiguration->GetProduct(1003) &&
                     Config::Instance()->AwardConfig->GetAchievement(1) &&
                     Config::Instance()->QuestConfig->GetQuestDefinition(5);
  EXPECT_EQ(nimbrel::tests::Allocations(), before);
  EXPECT_TRUE(found);
}

}  // namespace
