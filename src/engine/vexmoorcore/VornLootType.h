#pragma once

namespace nimbrel::vexmoorcore {

// What a player holds an item in. These aren't the numbers of AttackSlot.
namespace ItemSlot {
constexpr int None = 0;  // what acts when it is picked up: potions, runes, keys
constexpr int Weapon = 1;
constexpr int Gear = 2;
}  // namespace ItemSlot

// Item ids. They travel in states and events and name items in the match rules, as plain ints, because
// rules files may bring ids that this list doesn't know.
struct VornLootType {
  // Weapons
  static constexpr int Fists = 8000;
  static constexpr int SpikedPlank = 8001;
  static constexpr int Sword = 8002;
  static constexpr int ShroomSword = 8003;
  static constexpr int SteelGreatsword = 8004;
  static constexpr int Greatsword = 8005;
  static constexpr int Spear = 8006;
  static constexpr int Mace = 8007;
  static constexpr int IvoryMace = 8008;
  static constexpr int Daggers = 8009;
  static constexpr int ScarabDaggers = 8010;
  static constexpr int CommonDaggers = 8012;

  // Gear
  static constexpr int Bow = 9000;
  static constexpr int Bomb = 9001;
  static constexpr int Sawbow = 9002;
  static constexpr int BearTrap = 9003;
  static constexpr int Magnet = 9004;
  static constexpr int Speed = 9005;
  static constexpr int TeamSpeed = 9006;
  static constexpr int Stealth = 9007;
  static constexpr int TeamStealth = 9008;
  static constexpr int SyrupGun = 9009;
  static constexpr int HealingTotem = 9010;
  static constexpr int HealingPulse = 9011;
  static constexpr int Hypervision = 9012;
  static constexpr int Blink = 9013;
  static constexpr int Stun = 9014;
  static constexpr int BasicSpeed = 9015;

  // The animals' abilities
  static constexpr int SpeedAbility1 = 9500;
  static constexpr int StealthAbility1 = 9501;
  static constexpr int BlinkAbility1 = 9502;
  static constexpr int HealingPulseAbility1 = 9503;
  static constexpr int DashAbility1 = 9504;
  static constexpr int SpeedAbility2 = 9505;

  // Potions, and the key of the key shrines
  static constexpr int HeartPotion = 10000;
  static constexpr int SuperHeartPotion = 10001;
  static constexpr int ShieldPotion = 10002;
  static constexpr int SuperShieldPotion = 10003;
  static constexpr int EventKey = 10004;

  // Runes
  static constexpr int LightningRune = 11000;
  static constexpr int FireRune = 11001;
  static constexpr int LifeStealRune = 11002;

  // Sources of damage that are no items, but have statistics like them
  static constexpr int Storm = 12000;
  static constexpr int Dangerous = 12001;
  static constexpr int DeepWater = 12002;
  static constexpr int Slime = 12003;  // the small mob's attack

  // The thousands of an id tell its kind.
  static constexpr bool IsWeapon(int id) { return id >= 8000 && id < 9000; }
  static constexpr bool IsGear(int id) { return id >= 9000 && id < 10000; }  // abilities included
};

}  // namespace nimbrel::vexmoorcore
