#pragma once
#include "gameplay/match/ShownMatch.h"
#include "navigation/BaseScene.h"

namespace nimbrel::netplay::gameserver {
struct GameServerMessage;
}

namespace nimbrel::vexmoor::gameplay {

class MatchLoop;
class SilhouetteCamera;
class TileMaskCamera;

// One match on the phone: it takes the session that network/GameServerModule.h made at the server's START,
// drives it in the server's time (MatchLoop), and tells its parts what to show. The parts are components of
// the same object, each with one job and with its own references into the scene: who has a visual
// (EntityPresenter), what the server's events show (EventPresenter), splashes and sounds (MatchEffects), and
// the displays (MatchDisplays). What all of them ask about the match stands in ShownMatch.
class GameController : public navigation::GameNetworkListener<netplay::gameserver::GameServerMessage>,
                       public ShownMatch {
 public:
  static constexpr bool StartsFirst = true;

  // Null outside a match.
  static GameController* Get() { return static_cast<GameController*>(ShownMatch::Get()); }

  // Asks the server, whose answer brings the result.
  void ClickedExitButton();
  // With the result. Like the way to the menu it is taken once.
  void GotoPostLobby();
  void GotoMainMenu();
  // Says that the match is lost, and goes to the menu.
  void OnServerLost();

  Handle<TileMaskCamera> TileCamera;
  Handle<gameplay::SilhouetteCamera> SilhouetteCamera;

  GameController();
  ~GameController() override;
  void OnWake() override;
  void OnStart() override;
  void OnFixedStep() override;
  void OnFrame() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;
  void GameServerCallback(const netplay::gameserver::GameServerMessage& message) override;

  static constexpr auto Fields() {
    using C = GameController;
    using describe::Field;
    return describe::List(Field("SpriteMapper", &C::SpriteMapper), Field("AudioMapper", &C::AudioMapper),
                          Field("TileCamera", &C::TileCamera),
                          Field("SilhouetteCamera", &C::SilhouetteCamera));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ClickedExitButton", &GameController::ClickedExitButton),
                      Operation("GotoPostLobby", &GameController::GotoPostLobby));
  }

 private:
  bool SetUpSession();
  void ConnectParts();
  void ShowFrame();
  // What the local player holds; once a second whether it stays near a team mate.
  void UpdateAnalytics();
  // The way in: from the drop to the player, and who one is.
  void StartPresentation();
  // After so many seconds each.
  Routine Announce(float start, float arrow);
  void CheckGameOver();
  Routine ShowResult(float delay);
  void LeaveServer();
  void LogQuality(bool isDisconnected) const;
  void LeaveLostMatch();

  std::unique_ptr<MatchLoop> _loop;
  std::optional<hux::Vector2D> _panFrom;  // what the camera shows before it comes to the player
  int _updateCounter = 0;
  float _fadeInTimeLeft = 1;
  bool _shownGameOverScreen = false, _wasKillScreenShowing = false, _isLeaving = false;
  double _pausedAt = 0;
  int _lastWeapon = 0, _lastGear = 0;  // held while it still stood
};

}  // namespace nimbrel::vexmoor::gameplay
