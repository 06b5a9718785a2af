#pragma once
#include "tools/art/Sculpture.h"

// The one body that all animals have, so that clothes fit each of them.
namespace nimbrel::art {

enum Joint {
  Root,
  Hips,
  Chest,
  Head,
  LeftEar,
  RightEar,
  LeftArm,
  LeftForearm,
  LeftHand,
  LeftPalm,
  RightArm,
  RightForearm,
  RightHand,
  RightPalm,
  LeftLeg,
  LeftFoot,
  RightLeg,
  RightFoot,
  Tail,
  TailTip,
  JointCount
};

struct JointInfo {
  const char* Name;
  int Parent;
  // In the rest pose, where no joint is turned.
  Vector3 At;
};
extern const JointInfo joints[JointCount];

// The body lies in this part of each animal's texture, from the left edge on, and clothes are painted there.
inline constexpr int skinWidth = 512, skinHeight = 256;
inline constexpr float bodyShare = 0.375f, bodyStep = 0.035f, bodyError = 0.0025f;

// Heights, and where the eyes are.
inline constexpr float neckY = 0.92f, eyeX = 0.235f, eyeY = neckY + 0.36f;

// Torso, arms, legs and feet; without the tail.
Solid BodySolid();
Solid TorsoSolid();
Solid ArmSolid();
Solid LegSolid();  // with the feet
Solid FootSolid();
// How far along an arm a place lies, from the shoulder: the wrist is at about 0.24. Negative on the trunk.
float AlongArm(Vector3 at);
// What hats sit on. Faces differ below the eyes.
Solid SkullSolid();

// Moves as the skin of the body does there, so that clothes stay on top of it.
platform::BoneWeight BodyWeight(Vector3 at);
Weights Rigid(Joint joint);

}  // namespace nimbrel::art
