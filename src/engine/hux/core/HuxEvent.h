#pragma once
#include <cstdint>

namespace nimbrel::hux {

enum class HuxEventType { CreateObject = 1, DestroyObject = 2 };

// Tells the presentation that the simulation created or removed an entity. The session collects the events
// of a frame. The entity may be read for a while after its removal.
template <class Entity>
struct HuxEvent {
  HuxEventType EventType;
  std::int64_t Frame;
  // What kind of entity, and of which gear item (0 when it isn't gear).
  int EntityType;
  int GearType;
  int EntityId;
  Entity* Object;
  // A removal that only undoes a creation which a rewind found wrong.
  bool Rewinded = false;
};

}  // namespace nimbrel::hux
