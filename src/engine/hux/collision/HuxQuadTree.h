#pragma once
#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

#include "engine/hux/math/FixedMath.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// Finds the entities around a point of the level. An entity is stored in every leaf that its box touches; a
// query looks into the leaves that the asked box touches and then judges each entity by its position.
//
// The order of the results is part of the simulation, since callers let the first candidate win: leaves in
// the order upper left, upper right, lower left, lower right at every level (upper is +Y), and in each leaf
// the entity added last comes first.
//
// The tree holds plain pointers and owns nothing. Of an entity it asks
//
//   std::int32_t GetEntityIndex() const;             its bit in the masks of HuxLayer, the same for life
//   Vector2D GetSpatialPosition(int offset) const;   where it was `offset` frames ago
//
// All storage is kept by Clear(), so that a tree filled anew every frame soon stops allocating.
template <class Entity>
class HuxQuadTree {
 public:
  // A tree of 4^maxLayers leaves over the box `center` +- `halfSize`.
  HuxQuadTree(int maxLayers, Vector2D halfSize, Vector2D center)
      : _columns(maxLayers, halfSize.X, center.X, 0),
        _rows(maxLayers, halfSize.Y, -center.Y, 1),
        _leaves(std::size_t{1} << 2 * maxLayers, End),
        _used(WordsFor(_leaves.size())) {}

  // Room for so many entities, most of which lie in one leaf.
  void Reserve(std::size_t entities) { _entries.reserve(entities); }

  // A box outside the tree is stored nowhere, and its entity never found.
  void AddEntity(Entity* entity, Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight) {
    const std::int32_t kind = entity->GetEntityIndex();
    const std::size_t first = _entries.size();
    const Span columns = _columns.Find(x, halfWidth), rows = _rows.Find(-y, halfHeight);
    for (std::size_t row = rows.Begin; row < rows.End; ++row) {
      for (std::size_t column = columns.Begin; column < columns.End; ++column) {
        const std::size_t leaf = _columns.NumberOf(column) | _rows.NumberOf(row);
        _entries.push_back({entity, {x, y}, kind, _leaves[leaf]});
        _leaves[leaf] = static_cast<std::int32_t>(_entries.size()) - 1;
        _used[leaf / 64] |= std::uint64_t{1} << leaf % 64;
      }
    }
    if (_entries.size() - first < 2) return;
    for (std::size_t i = first; i < _entries.size(); ++i) _entries[i].Kind |= InSeveralLeaves;
  }

  // Of an entity that was added more than once, only the first entry of each leaf goes.
  void RemoveEntity(const Entity* entity) {
    for (std::int32_t& leaf : _leaves) {
      std::int32_t* oldest = nullptr;
      for (std::int32_t* link = &leaf; *link != End; link = &_entries[*link].Next) {
        if (_entries[*link].Item == entity) oldest = link;
      }
      if (oldest) *oldest = _entries[*oldest].Next;
    }
  }

  void Clear() {
    std::fill(_leaves.begin(), _leaves.end(), End);
    std::fill(_used.begin(), _used.end(), 0);
    _entries.clear();
  }

  // Appends to `found` every entity of a kind in `mask` whose position `offset` frames ago lay in the box,
  // edges included, and which `found` does not hold yet.
  void GetEntities(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight, std::vector<Entity*>& found,
                   int offset, std::int32_t mask) const {
    VisitLeaves(x, y, halfWidth, halfHeight, [&](std::int32_t leaf) {
      for (std::int32_t i = leaf; i != End; i = _entries[i].Next) {
        const Entry& entry = _entries[i];
        if (!(entry.Kind & mask & ~InSeveralLeaves)) continue;
        const Vector2D position = entry.Item->GetSpatialPosition(offset);
        if (FixedMath::Abs(position.X - x) > halfWidth || FixedMath::Abs(position.Y - y) > halfHeight)
          continue;
        if (std::find(found.begin(), found.end(), entry.Item) == found.end()) found.push_back(entry.Item);
      }
    });
  }

  // The same, and much quicker, for a tree whose entities were added once and are still where they were then,
  // and for a list that holds none of them yet.
  void GetSettledEntities(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight, std::vector<Entity*>& found,
                          std::int32_t mask) const {
    const std::size_t before = found.size();
    VisitLeaves(x, y, halfWidth, halfHeight, [&](std::int32_t leaf) {
      for (std::int32_t i = leaf; i != End; i = _entries[i].Next) {
        const Entry& entry = _entries[i];
        if (!(entry.Kind & mask & ~InSeveralLeaves) || FixedMath::Abs(entry.Position.X - x) > halfWidth ||
            FixedMath::Abs(entry.Position.Y - y) > halfHeight) {
          continue;
        }
        const auto begin = found.begin() + static_cast<std::ptrdiff_t>(before);
        if (!(entry.Kind & InSeveralLeaves) || std::find(begin, found.end(), entry.Item) == found.end()) {
          found.push_back(entry.Item);
        }
      }
    });
  }

 private:
  static constexpr std::int32_t End = -1;
  static constexpr std::int32_t InSeveralLeaves = 1 << 30;  // beside an entry's kind

  // Some neighbouring columns, or rows.
  struct Span {
    std::size_t Begin, End;
    bool IsEmpty() const { return Begin == End; }
  };

  // The columns of leaves from the left, or the rows from the top, which count -Y. A leaf's number has the
  // bits of its column in the even places and those of its row in the odd ones: so the numbers go up in the
  // order in which leaves are visited.
  class Axis {
   public:
    Axis(int layers, Fixed halfSize, Fixed center, int firstBit)
        : _words(WordsFor(std::size_t{1} << 2 * layers)), _before(((std::size_t{1} << layers) + 1) * _words) {
      for (std::size_t i = 0; i < std::size_t{1} << layers; ++i) {
        Fixed middle = center;
        std::size_t number = 0;
        for (int layer = 1; layer <= layers; ++layer) {
          const std::size_t further = i >> (layers - layer) & 1;
          middle += further ? halfSize >> layer : -(halfSize >> layer);
          number = number << 2 | further << firstBit;
        }
        _numbers.push_back(number);
        _least.push_back(middle - (halfSize >> layers));
        _most.push_back(middle + (halfSize >> layers));
      }
      for (std::size_t i = 0; i < _numbers.size(); ++i) {
        for (std::size_t leaf = 0; leaf < _numbers.size() * _numbers.size(); ++leaf) {
          const bool isBefore = (leaf & _numbers.back()) <= _numbers[i];
          _before[(i + 1) * _words + leaf / 64] |= std::uint64_t{isBefore} << leaf % 64;
        }
      }
    }

    // Those that `middle` +- `half` touches, edges included.
    Span Find(Fixed middle, Fixed half) const {
      const auto first = std::lower_bound(_most.begin(), _most.end(), middle - half);
      Span span{static_cast<std::size_t>(first - _most.begin()), 0};
      for (span.End = span.Begin; span.End < _least.size() && _least[span.End] <= middle + half;) ++span.End;
      return span;
    }
    // What it adds to the numbers of its leaves.
    std::size_t NumberOf(std::size_t index) const { return _numbers[index]; }
    // Of 64 leaves, those that lie in the span.
    std::uint64_t LeavesIn(const Span& span, std::size_t word) const {
      return _before[span.End * _words + word] & ~_before[span.Begin * _words + word];
    }

   private:
    std::size_t _words;
    std::vector<std::uint64_t> _before;  // for each, and for the end, a bit for every leaf in those before it
    std::vector<std::size_t> _numbers;
    std::vector<Fixed> _least, _most;
  };

  // One entity in one leaf, linked to the entry that was added to that leaf before it.
  struct Entry {
    Entity* Item;
    Vector2D Position;
    std::int32_t Kind;
    std::int32_t Next;
  };

  static constexpr std::size_t WordsFor(std::size_t leaves) { return (leaves + 63) / 64; }

  template <class Visit>
  void VisitLeaves(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight, Visit visit) const {
    const Span columns = _columns.Find(x, halfWidth), rows = _rows.Find(-y, halfHeight);
    if (columns.IsEmpty() || rows.IsEmpty()) return;
    const std::size_t first = _columns.NumberOf(columns.Begin) | _rows.NumberOf(rows.Begin);
    const std::size_t last = _columns.NumberOf(columns.End - 1) | _rows.NumberOf(rows.End - 1);
    for (std::size_t word = first / 64; word <= last / 64; ++word) {
      std::uint64_t leaves = _used[word] & _columns.LeavesIn(columns, word) & _rows.LeavesIn(rows, word);
      for (; leaves != 0; leaves &= leaves - 1) {
        visit(_leaves[word * 64 + static_cast<std::size_t>(std::countr_zero(leaves))]);
      }
    }
  }

  Axis _columns;
  Axis _rows;
  std::vector<std::int32_t> _leaves;  // the entry added last, or End
  std::vector<std::uint64_t> _used;   // a bit for each leaf with entries: most of a level is empty
  std::vector<Entry> _entries;
};

}  // namespace nimbrel::hux
