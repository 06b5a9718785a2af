#pragma once
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// Escape is also the back key of a phone.
enum class Key { Escape, Return, Backspace, E, J, K, L, Q, W, A, S, D };

// A finger on the screen, in pixels from the lower left.
struct Touch {
  int Finger = 0;
  Vector2 Position{0};
  Vector2 PressedAt{0};
  // Since the last event.
  Vector2 Moved{0};
};

// Components that derive from this as well are told about fingers on their object, or on anything below
// that doesn't listen itself. The object that got the down gets the up, wherever the finger is then.
class PressTarget {
 public:
  virtual ~PressTarget() = default;
  virtual void OnPointerDown(const Touch&) {}
  virtual void OnPointerUp(const Touch&) {}
  // Enter and exit follow each finger, also one that was pressed elsewhere. A finger that is lifted exits.
  virtual void OnPointerEnter(const Touch&) {}
  virtual void OnPointerExit(const Touch&) {}
  // Down and up on the same object, without a drag between.
  virtual void OnPointerClick(const Touch&) {}
};

// A finger drags once it has moved by the threshold. Whoever takes the drag over from the object that was
// pressed ends that press: it gets its up at this moment.
class DragTarget {
 public:
  virtual ~DragTarget() = default;
  // Whether a drag that begins in this direction is meant for it. If not, it is left to what lies around, as
  // a row of pictures leaves it to the page that it is on.
  virtual bool WantsDrag(Vector2 /*way*/) const { return true; }
  virtual void OnBeginDrag(const Touch&) {}
  virtual void OnDrag(const Touch&) {}
  virtual void OnEndDrag(const Touch&) {}
};

}  // namespace nimbrel::platform
