#pragma once
#include <functional>
#include <optional>
#include <string>

#include "services/Service.h"

namespace nimbrel::vexmoor::services {

// The phone's service for players and their achievements, as the code for that phone offers it. Answers may
// come on any thread. Without such a service nobody can sign in.
class GamePlatform : public Service<GamePlatform> {
 public:
  struct Player {
    std::string Id;
    std::string Name;
  };
  // By which our server makes sure who the player is. Secrets, all of them.
  struct AppleCredentials {
    std::string PublicKeyUrl;
    std::string Timestamp;
    std::string Signature;
    std::string Salt;
  };
  struct Credentials {
    std::string ServerAuthCode;  // Android; to be used once
    std::optional<AppleCredentials> Apple;
  };

  virtual std::string GetName() const { return "No game service"; }
  virtual void SignIn(std::function<void(bool success)> done) { done(false); }
  virtual void SignOut() {}
  virtual std::optional<Player> GetLocalPlayer() const { return std::nullopt; }
  virtual void ReportProgress(const std::string& /*achievementId*/, double /*percent*/,
                              std::function<void(bool success)> done) {
    done(false);
  }
  virtual void ShowAchievements() {}
  // Empty ones when there are none to get.
  virtual void RequestCredentials(std::function<void(const Credentials&)> done) { done({}); }
};

// The game's side of it. It belongs to one account: when somebody else is signed in on the phone than the
// account is linked to, or nobody any more, it is invalidated, and achievements stay as they are until the
// player signs in again.
//
// All callbacks may be empty, and come on the main thread.
class GameService {
 public:
  using Action = std::function<void()>;
  using TakeText = std::function<void(const std::string& text)>;

  static GameService& Instance();
  // What a computer's player reads wherever such a service is needed.
  static constexpr const char* OnlyOnPhones = "SETTINGS/MULTIPLE_NOT_SUPPORTED_ON_DESCRIPTION";

  // Signed in, as the right player.
  bool IsValid() const { return _successfullyAuthenticated && !_invalidated; }
  bool IsInvalidated() const { return _invalidated; }
  // The player that the account is linked to; the next sign-in is compared with it.
  void SetStoredBackEndPlayerId(std::string newId) { _storedBackEndValue = std::move(newId); }

  // Calls onSuccess also when the wrong player has signed in.
  void Authenticate(Action onSuccess, Action onFailure);
  // Whoever signs in now is right. Gives a code for our server.
  void GetServerAuthTokenWhenInvalid(TakeText onSuccess, Action onFailure);
  void Logout();
  // When the app comes back from the background.
  void OnResumed();

  void UnlockAchievement(const std::string& achievementId);
  // From 0 to 1.
  void SetAchievementProgression(const std::string& achievementId, double progression);
  void ShowAchievements();

  // Empty, after a line, while the service isn't valid.
  std::string GetPlayerId() const;
  std::string GetUsername() const;
  // A code for our server, or nothing.
  void GetIdForRegistration(std::function<void(const std::optional<std::string>& id)> callback);
  void GetIdForServerLogin(std::function<void(const GamePlatform::AppleCredentials&)> onAppleSuccess,
                           TakeText onAndroidSuccess, Action onFailure);

 private:
  bool CheckValid(std::string_view call) const;
  void Invalidate();
  void SignIn(std::function<void(bool success)> done);
  void RequestCode(TakeText onSuccess, Action onFailure);
  void Report(const std::string& achievementId, double percent, std::string_view call);

  bool _invalidated = false;
  bool _successfullyAuthenticated = false;
  std::optional<std::string> _storedBackEndValue;
  std::optional<GamePlatform::Player> _localPlayer;
};

}  // namespace nimbrel::vexmoor::services
