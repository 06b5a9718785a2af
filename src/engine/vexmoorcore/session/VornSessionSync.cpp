#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/gear/GearFactory.h"
#include "engine/vexmoorcore/session/SetupEntity.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

namespace {

// The count of a section has 7 bits.
constexpr std::size_t MostEntities = 127;
// A client confirms what it got within a second or two. Older states that nobody has confirmed by then are
// of no use any more.
constexpr int ConfirmableFrames = 150;

}  // namespace

std::vector<VornEntity*>& VornSession::GetEntitiesToWrite(VornPlayer& player,
                                                          const FramesById& confirmedStates) {
  SetQuadTreeBetweenFrames();
  _sendUpdatesWith.clear();
  const Vector2D position = player.GetCurrentState().Position;
  GetEntitiesBetweenFrames(position, HalfScreenWidth, HalfScreenHeight, HuxLayer::OnScreenUpdateMask,
                           _getEntities);
  for (auto entity = _getEntities.rbegin(); entity != _getEntities.rend(); ++entity) {
    if ((*entity)->IncludeEntity(player, confirmedStates.Get((*entity)->GetId()))) {
      _sendUpdatesWith.push_back(*entity);
    }
  }
  const auto& team = GetPlayersInTeam(player.GetCurrentState().Team);
  for (auto member = team.rbegin(); member != team.rend(); ++member) {
    if (*member != &player && std::ranges::find(_sendUpdatesWith, *member) == _sendUpdatesWith.end()) {
      _sendUpdatesWith.push_back(*member);
    }
  }
  // Players matter most. What is left out is chosen again next time.
  std::size_t surplus = _sendUpdatesWith.size() - std::min(_sendUpdatesWith.size(), MostEntities);
  std::erase_if(_sendUpdatesWith,
                [&](VornEntity* entity) { return surplus > 0 && !AsPlayer(entity) && surplus-- > 0; });
  return _sendUpdatesWith;
}

void VornSession::WriteStateDataForPlayer(VornPlayer& player, HuxBitStream& stream,
                                          const FramesById& confirmedStates,
                                          const std::vector<VornEntity*>& entitiesToWrite) {
  stream.WriteInt(static_cast<int>(entitiesToWrite.size()), 3, false);
  for (auto it = entitiesToWrite.rbegin(); it != entitiesToWrite.rend(); ++it) {
    VornEntity& entity = **it;
    const int confirmed = confirmedStates.Get(entity.GetId());
    if (confirmed >= 0 && entity.HasStoredState(confirmed)) {
      entity.EncodeCurrentStateDelta(stream, confirmed, player);
    } else {
      // The reader takes a whole state of anything that it knows.
      if (confirmed >= 0) {
        Console::Line(" Cannot find stored state confirmed for id {0} type {1}, last confirmed frame {2}",
                      entity.GetId(), entity.GetEntityType(), confirmed);
      }
      entity.EncodeCurrentState(stream, player);
    }
    if (!AsPlayer(&entity)) entity.SetRecentlySentState(player.GetRecentlySentEntityStates());
  }
}

void VornSession::ForgetUnconfirmableStates(std::span<const FramesById* const> receivers) {
  for (VornEntity* entity : _allEntities) {
    _confirmedFrames.clear();
    for (const FramesById* receiver : receivers) {
      _confirmedFrames.push_back(receiver->Get(entity->GetId()));
    }
    std::sort(_confirmedFrames.begin(), _confirmedFrames.end());
    entity->ForgetStoredStates(_frameCounter - ConfirmableFrames, _confirmedFrames.data(),
                               _confirmedFrames.size());
  }
}

int VornSession::ReadStateData(HuxBitStream& stream, int frameOffset, StateSyncResult& syncResult) {
  if (frameOffset < 0 || frameOffset >= VornEntity::RingBufferSize) {
    Console::Line("[WARN] State update for {0} frames ago is of no use", frameOffset);
    return 0;
  }
  int count = 0;
  int lastType = -1;
  try {
    count = stream.ReadInt(3, false);
    for (int i = 0; i < count; ++i) {
      if (!ReadEntity(stream, _frameCounter - frameOffset, frameOffset, lastType, syncResult)) break;
    }
  } catch (const StreamError& error) {
    Console::Line("[ERROR] State update for frame {0} is broken after type {1}: {2}",
                  _frameCounter - frameOffset, lastType, error.what());
  }
  return count;
}

bool VornSession::ReadEntity(HuxBitStream& stream, int serverFrame, int frameOffset, int& lastType,
                             StateSyncResult& syncResult) {
  const int begin = stream.GetBitIndex();
  const bool delta = stream.ReadBit();
  const int id = stream.ReadInt(4, false);
  VornEntity* entity = GetEntityWithId(id);
  StateMetric metric{.Id = id, .UsingDeltaCompression = delta};
  if (_networkMetrics && entity) metric.ClientState = entity->StateToString(frameOffset);
  if (delta && !entity) {
    Console::Line(
        "Server gives me DELTA state about an entity I do not have knowledge about at frame {0} id {1}, last "
        "decoded successfully {2}",
        serverFrame, id, lastType);
    return false;
  }
  const int type = delta ? entity->GetEntityType() : stream.ReadIntFixedBits(4, false);
  const int gearType = type == VornEntityType::EntityTypeGear ? GearId::Read(stream) : -1;
  if (entity && (entity->GetEntityType() != type ||
                 (type == VornEntityType::EntityTypeGear && GetGearTypeOf(*entity) != gearType))) {
    Console::Line("[ERROR] Entity {0} is {1}, not of type {2}/{3}", id, entity->ToString(), type, gearType);
    return false;
  }

  if (delta) {
    const bool small = stream.ReadBit();
    const int referenceFrame = serverFrame - (small ? stream.ReadInt(3, false) : stream.ReadUInt16());
    if (!entity->HasStoredState(referenceFrame)) {
      Console::Line(
          "Missing stored state for entity with id {0} of type {1}, stored_state_frame {2}, "
          "small encoding? {3} last decoded {4}",
          id, type, referenceFrame, small, lastType);
      return false;
    }
    entity->DecodeToStateDelta(stream, serverFrame, frameOffset, referenceFrame, syncResult);
  } else if (entity) {
    entity->DecodeToState(stream, serverFrame, frameOffset, syncResult);
  } else if (!CreateServerAuthoredEntity(stream, id, type, gearType, serverFrame, frameOffset, syncResult)) {
    Console::Line("Error Could not create empty state for entity {0}. Last decoded {1}", type, lastType);
    return false;
  }
  lastType = type;
  if (_networkMetrics) {
    metric.Bits = stream.GetBitIndex() - begin;
    AddNetworkMetrics(std::move(metric), serverFrame, frameOffset);
  }
  return true;
}

void VornSession::AddNetworkMetrics(StateMetric metric, int serverFrame, int frameOffset) {
  VornEntity* entity = GetEntityWithId(metric.Id);
  if (!entity) return;
  metric.ServerState = entity->StateToString(frameOffset);
  metric.ColorType = std::exchange(_networkMetrics->ColorOfEntry, StateMetric::Full);
  _networkMetrics->GetMetric(serverFrame, true)->AddStateMetric(metric, true);
  // The inputs that came along say how it goes on.
  const VornPlayer* player = AsPlayer(entity);
  if (!player) return;
  metric.Bits = 0;
  metric.ColorType = StateMetric::FollowsFromInputs;
  for (int frame = serverFrame + 1; frame <= player->GetLastReceivedInputFrame(); ++frame) {
    _networkMetrics->GetMetric(frame, true)->AddStateMetric(metric, false);
  }
}

// Something new: loot, gear or a mob. What the world began with is never announced; should it be, or should
// the entity have come and gone here already, the state is read and dropped.
bool VornSession::CreateServerAuthoredEntity(HuxBitStream& stream, int id, int type, int gearType,
                                             int serverFrame, int frameOffset, StateSyncResult& syncResult) {
  const int introducedAt = _idsReceivedFromServer.Get(id);
  const bool known = introducedAt != FramesById::None;
  if (known) {
    Console::Line(
        "WARN: we knew about this object from before {0}, we have removed it too soon clientside? "
        "curr frame {1}, create frame {2}. Throwing state data for type {3}/{4}",
        id, serverFrame, introducedAt, type, gearType);
  }

  const auto create = [&]<class E>(GearKind<E>, auto... extra) {
    typename E::StateType state;
    state.Decode(stream);
    if (known) return;
    _idsReceivedFromServer.Set(id, std::max(serverFrame, 0));
    auto& entity = NewEntity<E>(id, _frameCounter - frameOffset, extra...);
    SetupEntityInSession(entity, state, frameOffset, true);
    syncResult.AddEntityUpdated(entity);
    syncResult.AddEntityOutOfSync(entity, frameOffset);
  };
  const auto drop = [&]<class State>(State state) { state.Decode(stream); };

  switch (type) {
    case VornEntityType::EntityTypeMob:
      create(GearKind<VornSmallMob>{});
      return true;
    case VornEntityType::EntityTypeLoot:
      create(GearKind<VornLoot>{});
      return true;
    case VornEntityType::EntityTypeGear:
      return VisitGearKind(gearType, [&](auto kind) { create(kind, gearType); });
    case VornEntityType::EntityTypeLootContainer:
    case VornEntityType::EntityTypeBreakable:
      drop(BreakableState());
      return true;
    case VornEntityType::EntityTypeHouse:
      drop(HouseState());
      return true;
    case VornEntityType::EntityTypeShrine:
      drop(ShrineState());
      return true;
    case VornEntityType::EntityTypePlayer:
      Console::Line("Cannot find player with id {0}", id);
      return false;
    default:
      return false;
  }
}

}  // namespace nimbrel::vexmoorcore
