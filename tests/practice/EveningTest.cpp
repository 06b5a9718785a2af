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
    Await("Ann's word", [&] { return ann.Reads("Not ready") == isReady; });
  }
  ben.Touch("Box/Close");
  ben.Touch("Safe/Play");
  Await("a match for both", areTogether);
  for (Friend* const one : {&ann, &ben}) {
    one->Touch("Podium/Next");
    one->Touch("PostGame/Next");
  }
  ben.Touch("Party/Leave");
  Await("Ann is alone", [&] { return ann.CanTouch("Right/Open"); });
}

}  // namespace
}  // namespace nimbrel::tests
