#pragma once
#include <array>
#include <utility>

#include "engine/hux/util/Console.h"

namespace nimbrel::hux {

// A first-in, first-out buffer, used as a window over the newest frames: kept full, it slides without
// allocating. Pop the oldest item, fill it with the new frame, Put it back.
//
// Asked for an item while it is empty, it writes a line and gives a default one.
template <class Item, int Capacity>
class RingBuffer {
 public:
  static constexpr int GetCapacity() { return Capacity; }
  int GetSize() const { return _size; }
  // Whether Put on a full buffer drops the oldest item. Without it, the new one is refused.
  void SetOverflow(bool allow) { _allowOverflow = allow; }

  void Put(Item item) {
    if (_size == Capacity) {
      if (!_allowOverflow) return Console::Line("[ERROR] RingBuffer is full");
      _head = Slot(1);
      --_size;
    }
    _items[Slot(_size++)] = std::move(item);
  }

  Item Pop() {
    if (IsEmpty()) return Item();
    const int oldest = _head;
    _head = Slot(1);
    --_size;
    return std::move(_items[oldest]);
  }

  // `offset` places back from the newest item, or on from the oldest. An offset beyond the size gives a slot
  // that was never filled or whose item has gone.
  Item& PeekTail(int offset) { return IsEmpty() ? _none = Item() : _items[Slot(_size - 1 - offset)]; }
  Item& PeekHead(int offset) { return IsEmpty() ? _none = Item() : _items[Slot(offset)]; }
  const Item& PeekTail(int offset) const { return const_cast<RingBuffer*>(this)->PeekTail(offset); }
  const Item& PeekHead(int offset) const { return const_cast<RingBuffer*>(this)->PeekHead(offset); }

  // Forgets the items; whether it overflows stays as it was.
  void Clear() {
    _items = {};
    _none = Item();
    _head = _size = 0;
  }

 private:
  int Slot(int fromHead) const {
    const int slot = (_head + fromHead) % Capacity;
    return slot < 0 ? slot + Capacity : slot;
  }
  bool IsEmpty() const {
    if (_size == 0) Console::Line("[ERROR] Ringbuffer size is 0");
    return _size == 0;
  }

  std::array<Item, Capacity> _items{};
  Item _none{};
  int _head = 0;
  int _size = 0;
  bool _allowOverflow = false;
};

}  // namespace nimbrel::hux
