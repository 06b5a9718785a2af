#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "gameplay/effects/VisualizerPool.h"
#include "platform/audio/Audio.h"
#include "platform/draw/Particles.h"

namespace nimbrel::vexmoor::gameplay {

struct StormCloudVisualizer : Visualizer {
  int X = 0, Y = 0;
  // Of three sizes: whose pool it belongs to.
  int Size = 0;
};
class StormCloudPooler : public VisualizerPool<StormCloudVisualizer> {};

// The storm on the ground: darkness outside the circle, clouds and sparks along its edge, the circle to come,
// and a sound that comes from the nearest of it.
class StormVisualizer : public Component {
 public:
  enum CloudSize { Small, Medium, Big };

  vexmoorcore::VornEyeOfTheStorm* Storm = nullptr;
  // A share of the points of the edge that are looked at.
  float EdgeParticleRandomizer = 0.033f;
  Handle<StormCloudPooler> SmallClouds, MediumClouds, BigClouds;
  Handle<ParticleSystem> StormEdgeParticleSystem, StormEdgeShadowParticleSystem;
  Handle<SpriteRenderer> StormDarkness;
  Handle<LineRenderer> TargetCircle;
  Handle<AudioSource> StormSound;
  Event<> OnShrinking;

  bool IsFreeTile(int x, int y) const;
  void SpawnCloud(int x, int y, CloudSize size);

  void OnStart() override;
  void OnFrame() override;
  void OnLateFrame() override;

  // Bearings of the circle's points on the edges of a view, clockwise from straight up, ascending; at most
  // eight.
  static void FindEdge(Vector2 center, float radius, Vector2 viewMin, Vector2 viewMax,
                       std::vector<float>& bearings);
  // The shorter way between two bearings: how far, and in which direction.
  struct Arc {
    float From = 0, Degrees = 0;
  };
  static Arc GetShorterArc(float minBearing, float maxBearing);
  // Of a cloud's place in the grid: the same one over the same ground, however often it comes and goes.
  static std::int32_t GetSeed(int x, int y);

  static constexpr auto Fields() {
    using S = StormVisualizer;
    using describe::Field;
    return describe::List(Field("EdgeParticleRandomizer", &S::EdgeParticleRandomizer),
                          Field("SmallClouds", &S::SmallClouds), Field("MediumClouds", &S::MediumClouds),
                          Field("BigClouds", &S::BigClouds),
                          Field("StormEdgeParticleSystem", &S::StormEdgeParticleSystem),
                          Field("StormEdgeShadowParticleSystem", &S::StormEdgeShadowParticleSystem),
                          Field("StormDarkness", &S::StormDarkness), Field("TargetCircle", &S::TargetCircle),
                          Field("StormSound", &S::StormSound));
  }

 private:
  StormCloudPooler* PoolOf(int size) const;
  void UpdateTargetCircle(const vexmoorcore::VornStormState& state);
  void UpdateCurrentCircle(const vexmoorcore::VornStormState& state);
  void CreateStormBoundaryParticles(Arc arc, float radius, Vector2 center);
  void UpdateStormSound(Vector2 center, float radius, bool isInside);
  void SpawnStormClouds(const vexmoorcore::VornStormState& state);
  // One that may be up to `jitter` tiles off its place, if all of it is in the storm and near the view.
  void SpawnCloudAround(int x, int y, int jitter, CloudSize size, const vexmoorcore::VornStormState& state);
  void CullClouds();

  std::vector<StormCloudVisualizer*> _activeClouds;
  std::vector<std::int64_t> _cloudMap;
  std::vector<float> _bearings;
  // By cells of 2 x 2 tiles: when the last spark was there.
  std::unordered_map<std::int64_t, double> _edgeParticles;
  int _edgeParticleCleanupCounter = 0;
  int _prevStep = 0, _prevPhase = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
