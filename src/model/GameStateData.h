#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/time/Clock.h"
#include "engine/vexmoorcore/events/VornEvent.h"
#include "model/Party.h"
#include "netplay/messages/ConnectionMessages.h"
#include "netplay/messages/LobbyMessages.h"

namespace nimbrel::vexmoorcore {
class VornPlayer;
class VornSession;
struct QuestConfig;
struct VornConfig;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::vexmoor::model {

struct GameSettings {
  int CurrentGameMode = 0;  // 0 solo, 1 team
  int CurrentLevel = 0;     // a map of the match rules
};

// How the last match ended for the local team.
struct GameResult {
  vexmoorcore::GameOverEvent Event;
  // Of the session, which stays until the next match begins.
  std::vector<vexmoorcore::VornPlayer*> MyTeam;
};

// Carries a match from screen to screen: where to play, what the game server said before the start, the match
// itself and its clock, and in the end the result. Screens write it; each match overwrites the one before.
class GameStateData {
 public:
  GameStateData();
  ~GameStateData();

  std::optional<model::GameServerTarget> GameServerTarget;
  std::optional<netplay::gameserver::LobbyState> LobbyState;
  // Players who left since the lobby was announced.
  std::vector<netplay::gameserver::DisconnectionMessage> AccumulatedDisconnectionMessages;
  std::optional<netplay::gameserver::SetSpawnPositionsMessage> StartSpawnPositions;
  GameSettings Settings;
  bool DisconnectedWhileInMapVoting = false;  // the server never said that the match begins
  std::optional<GameResult> Result;
  bool WasConnectionBad = false;  // to be told once the result has been seen

  std::int64_t SessionSeed = 0;
  std::unique_ptr<vexmoorcore::VornSession> GameSession;
  // By the rules and quests that are loaded now, which stay with the match. There is none, after a line, when
  // they know no such map or mode. The last match and its result are gone.
  void CreateNewGameSession(int mapId, int gameMode, std::int64_t seed, bool onboardingGame);
  void ForgetMatch();
  // The rules that matches are played by.
  static std::shared_ptr<const vexmoorcore::VornConfig> ReadVornConfigWithJSON();

  // The match's clock: milliseconds since its start message, and what the message itself was late.
  void StartGameWatch(core::Time gotStartMessageAt, std::int64_t extraMilliseconds);
  std::int64_t GetStopWatchTime() const;
  void SetStopWatchOffset(std::int64_t extraMilliseconds) { _extraStopWatchTime = extraMilliseconds; }
  std::int64_t GetStartMessageOffsetMs() const { return _extraStopWatchTime; }
  // By the device's date.
  double GetMsSinceGottenStartMessage() const;
  core::Time GotStartMessageAt{};

 private:
  std::shared_ptr<const vexmoorcore::VornConfig> _rules;
  std::shared_ptr<const vexmoorcore::QuestConfig> _quests;
  core::Time _gameWatch{};
  std::int64_t _extraStopWatchTime = 0;
};

}  // namespace nimbrel::vexmoor::model
