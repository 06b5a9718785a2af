#include <gtest/gtest.h>

#include "core/json/JsonForm.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/FriendMessages.h"
#include "records/servers/PlayMessages.h"
#include "records/servers/ProgressMessages.h"
#include "records/servers/ShopMessages.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor::records;

TEST(SocialMessages, RequestsHaveTheirTexts) {
  EXPECT_EQ(core::Serialize(PlayerSearchRequest("Ann")), R"({"m":31,"n":"Ann"})");
  EXPECT_EQ(core::Serialize(PlayerSearchRequest("Ann", 7)), R"({"m":31,"n":"Ann","t":7})");
  EXPECT_EQ(core::Serialize(SetPlayerStateRequest(PlayerState::InFriendParty)), R"({"m":45,"s":4})");
  EXPECT_EQ(core::Serialize(GetGameServerRequest(1)), R"({"m":2,"a":1,"d":0,"e":171})");
  EXPECT_EQ(core::Serialize(PurchaseItemRequest(2001)), R"({"m":6,"a":2001,"c":0})");
  EXPECT_EQ(core::Serialize(ChangeOutfitRequest(1, {{1000, 0, 0, 0, 0, 0, 0}})),
            R"({"m":130,"i":1,"o":{"a":[1000,0,0,0,0,0,0]}})");
}

TEST(SocialMessages, SignInBringsTheWholeAccount) {
  const std::string text =
      R"({"m":1,"hf":5,"u":"Me","d":1000,"oj":{"1000":12},"hj":[{"a":[1000,0,0,0,0,0,0]}],)"
      R"("f":[{"p":"p2","n":"Other"}],"g":[{"questId":1,"state":2}],"i":[1000],"of":{"1000":{"c":3,"l":1}},)"
      R"("og":{"a":"day","b":{"free":{"a":1000}}},"new":1})";
  AuthenticationResponse reply;
  describe::ReadJson(describe::ParseJson(text), reply);
  EXPECT_TRUE(reply.Success());
  EXPECT_EQ(reply.ServerMinVersion, 5);
  EXPECT_EQ(reply.progressionPerAnimal.Find(1000) ? *reply.progressionPerAnimal.Find(1000) : 0, 12);
  EXPECT_EQ(reply.Outfits.at(0).Avatar(), 1000);
  EXPECT_EQ(reply.Friends.at(0).Username, "Other");
  EXPECT_EQ(reply.QuestProgressions.value().at(0).state, Quest::State::InProgress);
  EXPECT_EQ(reply.GachaStatus.Find(1000)->count, 3);
  EXPECT_TRUE(reply.GachaDailyOffers.offerState.Contains("free"));
  EXPECT_FALSE(reply.VideosRemaining || reply.DailyGachaQuest || reply.PromptRateApp);

  AuthenticationResponse copy;
  describe::ReadJson(describe::ParseJson(core::Serialize(reply)), copy);
  EXPECT_EQ(core::Serialize(copy), core::Serialize(reply));
}

}  // namespace
