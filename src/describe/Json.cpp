#include "describe/Json.h"

#include <algorithm>
#include <vector>

namespace nimbrel::describe {
namespace {

Json Parse(const std::string& text, const Json::parser_callback_t& onEvent) {
  try {
    return Json::parse(text, onEvent, true, true);
  } catch (const Json::exception& error) {
    // Not only malformed texts, but also numbers such as 1e999, which nothing can hold. The library's text
    // says where; its own error number means nothing to a reader.
    const std::string reason = error.what();
    const auto end = reason.find("] ");
    throw JsonError("", end == std::string::npos ? reason : reason.substr(end + 2));
  }
}

// Reads without building anything. Parsing with a callback would be shorter, but looks through a list again
// after each object in it.
class NameCounter : public nlohmann::json_sax<Json> {
 public:
  bool HasTooMany() const { return !_names.empty() && _names.back() > MostNames; }

  bool start_object(std::size_t) override {
    _names.push_back(0);
    return true;
  }
  bool key(string_t&) override { return ++_names.back() <= MostNames; }
  bool end_object() override {
    _names.pop_back();
    return true;
  }
  bool null() override { return true; }
  bool boolean(bool) override { return true; }
  bool number_integer(number_integer_t) override { return true; }
  bool number_unsigned(number_unsigned_t) override { return true; }
  bool number_float(number_float_t, const string_t&) override { return true; }
  bool string(string_t&) override { return true; }
  bool binary(binary_t&) override { return true; }
  bool start_array(std::size_t) override { return true; }
  bool end_array() override { return true; }
  bool parse_error(std::size_t, const std::string&, const Json::exception&) override { return false; }

 private:
  static constexpr int MostNames = 100;
  std::vector<int> _names;  // so far, of each object that is open
};

}  // namespace

Json ParseJson(const std::string& text) {
  return Parse(text, nullptr);
}

Json ParseJsonStrictly(const std::string& text) {
  // The names read so far of each object that is open. A list has none.
  std::vector<std::vector<std::string>> open;
  return Parse(text, [&](int depth, Json::parse_event_t event, Json& parsed) {
    const auto level = static_cast<std::size_t>(depth);
    if (event == Json::parse_event_t::object_start || event == Json::parse_event_t::array_start) {
      open.resize(level + 1);
      open.emplace_back();
    } else if (event == Json::parse_event_t::key) {
      open.resize(level + 1);  // those further in are closed
      std::vector<std::string>& names = open[level];
      const bool isDouble =
          std::find(names.begin(), names.end(), parsed.get_ref<const std::string&>()) != names.end();
      names.push_back(parsed.get<std::string>());
      if (isDouble) {
        std::string place;
        for (const auto& outer : open) {
          if (!outer.empty()) place += (place.empty() ? "" : ".") + outer.back();
        }
        throw JsonError(place, "stands there twice");
      }
    }
    return true;
  });
}

Json ParseForeignJson(const std::string& text) {
  NameCounter counter;
  Json::sax_parse(text, &counter, Json::input_format_t::json, true, true);
  if (counter.HasTooMany()) throw JsonError("", "too many names");
  return ParseJson(text);
}

}  // namespace nimbrel::describe
