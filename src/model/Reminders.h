#pragma once
#include <ctime>
#include <functional>
#include <string_view>
#include <vector>

namespace nimbrel::vexmoor::model {

// A notice that calls the player back to the game.
struct Reminder {
  std::string_view Tag;          // for analytics, when the player taps it
  std::string_view Title, Body;  // terms
  int Seconds = 0;               // from now

  bool operator==(const Reminder&) const = default;
};

// What decides about reminders.
struct PlayerProgress {
  int GamesPlayed = 0;
  int Coins = 0;
  bool HasFriends = false;
  bool QuestIsOnCooldown = false;
};

// The night rule: notices that would come between 22 and 8 o'clock wait until 8, and keep their minutes. The
// clock tells the local time in so many seconds.
int MoveOutOfTheNight(int seconds, const std::function<std::tm(int seconds)>& localTime);

// What a player of this progress gets while the app is closed.
std::vector<Reminder> ChooseReminders(const PlayerProgress& player,
                                      const std::function<std::tm(int seconds)>& localTime);

}  // namespace nimbrel::vexmoor::model
