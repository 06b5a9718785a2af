#pragma once
#include <string_view>
#include <vector>

#include "engine/hux/math/HuxRandom.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

enum class BotType { Basic = 0, Defensive = 1, Aggressive = 2, Explore = 3, FirstGameCustom = 4 };

// What makes one bot play differently from the next: what it would rather do, how skilled it is, and how
// long it sticks to something. Drawn from the match's bot generator. All bots share that generator, so each
// draw and its place in the order belong to the match.
struct BotPersonality {
  // The name of the type. A bot made Basic later keeps the name of what it was.
  std::string_view Type = "Basic";
  // What to do, in the order of trying: VornBot::Action.
  std::vector<int> Priority;

  int LightAttackSkill = 0;
  int HeavyAttackSkill = 0;
  int GearAttackSkill = 0;
  int SkillScore = 0;  // their sum. Of two team mates the weaker bot follows the better.

  int FriendStopFollowTimer = 300;
  int FriendStartFollowTimer = 150;
  int ChatStopFollowTimer = 300;
  int LikenessToAvoidStorm = 0;      // 0 to 99
  int HeavyAttackAimTimeTarget = 0;  // how long a held attack is aimed
  int FirstLightAttackWait = 0;

  bool WaitsBetweenLightAttacks = false;
  bool HelpWithLootShouting = false;  // leaves good loot to a human team mate
  bool WillAttackMobs = false;
  bool FirstGame = false;

  static BotPersonality Draw(HuxRandom& random);
  // Makes an opponent or a team mate for somebody's first match of it. What only the first personality had
  // switched on stays on. An override of 0 chooses by the player's id.
  void BecomeFirstGameBot(HuxRandom& random, int playerId, int botTypeOverride);
  void Become(BotType type, int lightSkill, int heavySkill, int gearSkill, HuxRandom& random);

  // Frames until the next quick attack. Only those who wait at all draw for it.
  int DrawLightAttackWait(HuxRandom& random) const;
};

}  // namespace nimbrel::vexmoorcore
