#pragma once
#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::vexmoorcore {

template <class E, class State>
void VornSession::SetupEntityInSession(E& entity, const State& startState, int offset, bool serverAuthored) {
  entity.SetSessionAndConfig(*this);
  entity.GetState(offset) = startState;
  entity.StoreState(entity.GetFrameCreated(), startState);
  if (!_server && serverAuthored) {
    entity.SetLastConfirmedFrame(_frameCounter);
    entity.UpdateLastFrameFromServer(_frameCounter, startState);
  }
  AddEntity(entity, offset);
  PostCreated(entity, entity.GetId());
}

}  // namespace nimbrel::vexmoorcore
