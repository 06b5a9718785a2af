#include "netplay/GameData.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "describe/Json.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "support/ConsoleLines.h"
#include "support/Paths.h"
#include "support/TestRulesText.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoorcore;
using netplay::GameDataError;
using netplay::LoadQuestConfig;
using netplay::LoadVornConfig;
using Stat = ItemStateType;

std::string Replaced(std::string text, const std::string& from, const std::string& to) {
  const std::size_t at = text.find(from);
  EXPECT_NE(at, text.npos) << from;
  return at == text.npos ? text : text.replace(at, from.size(), to);
}

TEST(GameData, RulesTextGivesTheSameRules) {
  const auto built = tests::TestRules();
  const auto loaded = LoadVornConfig(tests::TestRulesText());
  EXPECT_EQ(loaded->MaxHealth, built->MaxHealth);
  EXPECT_EQ(loaded->GetAttackDamage(VornLootType::Mace, 2), built->GetAttackDamage(VornLootType::Mace, 2));
  EXPECT_EQ(loaded->GameModeConfigs[1]._commonCrate.Weights, built->GameModeConfigs[1]._commonCrate.Weights);
  EXPECT_EQ(loaded->Levels[1].FirstGameOnboardingSpawnPoints[0].WaitTime,
            built->Levels[1].FirstGameOnboardingSpawnPoints[0].WaitTime);
}

TEST(GameData, AbsentNumbersKeepTheirDefaults) {
  const auto rules = LoadVornConfig(R"({"GameConfig": {
      "GameModeConfigs": [{"NumberOfPlayers": 2}, {"NumberOfPlayers": 2}], "EyeOfTheStormSteps": [{}],
      "RespawnFramesRequired": [90], "StartPrimaryWeapon": 8000, "Levels": [],
      "Loots": [{"Id": 8000, "Sequence": [{"ComboStats": [
          {"Name": "FrameCountCharge", "Value": 1}, {"Name": "FrameCountAttack", "Value": 1},
          {"Name": "FrameCountCooldownHit", "Value": 1}, {"Name": "FrameCountCooldownMiss", "Value": 1}]}]}],
      "AnimalConfig": {"Animals": [{"Id": 0}]}, "FutureThing": 5}})");
  EXPECT_EQ(rules->OneOverFrameLengthInMilliseconds, 1966);
  EXPECT_EQ(rules->GameTimeFrames, 54000);
  EXPECT_EQ(rules->GameModeConfigs[0].MaxTickets, 15);
  EXPECT_EQ(rules->Mobs.SmallMob.CollisionKnockbackSpeed, -150);
  EXPECT_EQ(rules->AnimalConfig.RequiredLevelForAbility, 2);
}

TEST(GameData, BrokenRulesAreRefusedWithTheirPlace) {
  const std::string good = tests::TestRulesText();
  const std::pair<std::string, const char*> cases[] = {
      {"", "parse error"},
      {good.substr(0, good.size() / 2), "parse error"},
      {"[]", "GameConfig is missing"},
      {R"({"GameConfig": null})", "GameConfig is missing"},
      {R"({"GameConfig": {"Loots": []}})", "GameConfig.Levels is missing"},
      {Replaced(good, R"("Id":8002)", R"("Id":"8002")"), "GameConfig.Loots[1].Id: expected a whole number"},
      {Replaced(good, R"("Id":8002)", R"("Id":8000)"), "Loots[1]: the id 8000 is taken by Loots[0]"},
      {Replaced(good, R"("LevelEncoded":")", R"("LevelEncoded":"????)"), "Levels[0].LevelEncoded: "},
      {Replaced(good, R"("LevelEncoded":")", R"("LevelEncoded":"AAAA","Old":")"), "Levels[0].LevelEncoded: "},
  };
  for (const auto& [text, message] : cases) {
    try {
      LoadVornConfig(text);
      ADD_FAILURE() << message;
    } catch (const GameDataError& error) {
      EXPECT_THAT(error.what(), testing::StartsWith(message));
    }
  }
}

TEST(GameData, UnknownStatisticsArePassedOver) {
  const auto rules = LoadVornConfig(Replaced(tests::TestRulesText(), R"("GlobalStats":[)",
                                             R"("GlobalStats":[{"Name":"Charm","Value":3},)"));
  EXPECT_EQ(rules->Stat(VornLootType::Fists, ItemStateType::BreakingPower), 1);
}

TEST(GameData, Quests) {
  const char* text = R"({"questConfig": {
      "dailyQuestReward": {"currency": 7},
      "dailyQuests": [{"questId": 1, "steps": [{"goals": [{"type": "BreakLootBoxes", "amount": 4}]}]},
                      {"questId": 1, "steps": [{"goals": [{"type": 9, "amount": 8}]}], "reward": {"currency": 1}}],
      "onboardingQuests": [{"questId": 1001, "reward": {"currency": 2}}],
      "dailyGachaQuest": {"questId": 500}}})";
  const auto config = LoadQuestConfig(text);
  const Quest::Definition* daily = config->GetQuestDefinition(1);
  ASSERT_TRUE(daily);
  EXPECT_EQ(daily->reward.currency, 7);
  EXPECT_EQ(daily->steps[0].goals[0].type, Quest::Definition::GoalType::BreakLootBoxes);
  EXPECT_EQ(config->GetQuestDefinition(1001)->reward.currency, 2);
  EXPECT_EQ(config->GetQuestDefinition(500), &config->dailyGachaQuest);
  EXPECT_EQ(config->GetQuestDefinition(3), nullptr);  // the server may know more quests

  // A goal of another kind has counted different things. They stay what they are.
  const std::string goal = R"({"progress":2,"uniqueValues":["a",7,{"b":null}],"completed":false})";
  Quest::Progression::GoalProgress progress;
  EXPECT_EQ(describe::WriteJson(progress).dump(), R"({"progress":0,"uniqueValues":[],"completed":false})");
  describe::ReadJson(describe::ParseJson(goal), progress);
  EXPECT_EQ(describe::WriteJson(progress).dump(), goal);

  Quest quest{daily, Quest::Progression(1, 0, 1)};
  quest.progression.goalProgress[0].progress = 6;
  EXPECT_EQ(quest.GetProgressPercentage(0), 0.75f);
  EXPECT_EQ(quest.GetProgressPercentage(1), 0);
  quest.progression.stepIndex = 4;
  EXPECT_EQ(quest.GetProgressPercentage(0), 0);

  EXPECT_THROW(LoadQuestConfig(Replaced(text, "500", "1001")), GameDataError);
  EXPECT_THROW(LoadQuestConfig(Replaced(text, "dailyGachaQuest", "other")), GameDataError);
}

// The limits are those of the bits in which the values travel.
TEST(GameData, TheGamesOwnRulesCanBePlayed) {
  tests::ConsoleLines lines;
  const auto rules = LoadVornConfig(tests::SourceText("data/config/vornGameConfig.json"));
  EXPECT_EQ(lines, std::vector<std::string>());

  for (const GameModeConfig& mode : rules->GameModeConfigs) {
    EXPECT_LE(mode.NumberOfPlayers, 31);
    EXPECT_LE(mode.NumberOfTeams, 15);
    for (const LootDropChances* pool :
         {&mode._commonCrate, &mode._guaranteedWeapon, &mode._guaranteedWeaponEpic, &mode._guaranteedGear,
          &mode._guaranteedGearEpic, &mode.LegendaryWeapons, &mode.LegendaryGear, &mode.RareToEpicWeapons,
          &mode.RareToEpicGear}) {
      EXPECT_GT(pool->WeightSum, 0) << mode.Name;
      EXPECT_LT(pool->WeightSum, HuxRandom::LargestMax / 2) << "no room for the maps' biases";
    }
  }
  EXPECT_LT(rules->GetFramesBeforeMultiplyingStormDamage() + 20 * 150, 32768);
  EXPECT_TRUE(rules->GetLootConfig(rules->StartPrimaryWeapon));
  EXPECT_LE(rules->SpeedTileDurationFrames, 127);
  EXPECT_LE(rules->TargetLockFramesRequired, 127);

  using Stats = std::initializer_list<Stat>;
  for (const LootConfig& item : rules->Loots) {
    const auto most = [&](int limit, Stats stats) {
      int sum = 0;
      for (const Stat stat : stats) sum += item.Stats.Get(stat);
      EXPECT_LE(sum, limit) << item.Name << " " << describe::EnumName(*stats.begin());
    };
    most(127, {Stat::FrameCountKnockback});
    most(127, {Stat::MaxAmmo});
    most(127, {Stat::DropCountBase, Stat::DropCountRandomExtra});
    if (item.Stats.Has(Stat::ProjectileSpeed)) most(127, {Stat::ProjectileLifetime});
    if (item.Stats.Has(Stat::ThrowRadius)) most(126, {Stat::FuseLifetime, Stat::Duration});
    if (item.Id == VornLootType::HealingTotem) most(127, {Stat::Duration}), most(7, {Stat::Repeat});
    if (item.Id == VornLootType::DeepWater) most(255, {Stat::Duration});

    if (!VornConfig::IsWeapon(item.Id)) continue;
    ASSERT_EQ(item.Sequence.size(), 2u) << item.Name;
    for (const ComboSequence& combo : item.Sequence) {
      EXPECT_TRUE(combo.Polygon);
      for (const Stat stat : Stats{Stat::Damage, Stat::FrameCountCharge, Stat::FrameCountAttack,
                                   Stat::FrameCountCooldownHit, Stat::FrameCountCooldownMiss}) {
        EXPECT_TRUE(combo.HasStat(stat)) << item.Name << " " << describe::EnumName(stat);
      }
      EXPECT_LT(combo.GetStat(Stat::KnockbackSpeed, item.Id), 0) << item.Name << " pulls";
      EXPECT_LE(combo.GetStat(Stat::FrameCountKnockback, item.Id), 127);
    }
  }
  EXPECT_GE(rules->AnimalConfig.Animals.size(), 8u);
  for (const AnimalConfig::Animal& animal : rules->AnimalConfig.Animals) {
    EXPECT_TRUE(rules->GetLootConfig(animal.Ability)) << animal.Id;
    EXPECT_LE(animal.Crowns, FixedMath::Create(20, 100)) << animal.Id;
  }
}

TEST(GameData, TheGamesOwnQuests) {
  const auto quests = LoadQuestConfig(tests::SourceText("data/config/questConfig.json"));
  const auto rules = LoadVornConfig(tests::SourceText("data/config/vornGameConfig.json"));
  for (const auto* list : {&quests->dailyQuests, &quests->onboardingQuests}) {
    for (const Quest::Definition& quest : *list) {
      EXPECT_EQ(quests->GetQuestDefinition(quest.questId), &quest) << "two quests with one id";
      EXPECT_EQ(quest.IsOnboardingQuest(), list == &quests->onboardingQuests);
      EXPECT_FALSE(quest.reward.IsEmpty()) << quest.questId;
      for (const auto& step : quest.steps) {
        for (const auto& goal : step.goals) {
          EXPECT_GT(goal.amount, 0) << quest.questId;
          EXPECT_TRUE(goal.itemId == 0 || rules->GetLootConfig(goal.itemId)) << quest.questId;
        }
      }
    }
  }
}

}  // namespace
