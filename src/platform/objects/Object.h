#pragma once
#include <cstdint>
#include <exception>
#include <type_traits>
#include <utility>
#include <vector>

namespace nimbrel::platform {

// Raised where a reference is followed that was never set, or whose object is gone. It ends the hook or
// listener that did so, and the line about it names the component and the field.
class MissingReference : public std::exception {
 public:
  explicit MissingReference(const void* handle) : Handle(handle) {}
  const char* what() const noexcept override { return "a reference that is missing was used"; }
  // Where the reference is stored.
  const void* Handle;
};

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
  [[noreturn]] static void Miss(const void* handle);
  // One entry for each slot ever used; it changes when the slot's object is retired.
  static std::vector<std::uint32_t>& Generations;

  std::uint32_t _slot;
  std::uint32_t _generation;
};

// A reference that reads as missing once its object is gone: ask it as a condition before you follow one that
// may be. Copy it freely, also into callbacks that come late; look at it on the main thread only.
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
  T* operator->() const { return &**this; }
  T& operator*() const {
    T* const object = Get();
    if (!object) Object::Miss(this);
    return *object;
  }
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
