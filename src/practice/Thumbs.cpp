/*
 * Plays a match through simulated touches alone, finding sprites and interface nodes by their
 * names. Each frame Play first carries on the right thumb's gesture; on every third frame of play
 * it also renews what is seen and, from that, the goal that Fight and Walk act on. Walk holds the
 * left finger on the pad through Steer, while Fight and Take share the right one through _pull,
 * which allows one button at a time. Times are kept as numbers of _frame, so Play has to run once
 * per frame.
 */
#include "practice/Thumbs.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/vexmoorcore/Common.h"
#include "platform/device/Screen.h"
#include "platform/draw/Camera.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Material.h"
#include "platform/draw/Renderer.h"
#include "platform/input/Input.h"
#include "platform/picture/Sprite.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::practice {

using namespace platform;

namespace {

constexpr int Left = 0, Right = 1;  // fingers
constexpr int Second = vexmoorcore::FramesPerSecond;

// The interface lies on the screen itself, in pixels.
Vector2 MiddleOf(const Node& node) {
  const auto corners = node.Corners();
  return Vector2(corners[0] + corners[2]) / 2.0f;
}
float WidthOf(const Node& node) {
  const auto corners = node.Corners();
  return corners[2].x - corners[0].x;
}
// Goes up through the ancestors, as a faded group hides what is in it. Each group counts by
// itself: two of 0.5 inside each other still pass. Null counts as unseen, so a result of
// FindByName can be passed straight in.
bool CanBeSeen(const Node* node) {
  for (const Node* one = node; one; one = one->Parent()) {
    const CanvasGroup* group = one->Get<CanvasGroup>();
    if (group && group->Alpha < 0.3f) return false;
  }
  return node != nullptr;
}
Vector2 Turned(Vector2 way, float degrees) {
  const float angle = glm::radians(degrees);
  return {way.x * std::cos(angle) - way.y * std::sin(angle),
          way.x * std::sin(angle) + way.y * std::cos(angle)};
}

}  // namespace

void Thumbs::Play() {
  ++_frame;
  // Comes before the returns below, so that a pressed button is let go even when the controls have
  // gone.
  MoveRightThumb();
  const Node* next = Node::FindByName("Podium/Next");
  if (!next) next = Node::FindByName("Spectate/Next");
  if (CanBeSeen(next)) {
    Steer(Vector2(0));
    if (_frame % (3 * Second) == 0) Input::Tap(MiddleOf(*next));
    return;
  }
  if (!Node::FindByName("PadArea/Base")) return;
  if (_frame - _mapOpenedAt < Second) return LookAtMap();
  if (_frame % 3 == 0) Look();
  const bool isQuiet = !FindNearest(_enemies, 9);
  // _mapOpenedAt starts at -1000, so the first quiet frame may open the map. This frame only lets
  // go of the pad; the tap on the map button follows in the next.
  if (isQuiet && _frame - _mapOpenedAt > 12 * Second) {
    Steer(Vector2(0));
    _mapOpenedAt = _frame;
    return;
  }
  if (_frame % 3 == 0) _goal = Choose();
  Fight();
  Take();
  Walk();
}

// ---------------------------------------------------------------- seeing

void Thumbs::Look() {
  // The lists start anew, whereas _me and _health keep their last values when no ring or bar is
  // found.
  for (auto* list : {&_enemies, &_slimes, &_loot, &_crates, &_bushes}) list->clear();
  const Camera* const camera = Camera::Main();
  if (!camera) return;
  // The own animal is in the middle, or near it.
  float nearest = 1e9f;
  for (const SpriteRenderer* sprite : Node::FindComponents<SpriteRenderer>()) {
    if (!sprite->IsVisible() || !sprite->Sprite || sprite->Alpha() < 0.1f) continue;
    const std::string& picture = sprite->Sprite->Name;
    const Vector3 place = sprite->Owner().Position();
    // Slimes have the same ring picture as the own animal, so the name of the direct parent has to
    // tell them apart.
    const auto isOf = [&](const char* thing) {
      const Node* parent = sprite->Owner().Parent();
      return parent && parent->Name.starts_with(thing);
    };
    if (picture == "Images/fx/ring-enemy") {
      _enemies.emplace_back(place);
    } else if (picture == "Images/fx/ring" && isOf("Slime")) {
      _slimes.emplace_back(place);
    } else if (picture == "Images/fx/ring") {
      const float distance = glm::length(Vector2(camera->ToScreen(place)) - Screen::Size / 2.0f);
      if (distance > nearest) continue;
      nearest = distance;
      _me = Vector2(place);
    } else if (picture.starts_with("Images/items/") && isOf("Loot")) {
      _loot.emplace_back(place);
    } else if (picture.starts_with("Images/world/crate") && picture != "Images/world/crate-broken") {
      _crates.emplace_back(place);
    } else if (sprite->Owner().Name == "Bush") {
      _bushes.emplace_back(place);
    }
  }
  // Of the bars over the animals, the own one is nearest to the middle.
  nearest = 1e9f;
  for (const Image* image : Node::FindComponents<Image>()) {
    const Node& node = image->Owner();
    if (image->Type != Image::ImageType::Filled || node.Name != "Fill" || !node.Parent() ||
        node.Parent()->Name != "Health")
      continue;
    const float distance = glm::length(MiddleOf(node) - Screen::Size / 2.0f);
    if (distance > nearest || !CanBeSeen(&node)) continue;
    nearest = distance;
    _health = image->FillAmount();
  }
}

// Each step has one exact frame after _mapOpenedAt: the map button is tapped at 1, the picture
// read at 15, the map closed at 22. If the picture can't be seen at 15, _shelter keeps its old
// value.
void Thumbs::LookAtMap() {
  const int since = _frame - _mapOpenedAt;
  const Node* const button = Node::FindByName("Safe/MapButton");
  if (since == 1 && button) Input::Tap(MiddleOf(*button));
  const Node* const picture = Node::FindByName("Map/Picture");
  if (since == 15 && CanBeSeen(picture)) {
    _shelter.reset();
    for (const Image* image : Node::FindByName("Icons/People")->GetAllBelow<Image>()) {
      if (!image->Sprite || image->Sprite->Name != "Images/ui/map/player") continue;
      const Material& map = *picture->Get<RawImage>()->Material;
      const Vector2 from = MiddleOf(*picture) - WidthOf(*picture) / 2;
      // As a share of the picture's width on both axes, which takes the picture to be square.
      const Vector2 here = (MiddleOf(image->Owner()) - from) / WidthOf(*picture);
      const Vector2 way = Vector2(map.GetVector("_TargetEyeCenter")) - here;
      // With a radius of 0.2 the limit is 0.14: a distance of 0.3 sets a way, one of 0.1 leaves
      // none.
      if (glm::length(way) > 0.7f * map.GetFloat("_TargetRadius")) _shelter = glm::normalize(way);
    }
  }
  const Node* const close = Node::FindByName("Map/Close");
  if (since == 22 && CanBeSeen(close)) Input::Tap(MiddleOf(*close));
}

// The reach shrinks with each hit, so one pass finds the nearest: with reach 7 and places at 5, 6
// and 3, it takes 5, passes over 6 and returns 3. A place exactly at the reach doesn't count, nor
// does one within 0.7 of a shunned place.
std::optional<Vector2> Thumbs::FindNearest(const std::vector<Vector2>& places, float reach) const {
  std::optional<Vector2> nearest;
  for (const Vector2& place : places) {
    const bool isShunned = std::ranges::any_of(
        _shunned, [&](const Shunned& one) { return glm::length(one.Place - place) < 0.7f; });
    const float distance = glm::length(place - _me);
    if (isShunned || distance >= reach) continue;
    reach = distance;
    nearest = place;
  }
  return nearest;
}

// ---------------------------------------------------------------- deciding

std::optional<Thumbs::Goal> Thumbs::Choose() {
  std::erase_if(_shunned, [&](const Shunned& one) { return one.Until < _frame; });
  const auto enemy = FindNearest(_enemies, 7);
  const auto bush = FindNearest(_bushes, 9);
  // Begun at frame 1000, hiding lasts until 1240 and can begin again from 1841. As _hidesUntil
  // starts at 0, there is none in the first twenty seconds either.
  if (_health < 0.35f && bush && _hidesUntil < _frame - 20 * Second) _hidesUntil = _frame + 8 * Second;
  if (_frame < _hidesUntil && bush && !FindNearest(_enemies, 2)) return Goal{*bush};
  if (enemy) return Goal{*enemy, true};
  // This place stays 6 ahead of the animal, so it is never reached; the way holds until the map is
  // read again.
  if (_shelter) return Goal{_me + *_shelter * 6.0f};
  if (const auto slime = FindNearest(_slimes, 4)) return Goal{*slime, true};
  if (const auto loot = FindNearest(_loot, 9)) return Goal{*loot};
  if (const auto crate = FindNearest(_crates, 12)) return Goal{*crate, true};
  if (_frame > _strollsUntil) {
    _strollsUntil = _frame + 6 * Second;
    _stroll = Turned(_stroll, static_cast<float>(Draw(180) - 90));
  }
  return Goal{_me + _stroll * 6.0f};
}

// An item is ready when its button can be seen, its icon is shown and its cooldown has run out. A
// button without a cooldown node counts as ready.
bool Thumbs::HasItem(const char* button) {
  const Node* const node = Node::FindByName(button);
  if (!CanBeSeen(node)) return false;
  const Node* const icon = node->Find("Face/Icon");
  const Node* const cooldown = node->Find("Cooldown");
  return icon && icon->IsActive() && icon->Get<Image>()->IsEnabled() &&
         (!cooldown || cooldown->Get<Image>()->FillAmount() < 0.01f);
}

void Thumbs::Fight() {
  if (_pull || !_goal || !_goal->IsStruck) return;
  const Vector2 way = _goal->Place - _me;
  const float distance = glm::length(way);
  const bool isEnemy = FindNearest(_enemies, 7).has_value();
  // Gear and ability are kept for enemies; slimes and crates get strikes alone. Where the distance
  // may be near zero, a floor of 0.1 guards the division.
  if (isEnemy && distance > 1.5f && distance < 6 && _frame - _usedGearAt > 2 * Second &&
      HasItem("Safe/Secondary")) {
    _usedGearAt = _frame;
    return Press("Safe/Secondary", way / distance);
  }
  if (isEnemy && distance < 5 && _frame - _usedGiftAt > 4 * Second && HasItem("Safe/Ability")) {
    _usedGiftAt = _frame;
    return Press("Safe/Ability", way / std::max(distance, 0.1f));
  }
  if (distance > 2.3f) return;
  // Most strikes find their way by themselves.
  Press("Thumbs/Primary", Draw(4) == 0 ? way / std::max(distance, 0.1f) : Vector2(0));
}

void Thumbs::Take() {
  if (_pull || FindNearest(_enemies, 4)) return;
  if (HasItem("Safe/Pickup")) return Press("Safe/Pickup");
  if (_frame - _swappedAt < 8 * Second) return;
  for (const char* button : {"Safe/SwapPrimary", "Safe/SwapSecondary"}) {
    if (!HasItem(button)) continue;
    _swappedAt = _frame;
    return Press(button);
  }
}

void Thumbs::Walk() {
  if (!_goal) return Steer(Vector2(0));
  const Vector2 way = _goal->Place - _me;
  const float distance = glm::length(way), near = _goal->IsStruck ? 1.2f : 0.3f;
  // Twice a second: less than 0.5 covered since the last check, while steering to something still
  // further off, counts as being caught.
  if (_frame % 15 == 0) {
    const bool wants = _isSteering && (distance > near + 0.3f || _frame < _detourUntil);
    const bool isCaught = wants && glm::length(_me - _lastPlace) < 0.5f;
    _lastPlace = _me;
    if (!isCaught) {
      _stuck = std::max(0, _stuck - (_frame > _detourUntil));
    } else {
      ++_stuck;
      // Along it on one side, each time further back, and then on the other.
      const float side = _stuck / 5 % 2 == 0 ? 1.0f : -1.0f;
      // The first time gives 90 degrees for 20 frames, the fourth 180 for 44; the fifth changes
      // sides and gives 60 for 52.
      _detour = Turned(way / std::max(distance, 0.1f), side * static_cast<float>(60 + 30 * (_stuck % 5)));
      _detourUntil = _frame + 12 + 8 * std::min(_stuck, 12);
      if (_stuck > 4) {
        // From the fifth time on the goal is given up for a while. A stroll has no fixed place to
        // shun, so the reset below makes Choose turn it instead.
        _shunned.push_back({_goal->Place, _frame + 20 * Second});
        _strollsUntil = 0;
      }
    }
  }
  if (_frame < _detourUntil) return Steer(_detour);
  // A bush isn't shunned while hiding, or Choose would drop it on arrival. Past this block the
  // distance is at least 0.3, so the last division can't be by zero.
  if (distance < near) {
    // It was to be had by standing on it.
    if (!_goal->IsStruck && _frame > _hidesUntil) _shunned.push_back({_goal->Place, _frame + 15 * Second});
    return Steer(Vector2(0));
  }
  Steer(way / distance);
}

// ---------------------------------------------------------------- thumbs

void Thumbs::Steer(Vector2 way) {
  const Node* const base = Node::FindByName("PadArea/Base");
  if (!base) {
    _isSteering = false;
    return;
  }
  const bool steers = way != Vector2(0);
  // Where a thumb rests, and as far as it reaches.
  const Vector2 rest(Screen::SafeMin + Vector2(0.15f, 0.24f) * Screen::Size.y * Vector2(1.6f, 1));
  const Vector2 finger = rest + way * WidthOf(*base) * 0.45f;
  // The finger goes down at rest first and is moved only from the next call on.
  if (steers && !_isSteering) Input::Down(rest, Left);
  if (steers && _isSteering) Input::Move(finger, Left);
  if (!steers && _isSteering) Input::Up(rest, Left);
  _isSteering = steers;
}

void Thumbs::Press(const char* button, Vector2 way) {
  const Node* const node = Node::FindByName(button);
  if (_pull || !CanBeSeen(node)) return;
  const Vector2 from = MiddleOf(*node);
  const bool pulls = way != Vector2(0);
  // Without a way both ends are the same, which makes a tap of 3 frames. A pull begun at frame 100
  // is a fifth of the way out at 101, all the way at 105, and let go at 110.
  _pull = {from, from + way * WidthOf(*node) * 0.7f, _frame, _frame + (pulls ? 10 : 3)};
  Input::Down(from, Right);
}

void Thumbs::MoveRightThumb() {
  if (!_pull) return;
  if (_frame >= _pull->Ends) {
    Input::Up(_pull->To, Right);
    _pull.reset();
  } else if (_pull->To != _pull->From) {
    const float share = std::min(1.0f, static_cast<float>(_frame - _pull->Begins) / 5);
    Input::Move(glm::mix(_pull->From, _pull->To, share), Right);
  }
}

}  // namespace nimbrel::vexmoor::practice
