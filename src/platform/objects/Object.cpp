#include "platform/objects/Object.h"

namespace nimbrel::platform {

// Both outlive every object, also one that a static variable still holds at exit.
std::vector<std::uint32_t>& Object::Generations = *new std::vector<std::uint32_t>;
static std::vector<std::uint32_t>& freeSlots = *new std::vector<std::uint32_t>;

Object::Object() {
  if (freeSlots.empty()) {
    _slot = static_cast<std::uint32_t>(Generations.size());
    Generations.push_back(0);
  } else {
    _slot = freeSlots.back();
    freeSlots.pop_back();
  }
  _generation = Generations[_slot];
}

void Object::Retire() {
  if (!Lives(_slot, _generation)) return;
  ++Generations[_slot];
  freeSlots.push_back(_slot);
}

void Object::Miss(const void* handle) {
  throw MissingReference(handle);
}

std::size_t Object::Count() {
  return Generations.size() - freeSlots.size();
}

}  // namespace nimbrel::platform
