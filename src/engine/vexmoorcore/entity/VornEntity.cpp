/*
 * Holds what entities share whatever their state: the record header, the question of whether a
 * client simulates them, and removal. All of it measures time by the session's frame counter, so
 * SetSessionAndConfig must come first.
 */
#include "engine/vexmoorcore/entity/VornEntity.h"

#include <fmt/format.h>

#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

namespace {
// A client's deletion takes effect this much later: the server may still say otherwise.
constexpr int DeletionDelay = 30;
}  // namespace

std::string VornEntity::ToString() const {
  return fmt::format("Entity type {0} id {1}", _entityType, _id);
}

void VornEntity::SetSessionAndConfig(VornSession& session) {
  _session = &session;
  _config = &session.GetConfig();
  _levelConfig = &session.GetLevelConfig();
  _gameModeConfig = &session.GetGameModeConfig();
}

void VornEntity::WriteEntityHeader(HuxBitStream& stream, bool deltaEncoded) const {
  stream.WriteBit(deltaEncoded);
  stream.WriteInt(_id, 4, false);
  // Of a delta the reader knows the entity, and so its type.
  if (!deltaEncoded) stream.WriteIntFixedBits(_entityType, 4, false);
}

void VornEntity::WriteEntityHeaderDelta(HuxBitStream& stream, int framesBack) const {
  WriteEntityHeader(stream, true);
  // The bit tells the reader which form follows: 127 frames back takes the short one, 128 the
  // 16-bit one.
  const bool small = framesBack < 128;
  stream.WriteBit(small);
  if (small) {
    stream.WriteInt(framesBack, 3, false);
  } else {
    stream.WriteUInt16(framesBack);
  }
}

bool VornEntity::HasRecentlySentState(const FramesById& sentAt, int frameThreshold) const {
  // An id that was never sent must be ruled out before the subtraction. The threshold is
  // inclusive: sent at 100 with threshold 10, it is recent up to 110.
  const int sent = sentAt.Get(_id);
  return sent != FramesById::None && _session->GetFrameCounter() - sent <= frameThreshold;
}

void VornEntity::SetRecentlySentState(FramesById& sentAt) const {
  sentAt.Set(_id, _session->GetFrameCounter());
}

bool VornEntity::ShouldUpdate(int currentFrame) const {
  if (currentFrame < _frameCreated) return false;
  // Away from the local player, an entity without recent news stands still rather than drift on a
  // guess.
  if (!CloseToClientUpdateEnabled && !HasRecentUpdate(currentFrame, TrustedWithoutUpdate)) return false;
  return !IsMarkedForDeletion() || currentFrame < _frameToDelete;
}

bool VornEntity::SkipLocalClientUpdate(int currentFrame) const {
  return _session->IsClient() && !ShouldUpdate(currentFrame);
}

void VornEntity::DeleteEntity() {
  const int frame = _session->GetFrameCounter();
  // A client's first call at frame 200 only sets the date 230. Calls before then change nothing;
  // one at 230 or later removes the entity.
  if (_session->IsServer() || (IsMarkedForDeletion() && frame >= _frameToDelete)) {
    _session->RemoveEntity(*this, false);
  } else if (!IsMarkedForDeletion()) {
    _frameToDelete = frame + DeletionDelay;
  }
}

bool VornEntity::DeletedFramesAgo(int frames) const {
  return IsMarkedForDeletion() && _session->GetFrameCounter() - _frameToDelete > frames;
}

void VornEntity::OnRewindDestroyed() {
  _session->RemoveEntity(*this, true);
  // Written after the removal, so RemoveEntity must leave the object alive until here.
  RewindDestroyed = true;
}

}  // namespace nimbrel::vexmoorcore
