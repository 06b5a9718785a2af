/*
 * Checks how messages become JSON and how replies become objects. Each class lists its fields
 * under short keys on top of those of its base, and the number under "m" picks the reply's class
 * from a mapping. Parse errors and log lines may tell types and sizes, but not the text received.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/json/JsonForm.h"

namespace {
using namespace nimbrel::core;
using nimbrel::describe::Extend;
using nimbrel::describe::Field;
using nimbrel::describe::JsonError;

enum class Normal { Search = 31, Ping = 37 };

struct SearchRequest : Request {
  std::string Name;
  int Page = 0;
  std::optional<std::string> Code;
  SearchRequest() : Request(Normal::Search) {}
  static constexpr auto Fields() {
    return Extend<Request>(Field("n", &SearchRequest::Name), Field("p", &SearchRequest::Page),
                           Field("c", &SearchRequest::Code));
  }
};

struct SearchResponse : Response {
  // Not zero, so that a reply without "c" can be seen to leave the default alone.
  int Count = 7;
  std::vector<std::string> Names;
  static constexpr auto Fields() {
    return Extend<Response>(Field("c", &SearchResponse::Count), Field("n", &SearchResponse::Names));
  }
};

const RequestMapping Replies({Reply<SearchResponse>(Normal::Search), Reply<Response>(Normal::Ping)});

TEST(JsonMessages, RequestsAreCompactAsciiWithoutWhatHoldsNothing) {
  SearchRequest request;
  request.Name = "Zoë 🐻\xff";
  // The empty Code is left out, while a Page of 0 is kept. The bear takes a surrogate pair, and
  // the stray byte 0xFF becomes the replacement character.
  EXPECT_EQ(Serialize(request), R"({"m":31,"n":"Zo\u00eb \ud83d\udc3b\ufffd","p":0})");
}

TEST(JsonMessages, RepliesFindTheirClass) {
  const auto reply = Replies.Parse(R"({"n": ["Zo\u00eb"], "m": 31, "x": {}})");
  const auto& search = dynamic_cast<const SearchResponse&>(*reply);
  EXPECT_TRUE(search.Success());
  EXPECT_EQ(search.Count, 7);
  EXPECT_EQ(search.Names, std::vector<std::string>{"Zoë"});
  // A reply without "r" counts as a success; here 5 makes it a failure.
  EXPECT_FALSE(Replies.Parse(R"({"m": 37, "r": 5})")->Success());
}

TEST(JsonMessages, TheLogHoldsNoneOfTheirText) {
  std::string log;
  SetLogOutput([&](LogSeverity, std::string_view line) { log.append(line).append("\n"); });
  const auto unknown = Replies.Parse(R"({"m": 99, "r": 5, "token": "secret"})");
  EXPECT_TRUE(dynamic_cast<const UnknownResponse*>(unknown.get()));
  unknown->LogFailedResponse(Loggers::NetworkSocial);
  // Only the first text has a readable type, so its log line says 31 and the other four say 0.
  for (const char* text :
       {R"({"m": 31, "c": "secret"})", R"({"m": "secret"})", R"(["secret"])", R"("secret)", "null"}) {
    try {
      Replies.Parse(text);
      ADD_FAILURE() << text;
    } catch (const JsonError& error) {
      EXPECT_THAT(error.what(), testing::Not(testing::HasSubstr("secret")));
    }
  }
  // The output function holds a reference to the local log, so it must be gone before the test
  // returns.
  SetLogOutput({});
  EXPECT_EQ(log,
            "NetworkSocial:UnknownResponse: type 99, 36 bytes\n"
            "NetworkSocial:Received message with error: T:UnknownResponse, M:99 ErrorCode: 5\n"
            "NetworkSocial:Parse error: MessageType: 31\n"
            "NetworkSocial:Parse error: MessageType: 0\n"
            "NetworkSocial:Parse error: MessageType: 0\n"
            "NetworkSocial:Parse error: MessageType: 0\n"
            "NetworkSocial:Parse error: MessageType: 0\n");
}

}  // namespace
