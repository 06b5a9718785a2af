#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace nimbrel::vexmoorcore {

// What one update said about one entity.
struct StateMetric {
  enum Color { Full = 0, OnlyInputs = 1, FollowsFromInputs = 2 };

  int Id = 0;
  int Bits = 0;
  std::string ServerState{};
  std::string ClientState{};  // the prediction until then; empty for an entity that was new
  bool UsingDeltaCompression = false;
  int ColorType = Full;
};

// Everything that the updates for one frame said.
class FrameDataMetric {
 public:
  // An entity that the frame knows keeps what it has, unless told to overwrite it.
  void AddStateMetric(const StateMetric& metric, bool overwrite) {
    overwrite ? _metricByEntity.insert_or_assign(metric.Id, metric)
              : _metricByEntity.emplace(metric.Id, metric);
  }
  const StateMetric* GetEntityData(int entityId) const {
    const auto found = _metricByEntity.find(entityId);
    return found == _metricByEntity.end() ? nullptr : &found->second;
  }
  std::vector<const StateMetric*> GetAllEntitiesUpdatedThisFrame() const {
    std::vector<const StateMetric*> all;
    for (const auto& [id, metric] : _metricByEntity) all.push_back(&metric);
    return all;
  }

 private:
  std::map<int, StateMetric> _metricByEntity;
};

// Where the bytes of a client's updates went, and what its predictions looked like beside the truth. It grows
// with the match: for those who look for something.
class NetworkMetric {
 public:
  // Null for a frame without one, unless it is to be created.
  FrameDataMetric* GetMetric(std::int64_t frame, bool createIfMissing) {
    if (createIfMissing) return &_metricsPerFrame[frame];
    const auto found = _metricsPerFrame.find(frame);
    return found == _metricsPerFrame.end() ? nullptr : &found->second;
  }
  std::int64_t GetMaxFrame() const { return _metricsPerFrame.empty() ? 0 : _metricsPerFrame.rbegin()->first; }

  // Of the entry that is being read.
  int ColorOfEntry = StateMetric::Full;

 private:
  std::map<std::int64_t, FrameDataMetric> _metricsPerFrame;
};

}  // namespace nimbrel::vexmoorcore
