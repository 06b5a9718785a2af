/*
 * Measures weapons by letting two scripted fighters duel on an empty field under the real rules.
 * Fight sets up a session for a seed and two weapons, and in each frame both Strikers give their
 * input before the session moves on. ShareOfWins repeats this with other seeds and swapped places
 * and takes the average. The seed alone drives starting distance and reactions, so each pair of
 * weapons meets the same set of distances.
 */
#include "tools/balance/Duels.h"

#include <algorithm>

#include "engine/hux/collision/PaintedTile.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"

namespace nimbrel::balance {

using namespace vexmoorcore;

namespace {

// In frames: 1800, after which a duel that still goes on counts as a half.
constexpr int LongestDuel = 60 * 30;
constexpr int SlowestReaction = 5;

// A square of 60 by 60 ground tiles without collision, so that nothing stands between the
// fighters.
LevelConfig CreateMeadow() {
  constexpr int Size = 60;
  const std::vector<PaintedTile> ground(Size * Size, {HuxTileCollision::None, VornTileType::Ground});
  LevelConfig level;
  level.Name = "Meadow";
  level.LevelTiles = GenerateCollisionMap(Size, Size, ground, std::vector<PaintedTile>(ground.size()));
  level.Init(false, "Meadow");
  return level;
}

// How far a strike carries and reaches, together with the size of who is struck.
Fixed GetReach(const VornConfig& rules, int weapon) {
  constexpr int Aimed = 2;
  const ComboSequence& strike = *rules.GetWeaponComboSequence(weapon, Aimed);
  // Speed times frames gives the way of the lunge, in tenths per 30 frames. With a speed of 50
  // over 12 frames, lunge is 600, which adds 600 * 0.1 / 30 = 2 to the reach.
  const int lunge =
      strike.Stats.Get(ItemStateType::AttackSpeed) * strike.Stats.Get(ItemStateType::FrameCountAttack);
  return strike.Height + VornPlayer::Radius + lunge * FixedMath::OneTenth / 30;
}

// Runs at the enemy. Strikes whenever that is possible and the enemy is in reach, after a moment to see it.
class Striker {
 public:
  Striker(VornPlayer& player, const VornPlayer& enemy, Fixed reach, HuxRandom& random)
      : _player(player), _enemy(enemy), _reach(reach), _random(random) {}

  void Act(int frame) {
    const VornPlayerState& state = _player.GetCurrentState();
    const Vector2D way = _enemy.GetCurrentState().Position - state.Position;
    VornInput input;
    input.Frame = static_cast<std::int16_t>(frame);
    input.JoystickStrength = VornInput::MaxStrengthNumber;
    input.JoystickRotation = static_cast<std::uint8_t>(VornInput::GetRotation(way));
    // A press of one frame; letting go strikes.
    const bool canHit = way.Magnitude() < _reach && _player.CanAttack(state, AttackSlot::Primary, frame);
    // The order of the conditions matters: the wait counts down only in frames where a strike is
    // possible and the button is up. Out of reach it pauses and isn't reset. With a reaction of 3,
    // three such frames pass and the fourth presses. The frame after a press always releases,
    // which is what strikes.
    _pressed = !_pressed && canHit && --_reaction < 0;
    if (_pressed) _reaction = _random.NextInt(SlowestReaction + 1);
    input.PrimaryAttackButton = _pressed;
    _player.AddInput(input, false, frame);
  }

 private:
  VornPlayer& _player;
  const VornPlayer& _enemy;
  Fixed _reach;
  HuxRandom& _random;
  int _reaction = 0;
  bool _pressed = false;
};

// 1 when the first wins, 0 when the second does, a half when nobody or both fall.
double Fight(const VornConfig& rules, const int (&weapons)[2], int seed) {
  // Built once, at the first duel. It is static because sessions get a pointer to it.
  static const LevelConfig meadow = CreateMeadow();
  static const QuestConfig noQuests;
  const auto session =
      VornSession::CreateSession(seed, true, rules, &meadow, VornConfig::GameModeVornSolo, noQuests);
  HuxRandom random(seed);
  const int distance = 30 + random.NextInt(40);
  for (int i = 0; i < 2; ++i) {
    VornPlayerInfo info;
    info.Team = i;
    info.SpawnPosition = Vector2D(FixedMath::Create(i == 0 ? -distance : distance, 20), Fixed{0});
    VornPlayerState& state = session->CreatePlayer({info}).GetCurrentState();
    state.PrimaryWeapon = weapons[i];
    // Strikes must count from the first frame on.
    state.InvulnerableTimer = 0;
  }
  session->SetupWorld();
  VornPlayer &one = *session->GetPlayer(0), &two = *session->GetPlayer(1);
  Striker strikers[] = {{one, two, GetReach(rules, weapons[0]), random},
                        {two, one, GetReach(rules, weapons[1]), random}};
  for (int frame = 0; frame < LongestDuel; ++frame) {
    for (Striker& striker : strikers) striker.Act(frame);
    session->FixedUpdate(0, false);
    session->FlushAllEvents();
    session->ClearAllServerEvents();
    const bool oneStands = VornPlayer::IsAlive(one.GetCurrentState());
    const bool twoStands = VornPlayer::IsAlive(two.GetCurrentState());
    if (oneStands && twoStands) continue;
    // Both fallen in the same frame is a draw; otherwise the bool turns into 1 or 0.
    return oneStands == twoStands ? 0.5 : oneStands;
  }
  return 0.5;
}

}  // namespace

// Needs at least one duel. In odd duels the weapons swap places, and 1 minus the result turns it
// back to the first weapon's view. Wins of 1, 1, 0.5 and 0 make 2.5 / 4 = 0.625.
double ShareOfWins(const VornConfig& rules, int weapon, int otherWeapon, int duels) {
  double wins = 0;
  for (int i = 0; i < duels; ++i) {
    // Who comes first in a frame has its turn last.
    wins += i % 2 == 0 ? Fight(rules, {weapon, otherWeapon}, i) : 1 - Fight(rules, {otherWeapon, weapon}, i);
  }
  return wins / duels;
}

// The pointers lead into rules.Loots, so the rules must outlive the list. Weapons of equal rarity
// keep the order they have there.
std::vector<const LootConfig*> GetWeapons(const VornConfig& rules) {
  std::vector<const LootConfig*> weapons;
  for (const LootConfig& item : rules.Loots) {
    if (VornConfig::IsWeapon(item.Id)) weapons.push_back(&item);
  }
  std::stable_sort(weapons.begin(), weapons.end(), [](const LootConfig* a, const LootConfig* b) {
    return a->Stats.Get(ItemStateType::Rarity) < b->Stats.Get(ItemStateType::Rarity);
  });
  return weapons;
}

}  // namespace nimbrel::balance
