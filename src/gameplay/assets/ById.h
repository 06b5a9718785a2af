#pragma once
#include <vector>

namespace nimbrel::vexmoor::gameplay {

// An authored record by its number; null when there is none. Where two have the same, the later one counts.
template <class T>
const T* FindLast(const std::vector<T>& list, int id, int T::*member) {
  for (std::size_t i = list.size(); i-- > 0;) {
    if (list[i].*member == id) return &list[i];
  }
  return nullptr;
}

}  // namespace nimbrel::vexmoor::gameplay
