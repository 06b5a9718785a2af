#pragma once
#include "engine/hux/math/FixedMath.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

// Keeps the nearest of the candidates that it is offered; of equals the first.
template <class T>
struct Nearest {
  T* Found = nullptr;
  Fixed SqrDistance = 0;

  void Offer(T* candidate, Fixed sqrDistance) {
    if (Found && sqrDistance >= SqrDistance) return;
    Found = candidate;
    SqrDistance = sqrDistance;
  }
};

}  // namespace nimbrel::vexmoorcore
