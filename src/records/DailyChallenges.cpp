/*
 * Makes challenge definitions that don't come from the awards file, caps a player's progression at
 * the goal and ranks challenges for display. Definitions come in by pointer or are looked up by
 * id, and a null one means that the goal is unknown. SetProgression stores the number that
 * GetPercentComplete turns into a fraction. CompareTo weighs the claimed and achieved flags before
 * it looks at that fraction.
 */
#include "records/DailyChallenges.h"

namespace nimbrel::vexmoor::records {
namespace {

DailyChallengeData CreateFake(int pool, int id, std::string title, std::string text, int goal) {
  DailyChallengeData challenge;
  challenge.id = id;
  challenge.pool = pool;
  challenge.title = std::move(title);
  challenge.text = std::move(text);
  challenge.goal = goal;
  return challenge;
}

}  // namespace

DailyChallengeData DailyChallengeData::CreatePool2FakeDaily(int id, std::string title, std::string text,
                                                            int goal) {
  return CreateFake(2, id, std::move(title), std::move(text), goal);
}

DailyChallengeData DailyChallengeData::CreatePool3FakeDaily(int id, std::string title, std::string text,
                                                            int goal) {
  return CreateFake(3, id, std::move(title), std::move(text), goal);
}

DailyChallengeInfo DailyChallengeInfo::CreateOnboardingDailyChallenge(int id, int progression, bool achieved,
                                                                      bool claimed,
                                                                      const DailyChallengeData* definition) {
  DailyChallengeInfo challenge;
  challenge._challengeId = id;
  // The flags go in before the progression, because reaching the goal turns achieved on. In the
  // reverse order a false argument would undo that.
  challenge.SetAchieved(achieved);
  challenge.SetClaimed(claimed);
  challenge.SetProgression(progression, definition);
  return challenge;
}

void DailyChallengeInfo::SetProgression(int progression, const DailyChallengeData* definition) {
  _progression = progression;
  // With a goal of 10, a progression of 12 is stored as 10 and achieves the challenge, while 7
  // leaves the flag as it was.
  if (definition && progression >= definition->goal) {
    _progression = definition->goal;
    _achieved = 1;
  }
}

float DailyChallengeInfo::GetPercentComplete(const DailyChallengeData* definition) const {
  if (!definition) return 0;
  // With a goal of 0, any progression from 0 up returns here, before the division.
  if (_progression >= definition->goal) return 1;
  return static_cast<float>(_progression) / static_cast<float>(definition->goal);
}

int DailyChallengeInfo::CompareTo(const DailyChallengeInfo& other,
                                  const DailyChallengeMap& definitions) const {
  if (IsClaimed()) return 1;
  if (other.IsClaimed()) return -1;
  if (IsCompleted() != other.IsCompleted()) return IsCompleted() ? -1 : 1;
  // Two challenges without progress go by id, the higher first: 1005 comes before 1002.
  if (_progression == 0 && other._progression == 0) {
    return _challengeId == other._challengeId ? 0 : _challengeId > other._challengeId ? -1 : 1;
  }
  const float mine = GetPercentComplete(definitions.Find(_challengeId));
  const float theirs = other.GetPercentComplete(definitions.Find(other._challengeId));
  return mine == theirs ? 0 : mine > theirs ? -1 : 1;
}

}  // namespace nimbrel::vexmoor::records
