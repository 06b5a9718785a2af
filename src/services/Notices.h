#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "services/Service.h"

namespace nimbrel::vexmoor::services {

// Notices that the phone shows by itself after a while, also when the app is closed.
class LocalNotifications : public Service<LocalNotifications> {
 public:
  // The tag comes back when the player taps the notice.
  virtual void CreateLocalNotification(const std::string& /*title*/, const std::string& /*message*/,
                                       const std::string& /*analyticTag*/, int /*timeToSendSeconds*/) {}
  // Those on the screen and those to come.
  virtual void CancelLocalNotifications() {}

  // The tag of the notice that opened the app, once for each tap; else empty.
  std::string GetLastLocalNotificationClickData() {
    const auto tapped = GetLastTapped();
    if (!tapped || tapped->Id == _lastClickNotificationId) return "";
    _lastClickNotificationId = tapped->Id;
    return tapped->AnalyticTag;
  }

 protected:
  struct Tapped {
    int Id;
    std::string AnalyticTag;
  };
  virtual std::optional<Tapped> GetLastTapped() const { return std::nullopt; }

 private:
  int _lastClickNotificationId = -1;
};

// What a server sends to the phone, whether the app runs or not.
struct PushMessage {
  bool WasTapped = false;  // the player opened the app with it
  std::map<std::string, std::string> Data;
};

class PushNotifications : public Service<PushNotifications> {
 public:
  // Called on any thread. The token is a secret.
  struct Listeners {
    std::function<void(const std::string& token)> OnToken;
    std::function<void(const PushMessage& message)> OnMessage;
  };
  virtual void Subscribe(Listeners /*listeners*/) {}
};

}  // namespace nimbrel::vexmoor::services
