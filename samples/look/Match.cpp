#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/GameController.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/visuals/EventPresenter.h"
#include "model/Storage.h"
#include "platform/device/Device.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/loop/Engine.h"
#include "platform/objects/Time.h"
#include "practice/PracticeMatch.h"
#include "samples/look/Example.h"
#include "samples/look/MatchExamples.h"

namespace nimbrel::vexmoor::look {

using namespace platform;
using gameplay::Displays;

void UseEngineTime() {
  Device::UtcClock = [] {
    return Device::Moment(std::chrono::seconds(1'766'491'200)) +
           std::chrono::duration_cast<Device::Moment::duration>(
               std::chrono::duration<double>(Time::RealSinceStart()));
  };
}

namespace {

// A bot plays; the match has begun when the scene is loaded.
void BeginMatch(const char* level, int mode, std::int64_t seed) {
  UseEngineTime();
  model::Storage::Instance().PlayerAccount->SetIdentity("00000000-0000-0000-0000-000000000001", "token");
  auto& match =
      practice::PracticeMatch::Begin({.Level = level, .GameMode = mode, .Seed = seed, .IsWatched = true});
  for (int i = 0; i < 4000 && !match.IsReady(); ++i) Engine::Tick(1.0 / 32);
}

const Example solo("ingame", [] { BeginMatch("Farm_solo", vexmoorcore::VornConfig::GameModeVornSolo, 3); });
const Example desert("ingame/desert", BeginDesertMatch);

// So many seconds at most, until there is something to see; without drawing.
template <class Done>
void PlayUntil(int seconds, const Done& isDone) {
  Engine::Draw = [] { Drawing::Next().Clear(); };
  for (int i = 0; i < 32 * seconds && !isDone(); ++i) Engine::Tick(1.0 / 32);
  Engine::Draw = nullptr;
}
}  // namespace

void PassFrame() {
  Engine::Draw = [] { Drawing::Next().Clear(); };
  Engine::Tick(1.0 / 32);
  Engine::Draw = nullptr;
}
void BeginTeamMatch() {
  BeginMatch("Farm_team", vexmoorcore::VornConfig::GameModeVornTeam, 3);
}
void BeginDesertMatch() {
  BeginMatch("Canyon_team", vexmoorcore::VornConfig::GameModeVornTeam, 5);
}
gameplay::ShownMatch& BegunMatch() {
  PlayUntil(9, [] { return false; });
  return gameplay::Match();
}
void HaltMatch() {
  gameplay::GameController::Get()->SetEnabled(false);
}

namespace {

const Example ping("ingame/ping", [] {
  model::Storage::Instance().Settings->NetworkDebugging.Set(true);
  BeginTeamMatch();
});
const Example house("ingame/house", BeginTeamMatch, [] {
  PlayUntil(200, [] { return gameplay::ShownMatch::MainPlayerHouse != nullptr; });
  PlayUntil(1, [] { return false; });
});

const Example map("ingame/map", BeginTeamMatch, [] {
  const gameplay::ShownMatch& match = BegunMatch();
  Displays().Map->Show();
  int place = -60;
  for (vexmoorcore::VornPlayer* mate : gameplay::ShownMatch::CachedLocalTeamPlayers) {
    const Color color = match.SpriteMapper->GetTeamMateColor(
        gameplay::ShownMatch::GetTeamColorIndex(mate->GetMyTeamMemberIndex()),
        mate == match.GetLocalMainPlayer());
    Displays().Map->CreatePingAtMap(*mate, color, place += 40, -30);
  }
});
const Example chat("ingame/chat", BeginTeamMatch, [] {
  BegunMatch();
  Displays().ChatOptions->Show();
  Displays().ChatOptions->PromptChat(gameplay::ShownMatch::LocalPlayerId, vexmoorcore::VornChatType::HELP_ME,
                                     0);
});
// A key has just been picked up, and a quest wants some.
const Example quest(
    "ingame/quest",
    [] {
      model::Storage::Instance().PlayerAccount->SetProgressionRating(1000, 500);
      BeginTeamMatch();
    },
    [] {
      BegunMatch();
      Self().GetCurrentState().EventKeys = 3;
      Wait(32 * 4);
      gameplay::Events().HandleServerEvent(vexmoorcore::QuestEvent{
          .PlayerId = gameplay::ShownMatch::LocalPlayerId, .QuestId = 15, .Progression = 3});
    });
const Example killed("ingame/killed", BeginTeamMatch, [] {
  const vexmoorcore::VornSession& session = *BegunMatch().GetGameSession();
  Displays().KillScreen->ShowKiller(*session.GetPlayer(7), vexmoorcore::VornLootType::Greatsword);
});
void EndMatch(int placement) {
  BegunMatch();
  HaltMatch();
  Displays().Hud->HideAll();
  Displays().GameOverScreen->Show(placement, gameplay::ShownMatch::CachedLocalTeamPlayers);
}
const Example podium("ingame/podium", BeginTeamMatch, [] { EndMatch(0); });
const Example lost("ingame/lost", BeginTeamMatch, [] { EndMatch(7); });

const Example called("ingame/called", BeginTeamMatch, [] {
  BegunMatch();
  Displays().Announcer->AnnounceMultiKill(3);
});
// Knocked out, and watching the others.
const Example watching("ingame/watching", BeginTeamMatch, [] {
  BegunMatch();
  vexmoorcore::VornSession& host = *Node::FindComponent<practice::PracticeMatch>()->GetHostSession();
  vexmoorcore::VornPlayer& player = *host.GetPlayer(gameplay::ShownMatch::LocalPlayerId);
  vexmoorcore::VornPlayerState& state = player.GetCurrentState();
  player.Damage(state, 10'000, 7, vexmoorcore::VornLootType::Greatsword, state.Position, nullptr, 0);
  PlayUntil(20, [&] {
    return Displays().Hud->spectateContainer->IsActive() && !Displays().KillScreen->IsActive();
  });
  Displays().ChatOptions->PromptChat(player.GetId(), vexmoorcore::VornChatType::HELP_ME, 0);
  for (const vexmoorcore::VornPlayer* mate : gameplay::ShownMatch::CachedLocalTeamPlayers)
    Displays().ChatOptions->PromptChat(mate->GetId(), vexmoorcore::VornChatType::HELP_ME, 0);
});

}  // namespace
}  // namespace nimbrel::vexmoor::look
