/*
 * Checks that a party with two members of the same id works on the last of them, and that the
 * display names of the game modes contain no slash in English or Arabic.
 */
#include "model/Party.h"

#include "platform/ui/Localisation.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor::model;

struct Member {
  std::string playerId;
  int Age = 0;
};

TEST(Party, MeansTheLastOfMembersWithTheSameId) {
  Party<Member> party("address", "g7", {{"a", 1}, {"b", 2}, {"a", 3}});
  EXPECT_EQ(party.GameMode, 1);
  EXPECT_EQ(party.GetPlayer("a")->Age, 3);
  EXPECT_TRUE(party.RemovePlayer("a"));
  // The member with Age 3 is gone, so the id now leads to the first one, at index 0. Ids are
  // case-sensitive: "A" removes nobody, which leaves two.
  EXPECT_EQ(party.GetPlayerIndexInTeam("a"), 0);
  EXPECT_FALSE(party.RemovePlayer("A"));
  EXPECT_EQ(party.GetPlayer("c"), nullptr);
  EXPECT_EQ(party.Count(), 2);
}

using GameModesTest = nimbrel::tests::ClientTest;

TEST_F(GameModesTest, HaveNamesInEachLanguage) {
  for (const auto& language : {"English", "Arabic"}) {
    ASSERT_TRUE(nimbrel::platform::Localisation::SetLanguage(language));
    for (const auto& [name, mode] : nimbrel::describe::EnumNames<GameMode>::Names) {
      EXPECT_EQ(GameModes::GetDisplayName(mode).find('/'), std::string::npos) << language << " " << name;
    }
  }
}

}  // namespace
