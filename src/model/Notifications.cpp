/*
 * Plans the reminders that the phone shows while the app is in the background, and acts on taps on
 * them and on pushed messages. Init has to come first: pausing then plans the reminders, and
 * coming back reports a tap and cancels them. A tapped party invite is put into Storage's
 * ClickedNotification, from where CheckClickedNotification takes it to join, at once if the menu
 * is open, else when the menu calls. Tokens and messages from the push service are posted to the
 * main thread before they are handled.
 */
#include "model/Notifications.h"

#include "config/Config.h"
#include "core/log/Logger.h"
#include "describe/Json.h"
#include "model/Reminders.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "platform/objects/MainThread.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::model {

using core::Loggers;
using platform::Localisation;
using platform::MainThread;
using services::LocalNotifications;
using services::PushMessage;

namespace {

constexpr int PartyInviteType = 18;

// Handed on as a function, so that MoveOutOfTheNight and ChooseReminders can turn a delay into the
// player's local time.
std::tm LocalTimeIn(int seconds) {
  return services::Clock::Local(services::Clock::Now() + std::chrono::seconds(seconds));
}

void Schedule(const Reminder& reminder) {
  LocalNotifications::Current().CreateLocalNotification(Localisation::Translate(reminder.Title),
                                                        Localisation::Translate(reminder.Body),
                                                        std::string(reminder.Tag), reminder.Seconds);
}

}  // namespace

void Notifications::Init() {
  // The exchange sets the flag and gives back the old one, so a second call leaves here and can't
  // subscribe twice.
  if (std::exchange(_isStarted, true)) return;
  Loggers::Notification.Trace("{0}", "Starting notification module.");
  if (VexAnalytics::ServiceDependencyStatus) {
    // The lambdas copy the token and the message, because the references may be gone when the main
    // thread gets to them.
    services::PushNotifications::Current().Subscribe(
        {[](const std::string& token) { MainThread::Post([=] { ReceiveToken(token); }); },
         [](const PushMessage& message) { MainThread::Post([=] { ReceiveMessage(message); }); }});
  }
  // Those of an earlier run.
  LocalNotifications::Current().CancelLocalNotifications();
  ReportTapped();
}

void Notifications::ReportTapped() {
  const std::string tag = LocalNotifications::Current().GetLastLocalNotificationClickData();
  if (!tag.empty()) VexAnalytics::OpenAppFromNotification(tag);
}

void Notifications::OnPause(bool paused) {
  if (!_isStarted) return;
  if (!paused) {
    ReportTapped();
    return LocalNotifications::Current().CancelLocalNotifications();
  }
  const PlayerAccount& account = *Storage::Instance().PlayerAccount;
  // Reminders are planned only for a player who has really left. While one of the four flags is
  // set, the pause is just logged.
  if (!account.UserTemporaryPaused()) return ScheduleLocalNotifications();
  Loggers::Notification.Trace(
      "The player comes back: video {0}, achievements {1}, sharing {2}, recording {3}",
      account.CurrentlyWatchingVideo, account.CurrentlyWatchingAchievements,
      account.CurrentlySharingSocialMedia, account.CurrentlyRecording);
}

void Notifications::ScheduleLocalNotifications() {
  const VexRemoteConfig& remote = VexRemoteConfig::Instance();
  if (!remote.GetValueBool("show_local_notifications")) return;
  const Storage& storage = Storage::Instance();
  const PlayerAccount& account = *storage.PlayerAccount;
  const bool hasQuests =
      config::Config::Instance()->AwardConfig->HasUnlockedQuests(account.GetTotalProgressionRating());

  const int nextQuest = account.NextCrownBox.GetSecondsLeft();
  // This reminder has a switch of its own, so it stands above the check of NotificationsEnabled
  // and comes even when that is off.
  if (storage.Settings->DailyChallengeNotificationsEnabled && hasQuests && nextQuest >= 1) {
    Schedule({"OneNewQuestReady", "NOTIFICATION/QUESTREADY", "NOTIFICATION/QUEST_REWARDS",
              MoveOutOfTheNight(nextQuest, LocalTimeIn)});
  }
  if (!storage.Settings->NotificationsEnabled) return;

  // Who wants no reminders still hears of news, and of what waits to be claimed.
  if (storage.Settings->ArenaNotificationsEnabled) {
    for (const Reminder& reminder :
         ChooseReminders({account.GamesPlayed.Get(), account.SoftCurrency,
                          !storage.FriendsState->AllFriends.empty(), account.NumberOfQuestOnCooldown() > 0},
                         LocalTimeIn)) {
      Schedule(reminder);
    }
  }
  if (hasQuests && account.QuestIsCompleted()) {
    VexAnalytics::LogSimpleEvent("closed_app_with_completed_quests");
    // At once, whatever the hour: the player is still there.
    Schedule({"QuestToClaim", "NOTIFICATION/QUEST_REWARDS", "NOTIFICATION/CLAIMQUEST", 4});
  }
  for (const char* key : {"day_one_push_variant", "day_two_push_variant"}) {
    const std::string text = remote.GetValueString(key);
    if (text.empty()) continue;
    // The text is shown as the remote configuration has it, without translation. The tag tells the
    // variants apart in the reports, as in "LN:day_one_push_variant".
    LocalNotifications::Current().CreateLocalNotification("Vexmoor", text, std::string("LN:") + key,
                                                          MoveOutOfTheNight(20 * 3600, LocalTimeIn));
  }
}

// ---------------------------------------------------------------- what the server pushes

void Notifications::ReceiveToken(const std::string& token) {
  PlayerAccount::SetPushToken(token);
}

void Notifications::ReceiveMessage(const PushMessage& message) {
  Loggers::Notification.Debug("Received Notification, clicked? {0}", message.WasTapped);
  const auto custom = message.Data.find("custom");
  if (!message.WasTapped || custom == message.Data.end()) return;
  // With false as the last argument, broken text throws nothing: it gives a discarded value, which
  // the check for an object turns away.
  const describe::Json json = describe::Json::parse(custom->second, nullptr, false);
  if (!json.is_object()) return;
  const auto type = json.find("m");
  if (type == json.end()) return VexAnalytics::OpenAppFromNotification("server_push_without_message");
  if (!type->is_number_integer()) return;
  if (*type != PartyInviteType) {
    // Other types are only reported, by their number: 7 becomes "server_push_message_7".
    return VexAnalytics::OpenAppFromNotification("server_push_message_" + type->dump());
  }

  records::PartyInvite invite;
  try {
    describe::ReadJson(json, invite);
  } catch (const describe::JsonError& error) {
    return Loggers::Notification.Warn("An invite can't be read: {0}", error.what());
  }
  // Calling an empty std::function throws, so each one is tested first. Before the connections
  // have filled it in, no match counts as going on.
  if (!Connected.IsMatchGoingOn || !Connected.IsMatchGoingOn()) {
    // Stored before the menu is asked about, since CheckClickedNotification reads the invite from
    // there and not from an argument.
    Storage::Instance().ClickedNotification = invite;
    if (Connected.IsMenuOpen && Connected.IsMenuOpen()) CheckClickedNotification();
    Storage::Instance().FriendsState->RemoveAllGameInvitesFrom(invite.playerId);
  } else {
    // During a match the new invite is dropped, and so is an older one that was still waiting.
    Storage::Instance().ClickedNotification.reset();
  }
  VexAnalytics::OpenAppFromNotification("party_invite");
}

void Notifications::CheckClickedNotification() {
  // Taken out before the checks, so an invite is used at most once. It is gone even if the player
  // is in a party already.
  const auto invite = std::exchange(Storage::Instance().ClickedNotification, std::nullopt);
  if (!invite || !Connected.JoinParty || (Connected.IsInParty && Connected.IsInParty())) return;
  Loggers::Party.Info("Joined party because of clicked push notification. {0} {1}", invite->serverAddress,
                      invite->partyId);
  Storage::Instance().FriendsState->RemoveAllGameInvitesFrom(invite->playerId);
  Connected.JoinParty(*invite);
}

}  // namespace nimbrel::vexmoor::model
