#pragma once
#include <optional>

#include <vector>

#include "platform/ui/Graphics.h"
#include "scenes/common/Upgrades.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::scenes {

// How good an animal is at something, in a row of pieces: those that it has, and paler those that levels can
// still bring. Before an upgrade a number beside it says what the next level adds.
class StatBar : public Component {
 public:
  AnimalStat _statType = AnimalStat::None;
  Handle<Node> _blipTemplate, _blipHolder;
  Handle<Label> _baseStat, _upgradeStat;
  int _blipCount = 5;
  // Of its length, for the weakest animal.
  float _weightedFillMin = 0;
  Color _complete{1};  // of all pieces, when none is missing

  void Refresh(const vexmoorcore::AnimalConfig::Animal& animal, int level, int lastLevel);
  void ShowUpgrade(bool isShown);

  static constexpr auto Fields() {
    using B = StatBar;
    using describe::Field;
    return describe::List(Field("_statType", &B::_statType), Field("_blipTemplate", &B::_blipTemplate),
                          Field("_blipHolder", &B::_blipHolder), Field("_baseStat", &B::_baseStat),
                          Field("_upgradeStat", &B::_upgradeStat), Field("_blipCount", &B::_blipCount),
                          Field("_weightedFillMin", &B::_weightedFillMin), Field("_complete", &B::_complete));
  }

 private:
  int _rise = 0;
};

// One piece. Each layer is filled from the left: not at all, half or whole.
class StatBarBlip : public Component {
 public:
  Handle<Image> _enabled, _fillable;

  // A color for what is filled; its own without one.
  void Set(float fill, float fillable, const Color* tint);

  static constexpr auto Fields() {
    return describe::List(describe::Field("_enabled", &StatBarBlip::_enabled),
                          describe::Field("_fillable", &StatBarBlip::_fillable));
  }

 private:
  std::optional<Color> _ownTint;
};

}  // namespace nimbrel::vexmoor::scenes
