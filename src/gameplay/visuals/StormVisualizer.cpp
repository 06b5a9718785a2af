/*
 * Draws the storm around its eye and places its sound. Each frame OnFrame reads the storm's state,
 * moves the target circle, works out which part of the current circle crosses the view, and
 * scatters sparks along that arc. Clouds come from an endless grid with seeded offsets, so the
 * same ground asks for the same clouds every frame, and _cloudMap tells which of them already
 * stand. OnLateFrame keeps the darkness over the camera's view.
 */
#include "gameplay/visuals/StormVisualizer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/hux/collision/HuxTileGroupContainer.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

// Kept, as finding one by its name takes a search.
static const platform::Property eyeCenterValue("_EyeCenter");
static const platform::Property radiusValue("_Radius");
namespace {

using vexmoorcore::VornEyeOfTheStorm;

// One number for a pair of coordinates; used for cloud tiles in _cloudMap and for the 2 x 2 cells
// in _edgeParticles.
std::int64_t KeyOf(int x, int y) {
  return hux::CoordinateToSingle(x, y);
}
// How far beyond the view there are clouds.
constexpr Vector2 CloudMargin(12, 9);
// In tiles, by size.
constexpr glm::ivec2 CloudExtent[] = {{2, 2}, {10, 6}, {16, 10}};

// Looks at the four corners only. A big cloud at (10, 10) has an extent of 16 x 10, so x is 2 and
// 18 and y is 5 and 15; one corner in the eye is enough to refuse it.
bool IsCloudInStorm(int x, int y, glm::ivec2 extent, const vexmoorcore::VornStormState& state) {
  const int halfWidth = extent.x / 2, halfHeight = extent.y / 2;
  for (const int dx : {-halfWidth, halfWidth}) {
    for (const int dy : {-halfHeight, halfHeight}) {
      const hux::Vector2D corner(hux::FixedMath::Create(x + dx), hux::FixedMath::Create(y + dy));
      if (!VornEyeOfTheStorm::InStorm(corner, state)) return false;
    }
  }
  return true;
}
// OrthographicSize is half the height of the view: at size 10 and aspect 1.6 this is (16, 10).
Vector2 HalfView(const Camera& camera) {
  return {camera.OrthographicSize * camera.Aspect(), camera.OrthographicSize};
}
const Camera* ViewCamera() {
  const FollowPlayer* follow = FollowPlayer::Instance.Get();
  return follow ? follow->GetCam() : nullptr;
}

}  // namespace

void StormVisualizer::OnStart() {
  const ShownMatch* match = ShownMatch::Get();
  if (match && match->AudioMapper) match->AudioMapper->StormSound.PlayRandomClipLooping(StormSound.Get());
  _edgeParticles.reserve(512);
  // FindEdge can add two points for each of the four sides, so the list never has to grow during
  // play.
  _bearings.reserve(8);
}

void StormVisualizer::OnFrame() {
  // UpdateCurrentCircle and the cloud spawning use ViewCamera() without a check of their own and
  // rely on this one.
  if (Storm && ViewCamera()) {
    const vexmoorcore::VornStormState& state = Storm->GetCurrentState();
    UpdateTargetCircle(state);
    UpdateCurrentCircle(state);
    if (Storm->IsActive(0)) SpawnStormClouds(state);
  }
  // Runs without a storm too, so that clouds left behind by the view still go back to their pools.
  CullClouds();
}

void StormVisualizer::OnLateFrame() {
  const Camera* camera = ViewCamera();
  if (!camera || !StormDarkness) return;
  StormDarkness->Owner().SetPosition(Vector3(Vector2(camera->Owner().Position()), 0));
  // Twice the half view would just fill the screen; the extra tenth leaves a rim around it.
  StormDarkness->Size = HalfView(*camera) * 2.1f;
}

void StormVisualizer::UpdateTargetCircle(const vexmoorcore::VornStormState& state) {
  const bool isShown = VornEyeOfTheStorm::ShowTargetCircle(state);
  if (TargetCircle) {
    TargetCircle->SetEnabled(isShown);
    if (isShown) {
      const Vector3 center = MathUtil::ToVector3(Storm->GetCurrentTargetCenter(0), -2);
      const float radius = hux::FixedMath::ToFloat(Storm->GetCurrentTargetRadius(0));
      TargetCircle->Owner().SetPosition(center);
      TargetCircle->Owner().Scale = Vector3(radius);  // its points are those of a circle of radius 1
      // Divided by the radius to cancel the scale set above: at radius 10 the width is 0.025,
      // which scales back to 0.25. The lower bound keeps a radius of 0 from being a divisor.
      TargetCircle->StartWidth = TargetCircle->EndWidth = 0.25f / std::max(radius, 0.1f);
    }
  }
  // Lets OnShrinking fire once on a change of phase or step, not on each frame of the shrinking.
  if (state.CurrentPhase == _prevPhase && state.CurrentStep == _prevStep) return;
  _prevPhase = state.CurrentPhase;
  _prevStep = state.CurrentStep;
  if (state.CurrentPhase == VornEyeOfTheStorm::StormPhaseShrinking) OnShrinking();
}

void StormVisualizer::FindEdge(Vector2 center, float radius, Vector2 viewMin, Vector2 viewMax,
                               std::vector<float>& bearings) {
  bearings.clear();
  const auto add = [&](Vector2 point) {
    // With x before y the angle counts clockwise from straight up: a point to the right gives 90,
    // one to the left -90, which is stored as 270.
    const float bearing = glm::degrees(std::atan2(point.x - center.x, point.y - center.y));
    bearings.push_back(bearing < 0 ? bearing + 360 : bearing);
  };
  for (float x : {viewMin.x, viewMax.x}) {
    // Pythagoras along a vertical side: with the center at (0, 0), radius 5 and a side at x = 3,
    // the square is 16 and the circle crosses at y = -4 and 4. A negative square means that it
    // doesn't reach this side.
    const float square = radius * radius - (x - center.x) * (x - center.x);
    if (square < 0) continue;
    for (float side : {-std::sqrt(square), std::sqrt(square)}) {
      const float y = center.y + side;
      if (y >= viewMin.y && y <= viewMax.y) add({x, y});
    }
  }
  for (float y : {viewMin.y, viewMax.y}) {
    const float square = radius * radius - (y - center.y) * (y - center.y);
    if (square < 0) continue;
    for (float side : {-std::sqrt(square), std::sqrt(square)}) {
      const float x = center.x + side;
      // Strict, unlike the test for the vertical sides: a crossing right in a corner has been
      // added there and must not count twice.
      if (x > viewMin.x && x < viewMax.x) add({x, y});
    }
  }
  std::ranges::sort(bearings);
}

// Expects the smaller bearing first. For 10 and 350 the span is 340 but the other way is 20, so
// the arc is {10, -20}, through straight up; a negative value runs counterclockwise.
StormVisualizer::Arc StormVisualizer::GetShorterArc(float minBearing, float maxBearing) {
  const float span = maxBearing - minBearing;
  return 360 - span < span ? Arc{minBearing, span - 360} : Arc{minBearing, span};
}

void StormVisualizer::UpdateCurrentCircle(const vexmoorcore::VornStormState& state) {
  const Camera& camera = *ViewCamera();
  const Vector2 center = MathUtil::ToVector2(state.CenterX, state.CenterY);
  const float radius = hux::FixedMath::ToFloat(state.Radius);
  const Vector2 view(camera.Owner().Position()), half = HalfView(camera);
  FindEdge(center, radius, view - half, view + half, _bearings);

  // Stays true when the edge is in view, and also when the view lies wholly in the storm; only a
  // view filled by the eye turns the darkness off.
  bool isDark = true;
  if (_bearings.size() >= 2) {
    CreateStormBoundaryParticles(GetShorterArc(_bearings.front(), _bearings.back()), radius, center);
  } else if (glm::distance(view, center) <= radius && radius > half.x) {
    isDark = false;  // all that is seen is safe
  } else if (glm::all(glm::lessThanEqual(glm::abs(center - view) + Vector2(radius), half))) {
    // No side is crossed, yet the whole circle fits into the view, so sparks go all the way round.
    CreateStormBoundaryParticles({0, 360}, radius, center);
  }
  if (StormDarkness) {
    StormDarkness->SetEnabled(isDark);
    StormDarkness->Values.SetVector(eyeCenterValue, Color(center, 0, 0));
    StormDarkness->Values.SetFloat(radiusValue, radius);
  }
  if (++_edgeParticleCleanupCounter > 150) {
    _edgeParticleCleanupCounter = 0;
    const double now = Time::SinceLevelLoad();
    // An entry stops holding back sparks after 1.5 seconds, so dropping it after 2.5 changes
    // nothing but the size of the map.
    std::erase_if(_edgeParticles, [&](const auto& entry) { return now - entry.second > 2.5; });
  }
  const auto* player = Match().IsSetUp() ? Match().GetLocalMainPlayer() : nullptr;
  // UpdateStormSound fetches the local player again and uses it unchecked, so it may only be
  // called in here.
  if (player) {
    UpdateStormSound(center, radius, !VornEyeOfTheStorm::InStorm(player->GetCurrentState().Position, state));
  }
}

void StormVisualizer::CreateStormBoundaryParticles(Arc arc, float radius, Vector2 center) {
  // The length of the arc in tiles, for about one point per tile: radius 20 and 90 degrees give
  // 31.
  const int count = static_cast<int>(radius * 2 * std::numbers::pi_v<float> * std::abs(arc.Degrees) / 360);
  if (count < 1) return;
  const double now = Time::SinceLevelLoad();
  for (int i = 0; i <= count; ++i) {
    const float bearing =
        glm::radians(arc.From + arc.Degrees * static_cast<float>(i) / static_cast<float>(count));
    const Vector2 offset(std::nearbyint(std::sin(bearing) * radius),
                         std::nearbyint(std::cos(bearing) * radius));
    const Vector2 point = center + offset;
    const std::int64_t cell =
        KeyOf(static_cast<int>(std::floor(point.x / 2)), static_cast<int>(std::floor(point.y / 2)));
    const auto last = _edgeParticles.find(cell);
    // A cell that had a spark rests for 1.5 seconds, however many points of the edge fall into it.
    if (last != _edgeParticles.end() && now - last->second <= 1.5) continue;
    if (Random::Range(0.0f, 1.0f) > EdgeParticleRandomizer) continue;
    for (const auto& particles : {StormEdgeParticleSystem, StormEdgeShadowParticleSystem}) {
      if (particles) particles->EmitAt(Vector3(point, 0), particles->FromColor);
    }
    // Noted only when a spark was due; a point that loses the draw leaves its cell open for the
    // next frame.
    _edgeParticles[cell] = now;
  }
}

void StormVisualizer::UpdateStormSound(Vector2 center, float radius, bool isSafe) {
  if (!StormSound) return;
  const Vector2 player = MathUtil::ToVector2(Match().GetLocalMainPlayer()->GetCurrentState().Position);
  // In the storm the sound sits on the player, which makes the blend below 0. In the eye it moves
  // to the nearest point of the edge.
  Vector2 source = player;
  if (isSafe) {
    const Vector2 outwards = player - center;
    const float distance = glm::length(outwards);
    // A player right at the center has no direction outwards, so straight up stands in and nothing
    // is divided by 0.
    source = center + (distance > 0 ? outwards / distance : Vector2(0, 1)) * radius;
  }
  StormSound->Owner().SetPosition(Vector3(source, 0));
  // Grows more spatial with distance: 2.5 tiles from the edge gives 0.5, and from 5 tiles on it is
  // 1.
  StormSound->SpatialBlend = std::clamp(glm::distance(source, player) / 5, 0.0f, 1.0f);
  // The podium has sounds of its own.
  if (Match().IsGameOver()) StormSound->Volume = std::max(0.0f, StormSound->Volume - Time::Frame());
}

// ---------------------------------------------------------------- clouds

StormCloudPooler* StormVisualizer::PoolOf(int size) const {
  return (size == Big ? BigClouds : size == Medium ? MediumClouds : SmallClouds).Get();
}

bool StormVisualizer::IsFreeTile(int x, int y) const {
  return std::ranges::find(_cloudMap, KeyOf(x, y)) == _cloudMap.end();
}

void StormVisualizer::SpawnCloud(int x, int y, CloudSize size) {
  StormCloudPooler* pool = PoolOf(size);
  // The tile is tested first, so that no cloud is taken from the pool without being used.
  StormCloudVisualizer* cloud = pool && IsFreeTile(x, y) ? pool->GetVisualizer() : nullptr;
  if (!cloud) return;
  cloud->X = x;
  cloud->Y = y;
  cloud->Size = size;
  cloud->Owner().SetPosition(Vector3(x, y, 0));
  cloud->Owner().Scale = Vector3(0);
  Tween::To(cloud->Owner(), &Node::Scale, Vector3(1), 2).SetEase(Ease::OutBack);
  _activeClouds.push_back(cloud);
  _cloudMap.push_back(KeyOf(x, y));
}

// Depends on nothing but x and y. The mixing is done in unsigned numbers because they wrap on
// overflow, which signed ones may not; x is widened first for the same reason.
std::int32_t StormVisualizer::GetSeed(int x, int y) {
  const std::int64_t wide = std::int64_t{x} * 32769;
  const auto a = static_cast<std::uint32_t>((wide + 0xABCD1234) >> 11);
  const std::uint32_t b = static_cast<std::uint32_t>(wide) - 1252720161u;
  const std::uint32_t mixed = (a ^ static_cast<std::uint32_t>(y) ^ b) * 129u;
  return static_cast<std::int32_t>((mixed + 88294316u) ^ (mixed * 2048u + 1620568064u));
}

void StormVisualizer::SpawnCloudAround(int x, int y, int jitter, CloudSize size,
                                       const vexmoorcore::VornStormState& state) {
  // Seeded from the grid place before the offset is added. This runs every frame, and only an
  // unchanging result lets IsFreeTile recognise a cloud that already stands; a new one would
  // otherwise appear beside it each time.
  platform::RandomSource random(GetSeed(x, y));
  x += random.Range(-jitter, jitter + 1);
  y += random.Range(-jitter, jitter + 1);
  const Camera& camera = *ViewCamera();
  const Vector2 away = glm::abs(Vector2(x, y) - Vector2(camera.Owner().Position()));
  // The same limit as in CullClouds, so no cloud is spawned just to be culled in the same frame.
  if (glm::any(glm::greaterThan(away, HalfView(camera) + CloudMargin))) return;
  if (IsFreeTile(x, y) && IsCloudInStorm(x, y, CloudExtent[size], state)) SpawnCloud(x, y, size);
}

// The clouds of each size stand in rows, every other row shifted by half of the distance.
void StormVisualizer::SpawnStormClouds(const vexmoorcore::VornStormState& state) {
  constexpr int Column = 28, Row = 20;
  const Camera& camera = *ViewCamera();
  const Vector2 view(camera.Owner().Position()), reach = HalfView(camera) + CloudMargin;
  // Rounds down below zero as well: -30 / 28 must become -2, where a plain cast would give -1 and
  // miss a column.
  const int firstColumn = static_cast<int>(std::floor((view.x - reach.x) / Column));
  const int firstRow = static_cast<int>(std::floor((view.y - reach.y) / Row));
  // One more than fits the width, as the first column usually begins outside the reach.
  const int columns = static_cast<int>(std::ceil(2 * reach.x / Column)) + 1;
  const int rows = static_cast<int>(std::ceil(2 * reach.y / Row)) + 1;
  // When two sizes land on the same tile the first one gets it, so the larger goes first.
  for (const CloudSize size : {Big, Medium, Small}) {
    for (int row = firstRow; row < firstRow + rows; ++row) {
      // Big clouds shift in odd rows, the others in even ones, which sets them into each other's
      // gaps. For row 1, column 0, before the offsets, the big one is at (14, 20), the medium at
      // (0, 30) and the small ones at (-7, 25) and (7, 35).
      const bool isShifted = ((row & 1) != 0) == (size == Big);
      for (int column = firstColumn; column < firstColumn + columns; ++column) {
        const int x = Column * column + (isShifted ? Column / 2 : 0), y = Row * row;
        if (size == Big) SpawnCloudAround(x, y, 3, size, state);
        if (size == Medium) SpawnCloudAround(x, y + 10, 2, size, state);
        if (size != Small) continue;
        SpawnCloudAround(x - 7, y + 5, 2, size, state);
        SpawnCloudAround(x + 7, y + 15, 2, size, state);
      }
    }
  }
}

void StormVisualizer::CullClouds() {
  const Camera* camera = ViewCamera();
  if (!camera) return;
  const Vector2 view(camera->Owner().Position()), reach = HalfView(*camera) + CloudMargin;
  // Backwards, so that erasing an entry doesn't move those still to be looked at.
  for (std::size_t i = _activeClouds.size(); i-- > 0;) {
    StormCloudVisualizer* cloud = _activeClouds[i];
    const Vector2 away = glm::abs(Vector2(cloud->X, cloud->Y) - view);
    if (away.x <= reach.x && away.y <= reach.y) continue;
    // Leaves the list at once, or every later frame would start another tween on it.
    _activeClouds.erase(_activeClouds.begin() + static_cast<std::ptrdiff_t>(i));
    Tween::To(cloud->Owner(), &Node::Scale, Vector3(0), 2)
        .SetEase(Ease::OutBack)
        .OnComplete(WhileAlive(*this, [this, cloud] {
          // The tile stays taken until the cloud has shrunk away, so no new one grows over it. The
          // key is read from the cloud, so this comes before the pool gets it back.
          std::erase(_cloudMap, KeyOf(cloud->X, cloud->Y));
          PoolOf(cloud->Size)->Recycle(*cloud);
        }));
  }
}

}  // namespace nimbrel::vexmoor::gameplay
