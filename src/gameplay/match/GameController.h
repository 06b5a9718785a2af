#pragma once
#include <cstdint>
#include <vector>

#include "navigation/BaseScene.h"
#include "platform/scene/Event.h"

namespace nimbrel::hux {
class HuxTileGroup;
class HouseTileGroup;
}  // namespace nimbrel::hux

namespace nimbrel::vexmoorcore {
class VornPlayer;
class VornSession;
struct LevelConfig;
struct VornConfig;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::netplay::gameserver {
struct GameServerMessage;
}

namespace nimbrel::vexmoor::gameplay {

class ChatOptions;
class Compass;
class EntityPresenter;
class EventPresenter;
class FollowPlayer;
class MatchAnnouncer;
class MatchControls;
class MatchEffects;
class MatchHud;
class GameOver;
class KillScreen;
class MatchLoop;
class Minimap;
class VisualizerBulkUpdater;
class VornAudioMapper;
class SilhouetteCamera;
class TileMaskCamera;
class VornSpriteMapper;

// One match on the phone: it takes the session that the game server's START made, drives it in the server's
// time, and tells its parts what to show. The parts are components of the same object, each with one job and
// with its own references into the scene. Visuals ask here for the match and never change it.
class GameController : public navigation::GameNetworkListener<netplay::gameserver::GameServerMessage> {
 public:
  static constexpr bool StartsFirst = true;

  // Null outside a match.
  static GameController* Get() { return _instance; }
  // After each simulated frame that is shown, when entities and heads-up display are up to date.
  static inline Event<> PostSimulationUpdate;

  // --- The match; all of it is there once IsSetUp
  bool IsSetUp() const { return _localMainPlayer != nullptr; }
  vexmoorcore::VornSession* GetGameSession() const { return _gameSession; }
  const vexmoorcore::VornConfig& GetGameConfig() const;
  const vexmoorcore::LevelConfig& GetLevelConfig() const;
  // 0 without a session.
  int GetCurrentFrame() const;
  // For the own team.
  bool IsGameOver() const;
  // By how many frames the server has the inputs early, on average; and after how many frames they act.
  int GetAvgInputFramesAhead() const;
  int GetInputFrameDelay() const;
  std::int64_t GetBytesInLastSecond() const;
  // How the match does over the network, in lines.
  std::string LatencyLabelText() const;
  // Nothing has come for too long: back to the menu.
  void OnServerLost();
  Event<> OnLostServer;
  // Null, with an error line, before the match is set up.
  vexmoorcore::VornPlayer* GetLocalMainPlayer() const;
  // Asks the server, whose answer brings the result.
  void ClickedExitButton();
  // With the result. Like the way to the menu it is taken once.
  void GotoPostLobby();
  void GotoMainMenu();

  static inline int LocalPlayerId = 0;
  static inline int LocalPlayerTeam = 0;
  // Of a place in the own team: which of the team mates' colours it has. The local player has its own.
  static int GetTeamColorIndex(int teamMemberIndex);
  // The own team by ids, the local player among them.
  static inline std::vector<vexmoorcore::VornPlayer*> CachedLocalTeamPlayers;
  // Where the own team and the local player stand in cover: of the frame that is shown.
  static inline std::vector<const hux::HuxTileGroup*> MainTeamInHouses, MainTeamInBushes;
  static inline const hux::HouseTileGroup* MainPlayerHouse = nullptr;
  static inline const hux::HuxTileGroup* MainPlayerBrush = nullptr;

  // --- The parts
  Handle<EntityPresenter> Entities;  // which entity has a visual, who sees whom
  Handle<EventPresenter> Events;     // what the server's events show
  Handle<MatchEffects> Effects;      // splashes, gibs, sounds of what happens
  Handle<MatchHud> Hud;              // labels, buttons, bars
  Handle<MatchControls> Controls;    // pad and buttons, as an input
  Handle<MatchAnnouncer> Announcer;
  Handle<VisualizerBulkUpdater> BulkUpdater;
  Handle<FollowPlayer> FollowPlayerCamera;
  Handle<Minimap> Map;
  Handle<gameplay::ChatOptions> ChatOptions;
  Handle<gameplay::Compass> Compass;
  Handle<gameplay::KillScreen> KillScreen;
  Handle<GameOver> GameOverScreen;
  std::shared_ptr<const VornSpriteMapper> SpriteMapper;
  std::shared_ptr<const VornAudioMapper> AudioMapper;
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
                          Field("SilhouetteCamera", &C::SilhouetteCamera), Field("Map", &C::Map),
                          Field("ChatOptions", &C::ChatOptions), Field("Compass", &C::Compass),
                          Field("KillScreen", &C::KillScreen), Field("GameOverScreen", &C::GameOverScreen));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ClickedExitButton", &GameController::ClickedExitButton),
                      Operation("GotoPostLobby", &GameController::GotoPostLobby));
  }

 private:
  friend class MatchLoop;

  bool SetUpSession();
  void CacheLocalTeamPlayers();
  void ConnectParts();
  void ShowFrame();
  // Once a second: whether the local player stays near a team mate.
  void UpdateAnalytics() const;
  // The way in: from the drop to the player, and who one is.
  void StartPresentation();
  // After so many seconds each.
  Routine Announce(float start, float arrow);
  void CheckGameOver();
  Routine ShowResult(float delay);
  void LeaveServer();
  void LogQuality(bool isDisconnected) const;

  static inline GameController* _instance = nullptr;
  static inline std::vector<int> TeamColorIndex;
  vexmoorcore::VornSession* _gameSession = nullptr;
  vexmoorcore::VornPlayer* _localMainPlayer = nullptr;
  std::unique_ptr<MatchLoop> _loop;
  int _updateCounter = 0;
  float _fadeInTimeLeft = 1;
  bool _shownGameOverScreen = false, _wasKillScreenShowing = false, _isLeaving = false;
  double _pausedAt = 0;
};

// The match that runs; only for what exists as long as it does.
inline GameController& Match() {
  return *GameController::Get();
}

}  // namespace nimbrel::vexmoor::gameplay
