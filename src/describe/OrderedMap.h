#pragma once
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace nimbrel::describe {

// A map that is walked in the order in which its entries came, such as that of the members in a file. Keys
// are small: whole numbers, enumerations, short texts. Looking one up halves its way through an index and
// asks for no memory. Adding or removing moves the others, so pointers to values last only as long as the
// map stays as it is.
template <class Key, class Value>
class OrderedMap {
 public:
  using key_type = Key;
  using mapped_type = Value;
  using value_type = std::pair<Key, Value>;
  // How entries are asked for: texts without making a string of them.
  using Wanted = std::conditional_t<std::is_same_v<Key, std::string>, std::string_view, const Key&>;

  OrderedMap() = default;
  // Of entries with the same key the first one holds.
  OrderedMap(std::initializer_list<value_type> entries) {
    for (const value_type& entry : entries) Add(entry.first, entry.second);
  }

  // Null when there is none.
  const Value* Find(Wanted key) const {
    const auto place = Place(key);
    return IsAt(place, key) ? &_entries[*place].second : nullptr;
  }
  Value* Find(Wanted key) { return const_cast<Value*>(std::as_const(*this).Find(key)); }
  bool Contains(Wanted key) const { return Find(key) != nullptr; }

  // False, and nothing changes, when the key is there already.
  bool Add(Key key, Value value) {
    const auto place = Place(key);
    if (IsAt(place, key)) return false;
    _sorted.insert(place, static_cast<std::uint32_t>(_entries.size()));
    _entries.emplace_back(std::move(key), std::move(value));
    return true;
  }
  // The value of this key, made when it is missing.
  Value& operator[](const Key& key) {
    if (Value* value = Find(key)) return *value;
    Add(key, Value{});
    return _entries.back().second;
  }

  bool Remove(const Key& key) {
    return RemoveIf([&](const value_type& entry) { return entry.first == key; }) > 0;
  }
  // Returns how many went.
  template <class Test>
  std::size_t RemoveIf(Test test) {
    const std::size_t removed = std::erase_if(_entries, test);
    if (removed > 0) {
      _sorted.resize(_entries.size());
      for (std::uint32_t i = 0; i < _sorted.size(); ++i) _sorted[i] = i;
      std::sort(_sorted.begin(), _sorted.end(),
                [&](std::uint32_t a, std::uint32_t b) { return _entries[a].first < _entries[b].first; });
    }
    return removed;
  }
  void Clear() {
    _entries.clear();
    _sorted.clear();
  }

  std::size_t Size() const { return _entries.size(); }
  bool IsEmpty() const { return _entries.empty(); }

  // In the order of the map: for (const auto& [key, value] : map). Leave the keys as they are.
  auto begin() const { return _entries.begin(); }
  auto end() const { return _entries.end(); }
  auto begin() { return _entries.begin(); }
  auto end() { return _entries.end(); }

  // The same entries in the same order.
  bool operator==(const OrderedMap& other) const { return _entries == other._entries; }

 private:
  auto Place(Wanted key) const {
    return std::partition_point(_sorted.begin(), _sorted.end(),
                                [&](std::uint32_t entry) { return _entries[entry].first < key; });
  }
  bool IsAt(std::vector<std::uint32_t>::const_iterator place, Wanted key) const {
    return place != _sorted.end() && _entries[*place].first == key;
  }

  std::vector<value_type> _entries;
  std::vector<std::uint32_t> _sorted;  // places of the entries, by key
};

}  // namespace nimbrel::describe
