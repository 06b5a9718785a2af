/*
 * Checks the servers' data in two ways and returns the findings as lines of text, so that one run
 * shows them all. FindMistakesIn works on the raw JSON of one file: it compares the names with
 * those that a record lists in Fields, and looks for negative numbers. FindBrokenPromises takes
 * data that is already loaded and compares its parts with each other: quests with what matches
 * count, awards with the store, star prices with the animals. Neither changes the data, and an
 * empty list means that nothing was found.
 */
#include "servers/accounts/Promises.h"

#include <fmt/format.h>

#include <algorithm>

#include "core/Files.h"
#include "describe/Json.h"
#include "servers/social/Notices.h"

namespace nimbrel::servers {

using vexmoorcore::Quest;
using Definition = Quest::Definition;
using GoalType = Definition::GoalType;

namespace {

// Nobody is raised, entering a house is no happening, and places are known for no knockout.
bool IsCounted(const Definition::Goal& goal) {
  // All of this must hold: a goal with amount 0 is refused just like one that names a place.
  return goal.amount > 0 && goal.type != GoalType::Revive && goal.type != GoalType::EnterHouses &&
         goal.location == Definition::MapLocation::None;
}

// All of data/servers.json.
struct ServersFile : Offerings, Notices {
  // The file holds the members of both bases, so both lists are joined. A name that servers.json
  // may use has to be in one of them, or FindServersMistakes reports it.
  static constexpr auto Fields() {
    return Offerings::Fields().And(describe::Field("news", &ServersFile::News),
                                   describe::Field("lowestBuild", &ServersFile::LowestBuild),
                                   describe::Field("maintenance", &ServersFile::Maintenance));
  }
};

// Stands for the outer object of questConfig.json, whose member questConfig holds all the quests.
struct QuestFile {
  vexmoorcore::QuestConfig Quests;
  static constexpr auto Fields() {
    return describe::List(describe::Field("questConfig", &QuestFile::Quests));
  }
};

// Goes down through objects and arrays and joins the names on its way with dots. Elements of an
// array go by their index: -5 as the stars of the first daily offer is reported at
// dailyOffers.0.stars.
template <class Report>
void FindNegative(const describe::Json& json, const std::string& place, const Report& report) {
  if (json.is_number() && json.get<double>() < 0) report(place);
  if (!json.is_structured()) return;
  for (const auto& [key, element] : json.items())
    FindNegative(element, place.empty() ? key : place + "." + key, report);
}

// Record serves only for its names; no object of it is filled here. Unknown names come first in
// the result, then negative numbers, and one member can be there for both reasons.
template <class Record>
std::vector<std::string> FindMistakesIn(const std::string& file, const std::string& text) {
  std::vector<std::string> mistakes;
  const auto json = describe::ParseJson(text);
  describe::FindUnknownMembers<Record>(json, "", [&](const std::string& place) {
    mistakes.push_back(fmt::format("{}: {}: there is no such name", file, place));
  });
  FindNegative(json, "", [&](const std::string& place) {
    mistakes.push_back(fmt::format("{}: {}: below 0", file, place));
  });
  return mistakes;
}

}  // namespace

std::vector<std::string> FindServersMistakes(const std::string& text) {
  return FindMistakesIn<ServersFile>("servers.json", text);
}

std::vector<std::string> FindMistakes(const std::string& folder) {
  const auto read = [&](const std::string& file) { return core::ReadFile(folder + "/" + file); };
  std::vector<std::string> mistakes = FindServersMistakes(read("servers.json"));
  // The empty std::type_identity argument carries the type of the record, so that Record is
  // deduced in an ordinary call.
  const auto check = [&]<class Record>(const std::string& file, std::type_identity<Record>) {
    for (std::string& mistake : FindMistakesIn<Record>(file, read(file)))
      mistakes.push_back(std::move(mistake));
  };
  check("config/storeConfig.json", std::type_identity<vexmoor::records::StoreConfiguration>());
  check("config/awards.json", std::type_identity<vexmoor::records::AwardConfiguration>());
  check("config/playerIconConfig.json", std::type_identity<vexmoor::records::PlayerIconConfiguration>());
  check("config/questConfig.json", std::type_identity<QuestFile>());
  return mistakes;
}

// Store, Awards and Quests are read without a test, so they must be set. A problem doesn't end the
// search, and one quest can give several.
std::vector<std::string> FindBrokenPromises(const EconomyData& data) {
  std::vector<std::string> problems;
  const auto check = [&](const std::string& place, const Definition& quest, bool isCrownBox) {
    const auto tell = [&](const std::string& what) {
      problems.push_back(
          fmt::format("config/questConfig.json: {} (quest {}): {}", place, quest.questId, what));
    };
    // The size is compared first, so steps[0] is read only when there is exactly one step.
    if (quest.steps.size() != 1 || quest.steps[0].goals.empty()) tell("it needs one step with goals");
    for (const auto& step : quest.steps) {
      for (const Definition::Goal& goal : step.goals) {
        if (!IsCounted(goal)) tell(fmt::format("no match counts this {}", describe::EnumName(goal.type)));
        // Only ids above 0 are looked up; a goal with itemId 0 passes.
        if (goal.itemId > 0 && std::ranges::find(data.MatchItems, goal.itemId) == data.MatchItems.end())
          tell(fmt::format("no match has an item {}", goal.itemId));
      }
    }
    if (quest.reward.tokens != 0) tell("nobody pays tokens");
    // Both sides must agree: a daily quest with a gacha is reported, and so is dailyGachaQuest
    // without one.
    if (!quest.reward.gacha.empty() != isCrownBox)
      tell("the crown box is for its own quest, and no other box for any");
    if (!isCrownBox && quest.reward.IsEmpty()) tell("it has no reward");
  };
  // Indexes in the messages begin at 0: the third daily quest is dailyQuests[2].
  const auto checkAll = [&](const char* list, const std::vector<Definition>& quests) {
    for (std::size_t i = 0; i < quests.size(); ++i) check(fmt::format("{}[{}]", list, i), quests[i], false);
  };
  checkAll("dailyQuests", data.Quests->dailyQuests);
  checkAll("onboardingQuests", data.Quests->onboardingQuests);
  check("dailyGachaQuest", data.Quests->dailyGachaQuest, true);

  const auto& steps = data.Awards->ProgressionPath.Steps;
  for (std::size_t i = 0; i < steps.size(); ++i) {
    const auto tell = [&](const std::string& what) {
      problems.push_back(fmt::format("config/awards.json: progressionPath.steps[{}]: {}", i, what));
    };
    const auto& reward = steps[i].Reward;
    if (!steps[i].GachaRewardId.empty()) tell("the path gives no boxes");
    if (reward.SpinReward != 0 || reward.LevelReward != 0 || reward.progressionPathRating != 0) {
      tell("nobody pays spins, levels or crowns");
    }
    for (const int item : reward.Items) {
      if (!data.Store->GetProduct(item)) tell(fmt::format("there is no product {}", item));
    }
    // Only the animal is looked up; the number of stars isn't judged.
    for (const auto& [animal, stars] : reward.gachaRewarded) {
      if (!data.Store->avatars.Contains(animal)) tell(fmt::format("there is no animal {}", animal));
    }
  }

  const Offerings& offers = data.Offerings;
  // 100 percent still passes, which makes a thing free; 101 would bring its price below 0.
  // Negative discounts are found by FindNegative.
  const auto checkDiscount = [&](const std::string& place, int percent) {
    if (percent > 100) problems.push_back(fmt::format("servers.json: {}: above 100 percent", place));
  };
  checkDiscount("saleDiscount", offers.SaleDiscount);
  checkDiscount("animalDiscount", offers.AnimalDiscount);
  for (const Offerings::Offer& offer : offers.DailyOffers)
    checkDiscount(fmt::format("dailyOffers, \"{}\"", offer.Key), offer.Discount);
  // Prices go by rarity, not by animal, so two animals of the same unpriced rarity give two
  // problems.
  for (const auto& [id, animal] : data.Store->avatars) {
    if (!offers.StarPrices.Contains(animal.GetRare())) {
      problems.push_back(fmt::format("servers.json: starPrices: none for rarity {}, which animal {} has",
                                     animal.GetRare(), id));
    }
  }
  return problems;
}

}  // namespace nimbrel::servers
