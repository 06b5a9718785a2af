#pragma once
#include <cstddef>
#include <cstdlib>
#include <vector>

#include "engine/hux/math/FixedMath.h"

namespace nimbrel::hux {

// One tile that a search has reached.
struct PathfinderNode {
  // 1.4140625, the length of a diagonal step.
  static constexpr Fixed SqrtTwo = FixedMath::Sqrt(2 * FixedMath::One);

  int X = 0;
  int Y = 0;
  Fixed F = 0;  // cost from the start plus the estimate to the target
  Fixed G = 0;  // cost from the start
  PathfinderNode* Parent = nullptr;
  std::size_t Index = 0;                 // place in the heap
  bool Closed = false;                   // its best way is known
  PathfinderNode* NextInCell = nullptr;  // for the search's own look-up

  static int ComputeManhattanScore(int x, int y, int targetX, int targetY) {
    return std::abs(x - targetX) + std::abs(y - targetY);
  }
  static Fixed HeuristicInDirectLine(int x, int y, int targetX, int targetY) {
    return FixedMath::Create(ComputeManhattanScore(x, y, targetX, targetY));
  }
};

// The open nodes of a search. It is not quite a priority queue: a node whose F falls while it waits stays
// where it is, and a worse offer for a waiting node sifts down from the top instead. Which of several good
// paths a bot takes follows from that, so no other heap can stand in for this one.
class PathfinderMinHeap {
 public:
  std::size_t Count() const { return _nodes.size(); }
  void Clear() { _nodes.clear(); }

  void Add(PathfinderNode* node) {
    const Entry added{node->F, node};
    std::size_t i = _nodes.size();
    _nodes.push_back(added);
    while (i > 0 && added.F < _nodes[(i - 1) / 2].F) {
      Put(i, _nodes[(i - 1) / 2]);
      i = (i - 1) / 2;
    }
    Put(i, added);
  }

  // The top node; there must be one.
  PathfinderNode* Pop() {
    PathfinderNode* top = _nodes.front().Node;
    const Entry last = _nodes.back();
    _nodes.pop_back();
    if (!_nodes.empty()) ShiftDown(last);
    return top;
  }

  // `node`, which waits here, has had another offer: a worse one, or one that is in its F now.
  void OnChangedNodeValue(const PathfinderNode& node, bool increased) {
    if (increased) {
      ShiftDown(_nodes.front());
    } else {
      _nodes[node.Index].F = node.F;
    }
  }

 private:
  // With a copy of the node's F, so that sifting need not visit the nodes.
  struct Entry {
    Fixed F;
    PathfinderNode* Node;
  };

  void Put(std::size_t i, Entry entry) {
    _nodes[i] = entry;
    entry.Node->Index = i;
  }

  // Finds the place of `entry` from the top down. Of equal children the left one moves up.
  void ShiftDown(Entry entry) {
    std::size_t i = 0;
    for (;;) {
      const std::size_t left = 2 * i + 1, right = left + 1;
      std::size_t least = i;
      Fixed f = entry.F;
      if (left < _nodes.size() && _nodes[left].F < f) f = _nodes[least = left].F;
      if (right < _nodes.size() && _nodes[right].F < f) least = right;
      if (least == i) break;
      Put(i, _nodes[least]);
      i = least;
    }
    Put(i, entry);
  }

  std::vector<Entry> _nodes;
};

}  // namespace nimbrel::hux
