#include "model/Reminders.h"

#include "model/OnboardingState.h"

namespace nimbrel::vexmoor::model {
namespace {

constexpr int Hour = 3600, Day = 24 * Hour;
constexpr int Last = OnboardingState::GamesOfOnboarding - 1;
constexpr int Always = 1 << 30;
constexpr int ManyCoins = 300;

bool IsRich(const PlayerProgress& player) {
  return player.Coins > ManyCoins;
}
bool IsPoor(const PlayerProgress& player) {
  return !IsRich(player);
}
bool IsAlone(const PlayerProgress& player) {
  return !player.HasFriends;
}
bool HasFriends(const PlayerProgress& player) {
  return player.HasFriends;
}
bool HasQuest(const PlayerProgress& player) {
  return !player.QuestIsOnCooldown;
}

struct Row {
  int From, To;  // games played
  Reminder What;
  bool (*If)(const PlayerProgress&) = nullptr;
  int Times = 1;  // the time after the night rule, so often
};

constexpr Reminder JoinFun{"JoinFun", "NOTIFICATION/JOIN_FUN", "NOTIFICATION/BEGIN_JOURNEY", Hour};
constexpr Reminder Win(std::string_view tag, int seconds) {
  return {tag, "NOTIFICATION/LONGTERM3", "NOTIFICATION/BEGIN_BATTLE", seconds};
}
constexpr Reminder Glory(std::string_view tag, int seconds) {
  return {tag, "NOTIFICATION/GLORY_AWAITS", "NOTIFICATION/RETURN_BATTLEFIELD", seconds};
}
constexpr Reminder Dragon(std::string_view tag, int seconds) {
  return {tag, "NOTIFICATION/SLAY_DRAGON", "NOTIFICATION/BEGIN_BATTLE", seconds};
}
constexpr Reminder Rewards(std::string_view tag, int seconds) {
  return {tag, "NOTIFICATION/JOIN_FUN", "NOTIFICATION/QUEST_REWARDS", seconds};
}
constexpr Reminder TwoFriends(int seconds) {
  return {"TwoFriends", "NOTIFICATION/PLAY_WITH_FRIENDS", "NOTIFICATION/LONGLAST3", seconds};
}

const Row Rows[] = {
    {0, 0, JoinFun},
    {0, 0, Win("WinToday", Day)},
    {1, 1, Glory("GloryAwaits", Day)},
    {1, 1, Win("WinToday", 2 * Day)},
    {2, 2, Dragon("SlayDragon", Day)},
    {3, 3, {"BraggingRights", "NOTIFICATION/JOIN_FUN", "NOTIFICATION/LONGTERM2", Day}},
    {4, 4, Win("WinToday", Day)},
    {5, 5, {"GreatProgress", "NOTIFICATION/ONBOARDING6", "NOTIFICATION/ONBOARDING5", Day}},
    {6, Last, {"Customize", "NOTIFICATION/CUSTOMIZE", "NOTIFICATION/NEWEST_OUTFIT", Day}, IsRich},
    {6, Last, Rewards("FunQuestRewards", Day), IsPoor},
    {6, Last, Win("WinTodayLate", Day), nullptr, 4},
    {6, Last, Glory("GloryAwaitsLate", Day), nullptr, 7},
    {4, Last, TwoFriends(2 * Day), IsAlone},

    {Last + 1, Always, Glory("GloryAwaitsLate", 7 * Day)},
    {Last + 1, Always, Dragon("SlayDragonLate", 14 * Day)},
    {Last + 1, Always, TwoFriends(3 * Day), IsAlone},
    {Last + 1,
     Always,
     {"FriendsNeed", "NOTIFICATION/FRIENDS_NEED_YOU", "NOTIFICATION/DONT_LEAVE_FRIENDS", 3 * Day},
     HasFriends},
    {Last + 1,
     Always,
     {"JoinForces", "NOTIFICATION/PLAY_WITH_FRIENDS", "NOTIFICATION/JOIN_FORCES", 9 * Day},
     HasFriends},
    {Last + 1, Always, Rewards("DoQuests", 2 * Day), HasQuest},
};

}  // namespace

int MoveOutOfTheNight(int seconds, const std::function<std::tm(int seconds)>& localTime) {
  const int hour = localTime(seconds).tm_hour;
  const bool isLate = hour >= 22;
  if (!isLate && hour >= 8) return seconds;
  return seconds + ((isLate ? 24 : 0) - hour + 8) * Hour;
}

std::vector<Reminder> ChooseReminders(const PlayerProgress& player,
                                      const std::function<std::tm(int seconds)>& localTime) {
  std::vector<Reminder> chosen;
  for (const Row& row : Rows) {
    if (player.GamesPlayed < row.From || player.GamesPlayed > row.To || (row.If && !row.If(player))) continue;
    chosen.push_back(row.What);
    chosen.back().Seconds = MoveOutOfTheNight(row.What.Seconds, localTime) * row.Times;
  }
  return chosen;
}

}  // namespace nimbrel::vexmoor::model
