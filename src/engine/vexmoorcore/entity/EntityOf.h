#pragma once
#include <algorithm>
#include <cassert>
#include <memory>
#include <memory_resource>
#include <utility>
#include <vector>

#include "engine/vexmoorcore/entity/VornEntity.h"
#include "engine/vexmoorcore/session/StateSyncResult.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

// An entity whose snapshots are of one state type. A server holds the current state, a client the last 30
// in one block; beside them lie the baselines, copies by frame that changes on the wire refer to.
template <class State, class Base = VornEntity>
class EntityOf : public Base {
 public:
  using StateType = State;
  using Base::Base;

  void SetSessionAndConfig(VornSession& session) override {
    Base::SetSessionAndConfig(session);
    // Made anew: an assigned vector would keep the memory that it had.
    std::destroy_at(&_states);
    std::construct_at(&_states, session.IsServer() ? 1 : VornEntity::RingBufferSize, session.GetMemory());
    std::destroy_at(&_stored);
    std::construct_at(&_stored, session.GetMemory());
    _newest = 0;
  }

  State& GetState(int offset) { return _states[Slot(offset)]; }
  const State& GetState(int offset) const { return _states[Slot(offset)]; }
  State& GetCurrentState() { return _states[_newest]; }
  const State& GetCurrentState() const { return _states[_newest]; }

  void StoreState(int frame, const State& state) {
    const auto at = Find(frame);
    if (at != _stored.end() && at->Frame == frame) {
      at->Value = state;
    } else {
      _stored.insert(at, Stored{frame, state});
    }
  }
  const State* GetStoredState(int frame) const {
    const auto at = const_cast<EntityOf*>(this)->Find(frame);
    return at != _stored.end() && at->Frame == frame ? &at->Value : nullptr;
  }
  void StoreCurrentState(int frame) override { StoreState(frame, GetCurrentState()); }
  bool HasStoredState(int frame) const override { return GetStoredState(frame) != nullptr; }
  void ForgetStoredStates(int frame, const int* keep, std::size_t keepCount) override {
    std::erase_if(_stored, [&](const Stored& stored) {
      return stored.Frame < frame && !std::binary_search(keep, keep + keepCount, stored.Frame);
    });
  }

  bool SameStateSinceLastConfirmed(int lastConfirmedFrame) const override {
    const State* confirmed = lastConfirmedFrame < 0 ? nullptr : GetStoredState(lastConfirmedFrame);
    return confirmed && GetCurrentState().StateEquals(*confirmed);
  }
  bool SameStateSinceLastSentState(const FramesById& sentAt) const override {
    const State* stored = GetStoredState(sentAt.Get(this->GetId()));
    return stored && GetCurrentState().StateEquals(*stored);
  }

  void EncodeCurrentState(HuxBitStream& stream, VornPlayer&) override {
    this->WriteEntityHeader(stream, false);
    GetCurrentState().Encode(stream);
    StoreCurrentState(this->GetSession().GetFrameCounter());
  }
  void EncodeCurrentStateDelta(HuxBitStream& stream, int referenceFrame, VornPlayer&) override {
    const int frame = this->GetSession().GetFrameCounter();
    this->WriteEntityHeaderDelta(stream, frame - referenceFrame);
    GetCurrentState().EncodeDelta(stream, *GetStoredState(referenceFrame));
    StoreCurrentState(frame);
  }

  void DecodeToState(HuxBitStream& stream, int serverFrame, int offset,
                     StateSyncResult& syncResult) override {
    State decoded;
    decoded.Decode(stream);
    AcceptServerState(decoded, serverFrame, offset, syncResult);
    syncResult.AddEntityUpdated(*this);
  }
  void DecodeToStateDelta(HuxBitStream& stream, int serverFrame, int offset, int referenceFrame,
                          StateSyncResult& syncResult) override {
    State decoded;
    decoded.DecodeDelta(stream, *GetStoredState(referenceFrame));
    AcceptServerState(decoded, serverFrame, offset, syncResult);
    ForgetOldBaselines(referenceFrame, serverFrame);
    syncResult.AddEntityUpdated(*this);
  }

  // Client: the copy that the server last sent, once there is one.
  const State* GetLastServerState() const { return _hasServerState ? &_lastServerState : nullptr; }
  void UpdateLastFrameFromServer(int frame, const State& state) {
    if (frame > this->GetLastReceivedUpdateFrame()) {
      _lastServerState = state;
      _hasServerState = true;
    }
    this->SetLastReceivedUpdateFrame(frame);
  }
  // Client: gives up a prediction that the server hasn't confirmed for so many frames. Of what the server has
  // never mentioned, the state in which the match began still holds. It counts for all frames that are
  // remembered, or a correction of something else would bring the guess back.
  void RevertToLastDecodedServerStateAfterFrames(int frameThreshold) {
    const State* const known = _hasServerState ? &_lastServerState : GetStoredState(0);
    if (!known || known->StateEquals(GetCurrentState())) {
      _predictedAt = NotPredicted;
      return;
    }
    const int frame = this->GetSession().GetFrameCounter();
    if (_predictedAt == NotPredicted) _predictedAt = frame;
    if (frame - std::max(_predictedAt, this->GetLastReceivedUpdateFrame()) >= frameThreshold) {
      std::fill(_states.begin(), _states.end(), *known);
    }
  }

  void ShiftLocalState(int currentFrame, int offset, bool inRewind) override {
    if (inRewind) {
      if (currentFrame < this->GetFrameCreated()) return;
      // What the frame before it ended with is where the frame starts. Where the server has said what that
      // was, it counts more than what comes out now.
      const State* told = GetStoredState(currentFrame);
      GetState(offset) = told ? *told : GetState(offset + 1);
      return;
    }
    const int next = (_newest + 1) % VornEntity::RingBufferSize;
    _states[next] = _states[_newest];
    _newest = next;
  }

  void AddToHash(describe::Hasher& hasher) const override {
    hasher.Add(static_cast<std::uint64_t>(this->GetId()));
    describe::AddToHash(hasher, GetCurrentState());
  }
  std::string StateToString(int offset) const override { return describe::ToText(GetState(offset)); }

 protected:
  // What the server says holds from its frame until now, as it may never say it again. Counts whether the
  // prediction for that frame was right; a wrong one has the entity simulated again from there.
  void AcceptServerState(const State& decoded, int serverFrame, int offset, StateSyncResult& syncResult) {
    if (this->HasRecentUpdate(serverFrame, JudgedWithin)) {
      const bool right = GetState(offset).StateEquals(decoded);
      this->GetSession().CountPrediction(this->GetEntityType(), right);
      if (!right) syncResult.AddEntityOutOfSync(*this, offset);
    } else {
      for (int newer = offset - 1; newer >= 0; --newer) GetState(newer) = decoded;
    }
    GetState(offset) = decoded;
    StoreState(serverFrame, decoded);
    UpdateLastFrameFromServer(serverFrame, decoded);
  }
  // The server refers to what it knows to be confirmed, which never goes back. An update from before this one
  // may still come in and refer to what was confirmed then, however long ago that was; but none is read that
  // is older than the states in the ring.
  void ForgetOldBaselines(int referenceFrame, int serverFrame) {
    if (serverFrame - _referredAt < VornEntity::RingBufferSize) return;
    ForgetStoredStates(_reference, nullptr, 0);
    _reference = referenceFrame;
    _referredAt = serverFrame;
  }

 private:
  // What goes on from an older update than this is a guess, and not worth simulating again.
  static constexpr int JudgedWithin = 60;

  struct Stored {
    int Frame;
    State Value;
  };

  std::size_t Slot(int offset) const {
    if (_states.size() == 1) return 0;
    assert(offset >= 0 && offset < VornEntity::RingBufferSize);
    return (_newest - offset + VornEntity::RingBufferSize) % VornEntity::RingBufferSize;
  }
  auto Find(int frame) {
    // Frames come in order but for rare late ones, so the place is nearly always the end.
    if (_stored.empty() || _stored.back().Frame < frame) return _stored.end();
    return std::lower_bound(_stored.begin(), _stored.end(), frame,
                            [](const Stored& stored, int wanted) { return stored.Frame < wanted; });
  }

  std::pmr::vector<State> _states;
  std::pmr::vector<Stored> _stored;
  int _newest = 0;
  // What the update of this frame referred to.
  int _reference = 0;
  int _referredAt = 0;
  static constexpr int NotPredicted = -1;
  int _predictedAt = NotPredicted;  // since when the current state is only this client's guess
  bool _hasServerState = false;
  State _lastServerState;
};

}  // namespace nimbrel::vexmoorcore
