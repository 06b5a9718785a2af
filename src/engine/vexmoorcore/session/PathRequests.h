#pragma once
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "engine/hux/collision/HuxTilePoints.h"
#include "engine/hux/pathfinding/Pathfinder.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

// The ways that bots ask for. A search takes longer than a frame has time for, so a request waits until the
// match's host answers it, the newest first, and the bot comes back for the result.
//
// A host that answers a fixed number of requests between frames has its matches come out the same on any
// machine. One that would rather not wait has PathWorkers search beside the match.
//
// Also kept here is what a match adds to the level: tiles blocked by crates, obstacles and shrines, and tiles
// that cost more. Requests may be filed, taken and answered on different threads.
class PathRequests {
 public:
  // The level's path finder must outlive this. Without one no request is ever answered.
  explicit PathRequests(const HuxTileContainer& level, const Pathfinder* pathfinder);

  int Search(const Vector2D& from, const Vector2D& to);
  // A request that is being answered already still gets its result.
  void Cancel(int id);
  bool IsDone(int id) const;
  // Once only. Its path is missing when there is none.
  std::optional<PathfinderRequest> TakeResult(int id);

  // Answers up to so many requests, and says how many.
  int Answer(int count);

  void AddCollisionNode(int x, int y);
  void RemoveCollisionNode(int x, int y);
  // Steps onto the tile cost so much more than the level has them cost.
  void AddPenaltyNode(int x, int y, Fixed penalty);
  // For the thread of the match.
  const HuxTilePoints<bool>& GetBlockedPoints() const { return _blocked; }

 private:
  friend class PathWorkers;
  std::optional<PathfinderRequest> TakeNewest();
  void Complete(PathfinderRequest request);
  const HuxTilePoints<Fixed>& GetPenaltyPoints() const {
    return _penalties ? *_penalties : _pathfinder->GetStaticPenaltyTree();
  }

  const Pathfinder* _pathfinder;
  mutable std::mutex _mutex;
  int _nextId = 0;
  std::vector<PathfinderRequest> _pending;
  std::vector<PathfinderRequest> _completed;
  HuxTilePoints<bool> _blocked;
  // The level's own as long as the match adds none. Never changed once it is there, so that a search may go
  // on with it.
  std::shared_ptr<const HuxTilePoints<Fixed>> _penalties;
};

// Threads that answer a match's requests as they come. Each search sees the blocked tiles as they were when
// it began. The threads have ended when the destructor returns, which must be before the match goes.
class PathWorkers {
 public:
  PathWorkers(PathRequests& requests, int threads);

 private:
  static void Work(std::stop_token stop, PathRequests& requests);

  std::vector<std::jthread> _threads;
};

}  // namespace nimbrel::vexmoorcore
