/*
 * Turns a bot type into the numbers and the ordered action list that a bot plays by. A table holds
 * one row for each type with its actions and the ranges of its timers. Draw and BecomeFirstGameBot
 * choose a type and skills by chance or by player id, and both end in Become, which copies the row
 * into the personality and draws the timers. The generator is shared between bots, so adding,
 * dropping or moving a draw changes what later draws give, for other bots too.
 */
#include "engine/vexmoorcore/bot/BotPersonality.h"

#include <initializer_list>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/bot/VornBot.h"

namespace nimbrel::vexmoorcore {

namespace {

// From Base up to, but without, Base + Spread. Nothing is drawn where there is no spread.
struct Range {
  int Base = 0;
  int Spread = 0;
  int Draw(HuxRandom& random) const { return Base + random.NextInt(Spread); }
};

// Become finds the row by the number of the BotType, so rows and enumerators have to stay in the
// same order.
struct Kind {
  std::string_view Name;  // none: the bot keeps the one it has
  std::initializer_list<int> Priority;
  // StartFollowInFirstGame takes the place of StartFollow only if its spread is above 0; left
  // empty, it means that a first game changes nothing.
  Range StopFollow, StartFollow, StartFollowInFirstGame, ObeyChat, HeavyAim;
};

using enum VornBot::Action;

// By BotType.
const Kind Kinds[] = {
    {.Name = {},
     .Priority = {RunningToStormCenter, FollowChatInstructions, RunningAwayFromEnemy, RunningStraightToEnemy,
                  OpenShrine, RunningToEnemy, RunningStraightToLootContainer, RunningStraightToLoot,
                  RunningToLootContainer, RunningToLoot, RunningStraightToHumanFriends,
                  RunningToPointOfInterest, RunningToHumanFriends, RunningRandomly, RunningRandomlyClose},
     .StopFollow = {200, 30},
     .StartFollow = {150, 30},
     .StartFollowInFirstGame = {},
     .ObeyChat = {250, 100},
     .HeavyAim = {15, 20}},
    {.Name = "Defensive",
     .Priority = {RunningToStormCenter, FollowChatInstructions, AvoidUnfairFights, RunningAwayFromEnemy,
                  KeepEnemyAtRange, RunningStraightToEnemy, RunningToHumanFriendInCombat, OpenShrine,
                  RunningToEnemy, RunningStraightToLoot, RunningToLoot, RunningStraightToLootContainer,
                  RunningToLootContainer, RunningStraightToHumanFriends, RunningToHumanFriends,
                  RunningToPointOfInterest, RunningRandomly, RunningRandomlyClose},
     .StopFollow = {300, 30},
     .StartFollow = {60, 30},
     .StartFollowInFirstGame = {10, 20},
     .ObeyChat = {350, 100},
     .HeavyAim = {5, 10}},
    {.Name = "Aggressive",
     .Priority = {KeepEnemyAtRange, RunningStraightToEnemy, RunningToStormCenter, RunningToEnemy,
                  SearchForLostEnemy, OpenShrine, RunningStraightToLoot, RunningToLoot,
                  RunningStraightToLootContainer, RunningToLootContainer, RunningToPointOfInterest,
                  FollowChatInstructions, RunningStraightToHumanFriends, RunningToHumanFriends,
                  RunningRandomly, RunningRandomlyClose},
     .StopFollow = {150, 30},
     .StartFollow = {300, 30},
     .StartFollowInFirstGame = {},
     .ObeyChat = {100, 100},
     .HeavyAim = {5, 15}},
    {.Name = "Explore",
     .Priority = {RunningToStormCenter, FollowChatInstructions, AvoidUnfairFights, RunningAwayFromEnemy,
                  KeepEnemyAtRange, RunningStraightToEnemy, OpenShrine, RunningStraightToLoot, RunningToLoot,
                  RunningStraightToLootContainer, RunningToLootContainer, RunningRandomlyClose,
                  RunningStraightToHumanFriends, RunningToHumanFriends, RunningToEnemy, RunningRandomly},
     .StopFollow = {300, 30},
     .StartFollow = {60, 30},
     .StartFollowInFirstGame = {10, 20},
     .ObeyChat = {350, 100},
     .HeavyAim = {5, 10}},
    {.Name = "FirstGame",
     .Priority = {RunningToStormCenter,
                  FollowChatInstructions,
                  RunningStraightToRevive,
                  AvoidUnfairFights,
                  RunningAwayFromEnemy,
                  KeepEnemyAtRange,
                  RunningStraightToEnemy,
                  RunningToHumanFriendInCombat,
                  OpenShrine,
                  RunningToEnemy,
                  RunningToRevive,
                  RunningStraightToLoot,
                  RunningStraightToLootContainer,
                  RunningStraightToHumanFriends,
                  RunningToHumanFriends,
                  RunningToLoot,
                  RunningToLootContainer,
                  RunningToPointOfInterest,
                  RunningStraightToExecuteEnemy,
                  RunningRandomly,
                  RunningRandomlyClose},
     .StopFollow = {300, 30},
     .StartFollow = {30, 0},
     .StartFollowInFirstGame = {},
     .ObeyChat = {350, 100},
     .HeavyAim = {5, 10}},
};

// The three draws stand in statements of their own because C++ leaves the order in which arguments
// are evaluated open. Written inside the call, they could give the skills different numbers from
// one compiler to the next.
void DrawSkillsAndBecome(BotPersonality& bot, BotType type, Range light, Range heavy, Range gear,
                         HuxRandom& random) {
  const int lightSkill = light.Draw(random);
  const int heavySkill = heavy.Draw(random);
  const int gearSkill = gear.Draw(random);
  bot.Become(type, lightSkill, heavySkill, gearSkill, random);
}

}  // namespace

// Of 100 chances, 0 to 25 give Basic, 26 to 50 Explore, 51 to 75 Defensive and 76 to 99
// Aggressive. Basic bots may have no skill at all, while the others start at 30 for light and
// heavy attacks and at 20 for gear.
BotPersonality BotPersonality::Draw(HuxRandom& random) {
  BotPersonality bot;
  const int chance = random.NextInt(100);
  if (chance < 26) {
    DrawSkillsAndBecome(bot, BotType::Basic, {0, 50}, {0, 40}, {0, 50}, random);
  } else {
    const BotType type = chance >= 76   ? BotType::Aggressive
                         : chance >= 51 ? BotType::Defensive
                                        : BotType::Explore;
    DrawSkillsAndBecome(bot, type, {30, 70}, {30, 70}, {20, 70}, random);
  }
  return bot;
}

void BotPersonality::BecomeFirstGameBot(HuxRandom& random, int playerId, int botTypeOverride) {
  // Set before any call of Become, which reads it to weaken Basic bots and to choose the follow
  // timer.
  FirstGame = true;
  const auto beginner = [&](BotType type, int mostSkill) {
    // The upper limit is not reached: 50 gives skills from 0 to 49.
    const Range skill{0, mostSkill};
    DrawSkillsAndBecome(*this, type, skill, skill, skill, random);
  };
  switch (botTypeOverride) {
    case 0:
      break;
    case 1:
      return beginner(BotType::Aggressive, 50);
    case 2:
      return beginner(BotType::Basic, 40);
    case 3:
      return beginner(BotType::Defensive, 50);
    case 4:
      return beginner(BotType::Explore, 40);
    default:
      // An unknown override only writes this line and then goes on like 0, choosing by the
      // player's id.
      Console::Line("[VornBot.SetFirstGameBot ERROR] Unknown onboarding bot override type!");
  }
  // The newcomer's own team mates, and the last opponents, know what they do.
  if (playerId == 1) return Become(BotType::FirstGameCustom, 100, 100, 100, random);
  if (playerId == 2) return Become(BotType::Defensive, 100, 100, 100, random);
  if (playerId > 15) return Become(BotType::Aggressive, 100, 100, 100, random);
  // 0 to 50 give Basic, 51 to 80 Defensive and 81 to 99 Aggressive. The draw is made only if
  // neither an override nor the id has settled the type.
  const int chance = random.NextInt(100);
  if (chance >= 81) return beginner(BotType::Aggressive, 50);
  if (chance >= 51) return beginner(BotType::Defensive, 50);
  beginner(BotType::Basic, 40);
}

// May run again on the same personality, so the action list is built anew and the timers are
// overwritten, while the switches at the end are only ever turned on.
void BotPersonality::Become(BotType type, int lightSkill, int heavySkill, int gearSkill, HuxRandom& random) {
  const Kind& kind = Kinds[static_cast<int>(type)];
  if (!kind.Name.empty()) Type = kind.Name;
  // Such a bot has light attacks only. The score is summed after this, so it counts the zeros and
  // not the skills that were passed in.
  const bool harmless = type == BotType::Basic && FirstGame;
  LightAttackSkill = lightSkill;
  HeavyAttackSkill = harmless ? 0 : heavySkill;
  GearAttackSkill = harmless ? 0 : gearSkill;
  SkillScore = LightAttackSkill + HeavyAttackSkill + GearAttackSkill;

  Priority.clear();
  for (const int action : kind.Priority) {
    // Actions that need skill are left out of the list for good, not checked while playing. A
    // heavy skill of 60 still drops KeepEnemyAtRange, 61 keeps it.
    if (action == KeepEnemyAtRange && HeavyAttackSkill <= 60) continue;
    if (action == SearchForLostEnemy && LightAttackSkill <= 20) continue;
    Priority.push_back(action);
  }

  FriendStopFollowTimer = kind.StopFollow.Draw(random);
  FriendStartFollowTimer = kind.StartFollow.Draw(random);
  // The ordinary timer has been drawn by now and is replaced, which costs a second draw. A
  // Defensive bot in a first game draws 60 to 89, drops it and takes 10 to 29.
  if (FirstGame && kind.StartFollowInFirstGame.Spread > 0) {
    FriendStartFollowTimer = kind.StartFollowInFirstGame.Draw(random);
  }
  ChatStopFollowTimer = kind.ObeyChat.Draw(random);
  LikenessToAvoidStorm = random.NextInt(100);
  HeavyAttackAimTimeTarget = kind.HeavyAim.Draw(random);

  if (type == BotType::Aggressive) {
    WillAttackMobs = true;
  } else {
    HelpWithLootShouting = true;
  }
  if (type == BotType::Basic) {
    // Has to be on before the next line, as DrawLightAttackWait otherwise returns 0 without
    // drawing.
    WaitsBetweenLightAttacks = true;
    FirstLightAttackWait = DrawLightAttackWait(random);
  }
}

int BotPersonality::DrawLightAttackWait(HuxRandom& random) const {
  // Gives 15 to 59 frames.
  return WaitsBetweenLightAttacks ? Range{15, 45}.Draw(random) : 0;
}

}  // namespace nimbrel::vexmoorcore
