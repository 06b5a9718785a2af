#pragma once
#include "gameplay/effects/VisualizerPool.h"
#include "platform/draw/Renderer.h"

namespace nimbrel::vexmoor::gameplay {

// A line for aiming: a circle around a place, the way of a throw, or straight from one point to another.
class CircleVisualizer : public Visualizer {
 public:
  static constexpr int Forever = std::numeric_limits<int>::max();

  Handle<LineRenderer> TargetCircle;
  Handle<Node> ToFollow;
  // Frames that are shown; without an end it stays until its owner gives it back.
  int FramesToLive = Forever;

  void SetCircle(float radius, float thickness, Color color);
  void SetLine(Vector3 a, Vector3 b, float thickness, Color color);
  // An arc over the way from a to b.
  void SetTrajectory(Vector3 a, Vector3 b, float thickness, Color color);
  void SetColor(Color color);
  void SetPosition(Vector3 position) { Owner().SetPosition({position.x, position.y, -2}); }

  void PostSimulationUpdate() override;
  bool ShouldRecycle() const override { return FramesToLive < 1; }
  void OnRecycle() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("TargetCircle", &CircleVisualizer::TargetCircle));
  }

 private:
  void Draw(bool isLoop, float thickness, Color color);
};

class CircleVisualizerPool : public VisualizerPool<CircleVisualizer> {};

}  // namespace nimbrel::vexmoor::gameplay
