/*
 * Signs the player in through the current GamePlatform and keeps the outcome in two flags and the
 * local player, from which the other calls see whether they may go on. Answers to a sign-in or a
 * request for credentials are posted to the main thread before they change this state or reach the
 * caller. Authenticate compares the player with the stored id, which therefore has to be set
 * first, while GetServerAuthTokenWhenInvalid accepts whoever signs in and asks for a code.
 */
#include "services/GameService.h"

#include "core/log/Logger.h"
#include "platform/objects/MainThread.h"

namespace nimbrel::vexmoor::services {

using core::Loggers;
using platform::MainThread;

namespace {

std::string Name() {
  return GamePlatform::Current().GetName();
}

template <class Call, class... Args>
void CallIfGiven(const Call& call, const Args&... args) {
  if (call) call(args...);
}

}  // namespace

GameService& GameService::Instance() {
  static GameService instance;
  return instance;
}

bool GameService::CheckValid(std::string_view call) const {
  if (!IsValid()) Loggers::GameServices.Error("{0}: Tried {1} while invalid", Name(), call);
  return IsValid();
}

void GameService::Invalidate() {
  Loggers::GameServices.Info("{0}: Invalidate()", Name());
  _invalidated = true;
}

void GameService::SignIn(std::function<void(bool success)> done) {
  GamePlatform::Current().SignIn([this, done = std::move(done)](bool success) {
    MainThread::Post([=, this] {
      Loggers::GameServices.Info("{0}: Authenticate(), success: {1}", Name(), success);
      _successfullyAuthenticated = success;
      // Written before done runs, because Authenticate reads the id from here. A failed sign-in
      // empties it, so no former player stays behind.
      _localPlayer = success ? GamePlatform::Current().GetLocalPlayer() : std::nullopt;
      done(success);
    });
  });
}

void GameService::Authenticate(Action onSuccess, Action onFailure) {
  SignIn([=, this](bool success) {
    if (!success) return CallIfGiven(onFailure);
    const std::string id = _localPlayer ? _localPlayer->Id : "";
    // Without a stored id there is nothing to compare. With "A" stored and "B" signed in the
    // service is invalidated, yet onSuccess still follows: the caller has to ask IsValid().
    if (_storedBackEndValue && *_storedBackEndValue != id) {
      Loggers::GameServices.Info("{0}: Back End id {1} does not match local: {2}", Name(),
                                 *_storedBackEndValue, id);
      Invalidate();
    }
    CallIfGiven(onSuccess);
  });
}

void GameService::GetServerAuthTokenWhenInvalid(TakeText onSuccess, Action onFailure) {
  SignIn([=, this](bool success) {
    if (success) {
      // Lifted only here, and before the code is asked for, so the service stays valid when that
      // request fails. Authenticate leaves the mark as it is.
      _invalidated = false;
      return RequestCode(onSuccess, onFailure);
    }
    Loggers::GameServices.Error("{0}: Auth failed in GetServerAuthTokenWhenInvalid", Name());
    CallIfGiven(onFailure);
  });
}

void GameService::Logout() {
  if (!IsValid()) return;
  GamePlatform::Current().SignOut();
  Invalidate();
}

void GameService::OnResumed() {
  // Asks the platform afresh, since _localPlayer still holds who was there at the last sign-in.
  if (IsValid() && !GamePlatform::Current().GetLocalPlayer()) Invalidate();
}

void GameService::Report(const std::string& achievementId, double percent, std::string_view call) {
  if (!CheckValid(call)) return;
  // The name is copied into a string, because the view may point to text that is gone when the
  // answer comes.
  GamePlatform::Current().ReportProgress(achievementId, percent, [=, call = std::string(call)](bool success) {
    Loggers::GameServices.Info("{0}: {1}({2}), {3} %, success: {4}", Name(), call, achievementId, percent,
                               success);
  });
}

void GameService::UnlockAchievement(const std::string& achievementId) {
  Report(achievementId, 100, "UnlockAchievement");
}

void GameService::SetAchievementProgression(const std::string& achievementId, double progression) {
  // 0.25 is reported as 25 percent.
  Report(achievementId, progression * 100, "SetAchievementProgression");
}

void GameService::ShowAchievements() {
  if (CheckValid("ShowAchievements")) GamePlatform::Current().ShowAchievements();
}

std::string GameService::GetPlayerId() const {
  return CheckValid("GetPlayerId") && _localPlayer ? _localPlayer->Id : "";
}

std::string GameService::GetUsername() const {
  return CheckValid("GetUsername") && _localPlayer ? _localPlayer->Name : "";
}

void GameService::RequestCode(TakeText onSuccess, Action onFailure) {
  // Without a taker for Apple's credentials only a ServerAuthCode counts; if that is empty,
  // onFailure runs.
  GetIdForServerLogin(nullptr, std::move(onSuccess), std::move(onFailure));
}

void GameService::GetIdForRegistration(std::function<void(const std::optional<std::string>& id)> callback) {
  if (!IsValid()) return callback(std::nullopt);
  RequestCode([=](const std::string& code) { callback(code); }, [=] { callback(std::nullopt); });
}

void GameService::GetIdForServerLogin(
    std::function<void(const GamePlatform::AppleCredentials&)> onAppleSuccess, TakeText onAndroidSuccess,
    Action onFailure) {
  GamePlatform::Current().RequestCredentials([=](const GamePlatform::Credentials& credentials) {
    MainThread::Post([=] {
      // Apple's credentials go first where both kinds are there and somebody takes them.
      const bool isApple = credentials.Apple.has_value() && onAppleSuccess;
      if (!isApple && credentials.ServerAuthCode.empty()) return CallIfGiven(onFailure);
      Loggers::GameServices.Info("{0}: Got what our server asks for", Name());
      isApple ? onAppleSuccess(*credentials.Apple)
              : CallIfGiven(onAndroidSuccess, credentials.ServerAuthCode);
    });
  });
}

}  // namespace nimbrel::vexmoor::services
