#include "platform/objects/Component.h"

#include "platform/objects/Lifecycle.h"
#include "platform/objects/Node.h"
#include "platform/objects/Routine.h"

namespace nimbrel::platform {

void Component::SetEnabled(bool enabled) {
  if (enabled == _enabled) return;
  _enabled = enabled;
  if (!enabled) {
    Lifecycle::Disable(*this);
  } else if (_woken && _owner->IsActive()) {
    Lifecycle::Enable(*this);
  }
}

bool Component::IsActive() const {
  return _enabled && !_ended && _owner->IsActive();
}

RoutineHandle Component::Run(Routine routine) {
  return Routines::Start(*this, std::move(routine));
}

void Component::StopRoutines() {
  Routines::StopAllOf(*this);
}

}  // namespace nimbrel::platform
