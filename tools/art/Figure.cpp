/*
 * Builds the shared body out of distance solids and tells how strongly a place follows which
 * joint. Arm, leg and foot are modelled at +x alone: solids that go out are mirrored, and
 * questions about a place fold it over with abs(x) first. AlongArm and BodyWeight measure against
 * the same torso and arm that BodySolid melts together, so a change of shape moves the surface and
 * its weights together.
 */
#include "tools/art/Figure.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <glm/geometric.hpp>

namespace nimbrel::art {

// The rows stand in the order of enum Joint, since a joint's number is its index here. At counts
// from the origin and not from the parent.
const JointInfo joints[JointCount] = {{"Root", -1, {0, 0, 0}},
                                      {"Hips", Root, {0, 0.38f, 0}},
                                      {"Chest", Hips, {0, 0.58f, 0}},
                                      {"Head", Chest, {0, neckY, 0}},
                                      {"LeftEar", Head, {0.3f, neckY + 0.72f, 0}},
                                      {"RightEar", Head, {-0.3f, neckY + 0.72f, 0}},
                                      {"LeftArm", Chest, {0.25f, 0.78f, 0}},
                                      {"LeftForearm", LeftArm, {0.36f, 0.66f, 0.01f}},
                                      {"LeftHand", LeftForearm, {0.45f, 0.54f, 0.03f}},
                                      {"LeftPalm", LeftHand, {0.48f, 0.49f, 0.05f}},
                                      {"RightArm", Chest, {-0.25f, 0.78f, 0}},
                                      {"RightForearm", RightArm, {-0.36f, 0.66f, 0.01f}},
                                      {"RightHand", RightForearm, {-0.45f, 0.54f, 0.03f}},
                                      {"RightPalm", RightHand, {-0.48f, 0.49f, 0.05f}},
                                      {"LeftLeg", Hips, {0.16f, 0.34f, 0}},
                                      {"LeftFoot", LeftLeg, {0.185f, 0.13f, 0.01f}},
                                      {"RightLeg", Hips, {-0.16f, 0.34f, 0}},
                                      {"RightFoot", RightLeg, {-0.185f, 0.13f, 0.01f}},
                                      {"Tail", Hips, {0, 0.36f, -0.24f}},
                                      {"TailTip", Tail, {0, 0.38f, -0.58f}}};

namespace {

const Solid torso =
    Melt(Ball({0, 0.62f, 0}, {0.3f, 0.34f, 0.25f}), Ball({0, 0.49f, 0.01f}, {0.345f, 0.28f, 0.3f}), 0.12f);
const Solid arm =
    Rope({{0.24f, 0.78f, 0, 0.095f}, {0.36f, 0.66f, 0.01f, 0.1f}, {0.47f, 0.51f, 0.045f, 0.122f}});
const Solid leg = Limb({0.16f, 0.34f, 0}, {0.185f, 0.12f, 0.01f}, 0.125f, 0.105f);
const Solid foot = Ball({0.195f, 0.08f, 0.085f}, {0.14f, 0.088f, 0.185f});

float Share(float from, float to, float at) {
  return glm::smoothstep(from, to, at);
}

}  // namespace

Solid TorsoSolid() {
  return torso;
}
Solid LegSolid() {
  return Mirror(Melt(leg, foot, 0.07f), 0.001f);
}
Solid ArmSolid() {
  return Mirror(arm, 0.01f);
}
Solid FootSolid() {
  return Mirror(foot, 0.01f);
}
Solid BodySolid() {
  return Melt(Melt(torso, Mirror(arm, 0.02f), 0.08f), Mirror(Melt(leg, foot, 0.07f), 0.02f), 0.08f);
}
float AlongArm(Vector3 at) {
  const Vector3 side(std::abs(at.x), at.y, at.z);
  // Projects the folded place onto the line from the shoulder to the hand. The forearm's joint
  // lies (0.12, -0.12, 0.01) from the shoulder, which gives 0.0605 / 0.3575 = 0.17.
  const float along =
      glm::dot(side - Vector3(0.24f, 0.78f, 0), glm::normalize(Vector3(0.23f, -0.27f, 0.045f)));
  // The first 0.06 and whatever is nearer to the torso count as trunk.
  return along > 0.06f && arm(side) < torso(side) ? along : -1;
}
Solid SkullSolid() {
  return Ball({0, neckY + 0.37f, 0}, {0.58f, 0.47f, 0.49f});
}

platform::BoneWeight BodyWeight(Vector3 at) {
  std::array<float, JointCount> share{};
  const bool isLeft = at.x >= 0;
  const Vector3 side(std::abs(at.x), at.y, at.z);
  // How much each limb has of this place.
  const auto pull = [](float distance) { return std::exp(-std::max(distance, -0.03f) * 30); };
  // A surface pulls with 1 and from 0.1 away with exp(-3) = 0.05; deeper than 0.03 inside, the
  // pull stops growing. The factor on x keeps the arms from moving the middle of the trunk:
  // nothing below 0.2, all from 0.3 on.
  const float arms = pull(arm(side)) * Share(0.2f, 0.3f, side.x), legs = pull(leg(side)) + pull(foot(side));
  // The small addend keeps the sum above zero far from the body, where the exponentials vanish;
  // the trunk takes such places.
  const float trunk = pull(torso(side)) + 1e-6f, sum = arms + legs + trunk;
  const float up = Share(0.4f, 0.66f, at.y);
  share[Hips] = trunk / sum * (1 - up);
  share[Chest] = trunk / sum * up;
  const float down =
      glm::dot(side - Vector3(0.25f, 0.78f, 0), glm::normalize(Vector3(0.22f, -0.27f, 0.045f)));
  // gripped starts at 0.25, after bent has reached 1 at 0.22, so the three arm shares add up to
  // arms / sum. With overlapping ranges they would add up to more.
  const float bent = Share(0.1f, 0.22f, down), gripped = Share(0.25f, 0.35f, down);
  share[isLeft ? LeftArm : RightArm] = arms / sum * (1 - bent);
  share[isLeft ? LeftForearm : RightForearm] = arms / sum * bent * (1 - gripped);
  share[isLeft ? LeftHand : RightHand] = arms / sum * gripped;
  // The edges run backwards: 0 from height 0.2 up, 1 from 0.1 down.
  const float stepped = Share(0.2f, 0.1f, at.y);
  share[isLeft ? LeftLeg : RightLeg] = legs / sum * (1 - stepped);
  share[isLeft ? LeftFoot : RightFoot] = legs / sum * stepped;

  // The two strongest.
  int first = 0, second = 0;
  for (int i = 0; i < JointCount; ++i) {
    if (share[i] > share[first]) first = i;
  }
  // Starts at another index than first, or the strongest joint could be taken twice.
  second = first == 0 ? 1 : 0;
  for (int i = 0; i < JointCount; ++i) {
    if (i != first && share[i] > share[second]) second = i;
  }
  // Scales the two up for what the others had: 0.5 and 0.3 become 0.625 and 0.375.
  const float both = share[first] + share[second];
  return {{std::uint16_t(first), std::uint16_t(second)}, {share[first] / both, share[second] / both}};
}

Weights Rigid(Joint joint) {
  return [=](Vector3) { return platform::BoneWeight{{std::uint16_t(joint)}, {1}}; };
}

}  // namespace nimbrel::art
