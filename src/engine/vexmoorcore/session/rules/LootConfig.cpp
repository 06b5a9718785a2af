/*
 * Turns the statistics and corner lists of the rules into the tables and shapes that a match looks
 * up. LootConfig::Prepare readies each sequence, then fills the item's own table; it must run
 * before the statistic getters, which read only those derived tables. A statistic missing at
 * look-up is logged, while a repeated combo statistic or a refused polygon throws.
 */
#include "engine/vexmoorcore/session/rules/LootConfig.h"

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/session/rules/RulesError.h"

namespace nimbrel::vexmoorcore {

namespace {

// Newer rules may bring statistics that this version doesn't know: they are passed over.
bool IsKnown(const ItemState& stat, const std::string& place) {
  if (StatTable::Knows(stat.Name)) return true;
  Console::Line("{0} has a statistic of an unknown kind", place);
  return false;
}

}  // namespace

int ComboSequence::GetStat(ItemStateType key, int id) const {
  if (!Stats.Has(key)) {
    Console::Line("Could not find custom stat for key {0}, for weapon id {1}", describe::EnumName(key), id);
  }
  return Stats.Get(key);
}

void ComboSequence::Prepare(const std::string& place) {
  // Emptied first, so that a repeated call doesn't take its own earlier entries for duplicates.
  Stats = {};
  for (const ItemState& stat : ComboStats) {
    if (!IsKnown(stat, place)) continue;
    if (Stats.Has(stat.Name)) {
      throw RulesError(place, "duplicate statistic " + std::string(describe::EnumName(stat.Name)));
    }
    Stats.Set(stat.Name, stat.Value);
  }

  if (SensorPolygon.empty()) return;
  // The bounds start at the first corner because the area need not contain 0,0: X from 2 to 5
  // gives a Width of 3.
  Vector2D min = SensorPolygon[0], max = min;
  const std::size_t count = SensorPolygon.size();
  for (std::size_t i = 0; i < count; ++i) {
    const Vector2D& corner = SensorPolygon[i];
    // The modulo closes the ring, so the last corner is checked with the first two. A wrong turn
    // is only logged; Set below decides whether to refuse the shape.
    if (Vector2D::CrossProductSign(corner, SensorPolygon[(i + 1) % count], SensorPolygon[(i + 2) % count]) <
        0) {
      Console::Line("ERROR: one of the polygons is not convex!");
    }
    min = {FixedMath::Min(min.X, corner.X), FixedMath::Min(min.Y, corner.Y)};
    max = {FixedMath::Max(max.X, corner.X), FixedMath::Max(max.Y, corner.Y)};
  }
  Width = max.X - min.X;
  Height = max.Y - min.Y;
  if (!Polygon.emplace().Set(SensorPolygon)) {
    throw RulesError(place + ".SensorPolygon", "no shape that can strike");
  }
}

int LootConfig::GetGlobalStat(ItemStateType key) const {
  if (!Stats.Has(key)) {
    Console::Line("Could not find global stat for key {0}, for weapon id {1}", describe::EnumName(key), Id);
  }
  return Stats.Get(key);
}

const ComboSequence& LootConfig::GetCombo(int comboIndex) const {
  static const ComboSequence none;
  if (Sequence.empty()) return none;
  return comboIndex < 2 || Sequence.size() < 2 ? Sequence[0] : Sequence[1];
}

void LootConfig::Prepare(const std::string& place) {
  if (Sequence.empty() && VornLootType::IsWeapon(Id)) {
    Console::Line("Missing weapon config sequence for {0} / {1}", Id, Name);
  }
  for (std::size_t i = 0; i < Sequence.size(); ++i) {
    Sequence[i].Prepare(place + ".Sequence[" + std::to_string(i) + "]");
  }

  Stats = {};
  // Of two entries for the same statistic the later one holds.
  for (std::size_t i = GlobalStats.size(); i-- > 0;) {
    const ItemState& stat = GlobalStats[i];
    if (!IsKnown(stat, place)) continue;
    // The walk runs backwards, so a value already present comes from a later entry: of 5 and then
    // 7, 7 is set first and 5 is logged and dropped.
    if (Stats.Has(stat.Name)) {
      Console::Line("ERROR CONFIG: duplicate entry {0}", describe::EnumName(stat.Name));
    } else {
      Stats.Set(stat.Name, stat.Value);
    }
  }
}

}  // namespace nimbrel::vexmoorcore
