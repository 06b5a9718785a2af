#include "Feed.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::app {

using namespace vexmoorcore;

namespace {
constexpr int FramesBetweenLines = 30 * FramesPerSecond;

template <class... Handlers>
struct Overloaded : Handlers... {
  using Handlers::operator()...;
};
template <class... Handlers>
Overloaded(Handlers...) -> Overloaded<Handlers...>;
}  // namespace

std::string MatchTime(int frames) {
  const int seconds = frames / FramesPerSecond;
  return fmt::format("{0}:{1:02}", seconds / 60, seconds % 60);
}

void SayProgress(int frames, const std::string& text) {
  if (isatty(STDOUT_FILENO)) return ShowProgress(fmt::format("{0:>5}  {1}", MatchTime(frames), text));
  if (frames % FramesBetweenLines == 0) fmt::print("{0:>5}  {1}\n", MatchTime(frames), text);
}

void ShowProgress(const std::string& text) {
  if (!isatty(STDOUT_FILENO)) return;
  fmt::print("\r\033[K{0}", text);
  std::fflush(stdout);
}

void ClearProgress() {
  ShowProgress("");
}

void Feed::Say(const std::string& text) const {
  ClearProgress();
  fmt::print("{0:>5}  {1}\n", MatchTime(_match.GetSession().GetFrameCounter()), text);
}

std::string Feed::NameOf(int playerId) const {
  const VornPlayer* player = _match.GetSession().GetPlayer(playerId);
  return player ? fmt::format("{0} (team {1})", player->Info.Name, player->Info.Team + 1) : "somebody";
}

std::string Feed::ItemName(int itemId) const {
  const LootConfig* item = _match.GetRules().GetLootConfig(itemId);
  return item ? item->Name : fmt::format("item {0}", itemId);
}

void Feed::Follow() {
  FollowStorm();
  for (const VornEvent& event : const_cast<VornSession&>(_match.GetSession()).GetAllServerEvents()) {
    std::visit(
        Overloaded{
            [&](const VornPlayerKilledEvent& killed) {
              const std::string how = ItemName(killed.KilledBy);
              Say(killed.KillerId >= 0 && killed.KillerId != killed.VictimId
                      ? fmt::format("{0} knocks out {1} with {2}", NameOf(killed.KillerId),
                                    NameOf(killed.VictimId), how)
                      : fmt::format("{0} falls to {1}", NameOf(killed.VictimId), how));
            },
            [&](const ShrineLootDropEvent& shrine) {
              Say(fmt::format("A shrine pays out {0} items", shrine.LootSpawnedIds.size()));
            },
            [&](const GameOverEvent& over) {
              if (over.TeamPlacement == 0) {
                Say(fmt::format("Team {0} wins", over.ForTeam + 1));
              } else {
                Say(fmt::format("Team {0} is out, place {1}", over.ForTeam + 1, over.TeamPlacement + 1));
              }
            },
            [](const auto&) {},
        },
        event);
  }
}

void Feed::FollowStorm() {
  const VornEyeOfTheStorm& storm = *_match.GetSession().GetStorm();
  const VornStormState& state = storm.GetCurrentState();
  if (state.CurrentPhase == _stormPhase && state.CurrentStep == _stormStep) return;
  _stormPhase = state.CurrentPhase;
  _stormStep = state.CurrentStep;
  const int radius = FixedMath::ToInt(storm.TargetRadius(_stormStep));
  if (_stormPhase == VornEyeOfTheStorm::StormPhaseAnnounced) {
    Say(fmt::format("The storm will close to {0} tiles", radius));
  } else if (_stormPhase == VornEyeOfTheStorm::StormPhaseShrinking) {
    Say("The storm closes in");
  }
}

void Feed::PrintResult() const {
  const VornSession& session = _match.GetSession();
  std::vector<const VornPlayer*> players(session.GetAllPlayers().begin(), session.GetAllPlayers().end());
  std::stable_sort(players.begin(), players.end(), [&](const VornPlayer* a, const VornPlayer* b) {
    return session.GetTeamPlacement(a->Info.Team) < session.GetTeamPlacement(b->Info.Team);
  });
  ClearProgress();
  fmt::print("\n{0:>5}  {1:>4}  {2:<10}  {3:>9}  {4:>6}  {5:>7}  {6:>6}\n", "Place", "Team", "Player",
             "Knockouts", "Damage", "Healing", "Deaths");
  for (const VornPlayer* player : players) {
    const PlayerScore& score = player->GetScore();
    fmt::print("{0:>5}  {1:>4}  {2:<10}  {3:>9}  {4:>6}  {5:>7}  {6:>6}\n",
               session.GetTeamPlacement(player->Info.Team) + 1, player->Info.Team + 1, player->Info.Name,
               score.Kills, score.HeartsDamaged, score.HealingDone, score.Deaths);
  }
}

}  // namespace nimbrel::app
