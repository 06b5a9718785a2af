#pragma once
#include <map>
#include <memory>
#include <vector>

#include "describe/Fields.h"
#include "platform/picture/Sprite.h"
#include "utils/Common.h"

namespace nimbrel::platform {
class Image;
}

namespace nimbrel::vexmoor::ui {

// The icons of players, and the signs of their leagues and prestige: data/Mappers/Icons.json. Numbers beyond
// a list get its first element, so none may be empty.
class SpriteMapper {
 public:
  using Sprites = std::vector<std::shared_ptr<Sprite>>;

  // Icon 1 is the first element, which also stands for icons that this version doesn't know.
  Sprites PlayerIcons;
  Sprites PrestigeIcons, LeagueBadges, LeagueIcons, RomanNumerals;
  std::vector<Color> RomanNumeralColors, PrestigeTextColors;

  // Those beyond the list are Images/ui/playerinfo/playericons/21 and so on.
  std::shared_ptr<Sprite> GetPlayerIcon(int id) const;
  std::shared_ptr<Sprite> GetPrestigeIcon(int id) const { return At(PrestigeIcons, id); }
  std::shared_ptr<Sprite> GetLeagueBadge(int league) const { return At(LeagueBadges, league); }
  std::shared_ptr<Sprite> GetLeagueIcon(int league) const { return At(LeagueIcons, league); }
  std::shared_ptr<Sprite> GetRomanNumeral(int league) const { return At(RomanNumerals, league); }
  Color GetRomanNumeralColor(int league) const { return At(RomanNumeralColors, league); }
  Color GetPrestigeTextColors(int id) const { return At(PrestigeTextColors, id); }
  // Both images may be missing.
  void SetLeagueShieldAndNumeral(int league, Image* shield, Image* numeral) const;

  static constexpr auto Fields() {
    using S = SpriteMapper;
    using describe::Field;
    return describe::List(Field("PlayerIcons", &S::PlayerIcons), Field("PrestigeIcons", &S::PrestigeIcons),
                          Field("LeagueBadges", &S::LeagueBadges), Field("LeagueIcons", &S::LeagueIcons),
                          Field("RomanNumerals", &S::RomanNumerals),
                          Field("RomanNumeralColors", &S::RomanNumeralColors),
                          Field("PrestigeTextColors", &S::PrestigeTextColors));
  }

 private:
  template <class T>
  static T At(const std::vector<T>& list, int index) {
    if (list.empty()) return T{};
    return list[index >= 0 && index < static_cast<int>(list.size()) ? index : 0];
  }
  mutable std::map<int, std::shared_ptr<Sprite>> _loaded;
};

}  // namespace nimbrel::vexmoor::ui
