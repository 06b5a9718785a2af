#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/hux/math/Vector2D.h"
#include "platform/objects/Event.h"
#include "utils/Common.h"

namespace nimbrel::hux {
class HuxTileGroup;
class HouseTileGroup;
}  // namespace nimbrel::hux

namespace nimbrel::netplay {
class ClientMatch;
}

namespace nimbrel::vexmoorcore {
class VornPlayer;
class VornSession;
struct LevelConfig;
struct VornConfig;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::vexmoor::gameplay {

class FollowPlayer;
class VornAudioMapper;
class VornSpriteMapper;

// The match that runs, for everything that shows it: all of them ask here, and none changes it. Who drives it
// is GameController.
class ShownMatch {
 public:
  // Null outside a match.
  static ShownMatch* Get() { return _instance; }
  // After each simulated frame that is shown, when entities and heads-up display are up to date.
  static inline Event<> PostSimulationUpdate;
  // The server hasn't been heard for too long: the way leads back to the menu.
  Event<> OnLostServer;

  // --- The simulation; all of it is there once IsSetUp
  bool IsSetUp() const { return _localMainPlayer != nullptr; }
  vexmoorcore::VornSession* GetGameSession() const { return _gameSession; }
  const vexmoorcore::VornConfig& GetGameConfig() const;
  const vexmoorcore::LevelConfig& GetLevelConfig() const;
  // 0 without a session.
  int GetCurrentFrame() const;
  // For the own team.
  bool IsGameOver() const;

  // --- The way to the server
  // By how many frames the server has the inputs early, on average; and after how many frames they act.
  int GetAvgInputFramesAhead() const;
  int GetInputFrameDelay() const;
  std::int64_t GetBytesInLastSecond() const;
  // Seconds that the server has owed an answer.
  float GetWaitForAnswer() const;
  // How the match does over the network, in lines.
  std::string LatencyLabelText() const;

  // --- Who one is
  // Null, with an error line, before the match is set up.
  vexmoorcore::VornPlayer* GetLocalMainPlayer() const;
  static inline int LocalPlayerId = 0;
  static inline int LocalPlayerTeam = 0;
  // The own team by ids, the local player among them.
  static inline std::vector<vexmoorcore::VornPlayer*> CachedLocalTeamPlayers;
  // Of a place in the own team: which of the team mates' colours it has. The local player has its own.
  static int GetTeamColorIndex(int teamMemberIndex);

  // --- Who sees what, through houses and bushes, which some names call brush or grass
  // Where the own team and the local player stand in cover: of the frame that is shown. By these
  // PlayerVisualizer decides whether a player is drawn; whom one can aim at, and whom bots see, is up to the
  // simulation.
  static inline std::vector<const hux::HuxTileGroup*> MainTeamInHouses, MainTeamInBushes;
  static inline const hux::HouseTileGroup* MainPlayerHouse = nullptr;
  static inline const hux::HuxTileGroup* MainPlayerBrush = nullptr;
  // Through roofs and walls nobody sees, and into a house as far as its doors.
  bool IsOpenToLocalPlayer(const hux::Vector2D& point) const;
  // Nor into bushes.
  bool HasLocalPlayerVisibilityAtPoint(const hux::Vector2D& point) const;
  bool HasLocalTeamVisibilityAtPoint(const hux::Vector2D& point) const;
  bool IsLocalTeammateOnScreen() const;

  // --- How it looks and sounds
  std::shared_ptr<const VornSpriteMapper> SpriteMapper;
  std::shared_ptr<const VornAudioMapper> AudioMapper;
  Handle<FollowPlayer> FollowPlayerCamera;

 protected:
  ShownMatch() = default;
  ~ShownMatch() = default;

  void Begin();
  void SetLocalPlayer(vexmoorcore::VornPlayer& player);
  // For each frame that is shown.
  void UpdateCover();
  void End();

  vexmoorcore::VornSession* _gameSession = nullptr;
  vexmoorcore::VornPlayer* _localMainPlayer = nullptr;
  // None before the first message of the server could be taken.
  const netplay::ClientMatch* _client = nullptr;

 private:
  static inline ShownMatch* _instance = nullptr;
  static inline std::vector<int> TeamColorIndex;
};

// Only for what exists as long as the match does.
inline ShownMatch& Match() {
  return *ShownMatch::Get();
}

}  // namespace nimbrel::vexmoor::gameplay
