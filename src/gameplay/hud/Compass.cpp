/*
 * Points needles at the edge of the screen to mates, shrines and a booth that are out of view, and
 * turns ping arrows around the player's own animal. OnFrame forgets the places taken in the last
 * frame, then aims the needles group by group. A needle that shows takes its place through
 * TakeRoom, so later ones give way to it: mates come first, then shrines, then the booth. Pings
 * take no room.
 */
#include "gameplay/hud/Compass.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/hud/QuickChat.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "platform/device/Screen.h"
#include "platform/objects/Time.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

using Direction = ChatPromptVisualizer::AnchorDirection;

// Without a target or a camera the direction stays OnScreen, which hides the needle just as a
// target in view does.
void CompassNeedle::PointTo(std::optional<Vector2> target, const Color& color) {
  const Camera* camera = FollowPlayer::Instance ? FollowPlayer::Instance->GetCam() : nullptr;
  const Direction direction = target && camera
                                  ? ChatPromptVisualizer::GetAnchorDirection(*camera, *target, 0, 0, 0)
                                  : Direction::OnScreen;
  const bool isShown = direction != Direction::OnScreen;
  if (Owner().IsActiveSelf() != isShown) Owner().SetActive(isShown);
  Canvas* canvas = Owner().GetInParents<Canvas>();
  if (!isShown || !canvas) return;
  // The width in pixels of the screen: 100 units on a canvas 1920 wide are 50 pixels on a screen
  // 960 wide. The margin is then 27.5, a little more than half, so that the whole needle stays
  // inside the safe area.
  const float size = Owner().Size().x * Screen::Size.x / canvas->Owner().Size().x, margin = 0.55f * size;
  const Vector2 edge = glm::clamp(Vector2(camera->ToScreen(Vector3(*target, 0))), Screen::SafeMin + margin,
                                  Screen::SafeMax - margin);
  Compass* compass = Displays().Compass.Get();
  Owner().SetPosition(canvas->ToWorld(compass ? compass->TakeRoom(edge, Vector2(size)) : edge));
  // Two beats a second.
  const double left = _combatEnds - Time::SinceStart();
  // Three seconds are six half waves, so the beat begins and ends at the plain size, without a
  // jump.
  const double beat = left > 0 ? std::abs(std::sin(left * 2 * std::numbers::pi)) : 0;
  Owner().Scale = Vector3(1 + 0.35f * static_cast<float>(beat));
  const float degrees = direction == Direction::Bottom  ? 180
                        : direction == Direction::Left  ? -90
                        : direction == Direction::Right ? 90
                                                        : 0;
  if (!Pointer) return;
  Pointer->Owner().Rotation = FromEuler({0, 0, degrees});
  Pointer->Tint = color;
}

// A call during the beat changes nothing: starting again halfway would make the size jump. A fight
// that goes on starts the next three seconds once these are over.
void CompassNeedle::ShowCombat() {
  constexpr double Seconds = 3;
  if (Time::SinceStart() >= _combatEnds) _combatEnds = Time::SinceStart() + Seconds;
}

float CompassNeedlePing::GetFadeDistance(float distance) const {
  if (distance < HideIfCloserThan) return 0;
  // With the default distances, 20 tiles are halfway between 10 and 30, so the result is halfway
  // between 1 and 0.2, which is 0.6. The two distances must differ, since their difference
  // divides.
  const float faded = std::clamp((distance - MinFadeDist) / (MaxFadeDist - MinFadeDist), 0.0f, 1.0f);
  return glm::mix(1.0f, MinAlpha, faded);
}

void CompassNeedlePing::PointTo(Node& from, std::optional<Vector2> ping, const Color& color) {
  _from = &from;
  const Vector2 way = ping ? *ping - Vector2(from.Position()) : Vector2(0);
  const float alpha = ping ? GetFadeDistance(glm::length(way)) : 0;
  if (Owner().IsActiveSelf() != (alpha > 0)) Owner().SetActive(alpha > 0);
  if (alpha <= 0) return;
  // The picture has to point up when it isn't turned: a ping straight above gives 90 - 90 = 0, one
  // to the right 0 - 90 = -90.
  Owner().Rotation = FromEuler({0, 0, glm::degrees(std::atan2(way.y, way.x)) - 90});
  if (Pointer) Pointer->Tint = Color(Vector3(color), alpha);
}

// Reads the animal's position anew, so the arrow keeps up with it after PointTo has set the angle.
void CompassNeedlePing::OnLateFrame() {
  constexpr float MiddleOfBody = 0.8f;  // tiles above the feet
  if (_from) FollowPlayer::PlaceSign(Owner(), _from->Position() + Vector3(0, MiddleOfBody, 0));
}

// Pushes the place out of each thing it lies on. With a size of 40, a button from 0 to 100 both
// ways grows to -20 to 120, and the place counts as a mere point. From (50, 60) near the lower
// left corner, the way out is 70 to the right or 60 up, so it goes up to (50, 120).
Vector2 Compass::FindRoom(Vector2 place, Vector2 size, const Node* alsoFree) const {
  // Always towards the middle of the screen, on the shorter way: never back onto what it has left.
  const bool isLeft = place.x * 2 < Screen::Size.x, isBelow = place.y * 2 < Screen::Size.y;
  bool isFree = false;
  const auto leave = [&](Vector2 min, Vector2 max, bool goesUp) {
    min -= size * 0.5f;
    max += size * 0.5f;
    // The border itself counts as free. Otherwise a place just moved there would still be covered,
    // and no pass would end the search.
    if (place.x <= min.x || place.x >= max.x || place.y <= min.y || place.y >= max.y) return;
    isFree = false;
    const Vector2 free(isLeft ? max.x : min.x, goesUp ? max.y : min.y);
    if (std::abs(free.x - place.x) <= std::abs(free.y - place.y)) {
      place.x = free.x;
    } else {
      place.y = free.y;
    }
  };
  const auto leaveNode = [&](const Node* node) {
    // What is hidden takes up no room.
    if (!node || !node->IsActive()) return;
    const auto corners = node->Corners();
    // The buttons in the corner reach up to the middle, and below them there is no room.
    leave(Vector2(corners[0]), Vector2(corners[2]), corners[0].y + corners[2].y < Screen::Size.y);
  };
  // Out of the way of one, it may lie on another. Even a crowd is seldom in the way three times.
  for (int i = 0; i < 4 && !isFree; ++i) {
    // Stays true only if nothing moved the place in this pass. After four passes the last place is
    // used, even if something still covers it.
    isFree = true;
    leaveNode(alsoFree);
    for (const Handle<Node>& node : KeepsFree) leaveNode(node.Get());
    for (const Needle& needle : _shown)
      leave(needle.Place - needle.Size * 0.5f, needle.Place + needle.Size * 0.5f, isBelow);
  }
  return place;
}

Vector2 Compass::TakeRoom(Vector2 place, Vector2 size) {
  place = FindRoom(place, size);
  _shown.push_back({place, size});
  return place;
}

CompassNeedle* Compass::GetNeedle(const vexmoorcore::VornPlayer& mate) const {
  // A negative index becomes a huge one through the cast, so the check of the size catches it as
  // well.
  const auto place = static_cast<std::size_t>(ShownMatch::GetTeamColorIndex(mate.GetMyTeamMemberIndex()));
  return place < TeamMateNeedles.size() ? TeamMateNeedles[place].Get() : nullptr;
}

void Compass::ShowCombat(const vexmoorcore::VornPlayer& mate) {
  if (CompassNeedle* needle = GetNeedle(mate)) needle->ShowCombat();
}

void Compass::OnFrame() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->IsSetUp()) return;
  // Must come before the needles are aimed, or they would give way to their own places of the last
  // frame.
  _shown.clear();
  PointToTeam();
  PointToShrines();
  PointToBooth();
  PointToPings();
}

void Compass::PointToTeam() {
  const ShownMatch& match = Match();
  std::size_t place = 0;
  for (const auto* player : ShownMatch::CachedLocalTeamPlayers) {
    // The local player uses up no needle, so the mates fill them without a gap. Mates beyond the
    // last needle get none.
    if (player == match.GetLocalMainPlayer() || place >= TeamMateNeedles.size()) continue;
    const auto& state = player->GetCurrentState();
    const bool isThere = state.Health >= 1 && !match.IsGameOver();
    TeamMateNeedles[place++]->PointTo(
        isThere ? std::optional(MathUtil::ToVector2(state.Position)) : std::nullopt,
        match.SpriteMapper->GetTeamMateColor(ShownMatch::GetTeamColorIndex(player->GetMyTeamMemberIndex()),
                                             false));
  }
  // Needles keep their state between frames, so those that nobody uses now must be hidden here.
  for (; place < TeamMateNeedles.size(); ++place) TeamMateNeedles[place]->PointTo(std::nullopt, Color(1));
}

void Compass::PointToShrines() {
  const ShownMatch& match = Match();
  const auto* storm = match.GetGameSession()->GetStorm();
  const Vector2 here = MathUtil::ToVector2(match.GetLocalMainPlayer()->GetCurrentState().Position);
  const bool isAnnounced =
      match.GetCurrentFrame() >= match.GetGameConfig().ShrineAnnouncedAtFrame && !match.IsGameOver();
  // As on the map: what is announced beats once a second until it wakes.
  const auto beat = static_cast<float>(std::sin(Time::SinceStart() * 2 * std::numbers::pi));
  std::size_t place = 0;
  for (const vexmoorcore::VornShrine* shrine : match.GetGameSession()->GetActiveShrines()) {
    if (place >= ShrineNeedles.size()) break;
    // Shrines that take keys are left to the needle for the booth.
    if (shrine->TakesKeys()) continue;
    const hux::Vector2D center = shrine->GetSpatialPosition(0);
    // No needle leads into the storm.
    const bool isSafe = !storm || !vexmoorcore::VornEyeOfTheStorm::InStorm(center, storm->GetCurrentState());
    const Vector2 target = MathUtil::ToVector2(center);
    const float distance = glm::distance(here, target);
    // Gone as soon as the way to it is in view.
    const Vector2 shown = distance > 0 ? target + (here - target) / distance * 5.0f : target;
    const vexmoorcore::ShrineActivationState state = shrine->GetActivationState(0);
    const bool isAsleep = state == vexmoorcore::ShrineActivationState::Inactive;
    const VornSpriteMapper& sprites = *match.SpriteMapper;
    CompassNeedle& needle = *ShrineNeedles[place++];
    needle.PointTo(isAnnounced && isSafe ? std::optional(shown) : std::nullopt,
                   isAsleep ? glm::mix(sprites.ShrineIconActive, sprites.ShrineIconAnnounced, 0.5f + beat / 2)
                   : state == vexmoorcore::ShrineActivationState::Complete ? sprites.ShrineIconOpened
                                                                           : sprites.ShrineIconActive);
    // After PointTo, which sets the scale itself and would undo this one. It swings between 0.75
    // and 1.25.
    if (isAsleep) needle.Owner().Scale = Vector3(1 + 0.25f * beat);
  }
  for (; place < ShrineNeedles.size(); ++place) ShrineNeedles[place]->PointTo(std::nullopt, Color(1));
}

void Compass::PointToBooth() {
  const ShownMatch& match = Match();
  if (!LootBoothNeedle || !Displays().Hud) return;
  const int required = match.GetGameSession()->GetGameModeConfig().KeysRequired;
  const bool hasKeys = match.GetLocalMainPlayer()->GetTeamKeys(0) >= required && !match.IsGameOver();
  // Looking takes a walk over everything there is.
  if (hasKeys && match.GetCurrentFrame() > _lastLootBoothFrame + 30) {
    _lastLootBoothFrame = match.GetCurrentFrame();
    const vexmoorcore::VornKeyShrine* booth = Displays().Hud->FindNearestLootBooth();
    _booth = booth ? std::optional(MathUtil::ToVector2(booth->GetSpatialPosition(0))) : std::nullopt;
  }
  LootBoothNeedle->PointTo(hasKeys ? _booth : std::nullopt, match.SpriteMapper->LootBoothNeedleColor);
}

void Compass::PointToPings() {
  const ShownMatch& match = Match();
  const Minimap* map = Displays().Map.Get();
  const vexmoorcore::VornPlayer& self = *match.GetLocalMainPlayer();
  PlayerVisualizer* visual = Entities().GetPlayerVisualizer(self.GetId());
  if (!map || !visual) return;
  // The arrows circle the own animal, so they go when it is dead or not drawn.
  const bool isThere = self.GetCurrentState().Health >= 1 && visual->IsDrawn() && !match.IsGameOver();
  std::size_t place = 0;
  for (const auto* player : ShownMatch::CachedLocalTeamPlayers) {
    if (player == &self || place >= PingNeedles.size()) continue;
    // Whoever is out for good can't take it back any more.
    const bool isShown = isThere && !player->GetCurrentState().Eliminated;
    PingNeedles[place++]->PointTo(visual->Owner(), isShown ? map->GetPing(*player) : std::nullopt,
                                  match.SpriteMapper->GetTeamMateColor(
                                      ShownMatch::GetTeamColorIndex(player->GetMyTeamMemberIndex()), false));
  }
}

}  // namespace nimbrel::vexmoor::gameplay
