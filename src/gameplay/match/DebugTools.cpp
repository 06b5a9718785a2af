/*
 * Measures a running match from outside. One component compares a player's state with that of the
 * last frame it saw and adds up, field by field, how often it changed and how many bits that
 * takes; the other times a path search. Both do nothing until the match is set up.
 */
#include "gameplay/match/DebugTools.h"

#include <chrono>

#include "core/log/Logger.h"
#include "engine/hux/pathfinding/Pathfinder.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/input/Input.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

using vexmoorcore::VornPlayerState;

void VornStateChangeMetric::OnFrame() {
  const ShownMatch* match = ShownMatch::Get();
  // The screen can be drawn more often than the match advances; a frame already seen would count
  // as one without changes.
  if (!match || !match->IsSetUp() || match->GetCurrentFrame() == _lastFrame) return;
  const VornPlayerState& now = (ToTrack ? ToTrack : match->GetLocalMainPlayer())->GetCurrentState();
  // The first frame has nothing to compare with and is just remembered. Compare has to run before
  // _lastState is overwritten.
  if (_lastFrame >= 0) Compare(now);
  _lastFrame = match->GetCurrentFrame();
  _lastState = now;
}

void VornStateChangeMetric::Compare(const VornPlayerState& now) {
  const bool isFirst = _costs.empty();
  // What a delta takes when nothing differs. If that were 10 bits, and 17 with one field changed,
  // the field would be charged 7.
  const int unchanged = _lastState.EncodeDeltaBitsRequired(_lastState);
  bool hasChanged = false;
  std::size_t place = 0;
  describe::ForEachField<VornPlayerState>([&](const auto& field) {
    if (isFirst) _costs.push_back({field.Name});
    // Found by position, which works because the fields come in the same order on each call.
    Cost& cost = _costs[place++];
    if (now.*field.Member == _lastState.*field.Member) return;
    hasChanged = true;
    // As if nothing else had changed: fields that share a header each pay for it.
    VornPlayerState one = _lastState;
    one.*field.Member = now.*field.Member;
    const int bits = one.EncodeDeltaBitsRequired(_lastState) - unchanged;
    ++cost.Changes;
    cost.Bits += bits;
    TotalBits += bits;
  });
  StateChanges += hasChanged;
}

std::string VornStateChangeMetric::GetStateDeltaString(const VornPlayerState* newState,
                                                       const VornPlayerState* oldState) {
  // Tested first, so two missing states give this answer too.
  if (!newState) return "States are null";
  if (!oldState) return "Got initial server state";
  std::string names;
  describe::ForEachField<VornPlayerState>([&](const auto& field) {
    if (newState->*field.Member != oldState->*field.Member) names += std::string(field.Name) + "\n";
  });
  return names.empty() ? "Client-Server state matches" : names;
}

void TestPathfinding::OnFrame() {
  if (Input::WentDown(Key::J)) TestPathfindingNow();
}

void TestPathfinding::TestPathfindingNow() const {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->IsSetUp()) return;
  const hux::HuxTileContainer& tiles = match->GetLevelConfig().LevelTiles;
  const hux::Vector2D start, end(hux::FixedMath::Create(250), hux::Fixed{0});
  // Taken before the pathfinder is built, so the time in the log includes its preparation as well
  // as the search.
  const auto begin = std::chrono::steady_clock::now();
  const hux::Pathfinder pathfinder(tiles, hux::FixedMath::One);
  const auto path =
      pathfinder.FindPath(start, end, match->GetGameSession()->GetPathRequests().GetBlockedPoints(),
                          pathfinder.GetStaticPenaltyTree(), 0);
  const std::chrono::duration<float> spent = std::chrono::steady_clock::now() - begin;
  const Vector2 from = MathUtil::ToVector2(start), to = MathUtil::ToVector2(end);
  core::Loggers::Game.Info("Completed debug pathfinding from ({0}, {1}) to ({2}, {3}), time spent {4:.2f}s",
                           from.x, from.y, to.x, to.y, spent.count());
}

}  // namespace nimbrel::vexmoor::gameplay
