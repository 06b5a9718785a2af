#include "tests/practice/Evening.h"

namespace nimbrel::tests {
namespace {

using namespace std::chrono_literals;

TEST_F(Evening, TwoPlayersBecomeFriendsAndPlayAMatch) {
  Friend& ann = Come("Ann");
  Friend& ben = Come("Ben");
  const auto areTogether = [&] { return !ann.Match().empty() && ann.Match() == ben.Match(); };

  ann.Touch("Safe/Inbox");
  ann.Touch("Tabs/Friends");
  ann.Touch("Mine/Find");
  ann.Write("Search/Field", "Ben");
  ann.Touch("Person(Clone)/Yes");
  ben.Touch("Safe/Inbox");
  ben.Touch("Person/Yes");
  ben.Touch("Box/Close");
  ann.Touch("Search/Back");
  ann.Touch("Friend/Invite");
  Await("Ben is asked", [&] { return ben.CanTouch("Notice/Accept"); });
  ben.Sleep(20s);
  ben.Touch("Notice/Accept");

  ben.Touch("Safe/Inbox");
  ben.Write("Group/Field", "<b>Hello</b>");
  ann.Touch("Tabs/Group");
  Await("Ann reads it", [&] { return ann.Reads("<b>Hello</b>"); });
  ann.Write("Group/Field", "Hello to you");
  Await("Ben reads it", [&] { return ben.Reads("Hello to you"); });

  // Ann has second thoughts.
  ann.Touch("Box/Close");
  for (const bool isReady : {true, false, true}) {
    ann.Touch("Safe/Play");
    Await("Ann's word", [&] { return ann.Reads("Cancel") == isReady; });
  }
  ben.Touch("Box/Close");
  ben.Touch("Safe/Play");
  Await("a match for both", areTogether);

  // They share a room, and its line breaks. Each could take the other for somebody who has left.
  const std::string match = ann.Match();
  for (Friend* const one : {&ann, &ben}) one->SetLineDead(true);
  Await("both are out", [&] { return ann.Match().empty() && ben.Match().empty(); });
  for (Friend* const one : {&ann, &ben}) one->SetLineDead(false);
  PlayUntil(120, [&] {
    for (Friend* const one : {&ann, &ben}) {
      if (one->Match().empty()) one->TouchAnyOf({"Box/Checkmark", "Safe/Play"});
    }
    PlayUntil(1, [] { return false; });
    return areTogether();
  });
  EXPECT_EQ(ann.Match(), match);
  for (Friend* const one : {&ann, &ben}) one->TakeErrors();  // about the line

  for (Friend* const one : {&ann, &ben}) {
    one->Touch("Podium/Next");
    one->Touch("PostGame/Next");
  }
  ben.Touch("Party/Leave");
  Await("Ann is alone", [&] { return ann.CanTouch("Right/Open"); });
}

TEST_F(Evening, NobodyWaitsForAFriendInVain) {
  Friend& ann = Come("Ann");
  Friend& ben = ComeAsFriendOf(ann, "Ben");

  // Nobody knows yet that Ben's line is dead.
  ben.SetLineDead(true);
  ann.Touch("Open/Add");
  ann.Touch("Yes of Ben");
  PlayUntil(10, [] { return false; });
  ben.SetLineDead(false);
  ben.Touch("Notice/Accept");
  Await("they are together", [&] { return ann.Shows("Filled of Ben") && ben.Shows("Filled of Ann"); });
  // The invitation isn't repeated to who has used it.
  ben.Sleep(4s);
  Await("Ben is back", [&] { return ben.CanTouch("Safe/Play"); });
  EXPECT_FALSE(ben.Shows("Notice/Accept"));

  // A double tap is one.
  ben.Touch("Safe/Play");
  ben.TouchAnyOf({"Safe/Play"});
  Await("Ben is ready", [&] { return ben.Reads("Cancel"); });
  PlayUntil(1, [] { return false; });
  EXPECT_TRUE(ben.Reads("Cancel"));

  // Ben thinks better of it as Ann's search begins, and then leaves her.
  for (const char* const no : {"Safe/Play", "Party/Leave"}) {
    ann.Touch("Safe/Play");
    ben.TouchAnyOf({no});
    Await(
        "Ann hears it", [&] { return ann.Reads("has stopped the search"); }, 2);
    ann.Touch("Box/Checkmark");
    if (ben.Shows("Party/Leave")) ben.Touch("Safe/Play");
  }
}

TEST_F(Evening, WhoLooksAwayIsTakenAlongToTheNextSearch) {
  Friend& ann = Come("Ann");
  Friend& ben = ComeAsFriendOf(ann, "Ben");
  ann.Touch("Open/Add");
  ann.Touch("Yes of Ben");
  ben.Touch("Notice/Accept");
  ben.Touch("Safe/Play");
  ann.Touch("Safe/Play");
  Await("both search", [&] { return ann.CanTouch("Safe/Cancel") && ben.CanTouch("Safe/Cancel"); });
  ben.PutAway();
  ann.Touch("Safe/Cancel");
  ann.Touch("Safe/Play");
  PlayUntil(4, [] { return false; });
  ben.TakeUp();
  Await(
      "a match for both", [&] { return !ann.Match().empty() && ann.Match() == ben.Match(); }, 40);

  // Ben counts as one who plays, so that Ann finds the way back to him.
  const std::string match = ben.Match();
  ann.Sleep(20s);
  ann.Touch("Safe/Play");
  Await(
      "Ann is back", [&] { return ann.Match() == match; }, 20);

  // Once Ben has come home as well, nobody is in a match.
  ann.Sleep(20s);
  ben.Touch("Podium/Next");
  Await("Ben is home", [&] {
    if (ben.Reads("[ratetheapp]")) ben.PressBack();
    ben.TouchAnyOf({"PostGame/Next"});
    return ben.CanTouch("Safe/Play");
  });
  Await(
      "Ben sees that Ann is there", [&] { return !ben.Reads("In a match"); }, 5);
}

// The words that a friend reads must be true: "Your party waited for you" was said to who had been there.
TEST_F(Evening, FriendsReadWhatOthersDo) {
  Friend& ann = Come("Ann");
  Friend& ben = ComeAsFriendOf(ann, "Ben");
  ann.Touch("Open/Add");
  ben.Touch("Safe/Shop");
  ann.Touch("Yes of Ben");
  ben.Touch("Notice/Accept");
  Await("Ann knows where Ben is", [&] { return ann.Reads("In the shop"); });
  ben.PressBack();
  ben.Touch("Safe/Play");
  ann.Touch("Safe/Play");
  Await("both are with the match's server", [&] { return ann.Reads("2/") && ben.Reads("2/"); });
  ben.PutAway();
  ann.Touch("Safe/Cancel");
  PlayUntil(8, [] { return false; });
  ben.TakeUp();
  Await("the truth", [&] { return ben.Reads("Somebody in your party has stopped the search."); });
  Await("Ben isn't taken for one who plays", [&] { return !ann.Reads("In a match"); });
}

// Two have fallen out of the match; whoever comes home before them sees why they aren't ready.
TEST_F(Evening, WhoComesHomeFirstSeesThatTheMatesCanStillGoBack) {
  Friend& ann = Come("Ann");
  Friend& ben = ComeAsFriendOf(ann, "Ben");
  Friend& cat = ComeAsFriendOf(ann, "Cat");
  for (const char* const name : {"Ben", "Cat"}) {
    ann.Touch("Open/Add");
    ann.Touch(std::string("Yes of ") + name);
    (name[0] == 'B' ? ben : cat).Touch("Notice/Accept");
    Await("they are together", [&] { return ann.Shows(std::string("Filled of ") + name); });
  }
  for (Friend* const one : {&ben, &cat, &ann}) one->Touch("Safe/Play");
  const auto areTogether = [&] {
    return !ann.Match().empty() && ann.Match() == ben.Match() && ann.Match() == cat.Match();
  };
  Await("a match for all", areTogether);
  for (Friend* const one : {&ann, &ben}) one->SetLineDead(true);
  Await("both are out", [&] { return ann.Match().empty() && ben.Match().empty(); });
  for (Friend* const one : {&ann, &ben}) one->SetLineDead(false);
  cat.Touch("Spectate/Leave");
  cat.Touch("PostGame/Next");
  Await("Cat knows why they don't come",
        [&] { return cat.Reads("Ben | 1 | In a match | Ann | 1 | In a match"); });
  cat.Touch("Safe/Play");
  for (Friend* const one : {&ann, &ben}) {
    one->TouchAnyOf({"Box/Checkmark"});
    one->Touch("Safe/Play");
  }
  Await("the next match for all", areTogether);
  for (Friend* const one : {&ann, &ben}) one->TakeErrors();  // about the line
}

}  // namespace
}  // namespace nimbrel::tests
