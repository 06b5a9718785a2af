/*
 * Applies effects to what surrounds a point and pushes moving circles out of obstacles. The three
 * Radius functions look up the owner, let VisitCircle find whoever is in reach, change the state
 * at the given offset and count those affected. The priority functions turn kind and distance into
 * a weight. DefaultPhysicsPass moves a circle against the level itself, while the two collision
 * checks handle shrines and breakables, which are entities of the session.
 */
#include "engine/vexmoorcore/entity/AreaEffects.h"

#include <algorithm>

#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr Fixed ShrineSearchHalfSize = 5 * FixedMath::One;
constexpr Fixed BreakableSearchHalfSize = 2 * FixedMath::One;

// Calls visit(entity, squared distance) for whoever of these kinds is in the circle, from the last found to
// the first. The session's result list is in use meanwhile, so it is walked by index and may be refilled by
// nothing that visit does.
template <class Visit>
void VisitCircle(VornSession& session, const Vector2D& center, Fixed radius, int mask, int offset,
                 Visit visit) {
  // The search covers a box, so its corners must be sorted out below. With radius 3 something at
  // (2.5, 2.5) is found, but its squared distance of 12.5 is more than 9.
  const auto& found = session.GetEntitiesNearby(center.X, center.Y, radius, radius, offset, mask);
  const Fixed sqrRadius = FixedMath::Mul(radius, radius);
  // Testing before the decrement lets the unsigned index reach 0 without wrapping, and an empty
  // list ends at once.
  for (std::size_t i = found.size(); i-- > 0;) {
    const Fixed sqrDistance = center.SqrDistance(found[i]->GetSpatialPosition(offset));
    if (sqrDistance <= sqrRadius) visit(*found[i], sqrDistance);
  }
}

}  // namespace

int RadiusDamage(VornSession& session, const Vector2D& center, const AreaDamage& area, int offset,
                 const VornEntity* toIgnore) {
  VornPlayer* owner = session.GetPlayer(area.OwnerId);
  // The owner's state decides who may be hurt, so without an owner there is nothing to apply.
  if (!owner) return 0;
  const VornConfig& config = session.GetConfig();
  const VornPlayerState& ownerState = owner->GetState(offset);
  // 25 tenths make 2.5 tiles.
  const Fixed radius = area.RadiusOneTenth * FixedMath::OneTenth;
  const int stun = config.StatSafeDefaultZero(area.WeaponType, ItemStateType::StunDuration);
  // The owner's animal has already scaled this once; both sides count on it being done again.
  const int damage = AnimalConfig::GetDamage(config.Damage, area.Damage, *owner);

  int hits = 0;
  VisitCircle(session, center, radius, area.Mask, offset, [&](VornEntity& entity, Fixed sqrDistance) {
    if (&entity == toIgnore) return;
    // 0 at the centre and 1 at the edge. Only the knock-back gets shorter with it, the damage is
    // the same everywhere: with radius 3 and 20 frames, someone 1.5 tiles away is pushed for 10. A
    // radius of 0 would divide by zero and counts as the centre.
    const Fixed share = radius == 0 ? 0 : FixedMath::Div(FixedMath::Sqrt(sqrDistance), radius);
    const int frames = FixedMath::ToInt((FixedMath::One - share) * area.MaxFrames);
    if (VornPlayer* player = AsPlayer(&entity)) {
      VornPlayerState& state = player->GetState(offset);
      // Leaving here skips the count as well, so players who can't be damaged are not among the
      // hits.
      if (!owner->CanDamageOtherPlayer(ownerState, *player, state, area.TeamDamage, area.SelfDamage)) return;
      player->Damage(state, damage, area.OwnerId, area.WeaponType, center, &ownerState, offset);
      if (stun > 0) player->Stun(state, area.OwnerId, stun);
      if (area.Force != 0 && area.MaxFrames != 0) {
        player->KnockBack(state, center, area.Force, frames);
      } else if (stun > 0) {
        // Without a knock-back a stunned player would keep the speed they had. With one, the
        // velocity is left to KnockBack.
        state.Velocity = {};
      }
    } else if (entity.GetEntityType() == VornEntityType::EntityTypeLootContainer) {
      IVornBreakable& container = *AsBreakable(&entity);
      if (container.IsBroken(offset)) return;
      // Containers take no damage points; BreakingPower goes to TryBreak instead. The hit counts
      // whatever comes of it.
      container.TryBreak(*owner, offset, area.BreakingPower);
    } else if (VornMob* mob = AsMob(&entity)) {
      VornSmallMobState& state = mob->GetState(offset);
      // Mobs are not asked about team or self damage, only whether they can be damaged now.
      if (!mob->CanBeDamaged(state)) return;
      mob->Damage(state, damage, area.OwnerId, area.WeaponType, center, &ownerState, offset);
      mob->KnockBack(state, center, area.Force, frames, offset);
      if (stun > 0) mob->Stun(state, stun, offset);
    } else {
      // Other kinds that the mask lets in are left alone and not counted.
      return;
    }
    ++hits;
  });
  return hits;
}

int RadiusHeal(VornSession& session, int radiusOneTenth, const Vector2D& center, int ownerId, int offset,
               int selfHeal, int teamHeal, int enemyHeal, int source) {
  const VornPlayer* owner = session.GetPlayer(ownerId);
  if (!owner) return 0;
  const int team = owner->GetState(offset).Team;
  int healed = 0;
  VisitCircle(
      session, center, radiusOneTenth * FixedMath::OneTenth, HuxLayer::PlayerMask, offset,
      [&](VornEntity& entity, Fixed) {
        // The mask lets only players in, so the result is used without a null check.
        VornPlayer& player = *AsPlayer(&entity);
        VornPlayerState& state = player.GetState(offset);
        // The owner is tested before the team, being a member of it too. With 10, 20 and 0 the
        // owner gets 10, a mate 20, and an enemy is skipped by the test for less than 1.
        const int heal = &player == owner ? selfHeal : state.Team == team ? teamHeal : enemyHeal;
        if (heal < 1 || !player.CanBeHealed(state)) return;
        player.Heal(state, heal, ownerId, source);
        // The healing is applied on either side, but only the server reports it, once for each
        // player healed.
        if (session.IsServer()) {
          session.AddVornEvent(GearEvent{.UserId = ownerId, .GearType = source, .TargetId = player.GetId()});
        }
        ++healed;
      });
  return healed;
}

int RadiusMagnet(VornSession& session, int radiusOneTenth, const Vector2D& center, int ownerId, int offset,
                 int force, int maxFrames, bool teamDamage, bool selfDamage) {
  const VornPlayer* owner = session.GetPlayer(ownerId);
  if (!owner) return 0;
  const VornPlayerState& ownerState = owner->GetState(offset);
  int pulled = 0;
  VisitCircle(session, center, radiusOneTenth * FixedMath::OneTenth, HuxLayer::PlayerMask, offset,
              [&](VornEntity& entity, Fixed) {
                VornPlayer& player = *AsPlayer(&entity);
                VornPlayerState& state = player.GetState(offset);
                // A pull does no damage, yet the damage rules decide who can be pulled.
                if (!owner->CanDamageOtherPlayer(ownerState, player, state, teamDamage, selfDamage)) return;
                // The full maxFrames are passed at any distance, unlike the knock-back in
                // RadiusDamage.
                player.KnockBackFromMagnet(state, center, force, maxFrames);
                session.GetQuestTracker().OnHit(ownerId, owner->Info.Team, player.GetId(), player.Info.Team,
                                                VornLootType::Magnet);
                ++pulled;
              });
  return pulled;
}

Fixed GetPriorityFromPosition(const Vector2D& position, const Vector2D& from, int scale) {
  constexpr Fixed ignoredBeyond = 20 * 20 * FixedMath::One;  // squared
  const Fixed distance = position.SqrDistance(from);
  // Beyond 20 tiles the result is fixed and the scale has no part in it.
  if (distance > ignoredBeyond) return FixedMath::OneThousand;
  // Falls with the squared distance, so slowly at first: at 10 tiles it is 1 - 100 / 400 + 0.01,
  // about 0.76, and at 20 tiles the added hundredth is all that is left. The scale multiplies the
  // whole sum.
  return (FixedMath::One - FixedMath::Mul(distance, FixedMath::Div(FixedMath::One, ignoredBeyond)) +
          FixedMath::OneHundreth) *
         scale;
}

Fixed GeneratePriorityForPlayer(const VornEntity& entity, const VornPlayer& player) {
  switch (entity.GetEntityType()) {
    case VornEntityType::EntityTypeEyeOfTheStorm:
    case VornEntityType::EntityTypeShrine:
      return 0;
    case VornEntityType::EntityTypeHouse:
      // The same at any distance, as houses are not weighed by position.
      return FixedMath::Half;
    default:
      break;
  }
  // Must come before the distance is used, or the player, at distance 0 from itself, would get the
  // highest weight of all.
  if (&entity == &player) return FixedMath::OneTenth;
  const bool isPlayer = entity.GetEntityType() == VornEntityType::EntityTypePlayer;
  return GetPriorityFromPosition(entity.GetSpatialPosition(0), player.GetSpatialPosition(0),
                                 isPlayer ? 2 : 1);
}

void DefaultPhysicsPass(const LevelConfig& level, const HuxMovingCircle& circle, Fixed physicsStep,
                        HuxTileContacts* contacts, int offset) {
  // The circle is const, but its position is still changed through it, so the caller sees the
  // move.
  circle.Position.Add(Vector2D::Mul(circle.Velocity, physicsStep));
  level.LevelCollider->NaiveCircleResolver(circle, physicsStep, contacts, offset);
  const HuxTileContainer& tiles = level.LevelTiles;
  // Clamped last, so the centre ends inside the map whatever the resolver did. With a half width
  // of 50, an X of 50.4 becomes 50.
  circle.Position = {FixedMath::Clamp(circle.Position.X, -tiles.HalfWidthFP, tiles.HalfWidthFP),
                     FixedMath::Clamp(circle.Position.Y, -tiles.HalfHeightFP, tiles.HalfHeightFP)};
}

bool CheckActiveShrineCollisions(VornSession& session, const HuxMovingCircle& circle, int offset) {
  bool pushed = false;
  for (VornEntity* entity :
       session.GetStaticEntitiesNearby(circle.Position.X, circle.Position.Y, ShrineSearchHalfSize,
                                       ShrineSearchHalfSize, HuxLayer::ShrineMask)) {
    const VornShrine& shrine = static_cast<VornShrine&>(*entity);
    // Shrines that take keys and inactive ones can be walked through.
    if (shrine.TakesKeys() || shrine.GetActivationState(offset) == ShrineActivationState::Inactive) continue;
    const Vector2D center =
        shrine.GetSpatialPosition(offset) + Vector2D(ShrineConfig::OffsetX, ShrineConfig::OffsetY);
    // The resolver has to run for each shrine, so its result is joined with |=, which doesn't skip
    // the call after a first push.
    pushed |= HuxTileCollider::CircleResolveCircleContinouous(
        circle, center, ShrineConfig::CollisionRadius, session.GetConfig().OneOverFrameLengthInMilliseconds);
  }
  return pushed;
}

bool CheckBreakablesCollision(VornSession& session, const HuxMovingCircle& circle, int offset) {
  bool pushed = false;
  const auto& found =
      session.GetStaticEntitiesNearby(circle.Position.X, circle.Position.Y, BreakableSearchHalfSize,
                                      BreakableSearchHalfSize, HuxLayer::BreakablesMask);
  // Goes from the last to the first. A push moves the circle that the next breakable is tested
  // against, so the order can change where it ends up.
  for (auto entity = found.rbegin(); entity != found.rend(); ++entity) {
    const IVornBreakable& breakable = *AsBreakable(*entity);
    if (breakable.IsBroken(offset)) continue;
    pushed |= HuxTileCollider::BoxResolveCircleContinouous(
        circle, breakable.GetPosition(), session.GetConfig().OneOverFrameLengthInMilliseconds);
  }
  return pushed;
}

}  // namespace nimbrel::vexmoorcore
