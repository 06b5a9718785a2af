#pragma once
#include <map>
#include <string>
#include <vector>

#include "describe/Enums.h"
#include "platform/objects/Routine.h"
#include "utils/Common.h"

// Small signs on buttons that something waits behind them, with its number or without.
namespace nimbrel::vexmoor::ui {

// Makes badges, one for each tag, from templates of Prefab/UI. Asked again, it writes the new number; 0 takes
// the badge away.
class NotificationManager {
 public:
  static void CreateRedNotification(const std::string& tag, Node& parent, int numberToDisplay,
                                    Vector3 offset = Vector3(0));
  // A new one has no number.
  enum class Green { Normal, Small, New };
  static void CreateGreenNotification(const std::string& tag, Node& parent, int numberToDisplay,
                                      Vector3 offset, Green kind);
  static void DestroyNotification(const std::string& tag);

 private:
  static void CreateNotification(const char* look, const std::string& tag, Node& parent, int numberToDisplay,
                                 Vector3 offset);
  // A tag stays when its badge has gone with a screen: the next one doesn't bounce.
  static inline std::map<std::string, Handle<Node>> _notificationDictionary;
};

enum class NotificationType : int {
  Social,  // Inbox and Group
  Inbox,   // messages, friend requests, invites
  Group,   // the party's chat
  Shop,    // the free offer of the day
  Friends,
  News,
  MainMenuMoreMenu,  // News, on the menu that leads there
  UnseenAnimals,
  UpgradableAnimals
};

// Keeps a red badge on a button of the menus.
class DisplayNotification : public Component {
 public:
  NotificationType notificationType = NotificationType::Social;
  Handle<Node> toAttachTo;

  static int GetNotificationCount(NotificationType type);
  // Something of that kind has changed.
  static void RefreshNotificationType(NotificationType type);

  void SetNotification();

  void OnStart() override;
  void OnDestroy() override { std::erase(_listeners, this); }

  static constexpr auto Fields() {
    return describe::List(describe::Field("notificationType", &DisplayNotification::notificationType),
                          describe::Field("toAttachTo", &DisplayNotification::toAttachTo));
  }

 private:
  static inline std::vector<DisplayNotification*> _listeners;
};

// Marks a player icon that the player hasn't seen yet.
class NotificationIcon : public Component {
 public:
  Vector2 offset{0};

  // Places in the list of icons. Whoever shows that list marks them, and clears this.
  static inline std::vector<int> PlayerIconIndex;
  static void PlayerIconIndexList(const std::vector<int>& indexList);
  void ApplyPlayerIconIndexNotification(int index);

  static constexpr auto Fields() {
    return describe::List(describe::Field("offset", &NotificationIcon::offset));
  }
};

// Swells from nothing and swings to its size.
class BounceInOnStart : public Component {
 public:
  float WaitSecondsBeforeStart = 0, Speed = 2;

  void Bounce();
  // From a third of the size, at once.
  void DoHalfwayBounce();

  static constexpr auto Fields() {
    return describe::List(describe::Field("WaitSecondsBeforeStart", &BounceInOnStart::WaitSecondsBeforeStart),
                          describe::Field("Speed", &BounceInOnStart::Speed));
  }

 private:
  Vector3 _startScale{0};
};

}  // namespace nimbrel::vexmoor::ui

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::ui::NotificationType> {
  using T = vexmoor::ui::NotificationType;
  static constexpr std::pair<std::string_view, T> Names[] = {{"Social", T::Social},
                                                             {"Inbox", T::Inbox},
                                                             {"Group", T::Group},
                                                             {"Shop", T::Shop},
                                                             {"Friends", T::Friends},
                                                             {"News", T::News},
                                                             {"MainMenuMoreMenu", T::MainMenuMoreMenu},
                                                             {"UnseenAnimals", T::UnseenAnimals},
                                                             {"UpgradableAnimals", T::UpgradableAnimals}};
};
