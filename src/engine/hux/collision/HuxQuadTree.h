#pragma once
#include <algorithm>
#include <cstdint>
#include <type_traits>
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
      : _maxLayers(maxLayers),
        _halfSize(halfSize),
        _center(center),
        _leaves(std::size_t{1} << 2 * maxLayers, End),
        _used(_leaves.size() + _leaves.size() / 3) {}

  // Room for so many entities, most of which lie in one leaf.
  void Reserve(std::size_t entities) { _entries.reserve(entities); }

  // A box outside the tree is stored nowhere, and its entity never found.
  void AddEntity(Entity* entity, Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight) {
    const std::int32_t kind = entity->GetEntityIndex();
    const std::size_t first = _entries.size();
    VisitLeaves({x - halfWidth, x + halfWidth, y - halfHeight, y + halfHeight}, [&](std::int32_t& leaf) {
      _entries.push_back({entity, {x, y}, kind, leaf});
      leaf = static_cast<std::int32_t>(_entries.size()) - 1;
    });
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
    std::fill(_used.begin(), _used.end(), false);
    _entries.clear();
  }

  // Appends to `found` every entity of a kind in `mask` whose position `offset` frames ago lay in the box,
  // edges included, and which `found` does not hold yet.
  void GetEntities(Fixed x, Fixed y, Fixed halfWidth, Fixed halfHeight, std::vector<Entity*>& found,
                   int offset, std::int32_t mask) const {
    VisitLeaves({x - halfWidth, x + halfWidth, y - halfHeight, y + halfHeight}, [&](std::int32_t leaf) {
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
    VisitLeaves({x - halfWidth, x + halfWidth, y - halfHeight, y + halfHeight}, [&](std::int32_t leaf) {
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

  struct Box {
    Fixed MinX, MaxX, MinY, MaxY;
  };

  // One entity in one leaf, linked to the entry that was added to that leaf before it.
  struct Entry {
    Entity* Item;
    Vector2D Position;
    std::int32_t Kind;
    std::int32_t Next;
  };

  template <class Visit>
  void VisitLeaves(const Box& box, Visit visit) const {
    VisitLeaves(*this, box, 0, _center.X, _center.Y, 0, visit);
  }
  template <class Visit>
  void VisitLeaves(const Box& box, Visit visit) {
    VisitLeaves(*this, box, 0, _center.X, _center.Y, 0, visit);
  }

  // The nodes exist only as numbers: the root is 0, the children of node n are 4n + 1 to 4n + 4. So the
  // leaves come last, and lie in `_leaves` in the order in which they are visited.
  template <class Self, class Visit>
  static void VisitLeaves(Self& self, const Box& box, int layer, Fixed x, Fixed y, std::size_t node,
                          Visit& visit) {
    if constexpr (std::is_const_v<Self>) {
      if (!self._used[node]) return;
    } else {
      self._used[node] = true;
    }
    if (layer == self._maxLayers) {
      const Fixed halfWidth = self._halfSize.X >> layer, halfHeight = self._halfSize.Y >> layer;
      const bool touches = box.MinX <= x + halfWidth && x - halfWidth <= box.MaxX &&
                           box.MinY <= y + halfHeight && y - halfHeight <= box.MaxY;
      if (touches) visit(self._leaves[node - self._leaves.size() / 3]);
      return;
    }
    layer++;
    const Fixed dx = self._halfSize.X >> layer, dy = self._halfSize.Y >> layer;
    const bool left = box.MinX <= x, right = x <= box.MaxX, lower = box.MinY <= y, upper = y <= box.MaxY;
    if (upper && left) VisitLeaves(self, box, layer, x - dx, y + dy, 4 * node + 1, visit);
    if (upper && right) VisitLeaves(self, box, layer, x + dx, y + dy, 4 * node + 2, visit);
    if (lower && left) VisitLeaves(self, box, layer, x - dx, y - dy, 4 * node + 3, visit);
    if (lower && right) VisitLeaves(self, box, layer, x + dx, y - dy, 4 * node + 4, visit);
  }

  int _maxLayers;
  Vector2D _halfSize;
  Vector2D _center;
  std::vector<std::int32_t> _leaves;  // the entry added last, or End
  // By node, whether anything was stored below it. Most of a level is empty, and queries pass it over.
  std::vector<std::uint8_t> _used;
  std::vector<Entry> _entries;
};

}  // namespace nimbrel::hux
