#pragma once
#include <cstdint>
#include <type_traits>
#include <utility>
#include <vector>

namespace nimbrel::platform {

// What a scene is made of: everything that may be gone while somebody still refers to it. Refer to it with
// a Handle; a plain pointer is good for the length of one call.
class Object {
 public:
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;
  virtual ~Object() { Retire(); }

  // How many objects exist, for tests that look for leaks.
  static std::size_t Count();

 protected:
  Object();
  // From now on every handle to this object reads as missing.
  void Retire();

 private:
  template <class T>
  friend class Handle;

  static bool Lives(std::uint32_t slot, std::uint32_t generation) {
    return slot < Generations.size() && Generations[slot] == generation;
  }
  // One entry for each slot ever used; it changes when the slot's object is retired.
  static std::vector<std::uint32_t>& Generations;

  std::uint32_t _slot;
  std::uint32_t _generation;
};

// A reference that reads as missing once its object is gone. Copy it freely, also into callbacks that come
// late; look at it on the main thread only.
template <class T>
class Handle {
 public:
  Handle() = default;
  Handle(std::nullptr_t) {}
  Handle(T* object) : _object(object) {
    if (!object) return;
    const Object& base = *object;
    _slot = base._slot;
    _generation = base._generation;
  }
  template <class Derived>
  requires(std::is_convertible_v<Derived*, T*> && !std::is_same_v<Derived, T>)
      Handle(const Handle<Derived>& other)
      : Handle(other.Get()) {}

  T* Get() const { return Object::Lives(_slot, _generation) ? _object : nullptr; }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  explicit operator bool() const { return Get() != nullptr; }
  bool operator==(const Handle& other) const { return Get() == other.Get(); }
  bool operator==(const T* other) const { return Get() == other; }

 private:
  T* _object = nullptr;
  std::uint32_t _slot = UINT32_MAX;
  std::uint32_t _generation = 0;
};

// Makes the call only while its owner lives, for callbacks that may come late: of movements, servers,
// services.
//   Tween::To(...).OnComplete(WhileAlive(*this, [this] { Close(); }));
template <class T, class Call>
auto WhileAlive(T& owner, Call call) {
  return [owner = Handle<T>(&owner), call = std::move(call)](const auto&... arguments) {
    if (owner) call(arguments...);
  };
}

}  // namespace nimbrel::platform
