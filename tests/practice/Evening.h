#pragma once
#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "support/Process.h"
#include "tests/practice/PhoneLine.h"
#include "tests/practice/TestServers.h"

namespace nimbrel::tests {

// Somebody with a phone: a whole game in a process of its own, which goes on by a frame when the evening
// does. All that is done to it is to touch what its screen shows.
class Friend {
 public:
  const std::string Name, Id;

  // Each waits until the screen shows that and it has come to rest. Names are those of Node::FindByName.
  void Touch(const std::string& what);
  void Write(const std::string& field, const std::string& text);
  void PressBack() { Ask("back"); }

  // Whether a finger would reach it now.
  bool CanTouch(const std::string& what) { return !Ask("find " + what).empty(); }
  // Likewise, and touches the first of them where it is. Nothing when there is none.
  std::string TouchAnyOf(std::initializer_list<std::string> things);
  bool Reads(const std::string& text) { return Screen().find(text) != std::string::npos; }
  // The names of the open scenes, and all that is written there.
  std::string Screen() { return Ask("read"); }
  // The match that the player steers in; empty without one.
  std::string Match() { return Ask("match"); }

  bool Shows(const std::string& what) { return !Ask("shows " + what).empty(); }
  // The phone is put away: nothing of it goes on until it is taken up again.
  void PutAway();
  void TakeUp();
  bool IsAway() const { return _isAway; }
  void Sleep(std::chrono::seconds time);
  void SetLineDead(bool isDead) { _line.SetDead(isDead); }
  // What it has written into its log of troubles, which would fail the test.
  std::string TakeErrors() { return Ask("errors"); }

 private:
  friend class Evening;
  Friend(class Evening& evening, std::string name, const std::string& id, const std::string& token);

  std::string Ask(const std::string& what);
  void Say(const std::string& what);
  std::string Hear();

  Evening& _evening;
  PhoneLine _line;
  const std::string _output;
  int _pipe = -1;
  std::optional<Process> _game;
  bool _isAway = false;
};

// An evening of friends, each with a whole game, and the real servers. It takes as long as the processors do,
// and comes out the same on any machine.
//
//   Friend& ann = Come("Ann");
//   Friend& ben = Come("Ben");
//   ann.Touch("Safe/Friends");
//   ben.Sleep(20s);
class Evening : public testing::Test, public TestServers {
 public:
  Evening();
  ~Evening() override;

  // In the menu, and a friend of nobody yet.
  Friend& Come(const std::string& name);
  // Each sees that the other is there.
  Friend& ComeAsFriendOf(Friend& host, const std::string& name);

  // All go on for a frame.
  void Play();
  // Seconds of the game.
  bool PlayUntil(double seconds, const std::function<bool()>& isDone);
  // Fails the test, and says what all see, if it doesn't come true.
  void Await(const std::string& what, const std::function<bool()>& isTrue, double seconds = 60);

 private:
  friend class Friend;
  void CatchUp();

  std::vector<std::unique_ptr<Friend>> _friends;
};

}  // namespace nimbrel::tests
