/*
 * Checks the rules object that a match asks for damage, cooldowns, health, speeds, times and
 * places. Nearly every test gets its rules from TestRules, mostly handing it a lambda that changes
 * the raw config first, so the lookups are made on rules built from the changed values. One group
 * of tests pins exact results of the fixed-point sums, another what unknown ids and indexes out of
 * range answer. The long table of broken configs shows the other side: such values must be refused
 * with a RulesError while the rules are built, before a match can use them.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "engine/vexmoorcore/session/rules/RulesError.h"
#include "support/TestRules.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoorcore;
using tests::SetStat;
using tests::TestRules;
using Stat = ItemStateType;

// Combos up to 1 take the first sequence and those from 2 on the second, however large, so 99
// still answers 7. The spear keeps one sequence after pop_back and must answer its damage of 2 for
// every combo.
TEST(Rules, AimedAttacksUseTheSecondSequenceOrTheOnlyOne) {
  const auto rules = TestRules([](VornConfig& raw) {
    raw.Loots[1].Sequence[1].ComboStats[0].Value = 7;  // the sword's damage
    raw.Loots[2].Sequence.pop_back();
  });
  const std::pair<int, int> damageByCombo[] = {{-1, 2}, {0, 2}, {1, 2}, {2, 7}, {99, 7}};
  for (const auto& [combo, damage] : damageByCombo) {
    EXPECT_EQ(rules->GetAttackDamage(VornLootType::Sword, combo), damage) << combo;
    EXPECT_EQ(rules->GetAttackDamage(VornLootType::Spear, combo), 2) << combo;
  }
  // The flag picks between 10 and 20 frames, and the reduction for a hit is the difference of the
  // two.
  EXPECT_EQ(rules->GetAttackCooldownFrames(VornLootType::Sword, true, 2), 10);
  EXPECT_EQ(rules->GetAttackCooldownFrames(VornLootType::Sword, false, 2), 20);
  EXPECT_EQ(rules->GetAttackCooldownReductionForHit(VornLootType::Sword, 2), 10);
  const ComboSequence* combo = rules->GetWeaponComboSequence(VornLootType::Sword, 2);
  EXPECT_EQ(combo->Height, 104857);
  EXPECT_TRUE(rules->GetWeaponPolygon(VornLootType::Sword, 2));
}

// Item ids come from the network.
TEST(Rules, UnknownItemsAnswerNothing) {
  // No lookup may fail on an id that isn't in the config. Most answer 0 or null, but inertia falls
  // back to the general MassInertiaFactor, and ammunition to 6, or to no limit for id 0. The two
  // ends of int are in the list because arithmetic on an id before its check could overflow there.
  const auto rules = TestRules();
  for (const int id :
       {0, -1, 8011, 7999, 12004, 32767, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()}) {
    EXPECT_EQ(rules->GetLootConfig(id), nullptr) << id;
    EXPECT_EQ(rules->Stat(id, Stat::SprintSpeedPercentage), 0);
    EXPECT_EQ(rules->GetAttackChargeFrames(id, 2), 0);
    EXPECT_EQ(rules->GetWeaponPolygon(id, 2), nullptr);
    EXPECT_EQ(rules->GetAttackCooldownInertia(id, 2), rules->MassInertiaFactor);
    EXPECT_EQ(rules->GetMaxGearAmmo(id), id == 0 ? std::numeric_limits<int>::max() : 6);
  }
  // Known, but without any attack
  EXPECT_EQ(rules->GetAttackFrames(VornLootType::HeartPotion, 2), 0);
  EXPECT_EQ(rules->GetWeaponPolygon(VornLootType::HeartPotion, 2), nullptr);
}

TEST(Rules, CooldownInertiaIsInTenths) {
  const auto rules =
      TestRules([](VornConfig& raw) { SetStat(raw, VornLootType::Sword, Stat::CooldownInertia, 10); });
  // 65530 is 10 times 6553, the tenth of 65536 cut to an integer. Multiplying before dividing
  // would give 65536 and change the result.
  EXPECT_EQ(rules->GetAttackCooldownInertia(VornLootType::Sword, 2), 65530);
}

TEST(Rules, AnimalsAndLevelsScaleBaseValues) {
  AnimalConfig::Animal animal;
  animal.LevelModifiers = {3277, 3277};
  // 6554 is about a tenth of 65536 and 3277 about a twentieth. So 40 becomes 44, and two
  // compounded levels make about 48.5, which comes out as 49.
  EXPECT_EQ(AnimalConfig::GetAdjustedBaseStat(animal, 40, 6554, 0), 44);
  EXPECT_EQ(AnimalConfig::GetAdjustedBaseStat(animal, 40, 6554, 2), 49);
  EXPECT_EQ(AnimalConfig::GetAdjustedBaseStat(animal, 40, 6554, 50), 49);  // no more levels than there are
  animal.SpeedSprint = FixedMath::Half;
  // 60 and 10 percent are 66, and half as much again is 99.
  EXPECT_EQ(AnimalConfig::GetSpeedSprint(60, 10, {animal}), 99);

  const auto rules = TestRules();
  const AnimalConfig::Animal& neutral = *rules->AnimalConfig.GetDefaultAnimal();
  EXPECT_EQ(rules->GetMaxHealth({neutral, 2}), 12);
  EXPECT_EQ(rules->GetMaxHealth({neutral, 0, true}), rules->OnboardingMaxHealthForMainPlayer);
  // Both results fit a full health of 10: 25 percent is 2.5 and becomes 2, 33 percent is 3.3 and
  // becomes 3.
  EXPECT_EQ(rules->GetPercentageDamage(25, {neutral}), 2);  // halves round down
  EXPECT_EQ(rules->GetPercentageDamage(33, {neutral}), 3);
}

TEST(Rules, TimesAndTeams) {
  const auto rules = TestRules([](VornConfig& raw) {
    raw.RespawnFramesRequired = {150, 300, 450};
    raw.ExperienceStayingAliveRequirements = {60, 120};
    raw.ExperienceStayingAliveReward = {5, 10};
    raw.ExperienceStayingAliveMaxReward = 20;
    raw.StormFramesToFirstAnnouncement = 300;
    raw.EyeOfTheStormSteps = {{60, 600, 10, 900}, {60, 600, 5, 900}};
    raw.GameModeConfigs[0].NumberOfTeams = 0;
    raw.GameModeConfigs[1].NumberOfPlayers = 10;
  });
  // The number of deaths counts from 1 into the list. No death costs no wait, and from the third
  // on the last entry holds.
  const std::pair<int, int> respawn[] = {{0, 0}, {1, 150}, {3, 450}, {7, 450}};
  for (const auto& [deaths, frames] : respawn) EXPECT_EQ(rules->GetRespawnFramesRequired(deaths), frames);
  // The requirements are in seconds of 30 frames: 1800 frames are the first 60 seconds, 3600 the
  // 120 of the second entry. Past the last requirement the maximum is paid.
  const std::pair<int, int> experience[] = {{1799, 5}, {1800, 10}, {3600, 20}};
  for (const auto& [frames, reward] : experience)
    EXPECT_EQ(rules->GetExperienceForFramesAlive(frames), reward);
  // 300 frames to the announcement, then 60 + 600 + 900 for each of the two steps. The third
  // number of a step isn't counted.
  EXPECT_EQ(rules->GetFramesBeforeMultiplyingStormDamage(), 3420);
  // Mode 0 has no teams here, so a plain division would divide by zero. It answers 1 instead, as
  // does the index -1.
  const std::pair<int, int> perTeam[] = {{0, 1}, {1, 2}, {2, 1}, {-1, 1}};
  for (const auto& [mode, players] : perTeam) EXPECT_EQ(rules->GetNumberOfPlayersPerTeam(mode), players);
}

// Here the last entry wins without complaint, whereas a statistic that is repeated within a combo
// is refused, as the next test shows.
TEST(Rules, OfTwoEqualStatisticsTheLaterHolds) {
  const auto rules = TestRules([](VornConfig& raw) {
    raw.Loots[0].GlobalStats = {{Stat::Damage, 2}, {Stat::Rarity, 1}, {Stat::Damage, 5}};
  });
  EXPECT_EQ(rules->Stat(VornLootType::Fists, Stat::Damage), 5);
}

TEST(Rules, RefuseWhatNoMatchCouldBePlayedWith) {
  constexpr int Huge = std::numeric_limits<int>::max();
  struct Case {
    std::function<void(VornConfig&)> Break;
    const char* Message;
  };
  // Each lambda breaks one thing in a config that is otherwise valid, so the message must name
  // that very place. The health modifier of -2, for example, is added to one and would leave minus
  // the base health. The bow is an item that exists, yet not one to start with as primary weapon.
  const Case cases[] = {
      {[](VornConfig& raw) { raw.GameModeConfigs.pop_back(); }, "GameModeConfigs: "},
      {[](VornConfig& raw) { raw.GameModeConfigs[0].NumberOfTeams = -1; },
       "GameModeConfigs[0].NumberOfTeams: -1 is out of the range from 0 to 10"},
      {[](VornConfig& raw) { raw.GameModeConfigs[1].NumberOfPlayers = Huge; },
       "GameModeConfigs[1].NumberOfPlayers: "},
      {[](VornConfig& raw) { raw.RespawnFramesRequired.clear(); }, "RespawnFramesRequired: "},
      {[](VornConfig& raw) { raw.StartPrimaryWeapon = 0; }, "StartPrimaryWeapon: there is no weapon 0"},
      {[](VornConfig& raw) { raw.StartPrimaryWeapon = VornLootType::Bow; }, "StartPrimaryWeapon: "},
      {[](VornConfig& raw) { raw.MaxHealth = -1; }, "MaxHealth: "},
      {[](VornConfig& raw) { raw.AnimalConfig.Animals[1].MaxHealth = -2 * FixedMath::One; },
       "AnimalConfig.Animals[1], its health: "},
      {[](VornConfig& raw) { raw.SpeedRun = Huge; }, "SpeedRun: "},
      {[](VornConfig& raw) { raw.AnimalConfig.Animals[1].SpeedSprint = Huge; },
       "AnimalConfig.Animals[1], a speed: "},
      {[](VornConfig& raw) { SetStat(raw, VornLootType::Sword, Stat::KnockbackSpeed, -Huge); },
       "Loots[1].KnockbackSpeed: "},
      {[](VornConfig& raw) { raw.Loots[1].Sequence.clear(); }, "Loots[1]: a weapon needs FrameCountCharge"},
      {[](VornConfig& raw) { raw.MassInertiaFactor = 0; }, "MassInertiaFactor: "},
      {[](VornConfig& raw) { raw.MobSpawnPoints[1].SpawnMax = Huge; }, "MobSpawnPoints[1].SpawnMax: "},
      {[](VornConfig& raw) { raw.EyeOfTheStormSteps.clear(); }, "EyeOfTheStormSteps: "},
      {[](VornConfig& raw) { raw.AnimalConfig.Animals[0].Id = 5; }, "AnimalConfig: "},
      {[](VornConfig& raw) { raw.Loots[2].Id = raw.Loots[1].Id; },
       "Loots[2]: the id 8002 is taken by Loots[1]"},
      {[](VornConfig& raw) { raw.Loots[2].Id = 1 << 30; }, "Loots[2]: item ids run from 1 to 32767"},
      {[](VornConfig& raw) { raw.Loots[1].Sequence[1].ComboStats[1].Name = Stat::Damage; },
       "Loots[1].Sequence[1]: duplicate statistic Damage"},
      {[](VornConfig& raw) { raw.Levels[1].Id = raw.Levels[0].Id; },
       "Levels[1]: the id 1 is taken by Levels[0]"},
      {[](VornConfig& raw) { raw.Levels[0].KeyShrineConfigs.push_back(raw.Levels[0].KeyShrineConfigs[0]); },
       "Levels[0]: the tile "},
      {[](VornConfig& raw) { raw.Levels[0].RegularGameSpawnPoints[0].Points.clear(); },
       "Levels[0].RegularGameSpawnPoints: "},
  };
  // Building the rules has to throw, and getting past TestRules is itself the failure. Only the
  // start of the message is compared, which leaves its ending free to change.
  for (const Case& wrong : cases) {
    try {
      TestRules(wrong.Break);
      ADD_FAILURE() << wrong.Message;
    } catch (const RulesError& error) {
      EXPECT_THAT(error.what(), testing::StartsWith(wrong.Message));
    }
  }
}

TEST(Rules, LevelsKnowTheirShrinesAndStarts) {
  const auto rules = TestRules([](VornConfig& raw) {
    ShrineConfig shrine;
    shrine.ConfigId = 9;
    shrine.ShrineCenter = Vector2D::FromDoubles(3.5, -2.2);
    raw.Levels[0].ShrineConfigs = {shrine};
  });
  const LevelConfig& level = *rules->GetLevelConfig(1);
  // Tiles are found by rounding down, not towards zero: 3.5 lies in tile 3 and -2.2 in tile -3.
  // The map points into the level's own ShrineConfigs, so it has to be built for the vector that
  // the finished level holds.
  EXPECT_EQ(level.TileToShrine.at(CoordinateToSingle(3, -3)), &level.ShrineConfigs[0]);
  EXPECT_EQ(level.ShrinePosition.at(9), level.ShrineConfigs[0].ShrineCenter);
  EXPECT_EQ(rules->GetLevelConfig(77), nullptr);

  const SpawnPoint& start = level.RegularGameSpawnPoints[3];
  // The start point must match exactly. One raw unit beside it, far less than a tile, already
  // finds nothing.
  EXPECT_EQ(level.GetCameraPanFrom(start.Points[0]), start.CameraPanFrom);
  EXPECT_EQ(level.GetCameraPanFrom(start.Points[0] + Vector2D(Fixed{1}, Fixed{0})), std::nullopt);
  // An index outside the list falls back to the first point, on either side of the range.
  EXPECT_EQ(start.Get(-1), start.Points[0]);
  EXPECT_EQ(start.Get(static_cast<int>(start.Points.size())), start.Points[0]);
}

}  // namespace
