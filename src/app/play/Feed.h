#pragma once
#include "servers/match/MatchHost.h"

namespace nimbrel::app {

// Tells what matters in a match as it happens, line by line, and at its end who did how well.
class Feed {
 public:
  explicit Feed(const servers::MatchHost& match) : _match(match) {}

  // After each frame.
  void Follow();
  void PrintResult() const;

 private:
  void Say(const std::string& text) const;
  std::string NameOf(int playerId) const;
  std::string ItemName(int itemId) const;
  void FollowStorm();

  const servers::MatchHost& _match;
  int _stormPhase = 0;
  int _stormStep = 0;
};

// A line that the next one overwrites, for whoever watches; a file gets none of them.
void ShowProgress(const std::string& text);
void ClearProgress();
// How it stands in a match, once a second. A file gets a line now and then.
void SayProgress(int frames, const std::string& text);

// "3:07", of a number of frames.
std::string MatchTime(int frames);

}  // namespace nimbrel::app
