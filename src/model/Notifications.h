#pragma once
#include <functional>
#include <string>

#include "records/Friends.h"
#include "services/Notices.h"

namespace nimbrel::vexmoor::model {

// Notices on the phone: reminders while the app is closed (Reminders.h says which), and what the server
// pushes, above all invites to a friend's party.
class Notifications {
 public:
  // What the connections know. They fill it in when they start; until then there is no party and no match.
  struct Connections {
    std::function<bool()> IsInParty;
    // A match that goes on after the pause: an invite isn't followed.
    std::function<bool()> IsMatchGoingOn;
    // An invite is followed at once; otherwise it waits for the menu.
    std::function<bool()> IsMenuOpen;
    // Leaves the old one first.
    std::function<void(const records::PartyInvite& invite)> JoinParty;
  };
  static inline Connections Connected;

  // Once, while the game is loading and after VexAnalytics::CheckDependencies; later calls do nothing.
  static void Init();
  // The app goes to the background, or comes back. Does nothing before Init.
  static void OnPause(bool paused);
  // Follows an invite that the player has tapped. The main menu calls it when it opens.
  static void CheckClickedNotification();

  // Tests begin anew with it.
  static void Forget() {
    _isStarted = false;
    Connected = {};
  }

  static void ReceiveToken(const std::string& token);
  static void ReceiveMessage(const services::PushMessage& message);

 private:
  static void ScheduleLocalNotifications();
  static void ReportTapped();

  static inline bool _isStarted = false;
};

}  // namespace nimbrel::vexmoor::model
