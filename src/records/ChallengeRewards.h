/*
 * Holds records of plain values, each with a Fields() that pairs its members with the names they
 * go by in a file. There is no logic here: no range is checked, nor whether one tier asks for more
 * than the one before.
 */
#pragma once
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "describe/OrderedMap.h"

// How arenas, challenges and offers of free gems are rewarded. No file of the current set has these.
namespace nimbrel::vexmoor::records {

struct ArenaTierConfig {
  int RequiredPoints = 0;
  int SoftCurrencyReward = 0;
  int ExperienceReward = 0;

  // The names are written out, so a member can be renamed freely, while a changed string changes
  // the format. A new member has to be listed here too, or whatever goes by this list passes it
  // over.
  static constexpr auto Fields() {
    return describe::List(describe::Field("requiredPoints", &ArenaTierConfig::RequiredPoints),
                          describe::Field("softCurrencyReward", &ArenaTierConfig::SoftCurrencyReward),
                          describe::Field("experienceReward", &ArenaTierConfig::ExperienceReward));
  }
};

struct ConsecutiveChallengeConfig {
  int SoftCurrencyReward = 0;
  int SpinReward = 0;

  static constexpr auto Fields() {
    return describe::List(
        describe::Field("softCurrencyReward", &ConsecutiveChallengeConfig::SoftCurrencyReward),
        describe::Field("spinReward", &ConsecutiveChallengeConfig::SpinReward));
  }
};

using ConsecutiveChallengeMap = describe::OrderedMap<int, ConsecutiveChallengeConfig>;

struct FreeGemsConfig {
  int Id = 0;
  std::string Title;
  std::string Text;
  int Image = 0;
  int Goal = 0;
  std::string Link;
  int Currency = 0;
  int Reward = 0;

  static constexpr auto Fields() {
    using S = FreeGemsConfig;
    using describe::Field;
    return describe::List(Field("id", &S::Id), Field("title", &S::Title), Field("text", &S::Text),
                          Field("image", &S::Image), Field("goal", &S::Goal), Field("link", &S::Link),
                          Field("currency", &S::Currency), Field("reward", &S::Reward));
  }
};

struct ClanChallengeConstant {
  int minBuild = 0;
  std::string postfixText;
  std::vector<int> tiers;

  // Here the members are spelled just as in the file, while the records above begin theirs with a
  // capital where the file has a small letter.
  static constexpr auto Fields() {
    return describe::List(describe::Field("minBuild", &ClanChallengeConstant::minBuild),
                          describe::Field("postfixText", &ClanChallengeConstant::postfixText),
                          describe::Field("tiers", &ClanChallengeConstant::tiers));
  }
};

}  // namespace nimbrel::vexmoor::records
