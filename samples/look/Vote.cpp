/*
 * Brings a practice match to a chosen point and shows the scene there: the vote on the map, or a
 * hint of the first match. Gather begins the match before the scene is loaded and ticks the engine
 * until the server reaches a phase. Vote and PlayUntil then work on the loaded scene, whose
 * components they look up.
 */
#include "gameplay/match/ShownMatch.h"
#include "gameplay/onboarding/OnboardingInGameController.h"
#include "model/Storage.h"
#include "platform/loop/Engine.h"
#include "practice/Newcomer.h"
#include "practice/PracticeMatch.h"
#include "samples/look/Example.h"
#include "scenes/matchflow/MapTipsScene.h"
#include "scenes/matchflow/MinimapVoteClicker.h"

namespace nimbrel::vexmoor::look {
namespace {

using gameplay::OnboardingInGameController;
using network::GameServerModule;
using vexmoorcore::VornConfig;
using Phase = GameServerModule::Phase;
using Step = OnboardingInGameController::FirstGameState;

// Until its server is as far as that.
void Gather(const char* level, int mode, int gamesPlayed, Phase phase) {
  UseEngineTime();
  model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  account.SetIdentity("me", "token");
  // Replaces the count that Open has set just before, so that an example can show the game of
  // somebody with 0 or 1 matches behind them.
  account.GamesPlayed.Set(gamesPlayed);
  practice::PracticeMatch::Begin({.Level = level, .GameMode = mode, .Seed = 3});
  // At most 4000 / 32 = 125 seconds of game time. If the phase isn't reached by then, the example
  // goes on with the phase it has.
  for (int i = 0; i < 4000 && GameServerModule::Get()->GetPhase() != phase; ++i) Engine::Tick(1.0 / 32);
}

// Two bots are the team-mates.
void Vote() {
  auto& map = *Node::FindComponent<scenes::MinimapVoteClicker>();
  map.SetVote(GameServerModule::Identity + 1, -30, 25);
  map.SetVote(GameServerModule::Identity + 2, 34, -12);
  map.SetVote(GameServerModule::Identity, -24, 20);
}

const Example team(
    "maptips", [] { Gather("Farm_team", VornConfig::GameModeVornTeam, 9, Phase::VOTING); }, Vote);
const Example first("maptips/first",
                    [] { Gather("Canyon_solo", VornConfig::GameModeVornSolo, 1, Phase::VOTING); });
const Example newcomer("maptips/newcomer",
                       [] { Gather("Onboarding_solo", VornConfig::GameModeVornSolo, 0, Phase::VOTING); });

// --- The first match, played by somebody who follows its hints

void BeginFirstMatch() {
  Gather("Onboarding_solo", VornConfig::GameModeVornSolo, 0, Phase::START);
}
// Ticks until the tutorial is at the step, for at most 2000 / 32 = 62.5 seconds, then lets the
// extra frames pass: 100 of them are a little over 3 seconds.
void PlayUntil(Step step, int frames = 0) {
  // Nothing refers to it again: it has to live until the function ends, so that the hints are
  // followed in both loops.
  const practice::Newcomer player;
  const auto* const tutorial = Node::FindComponent<OnboardingInGameController>();
  for (int i = 0; i < 2000 && tutorial->GetState() != step; ++i) Engine::Tick(1.0 / 32);
  for (int i = 0; i < frames; ++i) Engine::Tick(1.0 / 32);
}

const Example hold("ingame/hold", BeginFirstMatch, [] { PlayUntil(Step::ShowingHoldDevice); });
const Example move("ingame/move", BeginFirstMatch, [] { PlayUntil(Step::ShowingMovePlayer); });
const Example attack("ingame/attack", BeginFirstMatch, [] { PlayUntil(Step::ShowingAttackMovement); });
const Example arrow("ingame/arrow", BeginFirstMatch, [] { PlayUntil(Step::ShowEverything, 100); });

}  // namespace
}  // namespace nimbrel::vexmoor::look
