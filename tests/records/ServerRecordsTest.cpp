#include <gtest/gtest.h>

#include "describe/Json.h"
#include "records/DailyRewards.h"
#include "records/DirectMessage.h"
#include "records/Friends.h"
#include "records/RankedPlayerDetails.h"

namespace {
using namespace nimbrel::vexmoor::records;

// A misspelt key would be read as nothing, and be missing when it is written again.
template <class Record>
void ExpectKept(const std::string& text) {
  Record record;
  nimbrel::describe::ReadJson(nimbrel::describe::ParseJson(text), record);
  EXPECT_EQ(nimbrel::describe::WriteJson(record).dump(), text);
}

TEST(ServerRecords, HaveTheServersKeys) {
  ExpectKept<Friend>(R"({"p":"id","n":"Ann","t":42,"i":3,"u":true,"f":5,"l":6,"gj":7,"r":8})");
  ExpectKept<FriendStateChange>(R"({"p":"id","s":5,"g":1,"z":2})");
  ExpectKept<PartyInvite>(R"({"p":"id","n":"Ann","a":"server","i":"party"})");
  ExpectKept<DirectMessage>(
      R"({"_id":"id","a":true,"b":1700000000000,"c":"subject","d":"body","e":"line",)"
      R"("f":{"s":1,"h":2,"n":3,"i":[4],"e":5,"f":6,"g":7,"o":8,"p":9,"ga":{"1000":{"c":1,"l":2}}},"g":true})");
  ExpectKept<DailyRewards>(R"({"fd":4,"g":2})");
  ExpectKept<RankedPlayerDetails>(
      R"({"_id":"id","u":"Ann","t":1,"r":2,"gh":3,"fg":4,"fs":5,"gg":6,"go":"clan","x":7,)"
      R"("im":8,"fa":{"a":[1000,0]},"ae":9})");
}

}  // namespace
