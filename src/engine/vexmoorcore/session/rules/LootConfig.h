#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/hux/collision/HuxPolygon.h"
#include "engine/hux/math/Vector2D.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/session/rules/ItemState.h"
#include "engine/vexmoorcore/session/rules/WeaponCategory.h"

namespace nimbrel::vexmoorcore {

// One way a weapon strikes: the area it hits and its numbers.
struct ComboSequence {
  std::vector<Vector2D> SensorPolygon;  // convex, counter-clockwise; the attacker stands at 0,0 facing +Y
  std::vector<ItemState> ComboStats;

  // Derived from the two above.
  std::optional<HuxPolygon> Polygon;
  Fixed Width = 0;
  Fixed Height = 0;
  StatTable Stats;

  bool HasStat(ItemStateType key) const { return Stats.Has(key); }
  int GetStat(ItemStateType key, int id) const;  // missing: 0 and a log line that names the item

  void Prepare(const std::string& place);  // throws RulesError, which names the place

  static constexpr auto Fields() {
    return describe::List(describe::Field("SensorPolygon", &ComboSequence::SensorPolygon),
                          describe::Field("ComboStats", &ComboSequence::ComboStats));
  }
};

// An item: weapon, gear, ability, potion, key, rune, or a source of damage that only has statistics.
struct LootConfig {
  int Id = 0;
  std::string Name;
  WeaponCategory Category = WeaponCategory::None;
  std::vector<ComboSequence> Sequence;  // weapons only
  std::vector<ItemState> GlobalStats;

  StatTable Stats;  // derived from GlobalStats

  bool HasGlobalStat(ItemStateType key) const { return Stats.Has(key); }
  int GetGlobalStat(ItemStateType key) const;  // missing: 0 and a log line
  int GetGlobalStatSafeDefault(ItemStateType key, int defaultValue) const {
    return Stats.Get(key, defaultValue);
  }
  int GetGlobalStatSafeDefaultZero(ItemStateType key) const { return Stats.Get(key); }

  // Combo indexes 0 and 1 strike with the first sequence, 2 and above (every aimed attack) with the second.
  // A weapon with a single sequence always uses it; an item without any gives an empty one.
  const ComboSequence& GetCombo(int comboIndex) const;
  bool HasComboStat(int comboIndex, ItemStateType key) const { return GetCombo(comboIndex).HasStat(key); }
  int GetComboStat(int comboIndex, ItemStateType key) const { return GetCombo(comboIndex).GetStat(key, Id); }
  int GetComboStatSafeDefaultZero(int comboIndex, ItemStateType key) const {
    return GetCombo(comboIndex).Stats.Get(key);
  }

  void Prepare(const std::string& place);  // throws RulesError, which names the place

  static constexpr auto Fields() {
    return describe::List(describe::Field("Id", &LootConfig::Id), describe::Field("Name", &LootConfig::Name),
                          describe::Field("Category", &LootConfig::Category),
                          describe::Field("Sequence", &LootConfig::Sequence),
                          describe::Field("GlobalStats", &LootConfig::GlobalStats));
  }
};

}  // namespace nimbrel::vexmoorcore
