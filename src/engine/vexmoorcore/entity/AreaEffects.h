#pragma once
#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/vexmoorcore/entity/VornEntity.h"

namespace nimbrel::vexmoorcore {

// What several kinds of entity do to their surroundings. Radii are in tenths of a tile. Without an owner in
// the match an effect does nothing.

// What an area does to whoever is in it.
struct AreaDamage {
  int RadiusOneTenth = 0;
  int Mask = 0;
  int OwnerId = 0;
  int WeaponType = 0;
  int Damage = 0;
  bool TeamDamage = false;
  bool SelfDamage = false;
  int BreakingPower = 0;
  // Knock-back: its strength, and its length at the centre, falling to nothing at the edge.
  int Force = 0;
  int MaxFrames = 0;
};

// The number of players, mobs and containers that were hurt.
int RadiusDamage(VornSession& session, const Vector2D& center, const AreaDamage& area, int offset,
                 const VornEntity* toIgnore);
// The number of players healed.
int RadiusHeal(VornSession& session, int radiusOneTenth, const Vector2D& center, int ownerId, int offset,
               int selfHeal, int teamHeal, int enemyHeal, int source);
// The number of players pulled.
int RadiusMagnet(VornSession& session, int radiusOneTenth, const Vector2D& center, int ownerId, int offset,
                 int force, int maxFrames, bool teamDamage, bool selfDamage);

// How much an entity matters to a player, for a choice among more than an update can hold: 1.01 near by, next
// to nothing 20 tiles away, and twice as much for other players. Updates hold everything so far.
Fixed GetPriorityFromPosition(const Vector2D& position, const Vector2D& from, int scale = 1);
Fixed GeneratePriorityForPlayer(const VornEntity& entity, const VornPlayer& player);

// Moves a circle by its velocity and keeps it out of walls and inside the map.
void DefaultPhysicsPass(const LevelConfig& level, const HuxMovingCircle& circle, Fixed physicsStep,
                        HuxTileContacts* contacts = nullptr, int offset = 0);
// Keep a circle out of shrines, and out of crates and breakables that still stand. True when it was pushed.
bool CheckActiveShrineCollisions(VornSession& session, const HuxMovingCircle& circle, int offset);
bool CheckBreakablesCollision(VornSession& session, const HuxMovingCircle& circle, int offset);

}  // namespace nimbrel::vexmoorcore
