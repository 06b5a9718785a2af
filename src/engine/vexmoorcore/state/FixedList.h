#pragma once
#include <algorithm>
#include <array>

namespace nimbrel::vexmoorcore {

// A short list that lives inside its owner, so that copying a state or an event never allocates.
template <class T, int Capacity>
class FixedList {
 public:
  using value_type = T;
  using const_iterator = const T*;

  int size() const { return _size; }
  bool empty() const { return _size == 0; }
  bool full() const { return _size == Capacity; }
  T* begin() { return _elements.data(); }
  T* end() { return _elements.data() + _size; }
  const T* begin() const { return _elements.data(); }
  const T* end() const { return _elements.data() + _size; }
  T& operator[](int index) { return _elements[index]; }
  const T& operator[](int index) const { return _elements[index]; }

  // A full list stays as it is.
  void push_back(const T& element) {
    if (!full()) _elements[_size++] = element;
  }
  void erase(int index) {
    std::copy(begin() + index + 1, end(), begin() + index);
    --_size;
  }
  void clear() { _size = 0; }

  bool operator==(const FixedList& other) const {
    return std::equal(begin(), end(), other.begin(), other.end());
  }

 private:
  std::array<T, Capacity> _elements{};
  int _size = 0;
};

}  // namespace nimbrel::vexmoorcore
