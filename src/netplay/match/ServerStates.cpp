/*
 * Queues what the server sends, hands its events to a callback and corrects the session where its
 * prediction was wrong. OnMessage fills the queues; ParseReliableServerEvents and ApplyServerState
 * empty them before a frame. The session's StateSyncResult carries a correction along: reading a
 * state fills it, OweRewind saves it if the rewind has to wait, and RewindTo widens it to all that
 * is simulated again. One bit stream and one list of decoded events serve all the parsing, so
 * these methods mustn't overlap.
 */
#include "netplay/match/ServerStates.h"

#include <algorithm>
#include <exception>
#include <numeric>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/match/MatchPackets.h"

namespace nimbrel::netplay {

using namespace vexmoorcore;
using core::Loggers;
using gameserver::MessageType;

namespace {

constexpr int DeepestRewind = VornEntity::RingBufferSize - 1;
constexpr std::size_t StateUpdateSamples = 10;

// What comes from outside may be broken in ways that nobody has thought of: the match goes on without it.
template <class Task>
bool Guarded(const char* what, Task task) {
  // Holds back only what derives from std::exception. Whatever the task changed before it threw
  // isn't undone.
  try {
    task();
    return true;
  } catch (const std::exception& error) {
    Loggers::Game.Error("{0} dropped: {1}", what, error.what());
    return false;
  }
}

}  // namespace

void ServerStates::OnMessage(const gameserver::GameServerMessage& message) {
  if (message.type == MessageType::RELIABLE_SERVER_STATE && message.eventData) {
    _reliableEvents.push_back(*message.eventData);
  } else if (message.type == MessageType::SERVER_STATE && message.stateData) {
    Guarded("Server state", [&] {
      // Only the header is read now, for the frame to sort by. The data is queued whole and read
      // again from its start when its frame has come.
      _stream.ResetWith(*message.stateData);
      const StateHeader header = StateHeader::Read(_stream);
      _jitterBuffer.push_back({header.Frame, *message.stateData, message.eventData});
    });
  }
}

void ServerStates::ParseReliableServerEvents() {
  if (_reliableEvents.empty()) return;
  _decodedEvents.clear();
  for (; !_reliableEvents.empty(); _reliableEvents.pop_back()) {
    // A block that can't be read is removed like the others, so it isn't tried again in the next
    // frame.
    Guarded("Block of reliable events", [&] {
      _stream.ResetWith(_reliableEvents.back());
      DecodeAllEvents(_stream, _decodedEvents);
    });
  }
  HandleServerEvents(_decodedEvents, _session.GetFrameCounter());
}

void ServerStates::PresentOwnEvents() {
  std::vector<VornEvent>& events = _session.GetAllServerEvents();
  // WasShown also records a new hit, so the condition has to run exactly once for each event, as
  // erase_if does.
  std::erase_if(events, [this](const VornEvent& event) {
    const auto* hit = std::get_if<WeaponHitEvent>(&event);
    return hit ? WasShown(*hit) : !IsClientEvent(event);
  });
  HandleServerEvents(events, _session.GetFrameCounter());
  events.clear();
}

bool ServerStates::WasShown(const WeaponHitEvent& hit) {
  // So far apart are blows of one weapon at least; simulated again, one may come a little sooner or later.
  constexpr int FramesBetweenHits = 6;
  // A hit shown at frame 100 covers the same user, weapon and target from 95 to 105; one at 106 is
  // new. A repeat isn't recorded, so the window stays where the first one put it.
  const bool wasShown = std::ranges::any_of(_shownHits, [&](const WeaponHitEvent& shown) {
    return shown.UserId == hit.UserId && shown.WeaponId == hit.WeaponId && shown.TargetId == hit.TargetId &&
           std::abs(shown.Frame - hit.Frame) < FramesBetweenHits;
  });
  if (wasShown) return true;
  if (_shownHits.size() == ShownHits) _shownHits.erase(_shownHits.begin());
  _shownHits.push_back(hit);
  return false;
}

// Each by itself, so that one that fails doesn't take those behind it along.
void ServerStates::HandleServerEvents(const std::vector<VornEvent>& events, int frame) {
  // The handler runs while the list is being walked, so it mustn't call anything that changes that
  // list.
  for (const VornEvent& event : events) Guarded("Event", [&] { _handleServerEvent(event, frame); });
}

ConsumeServerStateResult ServerStates::TryConsumeServerState(const ServerStateUpdate& update) {
  const int age = _session.GetFrameCounter() - update.Frame;
  // Has to come before all else: the state stays queued and is tried again, so its events and the
  // counters must not be touched yet.
  if (age < 0) return ConsumeServerStateResult::DontRemoveDontApply;
  if (update.Frame > _maxServerFrameReceived) {
    _maxServerFrameReceived = update.Frame;
  } else {
    ++_packetsOutOfOrder;
  }
  // Done ahead of the age check below, so that a state too old to be applied still delivers its
  // events.
  if (update.Events) {
    _decodedEvents.clear();
    Guarded("Block of events", [&] {
      _stream.ResetWith(*update.Events);
      DecodeAllEvents(_stream, _decodedEvents);
    });
    HandleServerEvents(_decodedEvents, update.Frame);
  }

  // Ages 0 to 27 are accepted, which are 28 frames for 28 slots, so no two of them share one.
  // Frame 30 uses slot 2, as frame 2 did, which is too old by then.
  int& consumed =
      _consumedServerFrames[static_cast<std::size_t>(update.Frame) % _consumedServerFrames.size()];
  if (age > OldestFrame || consumed == update.Frame) return ConsumeServerStateResult::RemoveDontApply;
  // Marked before reading, so a second copy of a state that fails to decode is passed over too.
  consumed = update.Frame;

  StateSyncResult& result = _session.GetSyncResult();
  Guarded("Server state", [&] {
    _stream.ResetWith(update.Data);
    const StateHeader header = StateHeader::Read(_stream);
    // The clock hears of the lead here and not on arrival, so repeated and outdated states don't
    // count.
    if (header.InputLead) _clock.OnInputLead(*header.InputLead);
    if (_stateUpdates.size() == StateUpdateSamples) _stateUpdates.erase(_stateUpdates.begin());
    _stateUpdates.push_back(_session.ReadStateData(_stream, age, result));
  });
  return result.NumberOfEntitiesOutOfSync() > 0 ? ConsumeServerStateResult::RemoveApply
                                                : ConsumeServerStateResult::RemoveDontApply;
}

void ServerStates::ApplyServerState(bool allowRewind) {
  StateSyncResult& result = _session.GetSyncResult();
  // Reset once for the whole call and then handed to each state that is read, so that a single
  // rewind can cover them all.
  result.Reset();
  // Oldest first, so the loop can stop at the first state that lies ahead, and those it has passed
  // can be erased as one block.
  std::stable_sort(_jitterBuffer.begin(), _jitterBuffer.end(),
                   [](const ServerStateUpdate& a, const ServerStateUpdate& b) { return a.Frame < b.Frame; });
  auto next = _jitterBuffer.begin();
  for (; next != _jitterBuffer.end(); ++next) {
    const ConsumeServerStateResult consumed = TryConsumeServerState(*next);
    if (consumed == ConsumeServerStateResult::DontRemoveDontApply) break;
    if (consumed == ConsumeServerStateResult::RemoveApply) ++_consumedServerStates;
  }
  _jitterBuffer.erase(_jitterBuffer.begin(), next);
  int depth = result.GetDeepestOutOfSync();
  if (_owedRewind) {
    const int owed = _session.GetFrameCounter() - _owedRewind->Frame;
    // A rewind owed since frame 100 may wait up to frame 126; at 127 it is made even without
    // leave.
    if (!allowRewind && owed < OldestFrame) return OweRewind();
    for (const int id : _owedRewind->Entities) {
      // Only ids were kept, since an entity may be gone by now. Such a one is left out.
      if (VornEntity* entity = _session.GetEntityWithId(id)) result.AddEntityUpdated(*entity);
    }
    _owedRewind.reset();
    depth = std::max(depth, owed);
  } else if (!allowRewind) {
    return OweRewind();
  }
  if (depth >= 1) RewindTo(depth);
}

void ServerStates::OweRewind() {
  StateSyncResult& result = _session.GetSyncResult();
  if (!_owedRewind && result.GetDeepestOutOfSync() < 1) return;
  // Kept as a frame because the depth grows while the rewind waits: 5 deep at frame 100 gives 95,
  // which is 15 deep at frame 110.
  const int frame = _session.GetFrameCounter() - result.GetDeepestOutOfSync();
  if (!_owedRewind) _owedRewind = {frame, {}};
  _owedRewind->Frame = std::min(_owedRewind->Frame, frame);
  for (const VornEntity* entity : result.GetEntitiesUpdated()) {
    if (std::ranges::find(_owedRewind->Entities, entity->GetId()) == _owedRewind->Entities.end()) {
      _owedRewind->Entities.push_back(entity->GetId());
    }
  }
}

void ServerStates::RewindTo(int depth) {
  if (depth > DeepestRewind) {
    Loggers::Game.Info("Too big rewind.. {0}", depth);
    depth = DeepestRewind;
  }
  const VornPlayer* player = _session.GetClientMainPlayer();
  if (!player) return;
  ++_rewinds;
  // Whatever the player can touch may come out differently, and so may its team wherever it is.
  StateSyncResult& result = _session.GetSyncResult();
  // Where the player was when the simulation starts again, not where it is now. This and the
  // search below count back from the present, so they have to come before the rewind.
  const Vector2D position = player->GetState(depth).Position;
  for (VornEntity* entity :
       _session.GetEntitiesNearby(position.X, position.Y, VornSession::HalfScreenWidth,
                                  VornSession::HalfScreenHeight, depth, HuxLayer::EverythingMask)) {
    result.AddEntityUpdated(*entity);
  }
  if (_session.GetStorm()) result.AddEntityUpdated(*_session.GetStorm());
  for (VornPlayer* member : _session.GetPlayersInTeam(player->Info.Team)) result.AddEntityUpdated(*member);
  _session.Rewind(depth);
  // The same depth as the rewind, so that the session ends up at the frame it came from.
  _session.FastForward(depth, result.GetEntitiesUpdated());
}

double ServerStates::GetAvgStateUpdates() const {
  return _stateUpdates.empty() ? 0
                               : std::accumulate(_stateUpdates.begin(), _stateUpdates.end(), 0.0) /
                                     static_cast<double>(_stateUpdates.size());
}

}  // namespace nimbrel::netplay
