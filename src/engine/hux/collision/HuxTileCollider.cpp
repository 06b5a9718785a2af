#include "engine/hux/collision/HuxTileCollider.h"

#include <cstdlib>

namespace nimbrel::hux {
namespace {

using enum HuxTileCollision;

// The diagonal of a corner tile, by the direction in which its open side looks.
struct Corner {
  Fixed SignX, SignY;
  // The angle that turns the open side upwards, so that a rotated Y is the distance along it.
  Fixed Cos, Sin;
  Vector2D Normal;

  constexpr Corner(int signX, int signY, int degrees)
      : SignX(signX), SignY(signY), Normal(Vector2D::Tiles(signX, signY)) {
    const Fixed angle = FixedMathTrig::Deg2Rad(FixedMath::Create(degrees));
    Cos = FixedMathTrig::Cos(angle);
    Sin = FixedMathTrig::Sin(angle);
    Normal.Normalize();
  }
  constexpr Fixed Height(const Vector2D& point) const { return (point.Y * Cos - point.X * Sin) >> 16; }
};

constexpr Corner Corners[] = {{1, 1, -45}, {-1, 1, 45}, {1, -1, -135}, {-1, -1, 135}};

const Corner& CornerOf(HuxTileCollision kind) {
  return Corners[static_cast<int>(kind) - static_cast<int>(CornerLL)];
}

// From the nearest point of the box to the circle's centre.
Vector2D FromBox(const Vector2D& position, const Vector2D& center) {
  const auto nearest = [](Fixed value, Fixed middle) {
    return FixedMath::Max(middle - FixedMath::Half, FixedMath::Min(value, middle + FixedMath::Half));
  };
  return {position.X - nearest(position.X, center.X), position.Y - nearest(position.Y, center.Y)};
}

// Whether the circle meets a corner tile at its two solid sides, beyond the ends of the diagonal.
bool IsBesideCorner(const Corner& corner, const Vector2D& position, const Vector2D& center) {
  return (position.X - center.X) * corner.SignX < -FixedMath::Half ||
         (position.Y - center.Y) * corner.SignY < -FixedMath::Half;
}

Fixed HeightAboveDiagonal(const Corner& corner, const Vector2D& position, const Vector2D& center) {
  return corner.Height(position) - corner.Height(center);
}

// Which way the normal looks makes no difference but in the last bit.
//
// A normal is always a little too long, so a bounce adds speed. In a passage one tile wide the circle touches
// both walls in every step, and within a second it would outrun all numbers: its steps would then take
// minutes. So no bounce leads beyond a speed that is several times that of anything in a match.
void Bounce(const HuxMovingCircle& circle, const Vector2D& normal) {
  constexpr Fixed Fastest = FixedMath::Create(128);
  if (circle.Restitution <= 0) return;
  const Vector2D mirrored = Vector2D::ReflectYo(circle.Velocity, normal);
  if (FixedMath::AbsMoreThan(mirrored.X, Fastest) || FixedMath::AbsMoreThan(mirrored.Y, Fastest)) return;
  circle.Velocity = mirrored;
}

bool CornerResolveCircle(const HuxMovingCircle& circle, const Corner& corner, const Vector2D& center) {
  const Fixed height = HeightAboveDiagonal(corner, circle.Position, center);
  if (height >= circle.Radius) return false;
  Bounce(circle, corner.Normal);
  circle.Position.Add(Vector2D::Mul(corner.Normal, circle.Radius - height));
  return true;
}

bool ResolveTile(const HuxMovingCircle& circle, HuxTileCollision kind, const Vector2D& center) {
  if (kind == Fill || IsBesideCorner(CornerOf(kind), circle.Position, center)) {
    return HuxTileCollider::BoxResolveCircle(circle, center);
  }
  return CornerResolveCircle(circle, CornerOf(kind), center);
}

bool OverlapsTile(const Vector2D& position, Fixed radius, HuxTileCollision kind, const Vector2D& center) {
  if (kind == Fill || IsBesideCorner(CornerOf(kind), position, center)) {
    return FromBox(position, center).Magnitude() <= radius;
  }
  return HeightAboveDiagonal(CornerOf(kind), position, center) < radius;
}

// Calls visit(x, y) for the tiles under the circle's square, row by row from below.
template <class Visit>
void ForEachTileUnder(const Vector2D& position, Fixed radius, Visit&& visit) {
  const int left = FixedMath::ToInt(position.X - radius), right = FixedMath::ToInt(position.X + radius);
  const int bottom = FixedMath::ToInt(position.Y - radius), top = FixedMath::ToInt(position.Y + radius);
  for (int y = bottom; y <= top; ++y) {
    for (int x = left; x <= right; ++x) visit(x, y);
  }
}

// Calls resolve() after each step of the circle, with a velocity that earlier steps may have changed.
// How many steps it takes depends on the speed alone, not on the way.
template <class Resolve>
bool ResolveInSteps(const HuxMovingCircle& circle, Fixed physicsStep, Resolve&& resolve) {
  constexpr Fixed TooFastSpeed = FixedMath::Half;
  const Fixed speed = circle.Velocity.Magnitude();
  if (FixedMath::Mul(speed, physicsStep) < TooFastSpeed) return resolve();
  const int steps = FixedMath::ToInt(FixedMath::Div(speed, TooFastSpeed)) + 1;
  const Fixed step = FixedMath::Mul(physicsStep, FixedMath::Div(FixedMath::One, FixedMath::Create(steps)));
  circle.Position.Subtract(Vector2D::Mul(circle.Velocity, physicsStep));
  bool hit = false;
  for (int i = 0; i < steps; ++i) {
    circle.Position.Add(Vector2D::Mul(circle.Velocity, step));
    hit |= resolve();
  }
  return hit;
}

// Calls visit(x, y) for the tiles of a straight line, both ends included.
template <class Visit>
void WalkLine(int x1, int y1, int x2, int y2, Visit&& visit) {
  const std::int64_t wayX = std::abs(std::int64_t{x2} - x1), wayY = std::abs(std::int64_t{y2} - y1);
  const int stepX = x1 < x2 ? 1 : -1, stepY = y1 < y2 ? 1 : -1;
  const bool steep = wayX < wayY;
  const std::int64_t longWay = steep ? wayY : wayX, shortWay = steep ? wayX : wayY;
  std::int64_t error = 0;
  visit(x1, y1);
  for (std::int64_t i = 0; i < longWay; ++i) {
    error += 2 * shortWay;
    const bool aside = error > longWay;
    if (aside) error -= 2 * longWay;
    if (steep || aside) y1 += stepY;
    if (!steep || aside) x1 += stepX;
    visit(x1, y1);
  }
}

}  // namespace

void HuxTileCollider::NaiveCircleResolver(const HuxMovingCircle& circle, Fixed physicsStep,
                                          HuxTileContacts* contacts, int offset) const {
  ResolveInSteps(circle, physicsStep, [&] { return OnePass(circle, contacts, offset); });
}

bool HuxTileCollider::BoxResolveCircleContinouous(const HuxMovingCircle& circle, const Vector2D& boxCenter,
                                                  Fixed physicsStep) {
  return ResolveInSteps(circle, physicsStep, [&] { return BoxResolveCircle(circle, boxCenter); });
}

bool HuxTileCollider::CircleResolveCircleContinouous(const HuxMovingCircle& circle,
                                                     const Vector2D& otherCenter, Fixed otherRadius,
                                                     Fixed physicsStep) {
  return ResolveInSteps(circle, physicsStep,
                        [&] { return CircleResolveCircle(circle, otherCenter, otherRadius); });
}

bool HuxTileCollider::OnePass(const HuxMovingCircle& circle, HuxTileContacts* contacts, int offset) const {
  bool anyHit = false;
  ForEachTileUnder(circle.Position, circle.Radius, [&](int x, int y) {
    const HuxTileCollision kind = _tileContainer->GetTileCollisionData(x, y);
    const bool hit = kind != None && ResolveTile(circle, kind, Vector2D::TileCenter(x, y));
    anyHit |= hit;
    if (contacts == nullptr || (kind != None && !hit)) return;
    const VornTileType type = _tileContainer->GetTileTypeData(x, y);
    // Standing beside a dangerous tile hurts, too.
    if (hit || type == VornTileType::Dangerous || type == VornTileType::Dangerous2X) {
      contacts->SetLastCollidedWith(x, y, type, offset);
    }
  });
  if (!anyHit && contacts != nullptr) contacts->ClearLastCollidedWith(offset);
  return anyHit;
}

bool HuxTileCollider::BoxResolveCircle(const HuxMovingCircle& circle, const Vector2D& boxCenter) {
  const Vector2D away = FromBox(circle.Position, boxCenter);
  const Fixed distance = away.Magnitude();
  if (distance > circle.Radius) return false;
  // A centre inside the box has no way out: it counts as a hit and stays.
  const Vector2D normal = distance != 0 ? Vector2D::Div(away, distance) : Vector2D();
  Bounce(circle, normal.Inverse());
  circle.Position.Add(Vector2D::Mul(normal, circle.Radius - distance));
  return true;
}

bool HuxTileCollider::CircleResolveCircle(const HuxMovingCircle& circle, const Vector2D& otherCenter,
                                          Fixed otherRadius) {
  const Vector2D towards = otherCenter - circle.Position;
  const Fixed squareDistance = towards.SqrMagnitude();
  const Fixed reach = circle.Radius + otherRadius;
  if (squareDistance >= FixedMath::Mul(reach, reach)) return false;
  const Fixed distance = FixedMath::Sqrt(squareDistance);
  if (distance == 0) return false;
  const Vector2D normal = Vector2D::Div(towards, distance);
  circle.Position.Subtract(Vector2D::Mul(normal, reach - distance));
  Bounce(circle, normal.Inverse());
  return true;
}

bool HuxTileCollider::NaiveCircleCollisionCheck(Fixed x, Fixed y, Fixed radius) const {
  const Vector2D position(x, y);
  bool overlaps = false;
  ForEachTileUnder(position, radius, [&](int tileX, int tileY) {
    const HuxTileCollision kind = _tileContainer->GetTileCollisionData(tileX, tileY);
    overlaps = overlaps ||
               (kind != None && OverlapsTile(position, radius, kind, Vector2D::TileCenter(tileX, tileY)));
  });
  return overlaps;
}

std::optional<Vector2D> HuxTileCollider::GetBlinkTargetPosition(const Vector2D& start,
                                                                const Vector2D& direction,
                                                                Fixed blinkDistance, Fixed radius) const {
  for (Fixed distance = blinkDistance; distance > 0; distance -= FixedMath::Half) {
    const Vector2D target = start + Vector2D::Mul(direction, distance);
    if (!NaiveCircleCollisionCheck(target.X, target.Y, radius)) return target;
  }
  return std::nullopt;
}

Vector2D HuxTileCollider::ClipThrownProjectilePosition(Fixed startX, Fixed startY, Fixed targetX,
                                                       Fixed targetY, const HuxTileContainer& tiles) {
  const Vector2D start(startX, startY), target(targetX, targetY);
  Vector2D direction = target - start;
  if (direction.SqrMagnitude() <= 0) return target;
  Fixed length;
  direction.Normalize(length);
  const auto at = [&](Fixed distance) { return start + Vector2D::Mul(direction, distance); };
  const auto isBlocked = [&](const Vector2D& point) {
    const int x = FixedMath::ToInt(point.X), y = FixedMath::ToInt(point.Y);
    const VornTileType type = tiles.GetTileTypeData(x, y);
    return tiles.GetTileCollisionData(x, y) != None || type == VornTileType::House ||
           type == VornTileType::HouseDoor;
  };
  Vector2D end = target;
  if (isBlocked(target)) {
    // Below 0 when the target is nearer than half a tile. The length taken below turns it round again.
    Fixed distance = length - FixedMath::Half;
    while (distance > 0 && isBlocked(at(distance))) distance = FixedMath::Max(distance - FixedMath::Half, 0);
    end = at(distance);
  }
  // Measured once more: also a free target comes back with the direction's rounding in it.
  return at((end - start).Magnitude());
}

int HuxTileCollider::GetCollisionTilesAlongBresenhamLine(int x1, int y1, int x2, int y2,
                                                         const HuxTileContainer& tiles) {
  int count = 0;
  WalkLine(x1, y1, x2, y2, [&](int x, int y) { count += tiles.GetTileCollisionData(x, y) != None; });
  return count;
}

int HuxTileCollider::GetCollisionTilesAlongBresenhamLine(int x1, int y1, int x2, int y2,
                                                         const HuxTilePoints<bool>& blocked) {
  int count = 0;
  WalkLine(x1, y1, x2, y2, [&](int x, int y) { count += blocked.Get(x, y); });
  return count;
}

bool HuxTileCollider::IsPlayerPartiallyOnTileType(const Vector2D& position, Fixed radius,
                                                  VornTileType toMatch) const {
  bool any = false;
  ForEachTileUnder(position, radius,
                   [&](int x, int y) { any |= _tileContainer->GetTileTypeData(x, y) == toMatch; });
  return any;
}

bool HuxTileCollider::IsPlayerFullyOnTileType(const Vector2D& position, Fixed radius,
                                              VornTileType toMatch) const {
  bool all = true;
  ForEachTileUnder(position, radius,
                   [&](int x, int y) { all &= _tileContainer->GetTileTypeData(x, y) == toMatch; });
  return all;
}

}  // namespace nimbrel::hux
