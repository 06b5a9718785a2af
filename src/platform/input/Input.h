#pragma once
#include <string>
#include <string_view>

#include "platform/objects/Component.h"
#include "platform/ui/Touch.h"

namespace nimbrel::platform {

// Lets a desktop steer with one hand and aim with the other: while W, A, S or D are held, a second finger
// presses the middle of this object and pulls it that way. For the pad that a thumb would move.
class KeyStick : public Component {
 public:
  // How far it pulls, in units of the object.
  float Reach = 100;

  void OnFrame() override;
  void OnDisable() override;

  static constexpr auto Fields() { return describe::List(describe::Field("Reach", &KeyStick::Reach)); }

 private:
  Vector2 _pulled{0};
};

// Hands touches to the interface. While one exists and is disabled, all touches are lost; without one they
// are handed out all the same.
class EventDispatcher : public Component {
 public:
  void OnWake() override;
  // The one that was made last; null when there is none.
  static EventDispatcher* Current();
};

// What the player does. A window, or a test, reports it at any time; it takes effect in the next frame. Where
// a finger went on its way within one frame is left out.
class Input {
 public:
  static void Down(Vector2 position, int finger = 0);
  static void Move(Vector2 position, int finger = 0);
  static void Up(Vector2 position, int finger = 0);
  static void Tap(Vector2 position) {
    Down(position);
    Up(position);
  }
  static void Press(Key key);
  static void Release(Key key);
  // Into the field that has the focus.
  static void Type(std::string_view text);

  // Went down for this frame.
  static bool WentDown(Key key);
  static bool IsHeld(Key key);
  // How far a finger may slip and still tap, in pixels: a sixteenth of an inch.
  static float DragThreshold();

  // The front-most object at a point that catches taps; null when there is none.
  static Node* HitAt(Vector2 position);

 private:
  friend class Engine;
  static void Dispatch();
  // When the app goes to the background nobody says any more what the fingers do.
  static void LiftAll();
  static void Reset();
};

}  // namespace nimbrel::platform
