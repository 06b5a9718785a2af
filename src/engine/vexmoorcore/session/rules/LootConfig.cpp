#include "engine/vexmoorcore/session/rules/LootConfig.h"

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/session/rules/RulesError.h"

namespace nimbrel::vexmoorcore {

int ComboSequence::GetStat(ItemStateType key, int id) const {
  if (!Stats.Has(key)) {
    Console::Line("Could not find custom stat for key {0}, for weapon id {1}", describe::EnumName(key), id);
  }
  return Stats.Get(key);
}

void ComboSequence::Prepare(const std::string& place) {
  Stats = {};
  for (const ItemState& stat : ComboStats) {
    if (!StatTable::Knows(stat.Name)) continue;
    if (Stats.Has(stat.Name)) {
      throw RulesError(place, "duplicate statistic " + std::string(describe::EnumName(stat.Name)));
    }
    Stats.Set(stat.Name, stat.Value);
  }

  if (SensorPolygon.empty()) return;
  Vector2D min = SensorPolygon[0], max = min;
  const std::size_t count = SensorPolygon.size();
  for (std::size_t i = 0; i < count; ++i) {
    const Vector2D& corner = SensorPolygon[i];
    if (Vector2D::CrossProductSign(corner, SensorPolygon[(i + 1) % count], SensorPolygon[(i + 2) % count]) <
        0) {
      Console::Line("ERROR: one of the polygons is not convex!");
    }
    min = {FixedMath::Min(min.X, corner.X), FixedMath::Min(min.Y, corner.Y)};
    max = {FixedMath::Max(max.X, corner.X), FixedMath::Max(max.Y, corner.Y)};
  }
  Width = max.X - min.X;
  Height = max.Y - min.Y;
  if (!Polygon.emplace().Set(SensorPolygon))
    throw RulesError(place + ".SensorPolygon", "no shape that can strike");
}

int LootConfig::GetGlobalStat(ItemStateType key) const {
  if (!Stats.Has(key)) {
    Console::Line("Could not find global stat for key {0}, for weapon id {1}", describe::EnumName(key), Id);
  }
  return Stats.Get(key);
}

const ComboSequence* LootConfig::GetCombo(int comboIndex) const {
  if (Sequence.empty()) return nullptr;
  return comboIndex < 2 || Sequence.size() < 2 ? &Sequence[0] : &Sequence[1];
}

bool LootConfig::HasComboStat(int comboIndex, ItemStateType key) const {
  const ComboSequence* combo = GetCombo(comboIndex);
  return combo && combo->HasStat(key);
}

int LootConfig::GetComboStat(int comboIndex, ItemStateType key) const {
  static const ComboSequence none;
  const ComboSequence* combo = GetCombo(comboIndex);
  return (combo ? *combo : none).GetStat(key, Id);
}

int LootConfig::GetComboStatSafeDefaultZero(int comboIndex, ItemStateType key) const {
  const ComboSequence* combo = GetCombo(comboIndex);
  return combo ? combo->Stats.Get(key) : 0;
}

const HuxPolygon* LootConfig::GetWeaponPolygon(int comboIndex) const {
  const ComboSequence* combo = GetCombo(comboIndex);
  return combo && combo->Polygon ? &*combo->Polygon : nullptr;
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
    if (!StatTable::Knows(stat.Name)) continue;
    if (Stats.Has(stat.Name)) {
      Console::Line("ERROR CONFIG: duplicate entry {0}", describe::EnumName(stat.Name));
    } else {
      Stats.Set(stat.Name, stat.Value);
    }
  }
}

}  // namespace nimbrel::vexmoorcore
