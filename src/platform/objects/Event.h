#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <type_traits>
#include <vector>

#include "platform/objects/Binding.h"
#include "platform/objects/Lifecycle.h"

namespace nimbrel::platform {

// A list of listeners, called in the order in which they were added. The list, and whatever holds it, may
// change or end while it is called: the call still reaches everybody who was on it when it began.
//
// Scene files can fill an event with bindings such as "Globals/SocialServerModule.Connect()"; copies of an
// object keep these and none of the listeners that code added.
template <class... Args>
class Event {
 public:
  using Listener = std::function<void(Args...)>;

  // The result is for Remove.
  int Add(Listener listener) { return Insert({0, false, nullptr, std::move(listener), nullptr}); }
  // Is dropped once its owner is gone.
  int Add(Component& owner, Listener listener) {
    return Insert({0, true, &owner, std::move(listener), nullptr});
  }
  void Add(std::shared_ptr<const Binding> authored) {
    Insert({0, false, nullptr, nullptr, std::move(authored)});
  }
  void Remove(int listener) {
    if (_entries) std::erase_if(Own(), [&](const Entry& entry) { return entry.Id == listener; });
  }
  // Those that a scene file gave too.
  void Clear() { _entries.reset(); }

  bool IsEmpty() const { return !_entries || _entries->empty(); }
  bool HasAuthored() const { return !Authored().empty(); }
  std::vector<std::shared_ptr<const Binding>> Authored() const {
    std::vector<std::shared_ptr<const Binding>> authored;
    if (!_entries) return authored;
    for (const Entry& entry : *_entries) {
      if (entry.Authored) authored.push_back(entry.Authored);
    }
    return authored;
  }

  void operator()(Args... args) const {
    const auto entries = _entries;
    if (!entries) return;
    for (const Entry& entry : *entries) {
      if (entry.HasOwner && !entry.Owner) continue;
      try {
        if (entry.Authored) {
          entry.Authored->Call(MakeArgument(args...));
        } else if (entry.Call) {
          entry.Call(args...);
        }
      } catch (...) {
        Lifecycle::ReportException("a listener");
      }
    }
  }

 private:
  struct Entry {
    int Id;
    bool HasOwner;
    Handle<Component> Owner;
    Listener Call;
    std::shared_ptr<const Binding> Authored;
  };

  int Insert(Entry entry) {
    auto& entries = Own();
    std::erase_if(entries, [](const Entry& old) { return old.HasOwner && !old.Owner; });
    entry.Id = ++_lastId;
    entries.push_back(std::move(entry));
    return _lastId;
  }
  // The list, for changing: calls that are under way keep the old one.
  std::vector<Entry>& Own() {
    if (!_entries) {
      _entries = std::make_shared<std::vector<Entry>>();
    } else if (_entries.use_count() > 1) {
      _entries = std::make_shared<std::vector<Entry>>(*_entries);
    }
    return *_entries;
  }

  std::shared_ptr<std::vector<Entry>> _entries;
  int _lastId = 0;
};

}  // namespace nimbrel::platform
