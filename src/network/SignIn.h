#pragma once
#include <functional>
#include <optional>
#include <string>

#include "records/servers/AccountMessages.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::network {

// From the start of the app to a player who is signed in, with everything loaded. A device without an account
// gets one, by the phone's game service or a new one. The loading scene owns it:
//
//   _signIn.LoadScreens = [] { AdInterface::Instance().InitAds(); ... };
//   _signIn.Start();                                   // the player has agreed by then
//   ... each frame: if (_signIn.Update(Time::Frame())) ChangeScene::LoadMainMenu();
//
// Whatever keeps the player out, it says in a dialogue.
class SignIn {
 public:
  // Ads, texts and whatever else screens need: a step of the loading.
  std::function<void()> LoadScreens;

  SignIn();
  ~SignIn();
  SignIn(const SignIn&) = delete;
  SignIn& operator=(const SignIn&) = delete;

  // Looks for what analytics and remote values need first.
  void Start();
  // True once: it is time for the main menu.
  bool Update(float seconds);
  // From 0 to 1: where the loading bar should be by now.
  float GetBarTarget() const { return _barTarget; }

  // Asks the server who the player of the phone's game service is.
  static void LogInWithGameService(std::function<void()> onFailure);

 private:
  enum class Step { None, Phone, Login, Registration, Loading, Loaded, Done };

  // Answers of the phone's service may come after this is gone.
  template <class Call>
  auto WhileHere(Call call);
  void FindAccount();
  void LogIn();
  void Register();
  void PostRegistration(const records::RegisterRequest& request);
  void AskToLogInAgain();
  void StartLoading();
  void Load();
  void OnReply(const core::Response& reply);
  void OnAuthentication(const records::AuthenticationResponse& reply);
  void OnNetworkTimeout();
  bool WaitsForRemoteValues(float seconds);

  Step _step = Step::None;
  int _loadingStep = 0;
  float _wait = 0;
  float _barTarget = 0.1f;
  float _servicesTimeout = 0, _networkTimeout = 0, _gameServiceTimeout = 0;  // run while above 0
  float _remoteValuesTimeout = 4;
  std::optional<records::RegisterRequest> _registration;  // that nobody has heard yet
  float _untilRegistration = 0;                           // in seconds
  bool _looksForServices = false, _isAuthenticated = false, _hasLoginTimedOut = false, _isBanned = false;
  int _listener = 0;
  std::shared_ptr<SignIn*> _self = std::make_shared<SignIn*>(this);
};

}  // namespace nimbrel::vexmoor::network
