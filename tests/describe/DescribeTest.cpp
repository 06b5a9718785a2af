#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <sstream>

#include "describe/Hash.h"
#include "describe/Json.h"
#include "support/Paths.h"

namespace nimbrel::describe {
enum class Shape { Round = 1, Square = 4 };
template <>
struct EnumNames<Shape> {
  static constexpr std::pair<std::string_view, Shape> Names[] = {{"Round", Shape::Round},
                                                                 {"Square", Shape::Square}};
};
}  // namespace nimbrel::describe

namespace {
using namespace nimbrel::describe;

struct Point {
  std::int64_t X = 0, Y = 0;
  static constexpr auto Fields() { return List(Field("X", &Point::X), Field("Y", &Point::Y)); }
};
struct Thing {
  int Size = 7;
  std::vector<Point> Corners;
  static constexpr auto Fields() {
    return List(Field("Size", &Thing::Size), Field("Corners", &Thing::Corners));
  }
};
struct NamedThing : Thing {
  std::optional<std::string> Name;
  Shape Kind = Shape::Round;
  std::map<std::string, float> Weights;
  static constexpr auto Fields() {
    return Extend<Thing>(Field("Name", &NamedThing::Name), Field("Kind", &NamedThing::Kind),
                         Field("Weights", &NamedThing::Weights));
  }
};

TEST(Json, RoundTripKeepsOrderDefaultsAndLeavesOutNothingness) {
  NamedThing thing;
  ReadJson(ParseJson(R"({"Corners": [{"Y": -5}], "Kind": "Square", "Unknown": 1, "Name": null,
                         "Weights": {"b": 1.5}} // comment)"),
           thing);
  EXPECT_EQ(thing.Size, 7);
  EXPECT_EQ(thing.Corners.at(0).Y, -5);
  EXPECT_EQ(WriteJson(thing).dump(),
            R"({"Size":7,"Corners":[{"X":0,"Y":-5}],"Kind":"Square","Weights":{"b":1.5}})");
}

TEST(Json, WhatStrangersSendIsReadInLinearTime) {
  const auto repeat = [](const std::string& part, int times) {
    std::string text;
    for (int i = 0; i < times; ++i) text += part;
    return text;
  };
  EXPECT_THROW(ParseForeignJson("[{" + repeat("\"a\":1,", 100) + "\"a\":1}]"), JsonError);
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(ParseForeignJson("[" + repeat("{\"a\":[]},", 200'000) + "1]").size(), 200'001u);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
}

TEST(Json, ErrorsNameTheirPlace) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"Corners": [{}, {"X": "a"}]})", "Corners[1].X: expected a whole number"},
      {R"({"Size": 4294967296})", "Size: number out of range: 4294967296"},
      {R"({"Kind": "Oval"})", "Kind: unknown name \"Oval\""},
      {R"([])", "expected an object"},
      {R"({"Size": )", "parse error at line 1"},
      {R"({"Size": 1e999})", "number overflow parsing '1e999'"},
  };
  for (const auto& [text, message] : cases) {
    NamedThing thing;
    try {
      ReadJson(ParseJson(text), thing);
      ADD_FAILURE() << text;
    } catch (const JsonError& error) {
      EXPECT_THAT(error.what(), testing::StartsWith(message));
    }
  }
}

TEST(OrderedMap, KeepsItsOrderAndFindsByKey) {
  OrderedMap<int, std::string> map = {{30, "a"}, {10, "b"}, {20, "c"}, {10, "late"}};
  EXPECT_FALSE(map.Add(20, "again"));
  map[5] = "d";
  const auto keys = [&] {
    std::vector<int> result;
    for (const auto& [key, value] : map) result.push_back(key);
    return result;
  };
  EXPECT_THAT(keys(), testing::ElementsAre(30, 10, 20, 5));
  EXPECT_EQ(*map.Find(10), "b");
  EXPECT_TRUE(map.Remove(30));
  EXPECT_THAT(keys(), testing::ElementsAre(10, 20, 5));
  EXPECT_EQ(*map.Find(5), "d");
  EXPECT_EQ(*map.Find(10), "b");
  EXPECT_EQ(map.Find(30), nullptr);
}

TEST(OrderedMap, IsAnObjectInTheOrderOfTheFile) {
  const std::string text = R"({"1010":{"X":1,"Y":0},"-3":{"X":2,"Y":0},"1002":{"X":3,"Y":0}})";
  OrderedMap<int, Point> points;
  ReadJson(ParseJson(text), points);
  EXPECT_EQ(points.Find(-3)->X, 2);
  EXPECT_EQ(WriteJson(points).dump(), text);
  OrderedMap<Shape, int> shapes;
  ReadJson(ParseJson(R"({"Square": 2, "Round": 1})"), shapes);
  EXPECT_EQ(WriteJson(shapes).dump(), R"({"Square":2,"Round":1})");

  for (const char* key : {"", "07", "+7", "7a", "4294967296"}) {
    EXPECT_THROW(ReadJson(Json{{key, Json::object()}}, points), JsonError) << key;
  }
}

// Of the enumerations with names that a header declares, the members without one.
std::vector<std::string> FindNameless(std::string code) {
  for (std::size_t at; (at = code.find("//")) != std::string::npos;) code.erase(at, code.find('\n', at) - at);
  const auto between = [&](std::size_t from, std::string_view end) {
    return code.substr(from, code.find(end, from) - from);
  };
  std::vector<std::string> nameless;
  constexpr std::string_view Begin = "EnumNames<";
  for (std::size_t at = 0; (at = code.find(Begin, at)) != std::string::npos; ++at) {
    const std::string names = between(at, "\n};"), type = between(at + Begin.size(), ">");
    const std::string name = type.substr(type.rfind(':') + 1) + " ";
    std::size_t enumeration = code.find("enum class " + name);
    if (enumeration == std::string::npos) enumeration = code.find("enum " + name);
    if (enumeration == std::string::npos) continue;
    std::istringstream members(between(code.find('{', enumeration) + 1, "}"));
    for (std::string member; std::getline(members, member, ',');) {
      std::string own, sign, value;
      std::istringstream(member) >> own >> sign >> value;
      // One below 0 is for the code alone.
      const auto stands = [&](const char* before) {
        return names.find(before + own + "}") != std::string::npos;
      };
      if (!own.empty() && !value.starts_with('-') && !stands("::") && !stands(" ")) nameless.push_back(own);
    }
  }
  return nameless;
}

// In files such a member would be unknown, and in log lines empty.
TEST(Enums, AllMembersHaveTheirNames) {
  EXPECT_THAT(FindNameless("enum class A { B, C = 4, D = -1 };\nstruct EnumNames<x::A> { {\"B\", A::B} \n};"),
              testing::ElementsAre("C"));
  const std::string root = nimbrel::tests::SourcePath("");
  for (const char* folder : {"src", "servers"}) {
    for (const auto& file : std::filesystem::recursive_directory_iterator(root + folder)) {
      if (file.path().extension() != ".h") continue;
      const std::string path = file.path().string().substr(root.size());
      EXPECT_THAT(FindNameless(nimbrel::tests::SourceText(path)), testing::ElementsAre()) << path;
    }
  }
}

TEST(Json, StrictParsingNamesAMemberThatStandsTwice) {
  EXPECT_NO_THROW(ParseJsonStrictly(R"({"a": {"x": 1}, "b": [{"x": 1}, {"x": 2, "a": 1}], "x": 1})"));
  try {
    ParseJsonStrictly(R"({"a": {"x": 1}, "b": [1, {"x": 1, "c": {"7": 1, "8": 1, "7": 2}}]})");
    ADD_FAILURE();
  } catch (const JsonError& error) {
    EXPECT_STREQ(error.what(), "b.c.7: stands there twice");
  }
}

TEST(Hash, SeesEveryFieldAndTheEndOfLists) {
  const auto hash = [](const Thing& thing) {
    Hasher hasher;
    AddToHash(hasher, thing);
    return hasher.Value();
  };
  Thing one, two;
  EXPECT_EQ(hash(one), hash(two));
  two.Corners.emplace_back();
  const auto withCorner = hash(two);
  EXPECT_NE(hash(one), withCorner);
  two.Corners[0].Y = 1;
  EXPECT_NE(hash(two), withCorner);
}

}  // namespace
