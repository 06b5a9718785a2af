#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>

namespace nimbrel::hux {

// Layer masks: which kinds of entities a query admits. Each kind has one bit, 1 << (entity type - 1):
//
//   1 player   2 gear   4 loot container   8 loot   16 house   32 storm   64 breakable   128 shrine   256 mob
struct HuxLayer {
  static constexpr std::int32_t None = 0;
  static constexpr std::int32_t PlayerMask = 1;
  static constexpr std::int32_t HitTerrain = 2;
  static constexpr std::int32_t LootContainerMask = 4;
  static constexpr std::int32_t LootMask = 8;
  static constexpr std::int32_t PowerUpLayer = 16;
  static constexpr std::int32_t BreakablesMask = 4 | 64;
  static constexpr std::int32_t ShrineMask = 128;
  static constexpr std::int32_t MobsMask = 256;
  // What moves: the entities of the tree that is filled anew every frame.
  static constexpr std::int32_t DynamicObjectMask = 1 | 2 | 8 | 256;
  static constexpr std::int32_t PrimaryAttackHit = 1 | 4 | 64 | 256;
  // Everything but the storm.
  static constexpr std::int32_t OnScreenUpdateMask = 1 | 2 | 4 | 8 | 16 | 64 | 128 | 256;
  static constexpr std::int32_t EverythingMask = 0x7FFFFFFF;

  static constexpr bool CheckCollisionBetween(std::int32_t a, std::int32_t b) { return (a & b) != 0; }

  // Bit indices count modulo 32.
  static constexpr std::int32_t SetBitFlagTrue(std::int32_t value, int bitIndex) {
    return value | Bit(bitIndex);
  }
  static constexpr std::int32_t SetBitFlagFalse(std::int32_t value, int bitIndex) {
    return value & ~Bit(bitIndex);
  }
  static constexpr bool IsBitFlagTrue(std::int32_t value, int bitIndex) {
    return (value & Bit(bitIndex)) != 0;
  }
  static constexpr std::int32_t CreateMask(std::initializer_list<int> bitIndices) {
    std::int32_t mask = 0;
    for (int index : bitIndices) mask |= Bit(index);
    return mask;
  }

  // The low `length` bits of a value, most significant first; at least the lowest one.
  static std::string ToBin(std::int32_t value, int length) {
    std::string text;
    for (int i = length < 1 ? 0 : length - 1; i >= 0; i--) text += IsBitFlagTrue(value, i) ? '1' : '0';
    return text;
  }

 private:
  static constexpr std::int32_t Bit(int index) { return static_cast<std::int32_t>(1u << (index & 31)); }
};

}  // namespace nimbrel::hux
