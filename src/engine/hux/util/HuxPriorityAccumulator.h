/*
 * Keeps a running total for each object in a plain list, searched from the front, and gives out
 * the objects above zero ordered by total. Adding and resetting both enter an unknown object at 0
 * first, so one that was reset is still found and counted, but is left out of the sorted list.
 */
#pragma once
#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace nimbrel::hux {

// Adds up priorities for objects and lists them by it.
template <class Object>
class HuxPriorityAccumulator {
 public:
  void AddPriority(const Object& object, std::int64_t toAdd) { Priority(object) += toAdd; }
  void ResetPriority(const Object& object) { Priority(object) = 0; }
  bool HasPriorityElement(const Object& object) const {
    return std::any_of(_priorities.begin(), _priorities.end(),
                       [&](const auto& p) { return p.first == object; });
  }
  int GetNumberOfPriorityElements() const { return static_cast<int>(_priorities.size()); }

  // The objects of positive priority, highest first.
  std::vector<Object> GenerateSortedList() const {
    auto sorted = _priorities;
    std::erase_if(sorted, [](const auto& p) { return p.second <= 0; });
    // Stable, so objects of equal priority stay in the order in which they were first entered.
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const auto& a, const auto& b) { return a.second > b.second; });
    std::vector<Object> objects;
    for (const auto& [object, priority] : sorted) objects.push_back(object);
    return objects;
  }

 private:
  std::int64_t& Priority(const Object& object) {
    for (auto& [known, priority] : _priorities) {
      if (known == object) return priority;
    }
    // The reference holds only until the next new object, which may move the vector's memory.
    return _priorities.emplace_back(object, 0).second;
  }

  std::vector<std::pair<Object, std::int64_t>> _priorities;
};

}  // namespace nimbrel::hux
