#pragma once
#include "support/TestMatch.h"

namespace nimbrel::tests {

// A meadow of the size of a real map, with an obstacle every 12 tiles.
inline HuxTileContainer LargeMeadow() {
  constexpr int Size = 240;
  const std::vector<hux::PaintedTile> ground(Size * Size, {HuxTileCollision::None, VornTileType::Ground});
  std::vector<hux::PaintedTile> special(ground.size());
  for (std::size_t y = 3; y < Size; y += 12) {
    for (std::size_t x = 3; x < Size; x += 12) special[x + y * Size].Type = VornTileType::Breakable;
  }
  return hux::GenerateCollisionMap(Size, Size, ground, special);
}

// Four teams of three within a few tiles of each other, who run in circles, strike and shoot without pause.
// They are hard to kill and never run out of arrows, so that it goes on like this.
class TestFight : public TestMatch {
 public:
  TestFight()
      : TestMatch({0, 0, 0, 1, 1, 1, 2, 2, 2, 3, 3, 3}, TestRules([](VornConfig& rules) {
                    rules.MaxHealth = 32767;
                    rules.RegenerateHealthPercentagePerInterval = 100;
                    rules.InfiniteSecondaryAmmo = true;
                    rules.StartPrimaryWeapon = VornLootType::Sword;
                    rules.StartSecondaryWeapon = VornLootType::Bow;
                    rules.StartSecondaryAmmo = 3;
                    rules.Levels[0].LevelTiles = LargeMeadow();
                    rules.StormFramesToFirstAnnouncement = 1 << 30;
                  })) {
    for (int i = 0; i < Players; ++i) Place(i, i % 4 - 1.5, i / 4 - 1.0);
  }

  void Run(int frames = 1) {
    for (; frames > 0; --frames) {
      const int frame = Session->GetFrameCounter();
      for (int i = 0; i < Players; ++i) {
        const int moment = (frame + 3 * i) % 60;
        Hold(i, VornInput{.JoystickStrength = VornInput::MaxStrengthNumber,
                          .JoystickRotation = static_cast<std::uint8_t>((frame + 5 * i) % 64),
                          .PrimaryAttackButton = moment < 5,
                          .SecondaryAttackButton = moment >= 40 && moment < 45});
      }
      TestMatch::Run();
      Session->ClearAllServerEvents();
      Session->FlushAllEvents();
    }
  }

 private:
  static constexpr int Players = 12;
};

}  // namespace nimbrel::tests
