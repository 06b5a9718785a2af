#include "engine/vexmoorcore/session/PathRequests.h"

#include <algorithm>
#include <chrono>

namespace nimbrel::vexmoorcore {

namespace {

constexpr auto IdleSleep = std::chrono::milliseconds(30);

auto FindNewest(auto& requests, int id) {
  const auto found = std::find_if(requests.rbegin(), requests.rend(), [&](const PathfinderRequest& request) {
    return request.PathfinderId == id;
  });
  return found == requests.rend() ? requests.end() : std::prev(found.base());
}

}  // namespace

PathRequests::PathRequests(const HuxTileContainer& level, const Pathfinder* pathfinder)
    : _pathfinder(pathfinder), _blocked(level.Width, level.Height) {
  constexpr std::size_t MostBots = 64;
  _pending.reserve(MostBots);
  _completed.reserve(MostBots);
}

int PathRequests::Search(const Vector2D& from, const Vector2D& to) {
  const std::lock_guard lock(_mutex);
  PathfinderRequest& request = _pending.emplace_back();
  request.PathfinderId = _nextId++;
  request.Start = from;
  request.End = to;
  return request.PathfinderId;
}

void PathRequests::Cancel(int id) {
  const std::lock_guard lock(_mutex);
  if (const auto found = FindNewest(_pending, id); found != _pending.end()) _pending.erase(found);
}

bool PathRequests::IsDone(int id) const {
  const std::lock_guard lock(_mutex);
  return FindNewest(_completed, id) != _completed.end();
}

std::optional<PathfinderRequest> PathRequests::TakeResult(int id) {
  const std::lock_guard lock(_mutex);
  const auto found = FindNewest(_completed, id);
  if (found == _completed.end()) return std::nullopt;
  PathfinderRequest result = std::move(*found);
  _completed.erase(found);
  return result;
}

std::optional<PathfinderRequest> PathRequests::TakeNewest() {
  const std::lock_guard lock(_mutex);
  if (_pending.empty() || !_pathfinder) return std::nullopt;
  PathfinderRequest request = std::move(_pending.back());
  _pending.pop_back();
  return request;
}

void PathRequests::Complete(PathfinderRequest request) {
  const std::lock_guard lock(_mutex);
  _completed.push_back(std::move(request));
}

int PathRequests::Answer(int count) {
  int answered = 0;
  for (; answered < count; ++answered) {
    auto request = TakeNewest();
    if (!request) break;
    request->PathCalculated = _pathfinder->FindPath(request->Start, request->End, _blocked,
                                                    GetPenaltyPoints(), request->PathfinderId);
    Complete(std::move(*request));
  }
  return answered;
}

void PathRequests::AddCollisionNode(int x, int y) {
  const std::lock_guard lock(_mutex);
  _blocked.Set(x, y, true);
}

void PathRequests::RemoveCollisionNode(int x, int y) {
  const std::lock_guard lock(_mutex);
  _blocked.Set(x, y, false);
}

void PathRequests::AddPenaltyNode(int x, int y, Fixed penalty) {
  if (!_pathfinder) return;
  const std::lock_guard lock(_mutex);
  auto penalties = std::make_shared<HuxTilePoints<Fixed>>(GetPenaltyPoints());
  penalties->Set(x, y, penalties->Get(x, y) + penalty);
  _penalties = std::move(penalties);
}

PathWorkers::PathWorkers(PathRequests& requests, int threads) {
  for (int i = 0; i < threads; ++i) _threads.emplace_back(Work, std::ref(requests));
}

void PathWorkers::Work(std::stop_token stop, PathRequests& requests) {
  HuxTilePoints<bool> blocked;
  std::shared_ptr<const HuxTilePoints<Fixed>> penalties;
  while (!stop.stop_requested()) {
    auto request = requests.TakeNewest();
    if (!request) {
      std::this_thread::sleep_for(IdleSleep);
      continue;
    }
    {
      const std::lock_guard lock(requests._mutex);
      blocked = requests._blocked;
      penalties = requests._penalties;
    }
    const Pathfinder& pathfinder = *requests._pathfinder;
    request->PathCalculated = pathfinder.FindPath(request->Start, request->End, blocked,
                                                  penalties ? *penalties : pathfinder.GetStaticPenaltyTree(),
                                                  request->PathfinderId);
    requests.Complete(std::move(*request));
  }
}

}  // namespace nimbrel::vexmoorcore
