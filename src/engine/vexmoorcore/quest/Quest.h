#pragma once
#include <string>
#include <vector>

#include "describe/AnyValue.h"
#include "describe/Enums.h"
#include "describe/Fields.h"
#include "engine/vexmoorcore/session/rules/WeaponCategory.h"

namespace nimbrel::vexmoorcore {

// A task of one player ("win 3 games"): what the quest file asks for, and how far the player has come. The
// social server owns the progress; a match's server advances it, screens show it. Fields have the names of
// the JSON that files and servers send.
struct Quest {
  struct Reward {
    int currency = 0;
    int experience = 0;
    int tokens = 0;
    std::string gacha;  // id of a reward box

    bool IsEmpty() const { return currency == 0 && experience == 0 && tokens == 0; }

    static constexpr auto Fields() {
      return describe::List(
          describe::Field("currency", &Reward::currency), describe::Field("experience", &Reward::experience),
          describe::Field("tokens", &Reward::tokens), describe::Field("gacha", &Reward::gacha));
    }
  };

  struct Definition {
    enum class GoalType : int {
      Games,
      TopPlacement,
      TeamKills,
      Kills,
      Damage,
      Revive,
      Heal,
      Hit,
      Pickup,
      BreakLootBoxes,
      Walk,
      EnterHouses,
      OpenShrine,  // one that needs no keys
      OpenShop,    // a key shrine
      FriendGames,
      WinWithoutDying,
      Crowns,
      TeamBattles,
      SoloBattles,
    };
    enum class MapLocation : int { None, Pyramids };

    struct Goal {
      GoalType type = GoalType::Games;
      int amount = 0;
      int secondaryAmount = 0;  // TopPlacement: the worst place that counts, 1 is the winner's
      MapLocation location = MapLocation::None;
      int itemId = 0;  // below 1: any
      int eventId = 0;
      WeaponCategory weaponCategory = WeaponCategory::None;  // None: any

      static constexpr auto Fields() {
        using S = Goal;
        using describe::Field;
        // clang-format off
        return describe::List(
            Field("type",            &S::type),
            Field("amount",          &S::amount),
            Field("secondaryAmount", &S::secondaryAmount),
            Field("location",        &S::location),
            Field("itemId",          &S::itemId),
            Field("eventId",         &S::eventId),
            Field("weaponCategory",  &S::weaponCategory));
        // clang-format on
      }
    };

    struct MatchRules {
      enum class Type : int { Default, OneMatch, MultipleTimes };
      Type type = Type::Default;
      int numberOfMatches = 0;  // with MultipleTimes

      static constexpr auto Fields() {
        return describe::List(describe::Field("type", &MatchRules::type),
                              describe::Field("numberOfMatches", &MatchRules::numberOfMatches));
      }
    };

    // A player works on one step at a time, on all of its goals at once.
    struct Step {
      std::vector<Goal> goals;
      MatchRules matchRules;

      static constexpr auto Fields() {
        return describe::List(describe::Field("goals", &Step::goals),
                              describe::Field("matchRules", &Step::matchRules));
      }
    };

    int questId = 0;
    std::vector<Step> steps;
    Reward reward;  // daily quests all have the file's dailyQuestReward

    bool IsOnboardingQuest() const { return questId > 1000; }

    static constexpr auto Fields() {
      return describe::List(describe::Field("questId", &Definition::questId),
                            describe::Field("steps", &Definition::steps),
                            describe::Field("reward", &Definition::reward));
    }
  };

  enum class State : int { Pending, Unlocked, InProgress, Completed, Done, Cancelled };

  struct Progression {
    struct GoalProgress {
      int progress = 0;
      std::vector<describe::AnyValue> uniqueValues;  // for goals that count different things; none does yet
      bool completed = false;

      static constexpr auto Fields() {
        return describe::List(describe::Field("progress", &GoalProgress::progress),
                              describe::Field("uniqueValues", &GoalProgress::uniqueValues),
                              describe::Field("completed", &GoalProgress::completed));
      }
    };

    int questId = 0;
    int stepIndex = 0;
    std::vector<GoalProgress> goalProgress;  // beside the goals of the current step
    State state = State::Pending;
    int progressionForMultipleMatches = 0;  // matches counted for a MultipleTimes step
    bool nimbrel = false;                   // a goal advanced during the current match

    Progression() = default;
    Progression(int quest, int step, int numberOfGoals)
        : questId(quest),
          stepIndex(step),
          goalProgress(numberOfGoals > 0 ? static_cast<std::size_t>(numberOfGoals) : 0) {}

    bool AllGoalsAreDone() const;

    static constexpr auto Fields() {
      using S = Progression;
      using describe::Field;
      // clang-format off
      return describe::List(
          Field("questId",                       &S::questId),
          Field("stepIndex",                     &S::stepIndex),
          Field("goalProgress",                  &S::goalProgress),
          Field("state",                         &S::state),
          Field("progressionForMultipleMatches", &S::progressionForMultipleMatches),
          Field("nimbrel",                       &S::nimbrel));
      // clang-format on
    }
  };

  const Definition* definition = nullptr;  // in the QuestConfig, which outlives the quest
  Progression progression;

  // The step the player works on; null when the server's progress doesn't fit this client's quest file.
  const Definition::Step* CurrentStep() const;
  // Share of a goal of the current step, above 1 when the player went on. 0 for a goal that isn't there.
  float GetProgressPercentage(int goalIndex) const;
};

}  // namespace nimbrel::vexmoorcore

namespace nimbrel::describe {

template <>
struct EnumNames<vexmoorcore::Quest::Definition::GoalType> {
  using E = vexmoorcore::Quest::Definition::GoalType;
  static constexpr std::pair<std::string_view, E> Names[] = {{"Games", E::Games},
                                                             {"TopPlacement", E::TopPlacement},
                                                             {"TeamKills", E::TeamKills},
                                                             {"Kills", E::Kills},
                                                             {"Damage", E::Damage},
                                                             {"Revive", E::Revive},
                                                             {"Heal", E::Heal},
                                                             {"Hit", E::Hit},
                                                             {"Pickup", E::Pickup},
                                                             {"BreakLootBoxes", E::BreakLootBoxes},
                                                             {"Walk", E::Walk},
                                                             {"EnterHouses", E::EnterHouses},
                                                             {"OpenShrine", E::OpenShrine},
                                                             {"OpenShop", E::OpenShop},
                                                             {"FriendGames", E::FriendGames},
                                                             {"WinWithoutDying", E::WinWithoutDying},
                                                             {"Crowns", E::Crowns},
                                                             {"TeamBattles", E::TeamBattles},
                                                             {"SoloBattles", E::SoloBattles}};
};

template <>
struct EnumNames<vexmoorcore::Quest::Definition::MapLocation> {
  using E = vexmoorcore::Quest::Definition::MapLocation;
  static constexpr std::pair<std::string_view, E> Names[] = {{"None", E::None}, {"Pyramids", E::Pyramids}};
};

template <>
struct EnumNames<vexmoorcore::Quest::Definition::MatchRules::Type> {
  using E = vexmoorcore::Quest::Definition::MatchRules::Type;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"Default", E::Default}, {"OneMatch", E::OneMatch}, {"MultipleTimes", E::MultipleTimes}};
};

}  // namespace nimbrel::describe
