#pragma once
#include <string>

#include "describe/Fields.h"
#include "engine/vexmoorcore/session/rules/LootDropChances.h"

namespace nimbrel::vexmoorcore {

// A game mode with its loot pools, which VornConfig::Init fills from the items.
struct GameModeConfig {
  std::string Name;
  int NumberOfPlayers = 0;
  int NumberOfTeams = 0;
  int MaxTickets = 15;   // most event keys a team may hold
  int KeysRequired = 4;  // what a team pays at a key shrine

  LootDropChances _commonCrate;
  LootDropChances _guaranteedWeapon;
  LootDropChances _guaranteedWeaponEpic;
  LootDropChances _guaranteedGearEpic;
  LootDropChances _guaranteedGear;
  LootDropChances _guaranteedRune;
  LootDropChances _guaranteedHeart;
  LootDropChances _guaranteedGhostGear;  // stays empty
  LootDropChances LegendaryWeapons;
  LootDropChances EpicToLegendaryWeapons;
  LootDropChances RareToEpicWeapons;
  LootDropChances UncommonToRareWeapons;
  LootDropChances UncommonToEpicWeapons;
  LootDropChances LegendaryGear;
  LootDropChances EpicToLegendaryGear;
  LootDropChances RareToLegendaryGear;
  LootDropChances RareToEpicGear;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Name", &GameModeConfig::Name),
                          describe::Field("NumberOfPlayers", &GameModeConfig::NumberOfPlayers),
                          describe::Field("NumberOfTeams", &GameModeConfig::NumberOfTeams),
                          describe::Field("MaxTickets", &GameModeConfig::MaxTickets),
                          describe::Field("KeysRequired", &GameModeConfig::KeysRequired));
  }
};

}  // namespace nimbrel::vexmoorcore
