#include "ui/SpriteMapper.h"

#include <string>

#include "config/Config.h"
#include "platform/device/Resources.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::ui {

std::shared_ptr<Sprite> SpriteMapper::GetPlayerIcon(int id) const {
  const auto icons = config::Config::Instance()->IconConfig;
  if (id < 1 || !icons->HasConfig(id)) return At(PlayerIcons, 0);
  if (id <= static_cast<int>(PlayerIcons.size())) return PlayerIcons[id - 1];
  if (const auto found = _loaded.find(id); found != _loaded.end()) return found->second;
  auto sprite = Resources::Load<Sprite>("Images/ui/playerinfo/playericons/" + std::to_string(id));
  if (!sprite) return At(PlayerIcons, 0);
  return _loaded[id] = std::move(sprite);
}

void SpriteMapper::SetLeagueShieldAndNumeral(int league, Image* shield, Image* numeral) const {
  if (!shield) return;
  shield->Sprite = GetLeagueIcon(league);
  if (!shield->Sprite || !numeral) return;
  numeral->Sprite = GetRomanNumeral(league);
  numeral->SetEnabled(numeral->Sprite != nullptr);
  if (numeral->Sprite) numeral->Tint = GetRomanNumeralColor(league);
}

}  // namespace nimbrel::vexmoor::ui
