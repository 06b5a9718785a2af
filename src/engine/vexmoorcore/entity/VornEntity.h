#pragma once
#include <cstdint>
#include <string>

#include "describe/Hash.h"
#include "engine/hux/math/Vector2D.h"
#include "engine/hux/util/HuxBitStream.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/session/FramesById.h"

namespace nimbrel::vexmoorcore {

class StateSyncResult;
class VornPlayer;
class VornSession;
struct GameModeConfig;
struct LevelConfig;
struct VornConfig;
struct VornPlayerState;

struct VornEntityType {
  static constexpr int EntityTypePlayer = 1;
  static constexpr int EntityTypeGear = 2;
  static constexpr int EntityTypeLootContainer = 3;
  static constexpr int EntityTypeLoot = 4;
  static constexpr int EntityTypeHouse = 5;
  static constexpr int EntityTypeEyeOfTheStorm = 6;
  static constexpr int EntityTypeBreakable = 7;
  static constexpr int EntityTypeShrine = 8;
  static constexpr int EntityTypeMob = 9;

  // The bit that the layer masks of the quad trees test.
  static constexpr int GetIndexForType(int type) { return type >= 1 && type <= 9 ? 1 << (type - 1) : 0; }
};

// Every simulated object of a match: its identity, the gate that decides whether a client simulates it,
// its delayed deletion, and the operations that the session calls on all of them alike. The states, their
// history and their encodings live one level below, in EntityOf<State>.
//
// `offset` is everywhere the number of frames back that is being simulated: 0 in an ordinary frame, up to
// 29 while a client simulates again after a rewind. The session's frame counter names that same frame.
class VornEntity {
 public:
  // After two seconds without news of a crate, an obstacle or a door, what the server said of it last holds.
  static constexpr int PredictionLastsFrames = 60;
  // How long without news a client still trusts what it knows of something that moves.
  static constexpr int TrustedWithoutUpdate = 60;
  static constexpr int RingBufferSize = 30;

  VornEntity(int entityType, int id, int frameCreated)
      : _entityType(entityType), _id(id), _frameCreated(frameCreated) {}
  VornEntity(const VornEntity&) = delete;
  VornEntity& operator=(const VornEntity&) = delete;
  virtual ~VornEntity() = default;

  int GetEntityType() const { return _entityType; }
  int GetEntityIndex() const { return VornEntityType::GetIndexForType(_entityType); }
  int GetId() const { return _id; }
  int GetFrameCreated() const { return _frameCreated; }
  virtual std::string ToString() const;

  // Called once, before anything else: gives the entity its match and makes room for its states.
  virtual void SetSessionAndConfig(VornSession& session);
  VornSession& GetSession() const { return *_session; }
  const VornConfig& GetConfig() const { return *_config; }
  const LevelConfig& GetLevelConfig() const { return *_levelConfig; }
  const GameModeConfig& GetGameModeConfig() const { return *_gameModeConfig; }

  // The three passes of a frame. Only what moves by itself has a physics pass (IsSpatial).
  virtual bool IsSpatial() const { return false; }
  virtual void PreFixedUpdate(int /*offset*/, bool /*inRewind*/, Fixed /*physicsStep*/) {}
  virtual void FixedUpdate(int offset, bool inRewind) = 0;
  virtual void PostFixedUpdate(int /*offset*/, bool /*inRewind*/) {}

  virtual Vector2D GetSpatialPosition(int offset) const = 0;
  // False for the storm, which is everywhere.
  virtual bool HasSpatialPosition() const { return true; }

  // --- Server: what one receiver is told ---

  // Whether to write this entity for a player that last confirmed its state of this frame (-1: none yet).
  virtual bool IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) = 0;
  // Header and state, in full or as a change against the stored state of `referenceFrame`. Both store the
  // state as written under the session's frame, so that a confirmation finds it.
  virtual void EncodeCurrentState(HuxBitStream& stream, VornPlayer& sentTo) = 0;
  virtual void EncodeCurrentStateDelta(HuxBitStream& stream, int referenceFrame, VornPlayer& sentTo) = 0;
  // The header of a record: delta flag, id, and the entity type unless it is a delta. Gear adds its type.
  virtual void WriteEntityHeader(HuxBitStream& stream, bool deltaEncoded) const;
  void WriteEntityHeaderDelta(HuxBitStream& stream, int framesBack) const;

  virtual bool SameStateSinceLastConfirmed(int lastConfirmedFrame) const = 0;
  virtual bool SameStateSinceLastSentState(const FramesById& sentAt) const = 0;
  bool HasRecentlySentState(const FramesById& sentAt, int frameThreshold) const;
  void SetRecentlySentState(FramesById& sentAt) const;
  void ClearRecentlySentState(FramesById& sentAt) const { sentAt.Forget(_id); }

  // --- Client: what the server says ---

  // Reads a record into the state `offset` frames back; `serverFrame` is the frame it belongs to. The
  // states are touched only when the record was read to its end; a broken one raises StreamError.
  virtual void DecodeToState(HuxBitStream& stream, int serverFrame, int offset,
                             StateSyncResult& syncResult) = 0;
  virtual void DecodeToStateDelta(HuxBitStream& stream, int serverFrame, int offset, int referenceFrame,
                                  StateSyncResult& syncResult) = 0;

  int GetLastReceivedUpdateFrame() const { return _lastReceivedUpdateFrame; }
  bool HasFrameToConfirm() const { return _lastConfirmedFrame < _lastReceivedUpdateFrame; }
  void SetLastConfirmedFrame(int frame) { _lastConfirmedFrame = frame; }

  // Whether a client simulates the entity in this frame.
  virtual bool ShouldUpdate(int currentFrame) const;
  virtual bool HasRecentUpdate(int currentFrame, int frameThreshold) const {
    return currentFrame - _lastReceivedUpdateFrame <= frameThreshold;
  }
  bool SkipLocalClientUpdate(int currentFrame) const;
  // Opens the frame's state: a copy of the frame before, which the frame's passes then change.
  virtual void ShiftLocalState(int currentFrame, int offset, bool inRewind) = 0;

  // --- Baselines: states that a change may refer to ---

  virtual void StoreCurrentState(int frame) = 0;
  virtual bool HasStoredState(int frame) const = 0;
  // Drops the stored states before `frame`, but for those of the frames listed in `keep` (ascending).
  virtual void ForgetStoredStates(int frame, const int* keep, std::size_t keepCount) = 0;

  // --- End of life ---

  // Removes the entity: at once on the server, 30 frames later on a client, where the server may still
  // turn out to disagree. A client's marked entity is no longer simulated from then on.
  void DeleteEntity();
  void CancelDeletion() { _frameToDelete = 0; }
  bool IsMarkedForDeletion() const { return _frameToDelete != 0; }
  bool DeletedFramesAgo(int frames) const;
  // The creation was undone by a rewind.
  void OnRewindDestroyed();

  virtual void AddToHash(describe::Hasher& hasher) const = 0;
  virtual std::string StateToString(int offset) const = 0;

  bool RewindDestroyed = false;
  // Client: within the box around the local player, so simulated even without news from the server.
  bool CloseToClientUpdateEnabled = false;

 protected:
  // Client: the frame of the newest update. An older one that arrives late sets it back.
  void SetLastReceivedUpdateFrame(int frame) { _lastReceivedUpdateFrame = frame; }

 private:
  friend class VornSession;

  int _entityType;
  int _id;
  int _frameCreated;
  int _frameToDelete = 0;
  std::uint32_t _memorySize = 0;
  std::uint32_t _memoryAlignment = 0;
  int _lastConfirmedFrame = 0;
  int _lastReceivedUpdateFrame = 0;
  VornSession* _session = nullptr;
  const VornConfig* _config = nullptr;
  const LevelConfig* _levelConfig = nullptr;
  const GameModeConfig* _gameModeConfig = nullptr;
};

}  // namespace nimbrel::vexmoorcore
