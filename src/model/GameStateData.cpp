/*
 * Creates and drops the match and runs its clock. The rules and quests are held here along with
 * the session that was made from them, even if the config loads others meanwhile.
 */
#include "model/GameStateData.h"

#include "config/Config.h"
#include "core/log/Logger.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "services/Clock.h"
#include "utils/ConsoleRedirector.h"

namespace nimbrel::vexmoor::model {

using config::Config;
using services::Clock;

// Defined here, where VornSession is a complete type, which the unique_ptr needs to destroy it.
GameStateData::GameStateData() = default;
GameStateData::~GameStateData() = default;

void GameStateData::CreateNewGameSession(int mapId, int gameMode, std::int64_t seed, bool onboardingGame) {
  SessionSeed = seed;
  utils::ConsoleRedirector::Redirect();
  // The old session has to go before the rules and quests it was made from are replaced below.
  ForgetMatch();
  _rules = ReadVornConfigWithJSON();
  _quests = Config::Instance()->QuestConfig;
  GameSession = vexmoorcore::VornSession::CreateSession(seed, false, *_rules, _rules->GetLevelConfig(mapId),
                                                        gameMode, *_quests);
  if (!GameSession || !onboardingGame) return;
  core::Loggers::Game.Info("-- Special onboarding game --");
  GameSession->SetFirstGameEyeOfTheStorm();
}

void GameStateData::ForgetMatch() {
  Result.reset();  // its players are the session's
  GameSession.reset();
}

std::shared_ptr<const vexmoorcore::VornConfig> GameStateData::ReadVornConfigWithJSON() {
  return Config::Instance()->VornGameConfig;
}

// Uses two clocks: the watch runs on the steady one, but gotStartMessageAt must come from
// Clock::Now, which GetMsSinceGottenStartMessage compares it with.
void GameStateData::StartGameWatch(core::Time gotStartMessageAt, std::int64_t extraMilliseconds) {
  _gameWatch = Clock::Steady().Now();
  GotStartMessageAt = gotStartMessageAt;
  _extraStopWatchTime = extraMilliseconds;
}

std::int64_t GameStateData::GetStopWatchTime() const {
  // 5000 ms after the start with 120 extra gives 5120.
  return core::Milliseconds(core::Time(Clock::Steady().Now() - _gameWatch)) + _extraStopWatchTime;
}

double GameStateData::GetMsSinceGottenStartMessage() const {
  return std::chrono::duration<double, std::milli>(Clock::Now() - GotStartMessageAt).count();
}

}  // namespace nimbrel::vexmoor::model
