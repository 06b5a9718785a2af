/*
 * Tells a QuestTracker what has happened in a match and checks how far the goals of a quest
 * advance. TrackedQuest builds a session of three players in which the first carries the quest;
 * the tests call the tracker's On methods directly instead of playing frames. Progress is then
 * read from the player's progression, and reports to the player from the session's list of server
 * events. That list grows until it is cleared, so tests that compare reports take them after each
 * happening.
 */
#include "engine/vexmoorcore/quest/QuestTracker.h"

#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "support/TestRules.h"

namespace {

using namespace nimbrel::vexmoorcore;
using Definition = Quest::Definition;
using GoalType = Definition::GoalType;

// Player 0 works on a quest with these goals; 1 is a team mate, 2 an enemy. The tracker is told what the test
// says has happened.
class TrackedQuest {
 public:
  explicit TrackedQuest(std::vector<Definition::Goal> goals, int gameMode = VornConfig::GameModeVornTeam,
                        bool server = true) {
    Definition& quest = _quests.dailyGachaQuest;
    quest.questId = 7;
    // Step 0 is empty and the goals stand in step 1, which is the step that the progression below
    // starts in.
    quest.steps = {{}, {std::move(goals), {}}};
    _quests.Init();
    Session = VornSession::CreateSession(1, server, *_rules, &_rules->Levels[0], gameMode, _quests);
    // The number of goals is taken from the quest, because the parameter has been moved from by
    // now.
    const Quest::Progression progression(7, 1, static_cast<int>(quest.steps[1].goals.size()));
    // The order gives the ids 0, 1 and 2 that Me, Friend and Enemy stand for.
    for (const int team : {0, 0, 1}) {
      VornPlayerInfo info;
      info.Team = team;
      // All three share a party, the enemy included, which lets a FriendGames goal count.
      info.PartyHash = 99;
      // The list is still empty when the first player is made, so that one alone gets the
      // progression.
      Session->CreatePlayer({info, {}, Session->GetAllPlayers().empty() ? &progression : nullptr});
    }
  }
  VornPlayer& Player() { return *Session->GetPlayer(0); }
  QuestTracker& Tracker() { return Session->GetQuestTracker(); }
  Quest::Progression& Progression() { return Player().DailyGachaQuest->progression; }
  int GetProgress(int goal = 0) {
    return Progression().goalProgress[static_cast<std::size_t>(goal)].progress;
  }
  // Which progress the player was told of.
  std::vector<int> TakeReports() {
    std::vector<int> reports;
    for (const VornEvent& event : Session->GetAllServerEvents()) {
      if (const auto* quest = std::get_if<QuestEvent>(&event)) reports.push_back(quest->Progression);
    }
    // Other kinds of events go as well. The next call then tells just of what came after this one.
    Session->ClearAllServerEvents();
    return reports;
  }

 private:
  std::shared_ptr<const VornConfig> _rules = nimbrel::tests::TestRules([](VornConfig& rules) {
    for (LootConfig& item : rules.Loots) {
      // Goals that ask for a weapon category need an item that has one.
      if (item.Id == VornLootType::Sword) item.Category = WeaponCategory::Swords;
    }
  });
  QuestConfig _quests;

 public:
  // Declared after the rules and quests that CreateSession is given by reference, so it is
  // destroyed before them.
  std::unique_ptr<VornSession> Session;
};

constexpr int Me = 0, Friend = 1, Enemy = 2;
constexpr int MyTeam = 0, EnemyTeam = 1;

TEST(QuestTracker, CountsWhatTheGoalAsksFor) {
  using Tell = void (*)(QuestTracker&);
  constexpr int Sword = VornLootType::Sword, Mace = VornLootType::Mace, Bow = VornLootType::Bow;
  // Places count from 0. Second place is a 1, so it meets a TopPlacement goal of 2 but not one of
  // 1.
  constexpr Tell Win = [](QuestTracker& t) { t.OnGameOver(Me, 0); };
  constexpr Tell Second = [](QuestTracker& t) { t.OnGameOver(Me, 1); };
  // An elimination advances TeamKills and a knock-down advances Kills; neither stands in for the
  // other. The position here lies outside the Pyramids, which is why the goal with that location
  // stays at 0.
  constexpr Tell Eliminate = [](QuestTracker& t) { t.OnElimination(Me, Enemy, Vector2D()); };
  constexpr Tell KnockDown = [](QuestTracker& t) { t.OnKnockdown(Me, Sword, Enemy); };
  // The 3 at the end doesn't matter to the goal: one call counts as one. Pickups differ, where a
  // count of 3 advances the goal by 3.
  constexpr Tell Hurt = [](QuestTracker& t) { t.OnDamage(Me, MyTeam, Enemy, EnemyTeam, Sword, 3); };
  constexpr Tell HurtFriend = [](QuestTracker& t) { t.OnDamage(Me, MyTeam, Friend, MyTeam, Sword, 3); };
  constexpr Tell Net = [](QuestTracker& t) { t.OnHit(Me, MyTeam, Enemy, EnemyTeam, VornLootType::SyrupGun); };
  // Names the enemy team on purpose. The teams differ, so it has to be the equal ids that keep
  // this from counting.
  constexpr Tell PullMyself = [](QuestTracker& t) {
    t.OnHit(Me, MyTeam, Me, EnemyTeam, VornLootType::Magnet);
  };
  constexpr Tell HealFriend = [](QuestTracker& t) { t.OnHealing(Me, Friend, VornLootType::HealingTotem, 2); };
  constexpr Tell PickUp = [](QuestTracker& t) { t.OnPickup(Me, VornLootType::EventKey, 3); };
  constexpr Tell Shrine = [](QuestTracker& t) { t.OnUseShrine(Me, 9, -1, false); };
  // Differs from Shrine in the team and the last flag. It counts for OpenShop and not for
  // OpenShrine, and Shrine the other way round.
  constexpr Tell KeyShrine = [](QuestTracker& t) { t.OnUseShrine(Me, 9, MyTeam, true); };

  const struct {
    Definition::Goal Goal;
    Tell Happening;
    int Counts;
    int GameMode = VornConfig::GameModeVornTeam;
  } cases[] = {
      {{.type = GoalType::Games}, Second, 1},
      {{.type = GoalType::Games}, [](QuestTracker& t) { t.OnGameOver(Friend, 0); }, 0},
      {{.type = GoalType::TopPlacement, .secondaryAmount = 1}, Second, 0},
      {{.type = GoalType::TopPlacement, .secondaryAmount = 2}, Second, 1},
      {{.type = GoalType::FriendGames}, Win, 1},
      {{.type = GoalType::TeamBattles}, Win, 1},
      {{.type = GoalType::SoloBattles}, Win, 0},
      {{.type = GoalType::SoloBattles}, Win, 1, VornConfig::GameModeVornSolo},
      {{.type = GoalType::WinWithoutDying}, Win, 1},
      {{.type = GoalType::WinWithoutDying}, Second, 0},
      {{.type = GoalType::TeamKills}, Eliminate, 1},
      {{.type = GoalType::TeamKills, .location = Definition::MapLocation::Pyramids}, Eliminate, 0},
      {{.type = GoalType::Kills}, KnockDown, 1},
      {{.type = GoalType::Kills, .itemId = Sword}, KnockDown, 1},
      {{.type = GoalType::Kills, .itemId = Mace}, KnockDown, 0},
      {{.type = GoalType::Kills, .weaponCategory = WeaponCategory::Swords}, KnockDown, 1},
      {{.type = GoalType::Kills, .weaponCategory = WeaponCategory::Maces}, KnockDown, 0},
      {{.type = GoalType::Kills}, Eliminate, 0},
      {{.type = GoalType::Kills}, [](QuestTracker& t) { t.OnKnockdown(Me, VornLootType::Bomb, Me); }, 0},
      {{.type = GoalType::Kills}, [](QuestTracker& t) { t.OnKnockdown(Me, VornLootType::Bomb, Friend); }, 0},
      {{.type = GoalType::Damage}, Hurt, 1},
      {{.type = GoalType::Damage}, HurtFriend, 0},
      {{.type = GoalType::Damage, .itemId = Bow}, Hurt, 0},
      {{.type = GoalType::Hit}, Net, 1},
      {{.type = GoalType::Hit, .itemId = VornLootType::Magnet}, Net, 0},
      {{.type = GoalType::Hit}, PullMyself, 0},
      {{.type = GoalType::Heal}, HealFriend, 1},
      {{.type = GoalType::Heal, .itemId = VornLootType::HealingPulse}, HealFriend, 0},
      {{.type = GoalType::Pickup}, PickUp, 3},
      {{.type = GoalType::Pickup, .itemId = VornLootType::ShieldPotion}, PickUp, 0},
      {{.type = GoalType::BreakLootBoxes}, [](QuestTracker& t) { t.OnBreakLootBox(Me, 5); }, 1},
      {{.type = GoalType::Revive}, [](QuestTracker& t) { t.OnRevive(Me); }, 1},
      {{.type = GoalType::OpenShrine}, Shrine, 1},
      {{.type = GoalType::OpenShrine}, KeyShrine, 0},
      {{.type = GoalType::OpenShop}, KeyShrine, 1},
      {{.type = GoalType::OpenShop}, Shrine, 0},
  };
  for (const auto& test : cases) {
    Definition::Goal goal = test.Goal;
    // The rows leave the amount out. 50 is far above the largest count here, 3, so no goal is cut
    // off at its end.
    goal.amount = 50;
    TrackedQuest quest({goal}, test.GameMode);
    // Each row has a session of its own, so nothing carries over from the row before.
    test.Happening(quest.Tracker());
    const auto row = &test - cases;
    EXPECT_EQ(quest.GetProgress(), test.Counts) << "row " << row;
    // The flag must stay unset when the happening didn't advance the goal.
    EXPECT_EQ(quest.Progression().nimbrel, test.Counts > 0) << "row " << row;
  }
}

TEST(QuestTracker, ReportsLongGoalsInSteps) {
  struct Pickup {
    int Count, Progress;
    std::vector<int> Reports;
  };
  // Short goals report each advance: with an amount of 20, a pickup of 18 gives one report, of 19.
  // Long ones stay silent in between: 11 of 100 and 501 of 5000 tell nothing, while 20 of 100 and
  // 1000 of 5000 do. Progress stops at the amount, so 19 + 5 gives 20, and a complete goal reports
  // nothing more.
  const struct {
    int Amount, Start;
    std::vector<Pickup> Pickups;
  } cases[] = {
      {20, 0, {{1, 1, {1}}, {18, 19, {19}}, {5, 20, {20}}, {1, 20, {}}}},
      {100, 8, {{3, 11, {}}, {7, 18, {}}, {2, 20, {20}}}},
      {1000, 0, {{90, 90, {}}, {10, 100, {100}}}},
      {5000, 499, {{2, 501, {}}, {499, 1000, {1000}}}},
      {5000, 4999, {{5, 5000, {5000}}, {5, 5000, {}}}},
  };
  for (const auto& test : cases) {
    TrackedQuest quest({{.type = GoalType::Pickup, .amount = test.Amount}});
    // Set after the tracker was made, which works because the tracker goes on from the progression
    // itself: 8 and a pickup of 3 give 11.
    quest.Progression().goalProgress[0].progress = test.Start;
    for (const Pickup& pickup : test.Pickups) {
      quest.Tracker().OnPickup(Me, VornLootType::EventKey, pickup.Count);
      EXPECT_EQ(quest.GetProgress(), pickup.Progress);
      EXPECT_EQ(quest.TakeReports(), pickup.Reports) << test.Amount << " at " << pickup.Progress;
    }
  }
}

TEST(QuestTracker, AdvancesEachGoalOnItsOwn) {
  TrackedQuest quest({{.type = GoalType::Games, .amount = 1}, {.type = GoalType::Revive, .amount = 2}});
  quest.Tracker().OnRevive(Me);
  const auto& events = quest.Session->GetAllServerEvents();
  ASSERT_EQ(events.size(), 1U);
  // Refers into the session's list, so it is read before the next happening can add to that list.
  const QuestEvent& event = std::get<QuestEvent>(events[0]);
  EXPECT_EQ(event.QuestId, 7);
  EXPECT_EQ(event.StepId, 1);
  // The position in the step's list of goals, counted from 0. The Games goal at 0 hasn't moved.
  EXPECT_EQ(event.GoalId, 1);
  EXPECT_EQ(event.Progression, 1);

  // Fourth place is enough for a Games goal, which is now complete at 1 of 1. The revives stand at
  // 1 of 2, so the quest as a whole stays pending.
  quest.Tracker().OnGameOver(Me, 3);
  QuestTracker::PostGameHandling(quest.Player());
  EXPECT_EQ(quest.Progression().state, Quest::State::Pending);
  quest.Tracker().OnRevive(Me);
  // The state changes here and not with the last revive alone, so this call has to follow the
  // happenings.
  QuestTracker::PostGameHandling(quest.Player());
  EXPECT_EQ(quest.Progression().state, Quest::State::Completed);
}

TEST(QuestTracker, ForgivesNoKnockDownOnTheWayToAPerfectWin) {
  TrackedQuest quest({{.type = GoalType::WinWithoutDying, .amount = 1}});
  // Being knocked down once is enough to spoil the goal, even though the match is won afterwards.
  // It has to be told before the game over, which is when the goal is decided.
  quest.Tracker().OnKnockdown(Enemy, VornLootType::Sword, Me);
  quest.Tracker().OnGameOver(Me, 0);
  EXPECT_EQ(quest.GetProgress(), 0);
}

TEST(QuestTracker, CountsTilesWalkedButNotTheWayToANewLife) {
  TrackedQuest quest({{.type = GoalType::Walk, .amount = 50}});
  // The rows build on one another, since distance is measured from the sample before and fractions
  // are carried along. The way from the dead player at 20 to the new place at -9 would be 29 tiles
  // and adds nothing, but the quarter tile from before is kept.
  const struct {
    double X, Y;
    int Health;
    int Progress;
  } way[] = {
      {3, 3, 10, 0},      // the first sample
      {4, 3, 10, 0},      // exactly one tile isn't enough yet
      {4, 3.25, 10, 1},   // 1.25: the quarter stays
      {6, 5, 10, 3},      // the longer side counts: 0.25 + 2
      {20, 20, 0, 3},     // dead
      {-9, -9, 10, 3},    // back elsewhere
      {-9, -7.5, 10, 4},  // 0.25 + 1.5
  };
  for (const auto& sample : way) {
    VornPlayerState state;
    state.Position = Vector2D::FromDoubles(sample.X, sample.Y);
    state.Health = sample.Health;
    quest.Tracker().OnMovement(Me, state);
    EXPECT_EQ(quest.GetProgress(), sample.Progress) << sample.X << ", " << sample.Y;
  }
}

TEST(QuestTracker, CountsCrownsAsTheyAreEarned) {
  // Alone: a crown at every second kill, four for the win, and one for playing to the end.
  TrackedQuest quest({{.type = GoalType::Crowns, .amount = 50}}, VornConfig::GameModeVornSolo);
  // Half the kills, rounded down: five give 2 and six give 3.
  const int afterKill[] = {0, 1, 1, 2, 2, 3};
  for (const int crowns : afterKill) {
    quest.Tracker().OnElimination(Me, Enemy, Vector2D());
    EXPECT_EQ(quest.GetProgress(), crowns);
  }
  quest.Tracker().OnGameOver(Me, 0);
  EXPECT_EQ(quest.GetProgress(), 3 + 4 + 1);
}

TEST(QuestTracker, TracksOnlyWhatCanStillAdvance) {
  // The last argument makes this a client's session.
  TrackedQuest client({{.type = GoalType::Games, .amount = 2}}, VornConfig::GameModeVornTeam, false);
  client.Tracker().OnGameOver(Me, 0);
  EXPECT_EQ(client.GetProgress(), 0) << "clients count nothing";

  // Progress that doesn't fit this side's quests, or is complete.
  const auto change = [](auto edit) {
    TrackedQuest quest({{.type = GoalType::Games, .amount = 2}, {.type = GoalType::Games, .amount = 2}});
    edit(quest.Progression());
    // The session's own tracker was set up before the edit. A new one is needed, as it looks at
    // the progression when the player is added.
    QuestTracker tracker;
    tracker.AddTrackersForPlayer(quest.Player(), *quest.Session);
    tracker.OnGameOver(Me, 0);
    int progress = 0;
    for (const auto& goal : quest.Progression().goalProgress) progress += goal.progress;
    return progress;
  };
  // Both goals count the one game, 1 + 1.
  EXPECT_EQ(change([](Quest::Progression&) {}), 2);
  // The quest has just the steps 0 and 1.
  EXPECT_EQ(change([](Quest::Progression& progression) { progression.stepIndex = 5; }), 0);
  // The second goal has no place for its progress and is passed over, while the first still
  // counts.
  EXPECT_EQ(change([](Quest::Progression& progression) { progression.goalProgress.resize(1); }), 1);
  EXPECT_EQ(change([](Quest::Progression& progression) { progression.state = Quest::State::Done; }), 0);
}

}  // namespace
