#include <map>

#include "core/json/JsonForm.h"

namespace {
using namespace nimbrel::core;
using nimbrel::describe::Extend;
using nimbrel::describe::Field;

enum class Normal { Friends = 1 };

struct Friend {
  std::int64_t Id = 0;
  std::optional<std::string> Name;
  static constexpr auto Fields() {
    return nimbrel::describe::List(Field("i", &Friend::Id), Field("n", &Friend::Name));
  }
};
struct FriendsResponse : Response {
  std::vector<Friend> Friends;
  std::map<std::string, float> Ratings;
  static constexpr auto Fields() {
    return Extend<Response>(Field("f", &FriendsResponse::Friends), Field("g", &FriendsResponse::Ratings));
  }
};

}  // namespace

// Once as it comes, and once as a row of pieces that are likely to make sense together.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const RequestMapping replies({Reply<FriendsResponse>(Normal::Friends)});
  static const bool silent = (SetLogOutput([](LogSeverity, std::string_view) {}), true);
  (void)silent;
  static constexpr const char* pieces[] = {"{",
                                           "}",
                                           "[",
                                           "]",
                                           ",",
                                           R"("f":)",
                                           R"("g":)",
                                           R"("i":)",
                                           R"("n":)",
                                           "null",
                                           "1",
                                           "-1e999",
                                           "18446744073709551615",
                                           R"("\ud800")",
                                           "true",
                                           R"("x")"};
  std::string text = R"({"m":1,)";
  for (std::size_t i = 0; i < size; ++i) text += pieces[data[i] % std::size(pieces)];
  for (const std::string& json : {std::string(data, data + size), text}) {
    try {
      replies.Parse(json);
    } catch (const nimbrel::describe::JsonError&) {
    }
  }
  return 0;
}
