#pragma once
#include <functional>

#include "tools/art/Moves.h"

namespace nimbrel::art {

// A hand, seen from the chest at rest, and what it holds: the way the blade points, and the way its edge
// looks.
struct Grip {
  Vector3 At{0};
  Vector3 Blade{0, 0, 1}, Edge{0, -1, 0};
};

// How a figure stands at a moment. Degrees about the axes; positive x bows forward, positive y turns to its
// left, positive z leans to its right.
struct Stance {
  Vector3 Hips{0}, HipsTurn{0}, ChestTurn{0}, HeadTurn{0}, HeadMove{0};
  // All of it, from the ground up.
  Vector3 Root{0}, RootTurn{0}, Size{1};
  // From where they are at rest.
  Vector3 LeftFoot{0}, RightFoot{0}, LeftFootTurn{0}, RightFootTurn{0};
  Grip Left, Right;
  // On top of their own swinging.
  Vector3 EarTurn{0}, TailTurn{0};
};

// Arms hanging, nothing in them.
Stance Standing();

struct Moment {
  float Time;
  Stance How;
  // How it gets there: 0 evenly, 1 slow at both ends, 2 fast off and slow in, 3 slow off and fast in.
  int Ease = 1;
};

// 30 poses a second.
Clip Play(const std::string& name, float length, bool loops, const std::function<Stance(float time)>& at);
// Through these moments; a loop returns to the first.
Clip Play(const std::string& name, std::vector<Moment> moments, bool loops = false);
// Between two stances.
Stance Between(const Stance& a, const Stance& b, float share);

}  // namespace nimbrel::art
