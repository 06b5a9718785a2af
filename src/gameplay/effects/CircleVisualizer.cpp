#include "gameplay/effects/CircleVisualizer.h"

#include <cmath>
#include <numbers>

namespace nimbrel::vexmoor::gameplay {

void CircleVisualizer::Draw(bool isLoop, float thickness, Color color) {
  TargetCircle->IsLoop = isLoop;
  TargetCircle->StartWidth = TargetCircle->EndWidth = thickness;
  SetColor(color);
}

void CircleVisualizer::SetColor(Color color) {
  TargetCircle->StartColor = TargetCircle->EndColor = color;
}

void CircleVisualizer::SetCircle(float radius, float thickness, Color color) {
  constexpr int Corners = 72;  // no edge to be seen at the largest radius
  TargetCircle->Points.resize(Corners);
  for (int i = 0; i < Corners; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Corners;
    TargetCircle->Points[i] = Vector3(std::sin(angle), std::cos(angle), 0) * radius;
  }
  Draw(true, thickness, color);
}

void CircleVisualizer::SetLine(Vector3 a, Vector3 b, float thickness, Color color) {
  TargetCircle->Points.assign({a, b});
  Draw(false, thickness, color);
}

void CircleVisualizer::SetTrajectory(Vector3 a, Vector3 b, float thickness, Color color) {
  constexpr int Steps = 40;
  TargetCircle->Points.resize(Steps + 1);
  for (int i = 0; i <= Steps; ++i) {
    const float share = static_cast<float>(i) / Steps;
    TargetCircle->Points[i] =
        glm::mix(a, b, share) + Vector3(0, 3 * std::sin(share * std::numbers::pi_v<float>), 0);
  }
  Draw(false, thickness, color);
}

void CircleVisualizer::PostSimulationUpdate() {
  if (FramesToLive != Forever) --FramesToLive;
  if (ToFollow) SetPosition(ToFollow->Position());
}

void CircleVisualizer::OnRecycle() {
  Visualizer::OnRecycle();
  ToFollow = nullptr;
  FramesToLive = Forever;
}

}  // namespace nimbrel::vexmoor::gameplay
