#pragma once
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "platform/objects/Node.h"

namespace nimbrel::vexmoor::practice {

// Somebody with two thumbs, who plays a match by what the screen shows: the pictures in view, the buttons,
// the bars and the map. Of the match behind it this knows nothing.
class Thumbs {
 public:
  explicit Thumbs(unsigned seed) : _random(seed) {}

  // Before each frame; there are thirty in a second.
  void Play();

 private:
  using Vector2 = platform::Vector2;
  using Node = platform::Node;

  // What one wants to reach, or to strike, on the ground.
  struct Goal {
    Vector2 Place{0};
    bool IsStruck = false;
  };

  void Look();
  void LookAtMap();
  std::optional<Goal> Choose();
  std::optional<Vector2> FindNearest(const std::vector<Vector2>& places, float reach) const;
  void Fight();
  void Take();
  void Steer(Vector2 way);
  void Walk();

  // The right thumb: a tap, or with a way a pull from the button.
  void Press(const char* button, Vector2 way = Vector2(0));
  void MoveRightThumb();
  static bool HasItem(const char* button);

  int Draw(int below) { return static_cast<int>(_random() % static_cast<unsigned>(below)); }

  std::mt19937 _random;
  int _frame = 0;

  // --- Seen
  Vector2 _me{0};
  float _health = 1;
  std::vector<Vector2> _enemies, _slimes, _loot, _crates, _bushes;
  // From the map: where the storm will leave room, as a way from here; none while one is safe.
  std::optional<Vector2> _shelter;
  int _mapOpenedAt = -1000;

  // --- Wanted
  std::optional<Goal> _goal;
  Vector2 _stroll{1, 0};
  int _strollsUntil = 0, _hidesUntil = 0;
  // Places that could not be reached, or hold nothing any more.
  struct Shunned {
    Vector2 Place;
    int Until;
  };
  std::vector<Shunned> _shunned;
  Vector2 _lastPlace{0};
  int _stuck = 0, _detourUntil = 0;
  Vector2 _detour{0};

  // --- Thumbs
  bool _isSteering = false;
  struct Pull {
    Vector2 From, To;
    int Begins, Ends;
  };
  std::optional<Pull> _pull;
  int _swappedAt = -1000, _usedGearAt = 0, _usedGiftAt = 0;
};

}  // namespace nimbrel::vexmoor::practice
