#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <map>
#include <string_view>
#include <tuple>

#include "tests/practice/Evening.h"

namespace nimbrel::tests {
namespace {

using namespace std::chrono_literals;

enum class Moment { Invited, Accepted, Ready, Search, Vote, Loading, Match, Out, Result };
constexpr const char* Moments[] = {"invited", "accepted", "ready", "search", "vote",
                                   "loading", "match",    "out",   "result"};

struct Trouble {
  const char* Name;
  std::chrono::seconds Time;
  bool IsOfLine;  // else the phone is put away
};
constexpr Trouble Troubles[] = {{"5 s away", 5s, false},
                                {"20 s away", 20s, false},
                                {"90 s away", 90s, false},
                                {"5 s without a line", 5s, true},
                                {"30 s without a line", 30s, true}};
constexpr const char* Names[] = {"Ann", "Ben", "Cat"};
// For ./check: when, to whom, and what, as numbers of those.
constexpr std::tuple<int, int, int> Some[] = {{0, 0, 0}, {1, 0, 1}, {2, 0, 2}, {3, 0, 4},
                                              {4, 1, 1}, {5, 1, 4}, {8, 1, 0}};

// Friends who play one match after the other, whatever their phones and lines do: they are together again by
// themselves, or are told why not. ./check plays an evening with some of the troubles;
// VEXMOOR_EVENINGS=all has all of them, "vote", "20 s away" or "Ann", who leads, has those, and
// "vote, Ann: 20 s away" this one.
class TogetherAgain : public Evening {
 protected:
  void Arrive(const char* name) {
    _all.push_back(&Come(name));
    for (const Friend* const other : _all) {
      if (other != _all.back()) House->GetAccounts().MakeFriends(_all.back()->Id, other->Id);
    }
    // They hear of each other when they sign in again.
    for (Friend* const one : _all) one->Sleep(4s);
  }

  // --- what they do

  // Each touches what leads on, not faster than a thumb.
  void GoOn(Friend& one) {
    if (Clock.Now() < _nextTouch[&one]) return;
    _nextTouch[&one] = Clock.Now() + 500ms;
    std::string touched =
        one.TouchAnyOf({"Box/Checkmark", "ItemReward/Backdrop", "LevelUp/Backdrop", "Later", "Podium/Next",
                        "PostGame/Next", "Popup/Close", "Spectate/Leave", "Notice/Accept"});
    if (touched.empty() && !_arePartingWays) touched = Gather(one);
    if (touched.empty()) return;
    Note(one, "touches " + touched);
    _lastTouch = {&one, touched};
  }
  // The first of them invites the others. Once all are there, they want to play.
  std::string Gather(Friend& one) {
    const bool leads = &one == _all.front();
    const auto isMissing = [&](const Friend* other) {
      return other != &one && !one.Shows("Filled of " + other->Name);
    };
    const auto missing = std::ranges::find_if(_all, isMissing);
    if (missing == _all.end()) {
      if (one.Shows("Party/Invite")) return one.PressBack(), "the back key";
      const bool waits = _readyFirst && &one != _readyFirst;
      return waits || one.Reads("Cancel") ? "" : one.TouchAnyOf({"Safe/Play"});
    }
    // Who is invited has a minute.
    if (!leads || Clock.Now() < _invitedUntil[*missing]) return "";
    const std::string invites = one.TouchAnyOf({"Yes of " + (*missing)->Name, "Open/Add"});
    if (invites.starts_with("Yes")) _invitedUntil[*missing] = Clock.Now() + 60s;
    return invites;
  }

  // Into the menu, each alone. Nobody invites who has left before the others.
  void Part() {
    _arePartingWays = true;
    for (Friend* const one : _all) {
      if (one == _all.front()) continue;
      GoOnUntil([&] { return one->CanTouch("Safe/Play"); });
      one->TouchAnyOf({"Party/Leave"});
    }
    _arePartingWays = false;
    _invitedUntil.clear();
  }

  // --- what happens to them

  // For the friend whom it will happen to.
  bool IsAt(Moment moment, Friend& one) {
    switch (moment) {
      case Moment::Invited:
        return &one == _all.front() ? _lastTouch.second.starts_with("Yes of") : one.CanTouch("Notice/Accept");
      case Moment::Accepted:
        return _lastTouch.second == "Notice/Accept" && (&one == _all.front() || &one == _lastTouch.first);
      case Moment::Ready:
        return one.Reads("Cancel");
      case Moment::Search:
        return one.Reads("[findinggame]");
      case Moment::Vote:
        return one.Reads("[maptips]");
      case Moment::Loading:
        return one.Reads("[ingame]");
      case Moment::Match:
        return !one.Match().empty() && one.Reads("Be the last");
      case Moment::Out:
        // Often the storm takes all at once.
        return one.CanTouch("Spectate/Leave") || one.CanTouch("Podium/Next");
      case Moment::Result:
        return one.Reads("[postgame]");
    }
    return false;
  }

  void Suffer(const std::string& what, Moment moment, Friend& one, const Trouble& trouble) {
    _course.clear();
    _lastTouch = {};
    if (moment <= Moment::Accepted || _areApart) Part();
    if (moment == Moment::Ready) _readyFirst = &one;
    const bool hasCome = GoOnUntil([&] { return IsAt(moment, one); });
    _readyFirst = nullptr;
    if (!hasCome) return Fail(what + " doesn't come");
    Note(one, trouble.Name);
    if (trouble.IsOfLine) {
      one.SetLineDead(true);
      GoOnUntil([] { return false; }, trouble.Time);
      one.SetLineDead(false);
    } else {
      one.PutAway();
      GoOnUntil([] { return false; }, trouble.Time);
      one.TakeUp();
    }
    Note(one, "is back");
    const core::Time begin = _apartAt = Clock.Now();
    const auto invitations = _invitedUntil;
    const bool areTogether = GoOnUntil([&] { return ArePlaying(); });
    _areApart = !areTogether;
    for (Friend* const each : _all) each->TakeErrors();
    // Nobody has to be invited twice, but for whom the minute has passed.
    const bool isLate = moment == Moment::Invited && trouble.Time > 60s;
    const bool isGood = areTogether && (isLate || std::ranges::all_of(invitations, [&](const auto& one) {
                                          return _invitedUntil[one.first] == one.second;
                                        }));
    fmt::print("{:>5.1f} s {} {}\n", std::chrono::duration<double>(Clock.Now() - begin).count(), what,
               isGood        ? ""
               : areTogether ? "NEW INVITATION"
                             : "APART");
    std::fflush(stdout);
    if (!isGood) Fail(what);
  }
  void Fail(const std::string& what) { ADD_FAILURE() << what << "\n" << _course; }

  // For a second, since a lost match is still on the screen for a moment.
  bool ArePlaying() {
    const std::string match = _all.front()->Match();
    const bool areThere =
        !match.empty() && std::ranges::all_of(_all, [&](Friend* const one) { return one->Match() == match; });
    if (!areThere) _apartAt = Clock.Now();
    return Clock.Now() - _apartAt > 1s;
  }

  bool GoOnUntil(const std::function<bool()>& isDone, std::chrono::seconds atMost = 300s) {
    return PlayUntil(static_cast<double>(atMost.count()), [&] {
      // Eyes aren't faster.
      if (++_frames % 4 != 0) return false;
      if (isDone()) return true;
      for (Friend* const one : _all) {
        if (one->IsAway()) continue;
        Look(*one);
        GoOn(*one);
      }
      return false;
    });
  }

  void Look(Friend& one) {
    std::string screen = one.Screen();
    // It changes all the time there.
    if (screen.starts_with("[ingame]")) screen = "[ingame]";
    if (screen != _seen[&one]) Note(one, "sees " + (_seen[&one] = screen));
  }
  void Note(const Friend& one, const std::string& what) {
    const std::chrono::duration<double> time = Clock.Now() - _began;
    _course += fmt::format("{:>7.1f} s {} {}\n", time.count(), one.Name, what);
  }

  std::vector<Friend*> _all;  // the leader first
  std::map<const Friend*, core::Time> _nextTouch, _invitedUntil;
  std::map<const Friend*, std::string> _seen;
  std::pair<const Friend*, std::string> _lastTouch;
  const Friend* _readyFirst = nullptr;  // the others let this one
  const core::Time _began = Clock.Now();
  core::Time _apartAt{};
  bool _areApart = false, _arePartingWays = false;
  std::string _course;
  int _frames = 0;
};

TEST_F(TogetherAgain, WhateverPhonesAndLinesDo) {
  const char* const chosen = std::getenv("VEXMOOR_EVENINGS");
  constexpr int moments = std::size(Moments), troubles = std::size(Troubles);
  for (const int friends : {2, 3}) {
    if (friends > 2 && !chosen) return;
    while (std::ssize(_all) < friends) Arrive(Names[_all.size()]);
    for (int i = 0; i < moments * troubles * friends; ++i) {
      const int who = i % friends, trouble = i / friends % troubles, moment = i / friends / troubles;
      const std::string what = fmt::format("{}, {}: {}", Moments[moment], Names[who], Troubles[trouble].Name);
      const std::string_view names[] = {"all", Moments[moment], Troubles[trouble].Name, Names[who], what};
      const bool isChosen = chosen
                                ? std::ranges::find(names, chosen) != std::end(names)
                                : std::ranges::find(Some, std::tuple(moment, who, trouble)) != std::end(Some);
      if (isChosen)
        Suffer(what, static_cast<Moment>(moment), *_all[static_cast<std::size_t>(who)], Troubles[trouble]);
    }
  }
}

}  // namespace
}  // namespace nimbrel::tests
