#include "scenes/customize/StatBar.h"

#include <fmt/format.h>

#include "config/Config.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "model/VexRemoteConfig.h"

namespace nimbrel::vexmoor::scenes {

void StatBarBlip::Set(float fill, float fillable, const Color* tint) {
  const auto draw = [](const Handle<Image>& layer, float amount) {
    layer->SetEnabled(amount > 0);
    layer->Owner().Rect->AnchorMax.x = amount;
  };
  draw(_enabled, fill);
  draw(_fillable, fillable);
  if (!_ownTint) _ownTint = _enabled->Tint;
  _enabled->Tint = tint ? *tint : *_ownTint;
}

void StatBar::Refresh(const vexmoorcore::AnimalConfig::Animal& animal, int level, int lastLevel) {
  const auto rules = config::Config::Instance()->VornGameConfig;
  const StatRange range = GetStatRange(*rules, _statType, lastLevel);
  const int now = GetAnimalStat(*rules, _statType, animal, level);
  const float fill = range.GetFill(now, _weightedFillMin);
  const bool showsMost = model::VexRemoteConfig::Instance().GetValueBool("show_animal_stat_max_fillable");
  const float most =
      showsMost ? range.GetFill(GetAnimalStat(*rules, _statType, animal, lastLevel), _weightedFillMin) : 0;
  while (static_cast<int>(_blipHolder->ChildCount()) < _blipCount) _blipTemplate->Copy(_blipHolder.Get());
  for (int i = 0; i < _blipCount; ++i) {
    _blipHolder->Child(static_cast<std::size_t>(i))
        .Get<StatBarBlip>()
        ->Set(GetBlipFill(i, _blipCount, fill), GetBlipFill(i, _blipCount, most),
              fill >= 1 ? &_complete : nullptr);
  }
  _rise = level < lastLevel ? GetAnimalStat(*rules, _statType, animal, level + 1) - now : 0;
  if (_baseStat) _baseStat->Text = std::to_string(now);
  if (_upgradeStat) _upgradeStat->Text = fmt::format("+{}", _rise);
  ShowUpgrade(false);
}

void StatBar::ShowUpgrade(bool isShown) {
  if (_upgradeStat) _upgradeStat->Owner().SetActive(isShown && _rise != 0);
}

}  // namespace nimbrel::vexmoor::scenes
